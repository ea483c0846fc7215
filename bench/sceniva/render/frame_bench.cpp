// Whole frames, through OpenGL. They need a display:
//
//   tools/stage build/release/bin/bench_sceniva --benchmark_filter='demo_|moving_heads|draw_calls'

#include <QCoreApplication>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>

#include "bench/sceniva/allocations.h"
#include "bench/sceniva/rig.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/fixture/moving_head_render_object.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/sceniva/gl_calls.h"
#include "tests/support/cue_levels.h"

namespace
{

// The room of the show that is loaded, at rest with these levels, and a view that has drawn it.
struct Stage {
    // The engine side reads the levels through a pointer into this vector, so it must not be
    // resized while the stage exists. The room comes before the view, which is constructed with
    // it.
    std::vector<uint8_t> dmx;
    std::shared_ptr<Vis::Room> room = vis_room(0);
    OffscreenView view;

    Stage(std::vector<uint8_t> levels, QSize size) : dmx(std::move(levels)), view(room, size)
    {
        vis_set_dmx_buffer(dmx.data());
        engine_refresh_flags |= REFRESH_ITEMS;
        QElapsedTimer timer; // models and colour solvers come from other threads, heads have to travel
        // Always takes the whole 4 seconds: it doesn't look for a sign that everything has
        // arrived. The events are processed so that results from other threads can come in.
        for (timer.start(); timer.elapsed() < 4000; QThread::msleep(20)) {
            QCoreApplication::processEvents();
            vis_poll_rooms();
            room->updateItems();
        }
        // Only now, as the size of the room is read after its items have been updated.
        view.data.roomSize = room->dimensions;
        view.data.camera = Vis::cameraLookingAt({0, 5, 17}, {0, 2.4f, 0}, room->dimensions.y(), 26);
    }
    // Takes back the pointer before the vector that it points into is destroyed.
    ~Stage() { vis_set_dmx_buffer(nullptr); }

    // Draws twice, so that work done only for the first frame with these options stays out of what
    // is measured next. Lines also switch to an orthographic view with the default zoom.
    void show(Vis::RenderOptions options, bool lines = false)
    {
        view.data.renderOptions = options;
        view.data.orthographic = view.data.wireframeAlt = lines;
        if (lines)
            view.data.camera.zoom = Vis::DEFAULT_ZOOM;
        view.draw();
        draw();
    }
    void draw() { view.drawAgain(view.renderer); }

    // Relative to where each head is now, so repeated calls add up. The lock keeps other users of
    // the room's mutex away from the items meanwhile, and items of other kinds are passed over.
    void turnHeads(float degrees)
    {
        const QMutexLocker lock(&room->mutex);
        for (const auto &[id, item] : room->items)
            if (auto *head = dynamic_cast<MovingHeadRenderObject *>(item.get()))
                head->pan.moveTo(head->pan.current + degrees, true);
    }
};

// Starts the engine in any case. After false the state already holds the error, and the caller
// only has to return.
bool can_draw(benchmark::State &state)
{
    start_engine();
    if (qEnvironmentVariableIsEmpty("DISPLAY"))
        state.SkipWithError("no display: run it through tools/stage");
    return !state.error_occurred();
}

// Null when there is no display, show or cue, with the error already set. find_cue() gives 0 for a
// cue that doesn't exist, otherwise its index in the table.
std::unique_ptr<Stage> demo_stage(benchmark::State &state, const char *look)
{
    if (!can_draw(state))
        return nullptr;
    if (!load_demo_show() || !find_cue(look)) {
        state.SkipWithError("no demo show: run it in the project's folder");
        return nullptr;
    }
    return std::make_unique<Stage>(levels_of(*cue_table[find_cue(look)]), QSize(1280, 720));
}

// Finds the pass by comparing OpenGL's name for the program with those of each group. Programs of
// one group share a counter, so smooth and coarse projection shadows are added up.
std::string pass_of(const ShaderPrograms &programs, GLuint name)
{
    const struct {
        const char *name; // counters are listed by their names
        std::vector<ShaderProgram> programs;
    } passes[] = {
        {"a depths", {PROGRAM_DEPTH}},
        {"b objects", {PROGRAM_OBJECT}},
        {"c room light", {PROGRAM_OBJECT_SHADING}},
        {"d lenses", {PROGRAM_LENS}},
        {"e gobos", {PROGRAM_GOBO, PROGRAM_PRISM}},
        {"f shadow maps", {PROGRAM_SHADOW_MAP}},
        {"g projections",
         {PROGRAM_PROJECTION, PROGRAM_PROJECTION_SHADOWS, PROGRAM_PROJECTION_SMOOTH_SHADOWS,
          PROGRAM_PROJECTION_COARSE_SHADOWS}},
        {"h beams", {PROGRAM_BEAM, PROGRAM_BEAM_SHADOWS}},
        {"i blurs", {PROGRAM_BLUR}},
        {"j edges", {PROGRAM_SMOOTH_EDGES}},
        {"k merges", {PROGRAM_LENS_MERGE, PROGRAM_BEAM_MERGE}},
    };
    for (const auto &pass : passes)
        for (const ShaderProgram program : pass.programs)
            if (programs.program(program) == name)
                return pass.name;
    // Programs without a group end here, so a new one shows up under this name until it is listed
    // above.
    return "l others";
}

} // namespace

