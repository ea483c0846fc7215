// The list of feeds, and the engine's clock while the screen is captured. It lives on the GUI thread.
#pragma once

#include "media/src/capture/feeds/feed.h"
#include "media/src/msex/streams.h"

#include <QMutex>
#include <memory>
#include <vector>

namespace ScreenCapture
{

class Controller : public QObject, public MsexFeeds
{
    Q_OBJECT

public:
    enum FrameFormat { FORMAT_RGB, FORMAT_BGR, FORMAT_JPEG, FORMAT_PNG };

    static Controller &instance(); // made at the first call, and never destroyed
    static bool exists();

    // A feed's id is its place in the list.
    uint feedCount() const { return uint(feeds.size()); }
    Feed &feed(uint index) const { return *feeds[index]; }
    uint addFeed(std::unique_ptr<Feed> added);
    void removeFeed(uint index);
    void resizeFeeds(uint index); // puts a bare feed at `index`, and into every gap before it

    // The next functions are for the "Media" thread. The feed learns of each frame and whether it fitted.
    std::vector<MsexVideoSource> videoSources() const override;
    std::optional<MsexPicture> streamFrame(int source, const QImage &image, uint32_t format) override;
    // Empty when the picture can't be made to fit.
    QByteArray encodeFrame(int source, const QImage &image, FrameFormat format, int capacity);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    Controller();
    void connectFeed(const Feed &added);
    void listSources();

    std::vector<std::unique_ptr<Feed>> feeds;
    int ticksDue = 0;

    mutable QMutex sourcesMutex;
    std::vector<MsexVideoSource> sources;
};

} // namespace ScreenCapture
