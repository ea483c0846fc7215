/*
 * Keeps at most one blank cursor on the application's override stack: pushed once hiding is wanted
 * and the pointer is inside, popped when either ends.
 */
#include "media/src/shell/windows/hidden_pointer.h"

#include "media/src/base/window_log.h"

#include <QApplication>
#include <QEvent>

HiddenPointer::~HiddenPointer()
{
    // The override cursor belongs to the application and would outlast this object.
    hide(false);
}

void HiddenPointer::hide(bool on)
{
    isWanted = on;
    update();
}

void HiddenPointer::update()
{
    const bool hides = isWanted && isInside;
    // Qt stacks override cursors, so a second push for a repeated Enter would need a second pop.
    if (hides == isHidden)
        return;
    isHidden = hides;
    log_windows(hides ? "VendrelWindow::hideCursor()" : "VendrelWindow::restoreOverrideCursor()");
    if (hides)
        QApplication::setOverrideCursor(Qt::BlankCursor);
    else
        QApplication::restoreOverrideCursor();
}

bool HiddenPointer::eventFilter(QObject *watched, QEvent *event)
{
    const bool enters = event->type() == QEvent::Enter;
    if (!enters && event->type() != QEvent::Leave)
        return false;
    if (!watched->isWidgetType())
        log_windows(enters ? "event filter: Enter" : "event filter: Leave");
    log_windows(enters ? "VendrelWindow::enterEvent()" : "VendrelWindow::leaveEvent()");
    isInside = enters;
    update();
    return false;
}
