#pragma once
// The texts by which CITP says where a media server's layer listens, such as "BSRE1.31/1/101/Vendrel Layer".

#include <QByteArray>
#include <cstdint>

enum class DmxSourceMode { NONE, FULL, QUICK };

struct MsexDmxSource {
    uint32_t protocol; // the UniverseFlags bit of that protocol's output
    int universe;      // from 0
    int channel;       // from 0
};

// At most 99 characters. Empty for other protocols.
QByteArray msex_format_dmx_source(const MsexDmxSource &source, const char *personality);

// The mode comes from the name of the personality. With NONE the source isn't of use.
DmxSourceMode msex_parse_dmx_source(const char *text, MsexDmxSource *source);
