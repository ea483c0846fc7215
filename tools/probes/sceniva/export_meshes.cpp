// Writes every mesh that the renderer can build as an OBJ file, to look at it in a 3D program: the fixed
// meshes of a room, the simple solids, the bodies of all fixture types, and model files if you name some.
//
//   build/release/bin/export_meshes FOLDER [model.vmo...]

#include "sceniva/render/mesh/fixture_body.h"
#include "sceniva/render/mesh/primitives.h"
#include "sceniva/scene/models/model_file.h"

#include <QCoreApplication>
#include <QDir>
#include <QTextStream>
#include <cstdio>

// Builds meshes in MeshStore objects and writes them as OBJ files, with one object for each range.
// write_mesh puts out the vertices of the whole store, and write_faces then refers to them by
// index, so ranges need no renumbering. The fixed meshes come from one store, while each solid,
// fixture type and model gets a new one. Problems are counted in failures instead of ending the
// run, and main turns the count into the exit status.
static const QMatrix4x4 unturned;
static int failures;

// How the indices of a range are grouped: by threes, as a strip where each index after the second
// adds a triangle, or in pairs.
enum class Drawn { TRIANGLES, STRIP, LINES };

// OBJ files count from 1. Each here has the vertices of the whole store.
static void write_faces(QTextStream &out, const MeshStore &store, const MeshRange &range, Drawn drawn)
{
    const auto corner = [&](uint64_t offset, uint32_t i) {
        // Offsets are in bytes and an index takes 4, so offset 24 with i = 1 reads index number 7.
        // In a store of 8 vertices 7 is the last good value and is written as 8; a greater one is
        // counted as a failure but written all the same.
        const uint32_t index = store.indices.at(offset / 4 + i);
        if (index >= store.vertices.size())
            ++failures;
        return index + 1;
    };
    const auto face = [&](uint32_t a, uint32_t b, uint32_t c) {
        out << "f";
        for (uint32_t i : {a, b, c}) {
            const uint32_t index = corner(range.indexOffset, i);
            // Position, texture coordinate and normal share a number, because write_mesh puts out
            // one v, vt and vn for each vertex.
            out << ' ' << index << '/' << index << '/' << index;
        }
        out << '\n';
    };
    const auto line = [&](uint64_t offset, uint32_t i) {
        out << "l " << corner(offset, i) << ' ' << corner(offset, i + 1) << '\n';
    };
    // Every second triangle of a strip winds the other way, so its first two corners are swapped
    // to keep the faces on one side: indices 0 1 2 3 give 0 1 2 and 2 1 3. Adding to i instead of
    // subtracting from the unsigned count keeps an empty range from wrapping round, and an
    // incomplete group at the end is left out.
    if (drawn == Drawn::TRIANGLES)
        for (uint32_t i = 0; i + 2 < range.indexCount; i += 3)
            face(i, i + 1, i + 2);
    else if (drawn == Drawn::STRIP)
        for (uint32_t i = 0; i + 2 < range.indexCount; ++i)
            face(i % 2 ? i + 1 : i, i % 2 ? i : i + 1, i + 2);
    else
        for (uint32_t i = 0; i + 1 < range.indexCount; i += 2)
            line(range.indexOffset, i);
    // Edges have their own offset and count, and are added as lines however the faces were drawn.
    for (uint32_t i = 0; i + 1 < range.edgeCount; i += 2)
        line(range.edgeOffset, i);
}

static void write_mesh(const QDir &folder, const QString &name, const MeshStore &store,
                       const std::vector<MeshRange> &ranges, Drawn drawn = Drawn::TRIANGLES)
{
    QFile file(folder.filePath(name + ".obj"));
    if (!file.open(QIODevice::WriteOnly)) {
        // Only this mesh is lost; the caller goes on with the next one.
        ++failures;
        return;
    }
    QTextStream out(&file);
    for (const MeshVertex &vertex : store.vertices) {
        const QVector3D &p = vertex.position, &n = vertex.normal;
        out << "v " << p.x() << ' ' << p.y() << ' ' << p.z() << "\nvt " << vertex.texCoord.x() << ' '
            << vertex.texCoord.y() << "\nvn " << n.x() << ' ' << n.y() << ' ' << n.z() << '\n';
    }
    // Parts count from 1, so the ranges of fixture_body_3 become fixture_body_3_1,
    // fixture_body_3_2 and so on.
    int part = 0;
    for (const MeshRange &range : ranges) {
        out << "o " << name << '_' << ++part << '\n';
        write_faces(out, store, range, drawn);
    }
    printf("%s\n", qPrintable(file.fileName()));
}

