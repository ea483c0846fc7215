#include "media/src/shell/basic_media_offer.h"

#include "media/src/download/media_downloader.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/windows/app_icon.h"

static void decorate(QWidget *window)
{
    setAppIconAndTitle(window);
    window->setWindowFlag(Qt::WindowStaysOnTopHint); // as the output may
}

void offerBasicMediaAtStart(Player *player, MediaManager *media)
{
    if (!MediaDownloader::isWorthOffering())
        return;
    auto *downloader = new MediaDownloader(decorate);
    downloader->setParent(player);
    QObject::connect(downloader, &MediaDownloader::mediaChanged, media, &MediaManager::findNewMedia);
    QObject::connect(downloader, &MediaDownloader::done, downloader, &QObject::deleteLater);
    QObject::connect(player, &Player::startedUp, downloader, [player, downloader] {
        player->disconnect(downloader); // it starts again whenever its window comes back
        if (downloader->offerDownload())
            downloader->deleteLater();
    });
}
