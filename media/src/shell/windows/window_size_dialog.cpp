/*
 * Lets the user place a window by typed numbers, in a picture of the screens or with anchor
 * buttons, and signals the result at once. These controls share windowRect, in desktop
 * coordinates, and boundary, the area that the numbers count from. Typed numbers come in through
 * windowChanged, and rectangles from the layout widget through setWindowRect; both look for the
 * anchors that fit and emit windowGeometry. While the dialog fills the number boxes itself,
 * `updating` keeps windowChanged from taking that for typing.
 */
#include "media/src/shell/windows/window_size_dialog.h"

#include "engine/foundation/host/logger.h"
#include "media/src/shell/screens.h"
#include "media/src/shell/windows/screen_layout_widget.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGuiApplication>
#include <QLabel>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QScreen>
#include <QSpinBox>

static void log_rect(const char *what, const QRect &rect)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "%s %dx%d %d,%d", what, rect.width(), rect.height(), rect.left(), rect.top());
}

WindowSizeDialog::WindowSizeDialog(const QRect &windowRect, QWidget *parent)
    : QDialog(parent), placement(new QWidget), windowRect(windowRect)
{
    setObjectName("WindowSizeDialog");
    resize(726, 506);
    auto *grid = new QGridLayout(this);
    buildOptions(grid);
    grid->addWidget(placement, 1, 0, 1, 4);
    grid->setRowStretch(1, 1);
    auto *inner = new QGridLayout(placement);
    inner->setContentsMargins({});
    buildLayout(inner);
    buildNumbers(inner);
    buildScreenList();
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    grid->addWidget(buttons, 2, 0, 1, 4);

    const QScreen *screen = Screens::screenForRect(windowRect);
    // A window that crosses its screen's edge starts with the desktop as its boundary. On a screen
    // from 0 to 1919, one at 1800 with a width of 400 ends at 2199 and leaves the box unchecked.
    singleWindow->setChecked(!screen || screen->geometry().contains(windowRect));
    // The box isn't connected yet, so setting it hasn't called this. The connections come last so
    // that filling the dialog doesn't set off its slots.
    changeBoundary();
    connectControls();
}

