/*
 * Turns the lines of a USITT file into heads, cues, groups and submaster stacks in the show's own
 * tables. usitt_import cuts a line into tokens, writes them to the trace and hands them to a
 * UsittShow, which splits them into keywords with their numbers. CUE, GROUP and SUB open
 * something, and the CHAN, TEXT, UP and DOWN that follow add to it until end_context closes it.
 * finish has to come after the last line, since it closes what is still open and announces the
 * changes.
 */
#include "engine/console/import/usitt_import.h"

#include <cstring>
#include <map>
#include <string>

#include "engine/console/commands/addressing.h"
#include "engine/console/import/text_file.h"
#include "engine/console/import/usitt_tokens.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/external_heads.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"

namespace
{

using Tokens = std::span<const UsittToken>;

constexpr int FIRST_PAGE = 1, CUE_PLAYBACK = 0;

bool is_number(const UsittToken &token)
{
    return token.type == USITT_DECIMAL || token.type == USITT_HEXADECIMAL;
}

// A decimal number is a percentage, so 50 gives 127 once the fraction of 127.5 is cut. A
// hexadecimal one is the level itself, so H80 gives 128.
int level_of(const UsittToken &token)
{
    return int(std::min(token.type == USITT_DECIMAL ? token.value * 255 / 100 : token.value, 255.0f));
}

// Seconds into the show's time units: 2.5 gives 83. A time that the line leaves out counts as 0,
// and the cap keeps a long one within 16 bits.
uint16_t time_of(Tokens numbers, size_t n)
{
    constexpr float units_in_second = 33.3333f;
    return n < numbers.size() ? uint16_t(std::min(numbers[n].value * units_in_second, 65535.0f)) : 0;
}

// A line without tokens gets an empty row, so that row n of the trace belongs to line n of the
// file.
void write_trace(FILE *file, Tokens tokens)
{
    for (const UsittToken &token : tokens) {
        if (is_number(token))
            fprintf(file, token.type == USITT_DECIMAL ? "%i," : "H%i,", int(token.value));
        else
            fprintf(file, "%s,", token.type < USITT_KEYWORDS ? usitt_keywords[token.type] : token.text);
    }
    fputc('\n', file);
}

void set_times(Scene &cue, std::initializer_list<TimeWord> words, uint16_t time)
{
    for (TimeWord word : words)
        cue.time_words[word] = time;
}

// The state of one attempt. At most one of cue and group is set at a time, because end_context
// runs before either is begun.
class UsittShow
{
public:
    explicit UsittShow(int flags) : flags(flags) {}

    void read_line(Tokens tokens)
    {
        // The numbers up to the next keyword belong to the one before them: "CUE 5 UP 3 DOWN 2"
        // makes three calls, with 5, 3 and 2. Numbers ahead of the first keyword are passed over.
        for (size_t i = 0; i < tokens.size() && !full; ++i) {
            if (is_number(tokens[i]))
                continue;
            const Tokens rest = tokens.subspan(i + 1);
            read_keyword(tokens[i].type, {rest.begin(), std::ranges::find_if_not(rest, is_number)}, rest);
        }
    }

    void finish()
    {
        end_context();
        announce_stack(cue_stack);
        show_mark_changed();
        host_show_changed();
        pal_update_all_attr_masks();
        rebuildDmxMap();
        head_names_refresh();
    }

    bool failed = false;
    bool full = false; // no id is left for another cue

private:
    void read_keyword(uint32_t keyword, Tokens numbers, Tokens rest)
    {
        // Done ahead of the checks below, so that a CUE or SUB that comes to nothing still closes
        // the one before it and its levels can't land there.
        if (keyword == USITT_CUE || keyword == USITT_GROUP || keyword == USITT_SUB ||
            keyword == USITT_MAKER_PRIMARY)
            end_context();
        if (keyword == USITT_PATCH)
            read_patch(numbers);
        // After a failure no more cues and groups are made: usitt_import_file reads the file a second time,
        // and would make them twice.
        if (!(flags & USITT_CUE_DATA) || failed)
            return;
        if (keyword == USITT_TEXT && !rest.empty())
            read_text(rest[0].text);
        if (numbers.empty())
            return;
        if (keyword == USITT_CUE)
            begin_cue(numbers[0].value);
        else if (keyword == USITT_GROUP)
            begin_group(int(numbers[0].value));
        else if (keyword == USITT_SUB)
            begin_submaster(int(numbers[0].value), numbers.size() > 1 ? int(numbers[1].value) : FIRST_PAGE);
        else if (keyword == USITT_CHAN)
            read_levels(numbers);
        else if (keyword == USITT_UP && cue && !submaster)
            read_up(*cue_table[cue], numbers);
        else if (keyword == USITT_DOWN && cue)
            read_down(*cue_table[cue], numbers);
    }

