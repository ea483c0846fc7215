// Reading a record file field by field, against reading its lines. It may take at most 6 times as long.
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdlib>

#include "engine/foundation/records/record_file.h"

namespace
{

constexpr long file_size = 100'000'000;

// Looks like the cues of a show: long lists of channels, short texts.
class ShowFile
{
public:
    // The size is checked only between cues, so the file ends up to one cue beyond file_size.
    // tmpfile() removes it when it is closed.
    ShowFile() : file(tmpfile())
    {
        rf_scrambled_out = false;
        fputs("\\ Show file\n\\ Cues\nV,0099,0001;\n\n", file);
        for (int cue = 1; ftell(file) < file_size; ++cue) {
            // The third field is the number of channel pairs, in hex: 480 is written as 000001e0.
            // fields() relies on it to know how many pairs follow.
            rf_printf(file, "S,%04x,\"%.15s\",%08x,%08x,\n", cue, "Front wash", 480, 0);
            for (int channel = 1; channel <= 480; ++channel)
                rf_printf(file, "%x,%06x,%s", channel, channel * 77, channel % 20 ? "" : "\n");
            rf_printf(file, "%f,%d,\"%s\",;\n\n", cue * 0.25, cue, "Fades with the \\ house lights");
        }
        fflush(file);
    }
    ~ShowFile() { fclose(file); }

    FILE *file;
};

FILE *show_file()
{
    // Written on first use and then shared, along with its read position, so each pass has to
    // rewind it.
    static ShowFile show;
    return show.file;
}

// Set by lines(), which is registered before fields(). Without it, fields() reports no ratio.
double getline_seconds;

class Clock
{
public:
    // Divides all the time since the clock was made, so it has to be asked after the loop, when
    // the iterations are complete.
    double seconds_each(const benchmark::State &state) const
    {
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        return passed.count() / double(state.iterations());
    }

private:
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

void lines(benchmark::State &state)
{
    FILE *file = show_file();
    char *line = nullptr;
    // getline() allocates the buffer, enlarges it when needed and reuses it for later lines, so it
    // is freed only once, after the loop.
    size_t room = 0;
    const Clock clock;
    for (auto _ : state) {
        rewind(file);
        while (getline(&line, &room, file) > 0)
            benchmark::DoNotOptimize(line);
    }
    getline_seconds = clock.seconds_each(state);
    free(line);
    state.SetBytesProcessed(int64_t(state.iterations()) * file_size);
}
BENCHMARK(lines)->Name("record file, getline")->Unit(benchmark::kMillisecond);

void fields(benchmark::State &state)
{
    FILE *file = show_file();
    char text[rf_field_size];
    uint32_t sum = 0;
    const Clock clock;
    for (auto _ : state) {
        rewind(file);
        // The file was written unscrambled, so it has to be read that way too.
        rf_scrambled_in = rf_bytewise = false;
        rf_begin_read(file, "show");
        // Tokens that don't begin with S are passed over. After an S, the reads must follow the
        // order in which ShowFile writes the fields.
        while (rf_read_token(file, text)) {
            if (text[0] != 'S')
                continue;
            sum += rf_read_hex16(file);
            // Names are written with at most 15 characters, which leaves one byte for the
            // terminator.
            rf_read_text(file, text, 16);
            const uint32_t channels = rf_read_hex32(file);
            sum += rf_read_hex32(file);
            // C++ doesn't fix which of the two calls runs first, but their sum is the same either
            // way.
            for (uint32_t i = 0; i < channels; ++i)
                sum += rf_read_hex32(file) + rf_read_hex32(file);
            sum += uint32_t(rf_read_float(file)) + uint32_t(rf_read_int(file));
            rf_read_text(file, text, sizeof text);
        }
    }
    benchmark::DoNotOptimize(sum);
    if (getline_seconds > 0)
        state.counters["times_getline"] = clock.seconds_each(state) / getline_seconds;
    state.SetBytesProcessed(int64_t(state.iterations()) * file_size);
}
BENCHMARK(fields)->Name("record file, fields")->Unit(benchmark::kMillisecond);

} // namespace
