/*
 * Carries a cue stack between memory and its record in the show file. The same field templates
 * serve both directions: with a FieldReader they fill the stack, with a FieldWriter they put it
 * out, so one order of fields holds for both. A reader fills a new stack, converts the options of
 * older versions and only then puts the result into stack_table, either as a new entry or by a
 * swap with the stack already there. The steps have to be read before the closing fields, which
 * run through the same step array again for texts and timecodes.
 */
#include "engine/showfile/records/stack_record.h"

#include <vector>

#include "engine/foundation/time/time_units.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/showfile/records/scene_fields.h"
#include "engine/showfile/show_file.h"

namespace
{

// The steps of a stack, as the fields behind them see them.
struct Steps {
    // Points into the stack's own array, so texts and timecodes read through it land in the stack
    // itself.
    StackStep *first;
    int count;

    StackStep *begin() const { return first; }
    StackStep *end() const { return first + count; }
};

// ---- The fields ----

template <typename Fields> void step_fields(Fields &fields, StackStep &step)
{
    // The field has 16 bits, so a longer time is written as the greatest value that fits: 70000
    // becomes 65535, where a plain cut would leave 4464.
    auto wait = uint16_t(std::min<uint32_t>(step.chase_time, UINT16_MAX));
    fields.hex(step.links[0]);
    fields.hex(step.links[1]);
    fields.hex(step.cue);
    fields.hex(wait);
    fields.hex(step.settings);
    fields.number(step.number);
    fields.text(step.name);
    fields.line_end();
    // Only a reader takes the value back. While writing, the step is part of the live show, and
    // storing the limited wait there would shorten its chase time.
    step.chase_time = Fields::reading ? wait : step.chase_time;
}

// Two texts of each step, when any step has one.
template <typename Fields> void step_texts(Fields &fields, Steps steps, int first)
{
    // A writer works this out from the steps; a reader computes it too, but the field replaces it
    // with the value in the file. With 0 no texts follow, and the reader must not look for them.
    uint16_t any = std::any_of(steps.begin(), steps.end(), [&](const StackStep &step) {
        return step.texts[first] || step.texts[first + 1];
    });
    fields.hex(any);
    if (!any)
        return;
    for (StackStep &step : steps) {
        fields.text_block(step.texts[first]);
        fields.text_block(step.texts[first + 1]);
        fields.line_end();
    }
}

template <typename Fields> void timecode_fields(Fields &fields, CueStack &stack, Steps steps)
{
    if (fields.since(FV_KESTO_TIMECODE)) {
        fields.line_end();
        fields.hex(stack.timecode_settings);
        for (uint16_t &word : stack.timecode_words)
            fields.hex(word);
        fields.line_end();
        for (StackStep &step : steps) {
            fields.hex(step.timecode);
            fields.line_end();
        }
    }
    // When the file is older than a field, the reader takes nothing for it and the stack keeps the
    // value it had before.
    if (fields.since(18))
        fields.hex(stack.word11);
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(stack.icon);
}

template <typename Fields> void option_fields(Fields &fields, CueStack &stack, Steps steps)
{
    if (fields.since(FV_KESTO_RATE_SPEED)) {
        fields.hex(stack.rate);
        fields.hex(stack.fx_rate);
        fields.hex(stack.extra_options);
    }
    fields.line_end();
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(stack.change_count);
    if (fields.since(FV_KESTO_GROUP_MASTERS)) {
        fields.hex(stack.more_options);
        fields.hex(stack.group);
    }
    if (fields.since(FV_KESTO_AUDIO_CUE)) {
        // The second pair, texts 2 and 3. closing_fields has dealt with texts 0 and 1 earlier in
        // the record.
        step_texts(fields, steps, 2);
        fields.line_end();
        fields.hex(stack.audio_channel);
    }
    if (fields.since(64))
        fields.hex(stack.audio_level);
}

// The line ends stand outside the version checks, so they are passed for every version, even where
// no field comes between them.
template <typename Fields> void audio_fields(Fields &fields, CueStack &stack)
{
    fields.line_end();
    if (fields.since(FV_KESTO_CUE_STACK_COL_TAG))
        fields.hex(stack.colour_tag);
    if (fields.since(FV_KESTO_CUE_STACK_CHASE_FLAGS))
        fields.hex(stack.chase_flags);
    if (fields.since(FV_KESTO_CUE_STACK_AUDACITY)) {
        fields.number(stack.audio_start);
        fields.text(stack.audio_file);
    }
    fields.line_end();
    if (fields.since(FV_KESTO_CONTROL_TYPES)) {
        fields.hex(stack.control_type);
        fields.hex(stack.control_parameters[0]);
        fields.hex(stack.control_parameters[1]);
        fields.hex(stack.encoder_mode);
    }
    fields.line_end();
    if (fields.since(FV_KESTO_STACK_AUDIO_TC_OFFSET)) {
        fields.hex(stack.timecode_offset);
        fields.hex(stack.loop_in);
        fields.hex(stack.loop_out);
    }
    if (fields.since(FV_KESTO_STACK_AUDIO_METADATA))
        fields.text(stack.audio_uuid);
}

// The order of the checks is the order in the record. A file of version 131 gives word33, while
// word34 to word38 keep what the new stack had.
template <typename Fields> void last_fields(Fields &fields, CueStack &stack)
{
    if (fields.since(FV_KESTO_STACK_BEAT_LOOP_LENGTH))
        fields.hex(stack.beat_loop);
    if (fields.since(FV_KESTO_TAP_MASTERS))
        fields.hex(stack.speed_master);
    if (fields.since(130))
        fields.hex(stack.word33);
    if (fields.since(133))
        fields.hex(stack.word34);
    if (fields.since(136)) {
        fields.hex(stack.word35);
        fields.id(stack.word36);
        fields.hex(stack.word37);
        fields.hex(stack.word38);
    }
}

// Everything behind the steps and the override list.
template <typename Fields> void closing_fields(Fields &fields, CueStack &stack, Steps steps)
{
    if (fields.since(FV_KESTO_CS_MACROS))
        step_texts(fields, steps, 0);
    timecode_fields(fields, stack, steps);
    option_fields(fields, stack, steps);
    // The version that brought the first pair of step texts also brought the macros, but these
    // stand behind the option fields and cannot be joined to the block above.
    if (fields.since(FV_KESTO_CS_MACROS)) {
        const auto macro = [&](auto &value) { fields.hex(value); };
        counted_fields(fields, stack.macros, 4, macro);
    }
    audio_fields(fields, stack);
    last_fields(fields, stack);
}

// ---- Reading ----

void read_period(FieldReader &fields, ChaseTiming &chase)
{
    // Newer files hold the period as it is used. Older ones hold it in two fields, the fraction
    // before the whole part.
    if (fields.since(FV_KESTO_CHASE_MTICKS)) {
        fields.hex(chase.period);
        fields.skip(); // skips the same time in show units
        return;
    }
    uint16_t fraction = 0, whole = 0;
    fields.hex(fraction);
    fields.hex(whole);
    fraction &= 0xf;
    // The fraction of such a file is brought to sixteenths: 3 quarters become 12.
    if (!fields.since(FV_KESTO_QUAD_CHASE_RES))
        fraction *= 4; // quarters
    // With a whole part of 2 and a fraction of 12 the sum is 2 * 16 + 12 = 44 sixteenths, which
    // are then scaled to the period.
    chase.period = uint32_t(scale_16_period_permille(whole * 16u + fraction));
}

// Collects the steps before allocating, so that the array fits the number really read when the
// record ends early. Having no steps is a success; 0 is returned only when the allocation fails.
int read_steps(FieldReader &fields, CueStack &stack, int count)
{
    std::vector<StackStep> steps;
    for (int i = 0; i < count && fields.more(); ++i)
        step_fields(fields, steps.emplace_back());
    if (steps.empty())
        return 1;
    stack.steps = alloc_stack_steps(uint32_t(steps.size()));
    if (!stack.steps)
        return 0;
    stack.step_count = uint16_t(steps.size());
    for (size_t i = 0; i < steps.size(); ++i) {
        StackStep &step = steps[i];
        // The assignment below overwrites the whole slot, so its index and serial are first
        // carried over into the step that was read.
        step.index = stack.steps[i].index;
        step.serial = stack.steps[i].serial;
        // Links must stay within the steps that were read. With 5 steps, a link to 7 becomes 0 in
        // links[0] and 4, the last step, in links[1].
        if (step.links[0] >= stack.step_count)
            step.links[0] = 0;
        if (step.links[1] >= stack.step_count)
            step.links[1] = uint16_t(stack.step_count - 1);
        // A step must not name a cue that does not exist, so the cue table has to be filled by
        // now. The range test comes first because the number from the file is used as an index.
        if (step.cue > CUE_MAX || !cue_table[step.cue])
            step.cue = 0;
        stack.steps[i] = step;
    }
    return 1;
}

int read_overrides(FieldReader &fields, CueStack &stack)
{
    std::vector<ChannelEntry> overrides;
    uint32_t count = 0;
    fields.hex(count);
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint32_t channel = 0, value = 0;
        fields.hex(channel);
        fields.hex(value);
        // The low 8 bits are the value and the 16 above them the palette, as write_overrides packs
        // them: 0x01237F gives 0x7F and 0x0123. Both fields have been read by now, so dropping an
        // invalid channel does not shift the next pair.
        if (chan_valid(channel))
            overrides.push_back({channel, uint8_t(value), 0, uint16_t(value >> 8)});
    }
    if (overrides.empty())
        return 1;
    // Sized by the entries that were kept, not by the count in the file.
    stack.overrides = alloc_override(uint32_t(overrides.size()));
    if (!stack.overrides)
        return 0;
    stack.override_count = uint32_t(overrides.size());
    std::copy(overrides.begin(), overrides.end(), stack.overrides);
    return 1;
}

