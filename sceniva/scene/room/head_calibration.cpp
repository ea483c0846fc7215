/*
 * Finds where moving heads hang from four sightings each, and writes the result to their stage
 * items. vis_calibrate_heads checks the permission to edit and the markers, takes the corners from
 * these, and reads each usable head's palettes into one reused array of sightings.
 * vis_calibrate_head then lets room 0 solve under its mutex, and moves the stage item. Outcomes
 * travel as text appended to a head's line, and the final counts come from searching those lines
 * for words.
 */
#include "sceniva/scene/room/head_calibration.h"

#include <cmath>

#include <QMutexLocker>
#include <QRegularExpression>

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/placement.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "sceniva/scene/engine/edit_permission.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/scene/room/room.h"

using fixtureCalibrator::CalibrationResult;

namespace
{

std::shared_ptr<Vis::Room> built_main_room()
{
    const bool existed = vis_room_exists(0);
    const auto room = vis_room(0);
    // Room 0 is otherwise filled by the engine tick. One that was made just now has to be polled
    // at once, or the heads would not be found in it.
    if (!existed)
        vis_poll_rooms();
    return room;
}

// In the order of calibration_palettes: downstage right and left, then upstage left and right.
CalibrationSightings corners_of(const StageItem &markers)
{
    const QMatrix4x4 rotation = item_rotation({markers.pitch, markers.yaw, markers.roll});
    const auto corner = [&](float across, float downstage) {
        // Markers 4 wide and 6 long without rotation have corner(-1, 1) at x - 2 and z + 3. The
        // rotation comes before the position is added, so they turn about their own middle.
        const QVector3D own(across * markers.width / 2, 0, downstage * markers.length / 2);
        return CalibrationSighting{QVector3D(markers.x, markers.y, markers.z) + rotation.map(own)};
    };
    return {corner(-1, 1), corner(1, 1), corner(1, -1), corner(-1, -1)};
}

// Finds an item named "Cal markers". Further ones have a number in their names, and the first may have been
// deleted.
const StageItem *find_markers()
{
    static const QRegularExpression name("^Cal markers( \\d+)?$", QRegularExpression::CaseInsensitiveOption);
    if (const StageItem *plain = item_find_by_name("Cal markers"))
        return plain;
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_OBJECT && name.match(QString::fromUtf8(item->name)).hasMatch())
            return item;
    return nullptr;
}

// Null when they can be used. Any head would fit markers without a size, by sitting on them.
const char *fault_of_markers(const StageItem *markers)
{
    if (!markers)
        return "\"Cal Markers\" attach object not found";
    return markers->width > 0 && markers->length > 0 ? nullptr : "\"Cal Markers\" needs a width and a length";
}

std::vector<const StageItem *> heads_to_calibrate()
{
    std::vector<const StageItem *> items;
    // The link has to fit the list that is walked: selected heads and patched heads are chained by
    // different members.
    const auto next = selected_heads ? &HeadRecord::next_selected : &HeadRecord::next_patched;
    for (const HeadRecord *head = selected_heads ? selected_heads : patched_channels; head;
         head = head->*next) {
        const Personality *type = head->personality;
        // Records with a head offset, heads that lack pan or tilt, and those without a stage item
        // below are passed over silently: they get no line in the details.
        if (head->head_offset || !type || type->attribute_channels[ATTRIB_PAN] == PERSON_NO_CHANNEL ||
            type->attribute_channels[ATTRIB_TILT] == PERSON_NO_CHANNEL)
            continue;
        if (const StageItem *item = item_find_for_head(head->index))
            items.push_back(item);
    }
    return items;
}

// Inverts pan, so that one end stop becomes the other.
uint16_t negated_pan(uint16_t pan)
{
    // Relies on 16-bit wrap-around: 1 becomes 65535, 16384 becomes 49152, and 32768 stays.
    // Negating 0 would give 0 again, so it is sent to the far end by hand.
    return pan ? uint16_t(-pan) : UINT16_MAX;
}

