// Draws a stage off screen, to look at what the renderer makes of it:
//   tools/stage build/dev/bin/render_show FOLDER [WIDTHxHEIGHT]
// writes the pictures, and names what the renderer logs and OpenGL complains about.
#include "engine/personality/icons/icons.h"
#include "tests/sceniva/render/frame/hand_room.h"
#include "tests/support/gl_context.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <cstdio>

namespace
{

// Builds one small stage, draws it off screen from several viewpoints and with different render
// options, and writes each picture as a PNG. main makes the GL context, the room and the stage
// once; between calls of save it changes only the room's renderData. Those settings stay until
// they are replaced, so the order of the pictures matters. Messages gathered by the context are
// printed at the end and turn the exit code to 1, while a picture that can't be written is only
// reported.
constexpr uint32_t GOBO = icon_id_of(0x0D, 2);

void save(const QString &folder, const char *name, HandRoom &room)
{
    QElapsedTimer timer;
    timer.start();
    const QImage picture = room.draw();
    const QString path = QStringLiteral("%1/%2.png").arg(folder, name);
    std::printf("%s %s, %lld ms\n", picture.save(path) ? "wrote" : "could not write", qPrintable(path),
                static_cast<long long>(timer.elapsed()));
}

// Stands at `eye` and looks at `target`.
void look(Vis::RenderData &data, const QVector3D &eye, const QVector3D &target, float zoom)
{
    const QVector3D way = target - eye;
    data.camera = {};
    // The position is the eye's offset from the point half the room's height above the origin,
    // with its sign turned: an eye exactly there gives 0, 0, 0.
    data.camera.position = QVector3D(0, data.roomSize.y() / 2, 0) - eye;
    // Yaw is 0 along -z and 90 along +x, and pitch is positive when looking down. From {0, 5, 17}
    // to {0, 2.4, 0} the way is (0, -2.6, -17), which gives yaw 0 and a pitch of about 8.7
    // degrees.
    data.camera.yaw = qRadiansToDegrees(std::atan2(way.x(), -way.z()));
    data.camera.pitch = qRadiansToDegrees(std::atan2(-way.y(), std::hypot(way.x(), way.z())));
    data.camera.zoom = zoom;
}

void buildStage(HandRoom &room)
{
    room.addTruss({0, 5.2f, 0.5f}, 9);
    room.addBox({4, 0.4f, 2}, {0, 0.2f, -2});
    room.addBox({0.5f, 1.7f, 0.35f}, {-1.2f, 1.25f, -1.8f});
    const struct {
        QVector3D place, target;
        QVector3D colour;
        uint32_t gobo;
        float angle;
    } heads[] = {
        {{-3.6f, 5.05f, 0.5f}, {-1.2f, 0.4f, -1.8f}, {1, 0.75f, 0.4f}, 0, 16},
        {{-1.2f, 5.05f, 0.5f}, {-2.8f, 0, 1.6f}, {0.3f, 0.5f, 1}, GOBO, 24},
        {{1.2f, 5.05f, 0.5f}, {2.6f, 0, 1.8f}, {1, 0.2f, 0.5f}, GOBO, 24},
        {{3.6f, 5.05f, 0.5f}, {1.0f, 0.4f, -2.2f}, {0.3f, 1, 0.7f}, 0, 12},
    };
    for (const auto &head : heads) {
        MovingHeadRenderObject &object = room.addHead(head.place, head.target, head.angle);
        ElementState state;
        state.red = head.colour.x();
        state.green = head.colour.y();
        state.blue = head.colour.z();
        // The same angle went to addHead above, so one number in the table sets both.
        state.beamAngle = head.angle;
        state.goboSlot1 = head.gobo;
        HandRoom::show(object, state);
    }
}

} // namespace

int main(int argc, char **argv)
{
    QGuiApplication app(argc, argv);
    const QString folder = argc > 1 ? QString::fromLocal8Bit(argv[1]) : QStringLiteral(".");
    int width = 1280, height = 720;
    if (argc > 2) {
        // A size with one number, such as 800, changes the width and leaves the height at 720.
        std::sscanf(argv[2], "%dx%d", &width, &height);
    }
    GlContext gl;
    HandRoom room(gl, {width, height});
    buildStage(room);
    icon_get(GOBO);

    Vis::RenderData &data = room.renderer.renderData;
    data.roomBrightness = 0.25f;
    look(data, {0, 5, 17}, {0, 2.4f, 0}, 26);
    save(folder, "stage", room);
    data.renderOptions = Vis::NoShadows;
    save(folder, "without_shadows", room);
    // The option set for the picture before would otherwise carry on into the next ones.
    data.renderOptions = 0;
    look(data, {9, 6.5f, 13}, {0, 2.2f, 0}, 26);
    save(folder, "from_the_side", room);
    look(data, {0, 1.7f, 3.9f}, {0, 3.4f, 0}, 60);
    save(folder, "on_the_stage", room);
    data.camera = Vis::fitCameraToRoom(data);
    data.wireframeAlt = data.orthographic = true;
    save(folder, "wires", room);

    for (const QString &message : qAsConst(gl.messages)) {
        std::printf("%s\n", qPrintable(message));
    }
    return gl.messages.isEmpty() ? 0 : 1;
}
