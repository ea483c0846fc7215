/*
 * Builds a framed pane with a tool bar on top, and the icons and actions that go on such bars.
 * Clicks, focus and triggered tools all end in requestMakeActive; the pane doesn't mark itself
 * active but waits for setActive, which recolours the border. The tool bar is held by a guarded
 * pointer, so showing and hiding do nothing once it is gone.
 */
#include "sceniva/shell/view/window_child.h"

#include <QAction>
#include <QEvent>
#include <QToolButton>
#include <QVBoxLayout>

QIcon makeToolIcon(const QString &name)
{
    QIcon icon;
    for (const int size : {32, 64, 128}) {
        icon.addFile(QString(":/icons/%1%2.png").arg(name).arg(size));
    }
    return icon;
}

QAction *makeToolAction(const QString &icon, const QString &text, const QString &tip, QObject *parent)
{
    // The menu shows the text on one line; the button keeps the break and loses the shortcut sign.
    // "&Load\r\nshow" becomes "&Load show" in the menu and "Load\nshow" on the button.
    auto *action = new QAction(makeToolIcon(icon), QString(text).replace("\r\n", " "), parent);
    action->setIconText(QString(text).remove('&').remove('\r'));
    action->setToolTip(tip);
    return action;
}

namespace Vis
{

static constexpr QPalette::ColorRole INACTIVE_BORDER = QPalette::Light; // outshone by the active pane's

WindowChild::WindowChild(QWidget *parent) : QFrame(parent), toolbar(new QToolBar(this))
{
    toolbar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    toolbar->installEventFilter(this);
    // Qt's own sign for the tools that don't fit is black, as the tool bar nearly is.
    if (auto *more = toolbar->findChild<QToolButton *>("qt_toolbar_ext_button")) {
        more->setToolButtonStyle(Qt::ToolButtonTextOnly);
        more->setText("»");
    }
    // A button takes its own mouse press, so the filter on the bar doesn't see it; the triggered
    // action stands in for it.
    connect(toolbar, &QToolBar::actionTriggered, this, [this] { emit requestMakeActive(this); });

    auto *column = new QVBoxLayout(this);
    column->setSpacing(0);
    column->addWidget(toolbar);
    // Needs the layout made above, whose margins it sets.
    setOnlyWindow(false);
    setForegroundRole(INACTIVE_BORDER);
}

WindowChild::~WindowChild()
{
    if (active) {
        emit requestMakeActive(nullptr);
    }
}

void WindowChild::setActive(bool nowActive)
{
    if (nowActive != active) {
        active = nowActive;
        setForegroundRole(active ? QPalette::Highlight : INACTIVE_BORDER);
    }
}

void WindowChild::setOnlyWindow(bool only)
{
    const int margin = only ? 0 : 1;
    setFrameStyle(only ? QFrame::NoFrame : QFrame::Box);
    layout()->setContentsMargins(margin, margin, margin, margin);
}

void WindowChild::showToolbar()
{
    if (toolbar) {
        toolbar->show();
    }
}

void WindowChild::hideToolbar()
{
    if (toolbar) {
        toolbar->hide();
    }
}

QAction *WindowChild::addHideToolbarAction()
{
    if (!hideToolbarAction) {
        hideToolbarAction = new QAction(makeToolIcon("HideToolbar"), tr("&Hide\ntoolbar"), this);
        connect(hideToolbarAction, &QAction::triggered, this, [this] { hideToolbar(); });
    }
    return hideToolbarAction;
}

bool WindowChild::eventFilter(QObject *watched, QEvent *event)
{
    // The event is only watched: the base class returns false, so the widget still gets its click.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::FocusIn) {
        emit requestMakeActive(this);
    }
    return QFrame::eventFilter(watched, event);
}

// Tools lose their texts before any of them is cut off.
void WindowChild::resizeEvent(QResizeEvent *event)
{
    QFrame::resizeEvent(event);
    if (!toolbar) {
        return;
    }
    // The width is measured only while the texts show, since the bar needs less without them. With
    // 400 stored, a pane 399 wide inside shows icons only, and at 400 the texts return.
    if (toolbar->toolButtonStyle() == Qt::ToolButtonTextUnderIcon) {
        widthWithTexts = toolbar->sizeHint().width();
    }
    toolbar->setToolButtonStyle(contentsRect().width() < widthWithTexts ? Qt::ToolButtonIconOnly
                                                                        : Qt::ToolButtonTextUnderIcon);
}

void WindowChild::focusInEvent(QFocusEvent *event)
{
    emit requestMakeActive(this);
    QFrame::focusInEvent(event);
}

} // namespace Vis
