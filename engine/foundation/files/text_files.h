// Text files read through a list of replacements, as shader sources are.
#pragma once

#include <QByteArray>
#include <QList>
#include <QPair>
#include <QString>

class QTextStream;

using TextReplacements = QList<QPair<QString, QString>>; // from, to

void text_lines_replace(QTextStream &input, QTextStream &output, const TextReplacements &replacements);
// Empty when the file can't be opened.
QByteArray read_text_file_utf8(const QString &path, const TextReplacements &replacements = {});
QString text_file_read_replaced(const QString &path, const TextReplacements &replacements = {});
bool text_file_replace_to_file(const QString &source, const QString &destination,
                               const TextReplacements &replacements);
