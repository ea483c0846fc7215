/*
 * A table model over rows copied from the stage when it is constructed; it has no way to reload,
 * so showing a changed stage takes a new model.
 */
#pragma once
// Where each head is and how it is turned, by head number.

#include <vector>

#include <QVector3D>

#include "sceniva/plot/report/report_table_model.h"

struct FixturePositionRow {
    uint32_t headNumber = 0;
    QString name, manufacturer, model, mode;
    DmxAddress dmx;
    QVector3D position; // metres
    QVector3D rotation; // degrees
};

class FixturePositionTableModel : public ReportTableModel
{
    Q_OBJECT

public:
    explicit FixturePositionTableModel(QObject *parent = nullptr);

    int rowCount(const QModelIndex & = {}) const override { return int(rows.size()); }
    int columnCount(const QModelIndex & = {}) const override;

protected:
    Heading heading(int column) const override;
    QVariant cell(int row, int column) const override;

private:
    // Filled and sorted by the constructor, and only read after that.
    std::vector<FixturePositionRow> rows;
};
