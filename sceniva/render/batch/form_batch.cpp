// Solids that can show a picture, and models.
#include "sceniva/render/batch/batch_builders.h"

#include "sceniva/render/batch/image_render_batch.h"
#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/models/model_data.h"
#include "sceniva/scene/objects/room_objects.h"

namespace
{

// Both ranges point into the same mesh data: picture repeats part or all of whole, or is empty if
// the form shows no picture.
struct FormMeshes {
    MeshRange whole;
    MeshRange picture; // the part that shows it
};

// The solids are built along z.
QMatrix4x4 upright(float height = 0)
{
    QMatrix4x4 place;
    place.translate(0, height, 0);
    // Turns z into y, so that (0, 0, 2) lands at (0, 2, 0). The translation above is applied after
    // the turn and therefore lifts along y.
    place.rotate(-90, 1, 0, 0);
    return place;
}

QMatrix4x4 downwards()
{
    QMatrix4x4 place;
    // The opposite turn: z becomes -y, for a face that looks at the floor.
    place.rotate(90, 1, 0, 0);
    return place;
}

FormMeshes buildSphere(MeshStore &meshes, const QVector3D &size)
{
    constexpr int SEGMENTS = 64;
    QMatrix4x4 place;
    // Raises the centre by half the height, so that the lowest point touches the floor: a height
    // of 2 spans y from 0 to 2.
    place.translate(0, size.y() / 2, 0);
    const MeshRange sphere =
        buildSphereMesh(meshes, SEGMENTS, place, QMatrix4x4(), size.x() / 2, size.y() / 2, size.z() / 2);
    return {sphere, sphere};
}

FormMeshes buildCylinder(MeshStore &meshes, const QVector3D &size)
{
    constexpr int SIDES = 20, CAP_SIDES = 200;
    // The width alone sets the radius; the depth in size.z() isn't used.
    const float radius = size.x() / 2;
    std::vector<MeshRange> parts{
        buildFrustumMesh(meshes, SIDES, upright(), upright(), radius, radius, size.y()),
        buildDiscMesh(meshes, CAP_SIDES, downwards(), downwards(), radius),
        buildDiscMesh(meshes, CAP_SIDES, upright(size.y()), upright(), radius),
    };
    const MeshRange whole = meshes.combineRanges(parts);
    // The side is the first part, and the picture goes on it and not on the caps.
    return {whole, parts[0]};
}

FormMeshes buildCone(MeshStore &meshes, const QVector3D &size)
{
    constexpr int SIDES = 20;
    constexpr float TIP = 0.01f;
    const float radius = size.x() / 2;
    std::vector<MeshRange> parts{
        buildFrustumMesh(meshes, SIDES, upright(), upright(), radius, TIP, size.y()),
        buildDiscMesh(meshes, SIDES, downwards(), downwards(), radius),
    };
    // The empty picture range makes ImageRenderBatch stop after the plain surface.
    return {meshes.combineRanges(parts), {}};
}

// Stands on the floor. The front comes first, so that it can be drawn alone.
FormMeshes addStandingBox(MeshStore &meshes, const QVector3D &size)
{
    const float x = size.x() / 2, y = size.y(), z = size.z() / 2;
    const struct {
        QVector3D normal;
        QVector3D corners[4];
    } faces[] = {
        {{0, 0, -1}, {{-x, 0, -z}, {-x, y, -z}, {x, y, -z}, {x, 0, -z}}},
        {{0, 0, 1}, {{-x, 0, z}, {-x, y, z}, {x, y, z}, {x, 0, z}}},
        {{0, 1, 0}, {{-x, y, -z}, {-x, y, z}, {x, y, z}, {x, y, -z}}},
        {{0, -1, 0}, {{-x, 0, -z}, {-x, 0, z}, {x, 0, z}, {x, 0, -z}}},
        {{-1, 0, 0}, {{-x, 0, -z}, {-x, 0, z}, {-x, y, z}, {-x, y, -z}}},
        {{1, 0, 0}, {{x, 0, -z}, {x, 0, z}, {x, y, z}, {x, y, -z}}},
    };
    // In the order of the corners: for the face at +z, (0, 0) is the lower corner at -x and (1, 1)
    // the upper corner at +x.
    const QVector2D texCoords[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    // Each face has four vertices of its own, 24 in all, because the faces meeting at a corner
    // need different normals.
    std::vector<MeshVertex> vertices;
    for (const auto &face : faces) {
        for (int i = 0; i < 4; i++) {
            vertices.push_back({face.corners[i], texCoords[i], face.normal});
        }
    }
    // The first eight vertices already hold all corners of the box. The pairs form the ring at -z,
    // the ring at +z and the four lines between them.
    static const std::vector<uint32_t> edges{0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6,
                                             6, 7, 7, 4, 0, 4, 1, 5, 2, 6, 3, 7};
    // The first six indices use vertices 4 to 7, the face at +z. Some faces list their vertices
    // backwards, so that all triangles run counter-clockwise seen from outside. A change to the
    // order of the faces above must be carried over to both index tables.
    static const std::vector<uint32_t> triangles{6,  5,  4,  4,  7,  6,  0,  1,  2,  2,  3,  0,
                                                 8,  9,  10, 10, 11, 8,  14, 13, 12, 12, 15, 14,
                                                 16, 17, 18, 18, 19, 16, 22, 21, 20, 20, 23, 22};
    const MeshRange whole = meshes.append(vertices, triangles, edges);
    MeshRange front = whole;
    // Two triangles, which are those of the face at +z.
    front.indexCount = 6;
    front.edgeCount = 8;
    return {whole, front};
}

FormMeshes buildForm(MeshStore &meshes, const FormObject &form)
{
    switch (form.formTypeCode) {
    case FORM_SPHERE:
        return buildSphere(meshes, form.size);
    case FORM_CYLINDER:
        return buildCylinder(meshes, form.size);
    case FORM_CONE:
        return buildCone(meshes, form.size);
    case FORM_SHEET:
    case FORM_BOX:
        return addStandingBox(meshes, form.size);
    default:
        // An unknown form type gets empty ranges, and its batch is still built.
        return {};
    }
}

} // namespace

BatchPtr buildFormBatch(const FormObject &form, MeshStore &meshes, ObjectUniformBlock &blocks)
{
    FormMeshes built = buildForm(meshes, form);
    // The picture range needs its texture here too, since assigning it to the batch replaces the
    // one set by the constructor. The grey stays until an image is requested.
    built.whole.textureId = built.picture.textureId = TEXTURE_GREY60;
    auto batch = std::make_unique<ImageRenderBatch>(blocks, form.id);
    batch->setRange(blocks, built.whole);
    batch->pictureRange = built.picture;
    batch->imageName = form.picturePath;
    // Output 0 means no media server.
    if (form.mediaOutput) {
        batch->setMediaServer(form.mediaOutput);
    }
    return batch;
}

BatchPtr buildModelBatch(const ModelObject &item, MeshStore &meshes, ObjectUniformBlock &blocks)
{
    if (!item.model) { // the model is still loading: the batch is built again for it
        return std::make_unique<NullRenderBatch>(blocks, item.id, false);
    }
    const QVector3D scale = item.modelScale;
    // A scale of 0 flattens the model along that axis. Dividing the normals by 1 there avoids a
    // division by zero.
    const auto orOne = [](float factor) { return factor == 0 ? 1 : factor; };
    const QVector3D normalScale(orOne(scale.x()), orOne(scale.y()), orOne(scale.z()));
    // Works on a copy, as the model's own vertices must stay unscaled.
    std::vector<MeshVertex> vertices = item.model->vertices;
    for (MeshVertex &vertex : vertices) {
        vertex.position *= scale;
        // Normals are divided where positions are multiplied, which keeps them at right angles to
        // a stretched surface. With a scale of (2, 1, 1) the normal (1, 1, 0) becomes (0.5, 1, 0);
        // its length isn't restored here.
        vertex.normal = vertex.normal / normalScale;
    }
    MeshRange range = meshes.append(vertices, item.model->triangleIndices, item.model->edgeIndices);
    range.textureId = TEXTURE_GREY60;
    auto batch = std::make_unique<RenderBatch>(blocks, item.id, false);
    batch->setRange(blocks, range);
    batch->baseColour = {1, 1, 1};
    return batch;
}
