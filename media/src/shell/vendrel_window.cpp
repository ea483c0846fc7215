/*
 * A widget that turns its close, show and hide events into signals, so that its owner can follow
 * them, and that lets each close go through.
 */
#include "media/src/shell/vendrel_window.h"

#include <QCloseEvent>

VendrelWindow::VendrelWindow(const QRect &rect, QWidget *parent) : QWidget(parent)
{
    setGeometry(rect);
}

void VendrelWindow::setTitleText(const QString &text)
{
    setWindowTitle("Vendrel" + text);
}

void VendrelWindow::closeEvent(QCloseEvent *event)
{
    emit closing();
    event->accept();
}

void VendrelWindow::showEvent(QShowEvent *)
{
    emit visibleChanged(true);
}

void VendrelWindow::hideEvent(QHideEvent *)
{
    emit visibleChanged(false);
}
