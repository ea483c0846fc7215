// Makes a pixel-map grid of where the beams of the selected fixtures meet a level plane.
#pragma once

#include <QDialog>
#include <memory>

class QDoubleSpinBox;
class QSpinBox;

namespace Vis
{
class Room;
}

class GridFromPlaneDialog : public QDialog
{
    Q_OBJECT

public:
    explicit GridFromPlaneDialog(QWidget *parent = nullptr);

public slots:
    void accept() override; // stays open when the grid can't be made

private:
    QSpinBox *makeNumber(const char *name, int highest, int value);

    const std::shared_ptr<Vis::Room> room;
    QSpinBox *const gridNumber, *const columns, *const rows;
    QDoubleSpinBox *const height;
};
