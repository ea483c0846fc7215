// What one tick of Sceniva's engine spends on showing the DMX of a rig. It comes every 40 ms, on the thread
// that also draws the windows.

#include <QCoreApplication>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>

#include <memory>

#include "bench/sceniva/rig.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/library/library.h"
#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/fixture/fixture_templates.h"

namespace
{

// Builds its fixtures straight from the personality files, without patching a show. All types are
// loaded before the first head is made, because heads point into that vector and its growth would
// leave them dangling.
struct Rig {
    struct Type {
        const Personality *person;
        std::vector<DecoderSet> sets;
        std::unique_ptr<FixtureRenderObject> fixture;
    };
    struct Head {
        const Type *type;
        std::unique_ptr<RenderObject> fixture;
        size_t firstByte;
    };

    std::vector<Type> types;
    std::vector<Head> heads;
    // 400 universes of 512 bytes are 204,800. By the counts in the file names, four heads take 31
    // + 17 + 14 + 29 = 91 bytes, so 2,000 heads need 45,500.
    std::vector<uint8_t> dmx = std::vector<uint8_t>(400 * 512);

    explicit Rig(size_t count)
    {
        start_engine();
        // A file that doesn't load is passed over, and the rig is mixed from the others.
        for (const char *file : {"Generic_Moving Spot_31ch", "Generic_Moving Wash_CMY 17ch",
                                 "Generic_Moving LED Wash_RGBW 14ch", "Generic_Moving Profile_CMY 29ch"})
            if (const Personality *person = pers_load_file(QString("show/heads/%1.hed").arg(file).toUtf8()))
                addType(person);
        size_t next = 0;
        // Deals out the types in turn. The check for an empty list also keeps the modulo from
        // dividing by zero.
        for (size_t i = 0; i < count && !types.empty(); ++i) {
            const Type &type = types[i % types.size()];
            heads.push_back({&type, type.fixture->clone(), next});
            next += type.person->channel_count;
        }
    }

    void addType(const Personality *person)
    {
        QElapsedTimer clock;
        // Runs the event loop until the type's controllers are complete, in waits of up to 50 ms.
        // After 20 seconds it goes on with what there is.
        for (clock.start();
             !controllers_entry_complete(head_controllers_for(person)) && clock.elapsed() < 20000;)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
        Type type{person, {}, nullptr};
        FixtureTemplateSpec spec;
        // Comes before the template is made, which needs both the number of elements returned here
        // and the spec filled in here.
        const uint32_t elements = buildDecoderSets(*person, spec, type.sets);
        type.fixture = makeFixtureTemplate(*person, elements, spec);
        types.push_back(std::move(type));
    }
};

} // namespace

// Every channel of every head changes with each tick.
static void show_moving_heads(benchmark::State &state)
{
    Rig rig{size_t(state.range(0))};
    // No return is needed: after SkipWithError the loop below makes no passes.
    if (rig.heads.empty())
        state.SkipWithError("no fixtures: run it in the project's folder");
    for (auto _ : state) {
        state.PauseTiming();
        // Changes the whole buffer, also the bytes behind the last head, while the clock stands
        // still.
        for (uint8_t &level : rig.dmx)
            level = uint8_t(level + 7);
        state.ResumeTiming();
        // Each head gets everything from its first byte to the buffer's end, not just its own
        // channels.
        for (const Rig::Head &head : rig.heads)
            showFixtureDmx(*head.fixture, head.type->sets, std::span(rig.dmx).subspan(head.firstByte), false);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(show_moving_heads)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);
