#include "engine/services/audio/audio_metadata_reader.h"

#include <QFile>
#include <QLoggingCategory>
#include <QProcess>
#include <QRegularExpression>
#include <algorithm>
#include <climits>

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
    parseDuration(QString::fromUtf8(ffmpeg.readAll()));
    // After a failure the text file may be that of an earlier run.
    if (ended && ffmpeg.exitStatus() == QProcess::NormalExit && ffmpeg.exitCode() == 0)
        parseMetadataFile();
    else
        qCDebug(tagReaderLog) << "ffmpeg couldn't read the tags of" << audioPath;
}

// "  Duration: 00:03:25.43, start: ...", or "N/A" for the time.
void AudioMetadataReader::parseDuration(const QString &output)
{
    static const QRegularExpression line(R"(^ *Duration: *(?:(\d+):(\d+):(\d+)(?:\.(\d+))?)?)",
                                         QRegularExpression::MultilineOption);
    const QRegularExpressionMatch time = line.match(output);
    if (!time.hasMatch())
        return;
    const auto part = [&time](int i) { return qint64(time.captured(i).toUInt()); };
    const qint64 seconds = (part(1) * 60 + part(2)) * 60 + part(3);
    duration = int(std::min<qint64>(seconds * 1000 + part(4) * 10, INT_MAX));
}

void AudioMetadataReader::parseMetadataFile()
{
    QFile file(metadataPath);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        qCDebug(tagReaderLog) << "File missing: " << metadataPath;
        return;
    }
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n')) {
        if (line.contains("title="))
            title = line.section('=', 1, 1);
        else if (line.contains("artist="))
            artist = line.section('=', 1, 1);
    }
    emit loadedMetadata();
}
