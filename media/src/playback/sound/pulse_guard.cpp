// Qt 5.15's PulseAudio plugin hangs when a device goes at the wrong moment, and with it all sound of the
// program, since every output shares one loop and its lock:
// - after a write that failed it returns with the loop still locked;
// - it waits for ever for a new stream to become ready, also when the server has refused it or hangs.
// Asking first doesn't help, as the device may go between the question and the call. So the program exports
// some functions of the PulseAudio library under their own names (cmake/programs.cmake), which the plugin
// then calls in place of the library's. They steer it past both faults and leave the work to the library.
#include "media/src/playback/sound/pulse_guard.h"

#include <QObject>
#include <atomic>
#include <cstring>
#include <dlfcn.h>
#include <pulse/context.h>
#include <pulse/rtclock.h>
#include <pulse/stream.h>
#include <pulse/thread-mainloop.h>
#include <utility>

#define LIBRARYS(function) reinterpret_cast<decltype(&function)>(dlsym(RTLD_NEXT, #function))

// A stream doesn't know its main loop, but the caller that connects it has just locked that loop.
static thread_local pa_threaded_mainloop *locked_loop = nullptr;

static thread_local int streams_opened = 0;
static thread_local int64_t bytes_to_go_back = 0;

int pulseStreamsOpened()
{
    return streams_opened;
}

void pulseGoBack(int64_t bytes)
{
    bytes_to_go_back = bytes;
}

void pa_threaded_mainloop_lock(pa_threaded_mainloop *loop)
{
    static const auto lock = LIBRARYS(pa_threaded_mainloop_lock);
    lock(loop);
    locked_loop = loop;
}

// Clears locked_loop, too: ALSA's plug-in connects to the server from the same threads, each time with a loop
// of its own and no lock.
void pa_threaded_mainloop_unlock(pa_threaded_mainloop *loop)
{
    static const auto unlock = LIBRARYS(pa_threaded_mainloop_unlock);
    locked_loop = nullptr;
    unlock(loop);
}

// What is written to a dead stream is dropped. The loss shows when its room is asked for the next time.
int pa_stream_write(pa_stream *stream, const void *data, size_t size, pa_free_cb_t release, int64_t offset,
                    pa_seek_mode_t seek)
{
    static const auto write = LIBRARYS(pa_stream_write);
    const int result = write(stream, data, size, release, offset - std::exchange(bytes_to_go_back, 0), seek);
    return pa_stream_get_state(stream) == PA_STREAM_READY ? result : 0;
}

// The plugin asks for room before a write: in some versions always, in others only below full volume. When
// there is none, it is given room for no bytes. It then copies nothing and goes on to the write above.
int pa_stream_begin_write(pa_stream *stream, void **room, size_t *size)
{
    static const auto begin = LIBRARYS(pa_stream_begin_write);
    static char nothing;
    if (begin(stream, room, size) < 0) {
        *room = &nothing;
        *size = 0;
    }
    return 0;
}

static std::atomic<QObject *> engine_without_server = nullptr;

QObject *pulseEngineWithoutServer()
{
    return engine_without_server;
}

// The plugin's engine names itself here before it looks for the server, and once more when it has found it.
// Others have callbacks too, such as ALSA's own plugin.
void pa_context_set_state_callback(pa_context *context, pa_context_notify_cb_t callback, void *user)
{
    static const auto set = LIBRARYS(pa_context_set_state_callback);
    set(context, callback, user);
    Dl_info caller;
    if (callback && dladdr(reinterpret_cast<void *>(callback), &caller) && caller.dli_fname &&
        strstr(caller.dli_fname, "qtmedia_pulse"))
        engine_without_server =
            pa_context_get_state(context) == PA_CONTEXT_READY ? nullptr : static_cast<QObject *>(user);
}

static std::atomic<bool> server_hangs = false;

static void hang_up(pa_mainloop_api *api, pa_time_event *alarm, const timeval *, void *context)
{
    auto *connection = static_cast<pa_context *>(context);
    server_hangs = pa_context_get_state(connection) != PA_CONTEXT_READY;
    if (server_hangs)
        pa_context_disconnect(connection);
    api->time_free(alarm);
}

