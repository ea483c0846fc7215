// The user's own gels, read from files of comma-separated lines: name, number, colour, x, y, Y.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <vector>

#include <QFile>

#include "engine/colour/gel_lists.h"
#include "engine/colour/rgb_space.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int LONGEST_LINE = 9999, LONGEST_NUMBER = 8;

struct UserList {
    std::vector<GelRecord> gels; // by number
    // Gels point into these strings. A deque leaves them in place as it grows, where a vector
    // would move them and break the pointers.
    std::deque<std::string> names;
};

std::array<UserList, GEL_USER5 - GEL_USER1 + 1> lists;

// The number in a field, 65535 when it holds none.
uint16_t readNumber(const QByteArray &field)
{
    bool ok;
    uint16_t number = field.trimmed().toUShort(&ok);
    return ok ? number : UINT16_MAX;
}

float readDecimal(const QByteArray &field)
{
    float value = field.left(LONGEST_NUMBER).trimmed().toFloat();
    return std::isfinite(value) ? value : 0;
}

void addLine(UserList &list, const QByteArray &line)
{
    const QList<QByteArray> fields = line.split(',');
    GelRecord gel;
    gel.number = readNumber(fields.value(1));
    // Also drops lines without a number, such as a heading, since readNumber gives 65535 for them.
    if (gel.number >= 1000)
        return;

    gel.colourSource0 = fields.value(2).left(LONGEST_NUMBER).trimmed().toUInt(nullptr, 16);
    gel.xy[0] = {readDecimal(fields.value(3)), readDecimal(fields.value(4))};
    // A positive Y means that x and y count and the colour is worked out from them; otherwise x
    // and y come from the hexadecimal colour, whose low byte is red.
    if (readDecimal(fields.value(5)) > 0) {
        XyYColour colour = colour_value_set(gel.xy[0], 1);
        RgbColour rgb = colour_rgb_into_gamut(colour_xyY_to_rgb(colour, nullptr));
        gel.colourSource0 = gel_colour_swap(colour_rgb_to_hex24(rgb.r, rgb.g, rgb.b));
    } else {
        XyYColour colour = colour_rgb24_to_xyY(gel.colourSource0, true);
        gel.xy[0] = {colour.x, colour.y};
    }
    gel.name = list.names.emplace_back(fields[0].constData()).c_str();
    gel.flags = GEL_IN_CATALOGUE;
    auto byNumber = [](const GelRecord &a, const GelRecord &b) { return a.number < b.number; };
    // upper_bound puts a repeated number behind the earlier ones, so equal numbers keep the order
    // of the file.
    list.gels.insert(std::upper_bound(list.gels.begin(), list.gels.end(), gel, byNumber), gel);
}

} // namespace

// The span is only good until user_gels_read fills the same kind again.
std::span<const GelRecord> user_gels_table(int kind)
{
    if (!gel_kind_is_user(kind))
        return {};
    return lists[kind - GEL_USER1].gels;
}

int user_gels_read(const char *path, int kind)
{
    QFile file(QString::fromUtf8(path));
    if (!gel_kind_is_user(kind) || !file.exists())
        return 0;
    UserList &list = lists[kind - GEL_USER1];
    // From here the old gels and names are gone, even if the file can't be opened, so the
    // catalogue is rebuilt in either case.
    list = {};
    bool opened = file.open(QIODevice::ReadOnly);
    while (opened && !file.atEnd()) {
        // A longer line is cut, and its rest is read as the next line.
        QByteArray line = file.readLine(LONGEST_LINE + 1);
        if (line.endsWith('\n'))
            line.chop(1);
        addLine(list, line);
    }
    gel_catalogue_build();
    return opened;
}

void user_gels_load()
{
    // Fills only kinds that are still empty; GEL_USER1 reads heads/usergels1.csv.
    for (int kind = GEL_USER1; kind <= GEL_USER5; ++kind)
        if (gel_catalogue_size(kind) == 0) {
            QString name = QString("heads/usergels%1.csv").arg(kind - GEL_USER1 + 1);
            user_gels_read(datadir_show_file(name).toUtf8(), kind);
        }
}
