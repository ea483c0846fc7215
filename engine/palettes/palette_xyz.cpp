/*
 * Turns palettes of pan and tilt into palettes of points in space, and back. In an XYZ palette a
 * head's pan entry holds its x offset and its tilt entry the z offset from an origin kept in the
 * palette's coordinates, so moving the origin moves the points of all its heads. The conversions
 * collect the heads by their pan channels, leave the geometry to the host and write the result
 * into the same entries. Recording goes the other way: AimPoints finds the point a head is aimed
 * at and subtracts the origin.
 */
#include "engine/palettes/palette_xyz.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"

namespace
{

// The coordinates hold two points in a row, so SECOND_POINT + AXIS_Z is place 5.
enum Axis { AXIS_X, AXIS_Y, AXIS_Z, SECOND_POINT }; // in Palette::coordinates

constexpr int no_offset = 0x8000;
constexpr double steps_per_metre = 256;

// Metres as a level around the middle, 0x8000. 2 m give 32768 + 512 = 33280, and -128 m or less
// give 0. NaN needs its own check, since clamp lets it through and turning it into an int is
// undefined.
int offset_level(double metres)
{
    const double level = no_offset + metres * steps_per_metre;
    return std::isnan(level) ? no_offset : int(std::clamp<double>(level, 0, FULL_LEVEL));
}

double offset_metres(int level)
{
    return (level - no_offset) / steps_per_metre;
}

int axis_of(const HeadRecord &channel)
{
    return channel.attribute == ATTRIB_PAN ? AXIS_X : AXIS_Z;
}

// The two entries of one movement of a head. Either can be missing.
struct WideEntry {
    ChannelEntry *coarse = nullptr;
    ChannelEntry *fine = nullptr;

    // The pointers lead into the palette's own entries, so set() changes the palette although this
    // struct and the reference are const. They hold only while the entries stay where they are.
    WideEntry(const Palette &palette, const HeadRecord *channel)
    {
        if (channel) {
            coarse = pal_ordered_entry(&palette, channel->index);
            fine = pal_ordered_entry(&palette, channel->fine_channel);
        }
    }

    int level() const { return (coarse ? coarse->value << 8 : 0) | (fine ? fine->value : 0); }

    void set(int level) const
    {
        // A missing half is dropped: with the coarse entry alone, 0x8234 is stored as 0x82 and
        // reads back as 0x8200.
        if (coarse)
            coarse->value = uint8_t(level >> 8);
        if (fine)
            fine->value = uint8_t(level);
    }
};

struct AimedHead {
    const HeadRecord *record; // the head's pan channel
    WideEntry pan;
    WideEntry tilt;
};

AimedHead aimed_head(const Palette &palette, const HeadRecord &pan)
{
    // An element with a pan of its own has a tilt of its own, too.
    const int own_tilt =
        pan.element ? head_find_channel_of_attribute(int(pan.index), ATTRIB_TILT, pan.element) : 0;
    const int tilt = own_tilt ? own_tilt : head_attribute_channel(int(pan.head_start), ATTRIB_TILT);
    return {&pan, {palette, &pan}, {palette, head_patched_record(tilt)}};
}

std::vector<AimedHead> aimed_heads(const Palette &palette)
{
    std::vector<AimedHead> heads;
    for (const ChannelEntry &entry : pal_entries(&palette)) {
        const HeadRecord *pan = head_patched_record(entry.channel);
        // Fine pan channels are skipped because WideEntry already takes them in with the coarse
        // one. A head with pan on several elements comes up once for each.
        if (!pan || pan->attribute != ATTRIB_PAN || chan_is_fine(pan->chan_type))
            continue;
        heads.push_back(aimed_head(palette, *pan));
    }
    return heads;
}

bool is_xyz(const Palette *palette)
{
    return palette && (palette->flags & PALETTE_XYZ);
}

int announce_xyz(const Palette &palette)
{
    pal_announce_change(palette.id);
    return 1;
}

// The origin is cleared last, as the callers still need it to work out the entries, but before the
// change is announced.
int finish_at_origin(Palette &palette, const char *message)
{
    std::ranges::fill(palette.coordinates, 0);
    announce_xyz(palette);
    cmd_report(message, 0);
    undo_close_step();
    return 1;
}

} // namespace

