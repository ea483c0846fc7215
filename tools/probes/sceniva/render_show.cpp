// Draws a show off screen, to look at what the renderer makes of it:
//
//   tools/stage build/dev/bin/render_show -o /tmp/a.png -d data/user data/user/show/demo.shw --cue Crossing
//   tools/stage build/dev/bin/render_show -o /tmp/a.png -d data/user data/user/show/demo.shw -l 21:Tilt=9
//
// Without a show it draws a small stage made by hand. It names what OpenGL complains about.
#include "engine/show/settings/universes.h"
#include "engine/show/heads/heads.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/selection.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "tests/support/sceniva/hand_room.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/gl_context.h"
#include "tests/support/cue_levels.h"
#include "tests/support/sceniva/installation.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QFileInfo>
#include <clocale>
#include <cstdio>

namespace
{

// Turns a show, or a small stage built in code, into one picture file. For a show, main starts the
// engine and loads the file. Then drawShow writes levels into dmx_input_buffer: defaults first,
// then a cue, then single levels, so that the later ones win. The room gets four seconds of
// updates to follow them before the view is drawn. The stage by hand takes a shorter path, without
// the engine. Both end in save, whose result becomes the exit status.
struct Camera {
    float eye[3] = {0, 5, 17};
    float target[3] = {0, 2.4f, 0};
    float zoom = 26;
};

QVector3D vector(const float *values)
{
    return {values[0], values[1], values[2]};
}

// A picture that was written still counts as a failure if there are messages, so a script can tell
// from the status that OpenGL complained.
bool save(const QString &path, const QImage &picture, const QStringList &messages)
{
    const bool saved = picture.save(path);
    std::printf("%s %s\n", saved ? "wrote" : "could not write", qPrintable(path));
    for (const QString &message : messages) {
        std::printf("%s\n", qPrintable(message));
    }
    return saved && messages.isEmpty();
}

// ---- The stage by hand -----------------------------------------------------------------------------------

constexpr uint32_t GOBO = icon_id_of(0x0D, 2);

// The measures fit each other: the platform is 0.4 high around 0.2, so its top is at 0.4, and the
// block, 1.7 high around 1.25, reaches from there to 2.1. If one is moved, the other has to
// follow.
void buildStage(HandRoom &room)
{
    room.addTruss({0, 5.2f, 0.5f}, 9);
    room.addBox({4, 0.4f, 2}, {0, 0.2f, -2});
    room.addBox({0.5f, 1.7f, 0.35f}, {-1.2f, 1.25f, -1.8f});
    // The first and last heads aim at the platform's top, y 0.4, and have no gobo. The two in the
    // middle put theirs on the floor in front, at y 0.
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
        // The angle is needed twice, here and in the state below. Both come from the same field,
        // so they agree.
        MovingHeadRenderObject &object = room.addHead(head.place, head.target, head.angle);
        ElementState state;
        state.red = head.colour.x();
        state.green = head.colour.y();
        state.blue = head.colour.z();
        state.beamAngle = head.angle;
        state.goboSlot1 = head.gobo;
        HandRoom::show(object, state);
    }
}

bool drawStage(const QString &path, QSize size, const Camera &camera, Vis::RenderOptions options)
{
    GlContext gl;
    HandRoom room(gl, size);
    buildStage(room);
    icon_get(GOBO);
    Vis::RenderData &data = room.renderer.renderData;
    data.roomBrightness = 0.25f;
    data.renderOptions = options;
    data.camera =
        Vis::cameraLookingAt(vector(camera.eye), vector(camera.target), data.roomSize.y(), camera.zoom);
    // save takes the messages by reference and reads them after the drawing, so it sees what draw
    // adds, whichever argument is evaluated first.
    return save(path, room.draw(), gl.messages);
}

// ---- A show ----------------------------------------------------------------------------------------------

uint8_t *levelsOf(const FixtureRenderObject &head)
{
    // Universes and channels count from 1, the buffer from 0: universe 2, channel 10 is at 512 +
    // 10 - 1 = 521. Universe 0 would point before the buffer, so take heads from headsOf, which
    // leaves those out.
    return dmx_input_buffer + (head.dmxUniverse - 1) * 512 + head.dmxChannel - 1;
}

Personality *personalityOf(const FixtureRenderObject &head)
{
    // This table is indexed from 1, unlike the buffer: universe 2, channel 10 is entry 522 here.
    return head_table[(head.dmxUniverse - 1) * 512 + head.dmxChannel].personality;
}

