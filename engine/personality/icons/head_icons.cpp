/*
 * Picks an icon for a patched head or a group from what the fixture is: first its body shape, then
 * its colour mixing and matrix size, then words in its names. The word searches share one function
 * that walks a table of rules, and zero means that nothing matched, which lets callers chain one
 * search after another. A group takes the icon of its first head.
 */
#include "engine/personality/icons/head_icons.h"

#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/groups.h"

#include <strings.h>

namespace
{

// Holds when the name has one of `words` and, where there are any, one of `with`. The first that holds
// decides.
struct KeywordRule {
    // Unused places stay null and are skipped by the search. A null first entry in `with` means
    // that the rule has no second condition.
    const char *words[3];
    uint32_t result;
    const char *with[3] = {};
};

// Order matters, as the first match wins. "Blinder 4" meets the rule with "4", "Blinder two" the
// next one, and a plain "Blinder" falls through to the rule without a condition, which must
// therefore stay last of the three.
constexpr KeywordRule conventional_rules[] = {
    {{"par"}, HEAD_ICON_PAR},
    {{"laser"}, HEAD_ICON_LASER},
    {{"smoke", "fog"}, HEAD_ICON_SMOKE},
    {{"haze"}, HEAD_ICON_HAZE},
    {{"mole", "blind"}, HEAD_ICON_BLINDER_4, {"4", "four"}},
    {{"mole", "blind"}, HEAD_ICON_BLINDER_2, {"2", "two"}},
    {{"mole", "blind"}, HEAD_ICON_BLINDER},
    {{"strob"}, HEAD_ICON_STROBE},
    {{"uv"}, HEAD_ICON_UV},
    {{"fan"}, HEAD_ICON_FAN},
    {{"practical"}, HEAD_ICON_PRACTICAL},
    {{"starcloth"}, HEAD_ICON_STARCLOTH},
    {{"sunstrip"}, HEAD_ICON_SUNSTRIP},
    {{"fres"}, HEAD_ICON_FRESNEL},
    {{"pin"}, HEAD_ICON_PIN_SPOT},
};

constexpr KeywordRule moving_light_rules[] = {
    {{"spot"}, HEAD_ICON_SPOT},          {{"wash"}, HEAD_ICON_WASH},
    {{"beam", "sharp"}, HEAD_ICON_BEAM}, {{"moon", "flower", "nova"}, HEAD_ICON_MOON_FLOWER},
    {{"atomic"}, HEAD_ICON_STROBE},
};

// Special words stand before the general ones they contain: "par64" holds "par" too, and would
// never reach its own shape if the plain "par" rules came first.
constexpr KeywordRule shape_rules[] = {
    {{"ellip"}, SHAPE_ELLIPSFLOOD_10, {"flood"}},
    {{"ellip"}, SHAPE_ELLIPSTAX6X12},
    {{"stro"}, SHAPE_STROBELED, {"led"}},
    {{"stro"}, SHAPE_STROBETUBE},
    {{"par16"}, SHAPE_PAR16},
    {{"par38"}, SHAPE_PAR38},
    {{"par56"}, SHAPE_PAR56LN},
    {{"par64"}, SHAPE_PAR64LN},
    {{"par"}, SHAPE_PARLEDROUND, {"led"}},
    {{"par"}, SHAPE_PAR64},
    {{"mole", "blind", "dwe"}, SHAPE_BLINDER_2X1, {"2", "two"}},
    {{"mole", "blind", "dwe"}, SHAPE_DWE4LITESQ},
};

uint32_t apply_keyword_rules(std::span<const KeywordRule> rules, const char *name)
{
    const QByteArray lower = QByteArray(name).left(79).toLower();
    const auto has_one = [&](const char *const(&words)[3]) {
        return std::any_of(words, words + 3, [&](const char *word) { return word && lower.contains(word); });
    };
    for (const KeywordRule &rule : rules)
        if (has_one(rule.words) && (!rule.with[0] || has_one(rule.with)))
            return rule.result;
    return 0;
}

bool is_static_rgb(const Personality &personality)
{
    const auto has = [&](int attribute) { return personality.attribute_counts[attribute] != 0; };
    return (personality.options & HEAD_OPTIONS_RGB) && !has(ATTRIB_PAN) && has(ATTRIB_CYAN) &&
           has(ATTRIB_MAGENTA) && has(ATTRIB_YELLOW);
}

uint32_t static_rgb_icon(const Personality &personality)
{
    // Without duplicated parts or elements there is no matrix to show, and the width and height
    // aren't looked at.
    if (!(personality.options & (HEAD_OPTIONS_DUP | HEAD_OPTIONS_ELEMENTS)))
        return HEAD_ICON_LED;
    const auto [shorter, longer] = std::minmax(personality.matrix_width, personality.matrix_height);
    if (shorter > 1) {
        constexpr HeadIcon by_side[] = {HEAD_ICON_LED, HEAD_ICON_MATRIX_3, HEAD_ICON_MATRIX_4,
                                        HEAD_ICON_MATRIX_5};
        // Both sides are at least 2 here, so the index runs from 0 to 3. A matrix of 2 by 3 gives
        // index 1, the icon for 3; the longer side decides.
        return longer > 5 ? HEAD_ICON_LARGE_MATRIX : by_side[longer - 2];
    }
    // A single row from here on: 16 or more cells, 8 to 15, 6 or 7, and fewer each have their
    // icon.
    if (longer > 7)
        return longer > 15 ? HEAD_ICON_BAR_16 : HEAD_ICON_BAR_8;
    return longer > 5 ? HEAD_ICON_BAR_6 : HEAD_ICON_SMALL_BAR;
}

// The short name of the type goes before the name of the head. For the manufacturers "generic" and
// "dimmer", the head's name is searched without the moving light words, and a par is the answer
// when nothing matches. Other makes may end without an icon.
uint32_t icon_by_names(const HeadRecord &head)
{
    const Personality &personality = *head.personality;
    if (const uint32_t icon = head_icon_by_keyword_wide(personality.short_name))
        return icon;
    if (strcasecmp(personality.manufacturer, "generic") && strcasecmp(personality.manufacturer, "dimmer"))
        return head_icon_by_keyword_wide(head.name);
    const uint32_t icon = head_icon_by_keyword(head.name);
    return icon ? icon : uint32_t(HEAD_ICON_PAR);
}

} // namespace

