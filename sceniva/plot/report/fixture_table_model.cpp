/*
 * Turns the engine's list of patched heads into rows and shows them through a changeable list of
 * columns. Options decide which heads become rows, so changing them loads again; columns decide
 * what is shown of a row, so changing them resets the views but keeps the rows. The comparator
 * outlives a load, which lets a reload come out in the order last chosen. The constructor must set
 * it before the first load, because the sort there calls it.
 */
#include "sceniva/plot/report/fixture_table_model.h"

#include <algorithm>

#include <QHash>

#include "engine/colour/gels.h"
#include "engine/palettes/groups/head_filter.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/items.h"
#include "sceniva/scene/room/head_address.h"
#include "sceniva/scene/room/name_text.h"

namespace
{

// The name of the object that each head hangs on, by the head's first channel.
QHash<uint32_t, QString> positionsOfHeads()
{
    // Names are gathered in a pass of their own, because a head may stand before its object in the
    // list.
    QHash<uint32_t, QString> objectNames, positions;
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_OBJECT)
            objectNames[item->id] = vis_name_text(item->name);
    // A parent that isn't an object gives an empty position. If two items share a head_index, the
    // later one wins.
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD)
            positions[item->head_index] = objectNames.value(uint32_t(item->parent_id));
    return positions;
}

bool isGenericObject(const Personality &type)
{
    // qstricmp ignores case and returns 0 for equal texts, hence the negation.
    const auto isNamed = [&type](const char *name) { return !qstricmp(type.short_name, name); };
    return !qstricmp(type.manufacturer, "generic") &&
           (isNamed("camera") || isNamed("bitmap") || isNamed("moving object"));
}

bool isListed(const HeadRecord &head, FixtureTableModel::Options options)
{
    using Model = FixtureTableModel;
    // Of a multi-head channel only the main part passes, and a channel with a head_offset is
    // dropped. The personality is tested first because the conditions below and rowOfHead
    // dereference it.
    if (!head.personality || head.head_offset ||
        (head.chan_type & CHAN_MULTI_HEAD && !(head.chan_type & CHAN_MULTI_MAIN)))
        return false;
    // A head needs the switch of its own sort, dimmer or fixture, and must then pass both
    // exclusions. With ShowFixtures alone, a generic camera and a virtual head are both left out.
    return options.testFlag(head.personality->id == PERSON_DIMMER_ID ? Model::ShowDimmers
                                                                     : Model::ShowFixtures) &&
           (options & Model::ShowGenericObjects || !isGenericObject(*head.personality)) &&
           (options & Model::ShowVirtualDimmers || !(head.state & STATE_VIRTUAL));
}

FixtureRow rowOfHead(const HeadRecord &head, const QString &position)
{
    const Personality &type = *head.personality;
    const QString gel = head.gel ? QString::fromStdString(gel_code_text(head.gel)) : QString();
    // The values must follow the order of the fields in FixtureRow. The empty braces are the
    // addresses, which are filled in below.
    FixtureRow row = {head.head_number,
                      vis_name_text(head.name),
                      vis_name_text(type.manufacturer),
                      vis_name_text(type.short_name),
                      vis_name_text(type.mode),
                      gel,
                      position,
                      type.body.weight,
                      {},
                      head.index,
                      head.layout_long,
                      head.layout_word_1};
    row.addresses[0] = DmxAddress::of(vis_head_address(head));
    // The extra addresses start at slot 1, behind the head's own, so there must be no more than
    // five of them to fit the array of six.
    std::ranges::transform(head.extra_address, row.addresses.begin() + 1, DmxAddress::of);
    return row;
}

QString addressText(const DmxAddress &dmx)
{
    // Universe 1, address 7 becomes 01-007. Address 0 gives an empty text, whatever the universe.
    return dmx.address
               ? QString("%1-%2").arg(dmx.universe, 2, 10, QChar('0')).arg(dmx.address, 3, 10, QChar('0'))
               : QString();
}

// Null for a column that isn't a plain text.
QString FixtureRow::*textOfColumn(FixtureTableModel::Column column)
{
    // Returning a pointer to the member lets cell read a text and chooseOrder sort by it from the
    // same mapping.
    switch (column) {
    case FixtureTableModel::ColHeadName:
        return &FixtureRow::headName;
    case FixtureTableModel::ColGel:
        return &FixtureRow::gel;
    case FixtureTableModel::ColPosition:
        return &FixtureRow::position;
    case FixtureTableModel::ColManufacturer:
        return &FixtureRow::manufacturer;
    case FixtureTableModel::ColModel:
        return &FixtureRow::model;
    case FixtureTableModel::ColMode:
        return &FixtureRow::mode;
    default:
        return nullptr;
    }
}

bool isAddressColumn(FixtureTableModel::Column column)
{
    // Relies on the six DMX columns being consecutive in the enum. So does the index into
    // addresses: ColDmx3 - ColDmx1 is 2, the third address.
    return column >= FixtureTableModel::ColDmx1 && column <= FixtureTableModel::ColDmx6;
}

} // namespace

FixtureTableModel::FixtureTableModel(Columns columns, Options options, QObject *parent)
    : ReportTableModel(parent), columns(std::move(columns)), options(options)
{
    chooseOrder(ColHeadNo, Qt::AscendingOrder);
    setTableName(tr("Fixture Patch"));
    reloadData();
}

std::unique_ptr<FixtureTableModel> FixtureTableModel::fixtureSheet(bool byHeadNumber)
{
    const Columns columns = {ColHeadNo, ColDmx1, ColPosition, ColHang, ColManufacturer, ColModel, ColMode};
    auto sheet = std::make_unique<FixtureTableModel>(columns, ShowFixtures);
    // Column 1 of the list above is ColDmx1, so this sorts by the first address. Otherwise the
    // constructor's order by head number stands.
    if (!byHeadNumber)
        sheet->sort(1);
    return sheet;
}