// Nothing changes from frame to frame but the haze.
static void demo_frame(benchmark::State &state, const char *look, Vis::RenderOptions options, bool lines)
{
    const auto stage = demo_stage(state, look);
    if (!stage)
        return;
    stage->show(options, lines);
    for (auto _ : state)
        stage->draw();
    // The 1 is multiplied by the iterations and divided by the time: 10 frames in 0.2 seconds give
    // 50.
    state.counters["fps"] = {1, benchmark::Counter::kIsIterationInvariantRate};
    state.counters["lit"] = lit_beams(stage->view.renderer);

    // The counts come from two extra frames after the timing, so that counting doesn't slow the
    // timed ones. "allocations" belongs to this thread, so those of other threads aren't in it.
    const size_t before = allocations;
    stage->draw();
    state.counters["allocations"] = double(allocations - before);
    // Made only now, so its numbers are those of the single frame that follows.
    const GlCalls calls(stage->view.functions());
    stage->draw();
    state.counters["draws"] = calls.allDraws();
    state.counters["bytes uploaded"] = double(calls.bufferBytes);
    state.counters["set-ups"] = calls.setUps;
}

static void moving_heads(benchmark::State &state, const char *look)
{
    const auto stage = demo_stage(state, look);
    if (!stage)
        return;
    stage->show({});
    for (auto _ : state) {
        // One degree a frame, so that no two frames have the heads in the same place.
        stage->turnHeads(1);
        stage->draw();
    }
}

// Milliseconds of each pass. Waiting for each to end costs a little, so their sum is more than a frame.
static void demo_passes(benchmark::State &state, const char *look)
{
    const auto stage = demo_stage(state, look);
    if (!stage)
        return;
    stage->show({});
    auto &gl = stage->view.functions();
    GlCalls calls(gl);
    QElapsedTimer timer;
    calls.passEnded = [&](GLuint program) {
        // OpenGL only queues its commands. Without this wait, the time of a pass would turn up in
        // a later one.
        gl.glFinish();
        // Added up, because a pass can end more than once in a frame, and divided by the
        // iterations: 30 ms over 10 frames are shown as 3.
        state.counters[pass_of(stage->view.worker.programs(), program)] +=
            double(timer.nsecsElapsed()) / 1e6 / double(state.max_iterations);
        // From the end of this pass to the end of the next, without the time that the counter
        // itself took.
        timer.start();
    };
    for (auto _ : state) {
        // Keeps the time between two frames out of the first pass.
        timer.start();
        stage->draw();
    }
}

// A fixed number, because the library would otherwise call the function again with more and more
// iterations, each time with the 4 seconds that a Stage takes to settle. The processor time is
// that of all threads.
static void ten_frames(benchmark::internal::Benchmark *benchmark)
{
    benchmark->Iterations(10)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(demo_frame, blackout, "Blackout", {}, false)->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_frame, crossing, "Crossing", {}, false)->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_frame, two_colours, "Two colours", {}, false)->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_frame, two_colours_no_shadows, "Two colours", Vis::NoShadows, false)
    ->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_frame, two_colours_lines, "Two colours", {}, true)->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_frame, finale, "Finale", {}, false)->Apply(ten_frames);
BENCHMARK_CAPTURE(moving_heads, two_colours, "Two colours")->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_passes, crossing, "Crossing")->Apply(ten_frames);
BENCHMARK_CAPTURE(demo_passes, two_colours, "Two colours")->Apply(ten_frames);

// A rig that grows as rigs do: ten lit heads a truss, a box below each truss, and the trusses side by side.
static void draw_calls(benchmark::State &state)
{
    const int heads = int(state.range(0));
    // The order matters: can_draw() starts the engine, the heads are patched next, and only then
    // can they be hung.
    if (!can_draw(state) || !patch_heads(heads) || !hang_heads(10)) {
        state.SkipWithError("no rig");
        return;
    }
    std::vector<uint8_t> dmx(static_cast<size_t>(channel_count));
    // Channels count from 1, the buffer from 0. The defaults come first, so that they don't
    // overwrite the levels that light the heads.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        dmx[record->index - 1] = uint8_t(record->default_value);
    light_heads(dmx, 0);
    // A small picture, because the calls are what counts here, not the pixels.
    Stage stage(dmx, {160, 90});
    stage.show(state.range(1) ? Vis::FixturesCastShadows : Vis::RenderOptions());
    // After show(), whose own two draws would otherwise be counted too.
    GlCalls calls(stage.view.functions());
    for (auto _ : state)
        stage.draw();
    state.counters["lit"] = lit_beams(stage.view.renderer);
    state.counters["draws"] = calls.allDraws();
    state.counters["for shadows"] = calls.draws[stage.view.worker.programs().program(PROGRAM_SHADOW_MAP)];
}
// Exactly one iteration: the draws are summed over the loop, and are those of one frame only this
// way. Each size of the rig runs with and without fixture shadows.
BENCHMARK(draw_calls)
    ->ArgNames({"heads", "fixture_shadows"})
    ->ArgsProduct({{100, 200, 400}, {0, 1}})
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
