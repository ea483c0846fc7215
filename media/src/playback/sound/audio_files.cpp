/*
 * Answers simple questions about sound by name, format or rate, without opening a file.
 */
#include "media/src/playback/sound/audio_files.h"

#include <QFileInfo>
#include <QStringList>

extern "C" {
#include <libavutil/samplefmt.h>
}

static constexpr int DEFAULT_RATE = 44100;

bool isAudioOnlyFile(const QString &path)
{
    static const QStringList SUFFIXES{"wav", "mp3", "m4a", "wma"};
    return SUFFIXES.contains(QFileInfo(path).suffix());
}

bool isSupportedSampleFormat(int format)
{
    // Floats are accepted only in planar form (FLTP); packed floats (AV_SAMPLE_FMT_FLT) are
    // refused, while 16-bit samples may be either.
    return format == AV_SAMPLE_FMT_U8 || format == AV_SAMPLE_FMT_S16 || format == AV_SAMPLE_FMT_S16P ||
           format == AV_SAMPLE_FMT_FLTP;
}

int audioDefaultRate()
{
    return DEFAULT_RATE;
}

bool audioRateIs44100(int rate)
{
    return rate == DEFAULT_RATE;
}
