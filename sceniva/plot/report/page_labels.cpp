#include "sceniva/plot/report/page_labels.h"

#include <algorithm>
#include <set>

#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_label_item.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"

namespace
{

constexpr int LABEL_FONT_DOTS = 100; // texts are measured at this size, and scaled when they are drawn
constexpr qreal LABEL_TILE_POINTS = 12;

// Where a label may move to, in font sizes along and across its text: the nearest first.
const std::vector<QPointF> &stepsAside()
{
    static const std::vector<QPointF> steps = [] {
        constexpr int farthest = 12;
        constexpr qreal line_spacing = 1.05;
        std::vector<QPointF> all;
        for (int across = -farthest; across <= farthest; ++across)
            for (int along = -farthest; along <= farthest; ++along)
                all.emplace_back(along, across * line_spacing);
        std::ranges::stable_sort(all, {}, Plot::lengthOf);
        return all;
    }();
    return steps;
}

QPointF nearestPointOf(const QRectF &box, const QPointF &point)
{
    return {std::clamp(point.x(), box.left(), box.right()), std::clamp(point.y(), box.top(), box.bottom())};
}

} // namespace

PageLabels::PageLabels(Plot::Scene &scene, const Plot::DrawingArea &area, const QPainter &painter)
    : dotsPerPoint(painter.device()->logicalDpiY() / 72.0),
      inside(area.device - (QMarginsF() + scene.frameWidth())),
      pageAngle(scene.projection().landscape() ? -90 : 0), font(painter.font()),
      bodies(LABEL_TILE_POINTS * dotsPerPoint)
{
    font.setPixelSize(LABEL_FONT_DOTS);
    const QFontMetricsF metrics(font, painter.device());
    const QTransform toPage = area.toDevice();
    for (QGraphicsItem *item : scene.items(Qt::AscendingOrder)) {
        const PlotObjectSymbol *symbol = PlotObjectSymbol::from(item);
        if (!symbol || !symbol->label || !symbol->label->isVisible())
            continue;
        symbol->label->hide();
        addLabel(*symbol, toPage, metrics);
        addBody(*symbol, toPage);
    }
    // Labels of rigging are the longest, so they are the first to get a place beside their symbol.
    std::stable_partition(labels.begin(), labels.end(), [](const Label &label) { return label.ofRigging; });
    chooseLayout();
}

void PageLabels::addLabel(const PlotObjectSymbol &symbol, const QTransform &toPage,
                          const QFontMetricsF &metrics)
{
    constexpr qreal blank = 0.3; // font sizes between two labels
    const PlotLabelItem &own = *symbol.label;
    labels.push_back({own.text(), !symbol.hasElements, toPage.map(own.scenePos()),
                      symbol.rotation() + own.rotation(), own.font().pixelSize() * own.scale() * toPage.m11(),
                      metrics.horizontalAdvance(own.text()) / LABEL_FONT_DOTS + blank});
}

// Rigging takes up only the space along its lines: the rectangle round a curved or slanting truss is mostly
// empty.
void PageLabels::addBody(const PlotObjectSymbol &symbol, const QTransform &toPage)
{
    if (symbol.hasElements)
        return bodies.add(toPage.mapRect(symbol.sceneBoundingRect()));
    const QTransform bodyToPage = symbol.body->sceneTransform() * toPage;
    for (const QPolygonF &outline : symbol.body->path().toSubpathPolygons(bodyToPage)) {
        for (int i = 1; i < outline.size(); ++i) {
            const QLineF line(outline[i - 1], outline[i]);
            const int pieces = int(line.length() / (LABEL_TILE_POINTS * dotsPerPoint)) + 1;
            for (int piece = 0; piece < pieces; ++piece) {
                const QRectF box(line.pointAt(qreal(piece) / pieces), line.pointAt((piece + 1.0) / pieces));
                bodies.add(box.normalized() + (QMarginsF() + dotsPerPoint));
            }
        }
    }
}

// ---- Finding places --------------------------------------------------------------------------------------