void WindowSizeDialog::buildOptions(QGridLayout *grid)
{
    noBorderBox = new QCheckBox(tr("No border"));
    alwaysOnTopBox = new QCheckBox(tr("Always on top"));
    fixedOrFull = new QComboBox;
    // The index serves as a truth value: 1, the fixed size, is what setFixedSize(true) selects and
    // what toggleScreen sends. The entries can't change places.
    fixedOrFull->addItems({tr("Fullscreen"), tr("Fixed size")});
    fixedOrFull->setCurrentIndex(1);
    grid->addWidget(noBorderBox, 0, 0);
    grid->addWidget(alwaysOnTopBox, 0, 1);
    grid->addWidget(new QLabel(tr("Output:")), 0, 2, Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(fixedOrFull, 0, 3);
}

void WindowSizeDialog::buildLayout(QGridLayout *grid)
{
    layoutWidget = new ScreenLayoutWidget;
    grid->addWidget(layoutWidget, 1, 1, 3, 6);
    grid->setRowStretch(2, 1);
    const auto group = [this, grid](int first, const std::array<QString, 3> &names) {
        auto *buttons = new QButtonGroup(this);
        const bool across = first == ScreenLayoutWidget::Left;
        for (int i = 0; i < 3; ++i) {
            auto *button = new QRadioButton(names[size_t(i)]);
            // The ids run on from `first`, so the three anchors of a direction must have
            // successive values in the order of the names. workOutAlignment relies on this too.
            buttons->addButton(button, first + i);
            const Qt::Alignment places[] = {Qt::AlignLeft | Qt::AlignTop, Qt::AlignCenter,
                                            Qt::AlignRight | Qt::AlignBottom};
            if (across)
                grid->addWidget(button, 0, 1 + 2 * i, 1, 2, places[i]);
            else
                grid->addWidget(button, 1 + i, 0, places[i] & Qt::AlignVertical_Mask);
        }
        return buttons;
    };
    horizontalGroup = group(ScreenLayoutWidget::Left, {tr("Left"), tr("Centre"), tr("Right")});
    verticalGroup = group(ScreenLayoutWidget::Top, {tr("Top"), tr("Middle"), tr("Bottom")});
}

void WindowSizeDialog::buildNumbers(QGridLayout *grid)
{
    const auto add = [grid](const QString &name, int row, int column, int least) {
        auto *box = new QSpinBox;
        // 10000 holds only until changeBoundary finds a screen. Corners can start at 0 because
        // they count from the boundary.
        box->setRange(least, 10000);
        box->setAccelerated(true);
        box->setMinimumWidth(90);
        grid->addWidget(new QLabel(name), row, column, Qt::AlignRight | Qt::AlignVCenter);
        grid->addWidget(box, row, column + 1);
        return box;
    };
    singleWindow = new QCheckBox(tr("Single\nwindow"));
    grid->addWidget(singleWindow, 4, 0, 2, 1);
    widthBox = add(tr("Width:"), 4, 1, 1);
    heightBox = add(tr("Height:"), 5, 1, 1);
    topLeftX = add(tr("Top Left Corner X:"), 4, 3, 0);
    topLeftY = add(tr("Y:"), 5, 3, 0);
    for (int column = 1; column < 7; ++column)
        grid->setColumnStretch(column, 1);
}

void WindowSizeDialog::buildScreenList()
{
    screenID = new QComboBox(this);
    screenID->hide();
    const QList<QScreen *> screens = QGuiApplication::screens();
    for (const QScreen *screen : screens)
        screenID->addItem(screen->name() + ":  " + screen->manufacturer());
    screenID->setCurrentIndex(screens.indexOf(QGuiApplication::primaryScreen()));
}

void WindowSizeDialog::connectControls()
{
    const auto changed = QOverload<int>::of(&QSpinBox::valueChanged);
    // A typed corner frees the window of its anchor. workOutAlignment finds the new anchor.
    connect(topLeftX, changed, layoutWidget, &ScreenLayoutWidget::noHorizontalAnchor);
    connect(topLeftY, changed, layoutWidget, &ScreenLayoutWidget::noVerticalAnchor);
    // Slots run in the order of their connection, so a typed corner has lost its anchor before
    // windowChanged passes the new place on. A typed width or height doesn't release the anchor.
    for (const QSpinBox *box : {widthBox, heightBox, topLeftX, topLeftY})
        connect(box, changed, this, &WindowSizeDialog::windowChanged);
    connect(layoutWidget, &ScreenLayoutWidget::windowRectChanged, this, &WindowSizeDialog::setWindowRect);
    connect(layoutWidget, &ScreenLayoutWidget::windowRectMoved, this, &WindowSizeDialog::setWindowRect);
    connect(horizontalGroup, &QButtonGroup::idPressed, layoutWidget,
            &ScreenLayoutWidget::setHorizontalAnchor);
    connect(verticalGroup, &QButtonGroup::idPressed, layoutWidget, &ScreenLayoutWidget::setVerticalAnchor);
    connect(singleWindow, &QCheckBox::toggled, this, &WindowSizeDialog::changeBoundary);
    // The signal `activated` also comes when the same choice is made again: the output may have changed
    // since.
    connect(fixedOrFull, QOverload<int>::of(&QComboBox::activated), this,
            &WindowSizeDialog::toggleFixedFullScreen);
    connect(noBorderBox, &QCheckBox::toggled, this, [this](bool on) { emit border(!on); });
    connect(alwaysOnTopBox, &QCheckBox::toggled, this, &WindowSizeDialog::onTop);
}

// A changed state also emits `border`. To fill the dialog without that effect, call this before
// connecting the signal.
void WindowSizeDialog::setNoBorder(bool on)
{
    noBorderBox->setChecked(on);
}

// setCurrentIndex doesn't send `activated`, so the mode is passed on by hand. toggleScreen is
// emitted even when the choice stays the same.
void WindowSizeDialog::setFixedSize(bool on)
{
    fixedOrFull->setCurrentIndex(on);
    toggleFixedFullScreen(on);
}

void WindowSizeDialog::setAlwaysOnTop(bool on)
{
    alwaysOnTopBox->setChecked(on);
}

void WindowSizeDialog::setImage(const QImage &image)
{
    layoutWidget->setImage(image);
}

void WindowSizeDialog::setScreenIndex(int index)
{
    screenID->setCurrentIndex(index);
}

// Works like typing: each box that changes runs windowChanged, so a new x and y can signal two
// places. With a boundary from 1920, a corner at 2000 becomes 80.
void WindowSizeDialog::setTopLeft(QPoint corner)
{
    topLeftX->setValue(corner.x() - boundary.left());
    topLeftY->setValue(corner.y() - boundary.top());
}

bool WindowSizeDialog::noBorder() const
{
    return noBorderBox->isChecked();
}

bool WindowSizeDialog::isFixedSize() const
{
    return fixedOrFull->currentIndex() == 1;
}

bool WindowSizeDialog::alwaysOnTop() const
{
    return alwaysOnTopBox->isChecked();
}

int WindowSizeDialog::screenIndex() const
{
    return screenID->currentIndex();
}

// ---- The window moves ------------------------------------------------------------------------------------

void WindowSizeDialog::windowChanged()
{
    // A box filled by the dialog reports a change too. Without this return, the first setValue in
    // showNumbers could build windowRect from one new number and three old ones.
    if (updating)
        return;
    const QRect before = windowRect;
    windowRect = QRect(boundary.topLeft() + QPoint(topLeftX->value(), topLeftY->value()),
                       QSize(widthBox->value(), heightBox->value()));
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "windowChanged UI %dx%d %d,%d Win %dx%d %d,%d", windowRect.width(),
                   windowRect.height(), windowRect.left(), windowRect.top(), before.width(), before.height(),
                   before.left(), before.top());
    layoutWidget->setWindowRect(windowRect); // an anchor may then move the window further
    workOutAlignment();
    emit windowGeometry(windowRect);
}

