/*
 * Writes and reads a cue in a shorter form that leaves out what the reader can work out again:
 * channel numbers that follow each other, values and times that repeat those of a similar channel,
 * and FX parts that follow from their channels. The writer decides what to leave out by imitating
 * the reader, so find_marked and fill_repeated, and parts_follow and lay_out_parts, have to stay
 * in step. Both directions use one shared set of templates, which must be cleared before each pass
 * over the channels. FX timing is stored only in its exact form.
 */
#include "engine/showfile/records/cue_reduced_record.h"

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/palettes.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/reduce_templates.h"
#include "engine/showfile/records/scene_draft.h"
#include "engine/showfile/show_file.h"

namespace
{

// Channels are stored in runs: a channel that follows the last one is an empty field.
class ChannelRun
{
public:
    // Channels 5, 6, 7 and 9 become 5, two empty fields and 9. The first channel is written in
    // full, as there is none before it to follow.
    void write(FieldWriter &fields, uint32_t channel)
    {
        if (last && channel == last + 1)
            fields.put(",");
        else
            fields.shortest_hex(channel);
        last = channel;
    }

    // The next channel; 0 when this engine doesn't have it.
    uint32_t read(FieldReader &fields)
    {
        uint32_t channel = 0;
        fields.hex(channel);
        if (!channel && last)
            channel = last + 1;
        // After a channel this engine lacks, the run is broken: the empty fields that follow also
        // give 0, until a number is written out again.
        last = chan_valid(channel) ? channel : 0;
        return last;
    }

private:
    // 0 while there is no channel to continue from.
    uint32_t last = 0;
};

// ---- Which channels differ from their like ----

ChannelTime time_of(const Scene &scene, uint32_t place)
{
    // Places beyond the stored times count as having a time of all zeros, so callers needn't
    // check.
    return place < scene.time_count ? scene.times[place] : ChannelTime();
}

bool same_time(const ChannelTime &a, const ChannelTime &b)
{
    return a.delay == b.delay && a.fade == b.fade && a.flags == b.flags;
}

bool repeats(const ChannelEntry &entry, const ChannelTime &time, const ReduceTemplate &like)
{
    // A channel that refers to a palette has the palette's value, so only the reference is compared.
    const bool same_value = entry.palette & PALETTE_REF || entry.value == like.entry.value;
    // The times have to match as well: a channel with the same value but another fade is written
    // in full.
    return entry.palette == like.entry.palette && same_value && same_time(time, like.time);
}

// The places of the channels that are written in full.
std::vector<uint32_t> find_marked(const Scene &scene)
{
    std::vector<uint32_t> marked;
    // The templates are shared, so those of the last scene would otherwise count as similar
    // channels here.
    reduce_templates_clear();
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        const ChannelEntry &entry = scene.channels[i];
        const ChannelTime time = time_of(scene, i);
        // A channel that is left out reads back as 0 when no similar channel came before. So a new, empty
        // template is right for a channel that holds 0.
        ReduceTemplate *like = reduce_template_of(entry.channel);
        // A channel without a template can't be worked out by the reader, so it is always marked.
        if (like && repeats(entry, time, *like))
            continue;
        if (like) {
            // The template follows the last channel that was marked, just as it does in the
            // reader. Four similar channels at 50, 50, 80, 80 mark the first and the third.
            like->entry = entry;
            like->time = time;
        }
        marked.push_back(i);
    }
    return marked;
}

// ---- FX instances ----

template <typename Fields> void reduced_instance_fields(Fields &fields, WaveInst &instance)
{
    fields.hex(instance.settings);
    fields.hex(instance.size);
    exact_timing_fields(fields, instance);
    instance_run_fields(fields, instance);
    instance_value_fields(fields, instance);
    instance_palette_fields(fields, instance);
    fields.line_end();
}

// The channel isn't among the fields, because the channels of all parts come before as a list of
// their own.
template <typename Fields> void part_fields(Fields &fields, WavePart &part)
{
    fields.line_end();
    fields.shortest_hex(part.flags);
    fields.shortest_hex(part.size);
    fields.shortest_hex(part.period);
    fields.shortest_hex(part.proportion);
    fields.shortest_hex(part.offset);
}

