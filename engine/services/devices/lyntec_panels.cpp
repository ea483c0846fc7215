/*
 * Turns the text of three panel pages into the state words and names in lyntec_panels. Each parser
 * walks its page with a PanelPage, tries the keys it knows at the present place and otherwise
 * moves on by a character. The configuration enables zones and gives relays their zone; the status
 * compares its digits with the stored ones, for a zone only once it is enabled. Panel indexes
 * aren't checked, so callers must keep them below LYNTEC_PANELS.
 */
#include "engine/services/devices/lyntec_panels.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "engine/foundation/host/host.h"

LyntecPanel lyntec_panels[LYNTEC_PANELS];

namespace
{

// Both flags are or-ed over pages and panels, so a later page without changes doesn't wipe out an
// earlier change.
bool any_state_changed;
bool relay_went_to_2_or_3;

// Reads a page from its front. A function that finds nothing moves nothing.
struct PanelPage {
    std::string_view rest;

    // Clamped, because remove_prefix past the end is undefined. take relies on it: a search that
    // finds nothing gives npos, which takes the whole rest.
    void skip(size_t count) { rest.remove_prefix(std::min(count, rest.size())); }

    // Reads the prefix, one of the first `count` identifiers and "=". Gives the identifier's index or -1.
    int key(std::string_view prefix, size_t count)
    {
        const size_t at = prefix.size();
        // The length test guards the reads behind it. With the prefix "P2" and 10 identifiers
        // "P2A=" gives 9, but "P2B=" gives -1 and stays unread.
        if (rest.size() < at + 2 || !rest.starts_with(prefix) || rest[at + 1] != '=')
            return -1;
        const size_t index = std::string_view(LYNTEC_ZONE_IDS, count).find(rest[at]);
        if (index == rest.npos)
            return -1;
        skip(at + 2);
        return int(index);
    }

    // The characters up to the first that isn't one of these.
    std::string_view run_of(const char *characters) { return take(rest.find_first_not_of(characters)); }
    std::string_view digits() { return run_of("0123456789"); }
    std::string_view hex_digits() { return run_of("0123456789ABCDEFabcdef"); }
    std::string_view line() { return take(rest.find_first_of("\r\n")); }

    std::string_view take(size_t count)
    {
        const std::string_view taken = rest.substr(0, count);
        skip(count);
        return taken;
    }
};

// The two hexadecimal digits at this place, or -1.
int hex_pair(std::string_view text, size_t at)
{
    if (at + 2 > text.size())
        return -1;
    unsigned value = 0;
    const char *end = text.data() + at + 2;
    return std::from_chars(end - 2, end, value, 16).ptr == end ? int(value) : -1;
}

LyntecSwitch *relay_numbered(LyntecPanel &panel, int number)
{
    // Numbers count from 1, so 0 and the -1 of a failed hex_pair give null.
    return number >= 1 && number <= LYNTEC_RELAYS ? &panel.relays[number - 1] : nullptr;
}

void set_state_byte(uint32_t &state, int shift, uint8_t value)
{
    state = (state & ~(uint32_t(UINT8_MAX) << shift)) | uint32_t(value) << shift;
}

// True for a change that somebody watches: of a state with the bit `watched`.
bool store_state_digit(uint32_t &state, uint32_t watched, int digit)
{
    const bool changed = (state & watched) && int(state & LYNTEC_DIGIT) != digit;
    state = (state & ~LYNTEC_DIGIT) | uint32_t(digit) | (changed ? LYNTEC_CHANGED : 0);
    any_state_changed |= changed;
    return changed;
}

void store_relay_states(int panel, int group, std::string_view digits)
{
    // Group 1 starts at relay 21. The cut to 21 digits keeps a longer run out of the next group
    // and, for the last group, inside the array.
    int relay = group * LYNTEC_GROUP_RELAYS;
    for (const char character : digits.substr(0, LYNTEC_GROUP_RELAYS)) {
        const int digit = character - '0';
        uint32_t &state = lyntec_panels[panel].relays[relay].state;
        // A relay's first digit is stored without a report, since LYNTEC_KNOWN is set only behind
        // this test.
        if (store_state_digit(state, LYNTEC_KNOWN, digit)) {
            relay_went_to_2_or_3 |= digit == 2 || digit == 3;
            host_power_relay_state(panel, relay + 1, digit);
        }
        state |= LYNTEC_KNOWN;
        ++relay;
    }
}

void store_switch_name(LyntecSwitch &target, std::string_view name)
{
    // At most 15 characters are kept, so the name always ends in a 0.
    memset(target.name, 0, sizeof target.name);
    name.copy(target.name, sizeof target.name - 1);
}

// The list holds relay numbers. The range tells the zone's first place in it, from 1, and the one behind its
// last.
void assign_zone(LyntecPanel &panel, int zone, std::string_view list, std::string_view range)
{
    // The range "0104" covers places 1, 2 and 3; with the list "05060A" these are relays 5, 6 and
    // 10. A range shorter than four digits makes the end -1 and assigns nothing.
    const int end = hex_pair(range, 2);
    for (int place = std::max(hex_pair(range, 0), 1); place < end; ++place)
        if (LyntecSwitch *relay = relay_numbered(panel, hex_pair(list, size_t(place - 1) * 2)))
            relay->state |= uint32_t(zone + 1) << LYNTEC_RELAY_ZONE_SHIFT;
}

void configure_zone(LyntecSwitch &zone, std::string_view digits)
{
    if (digits.empty())
        return;
    const auto digit = uint8_t(digits[0] - '0');
    zone.state = digit ? zone.state | LYNTEC_ENABLED : zone.state & ~LYNTEC_ENABLED;
    set_state_byte(zone.state, LYNTEC_ZONE_CONFIG_SHIFT, digit);
}

} // namespace

