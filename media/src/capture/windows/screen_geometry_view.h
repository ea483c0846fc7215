// Shows the chooser of a capture area whole, at whatever size it has.
#pragma once

#include <QGraphicsView>

class ScreenGeometryScene;

class ScreenGeometryView : public QGraphicsView
{
public:
    ScreenGeometryView(ScreenGeometryScene *chooser, QWidget *parent);

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void fit();

    ScreenGeometryScene *const chooser;
};
