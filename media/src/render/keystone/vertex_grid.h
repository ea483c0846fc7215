// The grid of points that a layer's picture is drawn through. Keystones move its points.
#pragma once

#include <QPointF>
#include <cstdint>
#include <vector>

class VertexGrid
{
public:
    VertexGrid(uint32_t columns, uint32_t rows);
    explicit VertexGrid(uint32_t cells) : VertexGrid(cells, cells) {}

    void setRect(float left, float top, float width, float height);
    void buildTriangles(); // after points were changed

    const uint32_t columns;
    const uint32_t rows;
    std::vector<std::vector<QPointF>> points; // [columns + 1][rows + 1]
    std::vector<float> triangles;             // two a cell, column by column: x and y of six corners

private:
    void resize();
};
