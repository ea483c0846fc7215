// The icons of fixture types: white line art, seen from the audience.
#pragma once

#include "tools/generate/engine/icon_art/canvas.h"
#include "tools/generate/engine/icon_art/natural_gobos.h"

// ---- Parts ----

inline void slab(QPainter &p, double x, double y, double width, double height, double round = 0.06)
{
    // The corner radius is absolute, in the same units as the width, so round = 0.06 looks the
    // same on a small slab and a large one.
    p.drawRoundedRect(QRectF(x, y, width, height), round, round);
}

inline void frame(QPainter &p, double x, double y, double width, double height, double line_width = 0.08)
{
    QPainterPath path;
    path.addRoundedRect(QRectF(x, y, width, height), 0.08, 0.08);
    stroke(p, path, line_width);
}

// Base, yoke and a round head; beams leave it upwards.
inline void moving_head(QPainter &p)
{
    slab(p, -0.42, 0.74, 0.84, 0.2);
    // Qt counts arc angles anticlockwise from three o'clock, so a start of 180 and a sweep of 180
    // lead from the left arm under the head to the right arm. The arc's lowest point, 0.36 + 0.4 =
    // 0.76, dips below the top of the base at 0.74, which joins the two.
    QPainterPath yoke(QPointF(-0.44, 0.3));
    yoke.lineTo(-0.44, 0.4);
    yoke.arcTo(QRectF(-0.44, -0.04, 0.88, 0.8), 180, 180);
    yoke.lineTo(0.44, 0.3);
    stroke(p, yoke, 0.1);
    // The heads that use this put their beams' lamp at the same centre, (0, 0.28), and start them
    // at 0.38. Against the radius of 0.3 that leaves a dark gap of 0.08; move the head and the
    // beams have to follow.
    disc(p, {0, 0.28}, 0.3);
}

inline void beam(QPainter &p, double angle, double width, double from, double length, QPointF lamp = {})
{
    // The saved state keeps the move to the lamp from adding up when a caller draws several beams
    // in a row.
    p.save();
    p.translate(lamp);
    p.drawPath(wedge(angle, width, from, length));
    p.restore();
}

// A can on its bracket that points down to the left.
inline void lamp_can(QPainter &p, double length, double width)
{
    p.save();
    p.translate(0.28, -0.22);
    // The can is drawn upright with its mouth downwards, then turned 40 degrees clockwise, so it
    // faces 180 + 40 = 220 degrees from the top. par_can and pin_spot aim their beams at that same
    // 220.
    p.rotate(40);
    slab(p, -width * 0.4, -length * 0.55, width * 0.8, length * 0.6, 0.12);
    // The front widens from 0.8 to 1 times the width. It starts at -0.04, inside the body, which
    // ends at 0.05 * length, so no seam shows between them.
    p.drawPolygon(Points{{-width * 0.4, -0.04},
                         {width * 0.4, -0.04},
                         {width * 0.5, length * 0.45},
                         {-width * 0.5, length * 0.45}});
    p.restore();
    // The bracket comes after the restore because it hangs straight while the can is tilted.
    QPainterPath bracket(QPointF(0.2, -0.94));
    bracket.lineTo(0.5, -0.94);
    bracket.moveTo(0.35, -0.94);
    bracket.lineTo(0.3, -0.3);
    stroke(p, bracket, 0.08);
}

inline void lamp_front(QPainter &p, QPointF centre, double radius)
{
    ring(p, centre, radius * 0.87, radius * 0.2);
    disc(p, centre, radius * 0.5);
}

// Rows of lamps in a housing.
inline void lamp_panel(QPainter &p, int columns, int rows, double cell, double lamp)
{
    // The grid is centred on the origin. For 5 columns of 0.35 it is 1.75 wide, and the first lamp
    // sits at 0.5 * 0.35 - 0.875 = -0.7.
    const double width = columns * cell, height = rows * cell;
    frame(p, -width / 2 - 0.05, -height / 2 - 0.05, width + 0.1, height + 0.1, 0.07);
    // The lamp size is a share of the cell and serves as a radius, so it has to stay below 0.5 or
    // neighbouring lamps touch. With a cell of 0.35 and a share of 0.34 the radius is 0.119.
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            disc(p, {(column + 0.5) * cell - width / 2, (row + 0.5) * cell - height / 2}, cell * lamp);
}

