/*
 * Turns down sample formats that isSupportedSampleFormat refuses and logs them by FFmpeg's name,
 * or "?" for a number without one.
 */
#include "media/src/playback/sound/sound_log.h"

#include "media/src/playback/sound/audio_files.h"

extern "C" {
#include <libavutil/samplefmt.h>
}

bool checkSampleFormat(int format, char tag)
{
    if (isSupportedSampleFormat(format))
        return true;
    const char *name = av_get_sample_fmt_name(AVSampleFormat(format));
    logPrintf(LEVEL_ERROR, tag, "Audio sample format (%s) not supported yet", name ? name : "?");
    return false;
}