std::vector<FixtureRenderObject *> headsOf(const Vis::Room &room, uint32_t first, uint32_t last)
{
    std::vector<FixtureRenderObject *> heads;
    for (const auto &[id, item] : room.items) {
        auto *head = dynamic_cast<FixtureRenderObject *>(item.get());
        // The order matters: the cast gives null for what isn't a fixture, and universe 0 must be
        // ruled out before personalityOf computes an index from it. Callers rely on the last test
        // and use the personality without checking for null. Both ends of the range belong to it.
        if (head && head->headNumber >= first && head->headNumber <= last && head->dmxUniverse &&
            personalityOf(*head)) {
            heads.push_back(head);
        }
    }
    return heads;
}

// "21-28:Pan=170": the heads, the start of a channel's name, its level.
bool setLevel(const Vis::Room &room, const QString &text)
{
    unsigned first = 0, last = 0;
    char name[64];
    int level = 0;
    const QByteArray line = text.toUtf8();
    // With "21:Tilt=9" this stops at the missing hyphen and returns 1, so the shorter form below
    // gets its turn and the range becomes 21 to 21. The limit of 63 leaves room in name for the
    // closing zero.
    if (std::sscanf(line, "%u-%u:%63[^=]=%d", &first, &last, name, &level) != 4) {
        if (std::sscanf(line, "%u:%63[^=]=%d", &first, name, &level) != 3) {
            return false;
        }
        last = first;
    }
    QStringList others;
    bool found = false;
    for (const FixtureRenderObject *head : headsOf(room, first, last)) {
        const Personality *type = personalityOf(*head);
        // Starts afresh for each head, so the list printed on failure is that of the last head in
        // the range. It stays empty if no head matched.
        others.clear();
        for (int i = 0; i < pers_channel_count(type); i++) {
            PersonChannelInfo channel;
            pers_channel_info(type, i, &channel);
            others.append(channel.name);
            // Each coarse channel whose name begins this way is set, not just the first, so a
            // short name can reach several. Fine channels keep what they had. The cast keeps the
            // low eight bits: 300 would become 44.
            if (!channel.fine && QString(channel.name).startsWith(name, Qt::CaseInsensitive)) {
                levelsOf(*head)[i] = uint8_t(level);
                found = true;
            }
        }
    }
    if (!found) {
        std::fprintf(stderr, "channels: %s\n", qPrintable(others.join(", ")));
    }
    return found;
}

void setDefaultLevels(const Vis::Room &room)
{
    // This range takes in all heads that headsOf accepts, number 0 included.
    for (const FixtureRenderObject *head : headsOf(room, 0, UINT32_MAX)) {
        const Personality *type = personalityOf(*head);
        for (int i = 0; i < pers_channel_count(type); i++) {
            PersonChannelInfo channel;
            pers_channel_info(type, i, &channel);
            levelsOf(*head)[i] = uint8_t(channel.default_value);
        }
    }
}

bool setCueLevels(const QString &name)
{
    const int cue = find_cue(name);
    if (cue) {
        // Overwrites the buffer from its start, whatever heads the channels belong to. Hence the
        // defaults go in before it and single levels after it. Cue number 0 stands for none found.
        std::ranges::copy(levels_of(*cue_table[cue]), dmx_input_buffer);
    }
    return cue;
}

void selectHeads(const QString &range)
{
    const QStringList ends = range.split('-');
    // A single number is both first and last, so "21" selects one head and "21-28" eight. Without
    // the option the text is empty, toUInt gives 0, and the loop ends at once; so does text that
    // isn't a number.
    for (uint32_t number = ends.first().toUInt(); number && number <= ends.last().toUInt(); number++) {
        sel_add_head_number(number);
    }
}

// Models come from a thread of their own, and heads need time to get where they look.
void wait(Vis::Room &room, int milliseconds)
{
    QElapsedTimer timer;
    timer.start();
    while (timer.elapsed() < milliseconds) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        QThread::msleep(20);
        // Taken anew in each round and released at its end, so the mutex is never held while
        // events are handled or the thread sleeps.
        const QMutexLocker lock(&room.mutex);
        room.updateItems();
    }
}

