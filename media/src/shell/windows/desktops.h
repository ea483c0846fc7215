// What some desktops do in their own way with the output, or need for it.
//
// All desktops are reached by X11 here (desktop_session.h), and follow the hints of EWMH. A window's state is
// asked from the display: Qt misses the second of two quick changes.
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
        bool isOnAllWorkspaces = false; // put there by this program
    };
    static Window look(WId window);
    static void bringBack(WId window); // restores a minimised window

    // A window that is on all workspaces stays when the operator goes to another one. Other windows are on
    // the workspace of their companion, or without a companion on the present one.
    static void showOnAllWorkspaces(WId window, bool on, WId companion);

    // True during KDE's "Peek at Desktop". It hides the windows of all screens, except those that stay on
    // top.
    bool isDeskShown() const { return deskShown; }

signals:
    void deskShownChanged();

private slots:
    void setDeskShown(bool shown);

private:
    bool deskShown = false;
};
