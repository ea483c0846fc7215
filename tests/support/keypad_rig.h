/*
 * Gives tests an empty show in their own data directory, and helpers that patch heads by typed
 * commands and read back the result. The constructor copies the effects, changes into that
 * directory and resets the show; after that type_in runs patch commands and the other helpers look
 * into the engine's global tables. That state belongs to the whole process, so start_anew has to
 * run before a test can count on an empty patch.
 */
#pragma once
// An empty show with the shipped fixtures, and the keypad to patch them.

#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/cues/programming.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/messages.h"
#include "tests/support/shipped_library.h"
#include "tests/support/show_dump.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char DIMMER[] = "Generic_Dimmer";
constexpr char CMY_WASH[] = "Generic_Moving Wash_CMY 17ch";
constexpr char CMY_SPOT[] = "Generic_Moving Profile_CMY 29ch";
constexpr char RGB_WASH[] = "Generic_Moving LED Wash_RGBW 14ch";
constexpr char RGB_PAR[] = "Generic_LED Par_RGB 3ch";
constexpr char LED_BAR[] = "Generic_LED Bar_8 cells 26ch";
constexpr char BATTEN[] = "Generic_Pixel Batten_10 cells 42ch";
constexpr char PIXEL_STRING[] = "Generic_Pixel String_20 cells 60ch";

class KeypadRig : public ShippedLibrary
{
protected:
    KeypadRig()
    {
        datadir_copy_tree(data().path("show/fx"), source_path("data/user/show/fx"), false, false);
        QDir::setCurrent(data().path());
        start_anew();
    }

    static void start_anew()
    {
        show_new(0);
        // Set after the reset, so that these values hold whatever show_new leaves in them.
        option_visualiser = VISUALISER_AUTO_INSERT;
        auto_vdim = true;
    }

    static int type_in(const char *stem, const char *text)
    {
        // The personality and the text reach the command through engine state, not as arguments,
        // so both must be set before it runs.
        chosen_personality = load(stem);
        cmd_set_text(text);
        // The result is kept while the selection is cleared, so that the next command starts
        // without selected heads.
        const int last = patch_command(0, 0);
        sel_clear_all();
        return last;
    }

    // "number@first channel" of each head in channel order, with a "u" when it has no output.
    static std::string heads()
    {
        std::string text;
        // Only a record that is its own start index counts, so a head with many channels appears
        // once. Head 5 with its first channel at 101 gives "5@101", or "5@101u" without an output.
        for (const HeadRecord *head = patched_channels; head; head = head->next_patched)
            if (head_start_index(int(head->index)) == int(head->index) && !(head->state & STATE_VDIM_RECORD))
                text += (text.empty() ? "" : " ") +
                        std::to_string(head_table[head_main_index(int(head->index))].head_number) + '@' +
                        std::to_string(head->index) + (head->chan_type & CHAN_UNPATCHED ? "u" : "");
        return text;
    }

    static int channel(uint32_t number, int attribute)
    {
        return head_value_channel(head_index_of(number), attribute);
    }

    static void set_in_cue(int cue, int index, int value)
    {
        if (!cue_table[cue])
            cue_table[cue] = alloc_scene(cue, 0, 0);
        // It gets the address of the table slot, so the call can put another scene pointer there.
        scene_set_channel(index, value, 0, nullptr, &cue_table[cue]);
    }

    static int in_cue(int cue, int index) // -1 = none
    {
        // The cue must exist already, because its table entry is dereferenced. -1 says only that
        // the cue has no entry for this channel.
        const ChannelEntry *entry =
            channel_entry_find(cue_table[cue]->channels, cue_table[cue]->channel_count, uint32_t(index));
        return entry ? entry->value : -1;
    }
};
