/*
 * Lays out the paperwork page by page and turns it into a PDF that replaces the target only when
 * it is complete. writePdf sets up a printer on an unfinished file and calls writeReport, which
 * begins the painter, paints plots and then sheets, and ends it. begin measures the font and page,
 * and the painting steps rely on those sizes, so it must come first. The steps share cursor, which
 * newPage puts back to the top. failure is set but never cleared here, so a document that failed
 * goes on reporting it.
 */
#include "sceniva/plot/report/report_document.h"

#include <QFileInfo>
#include <QLocale>
#include <QPrinter>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/unfinished_file.h"
#include "sceniva/plot/report/fixture_table_model.h"
#include "sceniva/plot/report/position_table_model.h"

// QPrinter says nothing of a write that failed. A whole PDF ends by telling where its index stands, and the
// index isn't there when bytes before it are missing.
static bool isWholePdf(const QString &path)
{
    // The last 64 bytes are enough for the closing words. If they read "startxref 48211 %%EOF",
    // byte 48211 must begin with "xref". Bytes lost earlier shift the index away from there, and
    // the test fails. A PDF that keeps its index in a stream would fail it too.
    constexpr qint64 trailer_size = 64;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || !file.seek(std::max<qint64>(file.size() - trailer_size, 0)))
        return false;
    // simplified() makes line ends into single spaces, so split gives clean words. An empty file
    // yields fewer than two and is refused.
    const QList<QByteArray> words = file.readAll().simplified().split(' ');
    return words.size() >= 2 && words.last() == "%%EOF" && file.seek(words[words.size() - 2].toLongLong()) &&
           file.read(4) == "xref";
}

// The average width is measured, since fonts of the same shape give quite different averages of their own.
static qreal averageWidth(const QFontMetrics &metrics)
{
    const QString letters = "abcdefghijklmnopqrstuvwxyz0123456789";
    return qreal(metrics.horizontalAdvance(letters)) / letters.size();
}

ReportDocument::ReportDocument(const QString &fileName) : showName(QFileInfo(fileName).completeBaseName()) {}

bool ReportDocument::writePdf(const QString &path, const std::shared_ptr<Vis::Room> &room,
                              Vis::ReportOptions options)
{
    constexpr qreal margin_mm = 7; // office printers can't reach nearer to the edge
    // The unfinished file goes into the target's own folder, so the final move doesn't cross file
    // systems.
    const UnfinishedFile unfinished(QFileInfo(path).absolutePath());
    if (unfinished.path().isEmpty()) {
        failure = CANNOT_BEGIN;
        return false;
    }
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(unfinished.path());
    printer.setPageSize(QPageSize(QPageSize::A4));
    // Adding a number to QMarginsF adds it to all four sides.
    printer.setPageMargins(QMarginsF() + margin_mm, QPageLayout::Millimeter);
    printer.setDocName(showName);
    if (!writeReport(printer, room, options))
        return false;
    // The order matters: the file is checked, then closed with its data synced, and only then
    // moved over the target. A failure at any of these steps skips the move.
    FILE *written = isWholePdf(unfinished.path()) ? unfinished.open() : nullptr;
    if (!written || !file_close_synced(written) || !fs_move_file_overwrite(unfinished.path(), path))
        failure = CANNOT_FINISH;
    return failure == NO_FAILURE;
}

bool ReportDocument::writeReport(QPrinter &device, const std::shared_ptr<Vis::Room> &room,
                                 Vis::ReportOptions options)
{
    // Without a room the device isn't touched, and that counts as success.
    if (!room)
        return true;
    productHeader = true;
    if (!begin(device))
        return false;
    if (options & Vis::Plots)
        paintPlots(device, room, options);
    cursor = content.top();
    if (options & Vis::PatchSheets)
        paintSheets(device, options);
    end();
    return failure == NO_FAILURE;
}

void ReportDocument::paintSheets(QPrinter &device, Vis::ReportOptions options)
{
    if (options & Vis::FixtureSheet)
        paintTable(*FixtureTableModel::fixtureSheet(options & Vis::SortByHeadNo), device);
    if (options & Vis::DimmerSheet)
        paintTable(*FixtureTableModel::dimmerSheet(), device);
    if (options & Vis::RiggingSheet)
        paintTable(PositionTableModel(), device);
}