inline std::function<void(QPainter &)> panel(int columns, int rows, double cell, double lamp = 0.34)
{
    // The values are captured by copy because the picture is drawn after this call has returned.
    return [=](QPainter &p) { lamp_panel(p, columns, rows, cell, lamp); };
}

inline std::function<void(QPainter &)> blinder(int columns, int rows, double radius)
{
    return [=](QPainter &p) {
        // Here the radius is half a cell, so a row is 2 * columns * radius wide. Four columns of
        // 0.22 give 1.76, plus a margin of 0.06 at both ends.
        frame(p, -columns * radius - 0.06, -rows * radius - 0.06, 2 * columns * radius + 0.12,
              2 * rows * radius + 0.12);
        // Counting in odd steps centres the grid without a separate offset: four columns land at
        // -3, -1, 1 and 3 times the radius. The lamps are drawn at 0.88 of the radius to keep them
        // apart.
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                lamp_front(p, {(2 * column + 1 - columns) * radius, (2 * row + 1 - rows) * radius},
                           radius * 0.88);
    };
}

inline void text(QPainter &p, const QString &words, double height, QPointF centre = {})
{
    QFont font("DejaVu Sans");
    font.setBold(true);
    // This size only gives the outline enough detail to measure; the scale below sets the final
    // size.
    font.setPixelSize(100);
    QPainterPath path;
    path.addText(0, 0, font, words);
    // The words need at least one visible glyph, since the scale divides by the height of this
    // area.
    const QRectF area = path.boundingRect();
    p.save();
    p.translate(centre);
    // The height is that of the inked outline, not of the font, so "S" and "UV" fill exactly what
    // the caller asks for. The width follows by the same factor and isn't limited here.
    p.scale(height / area.height(), height / area.height());
    // The outline is moved by its own centre before it is scaled, so it ends up centred on the ink
    // and not on the baseline.
    p.drawPath(path.translated(-area.center()));
    p.restore();
}

// ---- Moving heads ----

inline void spot_head(QPainter &p)
{
    moving_head(p);
    beam(p, 0, 30, 0.38, 1.26, {0, 0.28});
}

inline void wash_head(QPainter &p)
{
    moving_head(p);
    // Five beams 22 degrees apart and 14 wide leave 8 degrees of dark between them. In C++ -1 % 2
    // is -1, which still counts as true, so the short beams are the same on both sides.
    for (int i = -2; i <= 2; ++i)
        beam(p, 22 * i, 14, 0.38, i % 2 ? 1.05 : 1.2, {0, 0.28});
}

inline void beam_head(QPainter &p)
{
    moving_head(p);
    // A parallel shaft instead of a wedge. It ends at -0.96 + 0.86 = -0.1, which is 0.08 above the
    // head's top at -0.02, the same gap as for the other heads.
    box(p, -0.11, -0.96, 0.22, 0.86);
}

inline void led_head(QPainter &p)
{
    moving_head(p);
    for (int i = -1; i <= 1; ++i)
        beam(p, 34 * i, 20, 0.38, 1.05, {0, 0.28});
    // The lamps have to come last: they are cut out of the head, so it must already be there.
    cut(p);
    disc(p, {0, 0.28}, 0.06);
    // The outer lamps reach 0.17 + 0.06 = 0.23, inside the head's radius of 0.3. Their centres are
    // 0.17 apart, which leaves 0.05 between neighbours.
    for (int i = 0; i < 6; ++i)
        disc(p, polar(60 * i, 0.17) + QPointF(0, 0.28), 0.06);
}

