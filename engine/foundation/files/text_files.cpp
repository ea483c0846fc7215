/*
 * Reads text files as UTF-8, applies replacements line by line and hands the result on as a
 * string, as bytes or to another file. These ways meet in read_replaced. The whole text is in
 * memory before replace_file starts, so the destination may be the source itself.
 */
#include "engine/foundation/files/text_files.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"

#include <QFile>
#include <QTextStream>

static bool open_or_log(QFile &file)
{
    if (file.open(QIODevice::ReadOnly))
        return true;
    host_log_debug("Could not open %s", file.fileName().toUtf8().constData());
    return false;
}

void text_lines_replace(QTextStream &input, QTextStream &output, const TextReplacements &replacements)
{
    QString line;
    while (input.readLineInto(&line)) {
        // The pairs work in order, each on the result of the one before: with a to b and b to c,
        // "a" becomes "c". No match can span two lines, and a last line without an end gains one.
        for (const auto &[from, to] : replacements)
            line.replace(from, to);
        output << line << '\n';
    }
}

static QString read_replaced(QFile &file, const TextReplacements &replacements)
{
    QString text;
    QTextStream input(&file), output(&text);
    input.setCodec("UTF-8");
    text_lines_replace(input, output, replacements);
    return text;
}

QByteArray read_text_file_utf8(const QString &path, const TextReplacements &replacements)
{
    return text_file_read_replaced(path, replacements).toUtf8();
}

QString text_file_read_replaced(const QString &path, const TextReplacements &replacements)
{
    QFile file(path);
    return open_or_log(file) ? read_replaced(file, replacements) : QString();
}

bool text_file_replace_to_file(const QString &source, const QString &destination,
                               const TextReplacements &replacements)
{
    QFile in(source);
    if (!open_or_log(in))
        return false;
    if (replace_file(destination, read_replaced(in, replacements).toUtf8()))
        return true;
    host_log_debug("Could not open %s", destination.toUtf8().constData());
    return false;
}
