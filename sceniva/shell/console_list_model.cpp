/*
 * Lists the used slots of the engine's console_info table as rows for a Qt view. A row keeps only
 * its slot index and three flags, while names, addresses and show files are read from the table
 * whenever the view asks for them. One timer compares the table with the rows and resets the model
 * when they differ, and a slower one drops silent consoles and announces this visualiser. The
 * current row follows the engine's choice of console, and it alone shows the connection state.
 */
#include "sceniva/shell/console_list_model.h"

#include "engine/comms/comms.h"
#include "engine/foundation/text/text.h"
#include "engine/show/settings/universes.h"

#include <QApplication>
#include <QColor>
#include <QFontMetrics>
#include <QTimerEvent>
#include <algorithm>

namespace
{

enum Column { STATE, NAME, ADDRESS, SHOW_FILE, COLUMNS };

// The two bits have opposite senses: the first grants something when set, the second withholds it.
// Flags of 0x12 therefore mean remote access on and remote control off.
constexpr uint32_t REMOTE_ACCESS = 0x02;
constexpr uint32_t REMOTE_CONTROL_OFF = 0x10;

constexpr int ANNOUNCE_VISUALISER = 0x20;
constexpr int AGE_MS = 1000, UPDATE_MS = 150;

QSize cellSize(int column)
{
    // The strings stand in the order of Column, which indexes them. STATE has no sample text,
    // because its cell is a square as high as the font.
    static constexpr const char *widest[COLUMNS] = {"", " 0123456789ABCDEF ", "000.000.000.000 ",
                                                    "123456789012345678901234567890"};
    const QFontMetrics font(QApplication::font());
    return {column == STATE ? font.height() : font.horizontalAdvance(widest[column]), font.height()};
}

} // namespace

// The rows are filled here, so that a view has them before the first timer event.
ConsoleListModel::ConsoleListModel(QObject *parent)
    : QAbstractListModel(parent), ageTimer(startTimer(AGE_MS, Qt::CoarseTimer)),
      updateTimer(startTimer(UPDATE_MS, Qt::CoarseTimer))
{
    updateConsoleList();
}

int ConsoleListModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(rows.size());
}

int ConsoleListModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : COLUMNS;
}

QString ConsoleListModel::text(const ConsoleRow &row, int column, bool isCurrent) const
{
    const ConsoleInfo &console = console_info[row.index];
    switch (column) {
    case STATE:
        if (!isCurrent)
            return " ";
        // A connection state other than the three named ones shows as "c".
        return connection == Vis::CONNECTION_WAITING   ? "t"
               : connection == Vis::CONNECTION_SYNCING ? "s"
               : connection == Vis::CONNECTION_READY   ? "S"
                                                       : "c";
    case NAME:
        return QString::fromUtf8(console.name);
    case ADDRESS:
        return ip_to_qstring(console.ip);
    default:
        return QString::fromUtf8(console.show_file);
    }
}

QString ConsoleListModel::toolTip(const ConsoleRow &row, bool isCurrent) const
{
    // Remote control is tested first, so that a console lacking both settings gets the text that
    // asks for both at once.
    if (!row.remoteControl)
        return row.remoteAccess
                   ? tr("Enable 'Remote Control' on the console in order to connect to Sceniva.")
                   : tr("Enable 'Remote Control' and 'Remote Access' on the console in order to connect to "
                        "Sceniva.");
    if (!row.remoteAccess)
        return tr("Enable 'Remote Access' on the console in order to connect to Sceniva.");
    if (isCurrent && connection == Vis::CONNECTION_WAITING)
        return comms_is_taken_here(console_info[row.index].ip)
                   ? tr("It takes one link from a computer, and another Sceniva here has it.")
                   : tr("Attempting to connect.  Check firewall settings on this PC.");
    return text(row, SHOW_FILE, isCurrent);
}

QVariant ConsoleListModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || index.row() >= rowCount())
        return {};
    const ConsoleRow &row = rows[size_t(index.row())];
    // The rows can be older than the table by one update interval, so a slot that has emptied
    // since then gives no data instead of a blank console.
    if (!console_info[row.index].last_seen)
        return {};
    const bool isCurrent = index.row() == current;
    switch (role) {
    case Qt::DisplayRole:
        return text(row, index.column(), isCurrent);
    case Qt::ForegroundRole:
        if ((index.column() == NAME && !(row.remoteControl && row.remoteAccess)) ||
            (index.column() == ADDRESS && !row.sameSubnet))
            return QColor(0xff, 0x50, 0x50); // a red that can be read on black
        return {};
    case Qt::ToolTipRole:
        return toolTip(row, isCurrent);
    case Qt::SizeHintRole:
        return cellSize(index.column());
    default:
        return {};
    }
}

