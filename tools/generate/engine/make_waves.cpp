// Writes the FX waves that come with the programs.
//
//   build/release/bin/make_waves .
//
// The files go to data/user/show/fx.

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/cues/fx.h"
#include "engine/showfile/records/fx_record.h"

#include <QCoreApplication>
#include <QDir>
#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>

namespace
{

constexpr double turn = 2 * 3.14159265358979323846;
constexpr int steps = 32;
constexpr uint16_t quarter_size = 64, full_size = 256;

// From -1 to 1 round the level that the head has without the wave, at a moment from 0 to 1.
using Shape = std::function<double(double)>;

struct Channel {
    uint32_t attribute;
    Shape shape;
};

struct NewWave {
    const char *name;
    std::vector<Channel> channels;
    int seconds;
    uint16_t size;
    uint16_t spread; // cycles over all heads
    uint32_t icon;
    uint16_t flags = 0;
};

Shape cosine(double phase)
{
    return [=](double time) { return std::cos(turn * (time - phase)); };
}

// One after the other, each fading out while the next one comes.
double pulse(double time)
{
    return 1 - 2 * std::min(1.0, 4 * std::min(time, 1 - time));
}

// Filters take away what lamps add, so their wave is half a turn apart.
std::vector<NewWave> waves()
{
    const auto colours = [](double start) {
        return std::vector<Channel>{{ATTRIB_CYAN, cosine(start)},
                                    {ATTRIB_MAGENTA, cosine(start + 1 / 3.0)},
                                    {ATTRIB_YELLOW, cosine(start + 2 / 3.0)}};
    };
    return {
        {"circle", {{ATTRIB_PAN, cosine(0.25)}, {ATTRIB_TILT, cosine(0)}}, 4, quarter_size, 0, 0x03000007},
        {"rgb", colours(0), 6, full_size, 1, 0x03000009},
        {"cmy", colours(0.5), 6, full_size, 1, 0x0300000A},
        {"ramp",
         {{ATTRIB_INTENSITY, [](double time) { return 2 * time * steps / (steps - 1) - 1; }}},
         2,
         full_size,
         0,
         0x03000004,
         WAVE_ANY_ATTRIBUTE},
        {"dim chase", {{ATTRIB_INTENSITY, pulse}}, 2, full_size, 1, 0x03000006},
    };
}

bool write_wave(const NewWave &from, int id)
{
    const auto channels = uint32_t(from.channels.size());
    Wave *wave = alloc_wave(id, 1, channels, steps);
    snprintf(wave->name, sizeof wave->name, "%s", from.name);
    wave->flags = uint16_t(from.flags | WAVE_SPREAD | WAVE_BUILTIN_NAME);
    wave->period = uint16_t(std::lround(from.seconds * 1000 / 30.0));
    wave->size = from.size;
    wave->spread = from.spread;
    wave->icon = from.icon;
    for (uint32_t i = 0; i < channels; ++i) {
        wave->attributes[i] = from.channels[i].attribute;
        for (int step = 0; step < steps; ++step) {
            const double value = from.channels[i].shape(double(step) / steps);
            wave->cells[i * steps + uint32_t(step)] = uint16_t(std::lround(127.5 + 127.5 * value));
        }
    }
    const bool written = show_write_wave_file(QByteArray("show/fx/") + from.name + ".wve", wave);
    free_wave(wave);
    return written;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    setlocale(LC_ALL, "C"); // record files hold numbers with a point
    if (argc != 2 || !QDir::setCurrent(QString(argv[1]) + "/data/user") || !QDir().mkpath("show/fx")) {
        fprintf(stderr, "make_waves SOURCE_FOLDER\n");
        return 2;
    }
    int id = 1;
    for (const NewWave &wave : waves())
        if (!write_wave(wave, id++)) {
            fprintf(stderr, "%s can't be written\n", wave.name);
            return 1;
        }
    return 0;
}
