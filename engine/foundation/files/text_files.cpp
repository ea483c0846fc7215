#include "engine/foundation/files/text_files.h"

#include "engine/foundation/host/host.h"

#include <QFile>
#include <QTextStream>

static bool open_or_log(QFile &file, QIODevice::OpenMode mode)
{
    if (file.open(mode))
        return true;
    host_log_debug("Could not open %s", file.fileName().toUtf8().constData());
    return false;
}

void text_lines_replace(QTextStream &input, QTextStream &output, const TextReplacements &replacements)
{
    QString line;
    while (input.readLineInto(&line)) {
        for (const auto &[from, to] : replacements)
            line.replace(from, to);
        output << line << '\n';
    }
}

QByteArray read_text_file_utf8(const QString &path, const TextReplacements &replacements)
{
    return text_file_read_replaced(path, replacements).toUtf8();
}

QString text_file_read_replaced(const QString &path, const TextReplacements &replacements)
{
    QFile file(path);
    if (!open_or_log(file, QIODevice::ReadOnly))
        return {};
    QString text;
    QTextStream input(&file), output(&text);
    input.setCodec("UTF-8");
    text_lines_replace(input, output, replacements);
    return text;
}

bool text_file_replace_to_file(const QString &source, const QString &destination,
                               const TextReplacements &replacements)
{
    QFile in(source), out(destination);
    if (!open_or_log(in, QIODevice::ReadOnly) || !open_or_log(out, QIODevice::WriteOnly))
        return false;
    QTextStream input(&in), output(&out);
    input.setCodec("UTF-8");
    output.setCodec("UTF-8");
    text_lines_replace(input, output, replacements);
    output.flush();
    return output.status() == QTextStream::Ok && out.flush();
}