bool read_palettes(uint32_t head_number, CalibrationSightings &sightings, QString &log)
{
    for (size_t i = 0; i < sightings.size(); ++i) {
        const char *name = calibration_palettes[i].name;
        uint8_t pan_bytes[2], tilt_bytes[2];
        pal_position_by_name(head_number, name, pan_bytes, tilt_bytes);
        // The low byte comes first: 0x34 and 0x12 give 0x1234.
        const auto pan = uint16_t(pan_bytes[1] << 8 | pan_bytes[0]);
        const auto tilt = uint16_t(tilt_bytes[1] << 8 | tilt_bytes[0]);
        // Both at 0 count as a missing palette, while one of them may be 0. The sightings may be
        // half filled on return, so they are used only after true.
        if (!pan && !tilt) {
            log += QString("Error: no %1 palette ").arg(name);
            return false;
        }
        sightings[i].pan = negated_pan(pan);
        sightings[i].tilt = tilt;
    }
    return true;
}

QString summary_of(const QStringList &lines)
{
    // The words have to match those put into the logs, in case too. A line counts once for a word,
    // however often it has it, and a count of 0 leaves out its heading.
    const auto counted = [&lines](const char *word, const char *heading) {
        const int count = lines.filter(word).size();
        return count ? heading + QString::number(count) : QString();
    };
    return "Head calibration" + counted("Success", ", Successes: ") + counted("Warning", ", Warnings: ") +
           counted("Error", ", Errors:");
}

} // namespace

CalibrationResult Vis::Room::calibrateHead(uint32_t itemId, const CalibrationSightings &sightings,
                                           QString &log)
{
    // The calibrator is a member that all heads share, so the lock has to last from
    // setTargetPoints to the end of solve.
    const QMutexLocker lock(&mutex);
    const RenderObject *head = findItem(itemId);
    if (!head || !head->hasElements()) {
        log += "software bug: no room object or not fixture";
        return {};
    }
    std::vector<QVector3D> corners;
    std::vector<fixtureCalibrator::PanTiltAngles> angles;
    for (const CalibrationSighting &sighting : sightings) {
        const PanTilt degrees = head->panTiltDegrees(sighting.pan, sighting.tilt);
        corners.push_back(sighting.corner);
        angles.push_back({degrees.pan, degrees.tilt});
    }
    calibrator.setTargetPoints(std::move(corners));
    return calibrator.solve(angles, log, head->headOffset().x(), head->headOffset().z());
}

void vis_calibrate_head(uint32_t item_id, const CalibrationSightings &sightings, QString &log)
{
    StageItem *item = item_find(item_id);
    if (!item) {
        log += "Error: software bug, no item or room";
        return;
    }
    const CalibrationResult found = built_main_room()->calibrateHead(item_id, sightings, log);
    if (!found.valid)
        return;
    // A NaN or an infinity in one of the six values spoils the sum, so a single test covers them.
    if (!std::isfinite(found.x + found.y + found.z + found.rotationX + found.rotationY + found.rotationZ)) {
        log += "Error: software bug, NaN value returned";
        return;
    }
    if (!found.accurate)
        log += QString(found.panInverted ? " " : "") +
               "Warning: solution may not be accurate, check measurements";
    else if (!found.panInverted)
        log += "Success";
    ++vis_edit_count;
    item_set_transform(item, found.x, found.y, found.z, found.rotationX, found.rotationY, found.rotationZ);
}

bool vis_calibrate_heads(QString &report, QStringList *details)
{
    static int runs;
    // A refusal or a marker fault returns before the report is touched. The reason goes to the
    // details.
    if (const QString refusal = vis_edit_refusal(); !refusal.isEmpty()) {
        if (details)
            *details = QStringList(refusal);
        return false;
    }
    const StageItem *markers = find_markers();
    if (const char *fault = fault_of_markers(markers)) {
        cmd_report(fault, 1);
        if (details)
            *details = QStringList(fault);
        return false;
    }

    const auto room = built_main_room(); // held, so that it is built once for all heads
    CalibrationSightings seen = corners_of(*markers);
    QStringList lines;
    for (const StageItem *item : heads_to_calibrate()) {
        QString line = QString("Head %1 ").arg(item->head_number);
        // The corners go on in the opposite direction round the rectangle: downstage right,
        // upstage right, upstage left, downstage left. A corner moves together with its pan and
        // tilt, so the pairs stay intact.
        if (read_palettes(item->head_number, seen, line))
            vis_calibrate_head(item->id, {seen[0], seen[3], seen[2], seen[1]}, line);
        lines += line;
    }

    host_log_debug("starting calibration %d", ++runs);
    for (const QString &line : lines)
        host_log_debug("\t%s", qPrintable(line));
    report += summary_of(lines);
    if (details)
        *details = lines;
    // Closed once, after the last head, and not between heads.
    undo_close_step();
    return true;
}
