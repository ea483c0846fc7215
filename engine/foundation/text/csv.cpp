#include "engine/foundation/text/csv.h"

#include <algorithm>
#include <cstring>

// The position of the quote that closes the field opened at `position`, or -1.
static int closing_quote(const char *line, int position, int length)
{
    for (int i = position + 1; i < length; ++i)
        if (line[i] == '"' && (i + 1 == length || line[i + 1] == ','))
            return i;
    return -1;
}

int csv_next_field(const char *line, int position, char *buffer, int size)
{
    if (size > 0)
        buffer[0] = 0;
    const int length = line ? int(strlen(line)) : 0;
    if (position < 0 || position >= length)
        return position;

    const int quote = line[position] == '"' ? closing_quote(line, position, length) : -1;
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

QStringList csv_split_qstring(const QString &line, QChar separator)
{
    QStringList fields;
    bool quoted = false;
    int start = 0;
    for (int i = 0; i < line.size(); ++i) {
        if (line[i] == '"')
            quoted = !quoted;
        if (line[i] == separator && !quoted) {
            fields += line.mid(start, i - start);
            start = i + 1;
        }
    }
    if (start < line.size())
        fields += line.mid(start);
    return fields;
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
