// Heads that an outside visualiser describes in its own words.

#include "engine/foundation/host/host_busy.h"
#include "engine/patch/edit/external_heads.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/personality/match/visualiser_names.h"
#include "engine/show/heads/addresses.h"
#include "engine/show/programmer/command_line.h"

// Holds the name of the last type that patch_wyg_head couldn't match, cut to 159 characters; a
// later match leaves it as it is.
char last_unmatched_personality[160];

// Gives 1 as soon as a type was matched, without looking at what patch_external_head makes of it,
// and 0 for an empty name or no match.
int patch_wyg_head(int head_number, int channel, int personality_id, const char *name, int unit)
{
    if (!name || !*name)
        return 0;
    const HostBusy busy;
    char stem[HEADMAP_STEM_SIZE];
    if (headmap_match_or_generic(stem, "", name, 0)) {
        host_log_debug("Patching Wyg personality %s (%i) head no %i at chan %i-%i", name, personality_id,
                       head_number, address_universe(channel), address_channel(channel));
        patch_external_head(head_number, channel, stem, 0, name, unit, 0);
        return 1;
    }
    snprintf(last_unmatched_personality, sizeof last_unmatched_personality, "%s", name);
    host_log_debug("Can't find Wyg personality %s (%i) head no %i at chan %i-%i", name, personality_id,
                   head_number, address_universe(channel), address_channel(channel));
    cmd_messagef2(1, "Can't find Wyg personality %s (%i)", name, personality_id);
    return 0;
}

// What such a visualiser gives as a fixture's id is its number of channels.
void patch_citp_head(int head_number, int channel, int personality_id, const char *manufacturer,
                     const char *name)
{
    // Without both names there is nothing to match by, so the request is dropped without a
    // message.
    if (!manufacturer || !*manufacturer || !name || !*name)
        return;
    const HostBusy busy;
    char stem[HEADMAP_STEM_SIZE];
    // Unlike patch_wyg_head, this passes the id on to the matching, and a failed match is only
    // reported, not kept in last_unmatched_personality.
    if (headmap_match(stem, manufacturer, name, "", personality_id)) {
        patch_external_head(head_number, channel, stem, 0, name, 0, 0);
        return;
    }
    host_log_debug("Can't find CITP personality %s (%i)", name, personality_id);
    cmd_messagef2(1, "Can't find CITP personality %s (%i)", name, personality_id);
}
