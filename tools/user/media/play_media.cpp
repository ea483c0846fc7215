// Brings up media on Vendrel's layers as a console would.
//
//   play_media 10/1                                    folder 10, file 1 on layer 1
//   play_media 10/1 10/4 "Scale X=16384" Intensity=128   and a small, half-bright one on layer 2
//   play_media "Keystone A=16384" 10/1                 what comes before the first file is the output's
//   play_media --list                                  the names of all values
//
// It sends sACN universe 1 and Art-Net universe 0 to the whole network, so try it inside tools/stage.

#include <QCommandLineParser>
#include <QCoreApplication>
#include <cstdio>

#include "engine/foundation/tables/engine_size.h"
#include "engine/patch/heads.h"
#include "media/src/playback/dmx/dmx_decoder.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "tools/common/dmx_network.h"

namespace
{

constexpr int LAYER_WIDTH = 50;
constexpr int FIRST_MEDIA_LAYER = 2; // behind the output and the text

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

bool set_file(LayerLevels &layer, const QString &number)
{
    const QStringList numbers = number.split('/');
    return numbers.size() == 2 && layer.set("Folder", numbers[0].toUInt()) &&
           layer.set("File", numbers[1].toUInt()) && layer.set("End frame", 0xFFFFFF) &&
           layer.set("Play mode", uint32_t(PlayMode::LOOP));
}

void send(const QByteArray &levels)
{
    engine_set_universes(1);
    prog_memory_init();
    universe_flags[0] = UF_ENABLED | UF_SACN_OUT | UF_ARTNET_OUT;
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
    options.addPositionalArgument("what", "FOLDER/FILE for the next layer, or NAME=LEVEL for this one",
                                  "WHAT...");
    options.process(application);

    OutputLayerPersonality output;
    MediaLayerPersonality media(LayerContext(0, ""));
    if (options.isSet("list")) {
        LayerLevels(output).list("Output");
        LayerLevels(media).list("Media layers");
        return 0;
    }
    std::vector<LayerLevels> layers{LayerLevels(output)};
    for (const QString &what : options.positionalArguments()) {
        const int equals = what.indexOf('=');
        if (equals < 0)
            layers.emplace_back(media);
        if (layers.size() > MEDIA_LAYER_COUNT + 1 ||
            !(equals < 0 ? set_file(layers.back(), what)
                         : layers.back().set(what.left(equals), what.mid(equals + 1).toUInt()))) {
            fprintf(stderr, "%s: not on this layer\n", qPrintable(what));
            return 1;
        }
    }
    QByteArray levels(10 * LAYER_WIDTH, 0);
    for (size_t i = 0; i < layers.size(); ++i) {
        const int layer = i ? FIRST_MEDIA_LAYER + int(i) - 1 : 0;
        levels.replace(layer * LAYER_WIDTH, LAYER_WIDTH, layers[i].levels);
    }
    send(levels);
}
