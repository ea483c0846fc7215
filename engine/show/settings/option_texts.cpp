// Options as the console's set-up window shows them.

#include <cstdio>
#include <cstring>

#include "engine/foundation/time/time_units.h"
#include "engine/foundation/time/timecode.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"

// Only the first options_list_count entries are filled, and the labels in them are pointers into
// the constant table.
OptionListEntry options_list[OPTION_SLOTS];
int options_list_count;
// Indexed by option id, so slot 0 stays unused.
uint32_t option_flags[OPTION_SLOTS];

// Clears all three outputs before the lookup, so an unknown id leaves an empty text and no names.
// The names handed out belong to the constant table and must not be freed.
int option_set_text(int id, char *text, const OptionValueName **names, int *count)
{
    text[0] = 0;
    *names = nullptr;
    *count = 0;
    const OptionEntry *entry = option_entry(id);
    if (!entry)
        return 0;
    snprintf(text, OPTION_TEXT_SIZE, "Set option %s", entry->label);
    // An option without names can still point at an array that holds just the unused end entry.
    // The count therefore decides, and the caller gets null.
    if (entry->name_count) {
        *names = entry->names;
        *count = entry->name_count;
    }
    return 1;
}

static void address_text(uint32_t address, char *text)
{
    snprintf(text, OPTION_TEXT_SIZE, "%i.%i.%i.%i", address & 255, address >> 8 & 255, address >> 16 & 255,
             address >> 24);
}

static int format_bits(const OptionEntry &entry, uint32_t value, char *text)
{
    if (!entry.name_count) {
        snprintf(text, OPTION_TEXT_SIZE, "%03d", *static_cast<uint16_t *>(entry.value));
        return 0;
    }
    // The list of names is cut off after 39 characters. snprintf returns the length that it would
    // have needed, so `length` can pass this limit; the loop condition then ends the loop before
    // `longest + 1 - length` can wrap round to a huge size.
    constexpr size_t longest = 39;
    size_t length = 0;
    // Each name's value is a bit number: with names for bits 0 and 2, the value 5 lists both, each
    // after a space. The mask with 31 keeps the shift within the 32 bits of the word.
    for (int i = 0; i < entry.name_count && length < longest; ++i)
        if (value >> (entry.names[i].value & 31) & 1)
            length += size_t(snprintf(text + length, longest + 1 - length, " %s", entry.names[i].name));
    // Bits that have no name don't show, so a value with only such bits set also reads "None".
    if (!length)
        snprintf(text, OPTION_TEXT_SIZE, "None");
    return 1;
}

// The first name with exactly this value wins. Null tells the caller to show the number instead.
static const char *value_name(const OptionEntry &entry, uint32_t value)
{
    for (int i = 0; i < entry.name_count; ++i)
        if (entry.names[i].value == value)
            return entry.names[i].name;
    return nullptr;
}

// Formats the value that is passed in, not the one that the option holds, so a caller can show a
// choice before it is made. Text options have no case below and give 0 with an empty text.
int option_format_value(int id, int value, char *text)
{
    text[0] = 0;
    const OptionEntry *entry = option_entry(id);
    if (!entry)
        return 0;
    // The float flag lies outside OPTION_KIND, so the switch would not see it and it has to be
    // tested first.
    if (entry->flags & OPTION_FLOAT) {
        snprintf(text, OPTION_TEXT_SIZE, "%.2f", double(value));
        return 1;
    }
    switch (entry->flags & OPTION_KIND) {
    case OPTION_CHOICE:
        // A value without a name is shown as a number by the next case: 7 becomes "007".
        if (const char *name = value_name(*entry, uint32_t(value))) {
            snprintf(text, OPTION_TEXT_SIZE, "%s", name);
            return 1;
        }
        [[fallthrough]];
    case OPTION_DECIMAL:
        snprintf(text, OPTION_TEXT_SIZE, "%03d", value);
        return 1;
    case OPTION_TIME:
        // Only the low 16 bits count as a time.
        snprintf(text, OPTION_TEXT_SIZE, "%2.2fs", double(time_units_to_seconds(uint16_t(value))));
        return 1;
    case OPTION_HEX:
        snprintf(text, OPTION_TEXT_SIZE, "%04x", unsigned(value));
        return 1;
    case OPTION_ADDRESS:
        address_text(uint32_t(value), text);
        return 1;
    case OPTION_TIMECODE:
        timecode_to_text(text, value);
        return 1;
    case OPTION_BITS:
        return format_bits(*entry, uint32_t(value), text);
    default:
        return 0;
    }
}

int options_build_list()
{
    options_list_count = 0;
    for (int i = 0; i < option_order_count(); ++i) {
        const OptionEntry *entry = option_entry(option_order_id(i));
        // The 0 between two groups has no entry and so drops out here. Texts and addresses are
        // left out too, the same kinds for which option_value returns just 0.
        if (entry && !entry->text_size && (entry->flags & OPTION_KIND) != OPTION_ADDRESS)
            options_list[options_list_count++] = {int(entry->id), entry->label};
    }
    return options_list_count;
}

// ---- Options that other settings govern ------------------------------------------------------------------

constexpr uint32_t CONTROL_NET_DYNAMIC = 2;

// Returns 0 when the control net isn't dynamic or the option isn't one of its three addresses.
// While the live address is still 0 the result is 1, but `text` stays as the caller left it.
int option_live_address(int id, char *text)
{
    const OptionEntry *entry = option_entry(id);
    if (!entry || !(option_control_net_mode & CONTROL_NET_DYNAMIC))
        return 0;
    uint32_t address;
    // The option is recognised by the variable that it points to, so its id doesn't matter here.
    if (entry->value == &option_gateway)
        address = control_net_live.gateway;
    else if (entry->value == &option_control_net_ip)
        address = control_net_live.address;
    else if (entry->value == &option_control_net_mask)
        address = control_net_live.mask;
    else
        return 0;
    if (address)
        address_text(address, text);
    return 1;
}

// Replaces the flags instead of adding to them, for every id whose entry points to this variable.
static void set_flags(const void *option, uint32_t flags)
{
    for (int id = 1; id < OPTION_SLOTS; ++id) {
        const OptionEntry *entry = option_entry(id);
        if (entry && entry->value == option)
            option_flags[id] = flags;
    }
}

// Works out all flags afresh, so it has to run again after net_session_mode or
// option_control_net_mode changes.
void options_reset_net_flags()
{
    constexpr uint32_t session_manual = 1;
    constexpr uint32_t session_slave_only = 3;
    memset(option_flags, 0, sizeof option_flags);
    if (net_session_mode) {
        // The casts give the list a single element type, which the loop needs when the variables
        // differ in type.
        for (const void *option :
             {(void *)&option_takeover_mode, (void *)&option_playback_sync_type,
              (void *)&option_playback_sync_ip, (void *)&option_show_sync_type, (void *)&show_data_sync_ip})
            set_flags(option, OPTION_GOVERNED);
        // Only these two session modes also take over the fade type and the times of a takeover;
        // with any other mode they stay with the user.
        if (net_session_mode == session_manual || net_session_mode == session_slave_only)
            for (const void *option :
                 {&option_takeover_fade_type, &option_takeover_detect_time, &option_takeover_fade_time})
                set_flags(option, OPTION_GOVERNED);
    }
    if (option_control_net_mode & CONTROL_NET_DYNAMIC)
        for (const void *option : {&option_gateway, &option_control_net_ip, &option_control_net_mask})
            set_flags(option, OPTION_GOVERNED | OPTION_LIVE);
}
