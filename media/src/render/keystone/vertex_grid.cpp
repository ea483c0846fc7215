/*
 * Keeps a grid of points and flattens it into a list of triangle corners. The list is a copy, so
 * points moved from outside show up in it only after buildTriangles.
 */
#include "media/src/render/keystone/vertex_grid.h"

VertexGrid::VertexGrid(uint32_t columns, uint32_t rows) : columns(columns), rows(rows)
{
    resize();
}

void VertexGrid::resize()
{
    // Two triangles of three corners with two floats make 12 a cell: 12288 floats for 32 by 32
    // cells.
    triangles.assign(size_t(columns) * rows * 12, 0);
    points.resize(columns + 1);
    for (auto &column : points)
        column.resize(rows + 1);
}

void VertexGrid::setRect(float left, float top, float width, float height)
{
    const float column_step = width / float(columns);
    const float row_step = height / float(rows);
    float x = left;
    for (auto &column : points) {
        float y = top;
        for (QPointF &point : column) {
            point = QPointF(x, y);
            y += row_step;
        }
        x += column_step;
    }
    buildTriangles();
}

void VertexGrid::buildTriangles()
{
    // Writes through a bare pointer, so the list must still have the size that resize gave it.
    float *out = triangles.data();
    const auto put = [&](uint32_t column, uint32_t row) {
        *out++ = float(points[column][row].x());
        *out++ = float(points[column][row].y());
    };
    for (uint32_t i = 0; i < columns; ++i) {
        for (uint32_t j = 0; j < rows; ++j) {
            put(i, j);
            put(i, j + 1);
            put(i + 1, j);
            put(i + 1, j);
            put(i, j + 1);
            put(i + 1, j + 1);
        }
    }
}
