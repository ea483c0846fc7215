/*
 * Gives windows one shared icon, loaded at the first call, and a fixed title.
 */
#include "media/src/shell/windows/app_icon.h"

#include <QIcon>
#include <QWidget>

void setAppIconAndTitle(QWidget *window)
{
    static const QIcon icon(":/img/Vendrel_icon.png");
    window->setWindowIcon(icon);
    window->setWindowTitle("Vendrel");
}
