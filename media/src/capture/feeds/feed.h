// One rectangle of one screen, grabbed at its own rate and scaled to its own size. Only the GUI thread may
// use it.
#pragma once

#include "media/src/capture/feeds/frame_rate_meter.h"

#include <QElapsedTimer>
#include <QObject>
#include <QPixmap>
#include <memory>

class QScreen;

namespace ScreenCapture
{

class DMXOutputEngine;

class Feed : public QObject
{
    Q_OBJECT

public:
    enum Error {
        ImageTooBig = 0x1,  // the picture doesn't fit into the stream
        FrameRateLow = 0x2, // fewer frames reach the stream than were asked for
        OffScreen = 0x4,    // the area isn't wholly on its screen, or the screen is missing
        NoPicture = 0x8,
    };
    Q_DECLARE_FLAGS(Errors, Error)

    static constexpr int MAX_OUTPUT_SIZE = 2000;
    static constexpr int MAX_FPS = 60;
    static constexpr int MAX_SCREENS = 9;

    Feed();                 // captures the middle of the first screen
    explicit Feed(uint id); // a bare feed, which grabs nothing until it is set up
    ~Feed() override;

    uint id() const { return m_id; }
    QString name() const { return m_name; }
    int screen() const { return m_screen; }
    QRect captureArea() const { return area; } // in device pixels of the feed's screen
    bool keepAspectRatio() const { return keepsAspect; }
    int outputWidth() const { return output.width(); }
    int outputHeight() const { return output.height(); }
    bool useBilinearScaling() const { return bilinear; }
    uint framesPerSecond() const { return wantedFps; }
    uint actualFPS() const { return measuredFps; }
    bool isActive() const { return active; } // somebody receives the feed's stream
    Errors errors() const { return m_errors; }

    QScreen *targetScreen() const;
    QSize screenPixelSize() const;
    QPixmap grab() const; // null when there is no picture
    void publishFrame();  // grabs a picture and sends it; called by the timer

    std::shared_ptr<DMXOutputEngine> dmxEngine();
    bool dmxEnabled();
    int dmxIntensity(); // percent

signals:
    void idChanged(uint id);
    void nameChanged(const QString &n);
    void screenChanged(int screen);
    void captureAreaChanged(QRect area);
    void keepAspectRatioChanged(bool b);
    void outputWidthChanged(int w);
    void outputHeightChanged(int h);
    void useBilinearScalingChanged(bool b);
    void framesPerSecondChanged(uint fps);
    void actualFPSChanged(uint fps);
    void isActiveChanged(bool isActive);
    void errorsChanged(ScreenCapture::Feed::Errors errors);
    void pixmapChanged(const QPixmap &pixmap, const QRect &captureArea);
    void newImage(uint feedId, const QImage &img);

public slots:
    void setId(uint id);
    void setName(const QString &n);

    // All but setCaptureAreaUnchecked ignore a change that would take the area off the screen.
    void setCaptureArea(const QRect &wanted);
    void setCaptureAreaUnchecked(int x, int y, int w, int h);
    void setAreaX(int x);
    void setAreaY(int y);
    void setAreaW(int w);
    void setAreaH(int h);

    void setKeepAspectRatio(bool b);
    void setOutputWidth(int w);
    void setOutputHeight(int h);
    void setFramesPerSecond(uint fps); // 0 stops the feed
    void resetFps();                   // sets the rate to 0, but leaves the timer running
    void setUseBilinearScaling(bool b);
    void setDmxEnabled(bool s);
    void setDmxIntensity(int i);
    void setScreen(int screen);
    void setTimerId(int t);
    void frameSent();
    void setError(ScreenCapture::Feed::Error err, bool b);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    bool isOnScreen() const;
    bool takeArea(const QRect &wanted);
    void updateOutputHeight();
    void updateOutputWidth();
    void checkActivity();

    uint m_id;
    QString m_name;
    int m_screen = -1;
    QRect area;
    QSize output;
    bool keepsAspect = true;
    bool bilinear = true;
    uint wantedFps = 0;
    int timerId = 0;
    std::shared_ptr<DMXOutputEngine> engine;

    QElapsedTimer lastFrameTime;
    FrameRateMeter meter;
    uint measuredFps = 0;
    bool active = false;
    Errors m_errors;
};

} // namespace ScreenCapture
