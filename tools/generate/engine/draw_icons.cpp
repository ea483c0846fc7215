// Draws the icons that come with the programs: gobos, colours, heads and signs.
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_icons . [sheet.png]
//
// Writes an icon file each into data/user/show/icons, and the resources that let Sceniva find them when a
// show folder has none. The sheet shows them all.

#include "engine/foundation/files/replace_file.h"
#include "engine/personality/icons/icons.h"
#include "tools/generate/engine/icon_art/colours.h"
#include "tools/generate/engine/icon_art/geometric_gobos.h"
#include "tools/generate/engine/icon_art/heads.h"
#include "tools/generate/engine/icon_art/natural_gobos.h"
#include "tools/generate/engine/icon_art/signs.h"
#include "tools/generate/engine/icon_art/textured_gobos.h"

#include <QApplication>
#include <vector>

// Turns tables of ids, names and drawing functions into icon files. main() collects the pictures
// of every table in one list, rendering each at a size that depends on its kind; the optional
// sheet, the icon files and the resource list are then all made from that list, in its order. A
// drawing works in units from -1 to 1 around the centre and never sees pixels, so a size can
// change without touching it. The icon files come before the resources, because the resource list
// refers to them by path.
constexpr int gobo_size = 512; // gobos are projected
constexpr int sign_size = 128;
constexpr int colour_size = 64;

static std::vector<Picture> gobos()
{
    // Copies count and open into the inner function, which is called long after spoked() has
    // returned.
    const auto spoked = [](int count, double open) { return [=](QPainter &p) { spokes(p, count, open); }; };
    return {
        {0x0A000001, "Open", open_gobo},
        {0x0A000002, "Half", half_disc},
        {0x0A000003, "Split", split_disc},
        {0x0A000004, "Slot", [](QPainter &p) { box(p, -1, -0.17, 2, 0.34); }},
        {0x0A000005, "Square", [](QPainter &p) { box(p, -0.65, -0.65, 1.3, 1.3); }},
        {0x0A000006, "Triangle", triangle},
        {0x0A000007, "Pin", [](QPainter &p) { disc(p, {}, 0.22); }},
        {0x0A000008, "Plus", plus},
        {0x0B000001, "Ring", [](QPainter &p) { ring(p, {}, 0.82, 0.24); }},
        {0x0B000002, "Rings", rings},
        {0x0B000003, "Crescent", crescent},
        {0x0B000004, "Bubbles", bubbles},
        {0x0B000005, "Woven Circles", woven_circles},
        {0x0C000001, "Dots", dot_grid},
        {0x0C000002, "Dot Ring", dot_ring},
        {0x0C000003, "Dot Spray", dot_spray},
        {0x0C000004, "Cone", dot_burst},
        {0x0C000005, "Big Dots", big_dots},
        {0x0D000001, "Lines", bars},
        {0x0D000002, "Line Fan", line_fan},
        {0x0D000003, "Waves", wavy_lines},
        {0x0D000004, "Zigzag", zigzag},
        {0x0D000005, "Rain", rain},
        {0x0E000001, "Triangle Ring", triangle_ring},
        {0x0E000002, "Triangle Sieve", triangle_sieve},
        {0x0E000003, "Shards", shards},
        {0x0F000001, "Grid", grid},
        {0x0F000002, "Checks", checks},
        {0x0F000003, "Mesh", mesh},
        {0x0F000004, "Bricks", bricks},
        {0x0F000005, "Window", window},
        {0x0F000006, "Blinds", blinds},
        {0x0F000007, "Honeycomb", honeycomb},
        {0x10000001, "Three Spokes", spoked(3, 0.5)},
        {0x10000002, "Spokes", spoked(8, 0.5)},
        {0x10000003, "Fine Spokes", spoked(18, 0.42)},
        {0x10000004, "Propeller", propeller},
        {0x10000005, "Ray Burst", ray_burst},
        {0x11000001, "Star", five_point_star},
        {0x11000002, "Stars", star_scatter},
        {0x11000003, "Star Ring", star_ring},
        {0x11000004, "Snowflake", snowflake},
        {0x11000005, "Night Sky", night_sky},
        {0x12000001, "Sun", sun},
        {0x12000002, "Flames", flames},
        {0x12000003, "Fire Ring", fire_ring},
        {0x13000001, "Hearts", hearts},
        {0x13000002, "Cogs", cogs},
        {0x13000003, "Notes", notes},
        {0x14000001, "Spiral", spiral},
        {0x14000002, "Vortex", vortex},
        {0x14000003, "Seed Spiral", seed_spiral},
        {0x14000004, "Coil", coil},
        {0x16000001, "Leaves", leaves},
        {0x16000002, "Tree", tree},
        {0x16000003, "Forest", forest},
        {0x16000004, "Palm", palm},
        {0x17000001, "Cubes", cubes},
        {0x17000002, "Tunnel", tunnel},
        {0x1C000001, "Breakup", soft_breakup},
        {0x1C000002, "Leaf Breakup", foliage},
        {0x1C000003, "Broken Glass", broken_glass},
        {0x1C000004, "Long Breakup", long_breakup},
        {0x1C000005, "Angular Breakup", angular_breakup},
        {0x1D000001, "Clouds", clouds},
        {0x1D000002, "Water", water},
        {0x1D000003, "Ripples", ripples},
        {0x1D000004, "Lava", lava},
        {0x1E000001, "Three Colours", three_colours},
        {0x1E000002, "Colour Dots", colour_dots},
        {0x1F000001, "Stained Glass", stained_glass},
        {0x1F000002, "Rainbow", rainbow},
    };
}

