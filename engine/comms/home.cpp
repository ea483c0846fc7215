#include "engine/comms/home.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/comms/comms.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"

uint32_t comms_target_ip;
uint32_t comms_home_ip;
uint32_t comms_show_ip;

namespace
{

constexpr char CHOICE_RECORD[] = "t3", HOME_RECORD[] = "t4";

EarlierShow home_show; // the show that the home had last
// The home at the time when the last show was taken. The user may have chosen another one since.
uint32_t home_before;
uint32_t met_home; // the home, once its show was taken since the start

} // namespace

uint32_t comms_home()
{
    return comms_target_ip ? comms_target_ip : comms_home_ip;
}

void comms_home_at_start()
{
    comms_note_followed(show_data_sync_ip); // older versions keep the home in show_data_sync_ip
    show_data_sync_ip = 0;
}

void comms_note_followed(uint32_t ip)
{
    if (!comms_home_ip)
        comms_home_ip = ip;
}

// ---- The show that the home had --------------------------------------------------------------------------

HeadPlaces rig_in_tables()
{
    HeadPlaces rig;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->index == record->head_start && record->personality)
            rig.insert(std::to_string(record->index) + ' ' + record->personality->file_stem);
    return rig;
}

bool is_same_rig(const HeadPlaces &a, const HeadPlaces &b)
{
    const auto common =
        std::count_if(a.begin(), a.end(), [&b](const auto &head) { return b.contains(head); });
    return size_t(common) * 2 > std::max(a.size(), b.size());
}

EarlierShow comms_leave_show_for(uint32_t console)
{
    const uint32_t owner = std::exchange(comms_show_ip, console);
    const EarlierShow shown = {rig_in_tables(), last_loaded_show, owner != console};
    if (owner == console)
        return shown;
    if (!owner || owner == home_before || owner == comms_home_ip)
        home_show = shown;
    return home_show;
}

// ---- Who becomes the home --------------------------------------------------------------------------------

// A console that stands in with the same show becomes the home, and stays it when the old home is back. A
// console on another network doesn't become the home: it may be a guest's, or the home itself by Wi-Fi while
// its cable is out. But a home that wasn't met since the start may be of another venue, and is replaced all
// the same.
bool becomes_home(const StandIn &other)
{
    return other.same_rig && !other.home_is_heard && (other.same_network || !other.home_was_met);
}

void comms_note_show_taken(uint32_t console)
{
    const uint32_t home = comms_home();
    if (console != home && becomes_home({.home_is_heard = comms_console_info(home) != nullptr,
                                         .home_was_met = met_home == home,
                                         .same_network = !((console ^ home) & net_console_mask),
                                         .same_rig = is_same_rig(home_show.rig, rig_in_tables())}))
        comms_home_ip = console;
    home_before = comms_home();
    if (console == home_before)
        met_home = console;
}

// ---- Status files ----------------------------------------------------------------------------------------

void comms_write_home(FILE *file)
{
    if (comms_target_ip)
        rf_printf(file, "%s,%08x;\n", CHOICE_RECORD, comms_target_ip);
    if (comms_home_ip)
        rf_printf(file, "%s,%08x,%08x;\n", HOME_RECORD, comms_home_ip, comms_show_ip);
}

void comms_forget_home()
{
    comms_target_ip = comms_home_ip = comms_show_ip = 0;
}

void comms_read_home(const char *kind, FILE *file)
{
    if (!strcmp(kind, CHOICE_RECORD)) {
        comms_target_ip = rf_read_hex32(file);
    } else if (!strcmp(kind, HOME_RECORD)) {
        comms_home_ip = rf_read_hex32(file);
        comms_show_ip = rf_read_hex32(file);
    }
}
