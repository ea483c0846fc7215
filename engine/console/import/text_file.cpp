/*
 * Reads whole text files with a limit on their size, splits them into lines, and picks numbers out
 * of loosely written text.
 */
#include "engine/console/import/text_file.h"

#include <QFileInfo>
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/foundation/text/text.h"

std::optional<QString> import_read_text(const char *path)
{
    constexpr qint64 largest_file = 128 << 20;
    QFile file(QString::fromUtf8(path));
    // isFile keeps folders out, and files over 128 MiB are refused before anything is read.
    if (!QFileInfo(file).isFile() || file.size() > largest_file || !file.open(QIODevice::ReadOnly))
        return {};
    return text_decode(file.readAll());
}

std::optional<QStringList> import_read_lines(const char *path)
{
    const std::optional<QString> text = import_read_text(path);
    if (!text)
        return {};
    QStringList lines = text->split('\n');
    // A final line break leaves an empty last piece: "a\nb\n" gives two lines, and an empty text
    // none.
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

bool import_line_is_binary(const QString &line)
{
    return std::any_of(line.begin(), line.end(), [](QChar c) { return c < ' ' && c != '\t'; });
}

float parse_number_text(QString &text, bool *ok)
{
    static const QRegularExpression number(R"([+-]?[0-9]*\.?[0-9]+(e[+-][0-9]+)?)");
    // With a point present, commas stay and end the number: "12,5" reads as 12.5, but "1,234.5" as
    // 1. Text without digits gives 0 and sets `ok` to false.
    if (!text.contains('.'))
        text.replace(',', '.');
    text.replace('E', 'e');
    // As a float, what is too large for one would read as 0.
    const double value = number.match(text).captured().toDouble(ok);
    return std::abs(value) > FLT_MAX ? float(std::copysign(INFINITY, value)) : float(value);
}

float parse_number_value(QString text, bool *ok)
{
    return parse_number_text(text, ok);
}

QRegularExpression unit_word_pattern(const QString &word)
{
    // The word goes in unescaped, so pattern characters in it keep their special meaning.
    return QRegularExpression("\\b" + word + "\\b", QRegularExpression::CaseInsensitiveOption);
}
