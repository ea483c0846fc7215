// Draws one spot in a small room, off screen, to see what a change of the shaders does:
//   tools/stage build/release/bin/draw_beam FOLDER
// writes the pictures, and names what the shader compiler and OpenGL complain about.
#include "engine/personality/icons/icons.h"
#include "tests/support/gl_context.h"
#include "tests/support/sceniva/beam_room/picture.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <cstdio>

namespace
{

// Builds one small scene of a truss, a box and a single spot, then saves it several times with
// something changed for each picture. One BeamPicture serves them all, and what is changed in its
// beam or shape stays for the pictures after it, so the prism and the larger angle come last. The
// messages that gl has gathered by the end decide the exit status.
constexpr uint32_t GOBO = icon_id_of(0x0D, 2);

void save(const QString &folder, const char *name, const QImage &image)
{
    const QString path = QStringLiteral("%1/%2.png").arg(folder, name);
    std::printf("%s %s\n", image.save(path) ? "wrote" : "could not write", qPrintable(path));
}

void hangSpot(BeamPicture &picture)
{
    const QVector3D from(-2.4f, 4.6f, 0.6f), to(1, 0, -0.6f);
    picture.shape.place.translate(from);
    // The shape points down its own -Y axis and is turned from there towards the target. The
    // translation has to come first, so that the turn is made about the lamp's own place.
    picture.shape.place.rotate(QQuaternion::rotationTo({0, -1, 0}, to - from));
    picture.shape.colour = {0.45f, 0.75f, 1.1f};
    picture.stage.addSpot(picture.shape.place, picture.shape.lensRadius);
}

} // namespace

int main(int argc, char **argv)
{
    QGuiApplication app(argc, argv);
    const QString folder = argc > 1 ? QString::fromLocal8Bit(argv[1]) : QStringLiteral(".");
    GlContext gl;
    BeamPicture picture(gl, {1280, 720});
    picture.stage.addTruss({0, 2.5f, 0.05f}, 7);
    picture.stage.addBox({1.2f, 0.7f, 0.7f}, {3.2f, 0.35f, -1.2f});
    hangSpot(picture);
    icon_get(GOBO);
    picture.beam.gobos = {picture.gobo(GOBO)};

    save(folder, "room", picture.draw({}));
    QElapsedTimer timer;
    timer.start();
    // Not saved, so that the time leaves out the work of the very first frame and the writing of a
    // PNG.
    picture.draw({});
    std::printf("a frame takes %lld ms\n", static_cast<long long>(timer.elapsed()));
    save(folder, "room_without_shadows", picture.draw({.shadows = false}));
    save(folder, "room_without_haze", picture.draw({.haze = false}));
    save(folder, "inside",
         picture.draw({.eye = {-1.6f, 3.8f, 0.25f}, .lookAt = {0.9f, 0, -0.6f}, .fieldOfView = 60}));
    save(folder, "wire", picture.drawWire({}));
    picture.beam.prismCount = 1;
    // The three directions lie 120 degrees apart on a unit circle.
    picture.beam.prisms[0] = {{{0, 1, 1, 1}, {0.87f, -0.5f, 1, 1}, {-0.87f, -0.5f, 1, 1}}, 0.25f};
    picture.shape.degrees *= 1.5f;
    save(folder, "prism", picture.draw({}));
    save(folder, "cross_section", picture.drawCrossSection());

    for (const QString &message : qAsConst(gl.messages)) {
        std::printf("%s\n", qPrintable(message));
    }
    return gl.messages.isEmpty() ? 0 : 1;
}