bool drawShow(const QString &path, QSize size, const Camera &camera, Vis::RenderOptions options,
              const QString &cue, const QStringList &levels, bool lines)
{
    const auto settings = vis_settings();
    const auto room = vis_room(0);
    // Has to come before setDefaultLevels, which finds its heads among the room's items.
    vis_tick();
    setDefaultLevels(*room);
    if (!cue.isEmpty() && !setCueLevels(cue)) {
        std::fprintf(stderr, "no such cue: %s\n", qPrintable(cue));
        return false;
    }
    // In the order of the command line: where two options name the same channel, the last one
    // counts.
    for (const QString &text : levels) {
        if (!setLevel(*room, text)) {
            std::fprintf(stderr, "not a level: %s\n", qPrintable(text));
            return false;
        }
    }
    wait(*room, 4000);
    OffscreenView view(room, size);
    view.data.renderOptions = options;
    view.data.orthographic = view.data.wireframeAlt = lines;
    view.data.roomBrightness = settings->roomBrightness();
    view.data.beamBrightness = settings->beamBrightness();
    view.data.camera =
        Vis::cameraLookingAt(vector(camera.eye), vector(camera.target), view.data.roomSize.y(), camera.zoom);
    QElapsedTimer timer;
    // This first picture is thrown away, so that work done only once doesn't count in the time of
    // the next.
    view.draw();
    timer.start();
    const QImage picture = view.draw();
    std::printf("a frame takes %lld ms\n", static_cast<long long>(timer.elapsed()));
    return save(path, picture, view.messages);
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    QApplication::setApplicationName("render_show");
    // Qt sets the locale from the environment when the application is constructed. Without this
    // line, sscanf would want a decimal comma in --camera under some locales.
    std::setlocale(LC_ALL, "C");
    QCommandLineParser parser;
    parser.addPositionalArgument("show", "The show file.", "[show]");
    parser.addOptions(
        {{"d", "The data directory that its fixtures come from.", "folder"},
         {"o", "The picture. It has to be named.", "file"},
         {"cue", "The name or number of a cue that gives the levels to begin with.", "cue"},
         {"l", "A level, such as 21-28:Pan=170. All others have their defaults. Can be repeated.", "level"},
         {"select", "Heads that are selected, such as 21-28.", "heads"},
         {"lines", "The drawing of lines that views from the top, the front and the side show."},
         {"size", "Of the picture.", "size", "1280x720"},
         {"camera", "Where it stands, what it looks at, and its field of view: x,y,z,x,y,z,degrees",
          "camera"},
         {"options", "Render options, in hexadecimal.", "options", "0"}});
    parser.addHelpOption();
    parser.process(app);

    int width = 0, height = 0;
    Camera camera;
    if (parser.isSet("lines")) {
        // Set before --camera is read, so that a field of view given there still wins.
        camera.zoom = Vis::DEFAULT_ZOOM; // without perspective this one shows the whole room
    }
    const bool sized = std::sscanf(parser.value("size").toUtf8(), "%dx%d", &width, &height) == 2;
    const bool aimed = !parser.isSet("camera") ||
                       std::sscanf(parser.value("camera").toUtf8(), "%f,%f,%f,%f,%f,%f,%f", &camera.eye[0],
                                   &camera.eye[1], &camera.eye[2], &camera.target[0], &camera.target[1],
                                   &camera.target[2], &camera.zoom) == 7;
    // showHelp ends the process, so from here on the size is at least 1x1 and the picture has a
    // name.
    if (!sized || !aimed || width < 1 || height < 1 || parser.value("o").isEmpty()) {
        parser.showHelp(2);
    }
    const Vis::RenderOptions options(int(parser.value("options").toUInt(nullptr, 16)));
    // An absolute path keeps its meaning even if the working directory changes later. The show and
    // the data directory are treated likewise.
    const QString picture = QFileInfo(parser.value("o")).absoluteFilePath();
    if (parser.positionalArguments().isEmpty()) {
        return drawStage(picture, {width, height}, camera, options) ? 0 : 1;
    }

    const QByteArray show = QFileInfo(parser.positionalArguments()[0]).absoluteFilePath().toUtf8();
    const QString data = parser.isSet("d") ? QDir(parser.value("d")).absolutePath() : QString();
    const Installation installation(data);
    vis_start_engine();
    std::snprintf(show_load_path, sizeof show_load_path, "%s", show.constData());
    if (vis_load_show_single() == SHOW_KEPT) {
        std::fprintf(stderr, "not a show: %s\n", show.constData());
        vis_shutdown();
        return 1;
    }
    selectHeads(parser.value("select"));
    const bool drawn = drawShow(picture, {width, height}, camera, options, parser.value("cue"),
                                parser.values("l"), parser.isSet("lines"));
    // By now drawShow has returned, and its view and its handles to the room and the settings are
    // gone.
    vis_shutdown();
    return drawn ? 0 : 1;
}
