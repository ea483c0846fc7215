// Channels that mean nothing yet.
#pragma once

#include "media/src/playback/dmx/dmx_value.h"

// Steps over its channels without reading them, so that the values behind them in a group find
// their own levels. It reports the longest time without a change, so it never lowers the minimum
// that its group takes. It still lists itself among the leaves, where isReserved tells it apart.
class DmxReserved : public IDMXValue
{
public:
    explicit DmxReserved(unsigned channels) : channels(channels) {}

    void decode(const channel **cursor) override { *cursor += channels; }
    bool isChanged() const override { return false; }
    uint32_t ticksSinceChange() const override { return MAX_TICKS; }
    void collectLeaves(QList<IDMXValue *> &list) override { list.append(this); }
    const char *name() const override { return "(reserved)"; }
    const char *shortName() const override { return ""; }
    unsigned width() const override { return channels; }
    bool isReserved() const override { return true; }

private:
    unsigned channels;
};
