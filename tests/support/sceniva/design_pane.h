// The plot's pane in Design Mode, and a user's hands on its sidebar.
#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTreeView>

#include "engine/foundation/tables/engine_size.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/design/items_tree_model.h"
#include "sceniva/shell/plot/param_store.h"
#include "sceniva/shell/plot/widget.h"

struct DesignPane {
    DesignPane()
    {
        vis_set_dmx_buffer(dmx.data());
        tick();
        pane.scene()->setSelectMode(Plot::SELECT_ITEMS, false);
    }

    // The room's part of an engine tick, and what the windows make of it.
    static void tick()
    {
        vis_poll_rooms();
        deliver();
    }

    // Without the timers: one of them is the engine's tick.
    static void deliver()
    {
        QApplication::sendPostedEvents();
        QApplication::sendPostedEvents();
    }

    template <typename Control> Control &control(const QString &name = {})
    {
        return *pane.findChild<Control *>(name);
    }
    ItemsTreeModel &model() { return control<ItemsTreeModel>(); }

    // In the tree, as with a click and further ones with Ctrl.
    void choose(const SelectedItems &ids)
    {
        QItemSelectionModel &rows = *control<QTreeView>().selectionModel();
        rows.clearSelection();
        for (const uint32_t id : ids)
            rows.select(model().indexAndRow(id).first, QItemSelectionModel::Select);
        deliver();
    }

    // A line end is the Enter key.
    static void type(QLineEdit &edit, const QString &keys)
    {
        for (const QChar letter : keys) {
            QKeyEvent press(QEvent::KeyPress, letter == '\n' ? Qt::Key_Return : 0, Qt::NoModifier, letter);
            QApplication::sendEvent(&edit, &press);
        }
    }

    void enter(const char *field, const QString &keys)
    {
        control<QLineEdit>(field).selectAll();
        type(control<QLineEdit>(field), keys);
    }

    std::vector<uint8_t> dmx = std::vector<uint8_t>(size_t(channel_count));
    const std::shared_ptr<Vis::Room> room = vis_room(0);
    const std::shared_ptr<Vis::Settings> settings = vis_settings();
    Plot::ParamStore params;
    Plot::Widget pane{&params};
};
