/*
 * Sets up and takes down the scene of a plot, and holds the setters for its looks and the fitting
 * to a page. The constructor connects three single-shot timers, the room and the focus line, and
 * from then on their signals drive the scene's slots. A setter stores its value first and then
 * asks for a repaint; symbols, labels or the scene's rectangle that depend on the value are
 * brought up to date in between.
 */
#include "sceniva/plot/scene/scene.h"

#include "sceniva/plot/gismos/gismo.h"
#include "sceniva/plot/helpers/calibration_rectangle.h"
#include "sceniva/plot/helpers/focus_line.h"
#include "sceniva/plot/symbols/plot_element_symbol.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

Scene::Scene(std::shared_ptr<Vis::Room> room, QObject *parent)
    : QGraphicsScene(parent), shownRoom(std::move(room))
{
    setItemIndexMethod(NoIndex); // an index costs more with every move than it saves
    thinOutTimer.setSingleShot(true);
    answerTimer.setSingleShot(true);
    modelTimer.setSingleShot(true);
    connect(&thinOutTimer, &QTimer::timeout, this, &Scene::thinOutLabels);
    connect(&answerTimer, &QTimer::timeout, this, &Scene::releaseHeldSymbols);
    connect(&modelTimer, &QTimer::timeout, this, &Scene::makeRoomForModels);
    connect(this, &QGraphicsScene::selectionChanged, this, &Scene::qtSelectionChanged);
    if (shownRoom)
        connectRoom();
    connectFocusLine();
}

// The symbols call back as they go, which they can't once only the base class is left.
Scene::~Scene()
{
    // Removing selected symbols can change the selection, and neither qtSelectionChanged() nor a
    // listener outside should hear of that from a scene that is going.
    blockSignals(true);
    clearItems();
}

void Scene::connectRoom()
{
    using Vis::Room;
    const Room *from = room();
    connect(from, &Room::roomHasBeenCreated, this, &Scene::roomHasBeenCreated);
    connect(from, &Room::newShowFile, this, &Scene::forgetMoves);
    connect(from, &Room::groupChanged, this, &Scene::updateGroup);
    connect(from, &Room::hasConsoleSelectionChanged, this, &Scene::updateHasConsoleSelection);
    connect(from, &Room::objectMoved, this, &Scene::objectHasMoved);
    connect(from, &Room::itemsMoved, this, &Scene::updateGismo); // once for all: it looks at every target
    connect(from, &Room::attributeTargetsStateChanged, this, &Scene::attributeTargetsStateChanged);
    connect(from, &Room::objectModelDataReceived, this, &Scene::recreateObject);
    connect(from, &Room::roomHasBeenUpdated, this, &Scene::pollIntensitiesTextLabelChanges);
    connect(from, &Room::roomHasBeenUpdated, this, &Scene::settleDrag);
    connect(from, &Room::trackerZoneDataChanged, this, &Scene::trackerZoneMoved);
    connect(from, &Room::ArdovaActionChanged, this, &Scene::updateArdovaActions);
}

void Scene::forEachSymbol(const std::function<void(PlotItem &)> &visit) const
{
    // The vector has null entries for items that aren't shown. A symbol is visited before its own
    // cells.
    for (PlotObjectSymbol *symbol : itemsById) {
        if (!symbol)
            continue;
        visit(*symbol);
        for (PlotElementSymbol *cell : symbol->cells)
            visit(*cell);
    }
}

// ---- How it looks ----------------------------------------------------------------------------------------

void Scene::setTheme(ThemeType wanted)
{
    // This destroys the old style, so a reference from plotStyle() mustn't be kept across a change
    // of theme. The symbols refresh afterwards because they should find the new one.
    theme = PlotStyle::forTheme(wanted);
    forEachSymbol(&PlotItem::refresh);
    centreTextLabels();
    update();
}

void Scene::setFrameWidth(float pixels)
{
    frameBand = pixels;
    update();
}

void Scene::setLocusSize(int pixels)
{
    // std::exchange stores the new size and returns the old one, so the same size again costs no
    // repaint.
    if (std::exchange(locusSize, pixels) != pixels)
        update();
}

void Scene::setShowDatum(bool show)
{
    if (std::exchange(showDatum, show) != show)
        update();
}

void Scene::setIncludeDatumInRect(bool include)
{
    if (std::exchange(includeDatumInRect, include) == include)
        return;
    resetSceneRect();
    update();
}

void Scene::setOptions(Options wanted)
{
    // An unchanged value ends here, so optionsChanged is emitted for real changes only.
    if (std::exchange(options, wanted) == wanted)
        return;
    update();
    emit optionsChanged(options);
}

void Scene::connectSettings(Vis::Settings &settings)
{
    // The signal tells of later changes only, so the present options are taken first.
    setOptions(settings.plotOptions());
    connect(&settings, &Vis::Settings::plotOptionsChanged, this, &Scene::setOptions);
}

// ---- Pages -----------------------------------------------------------------------------------------------

double Scene::heightForWidth(double width) const
{
    // A rectangle of 10 by 4 m gives a height of 200 for a width of 500. An empty one gives 0,
    // which avoids a division by zero.
    return sceneRect().isEmpty() ? 0 : width * sceneRect().height() / sceneRect().width();
}

QRectF Scene::pageRectFor(const QRectF &page)
{
    // The choice is made from the size without landscape, so that a second call for the same page
    // doesn't turn the plot back. A plot of 12 by 5 m on a page of 200 by 300 is wide where the
    // page is tall, so it is turned.
    const QSizeF upright = plotProjection.landscape() ? sceneRect().size().transposed() : sceneRect().size();
    setLandscape((page.width() > page.height()) != (upright.width() > upright.height()));
    // The rectangle has to be read again after setLandscape(). One of 5 by 12 m would fill 125 by
    // 300 of that page, at its top left corner.
    return {page.topLeft(), sceneRect().size().scaled(page.size(), Qt::KeepAspectRatio)};
}

} // namespace Plot
