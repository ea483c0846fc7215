// A full screen shows nothing but the picture. Its menu bar appears while Alt is held.
#pragma once

#include <QObject>
#include <QTimer>

class QKeyEvent;
class QMenuBar;

class MenuKey : public QObject
{
    Q_OBJECT

public:
    MenuKey(QMenuBar *menuBar, QObject *parent);

    bool isEnabled = true; // false while another window has the menus

signals:
    void shown(bool on);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // gets the events of the output and its frame

private:
    static constexpr int NO_KEY = 0x1FFFFFF;

    void press(const QKeyEvent &event);
    void hideAgain();
    void check();

    QMenuBar *menuBar;
    int key = NO_KEY;    // the key that shows the menu bar while it is held
    QTimer checking;     // runs while the menu bar is shown
    bool isUsed = false; // the key or a menu was in use at the last look
};
