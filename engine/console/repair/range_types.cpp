/*
 * Gives untyped ranges a type judged by their names, one channel at a time. pers_fix_range_types
 * wraps the ranges of a channel in a TypeRepair, and repair_channel picks the rules by the
 * channel's attribute. Many rules first ask lacks() whether the channel already has such a type,
 * then claim a range by name. A range with a type is not claimed again, so the order of the rules
 * decides who gets it, and narrow rules have to run before broad ones.
 */
#include "engine/console/repair/repair.h"

#include "engine/console/repair/split_colour.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/ranges.h"

#include <algorithm>
#include <cstring>
#include <strings.h>

namespace
{

struct NamedType {
    const char *name;
    uint32_t type;
    const char *label; // for the log
    // Null keeps the name. Otherwise it is copied over the old one unchecked, so it has to fit the
    // range's name.
    const char *new_name = nullptr;
};

// The ranges of one channel.
class TypeRepair
{
public:
    // Keeps a reference and a view, so types and names are written straight into the personality,
    // which has to outlive this object.
    TypeRepair(const Personality &personality, std::span<PersonRange> ranges, FILE *log)
        : personality(personality), ranges(ranges), log(log)
    {
    }

    // Looks at the ranges as they are now, so types given by earlier rules of the same run count
    // too.
    bool lacks(std::initializer_list<uint32_t> types) const
    {
        return std::none_of(ranges.begin(), ranges.end(), [&](const PersonRange &range) {
            return std::count(types.begin(), types.end(), range.flags & PERSON_RANGE_TYPE_MASK) != 0;
        });
    }

    // Types the first range without one that has any of the names.
    bool first_of(std::initializer_list<NamedType> names)
    {
        // Ranges are the outer loop: the earliest matching range wins, wherever its name stands in
        // the list.
        for (PersonRange &range : ranges)
            for (const NamedType &named : names)
                if (is_untyped(range) && !strcasecmp(range.name, named.name)) {
                    // Logged before the renaming, so the log shows the name that was matched.
                    give(range, named.type, named.label);
                    if (named.new_name)
                        strcpy(range.name, named.new_name);
                    return true;
                }
        return false;
    }

    // Compares whole names without regard to case. The names rank equally, so the earliest range
    // with any of them is taken. Callers that prefer one name over another make separate calls.
    bool first(std::initializer_list<const char *> names, uint32_t type, const char *label)
    {
        const auto is_named = [&](const char *name) {
            return std::any_of(names.begin(), names.end(),
                               [=](const char *n) { return !strcasecmp(name, n); });
        };
        return where(is_named, type, label, 1) != 0;
    }

    // Types the ranges without one whose names pass, and counts them.
    template <typename Test> int where(Test test, uint32_t type, const char *label, int most = INT_MAX)
    {
        int count = 0;
        for (PersonRange &range : ranges)
            if (count < most && is_untyped(range) && test(range.name)) {
                give(range, type, label);
                ++count;
            }
        return count;
    }

    const Personality &personality;
    bool changed = false;

private:
    static bool is_untyped(const PersonRange &range) { return !(range.flags & PERSON_RANGE_TYPE_MASK); }

    void give(PersonRange &range, uint32_t type, const char *label)
    {
        // Or-ing is enough because callers pass only ranges whose type bits are all zero. The
        // other flags survive.
        range.flags |= type;
        changed = true;
        // The range's number is its distance from the start of the span plus one, so `range` has
        // to be an element of the span and not a copy.
        if (log)
            fprintf(log, "%s,%s,%s,%i,%s,%s,Change range type\n", personality.manufacturer,
                    personality.short_name, personality.mode, int(&range - ranges.data()) + 1, range.name,
                    label);
    }