inline void moon_flower(QPainter &p)
{
    disc(p, {}, 0.2);
    // Long rays fall on the even steps, so they stand at 0, 60, 120 degrees and so on, with a
    // short one halfway between.
    for (int i = 0; i < 12; ++i)
        beam(p, 30 * i, 13, 0.3, i % 2 ? 0.74 : 0.96);
}

// ---- Cans ----

inline void par_can(QPainter &p)
{
    lamp_can(p, 0.9, 0.62);
    // The can's mouth is 0.45 * 0.9 = 0.405 from its pivot, so a beam that starts at 0.5 stays
    // clear of it.
    beam(p, 220, 34, 0.5, 1.15, {0.3, -0.22});
}

inline void pin_spot(QPainter &p)
{
    lamp_can(p, 0.62, 0.42);
    beam(p, 220, 7, 0.38, 1.4, {0.3, -0.22});
}

inline void fresnel(QPainter &p)
{
    slab(p, -0.28, -0.62, 0.56, 0.62, 0.1);
    for (int side : {-1, 1}) // barn doors
        p.drawPolygon(
            Points{{0.28 * side, 0.04}, {0.36 * side, 0.04}, {0.64 * side, 0.5}, {0.53 * side, 0.54}});
    // The rays spread because their feet use 2.5 * x and their heads 0.9 * x: the outermost goes
    // from 0.216 to 0.6. Each also grows from 0.07 to 0.18 in width.
    for (double x : {-0.24, -0.08, 0.08, 0.24})
        p.drawPolygon(Points{{x * 0.9 - 0.035, 0.08},
                             {x * 0.9 + 0.035, 0.08},
                             {x * 2.5 + 0.09, 0.95},
                             {x * 2.5 - 0.09, 0.95}});
    QPainterPath bracket(QPointF(-0.4, -0.3));
    bracket.lineTo(-0.4, -0.78);
    bracket.lineTo(0.4, -0.78);
    bracket.lineTo(0.4, -0.3);
    // A new subpath for the hanger; without the move it would be joined to the end of the right
    // arm.
    bracket.moveTo(0, -0.78);
    bracket.lineTo(0, -0.98);
    stroke(p, bracket, 0.08);
    cut(p);
    for (double y : {-0.5, -0.38, -0.26})
        box(p, -0.14, y, 0.28, 0.05);
}

inline void led_can(QPainter &p)
{
    ring(p, {}, 0.84, 0.12);
    disc(p, {}, 0.15);
    for (int i = 0; i < 6; ++i)
        disc(p, polar(60 * i, 0.42), 0.15);
}

// ---- Effects ----

inline void laser(QPainter &p)
{
    slab(p, -0.4, 0.46, 0.8, 0.46);
    // Nine rays fan out from -64 to 64 degrees. Their common origin at y = 0.4 lies just above the
    // housing, whose top is at 0.46.
    for (int i = -4; i <= 4; ++i)
        line(p, polar(16 * i, 0.06) + QPointF(0, 0.4), polar(16 * i, 1.3) + QPointF(0, 0.4), 0.045);
    cut(p);
    disc(p, {0.2, 0.7}, 0.08);
}

inline void strobe(QPainter &p)
{
    frame(p, -0.92, -0.56, 1.84, 1.12);
    p.drawPolygon(
        Points{{0.18, -0.42}, {-0.34, 0.08}, {-0.05, 0.08}, {-0.18, 0.42}, {0.34, -0.09}, {0.04, -0.09}});
    // These are left edges, so the pair is symmetric although the numbers differ: the boxes cover
    // -0.72 to -0.58 and 0.58 to 0.72.
    for (double x : {-0.72, 0.58})
        box(p, x, -0.36, 0.14, 0.72);
}

inline void ultraviolet(QPainter &p)
{
    text(p, "UV", 0.72, {0, -0.12});
    slab(p, -0.9, 0.5, 1.8, 0.2, 0.1);
}

