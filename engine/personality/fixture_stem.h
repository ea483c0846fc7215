// What a fixture type is known by, in the library, in shows and on other consoles: the name of its file
// without folder and ".hed". Other dots belong to it, as in "Acme_Spot 1.2K".
#pragma once

#include <QByteArray>

// As the fields of a fixture type hold a stem. A long one is cut, and gets a number that tells it from others
// with the same beginning: those are often the modes of one model.
QByteArray stem_for_field(const QByteArray &stem);
// Whether a stem, whole or from such a field, means the fixture whose file is called `whole`.
bool stem_means(const char *stem, const char *whole);

class FixtureStem
{
public:
    // Makes the stem of a file's path or name, or of a stem.
    explicit FixtureStem(const QByteArray &file);
    // "manufacturer_name_mode", or "manufacturer_name" without a mode. Empty when they give no safe file
    // name.
    FixtureStem(const char *manufacturer, const char *short_name, const char *mode);

    bool is_empty() const { return stem.isEmpty(); }
    bool is(const char *other) const { return !qstricmp(stem, other); }
    const QByteArray &text() const { return stem; }
    QByteArray key() const;       // equal for equal stems
    QByteArray file_name() const; // empty without a stem

private:
    QByteArray stem;
};
