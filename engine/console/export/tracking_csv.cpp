// A tracking system is a head of its own, with the number of the light that it steers.

#include "engine/console/export/patch_export.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/patch/special_heads.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// Added to an attribute's number to keep the kinds of rows apart. The fine channel of a
// calibration row gets both, so its code is the attribute plus 5000. The tracker's own channels
// count up from 2001.
constexpr int FINE_CODE = 1000, TRACKER_CODE = 2001, CALIBRATION_CODE = 4000;

struct TrackedAttribute {
    int attribute;
    const char *name;
    const char *fine_name;
    bool calibration = false; // on the side of the output
};

// Pan and tilt stand here twice: once with their input address, and once as calibration rows with
// their output address.
constexpr TrackedAttribute tracked_attributes[] = {
    {ATTRIB_PAN, "Pan", "PanFine"},
    {ATTRIB_TILT, "Tilt", "TiltFine"},
    {ATTRIB_INTENSITY, "Intensity", "IntensityFine"},
    {ATTRIB_IRIS, "Iris", "IrisFine"},
    {ATTRIB_ZOOM, "Zoom", "ZoomFine"},
    {ATTRIB_PAN, "CalibPan", "CalibPanFine", true},
    {ATTRIB_TILT, "CalibTilt", "CalibTiltFine", true},
};
// The order is that of the tracker's channels: the place here is added to both its index and
// TRACKER_CODE, so "Accelerate" is its fourth channel and has the code 2004.
constexpr const char *tracker_channels[] = {"TransID", "Command", "Damping", "Accelerate"};

// The tracker bears the same head number, so it must be left out itself. An offset of 0 admits
// only the first record of a head, and the first match in the list of patched channels wins.
const HeadRecord *light_of(const HeadRecord &tracker)
{
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched)
        if (head != &tracker && head->head_offset == 0 && head->head_number == tracker.head_number)
            return head;
    return nullptr;
}

void write_tracked_light(FILE *file, const HeadRecord &light, const HeadRecord &tracker)
{
    const auto write_row = [&](int address, int code, const char *name) {
        fprintf(file, "%i,%i,%i,%s\n", int(light.head_number), address, code, name);
    };
    for (const TrackedAttribute &row : tracked_attributes) {
        for (const bool fine : {false, true}) {
            // The fine channels stand PERSON_ATTRIBUTES places behind the coarse ones in the same
            // table. `fine` counts as 0 or 1 here and in the code below.
            const int offset =
                light.personality->attribute_channels[row.attribute + fine * PERSON_ATTRIBUTES];
            // A channel that the light lacks gives no row, so the number of rows differs between
            // lights.
            if (offset == PERSON_NO_CHANNEL)
                continue;
            const int index = int(light.index) + offset;
            write_row(row.calibration ? chan_out_address(index) : chan_in_address(index),
                      row.attribute + fine * FINE_CODE + row.calibration * CALIBRATION_CODE,
                      fine ? row.fine_name : row.name);
        }
    }
    // These rows have the tracker's addresses but the light's head number, which ties the two
    // together.
    for (int i = 0; i < int(std::size(tracker_channels)); ++i)
        write_row(chan_out_address(int(tracker.index) + i), TRACKER_CODE + i, tracker_channels[i]);
}

} // namespace

int exportTrackingCsv()
{
    ReplaceFile file(datadir_show_file("rktrack.csv"));
    if (!file.stream())
        return 0;
    for (uint32_t index : std::span(head_start_order, size_t(head_start_count))) {
        const HeadRecord *tracker = head_patched_record(index);
        // A tracker without a light of its number writes nothing, and the export goes on with the
        // next head.
        if (tracker && (tracker->personality->options & HEAD_OPTIONS_RKTRACK))
            if (const HeadRecord *light = light_of(*tracker))
                write_tracked_light(file.stream(), *light, *tracker);
    }
    return file.finish();
}
