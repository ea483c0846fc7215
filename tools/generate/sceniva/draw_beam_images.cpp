// Draws the images that the 3D renderer brings with it: the open beams, the rings of lenses, the walls of the
// room and its plain colours. Run it from the top folder, or name the resources folder.
#include <QByteArray>
#include <QFile>
#include <QString>
#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <random>
#include <zlib.h>

namespace
{

// Computes raw rows of pixels and writes them as square PNG images through a small encoder of its
// own. The draw functions fill a byte array, writePng wraps it into header, data and end chunks,
// and addChunk gives each chunk its length and checksum. main sets the shared `folder` before the
// first drawing, since writePng puts it before every name; the subfolders images and colours have
// to exist there. No draw function reports failure: writePng ends the program with 1 instead.
constexpr int BEAM_SIZE = 512; // the lens textures take no other
constexpr int WALL_SIZE = 256;
constexpr int COLOUR_SIZE = 4;

// These go unchanged into the header, so the values must stay those of the PNG standard.
enum PngColour : char {
    PNG_GREY = 0,
    PNG_RGB = 2,
    PNG_GREY_ALPHA = 4,
};

QString folder;

// Qt writes no grey images with alpha, which are half the size of coloured ones.
void addChunk(QByteArray &png, const QByteArray &typeAndData)
{
    char number[4];
    // The length counts the data alone, without the four letters of the type, while the checksum
    // below covers both. IEND thus has a length of 0.
    qToBigEndian(quint32(typeAndData.size() - 4), number);
    png.append(number, 4);
    png.append(typeAndData);
    qToBigEndian(
        quint32(crc32(0, reinterpret_cast<const Bytef *>(typeAndData.constData()), uInt(typeAndData.size()))),
        number);
    png.append(number, 4);
}

// `rows` has a 0 before each row, for "not filtered".
void writePng(const QString &name, int size, char bits, PngColour colour, const QByteArray &rows)
{
    QByteArray header("IHDR");
    char number[4];
    qToBigEndian(quint32(size), number);
    // Width and height are the same number; the three zeros at the end stand for compression,
    // filter method and no interlacing.
    header.append(number, 4).append(number, 4).append(bits).append(char(colour)).append(3, '\0');

    QByteArray packed("IDAT");
    packed.append(qCompress(rows, 9).mid(4)); // without Qt's length word

    QByteArray png("\x89PNG\r\n\x1a\n");
    addChunk(png, header);
    addChunk(png, packed);
    addChunk(png, "IEND");

    QFile file(folder + name);
    if (!file.open(QIODevice::WriteOnly) || file.write(png) != png.size()) {
        std::fprintf(stderr, "Could not write %s\n", qPrintable(file.fileName()));
        std::exit(1);
    }
}

double smoothStep(double from, double to, double x)
{
    // The clamp makes the result 0 up to `from` and 1 beyond `to`. The two must differ, or this
    // divides by zero.
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// White, with the light of each distance from the centre (1: the edge of the image) in the alpha.
void drawBeam(const char *name, const std::function<double(double)> &light)
{
    QByteArray rows;
    for (int y = 0; y < BEAM_SIZE; y++) {
        rows.append('\0');
        for (int x = 0; x < BEAM_SIZE; x++) {
            // Measured at the centres of pixels. The corners are about 1.41 away, so `light` must
            // also cope with radii beyond 1.
            const double radius =
                std::hypot(x + 0.5 - BEAM_SIZE / 2, y + 0.5 - BEAM_SIZE / 2) / (BEAM_SIZE / 2);
            rows.append('\xff').append(char(std::lround(255 * std::clamp(light(radius), 0.0, 1.0))));
        }
    }
    writePng(QStringLiteral("images/%1.png").arg(name), BEAM_SIZE, 8, PNG_GREY_ALPHA, rows);
}

double spot(double radius)
{
    // Zero from 0.995 on, so the outermost pixels, at 0.998 or more, are fully transparent.
    return 1 - smoothStep(0.95, 0.995, radius);
}

// The rings of one set share their soft edges, so that together they are the spot.
void drawRings(int count)
{
    constexpr double SOFT = 0.02;
    // How much light lies within an edge. Each ring is the difference of two neighbouring edges,
    // so all rings add up to inside(count) - inside(0), the spot. With two rings, both have 0.5 at
    // radius 0.5.
    const auto inside = [count](int edge, double radius) {
        if (edge == 0) {
            return 0.0;
        }
        const double border = double(edge) / count;
        return edge == count ? spot(radius) : 1 - smoothStep(border - SOFT, border + SOFT, radius);
    };
    for (int ring = 1; ring <= count; ring++) {
        drawBeam(qPrintable(QStringLiteral("BeamRing%1-%2").arg(count).arg(ring)),
                 [&](double radius) { return inside(ring, radius) - inside(ring - 1, radius); });
    }
}

void drawWhiteForLens()
{
    QByteArray rows;
    for (int y = 0; y < BEAM_SIZE; y++) {
        // One bit per pixel: 64 bytes of ones make a row of 512 white pixels.
        rows.append('\0').append(BEAM_SIZE / 8, '\xff');
    }
    writePng("images/WhiteForLens.png", BEAM_SIZE, 1, PNG_GREY, rows);
}

// Painted plaster: grey with soft, faint spots of several sizes.
void drawWall(const char *name, double grey, unsigned seed)
{
    // The standard fixes the numbers of this generator, but not those of its distributions, so a
    // seed gives the same sequence with every library.
    std::mt19937 random(seed);
    std::vector<double> wall(WALL_SIZE * WALL_SIZE, grey);
    for (int cell = 4; cell <= 64; cell *= 2) {
        const int cells = WALL_SIZE / cell;
        std::vector<double> spots(size_t(cells * cells));
        for (double &spot : spots) {
            spot =
                (double(random()) / double(std::mt19937::max()) - 0.5) * 0.05 * grey * std::sqrt(cell / 4.0);
        }
        // Wraps around at the right and lower edges, so the walls tile without a seam; for that
        // each cell size has to divide WALL_SIZE.
        const auto at = [&](int x, int y) { return spots[size_t(y % cells * cells + x % cells)]; };
        for (int y = 0; y < WALL_SIZE; y++) {
            for (int x = 0; x < WALL_SIZE; x++) {
                const double u = smoothStep(0, cell, x % cell), v = smoothStep(0, cell, y % cell);
                const int cx = x / cell, cy = y / cell;
                wall[size_t(y * WALL_SIZE + x)] += (at(cx, cy) * (1 - u) + at(cx + 1, cy) * u) * (1 - v) +
                                                   (at(cx, cy + 1) * (1 - u) + at(cx + 1, cy + 1) * u) * v;
            }
        }
    }
    QByteArray rows;
    for (int y = 0; y < WALL_SIZE; y++) {
        rows.append('\0');
        for (int x = 0; x < WALL_SIZE; x++) {
            rows.append(char(std::lround(255 * std::clamp(wall[size_t(y * WALL_SIZE + x)], 0.0, 1.0))));
        }
    }
    writePng(QStringLiteral("images/%1.png").arg(name), WALL_SIZE, 8, PNG_GREY, rows);
}

void drawColour(const char *name, int red, int green, int blue)
{
    QByteArray rows;
    for (int y = 0; y < COLOUR_SIZE; y++) {
        rows.append('\0');
        for (int x = 0; x < COLOUR_SIZE; x++) {
            rows.append(char(red)).append(char(green)).append(char(blue));
        }
    }
    writePng(QStringLiteral("colours/%1.png").arg(name), COLOUR_SIZE, 8, PNG_RGB, rows);
}

} // namespace

int main(int argc, char **argv)
{
    folder = QString::fromLocal8Bit(argc > 1 ? argv[1] : "resources") + '/';

    drawBeam("HiResSpot", spot);
    // Beyond radius 1 the cosine would be negative, and pow() of a negative number to 1.5 is NaN;
    // min() prevents that.
    drawBeam("HiResWash",
             [](double radius) { return std::pow(std::cos(M_PI_2 * std::min(radius, 1.0)), 1.5); });
    drawBeam("HiResBeam", [](double radius) {
        const double core = 1 - smoothStep(0.35, 0.6, radius);
        const double halo = 0.25 * std::pow(std::max(0.0, 1 - radius), 1.5);
        // The halo fills only what the core leaves, so the sum stays at 1 or below.
        return core + (1 - core) * halo;
    });
    drawBeam("TransBack", [](double) { return 0.0; });
    for (int count = 2; count <= 4; count++) {
        drawRings(count);
    }
    drawWhiteForLens();

    drawWall("wallback", 0.24, 1);
    drawWall("wallside", 0.22, 2);
    drawWall("walltop", 0.16, 3);
    drawWall("wallbofr", 0.20, 4);

    drawColour("black", 0, 0, 0);
    for (int percent : {5, 10, 15, 20, 60, 80}) {
        // Rounded to the nearest: 5 % gives 1325 / 100 = 13.
        const int grey = (255 * percent + 50) / 100;
        drawColour(qPrintable(QStringLiteral("grey%1").arg(percent, 2, 10, QLatin1Char('0'))), grey, grey,
                   grey);
    }
    drawColour("white", 255, 255, 255);
    drawColour("red", 255, 0, 0);
    drawColour("orange", 255, 128, 0);
    drawColour("green", 0, 255, 0);
    drawColour("datumblue", 64, 128, 255);
}
