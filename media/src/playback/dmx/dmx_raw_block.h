// The raw levels of another value, for code that decodes them itself.
#pragma once

#include "media/src/playback/dmx/dmx_value.h"

#include <QByteArray>

class DmxRawBlock : public IDMXValue
{
public:
    explicit DmxRawBlock(const IDMXValue &source);

    void decode(const channel **cursor) override;
    bool isChanged() const override { return true; }
    uint32_t ticksSinceChange() const override { return 0; }
    const char *name() const override { return sourceName; }
    const char *shortName() const override { return sourceName; }
    unsigned width() const override { return unsigned(current.size()); }

    QByteArray current; // a copy of it stays as it is
    QByteArray previous;

private:
    const char *sourceName;
};
