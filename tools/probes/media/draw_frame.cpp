// Draws a frame of a clip as a media layer shows it, and saves it as a picture.
//
//   draw_frame clip.mov out.png -f 25
//   draw_frame clip.mov out.png --mask star.png --colour 8,0,60,255 --movement 5,3,2,64
//
// Effects are given as their DMX values: the number of the effect and its three parameters. It needs a
// display, so start it inside tools/stage.

#include "engine/foundation/host/logger.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/render/frame_buffer_layer.h"
#include "media/src/render/layer_geometry.h"
#include "media/src/render/pixel_layer.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <array>
#include <cstdio>

extern "C" {
#include <libavutil/frame.h>
}

static int fail(const QString &text)
{
    fprintf(stderr, "%s\n", qPrintable(text));
    return EXIT_FAILURE;
}

// Missing numbers stay 0, those after the fourth are ignored and text that is not a number counts
// as 0: 8,0,60 gives 8, 0, 60 and 0. Without the option the four are 0.
static std::array<int, 4> effect_values(const QString &text)
{
    std::array<int, 4> values{};
    const QStringList parts = text.split(',');
    for (int i = 0; i < parts.size() && i < int(values.size()); ++i)
        values[size_t(i)] = parts[i].toInt();
    return values;
}

// The frame is both the request and the result. The steps stop at the first that fails, and the
// picture is then cleared, so callers test frame.frame to see if there is one.
static Frame decode(const QString &clip, unsigned number)
{
    MediaDecoder decoder(LayerContext(0, "clip"));
    Frame frame(0, number, FrameAction::CONTINUE, 1);
    if (!decoder.open(clip) || !decoder.seekToFrame(frame) || !decoder.getFrame(frame, true))
        frame.setFrame(nullptr);
    return frame;
}

static void set_up(PixelLayer &layer, const QCommandLineParser &options)
{
    const auto colour = effect_values(options.value("colour"));
    layer.setColourEffect(colour[0], colour[1], colour[2], colour[3], 1, 1, 1);
    const auto movement = effect_values(options.value("movement"));
    layer.setPhysicalEffect(movement[0], movement[1], movement[2], movement[3]);
    // One tick after the effect is set, as no clock runs here for a single picture.
    layer.tickPhysicalEffect();
    if (options.isSet("mask"))
        layer.loadMask(options.value("mask"));
    layer.setImageIntensity(options.value("intensity").toFloat());
    layer.setEnabled(true);
}

static int draw(const QCommandLineParser &options)
{
    const QStringList files = options.positionalArguments();
    // Decoded before the layers are made, since its size is the default size of the screen and
    // goes into the geometry.
    const Frame frame = decode(files[0], options.value("frame").toUInt());
    if (!frame.frame)
        return fail("There is no such frame in " + files[0]);

    const QSize picture(frame.frame->width, frame.frame->height);
    const QStringList size = options.value("size").split('x');
    // Without two parts around an x the clip's size is used, so 1280 alone is no error. 1280xabc
    // gives a height of 0 and is refused below.
    const QSize screen = size.size() == 2 ? QSize(size[0].toInt(), size[1].toInt()) : picture;
    if (screen.isEmpty())
        return fail("The size is two numbers, such as 1280x720");
    LayerGeometry geometry(SCREEN_SPACE, nullTimeSource, LAYER_NONE);
    geometry.setScreenSize(screen);
    geometry.setMediaSize(picture);

    FrameBufferLayer output(LayerContext(LAYER_OUTPUT, "screen"), screen);
    PixelLayer layer(LayerContext(0, "layer"));
    set_up(layer, options);
    layer.newFrame(frame);
    // The file is named before the pass starts, and the layer is drawn between prepare() and
    // finish() so that it lands in the output.
    output.saveNextImage(files[1]);
    output.prepare();
    layer.render(geometry.matrix(), 0);
    output.finish();
    return EXIT_SUCCESS;
}

int main(int argc, char **argv)
{
    const QApplication app(argc, argv);
    QCommandLineParser options;
    options.setApplicationDescription("Draws a frame of a clip as a media layer shows it.");
    options.addPositionalArgument("clip", "A video or a picture.");
    options.addPositionalArgument("output", "The picture to write.");
    options.addOptions({{{"f", "frame"}, "Its number, from 0.", "number", "0"},
                        {"size", "Of the screen. Otherwise that of the clip.", "WxH"},
                        {"mask", "White shows the clip, black hides it.", "file"},
                        {"colour", "Colour effect and its parameters.", "effect,1,2,3"},
                        {"movement", "Physical effect and its parameters.", "effect,1,2,3"},
                        {"intensity", "From 0 to 1.", "level", "1"}});
    options.addHelpOption();
    options.process(app);
    // showHelp() ends the program, so draw() can count on both files.
    if (options.positionalArguments().size() != 2)
        options.showHelp(EXIT_FAILURE);

    // The format has to be set before create(). Context and surface get the same one, as
    // makeCurrent() needs them to match.
    QSurfaceFormat format;
    format.setVersion(3, 2);
    format.setProfile(QSurfaceFormat::CoreProfile);
    QOpenGLContext context;
    context.setFormat(format);
    QOffscreenSurface surface;
    surface.setFormat(format);
    surface.create();
    if (!context.create() || !context.makeCurrent(&surface))
        return fail("There is no OpenGL 3.2 here");
    // Blending is off in a new context and can be switched on once that is current.
    context.functions()->glEnable(GL_BLEND);
    auto *log = new Logger;
    log->file.open(stderr, QIODevice::WriteOnly);
    Logger::install(log);
    // The layers live inside draw(), so the context is still there and current while they are
    // destroyed.
    return draw(options);
}
