#include "engine/foundation/text/csv.h"

#include <algorithm>
#include <cstring>

// The position of the quote that closes the field opened at `position`, or -1.
static int closing_quote(const char *line, int position)
{
    for (int i = position + 1; line[i]; ++i)
        if (line[i] == '"' && (!line[i + 1] || line[i + 1] == ','))
            return i;
    return -1;
}

int csv_next_field(const char *line, int position, char *buffer, int size)
{
    if (size > 0)
        buffer[0] = 0;
    if (!line || position < 0 || strnlen(line, size_t(position) + 1) <= size_t(position))
        return position;

    const int quote = line[position] == '"' ? closing_quote(line, position) : -1;
    const int start = quote >= 0 ? position + 1 : position;
    const int end = quote >= 0 ? quote : position + int(strcspn(line + position, ","));
    if (size > 0) {
        const int count = std::min(end - start, size - 1);
        memcpy(buffer, line + start, count);
        buffer[count] = 0;
    }
    const int next = quote >= 0 ? quote + 1 : end;
    return line[next] == ',' ? next + 1 : next;
}

namespace
{

constexpr QChar CSV_QUOTE = '"';

bool cell_ends_at(const QString &text, int position, QChar separator)
{
    return position >= text.size() || text[position] == separator || text[position] == '\n';
}

int skip_blanks(const QString &text, int position)
{
    while (position < text.size() && text[position] == ' ')
        ++position;
    return position;
}

// The quote that closes the cell which another one opened, or -1. People also write inches into a quoted
// cell: a quote inside counts as text, but not behind a line end. There it belongs to the next row, and the
// first one was text itself.
int closing_quote(const QString &text, int opening, QChar separator)
{
    bool on_same_line = true;
    for (int i = opening + 1; i < text.size(); ++i) {
        on_same_line &= text[i] != '\n';
        if (text[i] != CSV_QUOTE)
            continue;
        if (cell_ends_at(text, skip_blanks(text, i + 1), separator))
            return i;
        if (i + 1 < text.size() && text[i + 1] == CSV_QUOTE)
            ++i;
        else if (!on_same_line)
            return -1;
    }
    return -1;
}

// The position of the separator or line end behind the cell.
int end_of_cell(const QString &text, int start, QChar separator)
{
    int end = skip_blanks(text, start);
    if (end < text.size() && text[end] == CSV_QUOTE)
        end = std::max(closing_quote(text, end, separator), end) + 1;
    while (!cell_ends_at(text, end, separator))
        ++end;
    return end;
}

// Takes the row at `position` apart and moves on to the next one. The cells keep their quotes.
QStringList next_row(const QString &text, int &position, QChar separator)
{
    QStringList cells;
    while (position < text.size()) {
        const int end = end_of_cell(text, position, separator);
        const bool row_ends = end == text.size() || text[end] == '\n';
        if (!row_ends || end > position)
            cells += text.mid(position, end - position);
        position = end + 1;
        if (row_ends)
            break;
    }
    return cells;
}

} // namespace

QStringList csv_split_qstring(const QString &line, QChar separator)
{
    int position = 0;
    return next_row(line, position, separator);
}

QString csv_cell_text(const QString &cell)
{
    QString text = cell.trimmed();
    if (text.size() >= 2 && text.startsWith(CSV_QUOTE) && text.endsWith(CSV_QUOTE))
        text = text.mid(1, text.size() - 2).replace("\"\"", "\"");
    return text.replace('\n', ' ').trimmed();
}

QChar csv_separator(const QString &text, int start)
{
    QChar best = ',';
    int most = 0;
    for (const QChar separator : {',', ';', '\t'}) {
        int position = start;
        const int count = int(next_row(text, position, separator).size());
        if (count > most)
            best = separator;
        most = std::max(most, count);
    }
    return best;
}

std::vector<CsvRecord> csv_read(const QString &text, QChar separator)
{
    std::vector<CsvRecord> rows;
    int line = 1;
    for (int position = 0; position < text.size();) {
        const int start = position;
        CsvRecord row = {
            line, next_row(text, position, separator.isNull() ? csv_separator(text, start) : separator)};
        for (QString &cell : row.cells)
            cell = csv_cell_text(cell);
        rows.push_back(std::move(row));
        line += int(std::count(text.begin() + start, text.begin() + std::min(position, text.size()), '\n'));
    }
    return rows;
}

QString int_list_to_range_text(const QList<int> &numbers)
{
    QStringList runs;
    for (int i = 0; i < numbers.size(); ++i) {
        const int first = numbers[i];
        while (i + 1 < numbers.size() && std::abs(qint64(numbers[i + 1]) - numbers[i]) == 1)
            ++i;
        runs += first == numbers[i] ? QString::number(first) : QString("%1>%2").arg(first).arg(numbers[i]);
    }
    return runs.join(',');
}
