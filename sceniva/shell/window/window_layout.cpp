/*
 * Takes down the panes of a window and builds those of its current mode. rebuildLayout starts from
 * nothing each time; what should outlast a pane sits in viewParams and plotParams. Every new pane
 * goes through adoptPane, which wires it to the toolbar signals and makes it the active one, so
 * the pane built last stays active unless the mode picks another. The menus have to exist first,
 * since buildSplitter reads the state of verticalSplitAction.
 */
#include "sceniva/shell/window/vis_window_private.h"

#include "sceniva/scene/engine/settings.h"
#include "sceniva/shell/window/vis_window.h"

#include <QSplitter>
#include <QVBoxLayout>
#include <malloc.h>

namespace Vis
{

namespace
{

constexpr int OUTPUT_SLOT = 4; // the live output, which several consoles may share

} // namespace

void VisWindowPrivate::deleteViews()
{
    for (size_t slot = 0; slot < views.size(); slot++) {
        if (views[slot]) {
            // The store lets go while the view still exists. The slot is a QPointer and turns null
            // with the delete, so view() gives null for it until the next createView.
            viewParams[slot].disconnectVis();
            delete views[slot];
        }
    }
    plotParams.disconnectPlot();
    delete plotWidget;
    malloc_trim(0); // a view takes hundreds of megabytes, which the C library would keep for later
}

void VisWindowPrivate::rebuildLayout()
{
    deleteViews();
    // These two are the parents of the panes put into them. Deleted earlier, they would take the
    // views along before the stores had let go.
    delete container;
    delete splitter;

    switch (mode) {
    case MODE_LIVE_PREVIEW:
        buildSplitter({OUTPUT_SLOT, 0});
        setActiveWidget(view(OUTPUT_SLOT));
        break;
    case MODE_3D_PLOT:
        buildSplitter({0});
        splitter->addWidget(createPlot(false));
        splitter->setSizes({window->width(), window->width()}); // equal shares
        setActiveWidget(view(0));
        break;
    case MODE_PLOT:
        layout->addWidget(createPlot(true));
        break;
    case MODE_SPLIT_CONSOLES:
        buildSplitter({0, 1});
        break;
    case MODE_TRI_CONSOLES:
    case MODE_QUAD_TRAINING:
    case MODE_QUAD_CONSOLES:
        buildGrid();
        break;
    case MODE_LIVE:
        layout->addWidget(createView(OUTPUT_SLOT, true));
        break;
    default:
        layout->addWidget(createView(consoleNumber, true));
        break;
    }
    if (shows_several_consoles(mode)) {
        view(0)->view()->setSource(settings->source());
    }
    // Null in MODE_PLOT, where no view was built, so the plot takes the focus.
    if (Widget *own = view(consoleNumber)) {
        own->raise();
    } else if (plotWidget) {
        plotWidget->setFocus();
    }
}

void VisWindowPrivate::buildSplitter(std::initializer_list<int> viewSlots)
{
    // The menu names the dividing line, Qt the row of panes: a vertical split puts them side by
    // side, which is Qt::Horizontal.
    splitter = new QSplitter(verticalSplitAction->isChecked() ? Qt::Horizontal : Qt::Vertical, window);
    splitter->setChildrenCollapsible(false);
    splitter->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (const int slot : viewSlots) {
        splitter->addWidget(createView(slot));
    }
    layout->addWidget(splitter);
    splitter->show();
}

void VisWindowPrivate::buildGrid()
{
    container = new QFrame(window);
    auto *grid = new QGridLayout(container);
    grid->setContentsMargins(1, 1, 1, 1);
    grid->setSpacing(2);
    const int consoles = mode == MODE_TRI_CONSOLES ? 2 : 4;
    int row = 0;
    if (mode == MODE_TRI_CONSOLES) {
        Widget *all = createView(OUTPUT_SLOT);
        all->setOutputName(tr("Combined Output"));
        grid->addWidget(all, row++, 0, 1, 2);
    }
    for (int slot = 0; slot < consoles; slot++) {
        Widget *console = createView(slot);
        console->setOutputName(tr("Console %1").arg(slot + 1));
        // In the tri mode row is 1 by now, below the output that spans both columns, so slots 0
        // and 1 share row 1. In the quad modes row is 0, and slot 3 gets row 3 / 2 = 1 and column
        // 3 % 2 = 1.
        grid->addWidget(console, row + slot / 2, slot % 2);
    }
    layout->addWidget(container);
    container->show();
}

Widget *VisWindowPrivate::createView(int slot, bool only)
{
    // The other slots show one output for good, whatever the settings say.
    const bool own = slot == 0;
    auto *widget =
        new Widget(slot, settings, own && isMainWindow, own && !shows_several_consoles(mode), window);
    views[size_t(slot)] = widget;

    View *shown = widget->view();
    WidgetParamStore *params = &viewParams[size_t(slot)];
    // The connection ends with the view or with the store, whichever goes first, so the lambda
    // isn't called with a dead pointer.
    connect(
        shown, &View::finishedInitialising, params, [=] { params->connectWidget(shown); },
        Qt::DirectConnection);
    adoptPane(widget, only);
    return widget;
}

Plot::Widget *VisWindowPrivate::createPlot(bool only)
{
    plotWidget = new Plot::Widget(&plotParams, window);
    connect(settings.get(), &Settings::isBriskoChanged, plotWidget, &Plot::Widget::updateIsBrisko);
    plotWidget->updateIsBrisko(settings->isBrisko());
    adoptPane(plotWidget, only);
    return plotWidget;
}

void VisWindowPrivate::adoptPane(WindowChild *pane, bool only)
{
    pane->setOnlyWindow(only);
    connect(pane, &WindowChild::requestMakeActive, this, &VisWindowPrivate::setActiveWidget);
    connect(this, &VisWindowPrivate::showToolbars, pane, &WindowChild::showToolbar);
    connect(this, &VisWindowPrivate::hideToolbars, pane, &WindowChild::hideToolbar);
    // A pane made after the bars were hidden has missed the signal for it.
    if (toolbarsHidden) {
        pane->hideToolbar();
    }
    setActiveWidget(pane);
}

} // namespace Vis
