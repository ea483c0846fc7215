/*
 * Turns the eight numbers of a keystone into a quad in pixels, and shows a warning picture while
 * that quad can't be used. setKeystone stores the quad, switches the overlay on or off, and
 * repaints it if it is on. The painting works from the stored quad: a dark ground, then the edges,
 * then the labels, which are first pushed off one another.
 */
#include "media/src/render/overlays/keystone_error_grid.h"

#include <QPainter>
#include <algorithm>
#include <array>

// The corners are scaled by the size at the time of the call, so the size has to be set first.
void KeystoneErrorGrid::setKeystone(float a, float b, float c, float d, float e, float f, float g, float h)
{
    const auto corner = [this](float x, float y) {
        return QPointF(double(x * float(size.width())), double(y * float(size.height())));
    };
    quad = KeystoneQuad(corner(a, b), corner(e, f), corner(g, h), corner(c, d));
    // All corners are 0 until a console sends. That is no mistake, and the audience shouldn't see a warning.
    const bool isSet =
        std::ranges::any_of(std::array{a, b, c, d, e, f, g, h}, [](float x) { return x != 0; });
    // Switched on before the painting, because redraw needs the image that setEnabled makes.
    setEnabled(isSet && !quad.anglesValid());
    if (isEnabled())
        redraw();
}

void KeystoneErrorGrid::paint(QPainter &painter)
{
    image.fill(QColor(0, 0, 0, 169));
    painter.setRenderHint(QPainter::Antialiasing);
    paintEdges(painter);
    paintLabels(painter);
}

void KeystoneErrorGrid::paintEdges(QPainter &painter) const
{
    // The colour of edge i depends on corner i and the next one round: if only corner 1 is wrong,
    // edges 0 and 1 are red.
    const bool valid[] = {quad.corner0Valid(), quad.corner1Valid(), quad.corner2Valid(), quad.corner3Valid()};
    const QLineF edges[] = {quad.L0, quad.L1, quad.L2, quad.L3};
    painter.save();
    // The quad counts y upwards, the image downwards: at a height of 1080, y = 1080 lands on row
    // 0. Without the restore below, the labels would be mirrored too.
    painter.translate(0, image.height());
    painter.scale(1, -1);
    for (int i = 0; i < 4; ++i) {
        painter.setPen(QPen(valid[i] && valid[(i + 1) % 4] ? Qt::green : Qt::red, 2));
        painter.drawLine(edges[i]);
    }
    painter.restore();
}

// ---- The names of the corners ----------------------------------------------------------------------------

namespace
{
enum Label { AB, CD, EF, XY, LABEL_COUNT };
using LabelRects = std::array<QRect, LABEL_COUNT>;

void push_apart(QRect &first, QRect &second)
{
    if (!first.intersects(second))
        return;
    const QPoint apart = first.center() - second.center();
    // Each of the two gives way by half: an overlap of 40 pixels moves both by 20.
    const QSize half = QSize(first.intersected(second).width() / 2, first.intersected(second).height() / 2);
    const QPoint way = std::abs(apart.y()) < std::abs(apart.x())
                           ? QPoint(0, apart.y() < 1 ? -half.height() : half.height())
                           : QPoint(apart.x() < 1 ? -half.width() : half.width(), 0);
    first.translate(way);
    second.translate(-way);
}

void push_inside(QRect &rect, const QRect &frame)
{
    // The left side is set after the right one, so a label wider than the frame still shows its
    // beginning.
    rect.moveRight(std::min(rect.right(), frame.right()));
    rect.moveLeft(std::max(rect.left(), frame.left()));
    rect.moveTop(std::max(rect.top(), frame.top()));
    rect.moveBottom(std::min(rect.bottom(), frame.bottom()));
}

void spread_labels(LabelRects &rects, const QRect &frame)
{
    constexpr std::pair<Label, Label> pairs[] = {{CD, AB}, {EF, AB}, {XY, CD}, {XY, EF}, {XY, AB}, {EF, CD}};
    constexpr int most_passes = 100; // labels in a corner of the frame can push one another round for ever
    LabelRects before;
    // Pushing a label back into the frame can lay it over another, so the passes go on until one
    // changes nothing.
    for (int pass = 0; pass < most_passes && rects != before; ++pass) {
        before = rects;
        for (const auto &[first, second] : pairs)
            push_apart(rects[first], rects[second]);
        for (QRect &rect : rects)
            push_inside(rect, frame);
    }
}
} // namespace

void KeystoneErrorGrid::paintLabels(QPainter &painter) const
{
    const QString names[] = {"A,B", "C,D", "E,F", "X,Y"};
    // In the order of Label, which isn't the order round the quad.
    const QPointF corners[] = {quad.P0, quad.P3, quad.P1, quad.P2};
    painter.setPen(Qt::white);
    painter.setFont(QFont("courier", 15, QFont::Bold));
    LabelRects rects;
    for (size_t i = 0; i < rects.size(); ++i) {
        QRect &rect = rects[i] = painter.boundingRect(QRect(), Qt::AlignCenter, names[i]);
        rect.moveTo(int(corners[i].x()) - (rect.width() - 1) / 2,
                    int(image.height() - corners[i].y()) - (rect.height() - 1) / 2);
    }
    spread_labels(rects, image.rect());
    for (size_t i = 0; i < rects.size(); ++i)
        painter.drawText(rects[i], Qt::AlignCenter, names[i]);
}
