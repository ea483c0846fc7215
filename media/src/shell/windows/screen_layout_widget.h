// A small picture of a screen, or of the whole desktop, with the output window on it. The user drags the
// window, and changes its size with the wheel. An anchor holds the window at an edge or in the middle.
#pragma once

#include <QImage>
#include <QWidget>

class ScreenLayoutWidget : public QWidget
{
    Q_OBJECT

public:
    // Anchors of the other direction, or any other number, mean "none" to setHorizontalAnchor and
    // setVerticalAnchor.
    enum Anchor { Left, Centre, Right, Top, Middle, Bottom };

    explicit ScreenLayoutWidget(QWidget *parent = nullptr);

    void setScreenRect(const QRect &boundary); // setScreenRect and setWindowRect take pixels of the desktop
    void setWindowRect(const QRect &rect);
    void setHorizontalAnchor(int anchor);
    void setVerticalAnchor(int anchor);
    void clearAnchors();
    void setImage(const QImage &picture); // the picture in the window

    QSize sizeHint() const override { return {200, 150}; }
    QSize minimumSizeHint() const override { return {100, 75}; }

public slots:
    void noHorizontalAnchor() { horizontalAnchor = Bottom; }
    void noVerticalAnchor() { verticalAnchor = Right; }

signals:
    void windowRectChanged(const QRect &rect); // an anchor has moved the window
    void windowRectMoved(const QRect &rect);   // the user has moved the window

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void followAnchors(const char *cause);
    void tellMove(const char *cause);
    bool applyAnchors();
    bool keepInside();
    QRect drawnRect() const;
    // How many pixels of the desktop are in one pixel of this widget.
    qreal scaleX() const { return qreal(screenRect.width()) / width(); }
    qreal scaleY() const { return qreal(screenRect.height()) / height(); }

    QRect screenRect;
    QRect windowRect;
    int horizontalAnchor = Bottom;
    int verticalAnchor = Right;
    QImage image;
    bool dragging = false;
    QPoint pressPos;
    QPoint pressTopLeft;
};
