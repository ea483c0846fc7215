#pragma once
// Text files that other programs wrote, and the numbers in them.

#include <QRegularExpression>
#include <QStringList>
#include <optional>

// As text_decode gives it. Nothing when the file can't be read.
std::optional<QString> import_read_text(const char *path);
std::optional<QStringList> import_read_lines(const char *path);
bool import_line_is_binary(const QString &line);

// The first number in the text, with either decimal mark. An exponent needs its sign.
float parse_number_text(QString &text, bool *ok = nullptr); // leaves the text with "." as its mark
float parse_number_value(QString text, bool *ok = nullptr);

QRegularExpression unit_word_pattern(const QString &word); // as a whole word, in any case
