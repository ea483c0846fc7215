#include "media/src/playback/sound/pulse_recovery.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/pulse_guard.h"

#include <QAudioOutput>
#include <QCoreApplication>
#include <QTimer>
#include <algorithm>
#include <atomic>
#include <memory>
#include <pulse/context.h>
#include <pulse/thread-mainloop.h>
#include <thread>

static constexpr int TIME_TO_CLOSE = 1000;     // ms
static constexpr int TIME_TO_RECONNECT = 3500; // the plugin tries after 3000
static constexpr int PAUSE = 500;
static constexpr int LONGEST_PAUSE = 30'000; // between two questions: there may never be a server

static std::atomic<int> recoveries = 0; // how many recoveries are under way
static std::function<void()> tell_of_server;

static bool is_plugins(const QAudioDeviceInfo &device)
{
    return device.realm() == QLatin1String("default"); // the plugin's name for itself
}

// Whether the plugin still has its connection. It goes on to list the devices of a server that is away, so
// only an output tells, by its error. The output is deleted later: Qt then handles events, which may ask for
// the devices too, and that has to wait until the mutex is free.
static bool has_connection(const QAudioDeviceInfo &device)
{
    auto *output = new QAudioOutput(device, device.preferredFormat());
    output->start();
    const bool has_one = output->error() != QAudio::FatalError;
    output->stop();
    output->deleteLater();
    return has_one;
}

// No other output may open while the plugin is at it.
static bool claim_if_disconnected()
{
    const std::lock_guard lock(soundPluginMutex);
    if (pulseEngineWithoutServer()) {
        recoveries++;
        return true;
    }
    for (const QAudioDeviceInfo &device : QAudioDeviceInfo::availableDevices(QAudio::AudioOutput)) {
        if (is_plugins(device) && !has_connection(device)) {
            recoveries++;
            return true;
        }
    }
    return false;
}

// Whether a sound server answers. The plugin would wait for that on the window's thread, so it is only told
// to connect when the answer is there.
static bool server_answers()
{
    pa_threaded_mainloop *loop = pa_threaded_mainloop_new();
    pa_threaded_mainloop_start(loop);
    pa_threaded_mainloop_lock(loop);
    pa_context *context = pa_context_new(pa_threaded_mainloop_get_api(loop), "Vendrel");
    const auto wake = [](pa_context *, void *loop) {
        pa_threaded_mainloop_signal(static_cast<pa_threaded_mainloop *>(loop), 0);
    };
    pa_context_set_state_callback(context, wake, loop);
    const bool is_trying = pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr) >= 0;
    while (is_trying && PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) &&
           pa_context_get_state(context) != PA_CONTEXT_READY)
        pa_threaded_mainloop_wait(loop);
    const bool answers = pa_context_get_state(context) == PA_CONTEXT_READY;
    pa_context_set_state_callback(context, nullptr, nullptr);
    pa_context_disconnect(context);
    pa_context_unref(context);
    pa_threaded_mainloop_unlock(loop);
    pa_threaded_mainloop_stop(loop);
    pa_threaded_mainloop_free(loop);
    return answers;
}

static void reconnect_when_it_answers(QObject *engine, int pause = PAUSE);

static void reconnect(QObject *engine)
{
    QMetaObject::invokeMethod(engine, "onContextFailed");
    QTimer::singleShot(TIME_TO_RECONNECT, engine, [engine] {
        recoveries--;
        QTimer::singleShot(PAUSE, engine, [engine] {
            if (claim_if_disconnected()) {
                reconnect_when_it_answers(engine);
                return;
            }
            forgetAudioDevices();
            if (tell_of_server)
                tell_of_server();
        });
    });
}

enum class Answer { AWAITED, NO, YES };

static void follow(QObject *engine, const std::shared_ptr<std::atomic<Answer>> &answer, int pause)
{
    QTimer::singleShot(PAUSE, engine, [=] {
        if (*answer == Answer::AWAITED)
            follow(engine, answer, pause);
        else if (*answer == Answer::YES)
            reconnect(engine);
        else
            QTimer::singleShot(pause, engine, [=] {
                reconnect_when_it_answers(engine, std::min(2 * pause, LONGEST_PAUSE));
            });
    });
}

// The plugin itself tries but once, and a server may be away for longer.
static void reconnect_when_it_answers(QObject *engine, int pause)
{
    const auto answer = std::make_shared<std::atomic<Answer>>(Answer::AWAITED);
    std::thread([answer] { *answer = server_answers() ? Answer::YES : Answer::NO; }).detach();
    follow(engine, answer, pause);
}

static void recover(QObject *engine)
{
    recoveries++;
    QMetaObject::invokeMethod(engine, "contextFailed"); // the signal on which its outputs close
    QTimer::singleShot(TIME_TO_CLOSE, engine, [engine] { reconnect_when_it_answers(engine); });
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

void followLateSoundServer()
{
    if (QObject *engine = pulseEngineWithoutServer())
        QTimer::singleShot(0, engine, [engine] {
            if (recoveries == 0 && claim_if_disconnected())
                reconnect_when_it_answers(engine);
        });
}

void whenSoundServerComes(std::function<void()> call)
{
    tell_of_server = std::move(call);
}