    // A page, then channel, dimmer and level in threes.
    void read_patch(Tokens numbers)
    {
        // With the numbers 1 5 12 100 5 40 100, channel 5 gets dimmer 12 and then dimmer 40. The
        // level isn't used, and an incomplete three at the end is dropped. patch_seen is set even
        // for a channel or dimmer out of range.
        for (size_t i = 1; i + 2 < numbers.size(); i += 3) {
            const int number = int(numbers[i].value), dimmer = int(numbers[i + 1].value);
            patch_seen = true;
            if (number >= 1 && number <= HEAD_NUMBER_MAX && chan_valid(dimmer))
                patch_dimmer(number, dimmer);
        }
    }

    // A channel may drive several dimmers. The further ones repeat its head.
    void patch_dimmer(int number, int dimmer)
    {
        DimmersOfChannel &dimmers = dimmers_of[number];
        if (!dimmers.first) {
            patch_external_head(number, dimmer, "Generic_Dimmer", 1, "Dimmer", 0, 0);
            const HeadRecord *head = head_patched_record(dimmer);
            // Looked up because the patching may have failed. first then stays 0, and the
            // channel's next dimmer gets another try at being its head.
            dimmers.first = head && int(head->head_number) == number ? dimmer : 0;
        } else if (dimmer != dimmers.first && patch_slots_usable(dimmer, 1) &&
                   patch_clear_slots(dimmer, 1, dimmer, dimmer)) {
            if (!dimmers.further.empty())
                dimmers.further += '+';
            dimmers.further += std::to_string(dimmer);
            patch_multi_address(dimmers.first, dimmers.further.c_str());
        }
    }

    // Makes the current cue. Without a number its step gets the stack's next one.
    void add_step(int stack_id, float number)
    {
        // Stack 0 means that none could be made. It is handled like running out of cue ids: full
        // ends the reading of the file.
        const int id = stack_id ? cue_next_free_id(1) : 0;
        if (!id || !(cue_table[id] = alloc_scene(id, 0, 0))) {
            full = failed = true;
            return;
        }
        // stack_add_cue gets the number by way of the command line, whose present content is put
        // aside until cmd_pop.
        cmd_push_clear();
        if (number)
            cmd_set_text(QString::asprintf("%2.2f", number).toLatin1());
        const bool added = stack_add_cue(stack_id, id, 0);
        cmd_pop();
        if (!added) {
            // The table entry is emptied as well and cue stays 0, so the lines that belong to this
            // cue have no effect.
            free_scene(std::exchange(cue_table[id], nullptr));
            return;
        }
        cue = id;
    }

    static StackStep &current_step(int id) { return stack_table[id]->steps[stack_table[id]->current_step]; }

    static int new_stack_on(int page, int playback)
    {
        const int id = cue_stack_next_free_id(1);
        return id && stack_create(id) && pb_assign_stack(page, playback, id) ? id : 0;
    }

    static void announce_stack(int id)
    {
        if (!id)
            return;
        stack_set_chase(stack_table[id], 0, 0); // only now: a stack gets new defaults with its second step
        stack_announce(stack_table[id]);
        for (int playback = 0; playback < PLAYBACK_COUNT; ++playback)
            if (pb_stack(playback) == stack_table[id])
                host_playback_stack_changed(playback, stack_table[id], 0);
    }

    void begin_cue(float number)
    {
        // A failure here stops the cues and groups, but PATCH lines are still read to the end of
        // the file, so that a second attempt finds their heads.
        failed = number && (flags & USITT_PATCH_FIRST) && !patch_seen;
        if (!number || failed)
            return;
        if (!cue_stack)
            cue_stack = new_stack_on(FIRST_PAGE, CUE_PLAYBACK);
        add_step(cue_stack, number);
    }

    // A group that exists already is left as it is. group then stays 0, and the CHAN and TEXT
    // lines that follow are passed over.
    void begin_group(int id)
    {
        if (group_id_valid(id) && !group_table[id] && (group_table[id] = alloc_group(id, 0)))
            group = id;
    }

    // The first playback of the first page is left to the cues.
    void begin_submaster(int number, int page)
    {
        // On the first page submaster 1 goes to playback 1, on page 2 to playback 0. Where a
        // playback already has a stack, that stack stays and the submaster is left out.
        const int playback = page == FIRST_PAGE ? number : number - 1;
        if (number < 1 || playback >= PLAYBACK_COUNT || page > PAGE_MAX ||
            page_table[page].playbacks[playback].stack)
            return;
        submaster = new_stack_on(page, playback);
        add_step(submaster, 0);
    }

    void read_levels(Tokens numbers)
    {
        patch_rebuild_if_changed();
        // The numbers are pairs of channel and level. A group takes the heads and ignores the
        // levels. In a cue, a head without an intensity channel gets the level at its own index.
        for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
            const auto number = uint32_t(numbers[i].value);
            const int head =
                number <= HEAD_NUMBER_MAX && head_number_index[number] ? head_index_of(number) : 0;
            const int intensity = head_value_channel(head, ATTRIB_INTENSITY);
            if (head && group)
                group_append_head(group, head);
            else if (head && cue)
                scene_set_channel(intensity ? intensity : head, level_of(numbers[i + 1]), 0, nullptr,
                                  &cue_table[cue]);
        }
    }

