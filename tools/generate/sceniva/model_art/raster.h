// Draws triangles into a depth buffer.
#pragma once

#include "tools/generate/sceniva/model_art/solid.h"

#include <limits>

// Keeps, for each pixel, the depth and value of the nearest triangle so far, so triangles may come
// in any order. Callers draw with `triangle` and then read the values with `at`, which gives 0
// outside the image too.
struct Raster {
    int width, height;
    std::vector<float> depth; // the nearest is the greatest
    std::vector<int> value;   // of the triangle there; 0: none

    Raster(int width, int height)
        : width(width), height(height), depth(size_t(width) * height, -std::numeric_limits<float>::max()),
          value(size_t(width) * height)
    {
    }

    int at(int x, int y) const
    {
        return x < 0 || y < 0 || x >= width || y >= height ? 0 : value[size_t(y) * width + x];
    }

    // Corners in pixels, with their depth as z. `paint` gets the weights of the corners.
    template <typename Paint>
    void triangle(const QVector3D &a, const QVector3D &b, const QVector3D &c, Paint paint)
    {
        // Dividing by the signed area makes the weights positive inside for either winding.
        const double area = turn_of(a.toPointF(), b.toPointF(), c.toPointF());
        if (std::fabs(area) < 1e-9)
            return;
        const int left = std::max(0, int(std::min({a.x(), b.x(), c.x()})));
        const int right = std::min(width - 1, int(std::max({a.x(), b.x(), c.x()})));
        const int top = std::max(0, int(std::min({a.y(), b.y(), c.y()})));
        const int bottom = std::min(height - 1, int(std::max({a.y(), b.y(), c.y()})));
        for (int y = top; y <= bottom; ++y)
            for (int x = left; x <= right; ++x) {
                // Tests the pixel's centre. For corners (0,0), (4,0), (0,4) the area is 16, and
                // pixel (0,0) gets the weights 0.75, 0.125 and 0.125.
                const QPointF p(x + 0.5, y + 0.5);
                const float wa = float(turn_of(b.toPointF(), c.toPointF(), p) / area);
                const float wb = float(turn_of(c.toPointF(), a.toPointF(), p) / area);
                const float wc = 1 - wa - wb, z = wa * a.z() + wb * b.z() + wc * c.z();
                const size_t pixel = size_t(y) * width + x;
                // At equal depth the earlier triangle stays, as on an edge shared by two.
                if (wa < 0 || wb < 0 || wc < 0 || z <= depth[pixel])
                    continue;
                depth[pixel] = z;
                value[pixel] = paint(wa, wb, wc);
            }
    }
};
