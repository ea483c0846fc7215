// The plots of the paperwork, drawn by a plot scene of its own.
#include "sceniva/plot/report/report_document.h"

#include <algorithm>

#include "sceniva/plot/report/page_labels.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/room/room.h"

void ReportDocument::paintPlots(QPrinter &device, const std::shared_ptr<Vis::Room> &room,
                                Vis::ReportOptions options)
{
    // One scene serves all the plots, so display mode, view and scale carry over from one page to
    // the next, and each step sets what it needs. The sizes below come from charWidth, which begin
    // must have measured.
    Plot::Scene scene(room);
    scene.printMode = true;
    scene.setFrameWidth(float(2 * charWidth));
    scene.setTheme(Plot::THEME_PRINT);
    scene.setLocusSize(int(1.5 * charWidth));

    // Front views come only with a labelled set: FrontPlots alone draws nothing. With HeadPlots
    // and FrontPlots there are up to three pages, with DmxPlots as well up to six.
    const auto paintLabelled = [&](Plot::DisplayMode labels, const QString &flown, const QString &floor,
                                   const QString &front) {
        scene.setDisplayMode(labels);
        paintPlotPage(scene, device, Plot::VIEW_FLOWN_PLAN, flown);
        paintPlotPage(scene, device, Plot::VIEW_FLOOR_PLAN, floor);
        if (options & Vis::FrontPlots)
            paintPlotPage(scene, device, Plot::VIEW_FRONT, front);
    };
    if (options & Vis::HeadPlots)
        paintLabelled(Plot::DISPLAY_HEAD_NUMBERS, tr("Flown Plot Heads"), tr("Floor Plot Heads"),
                      tr("Front Plot Heads"));
    if (options & Vis::DmxPlots)
        paintLabelled(Plot::DISPLAY_ADDRESSES, tr("Flown Plot DMX"), tr("Floor Plot DMX"),
                      tr("Front Plot DMX"));
    if (options & Vis::RiggingPlots) {
        paintPlotPage(scene, device, Plot::VIEW_FLOWN_RIGGING_PLAN, tr("Rigging Plan"));
        paintPlotPage(scene, device, Plot::VIEW_RIGGING_SIDE, tr("Rigging Side Elevation"));
    }
    if (options & Vis::PositionPlots)
        paintPositionPlots(scene, device);
}

// The size of the plot on the page. At a small scale the scene's own margin would vanish under the frame, and
// with it what hangs at the edge.
QSizeF ReportDocument::fitScene(Plot::Scene &scene, const QSizeF &space) const
{
    // Worked out afresh at each call, because the scene rect may grow in between.
    const auto fitted = [&] { return scene.sceneRect().size().scaled(space, Qt::KeepAspectRatio); };
    const qreal metresPerDot = scene.sceneRect().width() / fitted().width();
    // Take a scene of 20 by 10 m on 4000 by 3000 dots: it is fitted to 4000 by 2000, or 0.005 m
    // per dot. Frame and text line of 160 dots then need 0.8 m. Were LEAST_MARGIN 0.5, each side
    // would gain 0.3 m. What an earlier call added isn't taken into account, so a second call on
    // the same rect widens it again.
    const qreal lacking = (scene.frameWidth() + lineHeight) * metresPerDot - Plot::Scene::LEAST_MARGIN;
    if (lacking > 0)
        scene.setSceneRect(scene.sceneRect() + (QMarginsF() + lacking));
    return fitted();
}

void ReportDocument::paintScene(Plot::Scene &scene, const QRectF &rect, bool withDatum)
{
    const Plot::DrawingArea area = {rect, scene.sceneRect()};
    const PageLabels labels(scene, area, painter);
    painter.save();
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(Qt::black, 0));
    scene.drawFrame(painter, area);
    scene.render(&painter, rect, area.scene, Qt::KeepAspectRatio);
    if (withDatum)
        scene.drawDatum(painter, area);
    painter.restore();
    // The labels come last, so that the plot can't cover them, and after restore, so that they
    // start from the page's own pen and brush.
    labels.paint(painter);
}

void ReportDocument::paintPlotPage(Plot::Scene &scene, QPrinter &device, Plot::ViewType view,
                                   const QString &pageTitle)
{
    // Lines and labels are sized for the scale, which only a first build tells.
    scene.setView(view);
    const qreal width = scene.pageRectFor(content).width();
    // A view without symbols uses up no page, since nothing has been drawn yet.
    if (scene.noSymbols)
        return;
    // Dots per unit of the scene: 4000 dots for a width of 20 give 200.
    scene.printScale = float(width / scene.sceneRect().width());
    scene.setView(view);
    scene.centreTextLabels();
    scene.resetSceneRect();

    drawPageHeader(pageTitle);
    drawPageFooter();
    const QPointF corner = scene.pageRectFor(content).topLeft();
    // fitScene runs before paintScene is entered, so paintScene already sees the widened scene
    // rect and a target of the same proportions.
    paintScene(scene, QRectF(corner, fitScene(scene, content.size())), true);
    // Each plot leaves a fresh page behind, with cursor at the top. That is why paintTable doesn't
    // turn the page again for the first sheet.
    newPage(device, true);
}

void ReportDocument::paintPositionPlots(Plot::Scene &scene, QPrinter &device)
{
    // The gap has to be larger than the title. The page test below counts plot and gap but not the
    // title, which the gap makes up for. On content 60 lines high a plot may take 57: 57 + 3
    // passes the test, and title and plot end at 59.5.
    const qreal titleHeight = 2.5 * lineHeight, gap = 3 * lineHeight;
    bool anyDrawn = false;
    scene.setView(Plot::VIEW_POSITION);
    for (const uint32_t id : scene.room()->rigIds()) {
        scene.setAttachObject(id);
        if (!scene.attachObjectHasItems)
            continue;
        // Without this limit the plot of an upright boom would be higher than the page.
        const QSizeF space(content.width(), content.height() - gap);
        scene.printScale = float(fitScene(scene, space).width() / scene.sceneRect().width());
        scene.rebuild();
        // The rebuild for the new scale may change the scene's extent, so the plot is fitted again
        // before its height is used.
        const QSizeF size = fitScene(scene, space);
        // Plots follow each other down the page while they fit. With 60 lines and plots of 20, the
        // second starts at 25.5 and fits; the third would start at 51 and needs 23, so it goes to
        // a new page. The first plot needs header and footer but no new page, as the current one
        // is still untouched.
        if (!anyDrawn || cursor + size.height() + gap > content.bottom()) {
            if (anyDrawn)
                newPage(device, true);
            drawPageHeader("Position Plots");
            drawPageFooter();
        }
        anyDrawn = true;

        const QRectF title(content.left(), cursor, content.width(), titleHeight);
        painter.drawRect(title);
        painter.drawText(title, Qt::AlignCenter, scene.title());
        paintScene(scene, QRectF(title.bottomLeft(), size), false);
        cursor = title.bottom() + size.height() + gap;
    }
    // If no position had items, the page is still fresh and stays in use for the tables.
    if (anyDrawn)
        newPage(device, true);
}
