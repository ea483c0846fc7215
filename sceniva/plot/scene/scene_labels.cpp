// The labels of the symbols.

#include <QGraphicsView>
#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/helpers/calibration_rectangle.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_item.h"
#include "sceniva/plot/symbols/plot_label_item.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/taken_places.h"

namespace Plot
{

namespace
{

// Labels of a lower rank are placed first, and keep a place that two labels want.
int labelRank(const PlotItem &symbol)
{
    const RenderElement *element = symbol.element();
    const bool selected = element && element->isSelected();
    return (symbol.parentItem() ? 2 : 0) + (selected ? 0 : 1);
}

// Notes where the symbol takes clicks. False when its label lies on a fixture that was noted before: a click
// on the label would select that fixture. Only the middle half of a symbol counts, since the rectangle round
// a turned symbol is too large.
bool takeClicks(TakenPlaces &fixtures, const PlotObjectSymbol &symbol, const QPointF &label, qreal scale)
{
    const bool free = fixtures.isFree(centredRect(1, 1).translated(label));
    const QRectF bounds = symbol.sceneBoundingRect();
    const QSizeF half = bounds.size() * scale / 2;
    fixtures.add(centredRect(half.width(), half.height()).translated(bounds.center() * scale));
    return free;
}

} // namespace

void Scene::setDisplayMode(DisplayMode wanted)
{
    if (wanted == labelMode || wanted > DISPLAY_INTENSITY)
        return;
    labelMode = wanted;
    forEachSymbol([wanted](PlotItem &symbol) { symbol.setDisplayMode(wanted); });
    emit displayModeChanged(wanted);
}

void Scene::setTextOption(TextOption option, bool on)
{
    if (labelOptions.testFlag(option) == on)
        return;
    labelOptions.setFlag(option, on);
    forEachSymbol([this](PlotItem &symbol) { symbol.setDisplayMode(labelMode); });
}

void Scene::setTransformText(bool transformText)
{
    if (std::exchange(labelsScale, transformText) == transformText)
        return;
    updateTextLabels();
    centreTextLabels();
    update();
    emit transformTextChanged(transformText);
}

void Scene::updateTextLabels()
{
    forEachSymbol(&PlotItem::updateTextLabel);
}

void Scene::captureViewScale()
{
    pixelsPerMetre = views().isEmpty() ? 1 : float(views().first()->transform().m11());
}

void Scene::centreTextLabels()
{
    captureViewScale();
    forEachSymbol(&PlotItem::centreTextLabel);
    thinOutLabels();
    if (calibrationRectangle)
        calibrationRectangle->layoutLabels();
    updateGismo();
}

void Scene::labelHasChanged()
{
    if (!thinOutTimer.isActive())
        thinOutTimer.start(0);
}

// Heads that hang close together, or behind one another, would have their labels in a pile.
void Scene::thinOutLabels()
{
    thinOutTimer.stop();
    if (labelsScale)
        return;
    std::vector<PlotLabelItem *> byRank[4];
    forEachSymbol([&byRank](PlotItem &symbol) {
        if (symbol.label && symbol.label->hasRoom() && symbol.isVisible())
            byRank[labelRank(symbol)].push_back(symbol.label);
    });
    constexpr qreal tile_pixels = 48;
    TakenPlaces places(tile_pixels), fixtures(tile_pixels);
    for (const auto &labels : byRank) {
        for (PlotLabelItem *label : labels) {
            const QPointF centre = label->parentItem()->mapToScene(label->pos()) * pixelsPerMetre;
            const PlotObjectSymbol *fixture = PlotObjectSymbol::from(label->parentItem());
            const bool covered =
                fixture && fixture->id && !takeClicks(fixtures, *fixture, centre, pixelsPerMetre);
            label->setCrowdedOut(covered ||
                                 !places.take(label->inkRect().adjusted(-1, 0, 1, 0).translated(centre)));
        }
    }
}

// The fixture or cell whose label is seen at `place`. Only pages have labels that lie under symbols.
PlotItem *Scene::labelledAt(const QPointF &place, const QTransform &toPixels) const
{
    const QPointF middle = toPixels.map(place) + QPointF(0.5, 0.5); // of the pixel: it shows what lies there
    PlotItem *named = nullptr;
    forEachSymbol([&](PlotItem &symbol) { // as they are drawn, the topmost last
        if (!labelsScale && symbol.label && symbol.label->isVisible() && symbol.element() &&
            QRectF(symbol.label->inkRect().toRect())
                .contains(symbol.label->deviceTransform(toPixels).inverted().map(middle)))
            named = &symbol;
    });
    return named;
}

void Scene::drawTextLabels(QPainter &painter, const QTransform &toPixels) const
{
    if (labelsScale)
        return;
    const QRectF exposed = painter.hasClipping() ? painter.clipBoundingRect() : QRectF();
    forEachSymbol([&](PlotItem &symbol) {
        if (!symbol.label || !symbol.label->isVisible())
            return;
        const QTransform place = symbol.label->deviceTransform(toPixels);
        if (!exposed.isEmpty() && !exposed.intersects(place.mapRect(symbol.label->boundingRect())))
            return;
        painter.setWorldTransform(place);
        symbol.label->draw(painter);
    });
    painter.setWorldTransform({});
}

} // namespace Plot