// Sets the options that came after the file's version to fixed values, whatever bits the file had
// in their place. It needs stack.options to be read already.
void convert_options(CueStack &stack)
{
    if (show_file_version < FV_KESTO_RELEASE)
        stack.options &= ~STACK_RELEASE_OPTION;
    if (show_file_version < FV_KESTO_HTP_FADER)
        stack.options |= STACK_HTP_FADER;
    if (show_file_version < FV_KESTO_GROUP_MASTERS)
        stack.options &= ~STACK_GROUP_MASTER_OPTIONS;
}

// Must run after closing_fields, which reads more_options. In files from before the group masters
// that field is absent, so all four class bits are set.
void convert_more_options(CueStack &stack)
{
    constexpr uint32_t classes = 0xf00;
    constexpr uint32_t split_option = 0x8000000, its_two_successors = 0xc000000;
    if (show_file_version < FV_KESTO_GROUP_MASTERS)
        stack.more_options = classes;
    else if (show_file_version < FV_CURRENT && stack.options & split_option)
        stack.more_options |= its_two_successors;
    // Only a stack with none of the four class bits gets them all; 0x100 stays as it is.
    if (show_file_version < FV_KESTO_STACK_DEF_OPTIONS3 && !(stack.more_options & classes))
        stack.more_options |= classes;
}

