/*
 * Builds the main window and keeps its tiles and editor in step with the feeds, which the
 * Controller holds. A tile's position in the row is its feed's number, and the selection is stored
 * as such a number, so the row is rebuilt after a removal. Selecting a tile also connects the
 * editor, if it is open, to that feed. A timer follows changes of the network, and work on the
 * engine is done only under its mutex, which is tried but never waited for.
 */
#include "media/src/capture/windows/window.h"

#include "engine/citp/engine_view.h"
#include "engine/citp/multicast.h"
#include "engine/foundation/host/low_screen.h"
#include "engine/startup/startup.h"
#include "media/src/base/engine_setup.h"
#include "media/src/capture/feeds/controller.h"
#include "media/src/capture/windows/edit_widget.h"
#include "media/src/capture/windows/feed_widget.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

namespace ScreenCapture
{

Window::Window(QWidget *parent) : QMainWindow(parent)
{
    constexpr int interfaceInterval = 1000;
    ui.setText(this, "windowTitle", "Grellan");
    auto *content = ui.make<QWidget>("centralwidget");
    setCentralWidget(scroll_where_low(content));
    column = new QVBoxLayout(content);
    column->setSpacing(0);
    column->addWidget(buildFeeds());
    column->addWidget(buildSettings());
    QWidget *before = nullptr;
    // The order of the Tab key differs from the order of building. The widgets are found by object
    // name, so these names have to match the ones given to ui.make.
    for (const char *name : {"editFeed", "networkCombo", "addFeed", "removeFeed", "feedsScrollArea"}) {
        auto *next = findChild<QWidget *>(name);
        if (before)
            setTabOrder(before, next);
        before = next;
    }

    // The selection and the editor need a feed to refer to, so there is at least one before the
    // tiles are made.
    if (!Controller::instance().feedCount())
        Controller::instance().addFeed(std::make_unique<Feed>());
    populateFeeds();
    followInterfaces();
    startTimer(interfaceInterval, Qt::CoarseTimer);
    // The check box was ticked by code, which sends no clicked signal, so the editor has to be
    // opened here.
    setEditWidgetActive(true);
}

Window::~Window()
{
    if (editor)
        editor->disconnectFeed(); // the editor's boxes send signals when they lose the focus
}

QWidget *Window::buildFeeds()
{
    auto *container = new QWidget;
    tiles = new QHBoxLayout(container);
    // Keeps the container at the size its tiles ask for, so that a long row scrolls instead of
    // being squeezed.
    tiles->setSizeConstraint(QLayout::SetFixedSize);
    auto *scroller = ui.make<QScrollArea>("feedsScrollArea");
    scroller->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroller->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    scroller->setWidgetResizable(true);
    scroller->setWidget(container);
    const int margin = 4;
    tiles->setContentsMargins(margin, margin, margin, margin);
    // A temporary tile gives the height. With a tile of 100, a frame of 1 and a scroll bar of 15,
    // the result is 100 + 2 * (4 + 1) + 15 = 125. The bar is always on, so its height is always
    // needed.
    scroller->setFixedHeight(FeedWidget().sizeHint().height() + 2 * (margin + scroller->frameWidth()) +
                             scroller->horizontalScrollBar()->sizeHint().height());

    auto *add = ui.make<QPushButton>("addFeed", "Add");
    auto *remove = ui.make<QPushButton>("removeFeed", "Remove...");
    connect(add, &QPushButton::pressed, this, &Window::addFeed);
    connect(remove, &QPushButton::pressed, this, &Window::removeFeed);
    auto *buttons = new QVBoxLayout;
    buttons->setSpacing(1);
    buttons->addWidget(add);
    buttons->addWidget(remove);
    buttons->addStretch();

    auto *group = ui.make<QGroupBox>("feedsBox", "All Feeds");
    group->setAlignment(Qt::AlignHCenter);
    group->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *row = new QHBoxLayout(group);
    row->addWidget(scroller);
    row->addLayout(buttons);
    return group;
}

QWidget *Window::buildSettings()
{
    auto *editFeed = ui.make<QCheckBox>("editFeed", "Edit Feed");
    editFeed->setChecked(true);
    connect(editFeed, &QCheckBox::clicked, this, &Window::setEditWidgetActive);
    networkCombo = ui.make<QComboBox>("networkCombo");
    networkCombo->setMinimumContentsLength(15);
    // Unlike currentIndexChanged, activated comes only from the user's choice, so refilling the
    // box by code doesn't select an interface.
    connect(networkCombo, qOverload<int>(&QComboBox::activated), this, &Window::setInterface);
    auto *label = ui.make<QLabel>("label_6", "Network Interface");
    label->setBuddy(networkCombo);

    auto *settings = ui.make<QWidget>("globalSettings");
    auto *row = new QHBoxLayout(settings);
    row->setContentsMargins(9, 6, 9, 0);
    row->addWidget(editFeed);
    row->addStretch();
    row->addWidget(label);
    row->addWidget(networkCombo);
    return settings;
}

void Window::changeEvent(QEvent *event)
{
    ui.follow(event);
    QMainWindow::changeEvent(event);
}

// ---- The feeds -------------------------------------------------------------------------------------------

FeedWidget *Window::tile(uint feedId) const
{
    // itemAt gives null for a number beyond the row, which tells callers that the feed has no
    // tile.
    QLayoutItem *item = tiles->itemAt(int(feedId));
    return item ? static_cast<FeedWidget *>(item->widget()) : nullptr;
}

void Window::addFeedWidget(uint feedId)
{
    // New tiles go to the end of the row, so they have to be added in the order of the feed
    // numbers, without gaps. A feed that already has a tile is left alone.
    if (feedId >= Controller::instance().feedCount() || tile(feedId))
        return;
    const Feed *feed = &Controller::instance().feed(feedId);
    auto *added = new FeedWidget;
    tiles->addWidget(added);
    // The signals connected below tell only of later changes, so the present values are copied
    // first. The picture isn't copied; it comes with the next pixmapChanged.
    added->setId(feed->id());
    added->setName(feed->name());
    added->setActualFPS(feed->actualFPS());
    added->setIsActive(feed->isActive());
    added->setErrors(feed->errors());
    connect(feed, &Feed::idChanged, added, &FeedWidget::setId);
    connect(feed, &Feed::nameChanged, added, &FeedWidget::setName);
    connect(feed, &Feed::pixmapChanged, added, &FeedWidget::setPixmap);
    connect(feed, &Feed::actualFPSChanged, added, &FeedWidget::setActualFPS);
    connect(feed, &Feed::isActiveChanged, added, &FeedWidget::setIsActive);
    connect(feed, &Feed::errorsChanged, added, &FeedWidget::setErrors);
    // The tile goes with its feed. If the tile goes first, Qt drops these connections itself.
    connect(feed, &QObject::destroyed, added, &QObject::deleteLater);
    connect(added, &FeedWidget::feedSelected, this, [this](uint id) { setSelected(false, id); });
}

void Window::populateFeeds()
{
    // Taking an item out of the layout frees neither the item nor its widget. The widget lives on
    // until the event loop deletes it, so it is hidden at once.
    while (QLayoutItem *item = tiles->takeAt(0)) {
        item->widget()->hide();
        item->widget()->deleteLater();
        delete item;
    }
    const uint count = Controller::instance().feedCount();
    for (uint i = 0; i < count; ++i)
        addFeedWidget(i);
    // The number may now belong to another feed, so the selection is forced. When the last of
    // three feeds was selected and removed, 2 is no longer below the count of 2, and feed 0 is
    // selected.
    setSelected(true, selectedFeed < count ? selectedFeed : 0);
}

void Window::setSelected(bool force, uint feedId)
{
    // A click on the selected tile changes nothing. Callers use force where the number is the same
    // but the tile or the feed may be new.
    if (!force && feedId == selectedFeed)
        return;
    if (FeedWidget *old = tile(selectedFeed))
        old->setSelected(false);
    if (!tile(feedId))
        return;
    selectedFeed = feedId;
    tile(feedId)->setSelected(true);
    if (editor)
        editor->connectFeed(Controller::instance().feed(feedId));
}

void Window::addFeed()
{
    const uint index = Controller::instance().addFeed(std::make_unique<Feed>());
    addFeedWidget(index);
    setSelected(true, index);
}

void Window::removeFeed()
{
    Controller &controller = Controller::instance();
    if (selectedFeed >= controller.feedCount())
        return;
    const Feed &feed = controller.feed(selectedFeed);
    // People count from 1, so feed 0 is shown as feed 1. The name is filled in last, so a percent
    // sign in it isn't taken for a placeholder.
    QMessageBox question(QMessageBox::Question, tr("Delete Feed"),
                         tr("Remove feed %1 : %2?").arg(feed.id() + 1).arg(feed.name()),
                         QMessageBox::Ok | QMessageBox::Cancel, this);
    // Otherwise a name that looks like HTML could be shown as formatted text.
    question.setTextFormat(Qt::PlainText);
    question.setDefaultButton(QMessageBox::Ok);
    if (question.exec() != QMessageBox::Ok)
        return;
    controller.removeFeed(selectedFeed);
    // The row never stays empty: removing the last feed creates a new one.
    if (!controller.feedCount())
        addFeed();
    populateFeeds();
}

void Window::setEditWidgetActive(bool b)
{
    // The pointer itself is the state: the editor is open exactly while it isn't null.
    if (b == !editor.isNull())
        return;
    if (b) {
        editor = new EditWidget;
        column->addWidget(editor, 1);
        editor->show();
        editor->connectFeed(Controller::instance().feed(selectedFeed));
    } else {
        // Disconnected before it is hidden, because losing the focus makes its boxes send signals,
        // which would still reach the feed.
        editor->disconnectFeed();
        editor->hide();
        column->removeWidget(editor);
        editor->deleteLater();
        // deleteLater leaves the object alive for now, so the QPointer wouldn't be null yet, and a
        // selection or timer event could still use the old editor.
        editor = nullptr;
    }
    fitHeight();
}

void Window::fitHeight()
{
    // The layouts are renewed from the inside out, so that the window's size is worked out from
    // the new content and not from old size hints.
    column->activate();
    centralWidget()->updateGeometry();
    layout()->activate();
    // Before the window is shown its width says nothing useful, so 0 is passed instead.
    fit_to_screen(this, {isVisible() ? width() : 0, 0});
}

// ---- The network -----------------------------------------------------------------------------------------

void Window::setInterface(int)
{
    // Try again later: the "DMX Thread" has the engine while it loads a show, and the window must not wait
    // for that.
    constexpr int retryInterval = 20;
    const std::unique_lock lock(enginePassMutex, std::try_to_lock);
    if (!lock)
        return QTimer::singleShot(retryInterval, this, [this] { setInterface(0); });
    // The choice is read from the box only now, under the lock, which is why the signal's number
    // is unused and a retry can pass 0.
    selectInterfaceFromCombo(networkCombo);
    engine_view_update();
    citp_open_multicast_socket();
}

void Window::followInterfaces()
{
    // When the engine is busy this round is skipped; the timer tries again a second later.
    const std::unique_lock lock(enginePassMutex, std::try_to_lock);
    if (lock && followLocalAddress()) {
        engine_view_update();
        citp_open_multicast_socket();
    }
    // An open list isn't refilled, since its entries would change under the user's pointer.
    if (!networkCombo->view()->isVisible())
        fillInterfaceCombo(networkCombo);
}

void Window::timerEvent(QTimerEvent *)
{
    followInterfaces();
    if (editor)
        editor->updateScreenCombo();
}

} // namespace ScreenCapture
