// Small helpers for texts that people read.
#pragma once

#include <QRegularExpression>
#include <QString>
#include <cstddef>
#include <cstdint>

const char *text_true_false(bool value); // "true", "false"
const char *text_yes_no(bool value);     // "yes", "no"
const QString &empty_qstring();          // one shared empty text

// Changes the text given and returns a copy of it.
QString text_blanks_to_underscores(QString &text);
// Cuts a text to `maximum` characters, the last three of them dots.
QString text_elide(const QString &text, int maximum);
// Letters, digits and underscores, from the generator `rand`.
QString text_random(int count);

// An IPv4 address as it lies in memory in network order: the lowest byte comes first.
QString ip_to_qstring(uint32_t address);
QByteArray ip_to_bytes(uint32_t address);
// Each octet whose byte in the mask isn't 0 stands in bold (HTML).
QString ip_to_bold_qstring(uint32_t address, uint32_t mask);

// "2m", "3cm", "250mm", "10'", "12\"" or millimetres without a unit, in metres. Sets `ok` to 1 or 0.
float parse_length(const QString &text, uint8_t *ok = nullptr);
// "1.50 KB"
QString format_byte_size(uint32_t bytes);

// Insertions, deletions, substitutions and swaps of neighbours that turn `a` into `b`.
int text_edit_distance(const QString &a, const QString &b);
// The first of the longest runs of characters that both texts hold.
QString text_longest_common_substring(const QString &a, const QString &b);
bool text_regex_has_match(const QString &text, const QString &pattern,
                          QRegularExpression::PatternOptions options = QRegularExpression::NoPatternOption);

// The text of a file, with "\n" for whatever ends its lines. A byte-order mark tells the encoding; without
// one it is UTF-8, or what Windows writes in the west when it can't be that.
QString text_decode(const QByteArray &bytes);

// Into a fixed field: UTF-8, cut at the end of a character so that its zero fits, the rest filled with zeros.
void qstr_to_cbuf(const QString &text, char *buffer, size_t size);
// Like qstr_to_cbuf, and also cuts `text` to the part that was stored.
void qstr_to_utf8_buf(QString &text, char *buffer, size_t size);

// The ASCII letters, digits, dashes and underscores among the first `maximum` bytes.
QByteArray name_allowed_chars(const char *name, int maximum);
// Compares the part from the first "." on: "my.show.shw" doesn't end in ".shw" here.
bool text_ext_equals(const char *name, const char *extension);
