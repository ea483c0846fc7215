/*
 * Makes test clips with ffmpeg and reads the picture number back from a decoded frame. The make
 * functions differ in the inputs they hand to run, which writes into the temporary folder and
 * returns the path. The block layout is known to both numbered_pictures and numberShown, so they
 * must change together.
 */
#include "tests/support/media/clip.h"

#include <QDir>
#include <QProcess>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/log.h>
}

ClipFolder::ClipFolder()
{
    av_log_set_level(AV_LOG_QUIET); // it has much to say about cut files
}

// Ten blocks of 8 pixels from left to right, each white or black: the number's bits from the lowest.
static QString numbered_pictures(int length, const QString &rate)
{
    // Luma is 16 for black and 235 for white. Picture 5 has blocks 0 and 2 white; ten bits tell
    // 1024 pictures apart. The backslashes keep the commas inside the expression from ending the
    // filter.
    return QStringLiteral("-f lavfi -i nullsrc=s=80x16:r=%1,trim=end_frame=%2,"
                          "geq=lum=16+219*mod(floor(N/pow(2\\,floor(X/8)))\\,2):cb=128:cr=128,format=yuv420p")
        .arg(rate)
        .arg(length);
}

QString ClipFolder::run(const QString &name, const QString &inputs, const QString &encoder) const
{
    QProcess ffmpeg;
    ffmpeg.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // The arguments are split at spaces, so neither an option nor the path may contain one.
    ffmpeg.start("ffmpeg", QStringLiteral("-v error -y -threads 1 %1 %2 %3")
                               .arg(inputs, encoder, path(name))
                               .split(' ', Qt::SkipEmptyParts));
    // A failure fails the test but doesn't end it; the caller gets the path all the same.
    EXPECT_TRUE(ffmpeg.waitForFinished(-1) && ffmpeg.exitCode() == 0) << qPrintable(name);
    return path(name);
}

QString ClipFolder::make(const QString &name, const QString &encoder, int length, const QString &rate) const
{
    return run(name, numbered_pictures(length, rate), encoder);
}

QString ClipFolder::makeWithSound(const QString &name, const QString &encoder, int length) const
{
    return run(
        name, numbered_pictures(length, "25") + " -f lavfi -i sine=frequency=440:sample_rate=48000 -shortest",
        encoder);
}

QString ClipFolder::makeSound(const QString &name, const QString &encoder, double seconds) const
{
    return run(name,
               QStringLiteral("-f lavfi -i sine=frequency=440:sample_rate=48000:duration=%1").arg(seconds),
               encoder);
}

int numberShown(const AVFrame *picture)
{
    if (!picture)
        return -1;
    // Takes the middle of each block, away from the edges that lossy coding blurs. The threshold
    // of 128 lies about halfway between 16 and 235.
    const uint8_t *middle_row = picture->data[0] + 8 * picture->linesize[0];
    int number = 0;
    for (int bit = 0; bit < 10; bit++)
        number |= (middle_row[bit * 8 + 4] > 128) << bit;
    return number;
}

void pull_out_disk_of(const QString &path)
{
    // Reading from a write-only descriptor fails with EBADF. dup2 puts it under the numbers that
    // the readers already hold, so they need not reopen anything to meet the error.
    const int unreadable = open(QFile::encodeName(path), O_WRONLY | O_CLOEXEC);
    for (const QFileInfo &file : QDir("/proc/self/fd").entryInfoList(QDir::AllEntries | QDir::System)) {
        if (file.symLinkTarget() == path)
            dup2(unreadable, file.fileName().toInt());
    }
    close(unreadable);
}
