#pragma once
// Paints the paperwork on pages: plots first, then the tables.
//
//   report_document.cpp          the page with its header and footer, and the whole document
//   report_document_tables.cpp   tables, split down and across
//   report_document_plots.cpp    plots of the stage and of each lighting position; PageLabels labels them

#include <memory>
#include <vector>

#include <QCoreApplication>
#include <QDateTime>
#include <QPainter>

#include "sceniva/plot/vocabulary.h"
#include "sceniva/scene/engine/view_options.h"

class QPrinter;
class ReportTableModel;

namespace Plot
{
class Scene;
}
namespace Vis
{
class Room;
}

class ReportDocument
{
    Q_DECLARE_TR_FUNCTIONS(ReportDocument)

public:
    enum Error { NO_FAILURE = 0, CANNOT_BEGIN = 1, CANNOT_FINISH = 2 };

    explicit ReportDocument(const QString &fileName); // the show's, for the page headers
    QString baseName() const { return showName; }
    Error error() const { return failure; }

    // The paperwork as a PDF on A4. When that fails, an old file stays.
    bool writePdf(const QString &path, const std::shared_ptr<Vis::Room> &room, Vis::ReportOptions options);
    bool writeReport(QPrinter &device, const std::shared_ptr<Vis::Room> &room, Vis::ReportOptions options);
    bool printTable(QPrinter &device, const ReportTableModel &model); // a wide table is printed in landscape

    // ---- Its steps ----
    bool begin(QPrinter &device, const ReportTableModel *model = nullptr);
    void end();
    void newPage(QPrinter &device, bool count);
    void drawPageHeader(const QString &pageTitle);
    void drawPageFooter();
    void setBold(bool bold);
    bool textFits(const QString &text, const QRectF &rect, int flags);
    void paintTable(const ReportTableModel &model, QPrinter &device);
    void paintTables(const std::vector<const ReportTableModel *> &models, QPrinter &device);
    void paintPlotPage(Plot::Scene &scene, QPrinter &device, Plot::ViewType view, const QString &pageTitle);

private:
    struct TableColumn {
        int index;
        qreal width;
    };
    using ColumnGroup = std::vector<TableColumn>; // the columns that fit across one page
    static constexpr int HEADER_ROW = -1;

    void paintSheets(QPrinter &device, Vis::ReportOptions options);
    qreal columnWidth(const ReportTableModel &model, int column) const;
    bool isWiderThanPage(const ReportTableModel &model) const;
    std::vector<ColumnGroup> columnGroups(const ReportTableModel &model) const;
    static bool isBlank(const ReportTableModel &model, const ColumnGroup &columns, int firstRow, int endRow);
    void paintRow(const ReportTableModel &model, const ColumnGroup &columns, int row);
    void drawCell(const QRectF &rect, int flags, const QString &text);
    void paintNote(const QString &note, QPrinter &device);

    void paintPlots(QPrinter &device, const std::shared_ptr<Vis::Room> &room, Vis::ReportOptions options);
    void paintPositionPlots(Plot::Scene &scene, QPrinter &device);
    QSizeF fitScene(Plot::Scene &scene, const QSizeF &space) const;
    void paintScene(Plot::Scene &scene, const QRectF &rect, bool withDatum);

    QString showName;
    QPainter painter;
    int pageNumber = 1;
    QRectF paintRect, content; // device pixels
    qreal cursor = 0;          // where the next line goes
    qreal charWidth = 0, lineHeight = 0;
    QDateTime created;
    Error failure = NO_FAILURE;
    bool productHeader = false; // it is Sceniva's paperwork, not a console's
};
