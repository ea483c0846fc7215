/*
 * Lists the objects on the stage with the load that hangs on them. A first pass over the stage
 * items makes a row for each object and notes its index; a second adds the weight and DMX universe
 * of each head to the row of its parent. The texts for position and size are put together on
 * request, in a form that depends on the item's code.
 */
#include "sceniva/plot/report/position_table_model.h"

#include <QHash>

#include "engine/palettes/groups/head_filter.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "sceniva/plot/scene/ruler.h"
#include "sceniva/scene/room/head_address.h"
#include "sceniva/scene/room/name_text.h"

namespace
{

// Fixed notation with one decimal, so 12 shows as 12.0.
QString oneDecimal(float value)
{
    return QString::number(value, 'f', 1);
}

// Beside rulers in feet, a bare number would be taken for feet.
QString withLengths(const QString &form, const QVector3D &metres)
{
    const char *unit = Plot::showIsImperial() ? "m" : "";
    return form.arg(oneDecimal(metres.x()) + unit, oneDecimal(metres.y()) + unit,
                    oneDecimal(metres.z()) + unit);
}

// Curved trusses are left out because their first size is shown as a diameter, not a length.
bool isStraightRig(uint32_t code)
{
    return code == ITEM_CODE_OLD_TRUSS || code == ITEM_CODE_STRAIGHT_TRUSS || code == ITEM_CODE_PIPE;
}

void addHungHead(PositionRow &row, const StageItem &item)
{
    // The type is found by the item's own personality id, not through the head record, so the
    // weight counts even when there is no patched record.
    const Personality *type = personalities;
    while (type && type->id != item.personality_id)
        type = type->next;
    // A head of unknown type adds neither weight nor universe.
    if (!type)
        return;
    row.weight += type->body.weight;
    const HeadRecord *head = head_patched_record(int(item.head_index));
    if (head && type->id != PERSON_DIMMER_ID) // a dimmer's DMX goes to its rack, not to the truss
        if (const uint32_t address = vis_head_address(*head))
            row.universes.insert(DmxAddress::of(address).universe);
}

} // namespace

PositionTableModel::PositionTableModel(QObject *parent) : ReportTableModel(parent)
{
    setTableName(tr("Truss and Pipes"));
    // Holds indexes, not pointers, because rows may move in memory as it grows.
    QHash<uint32_t, size_t> rowOfItem;
    for (const StageItem *item = stage_items; item; item = item->next) {
        if (item->kind != ITEM_OBJECT)
            continue;
        // Taken before the push, so it is the index that the new row will get.
        rowOfItem[item->id] = rows.size();
        // The size goes in as length, height, width, which sizeText shows as %1, %2 and %3. Weight
        // and universes start empty for the second pass.
        rows.push_back({item->code,
                        {item->x, item->y, item->z},
                        {item->length, item->height, item->width},
                        0,
                        {},
                        vis_name_text(item->name)});
    }
    // The contains test matters: for an unknown parent, operator[] would insert index 0 and charge
    // the head to the first row.
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD && rowOfItem.contains(uint32_t(item->parent_id)))
            addHungHead(rows[rowOfItem[uint32_t(item->parent_id)]], *item);
    setNote(
        tr("Weights include only fixtures for which the weight is specified in Ardova.  The indicated weight "
           "does not include rigging, cableing or the truss itself."));
}

ReportTableModel::Heading PositionTableModel::heading(int column) const
{
    // Indexed by column, so the order must match the constants that cell switches on.
    const Heading headings[COLUMN_COUNT] = {{tr("Name"), {20, 1}},
                                            {tr("Position"), {30, 1}},
                                            {tr("Size"), {30, 1}},
                                            {tr("Weight of fixtures"), {13, 2}},
                                            {tr("DMX Universes"), {12, 1}}};
    return headings[column];
}

QString PositionTableModel::positionText(const PositionRow &row)
{
    // Height is the second coordinate: in metric, a pipe at (1, 6.5, 2) reads (1.0, 2.0) Trim:
    // 6.5.
    const bool isRig = isStraightRig(row.code) || row.code == ITEM_CODE_CURVED_TRUSS;
    return withLengths(isRig ? tr("(%1, %3) Trim: %2") : "(%1, %3) %2", row.position);
}

QString PositionTableModel::sizeText(const PositionRow &row)
{
    if (row.code == ITEM_CODE_CURVED_TRUSS)
        return withLengths(tr("Diameter %1 (%2x%3)"), row.size);
    return withLengths(isStraightRig(row.code) ? tr("Length: %1 (%2x%3)") : "(%1x%2x%3)", row.size);
}

QVariant PositionTableModel::cell(int row, int column) const
{
    const PositionRow &object = rows[size_t(row)];
    switch (column) {
    case NAME:
        return object.name;
    case POSITION:
        return positionText(object);
    case SIZE:
        return sizeText(object);
    case WEIGHT:
        return oneDecimal(object.weight);
    // The universes column is the one left over, so it has no case of its own.
    default:
        QStringList universes;
        for (const uint32_t universe : object.universes)
            universes += QString::number(universe);
        return universes.join(", ");
    }
}