bool ReportDocument::printTable(QPrinter &device, const ReportTableModel &model)
{
    // begin tries landscape only when it finds the device in portrait, so an orientation left from
    // before would skip the test of the width.
    device.setPageOrientation(QPageLayout::Portrait);
    if (!begin(device, &model))
        return false;
    paintTable(model, device);
    end();
    return failure == NO_FAILURE;
}

bool ReportDocument::begin(QPrinter &device, const ReportTableModel *model)
{
    constexpr int font_points = 8;
    if (!model)
        device.setPageOrientation(QPageLayout::Portrait);
    created = QDateTime::currentDateTime();
    if (!painter.begin(&device)) {
        failure = CANNOT_BEGIN;
        return false;
    }
    QFont font = painter.font();
    font.setFamilies({"Liberation Sans", "Helvetica"}); // what "Helvetica" is differs from system to system
    font.setPointSize(font_points);
    painter.setFont(font);
    // The widths hold for this device's resolution, so they can be measured only after the painter
    // has begun.
    charWidth = averageWidth(painter.fontMetrics());
    lineHeight = painter.fontMetrics().height();

    // The painter counts from the corner of the printable area already.
    paintRect = QRectF({}, device.pageLayout().paintRectPixels(device.resolution()).size());
    // The five lines left free above are exactly the band of drawPageHeader. Of the five below,
    // the footer takes the lowest three. With lines of 150 pixels, content starts 750 pixels down
    // and the footer band 450 pixels above the bottom edge.
    content = paintRect.adjusted(3 * charWidth, 5 * lineHeight, -3 * charWidth, -5 * lineHeight);
    pageNumber = 1;
    cursor = content.top();
    painter.setPen(QPen(Qt::black, 1));

    // The width can be judged only with the font measured, so a wide table is found out after
    // painting has begun. Painting ends, the page is turned, and begin runs once more; by then the
    // page isn't portrait, which stops the recursion.
    if (model && device.pageLayout().orientation() == QPageLayout::Portrait && isWiderThanPage(*model)) {
        end();
        return device.setPageOrientation(QPageLayout::Landscape) && begin(device, model);
    }
    return true;
}

void ReportDocument::end()
{
    painter.end();
}

void ReportDocument::newPage(QPrinter &device, bool count)
{
    // Painting goes on after a failure here; writeReport and printTable report it at the end.
    if (!device.newPage())
        failure = CANNOT_FINISH;
    // With count false the sheet keeps the number of the one before, as paintTable wants for
    // further columns of the same rows.
    pageNumber += count;
    cursor = content.top();
}

void ReportDocument::drawPageHeader(const QString &pageTitle)
{
    const QRectF band(paintRect.x() + 2 * lineHeight, paintRect.y(), paintRect.width() - 4 * lineHeight,
                      5 * lineHeight);
    setBold(true);
    painter.drawText(band, Qt::AlignCenter, pageTitle.isEmpty() ? showName : showName + " : " + pageTitle);
    setBold(false);
    painter.drawText(band, Qt::AlignRight | Qt::AlignTop,
                     productHeader ? "Tolvane Sceniva" : "Tolvane Ardova");
    painter.drawText(band, Qt::AlignLeft | Qt::AlignTop,
                     QLocale::system().toString(created, QLocale::ShortFormat));
}

void ReportDocument::drawPageFooter()
{
    const qreal margin = 3 * lineHeight;
    const QRectF band(paintRect.x() + margin, paintRect.bottom() - margin, paintRect.width() - 2 * margin,
                      margin);
    painter.drawText(band, Qt::AlignHCenter | Qt::AlignTop, tr("Page %1").arg(pageNumber));
}

void ReportDocument::setBold(bool bold)
{
    QFont font = painter.font();
    font.setWeight(bold ? QFont::Bold : QFont::Normal);
    painter.setFont(font);
}

bool ReportDocument::textFits(const QString &text, const QRectF &rect, int flags)
{
    // The union equals rect only if the text lies wholly inside it. A rect whose top has passed
    // its bottom is invalid and holds nothing.
    return rect.isValid() && painter.boundingRect(rect, flags, text).united(rect) == rect;
}