bool same_head(uint32_t a, uint32_t b, bool groups)
{
    // With groups the numbers aren't channels and mustn't be looked up in the head table. The same
    // goes for channels that aren't valid. In both cases only equal numbers match.
    if (groups || !chan_valid(a) || !chan_valid(b))
        return a == b;
    const HeadRecord &first = head_table[a];
    const HeadRecord &second = head_table[b];
    return first.head_number == second.head_number && first.element == second.element;
}

// Sets the fields of the parts that follow from the instance and from their channels.
void lay_out_parts(WaveInst &instance)
{
    constexpr int everything = 0xf6ff;
    const bool groups = instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
    // Marks the first part of each head: for parts on heads 1, 1 and 2 these are the first and the
    // third.
    for (uint32_t i = 0; i < instance.part_count; ++i)
        if (!i || !same_head(instance.parts[i - 1].channel, instance.parts[i].channel, groups))
            instance.parts[i].flags |= WAVE_PART_FIRST;
    fxi_prepare_checked(&instance, everything);
    // The layout is done, so the request for it is taken back.
    instance.run_flags &= uint16_t(~WAVE_RUN_LAY_OUT);
}

bool same_part(const WavePart &a, const WavePart &b)
{
    return a.flags == b.flags && a.size == b.size && a.period == b.period && a.proportion == b.proportion &&
           a.offset == b.offset;
}

// Whether a reader would lay the parts out as they are.
bool parts_follow(const WaveInst &instance)
{
    // A direction or spread set by the user can't be derived from the channels, so such parts are
    // written out.
    if (instance.settings2 & (WAVE_INST_SETTINGS2_USER_DIR | WAVE_INST_SETTINGS2_USER_SPREAD))
        return false;
    // Starts from nothing but the channels, as a reader would. The copy gets its own parts, so
    // that laying them out doesn't touch those of the instance it is compared with.
    std::vector<WavePart> parts(instance.part_count);
    for (uint32_t i = 0; i < instance.part_count; ++i)
        parts[i].channel = instance.parts[i].channel;
    WaveInst like = instance;
    like.parts = parts.data();
    lay_out_parts(like);
    return std::equal(parts.begin(), parts.end(), instance.parts, same_part);
}

void write_reduced_instance(FieldWriter &fields, WaveInst &instance)
{
    constexpr uint32_t per_line = 20;
    instance.settings = settings_in_file(instance);
    fields.hex(wave_stored_id(*instance.wave));
    fields.shortest_hex(instance.part_count);
    reduced_instance_fields(fields, instance);
    for (uint32_t i = 0; i < instance.part_count; ++i) {
        fields.shortest_hex(instance.parts[i].channel);
        if (i % per_line == per_line - 1)
            fields.line_end();
    }
    fields.line_end();
    // A count of 0 tells the reader to lay the parts out itself. The channels were written above
    // in either case.
    const uint32_t count = parts_follow(instance) ? 0 : instance.part_count;
    fields.shortest_hex(count);
    for (uint32_t i = 0; i < count; ++i)
        part_fields(fields, instance.parts[i]);
    fields.line_end();
}

std::vector<WavePart> read_part_channels(FieldReader &fields, const WaveInst &instance, uint32_t count)
{
    const bool groups = instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
    std::vector<WavePart> parts;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        WavePart part = {};
        fields.hex(part.channel);
        // The part stays in the list with channel 0, since the values that may follow are matched
        // by place. Group numbers aren't checked as channels.
        if (!groups && !chan_valid(part.channel))
            part.channel = 0;
        parts.push_back(part);
    }
    return parts;
}

void read_part_values(FieldReader &fields, WaveInst &instance)
{
    uint32_t count = 0;
    fields.hex(count);
    if (!count) {
        // Only asks for the layout, which waits until the type fields have been read; these come
        // after the last instance.
        instance.run_flags |= WAVE_RUN_LAY_OUT;
        return;
    }
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        // Values beyond the parts that were read go into a throwaway, so the next fields stay in
        // step.
        WavePart passed_over = {};
        part_fields(fields, i < instance.part_count ? instance.parts[i] : passed_over);
    }
    instance_mark_parts(instance);
}

