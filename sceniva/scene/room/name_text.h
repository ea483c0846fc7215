#pragma once

#include <QString>

// A name of the show as its record holds it. Older shows have theirs in Latin-1.
template <size_t size> QString vis_name_text(const char (&field)[size])
{
    const QByteArray bytes(field, int(qstrnlen(field, size)));
    const QString text = QString::fromUtf8(bytes);
    return text.contains(QChar::ReplacementCharacter) ? QString::fromLatin1(bytes) : text;
}
