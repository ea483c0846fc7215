/*
 * Turns the levels of the input buffer into the state of the layers. build() lines the slots up as
 * links. On each onReadDmx() the engine ticks first, then decode() copies the buffer into a window
 * and hands one cursor from link to link, so their order decides which channels each one reads.
 * The slots own the personalities and controllers while the links only borrow them, so unbuild()
 * has to come before a slot changes.
 */
#include "media/src/playback/dmx/dmx_decoder.h"

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/host/logger.h"
#include "media/src/playback/dmx/dmx_raw_block.h"
#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/base/configuration.h"
#include "media/src/base/engine_setup.h"

#include <algorithm>
#include <cstring>

static bool isSlot(int index)
{
    return index >= 0 && index < DMXDecoder::SLOT_COUNT;
}

DMXDecoder::DMXDecoder(const Configuration *configuration, TimeSource *clock)
    : configuration(configuration), clock(clock)
{
    constexpr IDMXValue::channel unlikely = 0x63; // so that the first levels count as new ones
    std::fill(std::begin(dmxWindow), std::end(dmxWindow), unlikely);
}

DMXDecoder::~DMXDecoder()
{
    enabled = false;
    // The links point into the slots, so they go before what the slots own.
    unbuild();
    for (int i = SLOT_COUNT - 1; i >= 0; --i) {
        delete layerSlots[i].controller;
        delete layerSlots[i].personality;
    }
}

void DMXDecoder::setLayer(int index, LayerPersonality *personality, LayerController *controller)
{
    if (!isSlot(index))
        return;
    LayerSlot &slot = layerSlots[index];
    // The slot owns what it is given. Setting the same pointer again must not delete it, hence the
    // comparison.
    if (personality != slot.personality)
        delete std::exchange(slot.personality, personality);
    if (controller != slot.controller)
        delete std::exchange(slot.controller, controller);
}

void DMXDecoder::setControllerEnabled(int index, bool on)
{
    if (isSlot(index) && layerSlots[index].controller)
        layerSlots[index].controller->setEnabled(on);
}

LayerPersonality *DMXDecoder::personality(int index) const
{
    return isSlot(index) ? layerSlots[index].personality : nullptr;
}

void DMXDecoder::build()
{
    quickMode = configuration->hasOption(VO_QUICK_MODE);
    std::vector<int> order = {0};
    if (!quickMode)
        order = {OUTPUT_SLOT, TEXT_SLOT, 0, 1, 2, 3, 4, 5, 6, 7};
    // Each slot in this order needs a personality by now, since it is dereferenced here. A
    // controller may be null.
    for (const int index : order) {
        const LayerSlot &slot = layerSlots[index];
        links.push_back(
            {slot.personality, std::make_unique<DmxRawBlock>(slot.personality->values), slot.controller});
    }
}

void DMXDecoder::unbuild()
{
    // build() only appends, so building twice without this would give each slot two links.
    links.clear();
}

void DMXDecoder::onReadDmx()
{
    runEngineTick();
    if (enabled)
        decode();
}

void DMXDecoder::decode()
{
    const TimeSource::TimeMs now = clock->time();
    const bool received = pollReceiveMark();
    noteSilence(received, now);
    const bool differs = readWindow();

    const IDMXValue::channel *cursor = dmxWindow;
    // This runs without new levels, too, so that controllers get the current time at each tick.
    for (const Link &link : links) {
        link.levels->decode(&cursor);
        link.personality->decode(link.levels->current);
        link.personality->values.clearChanged();
        if (link.controller)
            link.controller->receiveDmx(link.levels->current, now);
    }
    // Sent after the loop, so receivers find all links decoded. Levels that were merely repeated
    // are told with false.
    if (received)
        emit gotData(differs);
}

bool DMXDecoder::readWindow()
{
    if (!dmx_input_buffer) {
        std::fill(std::begin(dmxWindow), std::end(dmxWindow), IDMXValue::channel(0));
        return false;
    }
    // The buffer holds two universes: a late start goes on in the second one.
    const uint8_t *source = dmx_input_buffer;
    // The start is held to one universe at most, so a window no longer than a universe stays
    // within the buffer.
    if (quickMode)
        source += std::min(configuration->dmxChannel(), unsigned(UNIVERSE_SLOTS));
    // Compared before the copy, which would make both equal.
    const bool differs = std::memcmp(dmxWindow, source, WINDOW_SIZE) != 0;
    std::memcpy(dmxWindow, source, WINDOW_SIZE);
    return differs;
}

// The engine counts Art-Net packets by the universe on the wire. For the others it notes when its own
// universe got levels, and the first of those is the configured one.
bool DMXDecoder::pollReceiveMark()
{
    uint32_t mark = 0;
    const unsigned protocol = configuration->dmxProtocol();
    const unsigned universe = configuration->dmxUniverse();
    if (protocol == DMX_ARTNET && universe < MAX_UNIVERSES)
        mark = artnet_universe_rx_count[universe];
    else if (protocol != DMX_ARTNET && protocol < DMX_PROTOCOL_COUNT)
        mark = uint32_t(universe_rx_tick[0]);
    // Any change counts, so a counter may wrap around. If it goes from 7 to 9 between two calls,
    // that gives true once, and the next call at 9 gives false.
    return std::exchange(lastReceiveMark, mark) != mark;
}

// Logs when levels stop and come again, which tells why a picture didn't follow its console. All consoles
// send again after a few seconds at most.
void DMXDecoder::noteSilence(bool received, TimeSource::TimeMs now)
{
    constexpr TimeSource::TimeMs longest = 10'000;
    // Taken before lastReceived moves on, since both messages need the length of the gap. With
    // levels last seen at 5000 ms, the warning comes from 15001 ms on and says 10 s. If they
    // return at 17500 ms, the message says 12 s.
    const auto seconds = (long long)(now - lastReceived) / 1000;
    if (received) {
        if (std::exchange(isSilent, false))
            log_printf(LEVEL_INFO, "Levels come again, after %lld s", seconds);
        lastReceived = now;
    } else if (lastReceived && !isSilent && now - lastReceived > longest) {
        isSilent = true;
        log_printf(LEVEL_WARNING, "No levels for %lld s", seconds);
    }
}
