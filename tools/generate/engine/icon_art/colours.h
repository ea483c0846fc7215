// The icons of the built-in colours, with names that people look for.
#pragma once

#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/icons/icons.h"
#include "tools/generate/engine/icon_art/canvas.h"

#include <QHash>
#include <QStringList>

// Red is in the low byte, so 0x0000ff is pure red. That is the reverse of QRgb, which the named
// colours below use. Built-in values have to pass through here before they are compared or
// painted.
inline QColor colour_of(uint32_t value)
{
    return {int(value & 0xff), int(value >> 8 & 0xff), int(value >> 16 & 0xff)};
}

// `value` is a QRgb with red above green and blue, and turns into a QColor by itself where
// distance() takes it.
struct NamedColour {
    const char *name;
    QRgb value;
};

constexpr NamedColour named_colours[] = {
    {"Black", 0xff000000},      {"White", 0xffffffff},       {"Grey", 0xff808080},
    {"Red", 0xffff0000},        {"Dark Red", 0xff800000},    {"Orange", 0xffff8000},
    {"Amber", 0xffffc000},      {"Yellow", 0xffffff00},      {"Straw", 0xffffe08a},
    {"CTO", 0xffff9c6c},        {"Half CTO", 0xffffbd9d},    {"Brown", 0xff804000},
    {"Olive", 0xff808000},      {"Lime", 0xff80ff00},        {"Green", 0xff00ff00},
    {"Dark Green", 0xff006000}, {"Pale Green", 0xffa0ffb0},  {"Turquoise", 0xff00d0a0},
    {"Teal", 0xff008080},       {"Cyan", 0xff00ffff},        {"Pale Blue", 0xffa0e0ff},
    {"Sky Blue", 0xff50a8ff},   {"Blue", 0xff0000ff},        {"Dark Blue", 0xff000080},
    {"Steel Blue", 0xff4878a0}, {"Indigo", 0xff4000ff},      {"Violet", 0xff8000ff},
    {"Purple", 0xff800080},     {"Magenta", 0xffff00ff},     {"Lavender", 0xffc0a0ff},
    {"Pink", 0xffff80c0},       {"Hot Pink", 0xffff0080},    {"Salmon", 0xffff8080},
    {"Coral", 0xffff8046},      {"Deep Purple", 0xff400040}, {"Cream", 0xfffff0e0},
    {"Silver", 0xffb0b3b0},     {"Rose", 0xfff890e0},        {"Mint", 0xffc8fad8},
    {"Deep Green", 0xff004040}, {"Gold", 0xffffa848},
};

inline int distance(QColor a, QColor b)
{
    // The eye sees differences in green best, hence the largest weight. No root is taken, since
    // just the order of the distances matters. The largest result, 9 x 255 x 255 = 585225, fits an
    // int.
    const int red = a.red() - b.red(), green = a.green() - b.green(), blue = a.blue() - b.blue();
    return 2 * red * red + 4 * green * green + 3 * blue * blue;
}

inline const NamedColour &nearest_name(uint32_t colour)
{
    // Of two names at the same distance the one earlier in the table wins. The reference stays
    // valid because the table lasts as long as the program.
    return *std::min_element(
        std::begin(named_colours), std::end(named_colours), [=](const NamedColour &a, const NamedColour &b) {
            return distance(a.value, colour_of(colour)) < distance(b.value, colour_of(colour));
        });
}

// "Blue" for the best blue, "Blue 2" and so on for the others.
inline QStringList colour_names()
{
    // Two passes are needed, because the best match for a name can come after weaker ones. This
    // first pass notes for each name the index of the closest colour.
    QHash<QString, int> best, count;
    for (int i = 0; i < BUILTIN_COLOURS; ++i) {
        const NamedColour &named = nearest_name(builtin_colours[i]);
        const auto apart = [&](int index) {
            return distance(named.value, colour_of(builtin_colours[index]));
        };
        // contains() is asked first, as best[] would otherwise add the name with index 0. With
        // equal distances the earlier index stays.
        if (!best.contains(named.name) || apart(i) < apart(best[named.name]))
            best[named.name] = i;
    }
    QStringList names;
    for (int i = 0; i < BUILTIN_COLOURS; ++i) {
        const QString name = nearest_name(builtin_colours[i]).name;
        // The count starts at 0, so the first of the others gets 2. If colours 3, 7 and 9 are all
        // nearest to "Blue" and 7 is the best, they become "Blue 2", "Blue" and "Blue 3".
        names << (best[name] == i ? name : QString("%1 %2").arg(name).arg(++count[name] + 1));
    }
    return names;
}

inline std::vector<Picture> colours()
{
    // Holds one name for each built-in colour in the same order, so the same index serves for
    // both.
    const QStringList names = colour_names();
    std::vector<Picture> pictures;
    // The index is part of the icon id, so moving a colour within the table changes the id of its
    // icon. It is captured by value because the picture is drawn after the loop has ended.
    for (int i = 0; i < BUILTIN_COLOURS; ++i)
        pictures.push_back({icon_id_of(ICON_COLOURS, uint32_t(i)), names[i], [i](QPainter &p) {
                                p.setBrush(colour_of(builtin_colours[i]));
                                box(p, -1, -1, 2, 2);
                            }});
    return pictures;
}

inline std::vector<Picture> colour_pairs()
{
    std::vector<Picture> pictures;
    for (int i = 0; i < BUILTIN_COLOURS; ++i) {
        const uint32_t first = builtin_colour_pairs[i][0], second = builtin_colour_pairs[i][1];
        // A pair of two zeros is an empty place. One zero alone is black and counts. The id is
        // made from the index in the table, so skipped places leave gaps and don't shift the ids
        // after them.
        if (!first && !second)
            continue;
        // These names are not numbered, so two pairs with the same nearest names are called the
        // same.
        const QString name = QString("%1/%2").arg(nearest_name(first).name, nearest_name(second).name);
        pictures.push_back({icon_id_of(ICON_SPLIT_COLOURS, uint32_t(i)), name, [=](QPainter &p) {
                                p.setBrush(colour_of(first));
                                // The first colour fills the whole square, and the second then
                                // covers half of it. This order leaves no seam along the diagonal.
                                box(p, -1, -1, 2, 2);
                                p.setBrush(colour_of(second));
                                // The half below the diagonal from top right to bottom left; the
                                // first colour stays visible at the top left.
                                p.drawPolygon(Points{{1, -1}, {1, 1}, {-1, 1}});
                            }});
    }
    return pictures;
}
