// The outlines of a model for the plot: a drawing of its parts from one side, without what they hide.
#pragma once

#include "tools/generate/sceniva/model_art/raster.h"

#include <QPainterPath>
#include <map>

// Drops the points that stand out less than `tolerance` from the line without them.
inline void simplify(const Contour &line, int first, int last, double tolerance, Contour &kept)
{
    const QPointF along = line[last] - line[first];
    const double length = std::hypot(along.x(), along.y());
    int farthest = first;
    double most = tolerance;
    for (int i = first + 1; i < last; ++i) {
        const QPointF to = line[i] - line[first];
        const double distance = length > 0 ? std::fabs(turn_of(line[first], line[last], line[i])) / length
                                           : std::hypot(to.x(), to.y());
        if (distance > most) {
            most = distance;
            farthest = i;
        }
    }
    if (farthest == first) {
        kept << line[last];
        return;
    }
    simplify(line, first, farthest, tolerance, kept);
    simplify(line, farthest, last, tolerance, kept);
}

// Walks along the pixel edges round every area of one value, with the area on the left.
class OutlineTracer
{
public:
    explicit OutlineTracer(const Raster &raster) : raster(raster) {}

    QPainterPath trace()
    {
        for (int y = 0; y < raster.height; ++y)
            for (int x = 0; x < raster.width; ++x)
                if (raster.at(x, y) && raster.at(x, y) != raster.at(x, y - 1) && !seen.count({x, y}))
                    follow(x, y);
        path.setFillRule(Qt::WindingFill);
        return path;
    }

private:
    // Begins on the upper edge of a pixel, going left.
    void follow(int x, int y)
    {
        const int area = raster.at(x, y);
        Contour line;
        int cornerX = x + 1, cornerY = y, dx = -1, dy = 0;
        do {
            line << QPointF(cornerX, cornerY);
            if (dx == -1)
                seen[{cornerX - 1, cornerY}] = true;
            cornerX += dx;
            cornerY += dy;
            // The pixels ahead on the left and on the right; y points down.
            const auto ahead = [&](int sideX, int sideY) {
                return raster.at(cornerX + (dx + sideX - 1) / 2, cornerY + (dy + sideY - 1) / 2) == area;
            };
            const int leftX = dy, leftY = -dx;
            if (ahead(-leftX, -leftY)) { // turn right
                const int turned = dx;
                dx = -dy;
                dy = turned;
            } else if (!ahead(leftX, leftY)) { // turn left
                const int turned = dx;
                dx = dy;
                dy = -turned;
            }
        } while (cornerX != x + 1 || cornerY != y || dx != -1);
        line << line[0];
        add(line);
    }

    void add(const Contour &line)
    {
        if (line.size() < 24) // specks between the triangles
            return;
        const int half = line.size() / 2;
        Contour kept{line[0]};
        simplify(line, 0, half, 1.2, kept);
        simplify(line, half, line.size() - 1, 1.2, kept);
        const auto place = [&](const QPointF &p) {
            return QPointF(p.x() / raster.width, 1 - p.y() / raster.height);
        };
        path.moveTo(place(kept[0]));
        for (int i = 1; i + 1 < kept.size(); ++i)
            path.lineTo(place(kept[i]));
        path.closeSubpath();
    }

    const Raster &raster;
    std::map<std::pair<int, int>, bool> seen;
    QPainterPath path;
};
