/*
 * Turns file names, or the parts of a fixture's name, into one stem and compares stems without
 * regard to case. Both constructors fill the same member, from which key and file_name derive
 * their results. stem_for_field makes the short form that fits a field of fixed size, and
 * stem_means builds that form again to recognise it.
 */
#include "engine/personality/fixture_stem.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/show/heads/personality.h"

#include <cstdio>
#include <cstring>
#include <strings.h>

constexpr char extension[] = ".hed";
constexpr char number_format[] = "#%04x";
constexpr size_t number_length = 5;

QByteArray stem_for_field(const QByteArray &stem)
{
    if (stem.size() < PERSON_TEXT_SIZE)
        return stem;
    // The checksum is taken in lower case, so that spellings that differ in case get the same
    // number.
    const QByteArray whole = stem.toLower();
    char number[8];
    snprintf(number, sizeof number, number_format, qChecksum(whole.constData(), uint(whole.size())));
    // Leaves room for the closing zero and the five characters of the number, such as "#0a3f".
    int end = PERSON_TEXT_SIZE - 1 - int(number_length);
    while (end > 0 && (stem[end] & 0xC0) == 0x80) // inside a character
        --end;
    return stem.left(end).append(number);
}

bool stem_means(const char *stem, const char *whole)
{
    if (!strcasecmp(stem, whole))
        return true;
    const size_t length = strlen(stem);
    return length > number_length && stem[length - number_length] == '#' &&
           !strncasecmp(stem, whole, length - number_length) && !strcasecmp(stem, stem_for_field(whole));
}

FixtureStem::FixtureStem(const QByteArray &file) : stem(file)
{
    path_file_name(stem.data());
    // path_file_name works on the bytes in place, so the array must be cut to the text that
    // remains.
    stem.resize(int(qstrlen(stem)));
    constexpr int length = sizeof extension - 1;
    if (!qstricmp(stem.right(length), extension))
        stem.chop(length);
}

FixtureStem::FixtureStem(const char *manufacturer, const char *short_name, const char *mode)
{
    QByteArray names = QByteArray(manufacturer) + '_' + short_name;
    if (*mode)
        names += QByteArray("_") + mode;
    stem = fs_safe_name(QString::fromUtf8(names)).toUtf8();
}

QByteArray FixtureStem::key() const
{
    // As strcasecmp does it. QByteArray::toLower also changes bytes of umlauts.
    QByteArray key = stem;
    for (char &letter : key)
        if (letter >= 'A' && letter <= 'Z')
            letter += 'a' - 'A';
    return key;
}

QByteArray FixtureStem::file_name() const
{
    return stem.isEmpty() ? stem : stem + extension;
}
