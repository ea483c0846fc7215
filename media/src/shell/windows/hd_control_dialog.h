// The control window: the menus, the name of the media server and what it does, and a heart that beats while
// DMX comes in. The heart is green while the levels change.
#pragma once

#include <QDialog>
#include <QPalette>
#include <QTimer>

class QLabel;
class QMenuBar;
class QStatusBar;

class HdControlDialog : public QDialog
{
    Q_OBJECT

public:
    explicit HdControlDialog(QWidget *parent);

    void setNameText(const QString &text);
    // Shown in place of the name, until `message` is empty.
    void setStatus(const QString &message, bool error);
    void setDmxActive(bool changed);

    QMenuBar *const menuBar;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    enum class Dmx { NONE, SAME, CHANGED };

    void buildStatusBar();
    void beat();

    QStatusBar *statusBar;
    QLabel *nameLabel;
    QLabel *heart;
    QPalette normalPalette;
    QPalette errorPalette;
    Dmx dmxState = Dmx::NONE; // the DMX input since the last beat
    bool bigHeart = false;
    QTimer heartTimer;
};
