// Shows what the media server makes of the DMX that it gets: each value of a layer as it changes.
//
//   dmx_values                      all layers, from sACN universe 1
//   dmx_values o 1                  the output and media layer 1 ("t" is the text layer)
//   dmx_values -p Art-Net -u 3 -q 20    the quick mode, from channel 20 on
//
// It listens on the network, so start it inside tools/stage.

#include "engine/showfile/data_dir.h"
#include "media/src/playback/dmx/dmx_decoder.h"
#include "media/src/playback/dmx/dmx_protocols.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/dmx/quick_mode_layer_personality.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/playback/clock/timing_engine.h"
#include "media/src/base/worker_object.h"
#include "media/src/base/configuration.h"
#include "media/src/base/engine_setup.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QTimer>
#include <cstdio>

namespace
{

// The decoder is given a controller beside each personality. This one ignores the levels, as the
// probe reads the values from the personality itself.
struct NoLayer : LayerController {
    void dmxChanged(const QByteArray &) override {}
};

// The layer is kept for its mutex and name, and raw is the text last printed, which printChange()
// compares with. The pointers lead into the personality, so it has to live as long as the timer
// runs.
struct ShownValue {
    LayerPersonality *layer;
    const IDMXValue *value;
    QString raw;
};

// Text and output are tested first, so quick changes just the remaining layers. The caller gets a
// new object and hands it to the decoder.
LayerPersonality *makePersonality(int slot, bool quick)
{
    if (slot == DMXDecoder::TEXT_SLOT)
        return new TextLayerPersonality;
    if (slot == DMXDecoder::OUTPUT_SLOT)
        return new OutputLayerPersonality;
    const LayerContext context(slot, "layer");
    if (quick)
        return new QuickModeLayerPersonality(context);
    return new MediaLayerPersonality(context);
}

// Makes a flat list of a layer's values, without the reserved ones. Since raw starts at 0, values
// at zero stay silent until they move.
std::vector<ShownValue> valuesOf(LayerPersonality *layer)
{
    QList<IDMXValue *> leaves;
    layer->values.collectLeaves(leaves);
    std::vector<ShownValue> shown;
    for (const IDMXValue *leaf : qAsConst(leaves))
        if (!leaf->isReserved())
            shown.push_back({layer, leaf, "0"}); // as long as no DMX comes
    return shown;
}

void printChange(ShownValue &shown)
{
    // The decoder works in another thread. The lock is held until after printing, so the raw
    // level, its meaning and the range check belong to the same moment.
    const QMutexLocker lock(&shown.layer->mutex);
    const QString raw = shown.value->rawText();
    if (raw == shown.raw)
        return;
    shown.raw = raw;
    printf("%-18s  %-15s  %8s  %s%s\n", shown.layer->values.name(), shown.value->name(), qPrintable(raw),
           shown.value->valueText().toUtf8().constData(), shown.value->isValid() ? "" : "  (out of range)");
}

// The name may be in upper or lower case. The universe is checked as the user counts it and stored
// less the protocol's base: with a universeBase of 1, universe 1 becomes 0. False means an unknown
// name or a universe out of range, and the configuration is then untouched.
bool setProtocol(Configuration &configuration, const QString &name, int universe)
{
    for (unsigned i = 0; i < dmxProtocolCount(); ++i) {
        const DmxProtocolInfo *protocol = dmxProtocolName(i);
        if (name.compare(protocol->name, Qt::CaseInsensitive) != 0)
            continue;
        if (universe < protocol->firstUniverse || universe > protocol->lastUniverse)
            return false;
        configuration.setDmxProtocol(i);
        configuration.setDmxUniverse(unsigned(universe - protocol->universeBase));
        return true;
    }
    return false;
}

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    const QCommandLineOption protocol("p", "Art-Net, sACN or Pathport.", "protocol", "sACN");
    const QCommandLineOption universe("u", "As the protocol counts it.", "universe", "1");
    const QCommandLineOption quick("q", "The quick mode, from this channel on.", "channel");
    const QCommandLineOption seconds("seconds", "Stop after so long.", "count");
    parser.addOptions({protocol, universe, quick, seconds});
    parser.addPositionalArgument("layer", "1 to 8, t or o; all without one.", "[layer...]");
    parser.addHelpOption();
    parser.process(app);

    QTemporaryDir settings; // those of the media server stay as they are
    // Relative paths from here on lead into the temporary folder, so this comes before the engine
    // starts and the configuration is made.
    QDir::setCurrent(settings.path());
    for (const char *folder : {"user/firmware", "show/heads", "log"})
        QDir().mkpath(folder);
    datadir_use(settings.path());
    if (!initPlayerEngine())
        return 1;
    Configuration configuration;
    if (!setProtocol(configuration, parser.value(protocol), parser.value(universe).toInt()))
        parser.showHelp(1);
    configuration.setOption(VO_QUICK_MODE, parser.isSet(quick));
    // Users count channels from 1, the offset counts from 0: -q 20 gives 19.
    if (parser.isSet(quick))
        configuration.setDmxChannelOffset(parser.value(quick).toUInt() - 1);
    settings.remove(); // nothing is kept from here on

    // Declared before the decoder, which is given its address, so it is destroyed after it.
    ElapsedTimeSource clock;
    DMXDecoder decoder(&configuration, &clock);
    std::vector<ShownValue> shown;
    const int shown_layers = parser.isSet(quick) ? 1 : DMXDecoder::SLOT_COUNT;
    for (int slot = 0; slot < shown_layers; ++slot) {
        // The slots get a personality even if they were not asked for; the arguments just choose
        // what is shown.
        decoder.setLayer(slot, makePersonality(slot, parser.isSet(quick)), new NoLayer);
        const QString id(LayerContext(slot, "").id);
        if (parser.positionalArguments().isEmpty() || parser.positionalArguments().contains(id))
            for (const ShownValue &value : valuesOf(decoder.personality(slot)))
                shown.push_back(value);
    }
    decoder.build();
    decoder.enabled = true;

    // The road that the levels take in the media server, with its threads.
    WorkerObject worker(&decoder, "dmx");
    TimingEngine timing;
    // Connected before the worker and the timing start, so that the first signal is not missed.
    QObject::connect(timing.engine(), &Engine::readDmx, &decoder, &DMXDecoder::onReadDmx);
    worker.start(QThread::HighestPriority);
    timing.start();

    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        for (ShownValue &value : shown)
            printChange(value);
        // Into a pipe or a file, stdout would otherwise hold the lines back until its buffer is
        // full.
        fflush(stdout);
    });
    // Changes are looked for ten times a second. A level that goes and comes back in between is
    // not seen.
    timer.start(100);
    if (parser.isSet(seconds))
        QTimer::singleShot(parser.value(seconds).toInt() * 1000, &app, &QCoreApplication::quit);
    return QCoreApplication::exec();
}
