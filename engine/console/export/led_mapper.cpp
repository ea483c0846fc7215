// Fixture types and the rig in the files of the LED mapper.

#include <QFileInfo>
#include <QVector3D>

#include "engine/console/exchange/led_fixture.h"
#include "engine/console/export/patch_export.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/mapper_writer.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/item_lookup.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"

namespace
{

// Enclose the fixture types in both the library files and the project.
constexpr char LIBRARY_BEGIN[] = "<LEDFixtureLibrary>\n", LIBRARY_END[] = "</LEDFixtureLibrary>\n";

bool is_mapped(const HeadRecord *head)
{
    // Without a selection every head that isn't virtual counts; with one, only the selected heads
    // do.
    return head && !(head->state & STATE_VIRTUAL) && (!selected_heads || (head->state & STATE_SELECTED));
}

// The box around the stage places of the mapped heads, used to turn a place into fractions from 0
// to 1.
struct RigBounds {
    RigBounds()
    {
        for (const StageItem *item = stage_items; item; item = item->next) {
            if (item->kind != ITEM_HEAD || !is_mapped(head_patched_record(item->head_index)))
                continue;
            const QVector3D place(item->x, item->y, item->z);
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = std::min(low[axis], place[axis]);
                high[axis] = std::max(high[axis], place[axis]);
            }
        }
        // An axis on which all heads share one place gets a length of 1, so that fractions()
        // doesn't divide by zero. With every head at height 4 the box runs from 4 to 5 and each
        // fraction is 0.
        for (int axis = 0; axis < 3; ++axis)
            high[axis] += low[axis] == high[axis];
    }

    QVector3D fractions(const StageItem &item) const
    {
        return (QVector3D(item.x, item.y, item.z) - low) / (high - low);
    }

    // The box starts inside out, so that the first head sets both corners. The initial value of
    // high is made from low, so low has to be declared first.
    QVector3D low = {1000, 1000, 1000};
    QVector3D high = -low;
};

VideoArea area_of_head(const HeadRecord &head, const RigBounds &bounds, bool front_view)
{
    constexpr double cell = 0.01;
    const ElementMatrix matrix =
        head.personality->options & HEAD_OPTIONS_DUP ? grid_person_matrix(head.personality) : ElementMatrix();
    // A matrix of 4 by 2 cells takes 0.04 by 0.02. Heads without duplicated elements have an empty
    // matrix here and count as one cell.
    VideoArea area = {0, 0, std::max(matrix.width, 1) * cell, std::max(matrix.height, 1) * cell, 0};
    const StageItem *item = item_of_head(head.index);
    // A head without a stage item stays at 0, 0 and is marked as not placed.
    area.placed = item;
    if (!item)
        return area;
    const QVector3D place = bounds.fractions(*item);
    // The front view mirrors x and runs down from the top, so 0.25 becomes 0.75. The other view
    // takes z as its second axis.
    area.x = front_view ? 1 - place.x() : place.x();
    area.y = front_view ? 1 - place.y() : place.z();
    area.rotation = front_view ? item->pitch : item->yaw;
    // Negative angles are turned into positive ones: -90 becomes 270.
    area.rotation += area.rotation < 0 ? 360 : 0;
    return area;
}

void write_rig(FILE *file, bool front_view)
{
    fputs(LIBRARY_BEGIN, file);
    // Each type's mark is set or cleared here, before the loop over the heads reads it. A head
    // whose type couldn't be described is thereby left out of the mapping.
    for (Personality *type = personalities; type; type = type->next)
        type->marks = pers_export_led_fixture(file, type) ? type->marks | PERSON_MARK_EXPORTED
                                                          : type->marks & ~PERSON_MARK_EXPORTED;
    fputs(LIBRARY_END, file);
    mapper_begin_mapping(file);
    const HeadItemLookup items;
    const RigBounds bounds;
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
        const Personality &type = *head->personality;
        if (head->head_offset == 0 && is_mapped(head) && (type.marks & PERSON_MARK_EXPORTED))
            mapper_write_head(file, *head, QString("%1 %2").arg(type.mode, type.short_name),
                              area_of_head(*head, bounds, front_view));
    }
    fputs("</Mapping>\n", file);
}

void write_whole_library(FILE *file, FILE *log)
{
    constexpr int heads_between_reports = 100;
    fputs(LIBRARY_BEGIN, file);
    for (int i = 0; i < headidx_count(); ++i) {
        if (i && i % heads_between_reports == 0)
            cmd_messagef2(0, "Head %i of %i", i, headidx_count());
        // The personalities pass through the shared chosen_personality one at a time, each
        // unloaded before the next is loaded. The one chosen before is lost; afterwards the last
        // one stays chosen, or none if its file couldn't be loaded.
        pers_unload(chosen_personality, false);
        pers_hed_path(headidx_entry(i)->file_stem, chosen_personality_file, sizeof chosen_personality_file);
        if ((chosen_personality = pers_load_file(chosen_personality_file)))
            pers_export_led_fixture(file, chosen_personality, log);
    }
    fputs(LIBRARY_END, file);
}

} // namespace

int led_mapper_library_one(const Personality *personality)
{
    ReplaceFile file(datadir_show_file("heads/ledmapperone.lml"));
    if (!personality || !file.stream())
        return 0;
    fputs(LIBRARY_BEGIN, file.stream());
    // A fixture that can't be mapped still leaves a finished file with an empty library, but the
    // result is 0.
    const int exported = pers_export_led_fixture(file.stream(), personality);
    fputs(LIBRARY_END, file.stream());
    return file.finish() ? exported : 0;
}

bool led_mapper_library()
{
    ReplaceFile file(datadir_show_file("heads/ledmapper.lml"));
    ReplaceFile log(datadir_show_file("heads/ledmapperlog.csv"));
    // The log's stream may be null; the export then goes on without a report.
    if (file.stream())
        write_whole_library(file.stream(), log.stream());
    // Only a failure of the library itself gives false. Trouble with the log is reported, but the
    // library still counts as written.
    if (!file.stream() || !file.finish()) {
        cmd_report("Unable to open ledmapper.lml", 1);
        return false;
    }
    if (!log.stream() || !log.finish())
        cmd_report("Unable to open ledmapperlog.csv", 1);
    else
        cmd_report("Generated LED Mapper log", 0);
    return true;
}

int led_mapper_project(int front_view)
{
    // Only the last extension is dropped, so a show named "tour.v2.abc" gives "tour.v2.lmp".
    const QString name = QFileInfo(QString::fromUtf8(show_file_name)).completeBaseName();
    return mapper_write_project(datadir_show_file(name + ".lmp"),
                                [=](FILE *file) { write_rig(file, front_view); });
}