inline void puffs(QPainter &p, std::initializer_list<Circle> circles)
{
    // Each puff is filled on its own so that overlaps stay solid. In one path, Qt's default
    // odd-even rule would leave them empty.
    for (const Circle &c : circles)
        disc(p, c.centre, c.radius);
}

inline void smoke_machine(QPainter &p)
{
    slab(p, -0.94, 0.3, 0.84, 0.52);
    p.drawPolygon(Points{{-0.1, 0.46}, {0.1, 0.4}, {0.1, 0.68}, {-0.1, 0.62}});
    puffs(p, {{{0.32, 0.42}, 0.17},
              {{0.56, 0.22}, 0.24},
              {{0.3, 0.02}, 0.22},
              {{0.66, -0.2}, 0.27},
              {{0.24, -0.42}, 0.3},
              {{0.6, -0.6}, 0.26},
              {{-0.12, -0.22}, 0.2}});
}

inline void haze_machine(QPainter &p)
{
    slab(p, -0.5, 0.5, 1, 0.42);
    for (int row = 0; row < 4; ++row) {
        // Each wave lies 0.34 higher than the last and reaches 0.14 further to both sides, so the
        // haze widens from 0.5 to 0.92 as it rises.
        const double y = 0.24 - 0.34 * row, half = 0.5 + 0.14 * row;
        QPainterPath path(QPointF(-half, y));
        // Adding the row to the phase shifts each wave by one radian, so the four don't run
        // parallel.
        for (double x = -half; x <= half; x += 0.02)
            path.lineTo(x, y + 0.07 * std::sin(x * 9 + row));
        stroke(p, path, 0.1, Qt::RoundCap);
    }
}

inline void fan(QPainter &p)
{
    ring(p, {0, -0.14}, 0.74, 0.1);
    for (int i = 0; i < 4; ++i) {
        // Saving inside the loop makes each blade turn from the upright position; otherwise the
        // angles would add up.
        p.save();
        p.translate(0, -0.14);
        p.rotate(90 * i + 20);
        QPainterPath blade(QPointF(0, 0));
        blade.cubicTo(-0.34, -0.2, -0.3, -0.6, 0.04, -0.6);
        blade.cubicTo(0.18, -0.55, 0.1, -0.2, 0, 0);
        p.drawPath(blade);
        p.restore();
    }
    slab(p, -0.46, 0.8, 0.92, 0.16);
}

inline void light_bulb(QPainter &p)
{
    QPainterPath glass(QPointF(-0.24, 0.42));
    glass.cubicTo(-0.24, 0.14, -0.58, 0.1, -0.58, -0.34);
    // The negative sweep takes the arc clockwise over the top of the glass. A positive one would
    // run underneath, through the neck.
    glass.arcTo(QRectF(-0.58, -0.92, 1.16, 1.16), 180, -180);
    glass.cubicTo(0.58, 0.1, 0.24, 0.14, 0.24, 0.42);
    glass.closeSubpath();
    stroke(p, glass, 0.1);
    for (double y : {0.54, 0.7})
        slab(p, -0.24, y, 0.48, 0.1, 0.05);
    slab(p, -0.12, 0.86, 0.24, 0.09, 0.04);
    QPainterPath wire(QPointF(-0.1, 0.42));
    wire.lineTo(-0.22, -0.2);
    wire.lineTo(-0.07, -0.06);
    wire.lineTo(0, -0.24);
    wire.lineTo(0.07, -0.06);
    wire.lineTo(0.22, -0.2);
    wire.lineTo(0.1, 0.42);
    stroke(p, wire, 0.06);
}