// ---- From drawing to icon ------------------------------------------------------------------------------

// Drawn twice as large, so that edges come out smooth whatever a drawing does.
static QImage render(const Picture &picture, int size, bool in_disc)
{
    // One unit becomes half the width of the image. At size 512 the canvas is 1024 pixels wide, so
    // the left edge of "Square" at -0.65 falls on 512 - 0.65 * 512 = 179.2, and on 89.6 after the
    // halving.
    QImage image(2 * size, 2 * size, QImage::Format_ARGB32_Premultiplied);
    // A new QImage holds whatever was in memory, and most drawings leave parts of it untouched.
    image.fill(Qt::transparent);
    QPainter p(&image);
    p.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // The move comes before the scale, so it counts in pixels. The other way round it would be
    // multiplied by size.
    p.translate(size, size);
    p.scale(size, size);
    if (in_disc) {
        QPainterPath gate;
        gate.addEllipse(QPointF(), 1, 1);
        p.setClipPath(gate);
    }
    // What a drawing starts from: white shapes without an outline, unless it sets its own.
    p.setPen(Qt::NoPen);
    p.setBrush(Qt::white);
    picture.draw(p);
    p.end();
    return image.scaled(size, size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

static IconCacheEntry icon_of(const Picture &picture, int size)
{
    IconCacheEntry icon;
    icon.id = picture.id;
    icon.name = picture.name;
    icon.circular = icon_is_circular(icon.id);
    icon.colour = icon_is_colour(icon.id);
    // The flag that goes into the icon also decides whether the picture is clipped to a disc, so
    // the two can't disagree.
    icon.image = QIcon(QPixmap::fromImage(render(picture, size, icon.circular)));
    return icon;
}

static void save_sheet(const std::vector<IconCacheEntry> &icons, const QString &path)
{
    constexpr int columns = 12, cell = 150, picture = 128;
    // Rounds the number of rows up: 72 icons take (72 + 11) / 12 = 6 rows, 73 take 7.
    QImage sheet(columns * cell, (int(icons.size()) + columns - 1) / columns * cell, QImage::Format_RGB32);
    sheet.fill(qRgb(40, 40, 48));
    QPainter p(&sheet);
    p.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    for (int i = 0; i < int(icons.size()); ++i) {
        // 11 pixels on either side of the picture fill the width of the cell, 11 + 128 + 11 = 150.
        // Below it, 150 - 4 - 128 = 18 are left for the name.
        const QRect place(i % columns * cell + 11, i / columns * cell + 4, picture, picture);
        p.setBrush(Qt::black);
        // Needed on each round, since the name of the previous icon left a white pen behind, which
        // would frame the square.
        p.setPen(Qt::NoPen);
        p.drawRect(place);
        // QIcon gives no more pixels than it has, so a colour comes back at 64 and drawImage()
        // stretches it to the square.
        p.drawImage(place, icons[size_t(i)].image.pixmap(512, 512).toImage());
        p.setPen(Qt::white);
        p.drawText(place.adjusted(-11, picture, 11, 18), Qt::AlignHCenter, icons[size_t(i)].name);
    }
    p.end();
    sheet.save(path);
}

static bool write_file(const QString &path, const QByteArray &content)
{
    // Without a stream nothing is written, but finish() is still called, and its answer is the
    // result.
    ReplaceFile file(path);
    if (file.stream())
        fwrite(content.constData(), 1, size_t(content.size()), file.stream());
    return file.finish();
}

static bool write_icons(const std::vector<IconCacheEntry> &icons, const QString &folder)
{
    // Stops at the first file that fails; the icons after it aren't written.
    return std::all_of(icons.begin(), icons.end(), [&](const IconCacheEntry &icon) {
        return write_file(folder + "/" + icon_file_base_name(icon.id),
                          icon_encode_file(&icon, cipher_default_salt));
    });
}

// ":/icons" holds the same files and the list of their ids.
static bool write_resources(const std::vector<IconCacheEntry> &icons, const QString &folder)
{
    // Both lists grow in one loop and so keep the same order. An id is written in decimal, a line
    // each: 0x0A000001 becomes 167772161.
    QByteArray ids, files;
    for (const IconCacheEntry &icon : icons) {
        const QByteArray name = icon_file_base_name(icon.id).toLatin1();
        ids += QByteArray::number(icon.id) + "\n";
        // The path is relative to the folder of the .qrc file. The alias drops it, so that the
        // program finds the icon directly below ":/icons". The name must be made just as in
        // write_icons().
        files += "    <file alias=\"" + name + "\">../data/user/show/icons/" + name + "</file>\n";
    }
    return write_file(folder + "/icons/idx", ids) &&
           write_file(folder + "/sceniva_icons.qrc", "<RCC>\n  <qresource prefix=\"/icons\">\n"
                                                     "    <file alias=\"idx\">icons/idx</file>\n" +
                                                         files + "  </qresource>\n</RCC>\n");
}

int main(int argc, char **argv)
{
    // Has to exist before the first icon is made, because QPixmap needs it. It also takes Qt's own
    // options out of argv and lowers argc, so the arguments are counted after it.
    QApplication app(argc, argv);
    if (argc < 2) {
        fprintf(stderr, "draw_icons SOURCE_FOLDER [SHEET.png]\n");
        // 2 stands for a wrong call, 1 for files that couldn't be written.
        return 2;
    }
    std::vector<IconCacheEntry> icons;
    const auto add = [&](const std::vector<Picture> &pictures, int size) {
        for (const Picture &picture : pictures)
            icons.push_back(icon_of(picture, size));
    };
    // The order of these calls is the order on the sheet and in the list of ids.
    add(gobos(), gobo_size);
    add(numerals(), gobo_size);
    add(head_icons(), sign_size);
    add(signs(), sign_size);
    add(colours(), colour_size);
    add(colour_pairs(), colour_size);

    const QString top = argv[1];
    if (argc > 2)
        save_sheet(icons, argv[2]);
    return write_icons(icons, top + "/data/user/show/icons") && write_resources(icons, top + "/resources")
               ? 0
               : 1;
}
