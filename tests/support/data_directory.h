#pragma once

#include <QByteArray>
#include <QString>
#include <QTemporaryDir>

// A data directory of the test's own, in a temporary folder. The engine works in it from here on, and the
// settings that it keeps outside go there too. Make one at the start of a test.
class DataDirectory
{
public:
    DataDirectory();

    QString path(const QString &name = {}) const;                     // "show/a.shw" -> its full path
    void write(const QString &name, const QByteArray &content) const; // makes its folder too
    QByteArray read(const QString &name) const;
    bool has(const QString &name) const;

private:
    QTemporaryDir folder;
};
