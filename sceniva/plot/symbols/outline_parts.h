#pragma once
// Pieces of outlines. Lengths are metres, and rectangles are centred on the symbol's origin unless they say
// otherwise.

#include <cstdint>
#include <optional>

#include <QPainterPath>

#include "sceniva/scene/render_object.h"

// How often a pattern of that step fits a length. Bounded, since sizes come from the show.
int repeatCount(qreal length, qreal step);

void addLattice(QPainterPath &path, const QRectF &rect); // the zigzag of a truss
void addArch(QPainterPath &path, const QRectF &rect);    // an open frame, closed below by half an ellipse

// Where a fixture's power socket or its controls are, as its personality codes it.
struct EdgeMark {
    bool vertical = false; // on the left or right edge
    int sign = 1;          // 1 = the right or bottom one
    int shift = 0;         // along the edge: -1, 0 or 1
};
std::optional<EdgeMark> decodeEdgeMark(uint32_t code); // none: it isn't on an edge
void addEdgeBar(QPainterPath &path, const QRectF &rect, uint32_t code);
void addEdgeTick(QPainterPath &path, const QRectF &rect, uint32_t code);

// `bodyType` is a TemplateType. Empty for those without a body of their own.
QPainterPath fixtureBodyOutline(int bodyType, const QVector3D &size, PlotFace face, uint32_t markA,
                                uint32_t markB);