// Emits no windowGeometry of its own. The boundary is worked out anew because the place may be on
// another screen.
void WindowSizeDialog::follow(const QRect &rect)
{
    windowRect = rect;
    changeBoundary();
}

void WindowSizeDialog::setWindowRect(const QRect &rect)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "setWindowRect");
    windowRect = rect;
    showNumbers();
    workOutAlignment();
    emit windowGeometry(windowRect);
    log_rect("setWindowRect:", windowRect);
}

void WindowSizeDialog::showNumbers()
{
    // The boxes cut off what is out of their range: a corner 50 left of the boundary shows as 0.
    // The guard keeps windowRect at the true place.
    const QScopedValueRollback<bool> guard(updating, true);
    const QPoint corner = windowRect.topLeft() - boundary.topLeft();
    widthBox->setValue(windowRect.width());
    heightBox->setValue(windowRect.height());
    topLeftX->setValue(corner.x());
    topLeftY->setValue(corner.y());
}

void WindowSizeDialog::toggleFixedFullScreen(int fixedSize)
{
    placement->setEnabled(fixedSize);
    emit toggleScreen(fixedSize);
    // The window returns to its remembered place, but a place that fills the screen isn't remembered.
    if (fixedSize)
        emit windowGeometry(windowRect);
}

void WindowSizeDialog::changeBoundary()
{
    const QScreen *screen = Screens::screenForRect(windowRect);
    if (!screen)
        return;
    const bool single = singleWindow->isChecked();
    // A desktop may start left of 0: with a boundary from -1280, the number 0 stands for -1280.
    boundary = single ? screen->geometry() : screen->availableVirtualGeometry();
    log_rect("WindowSizeDialog::changeBoundary()", boundary);
    setWindowTitle(tr("%1 on %2").arg(tr("Vendrel Window"), single ? screen->name() : tr("Desktop")));
    {
        // A lower maximum cuts the number in its box and reports a change. If the boundary shrinks
        // from a desktop at 0 to a screen from 1920 to 3839, X 2000 is cut to 1919. Without the
        // guard the window would go to 3839; showNumbers then puts in the right number, 80.
        const QScopedValueRollback<bool> guard(updating, true);
        widthBox->setMaximum(boundary.width());
        heightBox->setMaximum(boundary.height());
        topLeftX->setMaximum(boundary.width() - 1);
        topLeftY->setMaximum(boundary.height() - 1);
    }
    showNumbers();
    // The old anchors belong to the old boundary, so they go before the new rectangles come.
    // workOutAlignment sets those that fit now.
    layoutWidget->clearAnchors();
    layoutWidget->setScreenRect(boundary);
    layoutWidget->setWindowRect(windowRect);
    workOutAlignment();
}

// Where a stretch lies within another one: 0 = at its start, 1 = in the middle, 2 = at its end, -1 =
// elsewhere.
static int place_of(int first, int last, int from, int to)
{
    // The middle is tested first, so a stretch that fills the other one counts as centred. Halving
    // drops the remainder: from 0 to 1919 the middle is 959, and both 760 to 1159 and 759 to 1159
    // match it.
    return (first + last) / 2 == (from + to) / 2 ? 1 : first == from ? 0 : last == to ? 2 : -1;
}

static void check(QButtonGroup *group, int id)
{
    group->setExclusive(false); // an exclusive group always keeps one button checked
    // An id of -1 matches no button and leaves them all unchecked.
    for (QAbstractButton *button : group->buttons())
        button->setChecked(group->id(button) == id);
    group->setExclusive(true);
}

void WindowSizeDialog::workOutAlignment()
{
    const int across = place_of(windowRect.left(), windowRect.right(), boundary.left(), boundary.right());
    const int down = place_of(windowRect.top(), windowRect.bottom(), boundary.top(), boundary.bottom());
    if (Logger::isEnabled(LEVEL_DEBUG)) {
        constexpr const char *places[] = {"H none", "left", "H centre", "right",
                                          "V none", "top",  "V centre", "bottom"};
        log_printf(LEVEL_DEBUG, "workOutAlignment: %s", places[1 + across]);
        log_printf(LEVEL_DEBUG, "workOutAlignment: %s", places[5 + down]);
    }
    check(horizontalGroup, across < 0 ? -1 : ScreenLayoutWidget::Left + across);
    check(verticalGroup, down < 0 ? -1 : ScreenLayoutWidget::Top + down);
    // Sets the anchor that was found, so that the layout widget can hold the window there when its
    // size changes. Without a match its anchor isn't touched here.
    if (across >= 0)
        layoutWidget->setHorizontalAnchor(ScreenLayoutWidget::Left + across);
    if (down >= 0)
        layoutWidget->setVerticalAnchor(ScreenLayoutWidget::Top + down);
}
