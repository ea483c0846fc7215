/*
 * Collects a grid number, a size in columns and rows and the height of a plane, and asks the main
 * room to build a grid from them. OK leads to accept() instead of straight to closing: it passes
 * the numbers on, then either closes the dialog or shows why there is no grid. The shared pointer
 * keeps the room alive as long as the dialog.
 */
#include "sceniva/shell/grid_from_plane_dialog.h"

#include "sceniva/scene/room/room.h"
#include "sceniva/shell/typed_number.h"

#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QLabel>
#include <QMessageBox>

GridFromPlaneDialog::GridFromPlaneDialog(QWidget *parent)
    : QDialog(parent), room(vis_room(0)), gridNumber(makeNumber("gridSpinBox", 5100, 1)),
      columns(makeNumber("colSpinBox", 1024, 5)), rows(makeNumber("rowSpinBox", 204801, 5)),
      height(new TypedNumber<QDoubleSpinBox>)
{
    setObjectName("GridFromPlaneDialog");
    setWindowTitle(tr("Create Pixmap Grid From Fixture Focus"));
    setToolTip(tr("Create a Pixmap grid from where the selected fixtures are focused on the stage."));
    gridNumber->setMinimumWidth(60);
    height->setObjectName("yPosSpinBox");
    // The C locale has a point as its decimal sign, whatever the system's language.
    height->setLocale(QLocale::c());
    height->setRange(-1000, 1000);
    height->setSuffix(tr("m"));

    auto *frame = new QFrame;
    frame->setFrameShape(QFrame::StyledPanel);
    frame->setFrameShadow(QFrame::Raised);
    auto *grid = new QGridLayout(frame);
    grid->addWidget(new QLabel(tr("Grid Number")), 0, 0, 1, 2, Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(gridNumber, 0, 2);
    grid->addWidget(new QLabel(tr("Y Position of Plane")), 1, 0, 1, 2, Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(height, 1, 2);
    grid->addWidget(new QLabel(tr("Columns")), 2, 0);
    grid->addWidget(new QLabel(tr("Rows")), 2, 2);
    grid->addWidget(columns, 3, 0);
    grid->addWidget(new QLabel(tr("X")), 3, 1, Qt::AlignCenter);
    grid->addWidget(rows, 3, 2);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &GridFromPlaneDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addWidget(frame);
    column->addWidget(buttons);
    resize(sizeHint().expandedTo({323, 223}));
}

// Runs in the constructor's initialiser list, when the QDialog base is already built and can own
// the box. The range comes before the value, as a new QSpinBox takes only 0 to 99 and would cut a
// higher start.
QSpinBox *GridFromPlaneDialog::makeNumber(const char *name, int highest, int value)
{
    auto *box = new QSpinBox(this);
    box->setObjectName(name);
    box->setRange(1, highest);
    box->setValue(value);
    return box;
}

void GridFromPlaneDialog::accept()
{
    const auto complain = [this](const QString &text) { QMessageBox::warning(this, tr("Grid Error"), text); };
    // Only the height varies: 1.5 gives the point (0, 1.5, 0), and the identity matrix below adds
    // no turn.
    const QVector3D plane(0, float(height->value()), 0);
    switch (room->createGridFromPlane(uint(gridNumber->value()), {columns->value(), rows->value()}, plane,
                                      QMatrix4x4())) {
    case Vis::GRID_MADE:
    // This result closes the dialog without a message, just as success does.
    case Vis::GRID_NOTHING:
        QDialog::accept();
        return;
    // This case and those below return without QDialog::accept(), so the typed numbers stay for
    // another try.
    case Vis::GRID_NO_FIXTURES:
        complain(tr("There are no selected fixtures pointing at the stage."));
        return;
    case Vis::GRID_TOO_CLOSE:
        complain(tr("The fixture beams are too close together, try a bigger grid."));
        return;
    case Vis::GRID_NUMBER:
        complain(tr("Cannot create that grid number."));
        return;
    }
}
