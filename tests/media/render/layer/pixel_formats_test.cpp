// Every kind of picture that a decoder gives, against the colours that ffmpeg makes of it.
#include <gtest/gtest.h>

#include "media/src/render/layer/picture_turn.h"
#include "media/src/render/layer/pixel_layer.h"
#include "tests/support/media/drawing.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

namespace
{

// The name is for ffmpeg's command line, the number for the frame handed to the layer. Both have
// to mean the same layout, because the bytes written under one are read under the other.
struct Format {
    const char *name;
    int pixelFormat;
};

const Format FORMATS[] = {
    {"yuv420p", AV_PIX_FMT_YUV420P},   {"yuv444p", AV_PIX_FMT_YUV444P},   {"yuv411p", AV_PIX_FMT_YUV411P},
    {"yuvj420p", AV_PIX_FMT_YUVJ420P}, {"yuvj422p", AV_PIX_FMT_YUVJ422P}, {"yuvj444p", AV_PIX_FMT_YUVJ444P},
    {"rgb24", AV_PIX_FMT_RGB24},       {"bgr24", AV_PIX_FMT_BGR24},       {"rgba", AV_PIX_FMT_RGBA},
    {"abgr", AV_PIX_FMT_ABGR},         {"bgra", AV_PIX_FMT_BGRA},         {"pal8", AV_PIX_FMT_PAL8},
};

// Odd both ways, so that planes with coarse chroma have to be rounded up: 161 x 97 in yuv420p has
// chroma planes of 81 x 49.
const QSize SIZE(161, 97);

// Soft enough for coarse chroma, and different in each direction and channel.
QByteArray testPicture(QSize size)
{
    QByteArray pixels;
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x) {
            pixels += char(40 + 100 * x / size.width());
            pixels += char(40 + 100 * y / size.height());
            pixels += char(200 - 50 * x / size.width() - 50 * y / size.height());
            pixels += char(255);
        }
    }
    return pixels;
}

// The test picture in every format, and what ffmpeg shows of each.
class Pictures
{
public:
    // Runs ffmpeg twice. The first run turns one picture from standard input into a raw file for
    // each format; the second reads those files back and converts them to RGBA. The files live in
    // a temporary folder and go when this object does.
    Pictures()
    {
        const QString size = QString("%1x%2").arg(SIZE.width()).arg(SIZE.height());
        // The size has to be that of the picture passed to ffmpeg() below, as raw video doesn't
        // carry one.
        QStringList make{"-f", "rawvideo", "-pix_fmt", "rgba", "-s", "164x100", "-i", "-"};
        QStringList show;
        QStringList outputs;
        for (const Format &format : FORMATS) {
            // Cut out of a larger one: ffmpeg itself averages the last column of odd widths with nothing.
            make += {"-vf", QString("format=%1,crop=%2:%3:0:0:exact=1")
                                .arg(format.name)
                                .arg(SIZE.width())
                                .arg(SIZE.height())};
            // Raw files have no header either, so the second run is told format and size again for
            // each input.
            make += {"-f", "rawvideo", path(format, "raw")};
            show += {"-f", "rawvideo", "-pix_fmt", format.name, "-s", size, "-i", path(format, "raw")};
            outputs += {"-map",
                        QString::number(outputs.size() / 9),
                        "-pix_fmt",
                        "rgba",
                        "-sws_flags",
                        "bilinear+accurate_rnd+full_chroma_int",
                        "-f",
                        "rawvideo",
                        path(format, "rgba")};
        }
        // The order matters: the second run opens the files that the first one writes.
        ffmpeg(make, testPicture({164, 100}));
        // Inputs come first, then outputs, since ffmpeg applies options to the file named after
        // them.
        ffmpeg(show + outputs, {});
    }

    QByteArray pixels(const Format &format) const { return read(path(format, "raw")); }
    QByteArray rgba(const Format &format) const { return read(path(format, "rgba")); }

private:
    QString path(const Format &format, const char *suffix) const
    {
        // The suffix keeps the two runs apart, also for the format rgba: rgba.raw and rgba.rgba.
        return dir.filePath(QString("%1.%2").arg(format.name, suffix));
    }
    static QByteArray read(const QString &path)
    {
        QFile file(path);
        // A file that can't be opened is noted as a failure and yields no bytes; the size check in
        // the test then ends it before anything is compared.
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
        return file.readAll();
    }
    static void ffmpeg(const QStringList &arguments, const QByteArray &input)
    {
        QProcess process;
        process.start("ffmpeg", QStringList{"-v", "error"} + arguments);
        process.write(input);
        // Ends ffmpeg's standard input, without which it would go on waiting for more of the
        // picture.
        process.closeWriteChannel();
        process.waitForFinished(-1);
        // At this log level ffmpeg writes nothing but errors, so a single word is a failure.
        EXPECT_EQ(process.readAllStandardError(), "");
    }

    QTemporaryDir dir;
};

// Returns the distance of the worst pixel, so one wrong row or column can't vanish in an average.
// The image is laid over the bytes without a copy: rgba has to hold width * height * 4 of them and
// outlive it.
int greatestDistance(const QImage &drawn, const QByteArray &rgba)
{
    const QImage expected(reinterpret_cast<const uchar *>(rgba.constData()), drawn.width(), drawn.height(),
                          QImage::Format_RGBA8888);
    int greatest = 0;
    for (int y = 0; y < drawn.height(); ++y) {
        for (int x = 0; x < drawn.width(); ++x)
            greatest = std::max(greatest, colourDistance(drawn.pixel(x, y), expected.pixel(x, y)));
    }
    return greatest;
}