std::unique_ptr<FixtureTableModel> FixtureTableModel::dimmerSheet()
{
    const Columns columns = {ColHeadNo, ColHeadName, ColBeamAngle, ColGel,  ColPosition, ColHang,
                             ColDmx1,   ColDmx2,     ColDmx3,      ColDmx4, ColDmx5,     ColDmx6};
    return std::make_unique<FixtureTableModel>(columns, ShowDimmers);
}

void FixtureTableModel::reloadData()
{
    // The rows may change only between the begin and end of the reset, which tells views to drop
    // what they know of the old ones.
    beginResetModel();
    rows.clear();
    const QHash<uint32_t, QString> positions = positionsOfHeads();
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched)
        if (isListed(*head, options))
            rows.push_back(rowOfHead(*head, positions.value(head->index)));
    std::ranges::stable_sort(rows, comparator);
    endResetModel();
}

void FixtureTableModel::setColumns(Columns newColumns)
{
    beginResetModel();
    columns = std::move(newColumns);
    endResetModel();
}

void FixtureTableModel::setOptions(Options newOptions)
{
    // exchange stores the new options before reloadData reads them, and returns the old ones, so
    // setting the same options again costs nothing.
    if (std::exchange(options, newOptions) != newOptions)
        reloadData();
}

// Columns that have no order of their own leave the one in force.
void FixtureTableModel::chooseOrder(Column column, Qt::SortOrder order)
{
    // The key is captured by value because the comparator lives on after this call. Descending
    // order swaps the operands: negating the result would make equal rows each come before the
    // other, which a sort doesn't allow.
    const auto orderBy = [this, order](auto key) {
        comparator = [key, order](const FixtureRow &a, const FixtureRow &b) {
            return order == Qt::AscendingOrder ? key(a) < key(b) : key(b) < key(a);
        };
    };
    // Weight, hang, beam angle and position match no branch. Texts are paired with the head
    // number, so heads of the same model run by number, and descending order reverses both.
    if (column == ColHeadNo)
        orderBy([](const FixtureRow &row) { return row.headNumber; });
    else if (isAddressColumn(column))
        orderBy([column](const FixtureRow &row) { return row.addresses[column - ColDmx1]; });
    else if (const auto text = textOfColumn(column); text && column != ColPosition)
        orderBy([text](const FixtureRow &row) { return std::tie(row.*text, row.headNumber); });
}

void FixtureTableModel::sort(int column, Qt::SortOrder order)
{
    // Qt views use column -1 for no sort column; it is out of range here and leaves the rows
    // alone.
    if (column < 0 || column >= columnCount())
        return;
    emit layoutAboutToBeChanged();
    chooseOrder(columns[size_t(column)], order);
    std::ranges::stable_sort(rows, comparator);
    emit layoutChanged();
}

int FixtureTableModel::headNameWidth() const
{
    // The column fits the longest name within these limits: a name of 52 characters gives 40, and
    // an empty table gives 10.
    constexpr int narrowest = 10, widest = 40;
    int longest = narrowest;
    for (const FixtureRow &row : rows)
        longest = std::max(longest, row.headName.size());
    return std::min(longest, widest);
}

ReportTableModel::Heading FixtureTableModel::heading(int column) const
{
    const Column id = columns[size_t(column)];
    if (isAddressColumn(id))
        return {tr("DMX"), {8, 1}};
    switch (id) {
    case ColHeadNo:
        return {tr("Head No"), {9, 1}};
    case ColHeadName:
        return {tr("Head Name"), {headNameWidth(), 1}};
    case ColGel:
        return {tr("Gel"), {15, 1}};
    case ColPosition:
        return {tr("Position"), {29, 1}};
    case ColManufacturer:
        return {tr("Manufacturer"), {16, 1}};
    case ColModel:
        return {tr("Model"), {20, 1}};
    case ColMode:
        return {tr("Mode"), {16, 1}};
    case ColWeight:
        return {tr("Weight"), {9, 1}};
    case ColHang:
        return {tr("Hang"), {13, 1}};
    case ColBeamAngle:
        return {tr("Beam Angle"), {6, 1}};
    default:
        return {};
    }
}

QString FixtureTableModel::hangName(uint32_t hangType)
{
    // The place in the list is the code. Only the low byte counts, so 0x102 reads as 2, Bottom
    // Front; a code past the end gives an empty text.
    const QStringList names = {{},
                               tr("Bottom Rear"),
                               tr("Bottom Front"),
                               tr("Top Rear"),
                               tr("Top Front"),
                               tr("Top Boom"),
                               tr("Bottom Boom")};
    return names.value(uint8_t(hangType));
}

QVariant FixtureTableModel::cell(int row, int column) const
{
    const FixtureRow &head = rows[size_t(row)];
    const Column id = columns[size_t(column)];
    // Text columns are answered here, so the switch below needs only the numbers.
    if (const auto text = textOfColumn(id))
        return head.*text;
    if (isAddressColumn(id))
        return addressText(head.addresses[id - ColDmx1]);
    switch (id) {
    case ColHeadNo:
        return QString::number(head.headNumber);
    case ColWeight:
        return QString::number(head.weight);
    case ColHang:
        return hangName(head.hangType);
    case ColBeamAngle:
        return head.beamAngle ? QString::number(head.beamAngle) + "°" : QVariant();
    default:
        return {};
    }
}