    static void read_up(Scene &scene, Tokens numbers)
    {
        const uint16_t fade = time_of(numbers, 0);
        // While the cue has no fade yet, position, colour and beam take this one whatever they
        // hold. With a later UP, those that are 0 stay 0.
        const bool first_fade = !scene.time_words[TIME_LONGEST_FADE];
        set_times(scene, {TIME_FADE_HTP_IN, TIME_FADE_FX_IN}, fade);
        for (TimeWord word : {TIME_FADE_POSITION, TIME_FADE_COLOUR, TIME_FADE_BEAM})
            if (first_fade || scene.time_words[word])
                scene.time_words[word] = fade;
        set_times(
            scene,
            {TIME_DELAY_HTP_IN, TIME_DELAY_POSITION, TIME_DELAY_COLOUR, TIME_DELAY_BEAM, TIME_DELAY_FX_IN},
            time_of(numbers, 1));
        cue_update_times(&scene);
    }

    // Sets has_down, which keeps end_context from writing the in times over the out times read
    // here.
    void read_down(Scene &scene, Tokens numbers)
    {
        set_times(scene, {TIME_FADE_HTP_OUT, TIME_FADE_FX_OUT}, time_of(numbers, 0));
        set_times(scene, {TIME_DELAY_HTP_OUT, TIME_DELAY_FX_OUT}, time_of(numbers, 1));
        cue_update_times(&scene);
        has_down = true;
    }

    // All 16 bytes are copied, so the name fields must have at least that size. A submaster's text
    // names both its cue and its stack, while a cue's text goes to its step in the cue stack.
    void read_text(const char (&text)[16]) const
    {
        if (group) {
            group_set_name(*group_table[group], text);
        } else if (cue && submaster) {
            memcpy(cue_table[cue]->name, text, sizeof text);
            memcpy(stack_table[submaster]->name, text, sizeof text);
        } else if (cue) {
            memcpy(current_step(cue_stack).name, text, sizeof text);
        }
    }

    void end_context()
    {
        if (Scene *scene = cue ? cue_table[cue] : nullptr) {
            // A cue without a DOWN line goes out with the times it comes in with. They must be
            // copied before cue_update_times and cue_announce, which need the final times.
            if (!has_down) {
                set_times(*scene, {TIME_FADE_HTP_OUT, TIME_FADE_FX_OUT}, scene->time_words[TIME_FADE_HTP_IN]);
                set_times(*scene, {TIME_DELAY_HTP_OUT, TIME_DELAY_FX_OUT},
                          scene->time_words[TIME_DELAY_HTP_IN]);
            }
            cue_update_times(scene);
            cue_announce(scene);
        }
        if (group)
            sync_group_changed(group_table[group]);
        announce_stack(submaster);
        cue = group = submaster = 0;
        has_down = false;
    }

    struct DimmersOfChannel {
        int first = 0;
        std::string further; // a text such as "12+40", for patch_multi_address
    };

    const int flags;
    std::map<int, DimmersOfChannel> dimmers_of;
    int cue_stack = 0;
    int cue = 0, group = 0, submaster = 0; // what the lines speak of now; a submaster has a cue, too
    bool has_down = false;
    bool patch_seen = false;
};

} // namespace

int usitt_import(const char *path, int flags)
{
    const std::optional<QStringList> lines = import_read_lines(path);
    if (!lines)
        return 0;
    ReplaceFile trace("usitt.csv");
    UsittShow show(flags);
    std::vector<UsittToken> tokens(USITT_MAX_TOKENS);
    for (int i = 0; i < lines->size() && !show.full; ++i) {
        const bool binary = import_line_is_binary(lines->at(i));
        if (binary)
            cmd_messagef2(1, "Line %i skipped: not text", i + 1);
        // The UTF-8 copy lasts just for this statement; the tokens carry their texts in
        // themselves. A binary line goes on with no tokens and so keeps its row in the trace.
        const int count = binary ? 0 : usitt_tokenise_line(lines->at(i).toUtf8().data(), tokens.data());
        if (count < 0) {
            snprintf(engine_message_text, sizeof engine_message_text, "Too many arguments line %i", i + 1);
            show.failed = false; // a second attempt would end here too, with everything before it doubled
            break;
        }
        if (trace.stream())
            write_trace(trace.stream(), {tokens.data(), size_t(count)});
        show.read_line({tokens.data(), size_t(count)});
    }
    show.finish();
    if (trace.stream())
        trace.finish();
    return !show.failed;
}

// The second attempt drops USITT_PATCH_FIRST, so a cue ahead of the patch doesn't fail it again.
// It isn't made when the caller wanted just the patch.
int usitt_import_file(const char *path, int flags)
{
    // A second attempt without a free cue id would make no cue, but take the first attempt's stack off its
    // playback.
    return usitt_import(path, flags) ||
           ((flags & USITT_CUE_DATA) && cue_next_free_id(1) && usitt_import(path, USITT_CUE_DATA));
}
