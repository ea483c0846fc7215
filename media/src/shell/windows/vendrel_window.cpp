#include "media/src/shell/vendrel_window.h"

#include <QCloseEvent>
#include <QVBoxLayout>

VendrelWindow::VendrelWindow(QWindow *output, const QRect &rect, QWidget *parent) : QWidget(parent)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    QWidget *container = createWindowContainer(output, this);
    container->setFocusPolicy(Qt::StrongFocus);
    container->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
    layout->addWidget(container);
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
