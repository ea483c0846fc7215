#include "media/src/playback/sound/pulse_recovery.h"

#include <QAudioDeviceInfo>
#include <QCoreApplication>
#include <QTimer>
#include <atomic>

static constexpr int TIME_TO_CLOSE = 1000;     // ms
static constexpr int TIME_TO_RECONNECT = 3500; // the plugin tries after 3000

static std::atomic<int> recoveries = 0; // that are under way

static void recover(QObject *engine)
{
    recoveries++;
    QMetaObject::invokeMethod(engine, "contextFailed"); // the signal on which its outputs close
    QTimer::singleShot(TIME_TO_CLOSE, engine, [engine] {
        QMetaObject::invokeMethod(engine, "onContextFailed");
        QTimer::singleShot(TIME_TO_RECONNECT, engine, [] { recoveries--; });
    });
}

namespace
{
// The only call that is ever queued for the plugin's engine is that of onContextFailed.
class FailureFilter : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::MetaCall || !receiver->inherits("QPulseAudioEngine"))
            return false;
        recover(receiver);
        return true;
    }
};
} // namespace

static void watch_for_failures()
{
    qApp->installEventFilter(new FailureFilter(qApp));
}
Q_COREAPP_STARTUP_FUNCTION(watch_for_failures)

bool awaitsSoundServer(const QAudioDeviceInfo &device)
{
    return recoveries > 0 && device.realm() == QLatin1String("default"); // as that plugin calls itself
}
