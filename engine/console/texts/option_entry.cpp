/*
 * Changes option bits in place according to the shared cmd_line, which is only read here.
 * choose_option serves options with several values and switch_option those of a single bit, and
 * both keep the word's other bits. FX modes, shots and parts have encodings of their own and are
 * worked out separately. option_texts.cpp turns the same bits back into words.
 */
#include "engine/console/texts/option_entry.h"

#include "engine/console/texts/option_texts.h"
#include "engine/foundation/text/numbers.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/programmer/command_line.h"

#include <cstring>
#include <span>

namespace
{

struct OptionChoice {
    const char *keys; // in capitals
    uint32_t bits;
};

bool typed_one_of(const char *keys)
{
    // The test for an empty line is needed because strchr also finds the terminator, so an empty
    // line would match every list of keys. The cast keeps toupper from getting a negative value.
    return *cmd_line && strchr(keys, toupper(static_cast<unsigned char>(*cmd_line)));
}

// The choices stand in the order of the steps. Any other key takes the first.
uint32_t choose_option(uint32_t word, std::span<const OptionChoice> choices)
{
    // The union of all choices is cleared before the new bits go in, so nothing of the old choice
    // remains.
    uint32_t mask = 0;
    for (const OptionChoice &choice : choices)
        mask |= choice.bits;
    size_t chosen = 0;
    // An empty line moves on from the choice whose bits equal the current ones, and the last wraps
    // to the first. With 0, 0x80, 0x100 and 0x180, 0x100 steps to 0x180 and that to 0. Bits that
    // match no choice lead to the first.
    for (size_t i = 0; i < choices.size(); ++i) {
        if (typed_one_of(choices[i].keys))
            chosen = i;
        else if (!*cmd_line && (word & mask) == choices[i].bits)
            chosen = (i + 1) % choices.size();
    }
    return (word & ~mask) | choices[chosen].bits;
}

// Sets the bit when a key of `on` was typed, clears it after a key of `off`, and toggles it when nothing was
// typed. Any other key changes nothing.
uint32_t switch_option(uint32_t word, uint32_t bit, const char *on, const char *off)
{
    if (!*cmd_line)
        return word ^ bit;
    if (typed_one_of(on))
        return word | bit;
    return typed_one_of(off) ? word & ~bit : word;
}

} // namespace

void flags_from_command_line(uint32_t &settings)
{
    // The last choice combines the bits of two others. They stay distinct because choose_option
    // compares all the masked bits for equality.
    static constexpr OptionChoice choices[] = {
        {"", 0},
        {"1A", WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS},
        {"2W", WAVE_INST_SETTINGS2_GROUP_SPREAD_WITHIN_GROUPS},
        {"3H", WAVE_INST_SETTINGS2_GROUP_SPREAD_H},
        {"4V", WAVE_INST_SETTINGS2_GROUP_SPREAD_V},
        {"5G", WAVE_INST_SETTINGS2_GROUP_SPREAD_H | WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS},
    };
    settings = choose_option(settings, choices);
}

void elements_mode_from_command_line(uint32_t &settings, uint32_t &second_word)
{
    // The two bits differ, so they can be chosen as if they stood in one word.
    constexpr uint32_t elements = WAVE_INST_SETTINGS2_ELEMENTS, in_sync = FX_ELEMENTS_IN_SYNC;
    static constexpr OptionChoice choices[] = {{"", 0}, {"1I", elements}, {"2S", elements | in_sync}};
    // The sync bit counts only while elements are on. Were a leftover one passed on, it would
    // match no choice and the step would be spent on clearing it.
    const uint32_t mode =
        choose_option(settings & elements ? elements | (second_word & in_sync) : 0, choices);
    settings = (settings & ~elements) | (mode & elements);
    second_word = (second_word & ~in_sync) | (mode & in_sync);
}

void track_out_from_command_line(uint32_t &settings)
{
    settings = switch_option(settings, WAVE_INST_SETTINGS2_TRACK_OUT, "YT1", "N0");
}

void fx_mode_from_command_line(uint16_t &flags)
{
    flags = uint16_t(fx_set_flag_mode(flags, *cmd_line ? text_to_int(cmd_line) : fx_flag_mode(flags) + 1));
}

void fx_shots_from_command_line(WaveInst *instance)
{
    if (!instance)
        return;
    // Starts from one shot, which is a stored 0 with WAVE_SHOTS set. An empty line, "1", "Y" or
    // "O" leaves it so, "3" stores 2, and any other key takes WAVE_SHOTS away.
    instance->settings2 &= ~FX_SHOTS_MASK;
    instance->type |= WAVE_SHOTS;
    if (typed_one_of("234"))
        instance->settings2 |= uint32_t(*cmd_line - '1') << FX_SHOTS_SHIFT;
    else if (*cmd_line && !typed_one_of("1YO"))
        instance->type &= ~uint32_t(WAVE_SHOTS);
}

void option_pma_from_command_line(uint16_t &flags)
{
    static constexpr OptionChoice choices[] = {{"", 0}, {"1P", 0x80}, {"2M", 0x100}, {"3A", 0x180}};
    flags = uint16_t(choose_option(flags, choices));
}

void option_flag4_from_command_line(uint16_t &flags)
{
    flags = uint16_t(switch_option(flags, 4, "YZ1", "0FN"));
}

void option_flag8_from_command_line(uint16_t &flags)
{
    // "N" sets this bit, whereas in option_flag4_from_command_line it clears one.
    flags = uint16_t(switch_option(flags, 8, "1BN", "FY0"));
}

void option_flag4_from_number(uint32_t &flags)
{
    // Takes the bit out of the number typed, not from whether it is zero: 4 to 7 set it, 3 and 8
    // clear it.
    flags = *cmd_line ? (flags & ~4u) | (uint32_t(text_to_int(cmd_line)) & 4u) : flags ^ 4u;
}

uint16_t parts_from_text(const char *text, uint16_t &parts)
{
    // A null text counts as 0 and so clears the parts. The dot is skipped before the number is
    // read.
    const bool dot = text && *text == '.';
    const int count = text ? text_to_int(text + dot) : 0;
    // The count is stored less one, so "3" becomes 2, and 0 is left to mean none. Without a dot, a
    // chunks bit that is already set stays. A count above FX_PARTS_MAX is taken as a code with the
    // chunks included, and is raised to two chunks if it is too low for that.
    if (count <= 1)
        parts = 0;
    else if (count <= FX_PARTS_MAX)
        parts = uint16_t((count - 1) | (dot ? FX_PARTS_CHUNKS : parts & FX_PARTS_CHUNKS));
    else
        parts = uint16_t(count <= FX_PARTS_CHUNKS ? FX_PARTS_CHUNKS + 1 : count - 1);
    return parts;
}