static void forget_context(pa_mainloop_api *, pa_time_event *, void *context)
{
    pa_context_unref(static_cast<pa_context *>(context));
}

// The plugin waits for the server on the window's thread, and the library for half a minute. A server that
// has to be started first needs a second or two.
int pa_context_connect(pa_context *context, const char *server, pa_context_flags_t flags,
                       const pa_spawn_api *spawning)
{
    static const auto connect = LIBRARYS(pa_context_connect);
    const pa_usec_t longest = server_hangs ? 200'000 : 3'000'000;
    const int result = connect(context, server, flags, spawning);
    if (result < 0 || !locked_loop)
        return result;
    pa_time_event *alarm = pa_context_rttime_new(context, pa_rtclock_now() + longest, hang_up, context);
    if (alarm) {
        pa_context_ref(context);
        pa_threaded_mainloop_get_api(locked_loop)->time_set_destroy(alarm, forget_context);
    }
    return result;
}

// Left to itself the server plays nothing until the buffer is full, and then takes most of it at once, to
// where nobody can tell how much is left. Sound that has to be on time needs it to work as a sound card does:
// begin with the first period, and take little at a time.
static pa_buffer_attr in_periods(pa_stream *stream, pa_buffer_attr buffer)
{
    constexpr pa_usec_t PERIOD = 20'000; // the plugin's
    buffer.prebuf = uint32_t(pa_usec_to_bytes(PERIOD, pa_stream_get_sample_spec(stream)));
    buffer.minreq = uint32_t(pa_usec_to_bytes(PERIOD / 2, pa_stream_get_sample_spec(stream)));
    return buffer;
}

// The server has to answer in time, or neither the next file nor the end of the program gets its turn.
static constexpr pa_usec_t LONGEST_WAIT = 1'000'000;

static void give_up(pa_mainloop_api *, pa_time_event *, const timeval *, void *loop)
{
    pa_threaded_mainloop_signal(static_cast<pa_threaded_mainloop *>(loop), 0);
}

static void wait_for_answer(pa_stream *stream, pa_threaded_mainloop *loop)
{
    const pa_usec_t end = pa_rtclock_now() + LONGEST_WAIT;
    pa_time_event *alarm = pa_context_rttime_new(pa_stream_get_context(stream), end, give_up, loop);
    while (pa_stream_get_state(stream) == PA_STREAM_CREATING && pa_rtclock_now() < end)
        pa_threaded_mainloop_wait(loop);
    if (alarm)
        pa_threaded_mainloop_get_api(loop)->time_free(alarm);
}

// Closes a stream that nobody waits for any more, if the server opens it after all.
static void close_when_open(pa_stream *stream, void *)
{
    if (pa_stream_get_state(stream) == PA_STREAM_READY)
        pa_stream_disconnect(stream);
}

// Waits for the server's answer, so that a refusal is an error of this call, which the plugin does handle.
int pa_stream_connect_playback(pa_stream *stream, const char *device, const pa_buffer_attr *buffer,
                               pa_stream_flags_t flags, const pa_cvolume *volume, pa_stream *in_step_with)
{
    static const auto connect = LIBRARYS(pa_stream_connect_playback);
    pa_buffer_attr wanted;
    if (buffer) {
        wanted = in_periods(stream, *buffer);
        buffer = &wanted;
        flags = pa_stream_flags_t(flags | PA_STREAM_EARLY_REQUESTS);
    }
    const int result = connect(stream, device, buffer, flags, volume, in_step_with);
    if (result >= 0 && !locked_loop)
        return result;
    if (result >= 0)
        wait_for_answer(stream, locked_loop);
    if (result >= 0 && pa_stream_get_state(stream) == PA_STREAM_READY) {
        streams_opened++;
        return 0;
    }
    // The connection may keep the stream until it is freed itself, and the plugin's callback aborts then.
    pa_stream_set_state_callback(stream, close_when_open, nullptr);
    return result < 0 ? result : -PA_ERR_BADSTATE;
}
