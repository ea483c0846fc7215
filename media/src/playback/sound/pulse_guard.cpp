// Qt 5.15's PulseAudio plugin hangs when a device goes at the wrong moment, and with it all sound of the
// program, since every output shares one loop and its lock:
// - after a write that failed it returns with the loop still locked;
// - it waits for ever for a new stream to become ready, also when the server has refused it.
// Asking first doesn't help, as the device may go between the question and the call. So the program exports
// three functions of the PulseAudio library under their own names (cmake/programs.cmake), which the plugin
// then calls in place of the library's. They steer it past both faults and leave the work to the library.
#include <dlfcn.h>
#include <pulse/stream.h>
#include <pulse/thread-mainloop.h>

#define LIBRARYS(function) reinterpret_cast<decltype(&function)>(dlsym(RTLD_NEXT, #function))

// A stream doesn't know its main loop, but the caller that connects it has just locked that loop.
static thread_local pa_threaded_mainloop *locked_loop = nullptr;

void pa_threaded_mainloop_lock(pa_threaded_mainloop *loop)
{
    static const auto lock = LIBRARYS(pa_threaded_mainloop_lock);
    lock(loop);
    locked_loop = loop;
}

// What is written to a dead stream is dropped. The loss shows when its room is asked for the next time.
int pa_stream_write(pa_stream *stream, const void *data, size_t size, pa_free_cb_t release, int64_t offset,
                    pa_seek_mode_t seek)
{
    static const auto write = LIBRARYS(pa_stream_write);
    const int result = write(stream, data, size, release, offset, seek);
    return pa_stream_get_state(stream) == PA_STREAM_READY ? result : 0;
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
    // A dead connection keeps the stream until it is freed itself, and the plugin's callback aborts then.
    if (result < 0)
        pa_stream_set_state_callback(stream, nullptr, nullptr);
    if (result < 0 || !locked_loop)
        return result;
    while (pa_stream_get_state(stream) == PA_STREAM_CREATING)
        pa_threaded_mainloop_wait(locked_loop);
    return pa_stream_get_state(stream) == PA_STREAM_READY ? 0 : -PA_ERR_BADSTATE;
}
