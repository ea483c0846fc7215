// The quadrilateral that the output is drawn into. A picture fits only when its corners all turn the same
// way.
#pragma once

#include <QLineF>
#include <QPointF>

class KeystoneQuad
{
public:
    // The corners in drawing order: top left, top right, bottom right, bottom left.
    KeystoneQuad(const QPointF &p0, const QPointF &p1, const QPointF &p2, const QPointF &p3);

    bool anglesValid() const;
    bool corner0Valid() const; // the corner at P0, and so on
    bool corner1Valid() const;
    bool corner2Valid() const;
    bool corner3Valid() const;

    QPointF P0, P1, P2, P3;
    QLineF L0, L1, L2, L3; // L0 runs from P0 to P1, and so on
};