int pal_convert_to_xyz(int id)
{
    Palette *palette = pal_by_id(id);
    if (!palette || is_xyz(palette))
        return palette != nullptr;
    const std::vector<AimedHead> heads = aimed_heads(*palette);
    // A palette without pan entries has nothing to ask the host, so it converts at once. Otherwise
    // at least one head has to be answered for.
    bool answered = heads.empty();
    for (const AimedHead &head : heads) {
        float x = 0;
        float z = 0;
        if (!host_palette_value_lookup(int(head.record->index), &x, &z, head.pan.level(), head.tilt.level(),
                                       0))
            continue;
        answered = true;
        head.pan.set(offset_level(x));
        head.tilt.set(offset_level(z));
    }
    if (!answered)
        return 0;
    palette->flags |= PALETTE_XYZ | PALETTE_OFFSETS | PALETTE_WAS_CONVERTED;
    palette->mode = 0;
    return finish_at_origin(*palette, "Converted to XYZ Palette");
}

// The pan and tilt that lead to the head's point. False when the host can't aim it.
static bool aim(const Palette &palette, const AimedHead &head, uint16_t *pan, uint16_t *tilt)
{
    const float *origin = palette.coordinates;
    return host_palette_record_notice(int(head.record->index), pan, tilt,
                                      float(offset_metres(head.pan.level()) + origin[AXIS_X]), origin[AXIS_Y],
                                      float(offset_metres(head.tilt.level()) + origin[AXIS_Z])) != 0;
}

void pal_xyz_leave(int head)
{
    const HeadRecord *pan_channel = head_patched_record(head_attribute_channel(head, ATTRIB_PAN));
    for (HeadRecord &channel : head_records(head)) {
        const Palette *followed = channel.prog_palette ? pal_by_id(channel.prog_palette) : nullptr;
        // Only the element of the head's pan channel is handled, since the aim below is worked out
        // for that one.
        if (!pan_channel || !is_pan_or_tilt(channel) || channel.element != pan_channel->element ||
            !is_xyz(followed))
            continue;
        uint16_t pan = no_offset;
        uint16_t tilt = no_offset;
        // The level in the programmer was an offset; now it becomes the real pan or tilt. If the
        // host can't aim the head, it stays as it is.
        if (aim(*followed, aimed_head(*followed, *pan_channel), &pan, &tilt))
            channel.prog_level = level_byte(channel, channel.attribute == ATTRIB_PAN ? pan : tilt);
    }
}

int pal_convert_from_xyz(int id)
{
    Palette *palette = pal_by_id(id);
    if (!is_xyz(palette))
        return palette != nullptr;
    // All aims are worked out before any entry is written. Several elements can share one tilt
    // entry, and writing the first element's tilt would spoil the offset that the next one reads.
    // It also leaves the palette untouched when no head is answered for.
    const std::vector<AimedHead> heads = aimed_heads(*palette);
    std::vector<std::pair<uint16_t, uint16_t>> aims;
    bool answered = heads.empty();
    for (const AimedHead &head : heads) {
        auto &[pan, tilt] = aims.emplace_back(no_offset, no_offset);
        answered |= aim(*palette, head, &pan, &tilt);
    }
    if (!answered)
        return 0;
    for (size_t i = 0; i < heads.size(); ++i) {
        heads[i].pan.set(aims[i].first);
        heads[i].tilt.set(aims[i].second);
    }
    palette->flags &= ~(PALETTE_XYZ | PALETTE_OFFSETS | PALETTE_WAS_CONVERTED | PALETTE_TARGETS);
    palette->mode = 0;
    return finish_at_origin(*palette, "Converted XYZ to normal Palette");
}

int pal_rezero_xyz(int id)
{
    Palette *palette = pal_by_id(id);
    if (!is_xyz(palette))
        return 0;
    // Goes by entries and not by heads, so a tilt shared by several elements is moved once.
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        if (!channel || !is_pan_or_tilt(*channel) || chan_is_fine(channel->chan_type))
            continue;
        const WideEntry offset(*palette, channel);
        // The point stays where it is while the origin goes to 0: an offset of 1 m with the origin
        // at 3 m becomes 4 m, level 33792. Results beyond the range of offset_level are cut off.
        offset.set(offset_level(offset_metres(offset.level()) + palette->coordinates[axis_of(*channel)]));
    }
    palette->flags |= PALETTE_OFFSETS;
    return finish_at_origin(*palette, "Rezeroed XYZ Palette");
}

