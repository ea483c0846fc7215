/*
 * Turns the list in options.def into variables, value names and a constant table, by including it
 * once for each with different macros. The table is built at compile time from the rows: entries
 * by option id, and beside them the order of the set-up window. The functions below find an entry
 * by its id and reach the option's variable through an untyped pointer, with the entry's flags
 * telling how wide it is. Defaults are read from the rows, since the table doesn't hold them.
 */
#include "engine/show/settings/options.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <iterator>

// ---- The variables ---------------------------------------------------------------------------------------

static constexpr int64_t KEEP = INT64_MIN;

// KEEP is no real value, so an option with it as its start value begins at 0.
#define OPTION(id, type, variable, kind, at_start, in_new_show, ...)                                         \
    type variable = type(at_start == KEEP ? 0 : at_start);
#define OWNED_OPTION(...) // defined by its owner
// The start text initialises the array directly, so it must be a literal that fits with its
// closing zero, or the build fails.
#define TEXT_OPTION(id, size, variable, kind, at_start, ...) char variable[size] = at_start;
#include "engine/show/settings/options.def"

// ---- The names of values ---------------------------------------------------------------------------------

// clang-format off
#define NO_YES {0, "No"}, {1, "Yes"}
// Here a stored 0 means "Enabled", in the next list "Disabled". Picking the wrong list would show
// the opposite of what is set.
#define ENABLED_DISABLED {0, "Enabled"}, {1, "Disabled"}
#define DISABLED_ENABLED {0, "Disabled"}, {1, "Enabled"}

// Speed masters are stored from 0 but shown from 1: SP(1) is the value 0 with the name "SP1".
#define SP(n) {n - 1, "SP" #n}
// Pastes a tens digit before 1 to 9: SP_TEN(1) gives SP11 to SP19, and an empty argument SP1 to
// SP9. Round tens don't fit this pattern and stand apart in the list.
#define SP_TEN(t) SP(t##1), SP(t##2), SP(t##3), SP(t##4), SP(t##5), SP(t##6), SP(t##7), SP(t##8), SP(t##9)
#define SPEED_MASTER_NAMES {65535, "Ignore"}, SP_TEN(), SP(10), SP_TEN(1), SP(20), SP_TEN(2), SP(30), \
    SP_TEN(3), SP(40), SP_TEN(4), SP(50), SP_TEN(5), SP(60), SP_TEN(6), SP(70), SP_TEN(7), SP(80), \
    SP_TEN(8), SP(90), SP_TEN(9), SP(100)
// clang-format on

// Each list of value names ends with an unused entry: some options have no names, and no array may be empty.
#define OPTION(id, type, variable, kind, at_start, in_new_show, label, ...)                                  \
    static constexpr OptionValueName names_##id[] = {__VA_ARGS__ __VA_OPT__(, ){0, ""}};
#include "engine/show/settings/options.def"

// ---- The table -------------------------------------------------------------------------------------------

