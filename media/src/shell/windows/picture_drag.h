// Lets the user move a window by its picture, as a window without a border has no title to drag.
#pragma once

#include <QObject>
#include <QPoint>

class QWidget;

class PictureDrag : public QObject
{
public:
    explicit PictureDrag(QWidget *window);

protected:
    // Gets the events of the window and of the picture in it.
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *window;
    bool isDragging = false;
    QPoint last;
};
