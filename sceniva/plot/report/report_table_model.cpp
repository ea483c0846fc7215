/*
 * Gives Qt the cells and headings of a table and writes the same values as CSV. The values come
 * from heading() and cell() of a subclass, and the callers here keep row and column inside the
 * table before they ask. A channel number is also split here into universe and address.
 */
#include "sceniva/plot/report/report_table_model.h"

#include <algorithm>

#include "engine/foundation/files/replace_file.h"
#include "engine/show/settings/universes.h"

// Quotes inside the text are doubled before it is wrapped in quotes: a"b becomes "a""b".
static QString csvCell(QString text)
{
    const auto splitsTheField = [](QChar c) { return c == ',' || c == '"' || c == '\n' || c == '\r'; };
    if (std::none_of(text.cbegin(), text.cend(), splitsTheField))
        return text;
    return '"' + text.replace('"', "\"\"") + '"';
}

QVariant ReportTableModel::data(const QModelIndex &index, int role) const
{
    // An invalid index has row and column -1, which hasIndex() refuses, so cell() never sees them.
    return role == Qt::DisplayRole && hasIndex(index.row(), index.column())
               ? cell(index.row(), index.column())
               : QVariant();
}

QVariant ReportTableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount())
        return {};
    const Heading column = heading(section);
    if (column.text.isEmpty())
        return {};
    return role == Qt::DisplayRole  ? QVariant(column.text)
           : role == ColumnSizeRole ? column.size
                                    : QVariant();
}

bool ReportTableModel::writeCSV(const QString &path) const
{
    QString text;
    const auto addLine = [&](auto valueIn) {
        QStringList cells;
        for (int column = 0; column < columnCount(); ++column)
            cells += csvCell(valueIn(column).toString());
        text += cells.join(" ,") + '\n';
    };
    addLine([this](int column) { return headerData(column, Qt::Horizontal); });
    for (int row = 0; row < rowCount(); ++row)
        addLine([this, row](int column) { return cell(row, column); });
    return replace_file(path, text.toUtf8());
}

void ReportTableModel::setTableName(const QString &name)
{
    nameText = name;
    emit tableNameChanged(name);
}

void ReportTableModel::setNote(const QString &note)
{
    noteText = note;
    emit noteChanged(note);
}

// The channel is shifted to count from 0 for the division, then back: with S for UNIVERSE_SLOTS,
// channel S is address S of universe 1, and S + 1 is address 1 of universe 2.
DmxAddress DmxAddress::of(uint32_t channel)
{
    return channel ? DmxAddress{(channel - 1) / UNIVERSE_SLOTS + 1, (channel - 1) % UNIVERSE_SLOTS + 1}
                   : DmxAddress();
}