namespace
{

// Short names for the kinds and flags that a row combines with |.
constexpr uint32_t CHOICE = OPTION_CHOICE;
constexpr uint32_t TEXT = OPTION_TEXT;
constexpr uint32_t LOGIN_TEXT = OPTION_LOGIN_TEXT;
constexpr uint32_t DECIMAL = OPTION_DECIMAL;
constexpr uint32_t TIME = OPTION_TIME;
constexpr uint32_t HEX = OPTION_HEX;
constexpr uint32_t ADDRESS = OPTION_ADDRESS;
constexpr uint32_t TIMECODE = OPTION_TIMECODE;
constexpr uint32_t BITS = OPTION_BITS;
constexpr uint32_t CONSOLE = OPTION_CONSOLE;
constexpr uint32_t MARKED = OPTION_MARKED;

// Types without a line of their own get no width flag, and set_value and option_value then treat
// them as 16 bits. An option of another size needs a flag here and a branch in both functions.
template <typename T> constexpr uint32_t width = 0;
template <> constexpr uint32_t width<uint32_t> = OPTION_32_BITS;
template <> constexpr uint32_t width<int32_t> = OPTION_32_BITS;
template <> constexpr uint32_t width<float> = OPTION_FLOAT;

// One line of options.def. The defaults are 64 bits wide so that KEEP can't collide with a 32-bit
// value; for texts, null means the same as KEEP.
struct Row {
    OptionEntry entry = {};
    int64_t at_start = KEEP;
    int64_t in_new_show = KEEP;
    const char *text_at_start = nullptr;
    const char *text_in_new_show = nullptr;
    // Marks the start of a group. Such a row has no option, and its id stays 0.
    bool group = false;
    bool listed = true; // of a group
};

// The order of the rows is the order of the set-up window. The name count leaves out the unused
// end entry: No and Yes make an array of three and a count of 2.
constexpr Row rows[] = {
#define OPTION(id, type, variable, kind, at_start, in_new_show, label, ...)                                  \
    {{id, (kind) | width<type>, &variable, 0, label, names_##id, std::size(names_##id) - 1, nullptr},        \
     at_start,                                                                                               \
     in_new_show},
#define TEXT_OPTION(id, size, variable, kind, at_start, in_new_show, label)                                  \
    {{id, kind, variable, size, label, nullptr, 0, nullptr}, KEEP, KEEP, at_start, in_new_show},
#define INTERFACE_OPTION(id, variable, interface, member, label)                                             \
    {{id, ADDRESS | CONSOLE | OPTION_32_BITS, &variable, 0, label, nullptr, 0, nullptr}},
#define OPTION_GROUP() {{}, KEEP, KEEP, nullptr, nullptr, true},
#define OPTION_GROUP_UNLISTED() {{}, KEEP, KEEP, nullptr, nullptr, true, false},
#include "engine/show/settings/options.def"
};

struct Table {
    std::array<OptionEntry, OPTION_SLOTS> entries = {};
    // A row adds at most one place to the order, so the number of rows is enough room.
    std::array<int, std::size(rows)> order = {};
    int order_count = 0;
};

constexpr Table table = [] {
    Table table;
    uint32_t group = 1;
    bool listed = true;
    for (const Row &row : rows) {
        // An unlisted group hides its own separator and all options up to the next group row. They
        // still get their entries and their group number, so they can be found by id.
        if (row.group) {
            ++group;
            listed = row.listed;
        } else {
            OptionEntry &entry = table.entries[row.entry.id];
            entry = row.entry;
            // The group number goes into the top byte: group 3 adds 0x03000000. More than 255
            // groups would not fit.
            entry.flags |= group << OPTION_GROUP_SHIFT;
            if ((entry.flags & OPTION_KIND) == OPTION_ADDRESS &&
                (entry.value == &option_gateway || entry.value == &option_control_net_ip ||
                 entry.value == &option_control_net_mask))
                entry.display = option_live_address;
        }
        // For a group row this stores its id 0, the separator.
        if (listed)
            table.order[size_t(table.order_count++)] = int(row.entry.id);
    }
    return table;
}();

} // namespace

// The pointer stays valid for the whole run, as the table is constant.
const OptionEntry *option_entry(int id)
{
    return id > 0 && id < OPTION_SLOTS && table.entries[size_t(id)].id ? &table.entries[size_t(id)] : nullptr;
}

int option_order_count()
{
    return table.order_count;
}

int option_order_id(int index)
{
    return index >= 0 && index < table.order_count ? table.order[size_t(index)] : 0;
}

// An id that isn't in the order gives 0, the same as the first place.
int option_order_index(int id)
{
    for (int i = 0; i < table.order_count; ++i)
        if (table.order[size_t(i)] == id)
            return i;
    return 0;
}

// ---- Values ----------------------------------------------------------------------------------------------

static void set_value(const OptionEntry &entry, int64_t value)
{
    if (value == KEEP)
        return;
    // The width flags choose the pointer type; a wrong one would write over the neighbouring
    // variable or leave half of this one. A negative number keeps its bit pattern, so option_value
    // reads it back as the same int.
    if (entry.flags & OPTION_FLOAT)
        *static_cast<float *>(entry.value) = float(value);
    else if (entry.flags & OPTION_32_BITS)
        *static_cast<uint32_t *>(entry.value) = uint32_t(value);
    else
        *static_cast<uint16_t *>(entry.value) = uint16_t(value);
}

static void set_text(const OptionEntry &entry, const char *text)
{
    // Text that is too long is cut to fit, with its closing zero.
    if (text)
        snprintf(static_cast<char *>(entry.value), entry.text_size, "%s", text);
}

void options_clear()
{
    for (const OptionEntry &entry : table.entries) {
        // Free slots have no variable to write to.
        if (!entry.value || entry.flags & OPTION_KEEP)
            continue;
        if (entry.text_size)
            set_text(entry, "");
        else if ((entry.flags & OPTION_KIND) == OPTION_CHOICE)
            set_value(entry, 0);
    }
}

// Clearing comes first, because a row with KEEP writes nothing: such a choice ends at 0, while
// such a number keeps what it had.
void options_set_defaults()
{
    options_clear();
    // Group rows have a null variable. They pass through both calls only because their defaults
    // are KEEP and null.
    for (const Row &row : rows) {
        set_value(row.entry, row.at_start);
        set_text(row.entry, row.text_at_start);
    }
}

// Nothing is cleared here, so options whose new-show default is KEEP carry over from one show to
// the next.
void options_set_show_defaults()
{
    for (const Row &row : rows) {
        set_value(row.entry, row.in_new_show);
        set_text(row.entry, row.text_in_new_show);
    }
}

// A float loses its fraction: 1.75 gives 1. A 16-bit option is never negative, so 65535 comes back
// as 65535.
int option_value(int id)
{
    const OptionEntry *entry = option_entry(id);
    if (!entry || entry->text_size || (entry->flags & OPTION_KIND) == OPTION_ADDRESS)
        return 0;
    if (entry->flags & OPTION_FLOAT)
        return int(*static_cast<float *>(entry->value));
    if (entry->flags & OPTION_32_BITS)
        return int(*static_cast<uint32_t *>(entry->value));
    return *static_cast<uint16_t *>(entry->value);
}

int option_has_value(int id, int value)
{
    const OptionEntry *entry = option_entry(id);
    return entry && !(entry->flags & OPTION_KEEP) && option_value(id) == value;
}
