/*
 * Keeps the latest picture of the output for others to use. The current player makes a live
 * thumbnail, whose images go into the base class, while wishes for another size or rate travel
 * back to it as signals.
 */
#include "media/src/shell/player/hd_output_buffered_thumbnail.h"

#include "media/src/render/output/thumbnail.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/player/player_manager.h"

HdOutputBufferedThumbnail::HdOutputBufferedThumbnail(PlayerManager *manager, unsigned width, unsigned height,
                                                     unsigned frameRate)
    : BufferedThumbnail(width, height, frameRate), manager(manager)
{
    connect(manager, &PlayerManager::playerChanged, this, &HdOutputBufferedThumbnail::attach);
    // The signal only tells of later changes, so a player that is there already is attached here.
    attach(manager->player());
}

HdOutputBufferedThumbnail::~HdOutputBufferedThumbnail()
{
    if (manager && manager->player() && thumbnail)
        manager->player()->removeThumbnail(thumbnail);
}

void HdOutputBufferedThumbnail::attach(Player *player)
{
    if (!player)
        return;
    thumbnail = player->createThumbnail(width, height, frameRate);
    connect(thumbnail, &Thumbnail::thumb, this, &BufferedThumbnail::setImage);
    connect(this, &HdOutputBufferedThumbnail::resizeRequest, thumbnail, &Thumbnail::setSize);
    connect(this, &HdOutputBufferedThumbnail::frameRateRequest, thumbnail, &Thumbnail::setFrameRate);
}

void HdOutputBufferedThumbnail::changeSizeAndRate(unsigned newWidth, unsigned newHeight, unsigned newRate)
{
    // Both comparisons need the values from before setSizeAndRate(). From 320 x 180 at 25 to 320 x
    // 180 at 10, only the rate is sent.
    if (newWidth != width || newHeight != height)
        emit resizeRequest(int(newWidth), int(newHeight));
    if (newRate != frameRate)
        emit frameRateRequest(newRate);
    setSizeAndRate(newWidth, newHeight, newRate);
}
