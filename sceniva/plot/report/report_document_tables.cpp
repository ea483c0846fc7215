// The tables of the paperwork.
#include "sceniva/plot/report/report_document.h"

#include <algorithm>

#include "sceniva/plot/report/report_table_model.h"

// Both heights are in lines of text. paintTable reckons its rows per page from them and paintRow
// draws by them, so the two stay in step.
static constexpr qreal HEADER_ROW_LINES = 2.5, DATA_ROW_LINES = 1.5;
static constexpr qreal COLUMN_GAP = 3; // pixels

qreal ReportDocument::columnWidth(const ReportTableModel &model, int column) const
{
    const int characters =
        model.headerData(column, Qt::Horizontal, ReportTableModel::ColumnSizeRole).toSize().width();
    // One character of padding is added. With 12 characters of 60 pixels the column is 13 * 60 + 3
    // = 783 wide; paintRow takes the padding and gap off again, which leaves 720 for the text.
    return (characters + 1) * charWidth + COLUMN_GAP;
}

bool ReportDocument::isWiderThanPage(const ReportTableModel &model) const
{
    // This needs content and charWidth, so begin asks only after setting both.
    qreal width = 0;
    for (int column = 0; column < model.columnCount(); ++column)
        width += columnWidth(model, column) - charWidth;
    return width > content.width();
}

std::vector<ReportDocument::ColumnGroup> ReportDocument::columnGroups(const ReportTableModel &model) const
{
    std::vector<ColumnGroup> groups;
    qreal used = 0;
    for (int column = 0; column < model.columnCount(); ++column) {
        const qreal width = columnWidth(model, column);
        // Columns are taken in order until the next would reach the page width. With 2000 pixels
        // and three columns of 783, two make 1566 and the third opens a new group. A column wider
        // than the page still gets a group, so none is dropped.
        if (groups.empty() || used + width >= content.width()) {
            groups.emplace_back();
            used = 0;
        }
        groups.back().push_back({column, width});
        used += width;
    }
    return groups;
}

bool ReportDocument::isBlank(const ReportTableModel &model, const ColumnGroup &columns, int firstRow,
                             int endRow)
{
    // endRow is not included.
    for (int row = firstRow; row < endRow; ++row)
        for (const TableColumn &column : columns)
            if (!model.index(row, column.index).data().toString().isEmpty())
                return false;
    return true;
}

// A text that is too long for its column is squeezed, so that none of it is lost.
void ReportDocument::drawCell(const QRectF &rect, int flags, const QString &text)
{
    if (text.isEmpty())
        return;
    // Measured in the current font, so bold headings are judged by their bold width.
    const qreal needed = painter.boundingRect(rect, flags, text).width();
    if (needed <= rect.width())
        return painter.drawText(rect, flags, text);
    painter.save();
    // Moving the origin to the cell first keeps its left edge in place while the width shrinks. A
    // text of 400 pixels in a cell of 300 is drawn at 0.75 of its width and at full height.
    painter.translate(rect.topLeft());
    painter.scale(rect.width() / needed, 1);
    painter.drawText(QRectF(0, 0, needed, rect.height()), flags | Qt::TextDontClip, text);
    painter.restore();
}

void ReportDocument::paintRow(const ReportTableModel &model, const ColumnGroup &columns, int row)
{
    const bool isHeader = row == HEADER_ROW;
    const qreal height = (isHeader ? HEADER_ROW_LINES : DATA_ROW_LINES) * lineHeight;
    qreal left = content.left();
    for (const auto &[index, width] : columns) {
        const QRectF rect(left + charWidth / 2, cursor, width - charWidth - COLUMN_GAP, height);
        if (isHeader)
            drawCell(rect, int(Qt::AlignCenter) | Qt::TextWordWrap,
                     model.headerData(index, Qt::Horizontal).toString());
        else
            drawCell(rect, int(Qt::AlignLeft | Qt::AlignVCenter) | Qt::TextSingleLine,
                     model.index(row, index).data().toString());
        // index is the column's number in the model, not in the group. Only the table's very first
        // column goes without a line on its left, so a sheet of further columns begins with one.
        if (index)
            painter.drawLine(QLineF(left - 1, cursor, left - 1, cursor + height));
        left += width;
    }
    cursor += height;
    // left has by now reached the end of the last column, so the rule is as wide as the group.
    painter.drawLine(QLineF(content.left(), cursor, left, cursor));
}

void ReportDocument::paintNote(const QString &note, QPrinter &device)
{
    constexpr int flags = int(Qt::AlignLeft) | Qt::TextWordWrap;
    if (note.isEmpty())
        return;
    QRectF rect = content;
    // Near the bottom of the page this can leave a rect of no height. textFits then says no, and
    // the note moves to a new page.
    rect.setTop(cursor + lineHeight);
    if (!textFits(note, rect, flags)) {
        newPage(device, true);
        rect = content;
    }
    QRectF drawn;
    painter.drawText(rect, flags, note, &drawn);
    cursor += drawn.height();
}

void ReportDocument::paintTable(const ReportTableModel &model, QPrinter &device)
{
    const std::vector<ColumnGroup> groups = columnGroups(model);
    // With content 60 lines high, (60 - 2.5) / 1.5 gives 38 rows, which fill 59.5 lines. The lower
    // limit of 1 keeps the loop below moving on a very low page.
    const int rowsPerPage =
        std::max(int((content.height() / lineHeight - HEADER_ROW_LINES) / DATA_ROW_LINES), 1);
    for (int first = 0; first < model.rowCount(); first += rowsPerPage) {
        const int end = std::min(first + rowsPerPage, model.rowCount());
        for (const ColumnGroup &columns : groups) {
            // The first group is printed even when blank, because it is the one that raises the
            // page number.
            if (&columns != &groups.front() && isBlank(model, columns, first, end))
                continue; // few dimmers use their last addresses
            // Sheets with further columns of the same rows repeat the page number.
            if (cursor > content.top())
                newPage(device, &columns == &groups.front());
            drawPageHeader(model.tableName());
            drawPageFooter();
            setBold(true);
            paintRow(model, columns, HEADER_ROW);
            setBold(false);
            for (int row = first; row < end; ++row)
                paintRow(model, columns, row);
        }
    }
    // This is outside the loop, so a table without rows still gets its note.
    paintNote(model.note(), device);
}

void ReportDocument::paintTables(const std::vector<const ReportTableModel *> &models, QPrinter &device)
{
    // The painter must have begun already. A table with rows starts on a page of its own, since
    // the one before has moved cursor.
    for (const ReportTableModel *model : models)
        paintTable(*model, device);
}
