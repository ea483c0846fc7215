// Lines of comma-separated fields, and lists of numbers as one text.
#pragma once

#include <QList>
#include <QStringList>
#include <vector>

// Copies the field at `position` into the buffer and returns the position of the next one. A field between
// double quotes may hold commas. The line must have no line end: a closing quote counts only before a comma
// or the end. The last field was read when the position reaches the end of the line or no longer moves.
int csv_next_field(const char *line, int position, char *buffer, int size);

// A row of a list that a spreadsheet or another program wrote.
struct CsvRecord {
    int line; // in the text, from 1
    QStringList cells;
};

// Takes a whole text apart, with "\n" as its line ends. Quoted cells may hold separators, line ends and
// doubled quotes; a separator at the very end of a row adds no empty cell. Without a given separator, each
// row is split at the character that csv_separator finds for it.
std::vector<CsvRecord> csv_read(const QString &text, QChar separator = {});
// The separator of the row that begins at `start`: the comma, semicolon or tab that it holds most of.
QChar csv_separator(const QString &text, int start = 0);

// The same for one line, but the cells keep their quotes and the blanks round them.
QStringList csv_split_qstring(const QString &line, QChar separator);
QString csv_cell_text(const QString &cell); // the text without its quotes and the blanks round them

// 1, 2, 3, 5 becomes "1>3,5"
QString int_list_to_range_text(const QList<int> &numbers);
