#pragma once

#include "engine/services/online/file_downloader.h"

// A downloader for one batch, whose stored files come as the owner's `downloadReceived`. It goes when it is
// done, or with its owner.
template <typename Owner, typename Slot> FileDownloader *make_owned_downloader(Owner *owner, Slot when_done)
{
    auto *downloader = new FileDownloader;
    downloader->setParent(owner);
    QObject::connect(downloader, &FileDownloader::downloadedfile, owner, &Owner::downloadReceived);
    QObject::connect(downloader, &FileDownloader::done, downloader, &QObject::deleteLater);
    QObject::connect(downloader, &FileDownloader::done, owner, when_done);
    return downloader;
}
