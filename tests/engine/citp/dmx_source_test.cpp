/*
 * Checks the text that names a layer's DMX source, both written from a protocol, universe and
 * channel and read back into them. The text's last part, the personality, decides which mode the
 * parser reports, and whatever it doesn't know gives none.
 */
#include "engine/citp/dmx_source.h"

#include <gtest/gtest.h>

#include "engine/show/settings/universes.h"

TEST(DmxSource, IsWrittenAndReadBack)
{
    // Channels count from 0 in the record and from 1 in the text, so 100 is written as 101.
    // Art-Net splits the universe by 256: 274 becomes 1/18. For sACN universe 0 is written as 1,
    // while Pathport keeps its 7. The last form has no universe, which must read back as 0.
    const struct {
        MsexDmxSource source;
        const char *text;
    } cases[] = {
        {{UF_ARTNET_OUT, 3, 100}, "ArtNet/0/3/101/Vendrel Layer"},
        {{UF_ARTNET_OUT, 255, 0}, "ArtNet/0/255/1/Vendrel Layer"},
        {{UF_ARTNET_OUT, 256 + 18, 0}, "ArtNet/1/18/1/Vendrel Layer"},
        {{UF_SACN_OUT, 0, 0}, "BSRE1.31/1/1/Vendrel Layer"},
        {{UF_PATHPORT_OUT, 7, 511}, "PathPort/7/512/Vendrel Layer"},
        {{UF_RKUSB_OUT, 0, 50}, "Dravik/51/Vendrel Layer"},
    };
    for (const auto &test : cases) {
        EXPECT_EQ(msex_format_dmx_source(test.source, "Vendrel Layer"), test.text);
        MsexDmxSource read;
        EXPECT_EQ(msex_parse_dmx_source(test.text, &read), DmxSourceMode::FULL) << test.text;
        EXPECT_EQ(read.protocol, test.source.protocol);
        EXPECT_EQ(read.universe, test.source.universe) << test.text;
        EXPECT_EQ(read.channel, test.source.channel) << test.text;
    }
    // A name that is too long is cut, so that the whole text has 99 characters.
    EXPECT_EQ(msex_format_dmx_source(cases[0].source, QByteArray(300, 'x')).size(), 99);
}

TEST(DmxSource, TellsTheModeByItsPersonality)
{
    // Capitals don't matter, neither in the protocol nor in the personality. A missing or foreign
    // personality, an unknown protocol and a text that ends early all give NONE.
    const struct {
        const char *text;
        DmxSourceMode mode;
    } cases[] = {
        {"artnet/1/18/1/VENDREL QUICK", DmxSourceMode::QUICK},
        {"ArtNet/0/3/101", DmxSourceMode::NONE},
        {"ArtNet/0/3/101/Dimmer", DmxSourceMode::NONE},
        {"KiNet/1/1/Vendrel", DmxSourceMode::NONE},
        {"ArtNet/0", DmxSourceMode::NONE},
        {"ArtNet", DmxSourceMode::NONE},
        {"", DmxSourceMode::NONE},
    };
    MsexDmxSource source;
    for (const auto &test : cases)
        EXPECT_EQ(msex_parse_dmx_source(test.text, &source), test.mode) << test.text;
}
