// A conversion in a data directory of its own, with what it reports.
#pragma once

#include "media/src/convert/format_conversion.h"
#include "tests/support/media_files.h"

#include <QProcess>
#include <gtest/gtest.h>

struct Reports : IStatusReceiver {
    void error(const QString &text) override { errors += text; }
    void status(const QString &text) override { texts += text; }
    void progress(size_t done, size_t total, const QString &text) override
    {
        steps += QString("%1/%2 %3").arg(done).arg(total).arg(text).trimmed();
        if (onStep)
            onStep(steps.last());
    }
    void partProgress(size_t done, size_t total, const QString &text) override
    {
        parts += QString("%1/%2 %3").arg(done).arg(total).arg(text);
        if (onPart)
            onPart(parts.last());
    }
    void partProgressSpeed(size_t done, size_t total, const QString &text, float) override
    {
        partProgress(done, total, text);
    }

    QStringList errors, texts, steps, parts;
    std::function<void(const QString &text)> onStep, onPart; // to act in the midst of a job
};

class Converting : public testing::Test
{
protected:
    // "a.mp4", "-f lavfi -i testsrc2=d=1 -c:v libx264"; gives the whole path. Blanks in `arguments` separate.
    QString make(const QString &name, const QString &arguments) const
    {
        const QString path = data.path(name);
        QDir().mkpath(QFileInfo(path).path());
        QStringList command = QString("-v error -y -threads 1 " + arguments).split(' ', Qt::SkipEmptyParts);
        EXPECT_EQ(QProcess::execute("ffmpeg", command << path), 0) << qPrintable(name);
        return path;
    }

    // The lines that ffprobe shows of these entries.
    static QStringList probe(const QString &path, const QString &entries)
    {
        QProcess process;
        process.start("ffprobe", {"-v", "error", "-of", "csv", "-show_entries", entries, path});
        process.waitForFinished(-1);
        return QString::fromUtf8(process.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    }

    DataDirectory data;
    Reports reports;
    FormatConversion conversion{reports};
};