inline void star_cloth(QPainter &p)
{
    QPainterPath cloth(QPointF(-0.9, -0.84));
    cloth.lineTo(0.9, -0.84);
    cloth.lineTo(0.9, 0.8);
    // The hem runs from right to left in six waves of 0.3, which adds up to the cloth's width of
    // 1.8, so the count and the step must change together. A quadratic curve gets only halfway to
    // its control point: 0.98 and 0.66 give extremes of 0.89 and 0.73.
    for (int i = 0; i < 6; ++i)
        cloth.quadTo(0.75 - 0.3 * i, i % 2 ? 0.66 : 0.98, 0.6 - 0.3 * i, 0.8);
    cloth.closeSubpath();
    stroke(p, cloth, 0.08);
    // Only the first entry names its type. The list takes its element type from it, as the bare
    // braces after it have none.
    for (const Circle &c : {Circle{{-0.5, -0.46}, 0.2},
                            {{0.1, -0.5}, 0.13},
                            {{0.56, -0.3}, 0.21},
                            {{-0.16, -0.06}, 0.22},
                            {{0.34, 0.14}, 0.14},
                            {{-0.58, 0.26}, 0.16},
                            {{0.02, 0.46}, 0.17},
                            {{0.6, 0.46}, 0.17}})
        p.drawPolygon(star(4, c.radius, c.radius * 0.3, c.centre));
}

// ---- Strips ----

inline void sun_strip(QPainter &p)
{
    frame(p, -0.96, -0.24, 1.92, 0.48, 0.07);
    for (int i = 0; i < 5; ++i)
        lamp_front(p, {0.36 * (i - 2), 0}, 0.16);
}

inline std::function<void(QPainter &)> led_bar(int lamps, double height)
{
    return [=](QPainter &p) {
        frame(p, -0.95, -height / 2, 1.9, height, 0.07);
        // Each lamp fills 0.68 of its step with 0.16 free on either side. Four lamps give a step
        // of 0.44 and a lamp of about 0.3. The count must be above 0 and the height above 0.18, or
        // no lamp has any size.
        const double step = 1.76 / lamps;
        for (int i = 0; i < lamps; ++i)
            p.drawRoundedRect(
                QRectF(-0.88 + step * (i + 0.16), -height / 2 + 0.09, step * 0.68, height - 0.18), 0.04,
                0.04);
    };
}

inline std::vector<Picture> head_icons()
{
    // The numbers are written out because the sequence has gaps. The cell sizes of the panels keep
    // every matrix about 1.75 wide: 3 * 0.58, 4 * 0.44, 5 * 0.35 and 8 * 0.22.
    return {
        {0x21000001, "Spot", spot_head},
        {0x21000002, "Fresnel", fresnel},
        {0x21000003, "Laser", laser},
        {0x21000004, "Blinder 4", blinder(2, 2, 0.43)},
        {0x21000006, "LED Bar", led_bar(4, 0.52)},
        {0x21000007, "Sunstrip", sun_strip},
        {0x21000008, "Wash", wash_head},
        {0x21000009, "Beam", beam_head},
        {0x2100000A, "Blinder", blinder(4, 2, 0.22)},
        {0x2100000B, "Strobe", strobe},
        {0x2100000D, "UV", ultraviolet},
        {0x2100000E, "Smoke", smoke_machine},
        {0x21000010, "LED Matrix 5", panel(5, 5, 0.35)},
        {0x21000011, "Starcloth", star_cloth},
        {0x21000013, "Fan", fan},
        {0x21000014, "Practical", light_bulb},
        {0x21000016, "LED Matrix 3", panel(3, 3, 0.58)},
        {0x21000018, "Blinder 2", blinder(2, 1, 0.43)},
        {0x21000019, "Moonflower", moon_flower},
        {0x2100001B, "LED Matrix 4", panel(4, 4, 0.44)},
        {0x2100001C, "LED Bar 16", led_bar(16, 0.3)},
        {0x2100001D, "LED Bar 8", led_bar(8, 0.38)},
        {0x2100001E, "LED Matrix", panel(8, 8, 0.22, 0.36)},
        {0x2100001F, "LED Bar 6", led_bar(6, 0.45)},
        {0x21000021, "Haze", haze_machine},
        {0x21000023, "Pin Spot", pin_spot},
        {0x21000024, "Par", par_can},
        {0x21000026, "Moving LED", led_head},
        {0x21000028, "LED", led_can},
    };
}
