// What groups, palettes and head states cost on a large show: 500 groups and 1,000 cues, with the number of
// heads as the argument. Twice the heads should cost about twice as much.
#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include "engine/palettes/colour/head_states.h"
#include "engine/palettes/groups/group_conversion.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/group_records.h"
#include "engine/palettes/palette_recording.h"
#include "engine/show/heads/head_records.h"
#include "engine/patch/patching.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/show/edits/undo.h"
#include "engine/showfile/show_reset.h"
#include "engine/show/programmer/programmer.h"

namespace
{

constexpr int group_count = 500;
constexpr int cue_count = 1000;
constexpr int all_heads_group = 1;
constexpr int colour_palette = PALETTE_REF | PALETTE_COLOUR;
constexpr uint32_t wash_attributes[] = {ATTRIB_INTENSITY, ATTRIB_PAN,     ATTRIB_TILT,   ATTRIB_ZOOM,
                                        ATTRIB_CYAN,      ATTRIB_MAGENTA, ATTRIB_YELLOW, ATTRIB_SHUT};
constexpr int wash_channels = std::size(wash_attributes);

// Puts the new type at the front of the personalities list. The RGB and the CMY type have the same
// channels and differ only in id, name and options.
Personality *add_wash_type(int id, uint32_t options)
{
    Personality *type = alloc_person(wash_channels);
    type->id = uint16_t(id);
    snprintf(type->file_stem, sizeof type->file_stem, "Wash%i", id);
    type->options = options;
    type->channels = alloc_person_channels(wash_channels);
    for (int i = 0; i < wash_channels; ++i)
        type->channels[i].attribute = wash_attributes[i];
    pers_refresh_derived(type);
    type->next = personalities;
    return personalities = type;
}

// RGB heads, then as many CMY heads. Each cue holds a tenth of them, which refer to the palette.
class LargeShow
{
public:
    explicit LargeShow(const benchmark::State &state) : heads(int(state.range(0)))
    {
        static bool started;
        // The engine's memory is set up for the first show only. Each later one patches into the
        // same tables, which the destructor has reset.
        if (!std::exchange(started, true)) {
            engine_set_universes(400);
            prog_memory_init();
        }
        // Starts a new list, so that the types of the show before are not found through it.
        personalities = nullptr;
        Personality *cmy = add_wash_type(3, 0);
        Personality *rgb = add_wash_type(2, HEAD_OPTIONS_RGB);
        std::vector<uint32_t> all;
        for (int head = 0; head < heads; ++head) {
            // Addresses count from 1, eight channels to a head: 1, 9, 17 and so on. all keeps them
            // in this order for the groups below.
            all.push_back(uint32_t(1 + head * wash_channels));
            patch_place_records(int(all.back()), head + 1, head < heads / 2 ? rgb : cmy, "Wash");
        }
        rebuildDmxMap();
        // With 5,000 heads a group has 10: group 2 gets heads 10 to 19, counted from 0, and group
        // 500 the last ten. Group 1 gets all heads instead of its share. Fewer than 500 heads
        // would leave the other groups empty.
        const size_t in_group = all.size() / group_count;
        for (int id = 1; id <= group_count; ++id)
            group_store(group_with_heads(
                id, id == all_heads_group ? all : std::span(all).subspan((id - 1) * in_group, in_group)));
        // Needs the groups in place, so it follows the loop.
        group_update_all_attr_masks();
        record_cues();
    }

    // Puts back the options that benchmarks here change, so that the next show is built with the
    // defaults. A benchmark that changes another one must reset it itself, as delete_live_group
    // does with option_undo_mode.
    ~LargeShow()
    {
        prog_clear();
        option_expand_palettes = option_group_cues = 0;
        show_tables_reset();
    }

