#include "engine/colour/gamut.h"

#include <benchmark/benchmark.h>

// Red, green, blue, amber, white, lime, cyan and indigo.
static const std::vector<XyYColour> EMITTERS = {
    {0.70f, 0.30f, 21}, {0.17f, 0.70f, 71}, {0.14f, 0.04f, 7},  {0.56f, 0.43f, 30},
    {0.31f, 0.33f, 90}, {0.41f, 0.54f, 60}, {0.09f, 0.40f, 30}, {0.16f, 0.01f, 2},
};

// Under a second.
static void gamut_solver_build(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(CIEGamutSolver(EMITTERS));
}
BENCHMARK(gamut_solver_build);

// Under 5 µs, wherever the colour lies. The last argument is the balance between the emitters.
static void gamut_levels(benchmark::State &state)
{
    const CIEGamutSolver solver(EMITTERS);
    std::vector<XyPair> colours;
    for (float x = 0.02f; x < 0.8f; x += 0.03f)
        for (float y = 0.02f; y < 0.8f; y += 0.03f)
            if (solver.inGamut(x, y) == state.range(0))
                colours.push_back({x, y});
    const float balance = state.range(1) / 100.0f;
    size_t next = 0;
    for (auto _ : state) {
        XyPair xy = colours[next++ % colours.size()];
        benchmark::DoNotOptimize(solver.solveLevels(solver.levelsFor(xy.x, xy.y), balance));
    }
}
BENCHMARK(gamut_levels)->ArgNames({"side", "balance"})->Args({0, 50})->Args({0, 100})->Args({-1, 50});
