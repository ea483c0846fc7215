// The dialog for the place and the look of the output window. Every change is signalled at once.
#pragma once

#include <QDialog>
#include <array>

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QGridLayout;
class QSpinBox;
class ScreenLayoutWidget;

class WindowSizeDialog : public QDialog
{
    Q_OBJECT

public:
    // `windowRect` is the output's place as a window, also while it is a full screen.
    WindowSizeDialog(const QRect &windowRect, QWidget *parent);

    void setNoBorder(bool on);
    void setFixedSize(bool on); // false: full screen
    void setAlwaysOnTop(bool on);
    void setScreenIndex(int index);
    void setTopLeft(QPoint corner);     // on the desktop
    void follow(const QRect &rect);     // shows a place that the output got without this dialog
    void setImage(const QImage &image); // a picture of the output

    bool noBorder() const;
    bool isFixedSize() const;
    bool alwaysOnTop() const;
    int screenIndex() const;

signals:
    void windowGeometry(const QRect &rect);
    void border(bool on);
    void onTop(bool on);
    void toggleScreen(int fixedSize);

private:
    void buildOptions(QGridLayout *grid);
    void buildLayout(QGridLayout *grid);
    void buildNumbers(QGridLayout *grid);
    void buildScreenList();
    void connectControls();

    void windowChanged();
    void setWindowRect(const QRect &rect);
    void showNumbers();
    void toggleFixedFullScreen(int fixedSize);
    void changeBoundary();
    void workOutAlignment();

    QCheckBox *noBorderBox;
    QCheckBox *alwaysOnTopBox;
    QComboBox *fixedOrFull;
    QComboBox *screenID; // hidden: the window's place chooses the screen
    QWidget *placement;  // the controls that a full screen has no use for
    QButtonGroup *horizontalGroup;
    QButtonGroup *verticalGroup; // the buttons of both groups have anchors as ids
    ScreenLayoutWidget *layoutWidget;
    QCheckBox *singleWindow;
    QSpinBox *widthBox, *heightBox, *topLeftX, *topLeftY;

    QRect windowRect;
    QRect boundary;
    bool updating = false; // the dialog itself changes the numbers
};
