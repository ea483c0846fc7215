// Moves a window by its picture: without a border it has nothing else to be taken by.
#pragma once

#include <QObject>
#include <QPoint>

class QWidget;

class PictureDrag : public QObject
{
public:
    explicit PictureDrag(QWidget *window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // of the window, and of the picture in it

private:
    QWidget *window;
    bool isDragging = false;
    QPoint last;
};
