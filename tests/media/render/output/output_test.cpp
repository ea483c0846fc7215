// From the layers to the screen.
#include <gtest/gtest.h>

#include "media/src/render/output/frame_buffer_layer.h"
#include "media/src/render/output/framebuffer_pixmap.h"
#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/layer/pixel_layer.h"
#include "media/src/render/output/pixmap_sheet.h"
#include "tests/support/media/drawing.h"
#include "tests/support/log_capture.h"

#include <QTemporaryDir>
#include <QThreadPool>

namespace
{

// An enabled layer that shows a single colour all over, so that any pixel can stand for the whole.
std::shared_ptr<PixelLayer> colourLayer(QColor colour)
{
    auto layer = std::make_shared<PixelLayer>(LayerContext(0, "test"));
    layer->setEnabled(true);
    layer->newFrame(colourFrame(colour));
    return layer;
}

// One complete frame: the children are drawn between prepare() and finish(), and finish() has to
// come before the target's picture is read or shown.
void pass(RenderTarget &target, const QMatrix4x4 &matrix = {})
{
    target.prepare();
    target.renderChildren(matrix, 0);
    target.finish();
}

// An output of 8 x 8 pixels and a drawing of the same size to show it on. Tests put layers into
// the output with pass() and look at the result with screen(), which draws the output but not its
// children: a change to a layer needs another pass first.
class Output : public testing::Test
{
protected:
    Output() : output(LayerContext(9, "screen"), QSize(8, 8))
    {
        output.setEnabled(true);
        acquireBlendPresets();
    }
    ~Output() override
    {
        // Gives back the presets acquired in the constructor, while the drawing and its context
        // still exist.
        releaseBlendPresets();
        EXPECT_EQ(drawing.gl.messages, QStringList());
    }
    QColor screen(int x = 4) { return drawing.draw(output).pixelColor(x, 4); }

