#pragma once
// A table of the paperwork: a snapshot of the show, which can be printed or saved as CSV.

#include <QAbstractTableModel>
#include <QSize>

class ReportTableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    // Of a header: a QSize of the column's width in average characters, and its lines.
    static constexpr int ColumnSizeRole = Qt::UserRole + 1;

    explicit ReportTableModel(QObject *parent = nullptr) : QAbstractTableModel(parent) {}

    QString tableName() const { return nameText; }
    QString note() const { return noteText; } // printed under the table

    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

    bool writeCSV(const QString &path) const; // when it fails, an old file stays

public slots:
    void setTableName(const QString &name);
    void setNote(const QString &note);

signals:
    void tableNameChanged(QString name);
    void noteChanged(QString note);

protected:
    struct Heading {
        QString text; // empty for a column that doesn't exist
        QSize size;
    };

    // These two are only called for places inside the table.
    virtual Heading heading(int column) const = 0;
    virtual QVariant cell(int row, int column) const = 0;

private:
    QString nameText, noteText;
};

// A channel of the head table as people count it, from 1. Both are 0 for no channel.
struct DmxAddress {
    uint32_t universe = 0, address = 0;

    static DmxAddress of(uint32_t channel);
    auto operator<=>(const DmxAddress &) const = default;
};
