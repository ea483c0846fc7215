// A pane of the main window: a tool bar above what the subclass adds to the layout. Clicking into a pane
// makes it the active one, whose menus the main window shows.
#pragma once

#include <QFrame>
#include <QIcon>
#include <QMenu>
#include <QPointer>
#include <QToolBar>
#include <vector>

class QAction;

// Makes an icon of the resources :/icons/NAME32.png, 64 and 128.
QIcon makeToolIcon(const QString &name);

// For a tool bar and a menu. A "\r\n" in the text is where the tool button breaks its line.
QAction *makeToolAction(const QString &icon, const QString &text, const QString &tip, QObject *parent);

namespace Vis
{

class WindowChild : public QFrame
{
    Q_OBJECT

public:
    explicit WindowChild(QWidget *parent = nullptr);
    ~WindowChild() override;

    bool isActive() const { return active; }
    QAction *addHideToolbarAction(); // makes it when it is first asked for

    std::vector<QPointer<QMenu>> menus; // the subclass fills them in

signals:
    void requestMakeActive(Vis::WindowChild *w); // null: the active pane is gone

public slots:
    void setActive(bool active);
    void setOnlyWindow(bool only = true); // the only pane of a window has no border
    virtual void showToolbar();
    virtual void hideToolbar();

protected:
    // For the tool bar, and for the content that the subclass installs it on.
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;

    QPointer<QToolBar> toolbar;

private:
    bool active = false;
    int widthWithTexts = 0; // of the tool bar
    QPointer<QAction> hideToolbarAction;
};

} // namespace Vis
