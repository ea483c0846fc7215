#pragma once
// The text on a symbol, centred on the label's own origin. On the screen it keeps its size at any zoom; on
// paper it scales and turns with the plot.

#include <QGraphicsSimpleTextItem>
#include <QStaticText>

#include "sceniva/plot/vocabulary.h"

namespace Plot
{
class Scene;
}

class PlotLabelItem : public QGraphicsSimpleTextItem
{
public:
    explicit PlotLabelItem(QGraphicsItem *symbol);

    int type() const override { return Plot::TYPE_LABEL_OR_HANDLE; }
    QRectF boundingRect() const override { return bounds; }
    QPainterPath shape() const override { return {}; } // clicks go to the symbol
    bool contains(const QPointF &) const override { return false; }
    // Paints labels that scale with the plot. The scene draws all others itself, over all symbols.
    void paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *) override;
    void draw(QPainter &painter);

    void updateFont(const Plot::Scene &scene, bool small);
    // `symbolSize` is the symbol's longer side in metres, `angle` its angle in the plot.
    void updateGeometry(const Plot::Scene &scene, float symbolSize, float angle);

    QRectF inkRect() const;               // without the blank above and below the figures
    bool hasRoom() const { return fits; } // the symbol is large enough for the text
    void setCrowdedOut(bool crowdedOut);  // hides the label: another one takes its place

private:
    QRectF bounds;
    QStaticText glyphs; // laid out once: thousands of labels are drawn with every repaint
    QColor backing = Qt::transparent;
    bool fits = false, crowded = false;
};