static void write_fixed_meshes(const QDir &folder)
{
    // A new store already holds the fixed meshes, so it can be const here.
    const MeshStore store;
    const auto axes = [](const std::array<MeshRange, 3> &ranges) {
        return std::vector<MeshRange>(ranges.begin(), ranges.end());
    };
    write_mesh(folder, "disc", store, {store.disc}, Drawn::STRIP);
    write_mesh(folder, "quad", store, {store.quad}, Drawn::STRIP);
    write_mesh(folder, "beam", store, {store.nonagonPrism});
    write_mesh(folder, "beam_thirds", store, store.nonagonPrismThirds);
    write_mesh(folder, "beam_inward", store, {store.nonagonPrismInward});
    write_mesh(folder, "beam_inward_quarters", store, store.nonagonPrismInwardQuarters);
    write_mesh(folder, "axis_lines", store, axes(store.axisLines), Drawn::LINES);
    write_mesh(folder, "green_cross", store, axes(store.greenCross), Drawn::LINES);
    write_mesh(folder, "red_cross", store, axes(store.redCross), Drawn::LINES);
    write_mesh(folder, "plain_cross", store, axes(store.plainCross), Drawn::LINES);
    write_mesh(folder, "line", store, {store.line}, Drawn::LINES);
    write_mesh(folder, "wire_box", store, {store.wireBox}, Drawn::LINES);
    write_mesh(folder, "wire_cylinder", store, {store.wireCylinder}, Drawn::LINES);
    write_mesh(folder, "wire_sphere", store, {store.wireSphere}, Drawn::LINES);
}

static void write_solids(const QDir &folder)
{
    // Lambdas without a capture turn into plain function pointers, which lets builders with
    // different arguments share one table. They can still use unturned, because it is static.
    const std::pair<const char *, MeshRange (*)(MeshStore &)> solids[] = {
        {"box",
         [](MeshStore &store) {
             return buildBoxMesh(store, {1, 1, 1}, unturned);
         }},
        {"sphere", [](MeshStore &store) { return buildSphereMesh(store, 20, unturned, unturned, 1, 1, 1); }},
        {"dome", [](MeshStore &store) { return buildDomeMesh(store, 20, unturned, unturned, 1, 1, 1); }},
        {"bent_tube",
         [](MeshStore &store) { return buildBentTubeMesh(store, 6, 72, unturned, unturned, 5, 90, 0.025f); }},
        {"flat_disc", [](MeshStore &store) { return buildDiscMesh(store, 20, unturned, unturned, 1); }},
        {"frustum",
         [](MeshStore &store) { return buildFrustumMesh(store, 20, unturned, unturned, 1, 0.5f, 1); }},
        {"lens_disc", [](MeshStore &store) { return buildLensDiscMesh(store, unturned, 0.1f); }},
        {"lens_rect", [](MeshStore &store) { return buildLensRectMesh(store, unturned, 0.1f, 0.1f); }},
    };
    for (const auto &[name, build] : solids) {
        MeshStore store;
        const MeshRange range = build(store);
        write_mesh(folder, name, store, {range});
    }
}

static void write_bodies(const QDir &folder)
{
    for (uint32_t type = 0; type <= 15; ++type) {
        MeshStore store;
        const FixtureBodyMeshes body = buildFixtureBodyMesh(store, type, {0.35f, 0.45f, 0.3f}, 0.07f);
        // The body goes in first, so it is part 1 of the file and the lenses follow from part 2.
        std::vector<MeshRange> ranges{body.bodyRange};
        ranges.insert(ranges.end(), body.lensRanges.begin(), body.lensRanges.end());
        write_mesh(folder, QString("fixture_body_%1").arg(type), store, ranges);
    }
}

static void write_model(const QDir &folder, const QString &path)
{
    const ModelDataPtr model = loadModel(path);
    if (!model) {
        fprintf(stderr, "%s can't be read\n", qPrintable(path));
        ++failures;
        return;
    }
    MeshStore store;
    const MeshRange range = store.append(model->vertices, model->triangleIndices, model->edgeIndices);
    // Only the last suffix is cut off: arch.left.vmo becomes arch.left.obj.
    write_mesh(folder, QFileInfo(path).completeBaseName(), store, {range});
}

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    // mkpath makes missing parent folders too, and also succeeds when the folder is there already,
    // so a second run writes over the first.
    if (argc < 2 || !QDir().mkpath(argv[1])) {
        fprintf(stderr, "export_meshes FOLDER [model.vmo...]\n");
        return 1;
    }
    const QDir folder(argv[1]);
    write_fixed_meshes(folder);
    write_solids(folder);
    write_bodies(folder);
    for (int i = 2; i < argc; ++i)
        write_model(folder, argv[i]);
    return failures ? 1 : 0;
}