QVariant ConsoleListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    return section == NAME        ? tr("name")
           : section == ADDRESS   ? tr("ip")
           : section == SHOW_FILE ? tr("showfile")
                                  : QVariant();
}

Qt::ItemFlags ConsoleListModel::flags(const QModelIndex &index) const
{
    if (!index.isValid() || index.row() >= rowCount())
        return Qt::NoItemFlags;
    const ConsoleRow &row = rows[size_t(index.row())];
    return row.remoteControl && row.sameSubnet && row.remoteAccess ? Qt::ItemIsSelectable | Qt::ItemIsEnabled
                                                                   : Qt::NoItemFlags;
}

// Gives 0 for a row out of range too, so the -1 of an empty selection may be passed in.
uint32_t ConsoleListModel::ipAt(int row) const
{
    if (row < 0 || row >= rowCount())
        return 0;
    const ConsoleRow &shown = rows[size_t(row)];
    const ConsoleInfo &console = console_info[shown.index];
    return console.last_seen && shown.sameSubnet && shown.remoteControl ? console.ip : 0;
}

void ConsoleListModel::setCurrent(int row)
{
    const int before = current;
    current = row;
    // Both the row that loses the mark and the one that gains it must be redrawn, and -1 stands
    // for no row. The new value is stored before the signals go out, because a view may call
    // data() while it handles them.
    for (const int changed : {before, row})
        if (changed >= 0)
            emit dataChanged(index(changed, 0), index(changed, COLUMNS - 1));
}

void ConsoleListModel::updateConsoleList()
{
    // An address set for show data sync takes precedence over the console that comms would follow.
    const uint32_t followed = show_data_sync_ip ? show_data_sync_ip : comms_console_to_follow();
    std::vector<ConsoleRow> found;
    int followedRow = -1;
    for (int i = 0; i < CONSOLE_INFO_COUNT; ++i) {
        const ConsoleInfo &console = console_info[i];
        if (!console.last_seen)
            continue;
        // The size before push_back is the row this console is about to get. With slots 0 and 3 in
        // use and the followed console in slot 3, the size is 1 there, so row 1 becomes current.
        // The first match wins.
        if (followedRow < 0 && console.ip == followed)
            followedRow = int(found.size());
        // XOR leaves the bits in which two addresses differ, and the mask keeps those of the
        // network part. For 0x0A01 and 0x0A02 under mask 0xFF00 the difference is 0x0003, which
        // masks to 0: the same subnet.
        found.push_back({i, !(console.flags & REMOTE_CONTROL_OFF),
                         !((console.ip ^ net_console_ip) & net_console_mask),
                         (console.flags & REMOTE_ACCESS) != 0});
    }
    // A reset makes views drop their selection, so it must not happen on every tick. When only the
    // followed console has changed, repainting two rows is enough.
    if (found == rows) {
        if (followedRow != current)
            setCurrent(followedRow);
        return;
    }
    beginResetModel();
    // Rows and current row change together between begin and end, so that no view sees an index
    // that belongs to the old list.
    rows = std::move(found);
    current = followedRow;
    endResetModel();
}

void ConsoleListModel::refreshConsoleList()
{
    // The rows go at once with the cleared slots and come back as consoles are heard again.
    std::fill(std::begin(console_info), std::end(console_info), ConsoleInfo{});
    comms_announce(ANNOUNCE_VISUALISER);
    updateConsoleList();
}

void ConsoleListModel::setConnectionState(Vis::ConnectionState c)
{
    connection = c;
    if (current >= 0)
        emit dataChanged(index(current, STATE), index(current, STATE));
}

void ConsoleListModel::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == updateTimer) {
        updateConsoleList();
    } else if (event->timerId() == ageTimer) {
        comms_drop_silent_consoles(CONSOLE_LOST_TICKS);
        comms_announce(ANNOUNCE_VISUALISER);
    }
}
