// A chase over the intensities of a group: an FX for the swing, and a value of the group for its middle.

#include <algorithm>
#include <cstdlib>

#include "engine/foundation/text/percent.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/cues/fx.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// Flags of WaveInst::settings: the FX swings to one side of the value only.
constexpr uint16_t swings_above = 0x80;
constexpr uint16_t swings_below = 0x100;

struct DimChase {
    WaveInst *instance = nullptr;
    uint32_t part = 0;
};

// Only FX that run on groups are looked at, since the channel of a part is a group number only
// there. Parts repeat the wave's attributes in order: with 3 attributes, part 4 has attribute 1.
// The test for 0 attributes must come before that division.
DimChase find_dim_chase(const Scene &scene, int group)
{
    for (WaveInst *instance = scene.fx; instance; instance = instance->next) {
        const uint32_t attributes = instance->wave->attribute_count;
        if (!(instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS) || !attributes ||
            attributes > EFFECT_ATTRIBUTES)
            continue;
        for (uint32_t i = 0; i < instance->part_count; ++i)
            if (instance->parts[i].channel == uint32_t(group) &&
                instance->wave->attributes[i % attributes] == ATTRIB_INTENSITY)
                return {instance, i};
    }
    return {};
}

// The chase is started through the selection, as a user would do it. Command line and selection
// are put aside first and brought back in reverse order, so the user's own work is kept.
void start_dim_chase(int group)
{
    cmd_push();
    cmd_set_text("G");
    cmd_tags[0] = KEY_GROUP; // the chase runs on the group, whatever "Group Cues" says
    sel_save();
    sel_clear_all();
    sel_select_group(group);
    wave_apply_to_selection(
        show_read_wave_file(datadir_show_file("fx/dim chase.wve").toUtf8().constData(), 0));
    sel_restore();
    cmd_pop();
}

} // namespace

// Returns 0 if the scene has no chase on this group; it starts none. Low and high are clamped to 0
// to 100 and may come in either order, as only their distance and the smaller one are used.
int gcue_dim_chase_level(Scene *scene, int group, int low, int high)
{
    const DimChase chase = scene ? find_dim_chase(*scene, group) : DimChase();
    if (!chase.instance)
        return 0;
    const int one_end = percent_to_dmx[std::clamp(low, 0, 100)];
    const int other_end = percent_to_dmx[std::clamp(high, 0, 100)];
    const int size = std::abs(other_end - one_end);
    WaveInst &instance = *chase.instance;
    instance.parts[chase.part].size = uint16_t(size);
    // A part among the first set of attributes also sets the size of the FX as a whole.
    if (chase.part < instance.wave->attribute_count)
        instance.size = uint16_t(size);
    instance.run_flags |= WAVE_RUN_LAY_OUT;

    // The value must sit where the swing starts from. For ends of 55 and 155 the size is 100, and
    // the value is 105 for a swing to both sides, 55 for one above and 155 for one below. The
    // shift makes it a 16-bit level: 105 becomes 26880.
    const int above_lowest = instance.settings & swings_below   ? size
                             : instance.settings & swings_above ? 0
                                                                : size / 2;
    const int level = (std::min(one_end, other_end) + above_lowest) << 8;
    if (scene == prog_scene)
        return gcue_prog_set_simple(group, ATTRIB_INTENSITY, level, 0, nullptr, 1);
    cue_announce(scene);
    return gcue_set_simple(scene, group, ATTRIB_INTENSITY, level, 0, nullptr) != nullptr;
}

// An existing chase is only given new ends. After a start the chase is looked up again, so if none
// came about the result is 0.
int gcue_dim_chase(int group, int low, int high)
{
    if (!group_by_id(group) || !user_may_edit_group(group))
        return 0;
    if (!find_dim_chase(*prog_scene, group).instance)
        start_dim_chase(group);
    return gcue_dim_chase_level(prog_scene, group, low, high);
}
