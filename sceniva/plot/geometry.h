#pragma once
// Small things that all of the plot's drawing needs.

#include <cmath>

#include <QPainter>
#include <QPen>
#include <QRectF>
#include <QVector3D>
#include <QtMath>

namespace Plot
{

// Qt's painter and scroll bars can't cope with NaN or astronomic numbers, which a damaged show may hold.
inline bool isDrawable(float metres)
{
    constexpr float farthest = 1e6f;
    return std::fabs(metres) < farthest;
}

inline bool isDrawable(const QVector3D &v)
{
    return isDrawable(v.x()) && isDrawable(v.y()) && isDrawable(v.z());
}

inline QRectF centredRect(qreal width, qreal height)
{
    return {-width / 2, -height / 2, width, height};
}

inline qreal lengthOf(const QPointF &v)
{
    return std::hypot(v.x(), v.y());
}

// Degrees from the x axis towards the y axis: clockwise in the plot, as QGraphicsItem::setRotation turns.
inline qreal directionOf(const QPointF &v)
{
    return qRadiansToDegrees(std::atan2(v.y(), v.x()));
}

// A printer's hairline is too thin to be seen.
constexpr float PRINTED_LINE_DOTS = 5;

// One pixel wide at any zoom. Draw with it through atScale.
inline QPen hairline(const QColor &colour, Qt::PenStyle style = Qt::SolidLine)
{
    return QPen(colour, 0, style, Qt::SquareCap, Qt::BevelJoin);
}

// A hairline keeps its thickness on a screen whose pixels are smaller. The pen of an item can't be as wide
// itself: its width would count as metres where items are asked for their bounds.
inline QPen atScale(QPen pen, const QPainter &painter)
{
    const qreal ratio = painter.device()->devicePixelRatioF();
    if (pen.widthF() == 0 && ratio > 1) {
        pen.setCosmetic(true);
        pen.setWidthF(ratio);
    }
    return pen;
}

} // namespace Plot