// The two disagree a little on where between the pixels coarse chroma lies.
constexpr int TOLERANCE = 6;

TEST(PixelFormats, ShowTheColoursOfFfmpeg)
{
    const Pictures pictures;
    Drawing drawing(SIZE);
    PixelLayer layer(LayerContext(0, "test"));
    layer.setEnabled(true);
    for (const Format &format : FORMATS) {
        const QByteArray pixels = pictures.pixels(format);
        const QByteArray expected = pictures.rgba(format);
        // Ends the test if ffmpeg gave anything but one whole picture, because greatestDistance()
        // would read past the end of a shorter one.
        ASSERT_EQ(expected.size(), SIZE.width() * SIZE.height() * 4) << format.name;
        // Rows of 161 bytes take 161, 164 or 192 bytes with these alignments, so padding mistaken
        // for pixels would slant the picture.
        for (const int alignment : {1, 4, 32}) {
            Frame frame = pictureFrame(pixels, format.pixelFormat, SIZE, alignment);
            layer.newFrame(frame);
            EXPECT_LE(greatestDistance(drawing.draw(layer), expected), TOLERANCE)
                << format.name << ", rows of " << alignment;
            // Changes the order in which rows are stored, not what is to be seen, so the expected
            // colours stay the same.
            turnUpsideDown(frame);
            layer.newFrame(frame);
            EXPECT_LE(greatestDistance(drawing.draw(layer), expected), TOLERANCE)
                << format.name << ", bottom row first, rows of " << alignment;
        }
    }
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

} // namespace

TEST(PixelFormats, AClipThatSaysItIsHdGetsHdColours)
{
    Drawing drawing;
    PixelLayer layer(LayerContext(0, "test"));
    layer.setEnabled(true);
    // Y, U and V of a single pixel. The cast is needed because 133 doesn't fit a signed char and
    // braces forbid narrowing.
    const char greenBar[] = {char(133), 63, 52}; // 75 %
    const Frame frame = pictureFrame(QByteArray(greenBar, 3), AV_PIX_FMT_YUV444P, {1, 1});
    // The same three bytes read in two ways. As BT.709 they are a green of 0.75 * 255 = 191. A
    // clip that says nothing gets the older BT.601 colours, where red comes out near 16 and green
    // near 224.
    for (const auto &[space, shown] :
         {std::pair{AVCOL_SPC_BT709, qRgb(0, 191, 0)}, std::pair{AVCOL_SPC_UNSPECIFIED, qRgb(16, 224, 6)}}) {
        frame.frame->colorspace = space;
        layer.newFrame(frame);
        EXPECT_LE(colourDistance(drawing.draw(layer).pixel(1, 1), shown), 2) << space;
    }
}

TEST(PixelFormats, PhotosStandUprightHoweverThePhoneWasHeld)
{
    // Display matrices hold these entries as 16.16 fixed point numbers.
    constexpr int ONE = 1 << 16;
    struct {
        int turn[4]; // of what the decoder says
        // Top left, top right, bottom left, bottom right. The picture is stored as "rgbw"; a
        // quarter turn clockwise brings the lower left blue to the top left and gives "brwg". The
        // fifth case is mirrored as well as turned, and the sevens are no turn at all, so that
        // picture stays as stored.
        const char *corners;
        bool onItsSide;
    } const cases[] = {{{ONE, 0, 0, ONE}, "rgbw", false}, {{-ONE, 0, 0, -ONE}, "wbgr", false},
                       {{0, ONE, -ONE, 0}, "brwg", true}, {{0, -ONE, ONE, 0}, "gwrb", true},
                       {{0, ONE, ONE, 0}, "rbgw", true},  {{7, 7, 7, 7}, "rgbw", false}};
    Drawing drawing;
    PixelLayer layer(LayerContext(0, "test"));
    layer.setEnabled(true);
    const auto letter = [](QRgb pixel) {
        return pixel == 0xFFFF0000 ? 'r' : pixel == 0xFF00FF00 ? 'g' : pixel == 0xFF0000FF ? 'b' : 'w';
    };
    for (const auto &c : cases) {
        const Frame frame = pictureFrame(QByteArray::fromHex("ff0000 00ff00 0000ff ffffff"), AV_PIX_FMT_RGB24,
                                         {2, 2}, 32); // with padding
        auto *matrix = reinterpret_cast<int32_t *>(
            av_frame_new_side_data(frame.frame.get(), AV_FRAME_DATA_DISPLAYMATRIX, 9 * sizeof(int32_t))
                ->data);
        // The display matrix has three columns, so the second pair goes to entries 3 and 4, not 2
        // and 3.
        for (const int i : {0, 1})
            std::copy_n(c.turn + 2 * i, 2, matrix + 3 * i);
        layer.newFrame(frame);
        const QImage drawn = drawing.draw(layer);
        const char corners[] = {letter(drawn.pixel(0, 0)), letter(drawn.pixel(3, 0)),
                                letter(drawn.pixel(0, 3)), letter(drawn.pixel(3, 3)), 0};
        EXPECT_STREQ(corners, c.corners);
        // Only now, after drawing, as the frame holds just two pixels a row. A square picture
        // couldn't show whether width and height are exchanged.
        frame.frame->width = 3;
        EXPECT_EQ(uprightSize(*frame.frame), c.onItsSide ? QSize(2, 3) : QSize(3, 2)) << c.corners;
    }
}