    std::span<PersonRange> ranges;
    FILE *log;
};

void repair_strobes(TypeRepair &r)
{
    // This maker's strobes run from fast to slow.
    const bool backwards = !strcasecmp(r.personality.manufacturer, "Martin");
    const uint32_t plain_strobe = backwards ? RANGE_TYPE_SHUTTER_STROBE_FS : RANGE_TYPE_SHUTTER_STROBE_SF;
    // Each name is tried only if the one before found nothing, so one range at most gets the plain
    // strobe. With "Strobe" and "Rnd", "Strobe" is taken here and "Rnd" is left for the random
    // strobe below. With "Rnd" alone, it becomes the plain strobe and the random rule finds it
    // typed.
    if (r.lacks({RANGE_TYPE_SHUTTER_STROBE_SF, RANGE_TYPE_SHUTTER_STROBE_FS}) &&
        !r.first({"Strobe S>F"}, RANGE_TYPE_SHUTTER_STROBE_SF, "Shutter Strobe SF") &&
        !r.first({"Strobe"}, plain_strobe, "Shutter STrobe FS"))
        r.first({"Var Strobe", "Rnd"}, RANGE_TYPE_SHUTTER_STROBE_SF, "Shutter Strobe SF");
    if (r.lacks({RANGE_TYPE_SHUTTER_RND_STROBE_SF, RANGE_TYPE_SHUTTER_RND_STROBE_FS}) &&
        !r.first({"Rnd", "Rnd Var"}, RANGE_TYPE_SHUTTER_RND_STROBE_SF, "Shutter RND Strobe SF"))
        r.first_of({{"Rnd M", RANGE_TYPE_SHUTTER_RND_STROBE_SF, "Shutter RND Strobe SF", "Rnd"}});
}

void repair_shutter(TypeRepair &r)
{
    if (r.lacks({RANGE_TYPE_SHUTTER_OPEN}))
        r.first({"Open", "Shutter Open"}, RANGE_TYPE_SHUTTER_OPEN, "Shutter Open");
    if (r.lacks({RANGE_TYPE_SHUTTER_CLOSED}))
        r.first({"Closed", "Shutter Closed"}, RANGE_TYPE_SHUTTER_CLOSED, "Shutter Closed");
    repair_strobes(r);
    // "Pulse Open" stands in for a missing "Pulse". It then has a type, so the rule for pulse open
    // below can only take another range of that name.
    if (r.lacks({RANGE_TYPE_SHUTTER_PULSE_SF, RANGE_TYPE_SHUTTER_PULSE_FS}) &&
        !r.first({"Pulse"}, RANGE_TYPE_SHUTTER_PULSE_SF, "Shutter Pulse SF"))
        r.first({"Pulse Open"}, RANGE_TYPE_SHUTTER_PULSE_SF, "Shutter Pulse SF");
    if (r.lacks({RANGE_TYPE_SHUTTER_PULSE_OPEN}))
        r.first({"Pulse Open"}, RANGE_TYPE_SHUTTER_PULSE_OPEN, "Shutter Pulse Open");
    if (r.lacks({RANGE_TYPE_SHUTTER_PULSE_CLOSE}))
        r.first({"Pulse Close"}, RANGE_TYPE_SHUTTER_PULSE_CLOSE, "Shutter Pulse Close");
}

void repair_iris(TypeRepair &r)
{
    if (r.lacks({RANGE_TYPE_IRIS_OPEN}))
        r.first({"Open", "Wide"}, RANGE_TYPE_IRIS_OPEN, "Iris Open");
    if (r.lacks({RANGE_TYPE_IRIS_CLOSED}))
        r.first({"Closed", "Narrow"}, RANGE_TYPE_IRIS_CLOSED, "Iris Close");
    // Gives one sweep at most: if both names occur, the earlier range gets its type and the other
    // stays untyped.
    if (r.lacks({RANGE_TYPE_IRIS_OC, RANGE_TYPE_IRIS_CO}))
        r.first_of({{"Wide > Narrow", RANGE_TYPE_IRIS_OC, "Iris OC"},
                    {"Narrow > Wide", RANGE_TYPE_IRIS_CO, "Iris CO"}});
}

// Matches parts of a name and minds the case, unlike first(). The lambda keeps only the pointers,
// so the strings have to outlive it, as literals do.
auto name_holds(const char *piece, const char *second = "")
{
    return [=](const char *name) { return strstr(name, piece) && strstr(name, second); };
}

bool names_two_colours(const char *name)
{
    // The search starts at the second character because slash_is_fraction reads the one before the
    // slash. The test for an empty name keeps it from starting past the terminator. Only the first
    // slash found is judged, so "1/2 CTO/Red" doesn't count as two colours.
    const char *slash = *name ? strchr(name + 1, '/') : nullptr;
    return strchr(name, '>') || (slash && !slash_is_fraction(slash));
}

void repair_colour_wheel(TypeRepair &r)
{
    // The CCW rules come before the plain ones, since "CCW F>S" holds "F>S" as well and would be
    // typed as clockwise.
    r.where(name_holds("F>S", "CCW"), RANGE_TYPE_COL_CCW_FS, "Col CCW FS");
    r.where(name_holds("F>S"), RANGE_TYPE_COL_CW_FS, "Col CW FS");
    r.where(name_holds("S>F", "CCW"), RANGE_TYPE_COL_CCW_SF, "Col CCW SF");
    r.where(name_holds("S>F"), RANGE_TYPE_COL_CW_SF, "Col CW SF");
    if (r.lacks({RANGE_TYPE_COL_CW_FS, RANGE_TYPE_COL_CW_SF}))
        r.first({"Col Scroll CW"}, RANGE_TYPE_COL_CW_FS, "Col CW FS");
    if (r.lacks({RANGE_TYPE_COL_CCW_SF, RANGE_TYPE_COL_CCW_FS}))
        r.first({"Col Scroll CCW"}, RANGE_TYPE_COL_CCW_SF, "Col CCW SF");
    // A bare "Col Scroll" counts only when no scroll of either direction exists, including those
    // typed just above.
    if (r.lacks({RANGE_TYPE_COL_CW_FS, RANGE_TYPE_COL_CCW_SF, RANGE_TYPE_COL_CW_SF, RANGE_TYPE_COL_CCW_FS}))
        r.first({"Col Scroll"}, RANGE_TYPE_COL_CW_FS, "Col CW FS");
    // Has to stay last: "F>S" and "S>F" hold a '>' too and would pass as split colours.
    r.where(names_two_colours, RANGE_TYPE_COL_SPLIT, "Col Split");
}

// Compares the last two characters without regard to case, so the ending has to be two long. At
// least one character must precede it: "Gobo 1 R" passes for " R", " R" alone doesn't.
auto name_ends_in(const char *ending)
{
    return
        [=](const char *name) { return strlen(name) >= 3 && !strcasecmp(name + strlen(name) - 2, ending); };
}

bool names_a_shake(const char *name)
{
    return strstr(name, "shak") || strstr(name, "shk") || strstr(name, "Shak") || strstr(name, "Shk");
}

void repair_gobo_wheel(TypeRepair &r)
{
    // One call per name makes the list a ranking: "Gobo Scroll CW" is preferred to "Col Scroll"
    // even if it comes later in the channel. A single call with all four would take the earliest
    // range instead.
    if (r.lacks({RANGE_TYPE_GOBO_SCROLL_CW_FS, RANGE_TYPE_GOBO_SCROLL_CCW_SF, RANGE_TYPE_GOBO_SCROLL_CW_SF,
                 RANGE_TYPE_GOBO_SCROLL_CCW_FS}))
        for (const char *name : {"Gobo Scroll CW", "Gobo Scroll", "Col Scroll CW", "Col Scroll"})
            if (r.first({name}, RANGE_TYPE_GOBO_SCROLL_CW_FS, "Gobo Scroll CW FS"))
                break;
    if (r.lacks({RANGE_TYPE_GOBO_SCROLL_CCW_SF, RANGE_TYPE_GOBO_SCROLL_CCW_FS}))
        r.first({"Gobo Scroll CCW"}, RANGE_TYPE_GOBO_SCROLL_CCW_SF, "Gobo Scroll CCW SF");
    // Shakes go before the endings, so "Gobo 2 Shk R" is a shake and not a rotation.
    r.where(names_a_shake, RANGE_TYPE_GOBO_SHAKE, "Gobo Shk");
    r.where(name_ends_in(" R"), RANGE_TYPE_GOBO_ROT, "Gobo Rot");
    r.where(name_ends_in(" I"), RANGE_TYPE_GOBO_INDEX, "Gobo index");
}

void repair_rotation(TypeRepair &r)
{
    // "No Function" is a last resort, used only if neither of the explicit stop names is found.
    if (r.lacks({RANGE_TYPE_ROT_STOP}) &&
        !r.first({"No Rot Gobo", "Stop Rot Gobo"}, RANGE_TYPE_ROT_STOP, "Rot stop"))
        r.first({"No Function"}, RANGE_TYPE_ROT_STOP, "Rot stop");
    if (r.lacks({RANGE_TYPE_ROT_INDEX}))
        r.where(name_holds("Index"), RANGE_TYPE_ROT_INDEX, "Rot index", 1);
    if (r.lacks({RANGE_TYPE_ROT_CW_FS, RANGE_TYPE_ROT_CCW_SF, RANGE_TYPE_ROT_CW_SF, RANGE_TYPE_ROT_CCW_FS}) &&
        !r.first({"Rot CW Gobo"}, RANGE_TYPE_ROT_CW_FS, "Rot CW FS"))
        r.first({"Gobo Rotate"}, RANGE_TYPE_ROT_CW_SF, "Rot CW SF");
    // Asks only about counter-clockwise types, so a clockwise one given just above doesn't prevent
    // this.
    if (r.lacks({RANGE_TYPE_ROT_CCW_SF, RANGE_TYPE_ROT_CCW_FS}))
        r.first({"Rot CCW Gobo"}, RANGE_TYPE_ROT_CCW_SF, "Rot CCW SF");
}

void repair_zoom(TypeRepair &r)
{
    // A plain "Zoom" is taken to run from narrow to wide. Whichever of the two names comes first
    // in the channel is the only one typed.
    if (r.lacks({RANGE_TYPE_ZOOM_WN, RANGE_TYPE_ZOOM_NW}))
        r.first_of({{"Wide > Narrow", RANGE_TYPE_ZOOM_WN, "Zoom"}, {"Zoom", RANGE_TYPE_ZOOM_NW, "Zoom"}});
}

void repair_channel(TypeRepair &r, uint32_t attribute)
{
    // Tested before the switch because it covers four attributes, amber and UV among them. An
    // attribute without a case leaves its ranges alone.
    if (attribute_has_colour_ranges(attribute))
        return repair_colour_wheel(r);
    switch (attribute) {
    case ATTRIB_SHUT:
        return repair_shutter(r);
    case ATTRIB_IRIS:
        return repair_iris(r);
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
    case ATTRIB_GOBO4:
        return repair_gobo_wheel(r);
    case ATTRIB_SPEED1:
    case ATTRIB_SPEED2:
    case ATTRIB_SPEED3:
    case ATTRIB_SPEED4:
        return repair_rotation(r);
    case ATTRIB_ZOOM:
        return repair_zoom(r);
    }
}

} // namespace

int pers_fix_range_types(Personality *personality, FILE *log)
{
    bool changed = false;
    // A null personality ends the loop at once, and the result is 0.
    for (int i = 0; personality && i < personality->channel_count; ++i) {
        const size_t count = pers_channel_ranges(personality, i).size();
        if (!count)
            continue;
        // first_range is an index into the one array that the channels share, so the span covers
        // just this channel's part of it.
        TypeRepair repair(*personality, {personality->ranges + personality->channels[i].first_range, count},
                          log);
        repair_channel(repair, personality->channels[i].attribute);
        changed |= repair.changed;
    }
    return changed;
}
