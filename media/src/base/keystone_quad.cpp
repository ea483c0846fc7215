#include "media/src/base/keystone_quad.h"

static bool turnsWell(const QLineF &from, const QLineF &to)
{
    const float degrees = float(from.angleTo(to));
    return degrees >= 1 && degrees <= 179;
}

KeystoneQuad::KeystoneQuad(const QPointF &p0, const QPointF &p1, const QPointF &p2, const QPointF &p3)
    : P0(p0), P1(p1), P2(p2), P3(p3), L0(p0, p1), L1(p1, p2), L2(p2, p3), L3(p3, p0)
{
}

bool KeystoneQuad::anglesValid() const
{
    return corner1Valid() && corner0Valid() && corner2Valid() && corner3Valid();
}

bool KeystoneQuad::corner0Valid() const
{
    return turnsWell(L3, L0);
}

bool KeystoneQuad::corner1Valid() const
{
    return turnsWell(L0, L1);
}

bool KeystoneQuad::corner2Valid() const
{
    return turnsWell(L1, L2);
}

bool KeystoneQuad::corner3Valid() const
{
    return turnsWell(L2, L3);
}
