// A console shows the names of its first channels above the faders. Sceniva has none.
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/programmer.h"

void head_names_refresh()
{
    constexpr int faders = 48;
    for (int channel = 1; channel <= faders && chan_valid(channel); ++channel)
        host_name_changed(channel, head_table[channel].name);
}
