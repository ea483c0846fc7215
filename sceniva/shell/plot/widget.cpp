#include "sceniva/shell/plot/widget.h"

#include "engine/show/items/items.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/design/design_sidebar.h"
#include "sceniva/shell/plot/param_store.h"

#include <QHBoxLayout>
#include <set>

namespace Plot
{

Widget::Widget(ParamStore *params, QWidget *parent)
    : WindowChild(parent), plot(new Scene(vis_room(0), this)), shown(new View(plot, this)),
      sidebar(new DesignSidebar(this))
{
    constexpr float frame_pixels = 10;
    // With a small font labels hide less of their symbols, and the long tool bar fits more screens.
    QFont smallFont = font();
    smallFont.setPixelSize(fontInfo().pixelSize() * 5 / 6);
    plot->setFont(smallFont);
    toolbar->setStyleSheet(QString("font-size: %1px;").arg(smallFont.pixelSize()));

    makeModeActions();
    makeElevationActions();
    makeViewActions();
    makeUndoActions();
    fillToolbar();
    makeMenu();
    connectSidebar();

    plot->setFrameWidth(frame_pixels);
    plot->setTheme(THEME_SCREEN);
    plot->setTransformText(false);
    plot->setIncludeDatumInRect(false);
    plot->connectSettings(*vis_settings());
    params->connectScene(plot);
    plot->setSelectMode(SELECT_HEADS, false);
    if (plot->room()->isBuilt()) {
        plot->roomHasBeenCreated();
    }
    params->connectView(shown);

    auto *container = new QWidget(this);
    auto *content = new QHBoxLayout(container);
    content->setContentsMargins(0, 0, 0, 0);
    content->setSpacing(0);
    content->addWidget(sidebar);
    content->addWidget(shown);
    sidebar->hide();
    layout()->addWidget(container);
    shown->installEventFilter(this);             // the focus comes to the view,
    shown->viewport()->installEventFilter(this); // and clicks to what it scrolls
    setFocusProxy(shown);
    refitSoon();
}

// Deletes the scene before the controls: it signals changes while it is emptied, which controls that are gone
// can't take.
Widget::~Widget()
{
    delete shown;
    delete plot;
}

// ---- The items selected in design mode -------------------------------------------------------------------

void Widget::connectSidebar()
{
    // Queued: a click that selects another item first deselects the last.
    connect(plot, &Scene::selectionChanged, this, &Widget::updateSelectedObjects, Qt::QueuedConnection);
    connect(sidebar, &DesignSidebar::selectItems, this, &Widget::selectItems);
    connect(sidebar, &DesignSidebar::deselectItems, this, &Widget::deselectItems);
    connect(sidebar, &DesignSidebar::selectSingleItem, this, &Widget::selectNewItem);
    connect(plot, &Scene::itemHasMoved, sidebar, &DesignSidebar::poll, Qt::QueuedConnection);

    const Vis::Room *room = plot->room();
    connect(room, &Vis::Room::roomHasBeenCreated, sidebar, &DesignSidebar::poll, Qt::QueuedConnection);
    // viewChanged often means that the scene has new symbols, as after most edits. The same items are
    // selected again, since the user goes on with them.
    connect(plot, &Scene::viewChanged, this, [this] { selectSymbols(selection, true); });
    connect(room, &Vis::Room::newShowFile, this, &Widget::forgetSelection);
}

void Widget::updateSelectedObjects()
{
    std::set<uint32_t> joined;
    for (const PlotObjectSymbol *symbol : plot->selectedSymbols()) {
        joined.insert(symbol->objectId);
    }
    const size_t left = std::erase_if(
        selection, [&](uint32_t id) { return plot->symbolOf(id) ? !joined.erase(id) : !item_find(id); });
    if (left || !joined.empty()) { // a choice made in the plot ends that of the items which it doesn't show
        std::erase_if(selection, [this](uint32_t id) { return !plot->symbolOf(id); });
    }
    selection.insert(selection.end(), joined.begin(), joined.end());
    sidebar->setSelection(selection);
}

// Selects the symbols with one signal for all, since each receiver goes through the whole selection.
void Widget::selectSymbols(const SelectedItems &ids, bool selected)
{
    if (ids.empty()) {
        return;
    }
    QSignalBlocker quiet(plot);
    for (const uint32_t id : ids) {
        selected ? plot->selectItem(id) : plot->deselectItem(id);
    }
    quiet.unblock();
    emit plot->selectionChanged();
}

void Widget::selectItems(const SelectedItems &ids)
{
    std::set<uint32_t> listed(selection.begin(), selection.end());
    std::ranges::copy_if(ids, std::back_inserter(selection),
                         [&listed](uint32_t id) { return listed.insert(id).second; });
    selectSymbols(ids, true);
}

void Widget::deselectItems(const SelectedItems &ids)
{
    const std::set<uint32_t> leaving(ids.begin(), ids.end());
    std::erase_if(selection, [&leaving](uint32_t id) { return leaving.contains(id); });
    selectSymbols(ids, false);
}

void Widget::selectNewItem(uint32_t id)
{
    plot->selectSingleItem(id);
    selection = {id};
    sidebar->poll();
    sidebar->setSelection(selection);
}

void Widget::forgetSelection()
{
    deselectItems(std::exchange(selection, {}));
}

void Widget::addObjectClicked()
{
    sidebar->showAddObjectDialog();
}

// ---- Keeping the plot fitted -----------------------------------------------------------------------------

// Fits the plot into the view, after the layout has given that its new size.
void Widget::refitSoon()
{
    QTimer::singleShot(0, shown, &View::readBaseScaleFactor);
}

void Widget::resizeEvent(QResizeEvent *event)
{
    WindowChild::resizeEvent(event);
    shown->readBaseScaleFactor();
    refitSoon(); // the tool bar may have changed its height
}

void Widget::showEvent(QShowEvent *)
{
    shown->readBaseScaleFactor();
}

void Widget::showToolbar()
{
    WindowChild::showToolbar();
    refitSoon();
}

void Widget::hideToolbar()
{
    WindowChild::hideToolbar();
    refitSoon();
}

} // namespace Plot