    // From the last to the first: the order in which the programmer's list gives the least help.
    void select(int first, int count) const
    {
        // first counts heads from 0, while sel_add_head takes the address of the head's first
        // channel.
        SelectionEdit edit;
        sel_clear_all();
        for (int head = first + count - 1; head >= first; --head)
            sel_add_head(1 + head * wash_channels);
    }

    static void set_colour()
    {
        for (int attribute : {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW})
            prog_set_attr(attribute, attribute * 10);
    }

    const int heads;

private:
    void record_cues() const
    {
        // The palette has to exist before the cues that refer to it, and it is recorded with all
        // heads selected so that it has a value for each head that a cue will hold.
        select(0, heads);
        set_colour();
        pal_record_entry(colour_palette, attrib_mask_colour, 0);
        for (int id = 1; id <= cue_count; ++id) {
            // Evaluated from the left: with 5,000 heads, cue 3 takes 3 * 5,000 / 10 = 1,500 and
            // the 499 heads after it, and cue 10 starts at 0 again. Each head so ends up in 100 of
            // the 1,000 cues.
            select(id % 10 * heads / 10, heads / 10);
            pal_make_cue(colour_palette, id);
        }
        prog_clear();
    }
};

void record_group(benchmark::State &state)
{
    const LargeShow show(state);
    // The selection is made once, outside the measured loop. Each pass records the same heads over
    // the same group.
    show.select(0, show.heads);
    for (auto _ : state)
        group_record(all_heads_group);
}

// The derived group's grid is in the order of its source, and its heads are not.
void record_source_of_reversed_group(benchmark::State &state)
{
    constexpr int derived_group = group_count;
    constexpr uint16_t reversed = 1;
    const LargeShow show(state);
    // The last group is turned into a derived one in place, after the show is built. The loop then
    // records its source, group 1, and not the derived group.
    Group &derived = *group_table[derived_group];
    derived.flags = GROUP_DERIVED;
    derived.source_group = all_heads_group;
    derived.order_mode = reversed;
    show.select(0, show.heads);
    for (auto _ : state)
        group_record(all_heads_group);
}

void record_palette(benchmark::State &state)
{
    const LargeShow show(state);
    show.select(0, show.heads);
    show.set_colour();
    for (auto _ : state)
        pal_record_entry(colour_palette, attrib_mask_colour, 0);
}

void record_palette_for_all_from_one(benchmark::State &state)
{
    // A value of the option, not a number of heads. It is set after the show is built, so the
    // show's own palette is recorded without it.
    constexpr int all_heads = 5;
    const LargeShow show(state);
    option_expand_palettes = all_heads;
    show.select(0, 1);
    show.set_colour();
    for (auto _ : state) {
        pal_record_entry(colour_palette + 1, attrib_mask_colour, 0);
        // The slot is emptied before the palette is freed, so it never points to freed memory, and
        // the next pass has to make the palette anew instead of updating it. The freeing is part
        // of the measured time.
        free_palette(std::exchange(*pal_slot_by_id(colour_palette + 1), nullptr));
    }
}

void apply_palette_to_heads(benchmark::State &state)
{
    const LargeShow show(state);
    for (auto _ : state) {
        // Each pass starts from an empty programmer, as a second palette on top of the first would
        // be other work. Clearing and selecting are kept out of the time.
        state.PauseTiming();
        prog_clear();
        show.select(0, show.heads);
        state.ResumeTiming();
        pal_apply_to_selection(colour_palette, ALL_ATTRIBUTES, 0, nullptr, 0);
    }
}

void apply_palette_to_groups(benchmark::State &state)
{
    const LargeShow show(state);
    option_group_cues = GROUP_CUES_PREFER;
    // Group 1 holds all heads, so each head of another group is selected through two groups.
    for (int id = 1; id <= group_count; ++id)
        sel_group_heads(id, 1);
    for (auto _ : state) {
        pal_apply_to_selection(colour_palette, ALL_ATTRIBUTES, 0, nullptr, 0);
        // The expanded scene belongs to the caller and is freed at once, or each pass would leak
        // one. Applying, expanding and freeing are all in the time.
        free_scene(gcue_expand(prog_scene, 1, 1));
    }
}

// Its lamps keep their level, in the programmer and in what UNDO gives back.
void delete_live_group(benchmark::State &state)
{
    constexpr int live_groups = 100, deleted = 2;
    const LargeShow show(state);
    option_group_cues = GROUP_CUES_PREFER;
    option_undo_mode = UNDO_MODE_PROGRAMMER;
    // Groups 3 to 100 stay live throughout, so each deletion meets 98 other groups in the
    // programmer.
    for (int id = deleted + 1; id <= live_groups; ++id)
        gcue_prog_set_simple(id, ATTRIB_INTENSITY, FULL_LEVEL, 0, nullptr, 1);
    for (auto _ : state) {
        state.PauseTiming();
        // The pass before has deleted the group, so it is made again, with the head at address 1
        // alone, and given a level before the clock goes on.
        group_store(group_with_heads(deleted, std::vector<uint32_t>{1}));
        gcue_prog_set_simple(deleted, ATTRIB_INTENSITY, FULL_LEVEL, 0, nullptr, 1);
        state.ResumeTiming();
        group_delete(deleted);
    }
    option_undo_mode = 0;
}

void propagate_palette(benchmark::State &state)
{
    const LargeShow show(state);
    for (auto _ : state)
        pal_propagate_change(colour_palette, 0, 0);
}

void convert_cue_to_groups(benchmark::State &state)
{
    const LargeShow show(state);
    show.select(0, show.heads);
    show.set_colour();
    for (auto _ : state) {
        // Recorded again from the unchanged programmer, so that each conversion starts from a cue
        // of single heads and not from its own result. The time covers both steps.
        cue_record(1, 1);
        gcue_convert_cue(&cue_table[1], COVER_PARTLY);
    }
}

void set_colour_on_selection(benchmark::State &state)
{
    // QCoreApplication keeps a reference to argc, which must therefore outlive it.
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const LargeShow show(state);
    HeadControllers controllers;
    // Stands in for whoever computes solvers. The queued connection answers from the event loop
    // and not from within updateAll(), so processEvents() must run before the colours are set, or
    // the solvers would not have arrived. The solvers are thus built outside the measured loop.
    QObject::connect(
        &controllers, &HeadControllers::requestSolver, &controllers,
        [&](QByteArray key, GamutEmittersPtr emitters) {
            controllers.receiveSolver(key, std::make_shared<const CIEGamutSolver>(*emitters));
        },
        Qt::QueuedConnection);
    controllers.updateAll();
    QCoreApplication::processEvents();
    HeadStates states(&controllers);
    show.select(0, show.heads);
    float hue = 0;
    // The hue moves on by 7 each time, so no call sets the colour that the heads already have.
    for (auto _ : state)
        states.setColour({PICKER_HSI, hue += 7, 1, 1});
}

void half_and_all_heads(benchmark::internal::Benchmark *bench)
{
    // The second argument is twice the first, so the two times can be compared directly.
    bench->Arg(2500)->Arg(5000)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(record_group)->Apply(half_and_all_heads);
BENCHMARK(record_source_of_reversed_group)->Apply(half_and_all_heads);
BENCHMARK(record_palette)->Apply(half_and_all_heads);
BENCHMARK(record_palette_for_all_from_one)->Apply(half_and_all_heads);
BENCHMARK(apply_palette_to_heads)->Apply(half_and_all_heads);
BENCHMARK(apply_palette_to_groups)->Apply(half_and_all_heads);
BENCHMARK(delete_live_group)->Apply(half_and_all_heads);
BENCHMARK(propagate_palette)->Apply(half_and_all_heads);
BENCHMARK(convert_cue_to_groups)->Apply(half_and_all_heads);
BENCHMARK(set_colour_on_selection)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);
