#pragma once
// The rigging sheet: each stage object, with the weight and the universes of what hangs on it.

#include <set>
#include <vector>

#include <QVector3D>

#include "sceniva/plot/report/report_table_model.h"

struct PositionRow {
    uint32_t code;      // of the item catalogue
    QVector3D position; // metres; y is the height
    QVector3D size;     // length, height, width
    float weight;
    std::set<uint32_t> universes;
    QString name;
};

class PositionTableModel : public ReportTableModel
{
    Q_OBJECT

public:
    explicit PositionTableModel(QObject *parent = nullptr);

    int rowCount(const QModelIndex & = {}) const override { return int(rows.size()); }
    int columnCount(const QModelIndex & = {}) const override { return COLUMN_COUNT; }

protected:
    Heading heading(int column) const override;
    QVariant cell(int row, int column) const override;

private:
    enum Column { NAME, POSITION, SIZE, WEIGHT, UNIVERSES, COLUMN_COUNT };

    static QString positionText(const PositionRow &row);
    static QString sizeText(const PositionRow &row);

    std::vector<PositionRow> rows;
};
