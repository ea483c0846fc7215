/*
 * Builds a scene from a cue's record. scene_draft_begin checks the id and frees its slot, then the
 * draft collects channels, times, FX instances and group elements, and scene_draft_finish sorts
 * and tidies them and moves everything into a scene of the right size. Until that move the draft
 * owns its lists, so one that is given up frees them itself. Waves and the patch have to be in
 * place beforehand: instances are tied to waves by id, and parts of a scene that isn't embedded
 * are checked against the patched heads.
 */
#include "engine/showfile/records/scene_draft.h"

#include <numeric>

#include "engine/foundation/vocabulary/product.h"
#include "engine/show/heads/heads.h"
#include "engine/showfile/show_file.h"

// Counts by walking, so the result agrees with what a writer using each_instance puts out, even if
// fx_count is larger than the list.
int count_instances(const Scene &scene)
{
    int count = 0;
    each_instance(scene, [&](const WaveInst &) { ++count; });
    return count;
}

int scene_draft_begin(FieldReader &fields, SceneDraft &draft, int replace)
{
    uint16_t id = 0;
    fields.hex(id);
    if (!id || id > CUE_MAX) {
        rf_report_error("Cue ID out of range");
        return 0;
    }
    // Checked before anything is freed, so a refused record leaves the present cue untouched.
    if (cue_table[id] && !replace) {
        rf_report_error("Cue already allocated");
        return 0;
    }
    // From here the old cue is gone. If the rest of the record fails, the slot stays empty instead
    // of pointing at freed memory.
    free_scene(cue_table[id]);
    cue_table[id] = nullptr;
    draft.scene.id = id;
    fields.text(draft.scene.name);
    snprintf(load_progress_text, sizeof load_progress_text, "Loaded Cue Q%i", id);
    return 1;
}

// ---- FX instances ----

static Wave *wave_of_id(uint16_t id)
{
    for (Wave *wave = wave_list; wave; wave = wave->next)
        if (wave->id == id)
            return wave;
    return nullptr;
}

bool scene_knows_wave(uint16_t id, const uint16_t *waves)
{
    // With a map, an entry other than 0 is enough; whether that wave exists shows only in
    // find_wave.
    return waves ? waves[id] != 0 : wave_of_id(id) != nullptr;
}

static Wave *find_wave(uint16_t id, const uint16_t *waves)
{
    if (waves) {
        // An id beyond the map becomes 0 and is reported like one without an entry, instead of
        // reading past the end.
        id = id <= WAVE_MAX ? waves[id] : 0;
        if (!id) {
            rf_report_error("Referenced FX wave ID not found");
            return nullptr;
        }
    }
    Wave *wave = wave_of_id(id);
    // The alias is a second try, so a wave that has the id itself comes first.
    if (!wave && id < WAVE_IDS && wave_id_alias[id])
        wave = wave_of_id(wave_id_alias[id]);
    if (!wave)
        rf_report_error("FX Wave not found");
    return wave;
}

static uint32_t type_of_wave(const Wave &wave)
{
    // flags fill the low half and flags2 the high half: 0x0010 and 0x0080 give 0x00800010.
    return wave.flags | uint32_t(wave.flags2) << 16;
}

WaveInst scene_start_instance(uint16_t wave_id, const uint16_t *waves)
{
    WaveInst instance = {};
    instance.speed_master = 0xffff; // none
    instance.wave = find_wave(wave_id, waves);
    // Without a wave the type stays 0. Such an instance must not be appended, because tidy_parts
    // reads through the wave pointer.
    if (instance.wave)
        instance.type = type_of_wave(*instance.wave);
    return instance;
}

WaveInst *scene_append_instance(SceneDraft &draft, const WaveInst &instance,
                                const std::vector<WavePart> &parts)
{
    WaveInst *made = alloc_wave_inst(uint32_t(parts.size()));
    if (!made)
        return nullptr;
    // The assignment below overwrites every member, including the pointer to the room for the
    // parts. It is saved here and put back afterwards.
    WavePart *room = made->parts;
    *made = instance;
    // The copied link could point anywhere, and this instance is the end of the list.
    made->next = nullptr;
    made->parts = room;
    made->part_count = uint32_t(parts.size());
    std::copy(parts.begin(), parts.end(), room);

    (draft.last_instance ? draft.last_instance->next : draft.scene.fx) = made;
    draft.last_instance = made;
    // The count has to grow with the list, since each_instance stops at it.
    ++draft.scene.fx_count;
    return made;
}

