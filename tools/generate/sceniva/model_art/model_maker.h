// Puts solids together to the model of a file.
#pragma once

#include "sceniva/scene/models/model_data.h"
#include "tools/generate/sceniva/model_art/outline.h"

#include <map>
#include <tuple>

// Collects solids in numbered parts and turns them into one mesh with three outline drawings. A
// solid that comes in through << is welded, made to face outwards and stored with the current part
// number; a whole model comes in through add() with its numbers shifted. finish() then scales the
// stored points in place, builds vertices, triangles and edges piece by piece, and traces the
// plan, side and front. The part number matters to the drawings alone, not to shading or edges.
// The model needs some height, as the scale divides by it.
class ModelMaker
{
public:
    // What is added until the next call is one part: the plot draws a line round each.
    ModelMaker &part()
    {
        // Counts on from `last`, not from `current`: after resumePart(2) with last = 7 the next
        // part is 8, so no number is given twice.
        current = ++last;
        return *this;
    }
    // Together with resumePart() this lets a caller go back to an earlier part, as Person does for
    // trousers.
    int partNumber() const { return current; }
    void resumePart(int number) { current = number; }

    ModelMaker &operator<<(const Solid &solid)
    {
        // Welding comes first because append() and edges() find neighbouring faces by shared point
        // indices, not by position.
        add(welded(solid));
        return *this;
    }

    // Everything that another model has.
    void add(const ModelMaker &other, const QMatrix4x4 &place)
    {
        // With last = 4, the parts 0 to 2 of the other model become 5 to 7. The loop needs the old
        // `last`, so it is raised afterwards; part() then starts 8, which keeps later solids apart
        // from the part that was current before.
        for (const Piece &piece : other.pieces)
            pieces.push_back({place * piece.solid, piece.part + last + 1});
        last += other.last + 1;
        part();
    }

    // Scaled to a height, on the floor and centred.
    ModelData finish(const QString &name, double height)
    {
        // Must run before the rest: append() copies the points, and outline() relies on `size` and
        // on the model standing centred on y = 0.
        fit(height);
        ModelData model;
        model.name = name;
        for (const Piece &piece : pieces)
            append(piece, model);
        model.extents = model.defaultSize = size;
        // The plan is seen from above with the front at the bottom of the paper, the side view
        // from -x with the front to the right, the front view from +z.
        model.planOutline = outline({1, 0, 0}, {0, 0, -1});
        model.sideOutline = outline({0, 0, 1}, {0, 1, 0});
        model.frontOutline = outline({1, 0, 0}, {0, 1, 0});
        return model;
    }

private:
    // append() smooths above this value and edges() draws a line at or below it, so shading breaks
    // just where a line runs.
    static constexpr double sharp =
        0.45; // cosine of the angle from which on an edge is one: more than 60 degrees
    static constexpr int picture_size = 1400;

    struct Piece {
        Solid solid;
        int part;
    };

    // Rounds to a grid: at a scale of 20000 a cell is 0.00005 wide. Close points can still fall
    // into different cells: 0.00002 gives 0, 0.00003 gives 1.
    static std::tuple<int, int, int> key(const QVector3D &v, float scale)
    {
        return {int(std::lround(v.x() * scale)), int(std::lround(v.y() * scale)),
                int(std::lround(v.z() * scale))};
    }

    // The length is twice the area of the face, so sums of these vectors weigh large faces more.
    static QVector3D cross(const Solid &solid, const std::array<uint32_t, 3> &face)
    {
        const QVector3D &a = solid.points[face[0]];
        return QVector3D::crossProduct(solid.points[face[1]] - a, solid.points[face[2]] - a);
    }

    // Joins points that share a place and drops the faces that this leaves without an area.
    static Solid welded(const Solid &solid)
    {
        Solid result;
        std::map<std::tuple<int, int, int>, uint32_t> known;
        std::vector<uint32_t> place;
        for (const QVector3D &point : solid.points) {
            // The size is read before the point is added, so it is the index the point will get.
            // The first point of a cell gives the position; later ones just take its index.
            const auto [found, isNew] = known.try_emplace(key(point, 20000), uint32_t(result.points.size()));
            if (isNew)
                result.points.push_back(point);
            place.push_back(found->second);
        }
        for (const auto &[a, b, c] : solid.faces) {
            const std::array<uint32_t, 3> face{place[a], place[b], place[c]};
            if (face[0] != face[1] && face[1] != face[2] && face[2] != face[0])
                result.faces.push_back(face);
        }
        for (const auto &[a, b] : solid.lines)
            if (place[a] != place[b])
                result.lines.push_back({place[a], place[b]});
        return result;
    }

    // Faces look outwards, however the solid was made.
    void add(Solid solid)
    {
        // Six times the signed volume, summed over tetrahedra from the first point to each face.
        // Below zero the faces wind inwards, and swapping two corners turns them.
        double volume = 0;
        for (const auto &face : solid.faces)
            volume += QVector3D::dotProduct(solid.points[face[0]] - solid.points[0], cross(solid, face));
        if (volume < 0)
            for (auto &face : solid.faces)
                std::swap(face[1], face[2]);
        pieces.push_back({std::move(solid), current});
    }