    // Before output, which thus is built after the drawing and destroyed before it.
    Drawing drawing{QSize(8, 8)};
    FrameBufferLayer output;
};

TEST_F(Output, DimsTheScreenEvenly)
{
    output.addChild(colourLayer({200, 100, 40}));
    pass(output);
    // No intensity that can occur, so a missing report is noticed.
    float reported = -1;
    QObject::connect(&output, &FrameBufferLayer::playbackStatus,
                     [&](LayerIndex, const PlaybackStatus &, float intensity) { reported = intensity; });
    // There is no new pass in this loop: the intensity acts when the output is drawn. At 0.25 the
    // colour 200, 100, 40 becomes 50, 25, 10.
    for (const float intensity : {1.0f, 0.25f, 0.0f}) {
        output.setOutputIntensity(intensity);
        EXPECT_LE(
            colourDistance(screen().rgb(), QColor::fromRgbF(200 / 255.0 * intensity, 100 / 255.0 * intensity,
                                                            40 / 255.0 * intensity)
                                               .rgb()),
            1);
        EXPECT_EQ(reported, intensity);
    }
    output.setOutputIntensity(1);
    // 255 - 200 = 55 and 255 - 100 = 155. Blue would be 215, but its share, the last argument, is
    // 0.
    output.setColourEffect(COL_FX_INVERT, 0, 0, 0, 1, 1, 0);
    EXPECT_LE(colourDistance(screen().rgb(), qRgb(55, 155, 0)), 1);
}

struct BlendCase {
    int mode;
    QColor shown;
};

TEST_F(Output, ShowsLayersInEachBlendMode)
{
    const auto below = colourLayer({51, 102, 204});
    const auto above = colourLayer({153, 102, 51});
    output.addChild(below);
    output.addChild(above);
    // With each colour multiplied by itself, red is 153 * 153 / 255 = 92 above and 51 * 51 / 255 =
    // 10 below. Adding gives 102; subtracting takes the lower from the upper and gives 82, and
    // what would be negative ends at 0. The mode 7 is unknown and acts like BLEND_NORMAL.
    const BlendCase cases[] = {
        {BLEND_NORMAL, {153, 102, 51}},
        {BLEND_ADD, {102, 82, 173}}, // each colour is multiplied by itself
                                     // first
        {BLEND_SUBTRACT, {82, 0, 0}},
        {BLEND_MAX, {153, 102, 204}},
        {7, {153, 102, 51}},
    };
    for (const BlendCase &c : cases) {
        above->setBlendMode(c.mode);
        pass(output);
        EXPECT_LE(colourDistance(screen().rgb(), c.shown.rgb()), 1)
            << c.mode << " " << qPrintable(screen().name());
    }
}

TEST_F(Output, LayersFadeInEachBlendMode)
{
    const auto above = colourLayer({200, 200, 200});
    output.addChild(above);
    above->setImageIntensity(0.5f);
    for (const int mode : {BLEND_NORMAL, BLEND_ADD, BLEND_SUBTRACT, BLEND_MAX}) {
        above->setBlendMode(mode);
        pass(output);
        // Nothing lies below, so at half intensity no mode may show more than 100, give or take
        // one.
        EXPECT_LE(screen().red(), 200 * above->imageIntensity() + 1) << mode;
        EXPECT_GT(screen().red(), 0) << mode;
    }
}

TEST_F(Output, AFadeEndsSmoothlyOnThePictureBelow)
{
    const QColor belowColour(120, 160, 200);
    const auto above = colourLayer({200, 60, 120});
    output.addChild(colourLayer(belowColour));
    output.addChild(above);
    for (const int mode : {BLEND_NORMAL, BLEND_ADD, BLEND_SUBTRACT, BLEND_MAX}) {
        above->setBlendMode(mode);
        // Starts from the colour below, so the very first step, with the layer hardly visible, is
        // checked as well.
        QRgb last = belowColour.rgb();
        for (int level = 0; level <= 255; ++level) {
            // Runs from 0.5 / 255 to 255.5 / 255, just above 1, half a step off the 256 levels of
            // a colour.
            above->setImageIntensity((float(level) + 0.5f) / 255);
            pass(output);
            const QRgb now = screen().rgb();
            ASSERT_LE(colourDistance(now, last), 4) << "mode " << mode << " level " << level;
            last = now;
        }
    }
}

TEST_F(Output, SavesWhatWasDrawn)
{
    const LogCapture log;
    const QTemporaryDir dir;
    const QString path = dir.filePath("output.png");
    output.addChild(colourLayer(Qt::red));
    output.saveNextImage(path);
    pass(output);
    // The file is written by the global thread pool, so it may not be there when pass() returns.
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_EQ(QImage(path).pixelColor(2, 2), QColor(Qt::red));

    // /dev/null is no folder, so saving has to fail. Two passes follow, yet one failure is logged:
    // a request is used up even if it fails.
    output.saveNextImage("/dev/null/output.png");
    pass(output);
    pass(output);
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_EQ(log.lines().filter("save(/dev/null/output.png) failed").size(), 1);
}

TEST_F(Output, AnAreaOfItFillsAPixmap)
{
    // Red on the left, blue on the right.
    QMatrix4x4 left;
    // Shrinks the picture to half its width and then moves it, so that it covers -1 to 0, the left
    // half.
    left.translate(-0.5f, 0);
    left.scale(0.5f, 1);
    FramebufferPixmap area(output.context(), 2, 3, 0.5f, 0, 0.25f, 0.5f);
    EXPECT_STREQ(area.context().name, "0.50,0.00:0.25x0.50");
    // Before createFramebuffer() there is nothing to read and the image is null.
    EXPECT_TRUE(area.toImage().isNull());
    area.createFramebuffer();
    area.addChild(colourLayer(Qt::blue));
    area.prepare();
    area.renderChildren(area.matrix(), 0);
    colourLayer(Qt::red)->render(area.matrix() * left, 0);
    area.finish();
    EXPECT_EQ(area.toImage().size(), QSize(2, 3));
    // The area starts at 0.5, just where the red half ends, so not even its first column may be
    // red.
    EXPECT_EQ(area.toImage().pixelColor(0, 0), QColor(Qt::blue));

    pass(output);
    // On 8 x 8 pixels the area covers columns 4 and 5 and rows 0 to 3. The pixels checked to the
    // left, to the right and below have to stay black.
    area.blitTo(output.framebuffer());
    const QImage image = output.framebuffer()->toImage();
    EXPECT_EQ(image.pixelColor(4, 0), QColor(Qt::blue));
    EXPECT_EQ(image.pixelColor(5, 3), QColor(Qt::blue));
    EXPECT_EQ(image.pixelColor(3, 0), QColor(Qt::black));
    EXPECT_EQ(image.pixelColor(6, 0), QColor(Qt::black));
    EXPECT_EQ(image.pixelColor(5, 4), QColor(Qt::black));
}

TEST_F(Output, AreasOfAllShapesKeepApartInTheirSheets)
{
    // Red on the left, blue on the right, each multiplied by itself: a layer over them reads what is below.
    QMatrix4x4 left;
    left.translate(-0.5f, 0);
    left.scale(0.5f, 1);
    const auto reader = colourLayer(Qt::black);
    // Black adds nothing to the colours, but the mode has the layer read what is below and
    // multiply it by itself: 100 becomes 39 and 200 becomes 157.
    reader->setBlendMode(BLEND_ADD);
    struct LeftHalf : Renderable {
        void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override
        {
            // place is applied first and the matrix of the area after it, so red stays in the left
            // half of the whole picture whichever area is drawn.
            red->render(matrix * place, sequence);
        }
        std::shared_ptr<PixelLayer> red;
        QMatrix4x4 place;
    };
    const auto red = std::make_shared<LeftHalf>();
    red->red = colourLayer({100, 0, 0});
    red->place = left;

    // Very wide, very high, and many small ones. The small areas with an odd width lie in the
    // right half, the even ones in the left.
    std::vector<PixmapGeometry> areas{{700, 1, 0, 0, 1, 1}, {2, 500, 0.5f, 0, 0.5f, 1}};
    for (int size = 1; size < 30; ++size)
        areas.push_back({size, 7, size % 2 * 0.5f, 0.25f, 0.5f, 0.5f});
    const auto sheets = PixmapSheet::sheetsFor(output.context(), areas);
    // Asks the sheets in turn until one has the area; the image is null if none does.
    const auto image_of = [&](const PixmapGeometry &area) {
        QImage image;
        for (const auto &sheet : sheets)
            image = image.isNull() ? sheet->areaImage(area) : image;
        return image;
    };
    EXPECT_EQ(image_of(areas[0]).pixelColor(699, 0), QColor(Qt::black)); // nothing is drawn yet
    for (const auto &sheet : sheets) {
        sheet->addChild(colourLayer({0, 0, 200}));
        sheet->addChild(red);
        sheet->addChild(reader);
        sheet->render({}, 0);
    }
    // Waits until everything is drawn before the images are read.
    drawing.gl->glFinish();
    for (const PixmapGeometry &area : areas) {
        QImage expected(area.fixtureWidth, area.fixtureHeight, QImage::Format_RGB32);
        expected.fill(qRgb(0, 0, 157));
        // The area over the full width is red in its first half: 350 of 700 columns. Others lie
        // wholly on one side and are all red or all blue.
        const int red_columns = area.width == 1  ? area.fixtureWidth / 2
                                : area.left == 0 ? area.fixtureWidth
                                                 : 0;
        for (int y = 0; y < expected.height(); ++y)
            std::fill_n(reinterpret_cast<QRgb *>(expected.scanLine(y)), red_columns, qRgb(39, 0, 0));
        // Compared without tolerance, so a single pixel from a neighbour in the same sheet is a
        // failure.
        EXPECT_EQ(image_of(area), expected) << area.fixtureWidth << " x " << area.fixtureHeight;
    }
    // The area 3 pixels wide was ordered at 0.5, not at 0, and the position counts too.
    EXPECT_TRUE(image_of({3, 7, 0, 0, 0.5f, 0.5f}).isNull());

    // An empty frame, so that what is read below comes from the sheets.
    output.prepare();
    output.finish();
    for (const auto &sheet : sheets)
        sheet->blitTo(output.framebuffer());
    EXPECT_EQ(output.framebuffer()->toImage().pixelColor(0, 7), QColor(39, 0, 0));
    EXPECT_EQ(output.framebuffer()->toImage().pixelColor(7, 0), QColor(0, 0, 157));
}

} // namespace
