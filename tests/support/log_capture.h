// Collects what the engine writes into the log while it lives.
#pragma once

#include <QStringList>
#include <QTemporaryDir>

#include "engine/foundation/host/logger.h"

class LogCapture
{
public:
    LogCapture()
    {
        auto *log = new Logger(dir.filePath("test.log"));
        log->setLevelEnabled(LEVEL_DEBUG, true);
        Logger::install(log);
    }
    ~LogCapture() { Logger::remove(); }

    // The texts without time, level and thread.
    QStringList lines() const
    {
        QFile file(dir.filePath("test.log"));
        if (!file.open(QIODevice::ReadOnly))
            return {};
        QStringList texts;
        for (const QString &line : QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts))
            texts += line.mid(21);
        return texts;
    }

private:
    QTemporaryDir dir;
};