uint32_t head_icon_by_keyword(const char *name)
{
    return apply_keyword_rules(conventional_rules, name);
}

uint32_t head_icon_by_keyword_wide(const char *name)
{
    // The conventional words go first, so "Pin Spot" becomes a pin spot although "spot" is a
    // moving light word.
    const uint32_t icon = head_icon_by_keyword(name);
    return icon ? icon : apply_keyword_rules(moving_light_rules, name);
}

uint32_t shape_from_type_name(const char *lower_case_name)
{
    return apply_keyword_rules(shape_rules, lower_case_name);
}

uint32_t head_auto_icon(int index)
{
    const HeadRecord *head = head_patched_record(index);
    if (!head)
        return 0;
    const uint32_t shape = head->personality->body.shape;
    // A body shape that settles the matter ends the search here. Scanners get 0 at once, so that
    // words in their names can't give them another icon.
    switch (shape) {
    case SHAPE_YOKE_SPOT:
        return HEAD_ICON_SPOT;
    case SHAPE_YOKE_WASH:
        return HEAD_ICON_WASH;
    case SHAPE_YOKE_BEAM:
        return HEAD_ICON_BEAM;
    case SHAPE_LED:
    case SHAPE_LED_RINGS:
    case SHAPE_YOKE_MATRIX_2X2:
    case SHAPE_YOKE_MATRIX_4X4:
    case SHAPE_YOKE_MATRIX_4X1:
    case SHAPE_YOKE_MATRIX_6X1:
        return HEAD_ICON_MOVING_LED;
    case SHAPE_SCANNER:
    case SHAPE_SCANNER_SMALL:
        return 0;
    }
    // Comes before the names: an RGB fixture without pan is drawn by its matrix even if its name
    // says "par".
    if (is_static_rgb(*head->personality))
        return static_rgb_icon(*head->personality);
    if (const uint32_t icon = icon_by_names(*head))
        return icon;
    if (shape == SHAPE_BOX)
        return HEAD_ICON_LARGE_MATRIX;
    return shape == SHAPE_PAR64LN || shape == SHAPE_PROFILE ? uint32_t(HEAD_ICON_PAR) : 0;
}

uint32_t head_auto_icon_or_none(int index)
{
    return index ? head_auto_icon(index) : 0;
}

uint32_t group_auto_icon(int group_id)
{
    const Group *group = group_id >= 1 && group_id <= GROUP_MAX ? group_table[group_id] : nullptr;
    // Only the first place in the group is asked; when it holds 0, the group has no icon.
    return group && group->head_count && group->heads[0] ? head_auto_icon(int(group->heads[0])) : 0;
}
