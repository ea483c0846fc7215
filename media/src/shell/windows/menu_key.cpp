#include "media/src/shell/windows/menu_key.h"

#include "media/src/base/window_log.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>
#include <utility>

MenuKey::MenuKey(QMenuBar *menuBar, QObject *parent) : QObject(parent), menuBar(menuBar)
{
    checking.setInterval(100);
    connect(&checking, &QTimer::timeout, this, &MenuKey::check);
}

bool MenuKey::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::KeyPress)
        press(*static_cast<QKeyEvent *>(event));
    else if (event->type() == QEvent::KeyRelease && static_cast<QKeyEvent *>(event)->key() == key)
        hideAgain();
    return false;
}

void MenuKey::press(const QKeyEvent &event)
{
    if (!isEnabled || !menuBar->isHidden() || event.key() != Qt::Key_Alt ||
        !(event.modifiers() & Qt::AltModifier))
        return;
    key = event.key();
    log_windows("Showing menu. showingMenuKey=%x", unsigned(key));
    menuBar->show();
    isUsed = true;
    checking.start();
    emit shown(true);
}

void MenuKey::hideAgain()
{
    log_windows("Hiding menu again");
    checking.stop();
    key = NO_KEY;
    menuBar->hide();
    emit shown(false);
}

// Hides the menu bar when the key's release went elsewhere: to an open menu, or to the desktop when it
// changes windows by that key. The key must be up at two looks in a row: the letter that opens a menu may
// still wait at the first.
void MenuKey::check()
{
    const bool isUsedNow =
        QApplication::activePopupWidget() || QApplication::queryKeyboardModifiers() & Qt::AltModifier;
    if (!std::exchange(isUsed, isUsedNow) && !isUsedNow)
        hideAgain();
}
