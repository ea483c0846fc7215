#include "sceniva/shell/plot/widget.h"

#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/plot/param_store.h"

#include <QHBoxLayout>
#include <set>

namespace Plot
{

Widget::Widget(ParamStore *params, QWidget *parent)
    : WindowChild(parent), plot(new Scene(vis_room(0), this)), shown(new View(plot, this))
{
    constexpr float frame_pixels = 10;
    // Labels hide less of their symbols, and the long tool bar fits more screens.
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
    // Queued: a click that selects another item first deselects the last.
    connect(plot, &Scene::selectionChanged, this, &Widget::updateSelectedObjects, Qt::QueuedConnection);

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
    content = new QHBoxLayout(container);
    content->setContentsMargins(0, 0, 0, 0);
    content->addWidget(shown);
    layout()->addWidget(container);
    shown->installEventFilter(this);
    setFocusProxy(shown);
    refitSoon();
}

// The scene would tell of its emptying when the controls are gone.
Widget::~Widget()
{
    delete shown;
    delete plot;
}

void Widget::updateSelectedObjects()
{
    std::set<uint32_t> joined;
    for (const PlotObjectSymbol *symbol : plot->selectedSymbols()) {
        joined.insert(symbol->objectId);
    }
    std::erase_if(selection, [&joined](uint32_t id) { return !joined.erase(id); });
    selection.insert(selection.end(), joined.begin(), joined.end());
    emit selectedObjectsChanged(selection);
}

// ---- Keeping the plot fitted -----------------------------------------------------------------------------

// After the layout has given the view its new size.
void Widget::refitSoon()
{
    QTimer::singleShot(0, shown, &View::readBaseScaleFactor);
}

void Widget::resizeEvent(QResizeEvent *)
{
    shown->readBaseScaleFactor();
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
