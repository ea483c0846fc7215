/*
 * Turns a DMX source into slash-separated text and back. Formatting picks a layout by protocol and
 * writes universe and channel as people count them. Parsing lowers the case, finds the protocol by
 * its prefix and then cuts fields off the front, so they must be taken in the order in which they
 * stand. What is left at the end is the personality, which decides the mode.
 */
#include "engine/citp/dmx_source.h"

#include <cstdio>

#include "engine/show/settings/universes.h"

namespace
{
struct Protocol {
    const char *start;
    uint32_t flag;
};
// In lower case, because the parser lowers the whole text before it compares.
constexpr Protocol PROTOCOLS[] = {
    {"artnet", UF_ARTNET_OUT},
    {"bsre1.31", UF_SACN_OUT},
    {"pathport", UF_PATHPORT_OUT},
    {"dravik", UF_RKUSB_OUT},
};

const Protocol *find_protocol(const QByteArray &text)
{
    for (const Protocol &protocol : PROTOCOLS) {
        if (text.startsWith(protocol.start))
            return &protocol;
    }
    return nullptr;
}

// Cuts off what stands before the next slash. Without one that is all.
QByteArray take_field(QByteArray *text)
{
    const int slash = text->indexOf('/');
    const QByteArray field = slash < 0 ? *text : text->left(slash);
    *text = slash < 0 ? QByteArray() : text->mid(slash + 1);
    return field;
}

bool take_universe(QByteArray *rest, uint32_t protocol, int *universe)
{
    *universe = 0;
    // This protocol's text has no universe, so the next field is already the channel and must stay
    // in `rest`.
    if (protocol == UF_RKUSB_OUT)
        return true;
    *universe = take_field(rest).toUShort();
    if (protocol == UF_SACN_OUT) {
        --*universe;
    } else if (protocol == UF_ARTNET_OUT) {
        // Art-Net splits the universe into two fields: "1/2" gives 1 * 256 + 2 = 258, which the
        // formatter splits again into 258 / 256 = 1 and 258 & 255 = 2.
        if (rest->isEmpty())
            return false;
        *universe = *universe * 256 + (take_field(rest).toUShort() & 255);
    }
    // A text that ends with its universe has no channel and is refused.
    return !rest->isEmpty();
}
} // namespace

QByteArray msex_format_dmx_source(const MsexDmxSource &source, const char *personality)
{
    const int channel = source.channel + 1;
    char text[100] = "";
    switch (source.protocol) {
    case UF_ARTNET_OUT:
        snprintf(text, sizeof text, "ArtNet/%i/%i/%i/%s", source.universe / 256, source.universe & 255,
                 channel, personality);
        break;
    case UF_SACN_OUT:
        snprintf(text, sizeof text, "BSRE1.31/%i/%i/%s", source.universe + 1, channel, personality);
        break;
    case UF_PATHPORT_OUT:
        snprintf(text, sizeof text, "PathPort/%i/%i/%s", source.universe, channel, personality);
        break;
    case UF_RKUSB_OUT:
        snprintf(text, sizeof text, "Dravik/%i/%s", channel, personality);
        break;
    default:
        break;
    }
    return text;
}

DmxSourceMode msex_parse_dmx_source(const char *text, MsexDmxSource *source)
{
    *source = {};
    QByteArray rest = QByteArray(text).toLower();
    const Protocol *protocol = find_protocol(rest);
    if (!protocol)
        return DmxSourceMode::NONE;
    source->protocol = protocol->flag;
    take_field(&rest);
    if (!take_universe(&rest, protocol->flag, &source->universe))
        return DmxSourceMode::NONE;
    source->channel = take_field(&rest).toUShort() - 1;
    // Must come before the test for "vendrel" alone, which is true for this name as well.
    if (rest.contains("vendrel quick"))
        return DmxSourceMode::QUICK;
    return rest.contains("vendrel") ? DmxSourceMode::FULL : DmxSourceMode::NONE;
}