int read_instance(FieldReader &fields, SceneDraft &draft)
{
    uint16_t wave = 0;
    uint32_t part_count = 0;
    fields.hex(wave);
    fields.hex(part_count);
    // Without a translation table the wave ids of the file are those of the show.
    WaveInst instance = scene_start_instance(wave, nullptr);
    if (!instance.wave)
        return 0;
    reduced_instance_fields(fields, instance);
    // Derived from the settings as in the full form, so it has to come after the fields are read.
    instance.part_setting = instance.settings >> 9;
    WaveInst *made = scene_append_instance(draft, instance, read_part_channels(fields, instance, part_count));
    if (!made)
        return 0;
    read_part_values(fields, *made);
    return 1;
}

// ---- The record ----

template <typename Fields> void head_fields(Fields &fields, Scene &scene)
{
    cue_times_ms(fields, scene.time_words);
    fx_time_words(fields, scene.time_words);
    fields.line_end();
    fields.hex(scene.icon);
    fields.hex(scene.options);
    fields.hex(scene.change_count);
    fields.line_end();
}

template <typename Fields> void type_fields(Fields &fields, const Scene &scene)
{
    // These stand together after the last instance rather than inside each one, so the instances
    // must all be in the draft before this reads.
    if (fields.since(FV_KESTO_WAVE_INST_PARTS))
        each_instance(scene, [&](WaveInst &instance) { instance_type_fields(fields, instance); });
}

void write_time(FieldWriter &fields, ChannelTime time)
{
    // A time of all zeros shrinks to three empty fields, which read back as 0.
    if (same_time(time, {})) {
        fields.put(",,,");
        return;
    }
    ms_field(fields, time.delay, 1);
    ms_field(fields, time.fade, 1);
    fields.shortest_hex(time.flags);
}

// First lists every channel by number alone, then those that find_marked chose, with their values.
// The reader needs the full list to know which channels to fill in.
void write_reduced_channels(FieldWriter &fields, const Scene &scene)
{
    constexpr uint32_t per_line = 21;
    ChannelRun run;
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        run.write(fields, scene.channels[i].channel);
        if (i % per_line == per_line - 1)
            fields.line_end();
    }
    const std::vector<uint32_t> marked = find_marked(scene);
    fields.line_end();
    fields.shortest_hex(uint32_t(marked.size()));
    fields.line_end();

    uint32_t written = 0;
    // The second list has its own run and so starts with a full number.
    ChannelRun marked_run;
    for (uint32_t place : marked) {
        const ChannelEntry &entry = scene.channels[place];
        marked_run.write(fields, entry.channel);
        if (entry.palette & PALETTE_REF) {
            // No value goes with a palette reference, because the reader takes it from the
            // palette.
            fields.shortest_hex(entry.palette);
        } else {
            // The empty field stands for the missing palette. A value of 0 adds a second empty
            // field.
            fields.put(",");
            if (entry.value)
                fields.shortest_hex(entry.value);
            else
                fields.put(",");
        }
        // The time count in the record's head tells the reader whether these fields are there.
        if (scene.time_count)
            write_time(fields, time_of(scene, place));
        if (++written % per_line == 0)
            fields.line_end();
    }
    fields.line_end();
}

void read_channel_list(FieldReader &fields, SceneDraft &draft, uint32_t count)
{
    ChannelRun run;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        const uint32_t channel = run.read(fields);
        // An unpatched channel can be dropped outright here, since the marked channels are matched
        // by number and not by place.
        if (head_patched_record(channel))
            draft.entries.push_back({channel, 0, 0, 0});
    }
    // read_marked_channels searches the entries by halves, which works only when they are in
    // order.
    scene_draft_sort(draft);
}

uint8_t palette_value(uint32_t channel, uint16_t palette)
{
    int matched = 0;
    return uint8_t(pal_head_values(int(channel), palette, &matched));
}

// Reads the channels that are written in full, and tells which entries of the draft these are.
std::vector<bool> read_marked_channels(FieldReader &fields, SceneDraft &draft)
{
    std::vector<bool> marked(draft.entries.size());
    const auto before = [](const ChannelEntry &entry, uint32_t channel) { return entry.channel < channel; };
    uint32_t count = 0;
    fields.hex(count);
    ChannelRun run;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        ChannelEntry entry = {};
        ChannelTime time = {};
        entry.channel = run.read(fields);
        fields.hex(entry.palette);
        if (!(entry.palette & PALETTE_REF)) {
            entry.palette = 0;
            fields.hex(entry.value);
        }
        if (!draft.times.empty()) {
            ms_field(fields, time.delay);
            ms_field(fields, time.fade);
            fields.hex(time.flags);
        }
        const auto found =
            std::lower_bound(draft.entries.begin(), draft.entries.end(), entry.channel, before);
        // The check comes after all fields of the channel were read, so a dropped channel doesn't
        // shift the next one.
        if (found == draft.entries.end() || found->channel != entry.channel)
            continue;
        const size_t place = size_t(found - draft.entries.begin());
        // The record has no value for a reference, so the palette gives it for this very channel.
        if (entry.palette)
            entry.value = palette_value(entry.channel, entry.palette);
        *found = entry;
        if (!draft.times.empty())
            draft.times[place] = time;
        marked[place] = true;
    }
    return marked;
}

