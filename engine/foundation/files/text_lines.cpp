/*
 * Reads a small text file as a whole and splits it into lines, or refuses it with a reason.
 * text_lines_read checks the file and its size of at most 8 MiB, and split_text_lines returns null
 * or the fault, after which lines already gathered are dropped.
 */
#include "engine/foundation/files/text_lines.h"

#include "engine/foundation/host/host.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>

static const char *split_text_lines(QByteArray content, int longest_line, TextLines &text)
{
    // uchar matters: as signed chars, the bytes of UTF-8 letters would be negative and count as
    // binary.
    const auto is_binary = [](uchar c) { return c < ' ' && c != '\t' && c != '\r' && c != '\n'; };
    if (std::any_of(content.cbegin(), content.cend(), is_binary))
        return "it is not a text file";
    if (content.startsWith("\xEF\xBB\xBF")) // spreadsheets mark UTF-8 so
        content.remove(0, 3);
    // The pairs go first, or each "\r\n" would end two lines.
    content.replace("\r\n", "\n").replace('\r', '\n');
    text.last_line_ended = content.isEmpty() || content.endsWith('\n');
    // With this end added, the search below finds one for every line. Empty content gives no
    // lines.
    if (!text.last_line_ended)
        content += '\n';
    for (int start = 0; start < content.size();) {
        const int end = content.indexOf('\n', start);
        if (end - start > longest_line)
            return "a line is too long";
        text.lines.push_back(content.mid(start, end - start));
        start = end + 1;
    }
    return nullptr;
}

TextLines text_lines_read(const QString &path, int longest_line)
{
    constexpr qint64 largest_file = 8 << 20;
    TextLines text;
    QFile file(path);
    // Opening a pipe or reading a device might never end.
    text.opened = QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly);
    if (!text.opened)
        return text;
    text.fault = file.size() > largest_file ? "it is too large"
                                            : split_text_lines(file.read(largest_file), longest_line, text);
    if (text.fault) {
        text.lines.clear();
        host_log_debug("Could not read %s: %s", qUtf8Printable(path), text.fault);
    }
    return text;
}
