#include "media/src/shell/basic_media_offer.h"

#include "media/src/download/media_downloader.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/windows/app_icon.h"

static void decorate(QWidget *window)
{
    setAppIconAndTitle(window);
    window->setWindowFlag(Qt::WindowStaysOnTopHint); // the output may stay on top, too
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
        // The offer comes only once, while startedUp comes whenever the output is shown again.
        player->disconnect(downloader);
        if (downloader->offerDownload())
            downloader->deleteLater();
    });
}
