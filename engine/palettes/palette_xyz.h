#pragma once
// XYZ palettes hold, in place of pan and tilt, the point of the stage that each head aims at: its distance
// along x and z from the palette's origin, in steps of 1/256 m. Only the host knows how a head gets there.

#include <optional>
#include <span>

#include "engine/palettes/focus_target.h"
#include "engine/show/heads/head_records.h"

// Each gives 0 when there is no such palette.
int pal_convert_to_xyz(int id);
int pal_convert_from_xyz(int id); // also 0 when the host can aim none of its heads
int pal_rezero_xyz(int id);       // the origin goes to 0, 0, 0 and the points stay; also 0 unless it is XYZ
int pal_xyz_centre(int id);       // all heads aim at the origin
int pal_xyz_spread(int id);       // the selected heads aim along the line from the origin to the second point

// A head that stops following XYZ palettes: its offsets in the programmer become the pan and tilt they mean.
void pal_xyz_leave(int head);

inline bool is_pan_or_tilt(const HeadRecord &record)
{
    return record.attribute == ATTRIB_PAN || record.attribute == ATTRIB_TILT;
}

// What recording puts into an XYZ palette: points of the focus line, else where the heads aim now.
class AimPoints
{
public:
    AimPoints(const Palette &palette, std::span<HeadRecord *const> channels,
              const std::optional<FocusTarget> &target);

    uint8_t value_for(const HeadRecord &pan_or_tilt); // ask in the order of the channels
    bool came_from_host() const { return asked_host; }

private:
    std::optional<double> aimed_at(const HeadRecord &channel, int axis);

    const Palette &palette;
    const std::optional<FocusTarget> &target;
    int head_count = 0;
    int place = -1; // of the present head
    uint32_t present_head = 0;
    bool asked_host = false;
};
