// Lines of comma-separated fields, and lists of numbers as one text.
#pragma once

#include <QList>
#include <QStringList>

// Copies the field at `position` into the buffer and returns the position of the next one. A field between
// double quotes may hold commas. The line must have no line end: a closing quote counts only before a comma
// or the end. The last field was read when the position reaches the end of the line or no longer moves.
int csv_next_field(const char *line, int position, char *buffer, int size);

// All fields of a line, with their quotes. A separator at the very end adds no empty field.
QStringList csv_split_qstring(const QString &line, QChar separator);

// 1, 2, 3, 5 becomes "1>3,5"
QString int_list_to_range_text(const QList<int> &numbers);