void instance_mark_parts(WaveInst &instance)
{
    WavePart *const end = instance.parts + instance.part_count;
    // One marked part is enough to show that the record marks parts singly, and then they stay as
    // read.
    if (!(instance.settings & WAVE_PART_MARK) ||
        std::any_of(instance.parts, end, [](const WavePart &part) { return part.flags & WAVE_PART_MARK; }))
        return;
    for (WavePart *part = instance.parts; part != end; ++part)
        part->flags |= WAVE_PART_MARK;
}

uint32_t instance_type_from_file(const WaveInst &instance, uint32_t stored)
{
    constexpr uint16_t typed_flags = 0x50b0; // a wave with one of these always has a type
    constexpr uint16_t extended_flags = 0xf0;
    const Wave &wave = *instance.wave;
    // The wave's own type is used for files without types, and for a stored 0 when the wave's
    // flags say that it must have one.
    if (show_file_version < FV_KESTO_WAVE_INST_TYPES || (!stored && wave.flags & typed_flags))
        return type_of_wave(wave);
    // Bits 4 to 7 of the high half stay only if the wave has one of them too. Otherwise a stored
    // 0x00300010 becomes 0x00000010.
    return wave.flags2 & extended_flags ? stored : stored & ~(uint32_t(extended_flags) << 16);
}

static bool part_is_good(const WavePart &part, bool groups, bool embedded)
{
    // With groups, the channel of a part is a group number, so the patch has no say.
    if (groups)
        return part.channel >= 1 && part.channel <= GROUP_MAX;
    return part.channel && (embedded || head_patched_record(part.channel));
}

static void tidy_parts(WaveInst &instance, bool embedded)
{
    const bool groups = instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
    // Good parts move forward in their order and only the count shrinks; the memory stays as
    // allocated.
    WavePart *const end =
        std::remove_if(instance.parts, instance.parts + instance.part_count,
                       [&](const WavePart &part) { return !part_is_good(part, groups, embedded); });
    instance.part_count = uint32_t(end - instance.parts);
    // A wave that spans several heads can't run when some of them are missing.
    const Wave &wave = *instance.wave;
    // With a head_count of 4 and three parts left, the count becomes 0. The instance itself stays
    // in the scene.
    if (!groups && !(wave.flags & WAVE_PALETTE_FX) && instance.part_count < wave.head_count)
        instance.part_count = 0;

    if (show_file_version < 147 && instance.segments == 0xffff) {
        constexpr uint16_t segments_are_parts = 0x8000;
        // Older files give the part setting where the segments are meant: a part setting of 4
        // becomes segments 0x8004, and the part setting is cleared.
        instance.segments = instance.part_setting | segments_are_parts;
        instance.part_setting = 0;
    }
}

// ---- Group elements ----

static bool is_set(const GroupEntry &entry)
{
    return entry.flags & GENTRY_SET;
}

void write_group_elements(FieldWriter &fields, const Scene &scene)
{
    uint32_t count = 0;
    // The count stands before the elements, so the list is walked twice, both times by the same
    // rule.
    each_group_element(scene, [&](const GroupScene &) { ++count; });
    fields.line_end();
    fields.hex(count);
    each_group_element(scene, [&](GroupScene &element) {
        fields.line_end();
        fields.hex(element.group);
        // Only set entries are stored. Each carries its attribute, which tells the reader where it
        // belongs.
        fields.hex(uint32_t(std::count_if(std::begin(element.entries), std::end(element.entries), is_set)));
        fields.line_end();
        for (GroupEntry &entry : element.entries)
            if (is_set(entry))
                group_entry_fields(fields, entry);
        fields.line_end();
    });
}

static GroupScene *add_group_element(Scene &scene, GroupScene **&end, uint32_t group)
{
    GroupScene *element = alloc_group_scene();
    if (!element)
        return nullptr;
    element->group = group;
    *end = element;
    // The end now is the link inside the new element, so elements keep the order of the file.
    end = &element->next;
    ++scene.group_count;
    return element;
}

