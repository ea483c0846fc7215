// What a log call costs while its level is off: every drawn frame passes hundreds.
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include "engine/foundation/host/host.h"

namespace
{

void disabled_level(benchmark::State &state)
{
    QTemporaryDir dir;
    // The log goes into a temporary folder, deleted on return, so the logger is removed before
    // that.
    Logger::install(new Logger(dir.filePath("bench.log")));
    int value = 0;
    for (auto _ : state) {
        // The test comes before the call, so with the level off the arguments are not even
        // evaluated.
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "value %d", value);
        benchmark::DoNotOptimize(++value);
    }
    Logger::remove();
}
BENCHMARK(disabled_level)->Name("log, level off");

void disabled_engine_line(benchmark::State &state)
{
    QTemporaryDir dir;
    Logger::install(new Logger(dir.filePath("bench.log")));
    int value = 0;
    for (auto _ : state) {
        // No test at the call here: finding out that the level is off is part of the measured
        // cost.
        host_log_debug("value %d", value);
        benchmark::DoNotOptimize(++value);
    }
    Logger::remove();
}
BENCHMARK(disabled_engine_line)->Name("log, engine line, level off");

} // namespace