int read_stack(FieldReader &fields, CueStack &stack)
{
    uint16_t has_overrides = 0, step_count = 0;
    fields.text(stack.name);
    fields.hex(has_overrides);
    fields.hex(step_count);
    fields.hex(stack.options);
    convert_options(stack);
    read_period(fields, stack.chase);
    chase_time_fields(fields, stack.chase);
    cue_times_summarise(stack.chase.times);
    // The overrides follow the steps in the record, so the order of the two calls matters. After a
    // 0 the caller frees the partly filled stack.
    if (!read_steps(fields, stack, step_count) || (has_overrides && !read_overrides(fields, stack)))
        return 0;
    closing_fields(fields, stack, {stack.steps, stack.step_count});
    // A stack that was read has a change count of at least 1, also when its file is too old to
    // hold one.
    stack.change_count = std::max(stack.change_count, 1u);
    stack.word35 &= 0xffff; // the file has only the low 16 bits
    convert_more_options(stack);
    return 1;
}

// Puts the read stack into the old record, to which playbacks point. What runs there goes on.
void replace_contents(CueStack &stack, CueStack &read)
{
    // The new stack may be shorter: one that stood at step 7 goes on at step 0 when only 5 steps
    // were read.
    read.current_step = stack.current_step < read.step_count ? stack.current_step : 0;
    read.flags = stack.flags;
    read.on_playback = stack.on_playback;
    read.sync_state = stack.sync_state;
    std::copy(std::begin(stack.encoder_levels), std::end(stack.encoder_levels), read.encoder_levels);
    // The record in the table keeps its address and takes over the new arrays. The old arrays pass
    // to `read`, which the caller then frees.
    std::swap(stack, read);
}

