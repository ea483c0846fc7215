#pragma once
// Text files that other programs wrote, and the numbers in them.

#include <QRegularExpression>
#include <QStringList>
#include <optional>

// Its lines, whatever ends them. A byte-order mark tells the encoding; without one it is UTF-8, or Latin-1
// when it can't be that. Nothing when the file can't be read.
std::optional<QStringList> import_read_lines(const char *path);
bool import_line_is_binary(const QString &line);

// The first number in the text, with either decimal mark. An exponent needs its sign.
float parse_number_text(QString &text, bool *ok = nullptr); // leaves the text with "." as its mark
float parse_number_value(QString text, bool *ok = nullptr);

QRegularExpression unit_word_pattern(const QString &word); // as a whole word, in any case