int read_group_elements(FieldReader &fields, Scene &scene)
{
    uint32_t count = 0;
    fields.hex(count);
    // The list is built from its head, so the scene must not have group elements yet.
    GroupScene **end = &scene.groups;
    std::vector<bool> taken(count ? GROUP_MAX + 1 : 0);
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint32_t group = 0, entries = 0;
        fields.hex(group);
        fields.hex(entries);
        // Only the first element for a group is taken; a scene has one for each.
        GroupScene *element = nullptr;
        // For a repeated group or one out of range the element stays null. Its entries are still
        // read, or the next element would begin in the wrong place.
        if (group >= 1 && group <= GROUP_MAX && !taken[group]) {
            taken[group] = true;
            element = add_group_element(scene, end, group);
            if (!element)
                return 0;
        }
        for (uint32_t j = 0; j < entries && fields.more(); ++j) {
            GroupEntry entry = {};
            group_entry_fields(fields, entry);
            // An attribute beyond the array is dropped. If one comes twice, the later entry wins,
            // unlike with groups.
            if (element && entry.attribute < std::size(element->entries))
                element->entries[entry.attribute] = entry;
        }
    }
    return 1;
}

// ---- Channels ----

static void keep_channels(SceneDraft &draft, const std::vector<uint32_t> &places)
{
    // Entries and times are paired by position, so both are rebuilt from the same places.
    std::vector<ChannelEntry> entries;
    std::vector<ChannelTime> times;
    entries.reserve(places.size());
    times.reserve(draft.times.empty() ? 0 : places.size());
    for (uint32_t place : places) {
        entries.push_back(draft.entries[place]);
        if (!draft.times.empty())
            times.push_back(draft.times[place]);
    }
    draft.entries.swap(entries);
    draft.times.swap(times);
}

void scene_draft_sort(SceneDraft &draft)
{
    const auto channel = [&](uint32_t place) { return draft.entries[place].channel; };
    const auto out_of_order = [](const ChannelEntry &a, const ChannelEntry &b) {
        return !a.channel || a.channel >= b.channel;
    };
    // Nothing to do if channels rise strictly and none is 0. The comparison tests only the first
    // of each pair for 0, so the last entry needs its own test.
    if (draft.entries.empty() ||
        (draft.entries.back().channel &&
         std::adjacent_find(draft.entries.begin(), draft.entries.end(), out_of_order) == draft.entries.end()))
        return;
    // Places are sorted instead of entries, so that the times can follow. Channels 5, 0, 3, 5 give
    // places 0, 2, 3 without the empty one, then 2, 0, 3 by channel, and 2, 0 without the repeat:
    // channels 3 and 5.
    std::vector<uint32_t> places(draft.entries.size());
    std::iota(places.begin(), places.end(), 0);
    std::erase_if(places, [&](uint32_t place) { return !channel(place); });
    // Must be stable: unique keeps the first of equal channels, which has to be the first in the
    // record.
    std::stable_sort(places.begin(), places.end(),
                     [&](uint32_t a, uint32_t b) { return channel(a) < channel(b); });
    places.erase(std::unique(places.begin(), places.end(),
                             [&](uint32_t a, uint32_t b) { return channel(a) == channel(b); }),
                 places.end());
    keep_channels(draft, places);
}

Scene *scene_draft_finish(SceneDraft &draft)
{
    // Sorting may drop entries, so it has to happen before their number is used for the
    // allocation.
    scene_draft_sort(draft);
    each_instance(draft.scene, [&](WaveInst &instance) { tidy_parts(instance, draft.embedded); });

    Scene *scene = alloc_scene(draft.scene.id, uint32_t(draft.entries.size()), uint32_t(draft.times.size()));
    if (!scene)
        return nullptr;
    // The whole scene is assigned below. The new scene's own arrays and counts go into the draft
    // first, or the assignment would lose them.
    draft.scene.channels = scene->channels;
    draft.scene.channel_count = scene->channel_count;
    draft.scene.times = scene->times;
    draft.scene.time_count = scene->time_count;
    *scene = draft.scene;
    // The FX and group lists belong to the new scene now; without this the draft's destructor
    // would free them.
    draft.scene = {};
    std::copy(draft.entries.begin(), draft.entries.end(), scene->channels);
    std::copy(draft.times.begin(), draft.times.end(), scene->times);

    cue_update_times(scene);
    // An embedded scene stays out of the table and is reached only through the returned pointer.
    if (!draft.embedded)
        cue_table[scene->id] = scene;
    return scene;
}
