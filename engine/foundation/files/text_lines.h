// Small text files that people and other programs write: lists and tables, one row a line.
#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

struct TextLines {
    std::vector<QByteArray> lines; // without their ends
    bool last_line_ended = true;
    bool opened = false;
    const char *fault = nullptr; // why a file that opened gave no lines

    explicit operator bool() const { return opened && !fault; }
};

// All lines or none. A file that is binary, huge or has a longer line is refused, with one line in the log.
TextLines text_lines_read(const QString &path, int longest_line = 9999);
