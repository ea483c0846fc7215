/*
 * Grabs an area of a screen by timer, scales it and sends it out twice: as an image for the video
 * stream and as a pixmap for the DMX engine. The stream answers through frameSent() and
 * setError(), from which the feed works out its real rate and whether it is being received. While
 * the aspect ratio is kept, a new size of the area or of one output side recalculates an output
 * side. The setters of the output size return early when nothing changes, so a display connected
 * both ways comes to rest.
 */
#include "media/src/capture/feeds/feed.h"

#include "media/src/capture/feeds/desktop.h"
#include "media/src/capture/output/dmx_output_engine.h"

#include <QScreen>

namespace ScreenCapture
{

Feed::Feed(uint id) : m_id(id) {}

Feed::Feed() : Feed(0)
{
    constexpr int margin = 200;
    // On a screen of 1920 x 1080 the area becomes 1520 x 680 at (200, 200). The output goes
    // through 80 x 35 and ends as 143 x 64, because the height, set last, recalculates the width.
    if (const QScreen *first = screenAt(0)) {
        setScreen(0);
        setAreaX(margin);
        setAreaY(margin);
        setAreaW(first->size().width() - 2 * margin);
        setAreaH(first->size().height() - 2 * margin);
        setOutputWidth(80);
        setOutputHeight(64);
        resetFps();
        setFramesPerSecond(5);
    }
    dmxEngine();
}

Feed::~Feed()
{
    if (engine)
        engine->enabled = false; // the set-up dialog may keep the DMX engine alive
}

void Feed::setId(uint id)
{
    m_id = id;
    emit idChanged(id);
}

void Feed::setName(const QString &n)
{
    m_name = n;
    emit nameChanged(n);
}

// ---- The area --------------------------------------------------------------------------------------------

void Feed::setScreen(int screen)
{
    // The area stays as it is; whether it fits the new screen is checked when a picture is
    // grabbed.
    if (std::exchange(m_screen, screen) != screen)
        emit screenChanged(screen);
}

QScreen *Feed::targetScreen() const
{
    return screenAt(m_screen);
}

QSize Feed::screenPixelSize() const
{
    return pixelSize(targetScreen());
}

bool Feed::isOnScreen() const
{
    return QRect({}, screenPixelSize()).contains(area);
}

// Takes an area that lies on the screen. An area that a smaller screen has left outside may also come back
// step by step.
bool Feed::takeArea(const QRect &wanted)
{
    // Right and bottom are the last pixels inside, hence the - 1. If the area now ends at 2499 on
    // a screen 1920 wide, the limit is 2499 instead of 1919: 2400 is accepted, 2600 isn't.
    const QSize size = screenPixelSize();
    if (size.isEmpty() || wanted.left() < 0 || wanted.top() < 0 ||
        wanted.right() > std::max(size.width() - 1, area.right()) ||
        wanted.bottom() > std::max(size.height() - 1, area.bottom()))
        return false;
    area = wanted;
    return true;
}

void Feed::setCaptureArea(const QRect &wanted)
{
    // Has to be worked out before takeArea() overwrites the area.
    const QSize change = wanted.size() - area.size();
    if (wanted == area || !wanted.isValid() || !takeArea(wanted))
        return;
    // The side that changed more leads: from 400 x 300 to 500 x 310 with an output of 200 x 150,
    // the output's width becomes 500 / 310 * 150, cut to 241, and its height stays.
    if (std::abs(change.width()) > std::abs(change.height()))
        updateOutputWidth();
    else
        updateOutputHeight();
    emit captureAreaChanged(area);
}

void Feed::setCaptureAreaUnchecked(int x, int y, int w, int h)
{
    area.setRect(x, y, w, h);
    emit captureAreaChanged(area);
}

void Feed::setAreaX(int x)
{
    if (takeArea({QPoint(x, area.top()), area.size()}))
        emit captureAreaChanged(area);
}

void Feed::setAreaY(int y)
{
    if (takeArea({QPoint(area.left(), y), area.size()}))
        emit captureAreaChanged(area);
}

void Feed::setAreaW(int w)
{
    if (w <= 0 || !takeArea({area.topLeft(), QSize(w, area.height())}))
        return;
    updateOutputWidth();
    emit captureAreaChanged(area);
}

void Feed::setAreaH(int h)
{
    if (h <= 0 || !takeArea({area.topLeft(), QSize(area.width(), h)}))
        return;
    updateOutputHeight();
    emit captureAreaChanged(area);
}

// ---- The output size -------------------------------------------------------------------------------------

// One side of the output, calculated from the other side. 0 when the area gives no proportion.
static int side_in_proportion(int areaSide, int otherAreaSide, int otherSide)
{
    if (otherAreaSide <= 0)
        return 0;
    // Clamped before the cast, as a float beyond the range of int can't be converted. An area of
    // 4000 x 10 with an output height of 64 gives 25600, held at 2000.
    const float side = float(areaSide) / float(otherAreaSide) * float(otherSide);
    return int(std::clamp(side, 0.f, float(Feed::MAX_OUTPUT_SIZE)));
}

void Feed::updateOutputHeight()
{
    const int h = side_in_proportion(area.height(), area.width(), output.width());
    // The exchange comes last, so a result of 0 leaves the old height. Calling setOutputHeight()
    // instead would recalculate the width in turn.
    if (keepsAspect && h > 0 && std::exchange(output.rheight(), h) != h)
        emit outputHeightChanged(h);
}

void Feed::updateOutputWidth()
{
    const int w = side_in_proportion(area.width(), area.height(), output.height());
    if (keepsAspect && w > 0 && std::exchange(output.rwidth(), w) != w)
        emit outputWidthChanged(w);
}

void Feed::setKeepAspectRatio(bool b)
{
    if (std::exchange(keepsAspect, b) == b)
        return;
    emit keepAspectRatioChanged(b);
    // The width leads when the ratio is switched on; when it is switched off, this changes
    // nothing.
    updateOutputHeight();
}

void Feed::setOutputWidth(int w)
{
    if (std::exchange(output.rwidth(), w) == w)
        return;
    updateOutputHeight();
    emit outputWidthChanged(w);
}

void Feed::setOutputHeight(int h)
{
    if (std::exchange(output.rheight(), h) == h)
        return;
    updateOutputWidth();
    emit outputHeightChanged(h);
}

void Feed::setUseBilinearScaling(bool b)
{
    if (std::exchange(bilinear, b) != b)
        emit useBilinearScalingChanged(b);
}

// ---- Grabbing --------------------------------------------------------------------------------------------

void Feed::setFramesPerSecond(uint fps)
{
    if (std::exchange(wantedFps, fps) == fps)
        return;
    emit framesPerSecondChanged(fps);
    if (timerId)
        killTimer(timerId);
    // Whole milliseconds: a rate of 5 gives 200, 60 gives 16.
    setTimerId(fps ? startTimer(int(1000 / fps), Qt::PreciseTimer) : 0);
}

void Feed::resetFps()
{
    // After this a rate above 0 counts as a change, so setFramesPerSecond() replaces the timer.
    wantedFps = 0;
    emit framesPerSecondChanged(0);
}

void Feed::setTimerId(int t)
{
    timerId = t;
}

QPixmap Feed::grab() const
{
    return isOnScreen() ? grabDesktop(targetScreen(), area) : QPixmap();
}

void Feed::timerEvent(QTimerEvent *)
{
    publishFrame();
    checkActivity();
}

void Feed::publishFrame()
{
    QPixmap pixmap = grab();
    // The output size already holds the wanted proportions. If one of its sides isn't above 0, Qt
    // returns a null pixmap, which ends as NoPicture.
    if (!pixmap.isNull())
        pixmap = pixmap.scaled(output, Qt::IgnoreAspectRatio,
                               bilinear ? Qt::SmoothTransformation : Qt::FastTransformation);
    // Both flags are settled before the return below, so a picture that works again also clears
    // them.
    setError(OffScreen, !isOnScreen());
    setError(NoPicture, pixmap.isNull());
    if (pixmap.isNull())
        return;
    emit newImage(m_id, pixmap.toImage());
    emit pixmapChanged(pixmap, area);
}

// ---- What the stream reports -----------------------------------------------------------------------------

void Feed::frameSent()
{
    if (!std::exchange(active, true)) {
        lastFrameTime.start(); // don't count the wait for the first viewer as slowness
        emit isActiveChanged(true);
        return;
    }
    // restart() gives the time since the last frame and begins the next interval. Frames within
    // the same millisecond are left out of the rate.
    const int interval = int(lastFrameTime.restart());
    if (interval == 0)
        return;
    const uint fps = meter.add(interval);
    setError(FrameRateLow, fps < wantedFps);
    if (std::exchange(measuredFps, fps) != fps)
        emit actualFPSChanged(fps);
}

void Feed::checkActivity()
{
    constexpr int longestPause = 1000;
    // Runs on the feed's own timer. After a pause of more than 1000 ms the next frame counts as a
    // first one again, so the pause itself isn't measured.
    if (!active || !lastFrameTime.hasExpired(longestPause))
        return;
    active = false;
    meter.clear();
    emit isActiveChanged(false);
}

void Feed::setError(Error err, bool b)
{
    // setFlag() changes m_errors itself and returns it, so storing and reporting are one step.
    if (m_errors.testFlag(err) != b)
        emit errorsChanged(m_errors.setFlag(err, b));
}

// ---- DMX -------------------------------------------------------------------------------------------------

std::shared_ptr<DMXOutputEngine> Feed::dmxEngine()
{
    // Made at the first need and connected just once. The DMX getters below come through here too,
    // so even they may create the engine.
    if (!engine) {
        engine = std::make_shared<DMXOutputEngine>();
        connect(this, &Feed::pixmapChanged, engine.get(), &DMXOutputEngine::updatePixmap);
    }
    return engine;
}

bool Feed::dmxEnabled()
{
    return dmxEngine()->enabled;
}

void Feed::setDmxEnabled(bool s)
{
    dmxEngine()->enabled = s;
}

int Feed::dmxIntensity()
{
    return dmxEngine()->intensity;
}

void Feed::setDmxIntensity(int i)
{
    dmxEngine()->intensity = int(std::min<uint>(uint(i), DMXOutputEngine::FULL_INTENSITY));
}

} // namespace ScreenCapture
