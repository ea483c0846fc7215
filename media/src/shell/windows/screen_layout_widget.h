// A small picture of a screen, or of the whole desktop, with the output window on it. The user drags the
// window, and changes its size with the wheel. An anchor holds it at an edge or in the middle.
#pragma once

#include <QImage>
#include <QWidget>

class ScreenLayoutWidget : public QWidget
{
    Q_OBJECT

public:
    enum Anchor { Left, Centre, Right, Top, Middle, Bottom }; // the others mean none in their direction

    explicit ScreenLayoutWidget(QWidget *parent = nullptr);

    void setScreenRect(const QRect &boundary); // both in pixels of the desktop
    void setWindowRect(const QRect &rect);
    void setHorizontalAnchor(int anchor);
    void setVerticalAnchor(int anchor);
    void clearAnchors();
    void setImage(const QImage &picture); // what the window shows

    QSize sizeHint() const override { return {200, 150}; }
    QSize minimumSizeHint() const override { return {100, 75}; }

public slots:
    void noHorizontalAnchor() { horizontalAnchor = Bottom; }
    void noVerticalAnchor() { verticalAnchor = Right; }

signals:
    void windowRectChanged(const QRect &rect); // by an anchor
    void windowRectMoved(const QRect &rect);   // by the user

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
    // Pixels of the desktop in one of ours.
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
