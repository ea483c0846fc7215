// Live pictures for whoever listens to the CITP group. For the "Media" thread alone.
#pragma once

#include "engine/citp/replies.h"
#include "engine/citp/requests.h"

#include <QImage>
#include <optional>

// In screen-capture mode these feeds are the video sources, in place of the player's layers.
class MsexFeeds
{
public:
    virtual ~MsexFeeds() = default;
    virtual std::vector<MsexVideoSource> videoSources() const = 0;
    // Nothing when the image doesn't fit a stream frame.
    virtual std::optional<MsexPicture> streamFrame(int source, const QImage &image, uint32_t format) = 0;
};
void msex_use_feeds(MsexFeeds *feeds); // from any thread, before the first poll
bool msex_has_feeds();

void msex_reset_streams();

std::vector<MsexVideoSource> msex_video_sources();

// These functions send one picture of each source that they concern, unless it has had one in this tick.
void msex_start_stream(const MsexStreamRequest &request); // more follow for as long as the request says
void msex_stream_image(int source, const QImage &image);  // of a feed, while its stream runs
void msex_send_streams();                                 // of all layers whose streams run