// Smaller letters are taken only when they save most of the labels that would be left out. The last size is
// the plot's own scale, which a very large rig needs and a PDF viewer can still enlarge.
void PageLabels::chooseLayout()
{
    size_t leftOut = SIZE_MAX;
    for (const qreal leastPoints : {6.5, 5.0, 0.0}) {
        Layout tried = layoutFor(leastPoints);
        const auto missing = size_t(std::ranges::count(tried, 0, &Place::size));
        if (2 * missing < leftOut) {
            layout = std::move(tried);
            leftOut = missing;
        }
        if (!leftOut)
            return;
    }
}

PageLabels::Layout PageLabels::layoutFor(qreal leastPoints) const
{
    const auto sizeOf = [&](const Label &label) {
        return std::max(label.scaledSize, leastPoints * dotsPerPoint);
    };
    Layout places(labels.size());
    Plot::TakenPlaces taken(LABEL_TILE_POINTS * dotsPerPoint);
    for (size_t i = 0; i < labels.size(); ++i) {
        const Place own = {sizeOf(labels[i]), labels[i].anchor, labels[i].symbolAngle};
        const QRectF box = boxOf(labels[i], own);
        if (!labels[i].ofRigging && inside.contains(box) && taken.take(box))
            places[i] = own;
    }

    // Places near which a search has failed: for other labels there none is tried.
    std::set<std::tuple<bool, qint64, qint64>> crowded;
    for (size_t i = 0; i < labels.size(); ++i) {
        const Label &label = labels[i];
        const QPointF cell = label.anchor / (2 * sizeOf(label));
        const std::tuple spot(label.ofRigging, qRound64(cell.x()), qRound64(cell.y()));
        if (places[i].size || crowded.contains(spot))
            continue;
        places[i] = placeAside(label, sizeOf(label), taken);
        if (!places[i].size)
            crowded.insert(spot);
    }
    return places;
}

// Finds the nearest free place beside the symbol. A label on another symbol would seem to be that one's.
PageLabels::Place PageLabels::placeAside(const Label &label, qreal size, Plot::TakenPlaces &taken) const
{
    const QTransform turn = QTransform().rotate(pageAngle).scale(size, size);
    const QRectF atAnchor = boxOf(label, {size, label.anchor, pageAngle});
    for (const QPointF &step : stepsAside()) {
        const QRectF box = atAnchor.translated(turn.map(step));
        if (inside.contains(box) && bodies.isFree(box) && taken.take(box))
            return {size, box.center(), pageAngle};
    }
    return {};
}

QRectF PageLabels::boxOf(const Label &label, const Place &place)
{
    const QRectF upright = Plot::centredRect(label.proportion * place.size, place.size);
    return QTransform().rotate(place.angle).mapRect(upright).translated(place.centre);
}

// ---- Painting --------------------------------------------------------------------------------------------

void PageLabels::paint(QPainter &painter) const
{
    constexpr qreal pointer_width = 0.035, figure_height = 0.72, backing_height = 0.9; // in font sizes
    const QColor backing(255, 255, 255, 215); // dims the lines that would run through the figures
    painter.save();
    for (size_t i = 0; i < labels.size(); ++i) {
        if (!layout[i].size || layout[i].centre == labels[i].anchor)
            continue;
        painter.setPen(QPen(Qt::black, pointer_width * layout[i].size));
        painter.drawLine(labels[i].anchor, nearestPointOf(boxOf(labels[i], layout[i]), labels[i].anchor));
    }

    painter.setFont(font);
    painter.setPen(Qt::black);
    const QFontMetricsF metrics(font, painter.device());
    const QTransform page = painter.transform();
    for (size_t i = 0; i < labels.size(); ++i) {
        const auto &[size, centre, angle] = layout[i];
        if (!size)
            continue;
        painter.setTransform(page);
        painter.translate(centre);
        painter.rotate(angle);
        painter.scale(size / LABEL_FONT_DOTS, size / LABEL_FONT_DOTS);
        const qreal width = metrics.horizontalAdvance(labels[i].text);
        painter.fillRect(Plot::centredRect(width, backing_height * LABEL_FONT_DOTS), backing);
        painter.drawText(QPointF(-width, figure_height * LABEL_FONT_DOTS) / 2, labels[i].text);
    }
    painter.restore();
}
