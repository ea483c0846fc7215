// Shows the whole chooser of a capture area, whatever the size of the view.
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