void lyntec_parse_status(int index, std::string_view text)
{
    LyntecPanel &panel = lyntec_panels[index];
    // Cleared before reading, so that the marks speak of this page alone, also for switches it
    // doesn't mention.
    for (LyntecSwitch &relay : panel.relays)
        relay.state &= ~LYNTEC_CHANGED;
    for (LyntecSwitch &zone : panel.zones)
        zone.state &= ~LYNTEC_CHANGED;
    // The step also passes over the separator behind an entry.
    for (PanelPage page = {text}; !page.rest.empty(); page.skip(1)) {
        if (const int group = page.key("P2", LYNTEC_GROUPS); group >= 0) {
            store_relay_states(index, group, page.digits());
        } else if (const int zone = page.key("Z3", LYNTEC_ZONES); zone >= 0) {
            if (const std::string_view digits = page.digits(); !digits.empty())
                store_state_digit(panel.zones[zone].state, LYNTEC_ENABLED, digits[0] - '0');
        }
    }
    panel.flags |= LYNTEC_STATUS_READ;
}

void lyntec_parse_names(int index, std::string_view text)
{
    LyntecPanel &panel = lyntec_panels[index];
    constexpr size_t KEY_LENGTH = 4; // "T0A="
    for (PanelPage page = {text}; page.rest.size() >= KEY_LENGTH; page.skip(1)) {
        if (const int zone = page.key("Z0", LYNTEC_ZONES); zone >= 0) {
            store_switch_name(panel.zones[zone], page.line());
        } else if (page.rest[0] == 'T' && page.rest[KEY_LENGTH - 1] == '=') {
            // Nothing has moved yet, so the line still starts with its key, which substr cuts off.
            // "T0A=" names relay 10, at index 9.
            if (LyntecSwitch *relay = relay_numbered(panel, hex_pair(page.rest, 1)))
                store_switch_name(*relay, page.line().substr(KEY_LENGTH));
        }
    }
}

void lyntec_parse_config(int index, std::string_view text)
{
    LyntecPanel &panel = lyntec_panels[index];
    // assign_zone only adds bits, so the old zones must go first. A relay that is no longer listed
    // ends with none.
    for (LyntecSwitch &relay : panel.relays)
        set_state_byte(relay.state, LYNTEC_RELAY_ZONE_SHIFT, 0);
    constexpr std::string_view LIST_KEY = "Z10=";
    // The list has to precede the ranges on the page: while it is empty, they assign nothing.
    std::string_view list;
    // The header has no step, so each branch must move ahead itself or the loop would not end.
    for (PanelPage page = {text}; !page.rest.empty();) {
        if (page.rest.starts_with(LIST_KEY)) {
            page.skip(LIST_KEY.size());
            list = page.hex_digits();
        } else if (const int zone = page.key("Z1", LYNTEC_ZONES); zone >= 0) {
            assign_zone(panel, zone, list, page.hex_digits());
        } else if (const int configured = page.key("Z4", LYNTEC_ZONES); configured >= 0) {
            configure_zone(panel.zones[configured], page.digits());
        } else {
            page.skip(1);
        }
    }
}

int lyntec_changed()
{
    return any_state_changed;
}

void lyntec_changed_clear()
{
    any_state_changed = false;
}

int lyntec_relay_state23()
{
    return relay_went_to_2_or_3;
}

void lyntec_relay_state23_clear()
{
    relay_went_to_2_or_3 = false;
}

int lyntec_button_index(int relay, bool second_row)
{
    // Relay 25 is the fifth of group 1: its buttons are 2 * 21 + 4 = 46 in the first row and 3 *
    // 21 + 4 = 67 in the second.
    const int row = relay / LYNTEC_GROUP_RELAYS * 2 + second_row;
    return row * LYNTEC_GROUP_RELAYS + relay % LYNTEC_GROUP_RELAYS;
}
