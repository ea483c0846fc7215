#include "media/src/playback/sound/pulse_recovery.h"

#include "media/src/playback/sound/audio_devices.h"

#include <QAudioOutput>
#include <QCoreApplication>
#include <QTimer>
#include <atomic>

static constexpr int TIME_TO_CLOSE = 1000;     // ms
static constexpr int TIME_TO_RECONNECT = 3500; // the plugin tries after 3000
static constexpr int PAUSE = 500;

static std::atomic<int> recoveries = 0; // that are under way

static bool is_plugins(const QAudioDeviceInfo &device)
{
    return device.realm() == QLatin1String("default"); // as it calls itself
}

// It goes on to list the devices of a server that is away. Only an output tells, by its error.
static bool has_connection(const QAudioDeviceInfo &device)
{
    QAudioOutput output(device, device.preferredFormat());
    output.start();
    return output.error() != QAudio::FatalError;
}

// No other output may open while the plugin is at it.
static bool claim_if_disconnected()
{
    const std::lock_guard lock(soundPluginMutex);
    for (const QAudioDeviceInfo &device : QAudioDeviceInfo::availableDevices(QAudio::AudioOutput)) {
        if (is_plugins(device) && !has_connection(device)) {
            recoveries++;
            return true;
        }
    }
    return false;
}

// The plugin itself tries but once, and a server may be away for longer.
static void reconnect(QObject *engine)
{
    QMetaObject::invokeMethod(engine, "onContextFailed");
    QTimer::singleShot(TIME_TO_RECONNECT, engine, [engine] {
        recoveries--;
        QTimer::singleShot(PAUSE, engine, [engine] {
            if (claim_if_disconnected())
                reconnect(engine);
        });
    });
}

static void recover(QObject *engine)
{
    recoveries++;
    QMetaObject::invokeMethod(engine, "contextFailed"); // the signal on which its outputs close
    QTimer::singleShot(TIME_TO_CLOSE, engine, [engine] { reconnect(engine); });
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
    return recoveries > 0 && is_plugins(device);
}