// Repeats the writer's walk: a marked channel becomes the template for those like it, and an
// unmarked one copies from it. So the entries have to be in the same order as when they were
// written.
void fill_repeated(SceneDraft &draft, const std::vector<bool> &marked)
{
    reduce_templates_clear();
    for (size_t i = 0; i < draft.entries.size(); ++i) {
        ChannelEntry &entry = draft.entries[i];
        ReduceTemplate *like = reduce_template_of(entry.channel);
        if (!like)
            continue;
        if (marked[i]) {
            like->entry = entry;
            if (!draft.times.empty())
                like->time = draft.times[i];
        } else if (like->entry.channel) {
            // With no marked channel before it, a channel keeps the zeros it was created with.
            entry.palette = like->entry.palette;
            // A reference can mean another value on each channel, so it is looked up again instead
            // of copying the template's value.
            entry.value = entry.palette ? palette_value(entry.channel, entry.palette) : like->entry.value;
            if (!draft.times.empty())
                draft.times[i] = like->time;
        }
    }
}

} // namespace

Scene *show_read_cue_reduced(FILE *file, int replace)
{
    FieldReader fields(file);
    SceneDraft draft;
    if (!scene_draft_begin(fields, draft, replace))
        return nullptr;
    uint32_t channels = 0, timed = 0;
    uint16_t fx = 0;
    fields.hex(channels);
    fields.hex(fx);
    fields.hex(timed);
    head_fields(fields, draft.scene);
    draft.scene.change_count = std::max(draft.scene.change_count, 1u);

    read_channel_list(fields, draft, channels);
    // The count only tells whether there are times at all. The draft has one for each patched
    // channel, which may be fewer.
    if (timed)
        draft.times.resize(draft.entries.size());
    // The marked channels have to be in place first, as the others are filled from them.
    fill_repeated(draft, read_marked_channels(fields, draft));

    for (int i = 0; i < fx && fields.more(); ++i)
        if (!read_instance(fields, draft))
            return nullptr;
    type_fields(fields, draft.scene);
    // Parts that were left out can be laid out only now, when the type fields are known.
    each_instance(draft.scene, [](WaveInst &instance) {
        if (instance.run_flags & WAVE_RUN_LAY_OUT)
            lay_out_parts(instance);
    });
    if (fields.since(FV_KESTO_GROUP_SCENES) && !read_group_elements(fields, draft.scene))
        return nullptr;
    return scene_draft_finish(draft);
}

int show_write_cue_reduced(FILE *file, Scene *scene)
{
    if (scene->flags & CHANGE_NEVER_SAVED)
        return 0;
    // Writing changes the scene: it gets the scratch flag and a fresh FX count.
    scene->flags |= CHANGE_SCRATCH;
    scene->fx_count = uint16_t(count_instances(*scene));

    FieldWriter fields(file);
    fields.put("s,");
    fields.hex(scene->id);
    fields.text(scene->name);
    fields.shortest_hex(scene->channel_count);
    fields.shortest_hex(scene->fx_count);
    // Either all channels have times or none do; time_of supplies zeros where the scene has fewer.
    fields.shortest_hex(scene->time_count ? scene->channel_count : 0);
    fields.line_end();
    head_fields(fields, *scene);
    write_reduced_channels(fields, *scene);
    each_instance(*scene, [&](WaveInst &instance) { write_reduced_instance(fields, instance); });
    type_fields(fields, *scene);
    write_group_elements(fields, *scene);
    fields.end_record();
    return 1;
}

// For callers whose scene may be null or without an id, which show_write_cue_reduced expects to
// have been ruled out.
int show_write_cue_reduced_checked(FILE *file, Scene *scene)
{
    return scene && scene->id ? show_write_cue_reduced(file, scene) : 0;
}