int pal_xyz_centre(int id)
{
    Palette *palette = pal_by_id(id);
    if (!is_xyz(palette))
        return palette != nullptr;
    for (ChannelEntry &entry : pal_entries(palette))
        if (const HeadRecord *channel = head_patched_record(entry.channel);
            channel && is_pan_or_tilt(*channel))
            entry = {entry.channel, level_byte(*channel, no_offset), 0, 0};
    palette->flags &= ~PALETTE_OFFSETS;
    return announce_xyz(*palette);
}

int pal_xyz_spread(int id)
{
    Palette *palette = pal_by_id(id);
    if (!is_xyz(palette))
        return palette != nullptr;
    std::vector<AimedHead> heads = aimed_heads(*palette);
    std::erase_if(heads, [](const AimedHead &head) { return !(head.record->state & STATE_SELECTED); });
    palette->flags &= ~PALETTE_OFFSETS;
    // Protects the division by size - 1 below.
    if (heads.size() < 2)
        return announce_xyz(*palette);
    const float *points = palette->coordinates;
    for (size_t i = 0; i < heads.size(); ++i) {
        const auto along = [&](int axis) {
            // Offsets count from the first point. With x from 0 to 4 m and five heads they are 0,
            // 1, 2, 3 and 4 m, so the last head lands on the second point.
            return offset_level(double(points[SECOND_POINT + axis] - points[axis]) * double(i) /
                                double(heads.size() - 1));
        };
        heads[i].pan.set(along(AXIS_X));
        heads[i].tilt.set(along(AXIS_Z));
    }
    palette->flags |= PALETTE_OFFSETS;
    return announce_xyz(*palette);
}

// ---- Recording ----

AimPoints::AimPoints(const Palette &palette, std::span<HeadRecord *const> channels,
                     const std::optional<FocusTarget> &target)
    : palette(palette), target(target)
{
    // Counts changes of head, so the channels of one head have to stand together: two heads in
    // turn, twice over, would count as four.
    uint32_t head = 0;
    for (const HeadRecord *channel : channels)
        head_count +=
            is_pan_or_tilt(*channel) && std::exchange(head, channel->head_start) != channel->head_start;
}

// While a head follows an XYZ palette, its levels in the programmer are offsets and no pan and tilt.
static std::optional<double> point_of_followed(const HeadRecord &channel, int axis)
{
    const Palette *followed = channel.prog_palette ? pal_by_id(channel.prog_palette) : nullptr;
    if (!is_xyz(followed))
        return {};
    const auto records = head_records(int(channel.head_start));
    // A fine channel is looked up through the coarse one that names it, because the offset needs
    // both bytes. If no record names it, the channel is itself the coarse one.
    const auto coarse = std::ranges::find(records, channel.index, &HeadRecord::fine_channel);
    const WideEntry offset(*followed, coarse == records.end() ? &channel : &*coarse);
    if (!offset.coarse)
        return {};
    return offset_metres(offset.level()) + followed->coordinates[axis];
}

std::optional<double> AimPoints::aimed_at(const HeadRecord &channel, int axis)
{
    if (target) {
        // The heads share out the line evenly: with ends at 2 m and 6 m, the middle one of three
        // gets 4 m. A single head takes the first end, which also avoids dividing by 0.
        const double share = target->is_point || head_count < 2 ? 0 : double(place) / (head_count - 1);
        return target->ends[axis] + (target->ends[SECOND_POINT + axis] - target->ends[axis]) * share;
    }
    // Has to come before the host is asked, which would take the offsets for pan and tilt.
    if (const std::optional<double> point = point_of_followed(channel, axis))
        return point;
    asked_host = true;
    int pan = 0;
    int tilt = 0;
    head_pan_tilt(int(channel.index), &pan, &tilt);
    float x = 0;
    float z = 0;
    if (!host_palette_value_lookup(int(channel.index), &x, &z, pan, tilt, 0))
        return {};
    return axis == AXIS_X ? x : z;
}

uint8_t AimPoints::value_for(const HeadRecord &channel)
{
    // Moves on by one whenever another head begins, so channels have to come head by head, in the
    // order in which the constructor counted them.
    place += std::exchange(present_head, channel.head_start) != channel.head_start;
    const int axis = axis_of(channel);
    const std::optional<double> point = aimed_at(channel, axis);
    return level_byte(channel, point ? offset_level(*point - palette.coordinates[axis]) : FULL_LEVEL);
}
