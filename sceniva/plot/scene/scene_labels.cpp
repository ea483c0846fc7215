// The labels of the symbols.

#include <QGraphicsView>

#include "sceniva/plot/helpers/calibration_rectangle.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_item.h"
#include "sceniva/plot/symbols/plot_label_item.h"
#include "sceniva/plot/taken_places.h"

namespace Plot
{

namespace
{

// Who comes first keeps a place that two labels want.
int labelRank(const PlotItem &symbol)
{
    const RenderElement *element = symbol.element();
    const bool selected = element && element->isSelected();
    return (symbol.parentItem() ? 2 : 0) + (selected ? 0 : 1);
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
    TakenPlaces places(tile_pixels);
    for (const auto &labels : byRank) {
        for (PlotLabelItem *label : labels) {
            const QPointF centre = label->parentItem()->mapToScene(label->pos()) * pixelsPerMetre;
            label->setCrowdedOut(!places.take(label->inkRect().adjusted(-1, 0, 1, 0).translated(centre)));
        }
    }
}

} // namespace Plot
