// Writes a film as plain frames, for consoles.
#include "media/src/convert/format_conversion.h"

#include "engine/foundation/files/files.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/convert/ffmpeg_commands.h"

// Turns a film into a ZMV file in two steps: FFmpeg decodes it into numbered pictures in a
// temporary directory, then writeFrames of ZmvWriter works through them. Checks of the input, the
// size and the output come first, and a failed one ends the job through finish with its own
// message. A stop is looked for again after each step, so that it is reported as an interruption
// and not as an error.
static constexpr char CONSOLE_RATE[] = "33.3333";
static constexpr char ZMV_INTERRUPTED[] = "ZMV conversion interrupted";

void FormatConversion::convertToZmv(const ZMVConvertInfo &info)
{
    if (isStopped())
        return;
    const QString folder = ZmvWriter::outputDirectory();
    if (!QFileInfo::exists(info.fileName))
        return finish("File does not exist", 0, 0);
    ZmvWriter writer(info, log);
    // This comes before the folder and the output file are made, so a refused size leaves neither
    // behind.
    if (writer.isTooLarge())
        return finish("Can not create a pixel map that big", 0, 0);
    if (!fs_make_dir(folder))
        return finish(QStringLiteral("Could not create ZMV directory \"%1\"").arg(folder), 0, 0);
    const QFile &output = writer.openNextFile();
    if (!output.isOpen())
        return finish(QStringLiteral("No space for any more ZMV files, or cannot write to directory \"%1\"")
                          .arg(folder),
                      0, 0);
    status.status("ZMV file name : " + output.fileName());
    if (!writer.createTemporaryDirectory())
        return finish("Could not create temporary directory", 0, 0);
    status.progress(1, 15, {});

    QStringList command = ffmpegCommand(QFileInfo(info.fileName).absoluteFilePath());
    if (!info.keepFrameRate)
        command += {"-r", CONSOLE_RATE};
    command += {"-vf", QStringLiteral("vflip, scale=%1:%2").arg(info.width).arg(info.height), "-pix_fmt",
                "bgra", writer.framePattern()};
    try {
        run("Create BMP files", command);
        // The callback returns false once the job is stopped. writeFrames then returns without
        // throwing, so the stop has to be told from a normal end below.
        const size_t failures = writer.writeFrames([this](size_t frame, size_t count) {
            status.progress(frame, count, {});
            return !isStopped();
        });
        if (isStopped())
            finish(ZMV_INTERRUPTED, 0, 0);
        else if (!writer.hasFrames())
            finish("ZMV conversion made no frames, and ended", 0, 1);
        else
            finish("ZMV conversion complete", 100, failures);
    } catch (const ConversionError &error) {
        if (isStopped())
            return finish(ZMV_INTERRUPTED, 0, 0);
        // Only this text in errorOutput tells a film that is too large from other decoding errors,
        // so it must match FFmpeg's wording.
        const bool isTooLarge = errorOutput.contains("Error opening filters");
        finish(isTooLarge ? "Movie is too large to be scaled down to fit the pixelmap grid. Try scaling it "
                            "down before converting it."
                          : "Error decoding movie: " + error.text,
               0, 0);
    }
}
