// The latest picture of the output, in any size and at any rate.
#pragma once

#include "media/src/manager/buffered_thumbnail.h"

#include <QPointer>

class Player;
class PlayerManager;
class Thumbnail;

class HdOutputBufferedThumbnail : public BufferedThumbnail
{
    Q_OBJECT

public:
    HdOutputBufferedThumbnail(PlayerManager *manager, unsigned width, unsigned height, unsigned frameRate);
    ~HdOutputBufferedThumbnail() override;

    void changeSizeAndRate(unsigned newWidth, unsigned newHeight, unsigned newRate);

signals:
    void resizeRequest(int width, int height);
    void frameRateRequest(unsigned rate);

private:
    // Runs in the constructor and at each playerChanged; a null player leaves `thumbnail` as it
    // is.
    void attach(Player *player);

    // Both pointers turn null when their objects are deleted, which the destructor checks before
    // it gives the thumbnail back.
    QPointer<PlayerManager> manager;
    QPointer<Thumbnail> thumbnail;
};
