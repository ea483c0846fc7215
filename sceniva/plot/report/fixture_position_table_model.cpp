/*
 * Takes a snapshot of the heads on the stage for a report. The constructor walks the linked list
 * of stage items once, turns each head item into a row and sorts the rows; cells are then served
 * from those rows without going back to the engine. Columns are known by their place alone, so the
 * headings, the two column constants and the texts in cell must stay in step.
 */
#include "sceniva/plot/report/fixture_position_table_model.h"

#include <algorithm>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/items.h"
#include "sceniva/scene/room/head_address.h"
#include "sceniva/scene/room/name_text.h"

namespace
{

// Columns 7 to 9 are x, y and z, and 10 to 12 the rotations: column 11 reads rotation[1], the yaw.
constexpr int FIRST_PLACE_COLUMN = 7, FIRST_ANGLE_COLUMN = 10;
constexpr struct {
    const char *text;
    int width;
} POSITION_HEADINGS[] = {{"Head", 6},     {"Name", 20},   {"Manufacturer", 20}, {"Model", 20}, {"Mode", 20},
                         {"Universe", 6}, {"Address", 6}, {"X Pos", 6},         {"Y Pos", 6},  {"Z Pos", 6},
                         {"X Rot", 6},    {"Y Rot", 6},   {"Z Rot", 6}};

FixturePositionRow rowOfHeadItem(const StageItem &item)
{
    FixturePositionRow row;
    row.headNumber = item.head_number;
    row.position = {item.x, item.y, item.z};
    row.rotation = {item.pitch, item.yaw, item.roll};
    // A head that can't be looked up still gets a row, with its number, place and rotation but no
    // texts.
    if (!head_table || !chan_valid(item.head_index))
        return row;
    const HeadRecord &head = head_table[item.head_index];
    row.name = vis_name_text(head.name);
    if (head.personality) {
        row.manufacturer = vis_name_text(head.personality->manufacturer);
        row.model = vis_name_text(head.personality->short_name);
        row.mode = vis_name_text(head.personality->mode);
        row.dmx = DmxAddress::of(vis_head_address(head));
    }
    return row;
}

QString numberOrBlank(uint32_t number)
{
    return number ? QString::number(number) : QString();
}

} // namespace

FixturePositionTableModel::FixturePositionTableModel(QObject *parent) : ReportTableModel(parent)
{
    setTableName("Positions");
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD)
            rows.push_back(rowOfHeadItem(*item));
    // Stable, so heads that share a number keep the order of the stage list.
    std::ranges::stable_sort(rows, {}, &FixturePositionRow::headNumber);
}

int FixturePositionTableModel::columnCount(const QModelIndex &) const
{
    return int(std::size(POSITION_HEADINGS));
}

ReportTableModel::Heading FixturePositionTableModel::heading(int column) const
{
    return {tr(POSITION_HEADINGS[column].text), {POSITION_HEADINGS[column].width, 1}};
}

QVariant FixturePositionTableModel::cell(int row, int column) const
{
    const FixturePositionRow &head = rows[size_t(row)];
    // The angles must be tested first, since their columns would pass the test for places too.
    if (column >= FIRST_ANGLE_COLUMN)
        return QString::number(head.rotation[column - FIRST_ANGLE_COLUMN]) + "°";
    if (column >= FIRST_PLACE_COLUMN)
        return QString::number(head.position[column - FIRST_PLACE_COLUMN]) + "m";
    // Columns from 7 up have returned by now, so the index fits this array.
    const QString texts[FIRST_PLACE_COLUMN] = {QString::number(head.headNumber),
                                               head.name,
                                               head.manufacturer,
                                               head.model,
                                               head.mode,
                                               numberOrBlank(head.dmx.universe),
                                               numberOrBlank(head.dmx.address)};
    return texts[column];
}
