// After a write that fails Qt 5.15's ALSA plugin deletes the object that is writing, and crashes: whoever
// pulls out a sound card in the show would end the program. So the program exports ALSA's function under its
// own name (cmake/programs.cmake), which the plugin then calls and which tells it of no failure.
#include "media/src/playback/sound/alsa_guard.h"

#include <cerrno>
#include <dlfcn.h>

using Pcm = struct _snd_pcm;

static thread_local int writes_failed = 0;

int alsaWritesFailed()
{
    return writes_failed;
}

// A function of ALSA's library, looked up by its name: only Qt's plugin is linked with ALSA.
static void *alsas(const char *function)
{
    static void *const library = dlopen("libasound.so.2", RTLD_LAZY | RTLD_NOLOAD);
    return dlsym(library, function);
}

extern "C" long snd_pcm_writei(Pcm *pcm, const void *samples, unsigned long count)
{
    static const auto write = reinterpret_cast<decltype(&snd_pcm_writei)>(alsas("snd_pcm_writei"));
    static const auto prepare = reinterpret_cast<int (*)(Pcm *)>(alsas("snd_pcm_prepare"));
    long written = write(pcm, samples, count);
    const bool has_run_dry = written == -EPIPE || written == -ESTRPIPE;
    if (has_run_dry && prepare(pcm) >= 0)
        written = write(pcm, samples, count);
    if (written >= 0)
        return written;
    writes_failed++;
    return 0;
}
