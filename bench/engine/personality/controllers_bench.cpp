/*
 * Measures how fast a head's colour can be read from DMX values, including the lookup of its
 * controllers, for 1000 heads in each iteration. The benchmark's argument picks one of four small
 * fixtures built in memory. The gamut solver is made before the loop, by a handler that answers
 * the request signal directly, so building it isn't part of the measured time.
 */
#include "engine/personality/controllers/head_controllers.h"

#include <QCoreApplication>
#include <benchmark/benchmark.h>

#include <cstdio>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/emitter_controllers.h"

// The stem holds both option words in hex, so the fixture without options becomes Acme_Wash_0_0.
// Two fixtures that differ only in their attributes would share a stem.
static Personality *make_fixture(const std::vector<uint32_t> &attributes, uint32_t options, uint32_t options2)
{
    Personality *person = alloc_person(0);
    person->channel_count = uint16_t(attributes.size());
    person->channels = alloc_person_channels(person->channel_count);
    for (size_t i = 0; i < attributes.size(); ++i)
        person->channels[i].attribute = attributes[i];
    person->options = options;
    person->options2 = options2;
    snprintf(person->file_stem, sizeof person->file_stem, "Acme_Wash_%x_%x", options, options2);
    return person;
}

// What a renderer does for every frame: 1000 heads, each looked up by its fixture type.
static void read_colours(benchmark::State &state)
{
    // The order must match the benchmark's argument name, and DenseRange must end at the last
    // index.
    const Personality *fixtures[] = {
        make_fixture({16, 17, 18, 19}, HEAD_OPTIONS_RGB | HEAD_OPTIONS_WHITE, 0),
        make_fixture({16, 17, 18}, 0, 0),
        make_fixture({16, 17}, HEAD_OPTIONS_HSI, 0),
        make_fixture({24, 25}, 0, HEAD_OPTIONS2_CTC),
    };
    const Personality *fixture = fixtures[state.range(0)];
    static int argc = 0;
    static const QCoreApplication application(argc, nullptr); // for the timer of what follows
    HeadControllers controllers;
    QObject::connect(&controllers, &HeadControllers::requestSolver,
                     [&](QByteArray key, HeadControllers::EmittersPtr emitters, QByteArray) {
                         controllers.solvers[key] = std::make_shared<const CIEGamutSolver>(*emitters);
                     });
    controllers.solversFor(*fixture);
    if (controllers.controllersFor(*fixture).colourControllers.empty())
        state.SkipWithError("no controllers");

    // The largest offset passed below is 999 * 4 = 3996, which leaves 100 values from there to the
    // end.
    std::vector<uint8_t> dmx(4096);
    for (size_t i = 0; i < dmx.size(); ++i)
        dmx[i] = uint8_t(i * 37);
    for (auto _ : state)
        for (int head = 0; head < 1000; ++head) {
            const auto read = [&](int channel) { return dmx[size_t(channel)]; };
            benchmark::DoNotOptimize(
                controllers_element_read_colour(controllers.controllersFor(*fixture), 0, read, head * 4));
        }
}
BENCHMARK(read_colours)->ArgName("rgbw_cmy_hsi_ctc")->DenseRange(0, 3)->Unit(benchmark::kMicrosecond);
