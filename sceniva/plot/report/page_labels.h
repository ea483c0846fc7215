#pragma once
// The labels of a printed plot. Paper can't be zoomed, so they grow to a size that can be read where there is
// room for that. One whose place is taken moves aside and points at its symbol. The names of trusses keep
// clear of all that hangs there.

#include <vector>

#include <QFont>
#include <QTransform>

#include "sceniva/plot/taken_places.h"

class PlotObjectSymbol;
class QFontMetricsF;
class QPainter;

namespace Plot
{
class Scene;
struct DrawingArea;
} // namespace Plot

class PageLabels
{
public:
    // Hides the scene's own labels, and finds places for their texts inside the frame.
    PageLabels(Plot::Scene &scene, const Plot::DrawingArea &area, const QPainter &painter);

    void paint(QPainter &painter) const; // after the symbols

private:
    // Lengths are the page's dots.
    struct Label {
        QString text;
        bool ofRigging;
        QPointF anchor;    // on its symbol
        qreal symbolAngle; // degrees
        qreal scaledSize;  // of its font, at the scale of the plot
        qreal proportion;  // its width, in font sizes
    };
    struct Place {
        qreal size = 0; // of the font; 0 = there is no room for the label
        QPointF centre;
        qreal angle = 0;
    };
    using Layout = std::vector<Place>; // one for each label

    void addLabel(const PlotObjectSymbol &symbol, const QTransform &toPage, const QFontMetricsF &metrics);
    void addBody(const PlotObjectSymbol &symbol, const QTransform &toPage);
    void chooseLayout();
    Layout layoutFor(qreal leastPoints) const;
    Place placeAside(const Label &label, qreal size, Plot::TakenPlaces &taken) const;
    static QRectF boxOf(const Label &label, const Place &place);

    const qreal dotsPerPoint;
    const QRectF inside;   // of the frame
    const qreal pageAngle; // in which the plot is read
    QFont font;
    std::vector<Label> labels;
    Plot::TakenPlaces bodies; // of fixtures and rigging
    Layout layout;
};
