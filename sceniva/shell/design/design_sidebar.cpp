/*
 * Ties the item list, the property box and the dialogs for adding, removing and attaching to one
 * room. Both boxes share one ItemsTreeModel, which is polled when the room reports moved items and
 * after edits made here. Edits arrive in updateItems as ids, are handed to sync and then shown.
 * Dialogs run in their own event loop, so the room and the show can change while one is open.
 */
#include "sceniva/shell/design/design_sidebar.h"

#include "engine/foundation/host/low_screen.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/items.h"
#include "sceniva/scene/room/head_calibration.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/design/add_object_dialog.h"
#include "sceniva/shell/design/attach_dialog.h"
#include "sceniva/shell/design/items_box.h"
#include "sceniva/shell/design/properties_box.h"
#include "sceniva/shell/design/remove_objects_dialog.h"

#include <QBoxLayout>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollArea>

namespace
{

// The dialog isn't on the stack: the engine ticks on meanwhile, and its parent may be gone before it closes.
void runAndDelete(QDialog *dialog)
{
    // With this attribute exec deletes the dialog as it returns, so a caller must not use the
    // pointer afterwards. Results have to leave through signals while the dialog runs.
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->exec();
}

// The heads that need looking at are named at once, as far as they fit.
QMessageBox *makeCalibrationSummary(const QString &summary, const QStringList &log, QWidget *parent)
{
    constexpr int most_shown = 8;
    // The match is case-sensitive, so a line with "warning" in small letters doesn't count as a
    // problem. Any match turns the box from information into a warning.
    const QStringList problems = log.filter(QRegularExpression("Warning|Error|bug"));
    auto *box = new QMessageBox(problems.isEmpty() ? QMessageBox::Information : QMessageBox::Warning,
                                DesignSidebar::tr("Calibrate Heads"), summary, QMessageBox::Ok, parent);
    // An empty log means no head was handled at all, which differs from a log without problems:
    // that one leaves this text empty.
    box->setInformativeText(log.isEmpty() ? DesignSidebar::tr("No head with pan and tilt was found.")
                                          : problems.mid(0, most_shown).join('\n'));
    // With 10 problems in a log of 30 lines, 8 are named and the details hold all 30 lines. With 8
    // or fewer everything is already in view, and no details are offered.
    if (problems.size() > most_shown) {
        box->setDetailedText(log.join('\n'));
    }
    return box;
}

} // namespace

DesignSidebar::DesignSidebar(QWidget *parent)
    : QWidget(parent), room(vis_room(0)), model(new ItemsTreeModel(this)), itemsBox(new ItemsBox(this)),
      propertiesBox(new PropertiesBox(this))
{
    // Qt needs the type registered under this name to carry it through queued connections, which
    // copy their arguments.
    qRegisterMetaType<SelectedItems>("SelectedItems");
    setWindowTitle(tr("Design Mode"));
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);

    itemsBox->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Expanding);
    // The sidebar owns the model, and both boxes get the same one, so a single poll serves them
    // both.
    itemsBox->setModel(model);
    connect(itemsBox, &ItemsBox::selectItems, this, &DesignSidebar::selectItems);
    connect(itemsBox, &ItemsBox::deselectItems, this, &DesignSidebar::deselectItems);
    connect(itemsBox, &ItemsBox::addButtonClicked, this, &DesignSidebar::showAddObjectDialog);
    connect(itemsBox, &ItemsBox::removeButtonClicked, this, &DesignSidebar::showRemoveObjectDialog);
    connect(itemsBox, &ItemsBox::attachButtonClicked, this, &DesignSidebar::showAttachDialog);

    propertiesBox->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
    propertiesBox->setModel(model);
    connect(propertiesBox, &PropertiesBox::itemsChanged, this, &DesignSidebar::updateItems);

    auto *calibrate = new QPushButton(tr("Calibrate Heads"));
    calibrate->setToolTip(tr("Works out where moving heads really hang, from the \"Cal Markers\" object\n"
                             "and the palettes CalA DSR, CalB DSL, CalC USL and CalD USR.\n"
                             "Takes the heads that are selected on the console, or else all."));
    connect(calibrate, &QPushButton::clicked, this, &DesignSidebar::calibrateHeads);

    auto *tools = new QWidget;
    auto *column = new QVBoxLayout(tools);
    column->addWidget(itemsBox);
    column->addWidget(propertiesBox);
    column->addWidget(calibrate);
    auto *whole = new QVBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->addWidget(scroll_where_low(tools)); // below a 3D view a laptop's screen hasn't room for all of it
    // The connection ends with the sidebar, so a room that lives longer doesn't call into a
    // deleted widget.
    connect(room.get(), &Vis::Room::itemsMoved, this, &DesignSidebar::poll);
}

void DesignSidebar::setSelection(const SelectedItems &ids)
{
    propertiesBox->setSelection(ids);
    itemsBox->setSelection(ids);
}

void DesignSidebar::poll()
{
    // The property box works on this model, so the model is brought up to date first.
    model->pollItems();
    propertiesBox->poll();
}

void DesignSidebar::updateItems(const SelectedItems &ids)
{
    // All changed items go to sync before the one poll, so the boxes refresh once however many ids
    // there are.
    for (const uint32_t id : ids) {
        sync_item_changed(item_find(id));
    }
    poll();
}

void DesignSidebar::showAddObjectDialog()
{
    auto *dialog = new AddObjectDialog(parentWidget());
    // The signal comes while exec is still running, so the new object is selected before the
    // dialog is deleted. This dialog holds a type and sizes but no ids, so unlike the other two it
    // may stay open across a change of show.
    connect(dialog, &AddObjectDialog::newObjectCreated, this, &DesignSidebar::selectSingleItem);
    runAndDelete(dialog);
}

// The dialog holds ids, which in another show are those of other items.
void DesignSidebar::runForThisShow(QDialog *dialog)
{
    // This must be connected before exec, which returns only when the dialog has closed. Rejecting
    // doesn't run attachItems, which hangs on the OK button, so ids of the old show are never
    // applied to the new one.
    connect(room.get(), &Vis::Room::newShowFile, dialog, &QDialog::reject);
    runAndDelete(dialog);
}

void DesignSidebar::showRemoveObjectDialog()
{
    runForThisShow(new RemoveObjectsDialog(itemsBox->selection(), model, parentWidget()));
}

void DesignSidebar::showAttachDialog()
{
    auto *dialog = new AttachDialog(itemsBox->selection(), model, parentWidget());
    // Attached items take the same way as edited properties: through updateItems to sync, then
    // into the boxes.
    connect(dialog, &AttachDialog::itemsChanged, this, &DesignSidebar::updateItems);
    runForThisShow(dialog);
}

void DesignSidebar::calibrateHeads()
{
    QString summary;
    QStringList log;
    // On failure the log holds the reasons and is shown as the message itself, and the summary
    // isn't used. On success the summary is the message, and the log supplies the problems below
    // it.
    if (vis_calibrate_heads(summary, &log)) {
        runAndDelete(makeCalibrationSummary(summary, log, parentWidget()));
    } else {
        runAndDelete(new QMessageBox(QMessageBox::Warning, tr("Calibrate Heads"), log.join('\n'),
                                     QMessageBox::Ok, parentWidget()));
    }
}
