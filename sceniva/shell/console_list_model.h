// The consoles found on the network, for a table to choose one from. It keeps the engine's list of them fresh
// as long as it lives.
#pragma once

#include <QAbstractListModel>
#include <vector>

#include "sceniva/scene/engine/view_options.h"

class ConsoleListModel : public QAbstractListModel
{
    Q_OBJECT

public:
    explicit ConsoleListModel(QObject *parent = nullptr);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

    uint32_t ipAt(int row) const; // 0 when Sceniva can't connect to it

public slots:
    void updateConsoleList();
    void refreshConsoleList(); // forgets all consoles and asks who is there
    void setConnectionState(Vis::ConnectionState c);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    struct ConsoleRow {
        int index; // in console_info
        bool remoteControl, sameSubnet, remoteAccess;
        bool operator==(const ConsoleRow &) const = default;
    };

    QString text(const ConsoleRow &row, int column, bool isCurrent) const;
    QString toolTip(const ConsoleRow &row, bool isCurrent) const;
    void setCurrent(int row);

    std::vector<ConsoleRow> rows;
    int current = -1; // the row of the console that is followed or chosen
    Vis::ConnectionState connection = Vis::CONNECTION_UNKNOWN;
    const int ageTimer, updateTimer;
};
