// Brings up media on Vendrel's layers as a console would.
//
//   play_media 10/1                                    folder 10, file 1 on layer 1
//   play_media 10/1 10/4 "Scale X=16384" Intensity=128   and a small, half-bright one on layer 2
//   play_media "Keystone A=16384" 10/1                 what comes before the first file is the output's
//   play_media "HUD ctrl=16" 10/1 text=10/7 Direction=3   a text over it, and the status display
//   play_media --list                                  the names of all values
//
// It sends sACN universe 1 and Art-Net universe 0 to the whole network, so try it inside tools/stage.

#include <QCommandLineParser>
#include <QCoreApplication>
#include <cstdio>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"
#include "media/src/playback/dmx/dmx_decoder.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "tools/common/dmx_network.h"

namespace
{

constexpr int LAYER_WIDTH = 50;
constexpr int OUTPUT_BLOCK = 0;
constexpr int TEXT_BLOCK = 1; // the media layers follow

// The levels of one layer by the names of its values.
class LayerLevels
{
public:
    explicit LayerLevels(LayerPersonality &personality)
    {
        personality.values.collectLeaves(values);
        for (const IDMXValue *value : qAsConst(values))
            append(value->defaultText().toUInt(), value->width());
        set("Scale X", 0x8000); // its own size
        set("Scale Y", 0x8000);
    }

    bool set(const QString &name, uint32_t level)
    {
        int channel = 0;
        for (const IDMXValue *value : qAsConst(values)) {
            const int width = int(value->width());
            if (name.compare(value->name(), Qt::CaseInsensitive) == 0) {
                for (int i = 0; i < width; ++i)
                    levels[channel + i] = char(level >> 8 * (width - 1 - i));
                return true;
            }
            channel += width;
        }
        return false;
    }

    void list(const char *title) const
    {
        printf("%s\n", title);
        for (const IDMXValue *value : qAsConst(values)) {
            if (!value->isReserved())
                printf("    %-16s 0 to %u\n", value->name(), (1U << 8 * value->width()) - 1);
        }
    }

    QByteArray levels;

private:
    void append(uint32_t level, unsigned width)
    {
        for (int byte = int(width) - 1; byte >= 0; --byte)
            levels += char(byte < 4 ? level >> 8 * byte : 0);
    }

    QList<IDMXValue *> values;
};

bool set_file(LayerLevels &layer, const QString &number, const char *folder, const char *file)
{
    const QStringList numbers = number.split('/');
    return numbers.size() == 2 && layer.set(folder, numbers[0].toUInt()) &&
           layer.set(file, numbers[1].toUInt());
}

bool set_clip(LayerLevels &layer, const QString &number)
{
    return set_file(layer, number, "Folder", "File") && layer.set("End frame", 0xFFFFFF) &&
           layer.set("Play mode", uint32_t(PlayMode::LOOP));
}

bool set_text(LayerLevels &layer, const QString &number)
{
    return set_file(layer, number, "Text foldr", "Text file") && layer.set("Bg red", 0) &&
           layer.set("Bg green", 0) && layer.set("Bg blue", 0);
}

void send(const QByteArray &levels)
{
    engine_set_universes(1);
    prog_memory_init();
    universe_flags[0] = UF_ENABLED | UF_SACN_OUT | UF_ARTNET_OUT;
    option_sacn_priority = SACN_DEFAULT_PRIORITY - 1; // a look of the demo uses this universe too, and wins
    std::vector<uint8_t> buffer(size_t(channel_count), 0);
    std::copy(levels.begin(), levels.end(), buffer.begin());
    send_levels(buffer, 0);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addOption({"list", "List the values of the layers"});
    options.addPositionalArgument(
        "what", "FOLDER/FILE for the next layer, text=FOLDER/FILE, or NAME=LEVEL for this one", "WHAT...");
    options.process(application);

    OutputLayerPersonality output;
    TextLayerPersonality text;
    MediaLayerPersonality media(LayerContext(0, ""));
    if (options.isSet("list")) {
        LayerLevels(output).list("Output");
        LayerLevels(text).list("Text");
        LayerLevels(media).list("Media layers");
        return 0;
    }
    std::vector<LayerLevels> layers{LayerLevels(output), LayerLevels(text)};
    size_t current = OUTPUT_BLOCK;
    for (const QString &what : options.positionalArguments()) {
        const QString name = what.section('=', 0, 0), value = what.section('=', 1);
        bool done;
        if (name == "text") {
            current = TEXT_BLOCK;
            done = set_text(layers[current], value);
        } else if (value.isEmpty()) {
            current = layers.size();
            done = current <= TEXT_BLOCK + MEDIA_LAYER_COUNT && set_clip(layers.emplace_back(media), name);
        } else {
            done = layers[current].set(name, value.toUInt());
        }
        if (!done) {
            fprintf(stderr, "%s: not on this layer\n", qPrintable(what));
            return 1;
        }
    }
    QByteArray levels;
    for (const LayerLevels &layer : layers)
        levels += layer.levels.leftJustified(LAYER_WIDTH, 0, true);
    printf("Sending until Ctrl+C\n");
    fflush(stdout);
    send(levels);
}
