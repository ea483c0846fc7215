// The window of the screen capture: a row of tiles, one for each feed, and the editor of the selected one.
#pragma once

#include "media/src/capture/windows/form.h"

#include <QMainWindow>
#include <QPointer>

class QBoxLayout;
class QComboBox;

namespace ScreenCapture
{

class EditWidget;
class FeedWidget;

class Window : public QMainWindow
{
    Q_OBJECT

public:
    explicit Window(QWidget *parent = nullptr);
    ~Window() override;

public slots:
    void setInterface(int);
    void populateFeeds();
    void addFeedWidget(uint feedId);
    void addFeed();
    void removeFeed(); // asks the user first
    void setSelected(bool force, uint feedId);
    void setEditWidgetActive(bool b);

protected:
    void timerEvent(QTimerEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    QWidget *buildFeeds();
    QWidget *buildSettings();
    FeedWidget *tile(uint feedId) const; // null when the feed has no tile
    void followInterfaces();
    void fitHeight();

    Form ui{this, "ScreenCaptureWindow"};
    QBoxLayout *column;
    QBoxLayout *tiles;
    QComboBox *networkCombo;
    QPointer<EditWidget> editor;
    uint selectedFeed = 0;
};

} // namespace ScreenCapture
