#include "engine/services/audio/audio_metadata_reader.h"

#include <QFile>
#include <QLoggingCategory>
#include <QProcess>
#include <QRegularExpression>

#include "engine/services/audio/ffmpeg_output.h"
#include "engine/services/ffmpeg.h"

static Q_LOGGING_CATEGORY(tagReaderLog, "audio.metadata.reader", QtInfoMsg);

void AudioMetadataReader::readMetadata()
{
    constexpr int LONGEST_RUN_MS = 30000;
    if (!QFile::exists(ffmpeg_path())) {
        qCDebug(tagReaderLog) << "Processing failed wrong thread!";
        return;
    }
    metadataPath = itemFolder + '/' + baseName + ".txt";
    QProcess ffmpeg;
    ffmpeg.setProcessChannelMode(QProcess::MergedChannels);
    ffmpeg.start(ffmpeg_path(), {"-hide_banner", "-i", audioPath, "-y", "-f", "ffmetadata", metadataPath});
    const bool ended = ffmpeg.waitForFinished(LONGEST_RUN_MS);
    const QString output = QString::fromUtf8(ffmpeg.readAll());
    duration = ffmpeg_duration(output).value_or(duration);
    // The text file may be that of an earlier run when ffmpeg has failed.
    if (!ended || ffmpeg.exitStatus() != QProcess::NormalExit || ffmpeg.exitCode() != 0) {
        qCDebug(tagReaderLog) << "ffmpeg couldn't read the tags of" << audioPath;
        return;
    }
    parseSoundTags(output);
    parseMetadataFile();
}

// An Ogg file has its tags with the sound itself, and ffmpeg leaves those out of the text file.
void AudioMetadataReader::parseSoundTags(const QString &output)
{
    static const QRegularExpression block(R"(^ *Stream #0:\d+.*: Audio: .*\n( *)Metadata:\n((?:\1  .*\n)+))",
                                          QRegularExpression::MultilineOption);
    if (!ffmpeg_opened_ogg(output))
        return;
    for (const QString &line : block.match(output).captured(2).split('\n'))
        takeTag(line.section(':', 0, 0).trimmed(), line.section(": ", 1));
}

void AudioMetadataReader::takeTag(const QString &name, const QString &value)
{
    if (name.endsWith("title", Qt::CaseInsensitive))
        title = value;
    else if (name.endsWith("artist", Qt::CaseInsensitive)) // the album's artist counts as well
        artist = value;
}

void AudioMetadataReader::parseMetadataFile()
{
    QFile file(metadataPath);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        qCDebug(tagReaderLog) << "File missing: " << metadataPath;
        return;
    }
    const QString text = QString::fromUtf8(file.readAll());
    // A backslash stands before each "=", ";", "#", "\" and line end that belongs to a text.
    static const QRegularExpression tag(R"(^((?:[^=\\\n]++|\\.)++)=((?:[^=\\\n]++|\\.)*+))",
                                        QRegularExpression::MultilineOption |
                                            QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression escaped(R"(\\(.))", QRegularExpression::DotMatchesEverythingOption);
    const int chapters = text.indexOf("\n[CHAPTER]"); // chapters have titles of their own
    for (auto tags = tag.globalMatch(text.left(chapters)); tags.hasNext();) {
        const QRegularExpressionMatch match = tags.next();
        takeTag(match.captured(1), match.captured(2).replace(escaped, "\\1"));
    }
    emit loadedMetadata();
}
