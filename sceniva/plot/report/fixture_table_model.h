#pragma once
// The patch sheets: a row for each patched head.

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "sceniva/plot/report/report_table_model.h"

struct FixtureRow {
    uint32_t headNumber;
    QString headName, manufacturer, model, mode, gel;
    QString position; // the name of what it hangs on
    float weight;
    // The head's DMX address, then the extra addresses where the head is repeated.
    std::array<DmxAddress, 6> addresses;
    uint32_t channel;
    uint32_t hangType;
    uint32_t beamAngle; // degrees, 0 = not set
};

class FixtureTableModel : public ReportTableModel
{
    Q_OBJECT

public:
    enum Column : uint32_t {
        ColHeadNo = 0x102,
        ColHeadName,
        ColGel,
        ColDmx1,
        ColDmx2,
        ColDmx3,
        ColDmx4,
        ColDmx5,
        ColDmx6,
        ColPosition,
        ColManufacturer,
        ColModel,
        ColMode,
        ColWeight,
        ColHang,
        ColBeamAngle,
    };
    using Columns = std::vector<Column>;

    enum Option : uint32_t {
        ShowFixtures = 0x1,
        ShowDimmers = 0x2,
        ShowGenericObjects = 0x8, // cameras, pictures and moving objects
        ShowVirtualDimmers = 0x10,
    };
    Q_DECLARE_FLAGS(Options, Option)

    FixtureTableModel(Columns columns, Options options, QObject *parent = nullptr);

    // The two tables of the paperwork.
    static std::unique_ptr<FixtureTableModel> fixtureSheet(bool byHeadNumber);
    static std::unique_ptr<FixtureTableModel> dimmerSheet();

    int rowCount(const QModelIndex & = {}) const override { return int(rows.size()); }
    int columnCount(const QModelIndex & = {}) const override { return int(columns.size()); }

public slots:
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override; // later loads keep the order
    void setColumns(FixtureTableModel::Columns columns);
    void setOptions(FixtureTableModel::Options options);
    void reloadData();

protected:
    Heading heading(int column) const override;
    QVariant cell(int row, int column) const override;

private:
    void chooseOrder(Column column, Qt::SortOrder order);
    int headNameWidth() const;
    static QString hangName(uint32_t hangType);

    std::vector<FixtureRow> rows;
    Columns columns;
    Options options;
    std::function<bool(const FixtureRow &, const FixtureRow &)> comparator;
};
Q_DECLARE_OPERATORS_FOR_FLAGS(FixtureTableModel::Options)