// ---- Writing ----

void write_overrides(FieldWriter &fields, const CueStack &stack)
{
    constexpr uint32_t per_line = 20;
    if (!stack.overrides) {
        fields.put("0000"); // no field of its own: it leads the number that follows
        return;
    }
    fields.shortest_hex(stack.override_count);
    for (uint32_t i = 0; i < stack.override_count; ++i) {
        const ChannelEntry &entry = stack.overrides[i];
        fields.shortest_hex(entry.channel);
        // Six digits hold palette and value together: palette 0x0012 with value 0xFF is packed as
        // 0x0012FF.
        fields.hex(uint32_t(entry.palette) << 8 | entry.value, 6);
        if (i % per_line == per_line - 1)
            fields.line_end();
    }
}

} // namespace

// Changes the table entry only after the whole record has been read, so a failure leaves an
// existing stack in place. Id 0 is refused like one beyond STACK_MAX.
int show_read_cue_stack(FILE *file, int replace)
{
    FieldReader fields(file);
    uint16_t id = 0;
    fields.hex(id);
    if (!id || id > STACK_MAX) {
        rf_report_error("Stack ID out of range");
        return 0;
    }
    if (stack_table[id] && !replace) {
        rf_report_error("Stack already allocated");
        return 0;
    }
    CueStack *read = alloc_stack(id);
    if (!read || !read_stack(fields, *read)) {
        free_stack(read);
        return 0;
    }
    if (stack_table[id]) {
        replace_contents(*stack_table[id], *read);
        free_stack(read);
    } else {
        stack_table[id] = read;
    }
    // Goes through the table because `read` has been freed when an existing stack was replaced.
    stack_update_flags(stack_table[id]);
    stack_step_offsets(stack_table[id]);
    snprintf(load_progress_text, sizeof load_progress_text, "Loaded Cue Stack CS%i", id);
    return 1;
}

int show_read_cue_stack_checked(FILE *file, int replace)
{
    // The 1 reports success although nothing is read from the record.
    return show_file_version < FV_KESTO ? 1 : show_read_cue_stack(file, replace);
}

int show_write_cue_stack(FILE *file, const CueStack *stored)
{
    if (!stored || !stored->id || stored->flags & CHANGE_NEVER_SAVED)
        return 0;
    // The field templates need a stack they may change. The copy is shallow: clearing its
    // overrides pointer leaves the stored stack alone, but the steps are still those of the show.
    CueStack stack = *stored;
    if (!stack.override_count) // the array remains when the last override is removed
        stack.overrides = nullptr;
    const Steps steps = {stack.steps, stack.step_count};

    FieldWriter fields(file);
    fields.put("C,");
    fields.hex(stack.id);
    fields.text(stack.name);
    fields.hex(uint16_t(stack.overrides != nullptr));
    fields.hex(stack.step_count);
    fields.hex(stack.options);
    fields.line_end();
    fields.hex(stack.chase.period);
    // read_period skips this second form of the period, but it has to be there to keep the later
    // fields in place.
    fields.hex(units_of_ms(stack.chase.period));
    chase_time_fields(fields, stack.chase);
    for (StackStep &step : steps)
        step_fields(fields, step);
    write_overrides(fields, stack);
    closing_fields(fields, stack, steps);
    fields.end_record();
    return 1;
}

int show_write_cue_stacks_from(FILE *file, int first_id, int count)
{
    for (int id = std::max(first_id, 1); id <= STACK_MAX; ++id) {
        const CueStack *stack = stack_table[id];
        if (!stack || stack->id != id)
            continue;
        show_write_cue_stack(file, stack);
        // With a count of 2 from id 5 and stacks at 5, 8 and 9, the stacks 5 and 8 are written and
        // 9 is returned. A count of 0 still handles one stack, and one that show_write_cue_stack
        // refuses counts too.
        if (--count <= 0)
            return id + 1;
    }
    return STACK_MAX + 1;
}
