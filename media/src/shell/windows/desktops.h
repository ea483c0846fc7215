// What single desktops do in their own way with the output, or need for it.
//
// All of them speak X11 here (desktop_session.h), and follow the hints of EWMH. A window's state is asked
// from the display: Qt misses the second of two quick changes.
#pragma once

#include <QObject>
#include <QWindow>

class Desktops : public QObject
{
    Q_OBJECT

public:
    explicit Desktops(QObject *parent);

    struct Window {
        bool isMinimised = false;
        bool isOnAllWorkspaces = false; // by this program
    };
    static Window look(WId window);
    static void bringBack(WId window); // when it is minimised

    // A window that is on all workspaces stays when the operator goes to another. Else it is on the one of
    // its companion, or without that on the present one.
    static void showOnAllWorkspaces(WId window, bool on, WId companion);

    // KDE's "Peek at Desktop" hides the windows of all screens, but those that stay on top.
    bool isDeskShown() const { return deskShown; }

signals:
    void deskShownChanged();

private slots:
    void setDeskShown(bool shown);

private:
    bool deskShown = false;
};