    void fit(double height)
    {
        QVector3D low(1e9f, 1e9f, 1e9f), high(-1e9f, -1e9f, -1e9f);
        for (const Piece &piece : pieces)
            for (const QVector3D &point : piece.solid.points)
                for (int axis = 0; axis < 3; ++axis) {
                    low[axis] = std::min(low[axis], point[axis]);
                    high[axis] = std::max(high[axis], point[axis]);
                }
        const float scale = float(height) / (high.y() - low.y());
        // The middle of the base becomes the origin. With y from 0.1 to 2.1 and a height of 1 the
        // scale is 0.5, and a point at y = 1.1 ends at 0.5.
        const QVector3D foot((low.x() + high.x()) / 2, low.y(), (low.z() + high.z()) / 2);
        for (Piece &piece : pieces)
            for (QVector3D &point : piece.solid.points)
                point = (point - foot) * scale;
        size = (high - low) * scale;
    }

    // A corner gets the mean direction of the faces round it, as far as no sharp edge parts them.
    static void append(const Piece &piece, ModelData &model)
    {
        const Solid &solid = piece.solid;
        std::vector<std::vector<uint32_t>> around(solid.points.size());
        std::vector<QVector3D> areas;
        for (uint32_t face = 0; face < solid.faces.size(); ++face) {
            areas.push_back(cross(solid, solid.faces[face]));
            for (uint32_t corner : solid.faces[face])
                around[corner].push_back(face);
        }
        // A point becomes one vertex for each distinct normal: the 8 corners of a cube, with three
        // directions each, give 24.
        std::map<std::pair<uint32_t, std::tuple<int, int, int>>, uint32_t> known;
        std::vector<uint32_t> anyVertex(solid.points.size());
        for (uint32_t face = 0; face < solid.faces.size(); ++face)
            for (uint32_t corner : solid.faces[face]) {
                QVector3D normal;
                for (uint32_t other : around[corner])
                    if (QVector3D::dotProduct(areas[face].normalized(), areas[other].normalized()) > sharp)
                        normal += areas[other];
                normal.normalize();
                const auto [found, isNew] =
                    known.try_emplace({corner, key(normal, 500)}, uint32_t(model.vertices.size()));
                if (isNew)
                    model.vertices.push_back({solid.points[corner], QVector2D(), normal});
                model.triangleIndices.push_back(found->second);
                // Edges need just the position, so whichever vertex of the point came last will
                // do.
                anyVertex[corner] = found->second;
            }
        for (const auto &[a, b] : edges(solid, areas)) {
            model.edgeIndices.push_back(anyVertex[a]);
            model.edgeIndices.push_back(anyVertex[b]);
        }
    }

    static std::vector<std::array<uint32_t, 2>> edges(const Solid &solid, const std::vector<QVector3D> &areas)
    {
        // The smaller index goes first, so that both faces at an edge find the same entry
        // whichever way they run along it.
        std::map<std::array<uint32_t, 2>, std::vector<uint32_t>> sides;
        for (uint32_t face = 0; face < solid.faces.size(); ++face)
            for (int i = 0; i < 3; ++i) {
                const uint32_t a = solid.faces[face][i], b = solid.faces[face][(i + 1) % 3];
                sides[{std::min(a, b), std::max(a, b)}].push_back(face);
            }
        std::map<std::array<uint32_t, 2>, bool> chosen;
        for (const auto &[a, b] : solid.lines)
            chosen[{std::min(a, b), std::max(a, b)}] = true;
        // An edge with one face or more than two is drawn at any angle; testing the count first
        // also keeps faces[1] from being read where there is none.
        for (const auto &[edge, faces] : sides)
            if (faces.size() != 2 ||
                QVector3D::dotProduct(areas[faces[0]].normalized(), areas[faces[1]].normalized()) <= sharp)
                chosen[edge] = true;
        std::vector<std::array<uint32_t, 2>> list;
        for (const auto &entry : chosen)
            list.push_back(entry.first);
        return list;
    }

    // Seen with `right` and `up` so on the paper.
    QPainterPath outline(const QVector3D &right, const QVector3D &up) const
    {
        const QVector3D towards = QVector3D::crossProduct(right, up);
        const auto extent = [&](const QVector3D &axis) {
            return std::fabs(QVector3D::dotProduct(axis, size));
        };
        // The longer side gets 1400 pixels: a view 0.5 wide and 2 high has a scale of 700 and a
        // raster of 350 by 1400.
        const double scale = picture_size / std::max(extent(right), extent(up));
        Raster raster(int(std::ceil(extent(right) * scale)), int(std::ceil(extent(up) * scale)));
        const QVector3D centre(0, size.y() / 2, 0);
        for (const Piece &piece : pieces)
            for (const auto &face : piece.solid.faces) {
                QVector3D corners[3];
                for (int i = 0; i < 3; ++i) {
                    const QVector3D p = piece.solid.points[face[i]] - centre;
                    corners[i] = {float(raster.width / 2.0 + QVector3D::dotProduct(p, right) * scale),
                                  float(raster.height / 2.0 - QVector3D::dotProduct(p, up) * scale),
                                  QVector3D::dotProduct(p, towards)};
                }
                // One is added because the tracer takes 0 for empty paper, and parts count from 0.
                raster.triangle(corners[0], corners[1], corners[2],
                                [&](float, float, float) { return piece.part + 1; });
            }
        return OutlineTracer(raster).trace();
    }

    std::vector<Piece> pieces;
    int current = 0, last = 0;
    QVector3D size;
};
