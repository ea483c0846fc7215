/*
 * Tests how a render object becomes a batch: the right kind of batch, triangles and lenses in the
 * shared mesh store, and an object block that repeats their ranges. Workshop owns the stores and
 * the tests build through it. Batches hold index ranges and record numbers into those stores, so
 * the tests read the geometry back from there and compare it with the item's own matrices and
 * sizes. Fixture meshes are cached per Workshop, which makes the order of builds within one part
 * of what is tested.
 */
#include "sceniva/render/batch/batch_factory.h"

#include "sceniva/render/batch/composite_render_batch.h"
#include "sceniva/render/batch/fixture_render_batch.h"
#include "sceniva/render/batch/image_render_batch.h"
#include "sceniva/render/batch/multi_head_render_batch.h"
#include "sceniva/scene/models/model_data.h"
#include "tests/sceniva/render/batch/stage_items.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

namespace
{

// The meshes of one renderer.
struct Workshop {
    MeshStore meshes;
    FixtureMeshCache fixtureMeshes;
    BodyMeshCache bodyMeshes;
    ObjectUniformBlock blocks{sizeof(ObjectBlock), 256};

    std::unique_ptr<RenderBatch> build(const RenderObject &object)
    {
        return createRenderBatch(object, meshes, fixtureMeshes, bodyMeshes, blocks);
    }
    // Hands over a batch as the type that the test expects. A batch of another type fails the test
    // and comes back as null. On a match, release() gives up ownership without deleting, so that
    // the returned pointer is the one owner.
    template <typename Batch> std::unique_ptr<Batch> buildAs(const RenderObject &object)
    {
        auto batch = build(object);
        auto *wanted = dynamic_cast<Batch *>(batch.get());
        EXPECT_NE(wanted, nullptr);
        batch.release();
        return std::unique_ptr<Batch>(wanted);
    }
    const ObjectBlock &block(uint32_t index) const { return blocks.block<ObjectBlock>(index); }
    // The range's offset counts bytes and an index takes four of them, so an offset of 24 starts
    // at index 6. at() throws for an index or vertex outside the store.
    const MeshVertex &corner(const MeshRange &range, uint32_t i) const
    {
        return meshes.vertices.at(meshes.indices.at(range.indexOffset / 4 + i));
    }
};

MeshRange rangeOf(const BlockRange &triangles, const BlockRange &edges = {})
{
    return {triangles.offset, triangles.count, edges.offset, edges.count, 0};
}

// Triangles whose corners run the other way round than their normals say. They would be seen from behind.
int insideOut(const Workshop &shop, const MeshRange &range)
{
    int count = 0;
    for (uint32_t i = 0; i + 2 < range.indexCount; i += 3) {
        const MeshVertex &a = shop.corner(range, i), &b = shop.corner(range, i + 1),
                         &c = shop.corner(range, i + 2);
        const QVector3D face = QVector3D::crossProduct(b.position - a.position, c.position - a.position);
        // The cross product's length grows with the triangle, so the limit is scaled by it too.
        // With unit normals and a face of length 2, opposite normals give -2, below -1.4, and
        // count; a triangle without area gives 0 and doesn't.
        const float agreement = QVector3D::dotProduct(face, a.normal + b.normal + c.normal) / 3;
        count += agreement < -0.7f * face.length(); // faces that share corners agree a little less
    }
    return count;
}

float widthOf(const Workshop &shop, const MeshRange &range)
{
    const auto &points = shop.meshes.rangePositions(range);
    const auto [left, right] = std::ranges::minmax(points, {}, &QVector3D::x);
    return right.x() - left.x();
}

// The middle of a mesh and where its first triangle looks, in the room.
struct Face {
    QVector3D middle, normal;
};

// Takes the middle of the bounding box rather than the mean of the points, which would lean to
// where the corners lie closer. The normal comes from the first corner alone, so the mesh has to
// be flat. mapVector turns it without moving it.
Face faceOf(const Workshop &shop, const MeshRange &range, const QMatrix4x4 &model)
{
    QVector3D low(1e9f, 1e9f, 1e9f), high = -low;
    for (const QVector3D &point : shop.meshes.rangePositions(range)) {
        for (int axis = 0; axis < 3; axis++) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    return {model.map((low + high) / 2), model.mapVector(shop.corner(range, 0).normal)};
}

void expectNear(const QVector3D &found, const QVector3D &expected, float most = 0.011f)
{
    EXPECT_LT((found - expected).length(), most)
        << found.x() << ' ' << found.y() << ' ' << found.z() << ", not " << expected.x() << ' '
        << expected.y() << ' ' << expected.z();
}

// A model of one triangle. Its normals point along x, the axis that modelScale doubles, so scaling
// shows in the normals as well as in the positions.
ModelObject chair()
{
    auto model = std::make_shared<ModelData>();
    model->vertices = {{{0, 0, 0}, {}, {1, 0, 0}}, {{1, 0, 0}, {}, {1, 0, 0}}, {{0, 1, 0}, {}, {1, 0, 0}}};
    model->triangleIndices = {0, 1, 2};
    model->edgeIndices = {0, 1};
    ModelObject object(9, objectSpec(0x600, {1, 1, 1}));
    object.model = model;
    object.modelScale = {2, 1, 1};
    return object;
}

} // namespace

TEST(BatchFactory, MeshesOfAllItemsLieInTheStoreAndFaceOutwards)
{
    const auto form = [](RoomObjectType type) { return FormObject(1, objectSpec(type, {1, 2, 0.5f})); };
    // Factories, so that each item is made within its own trace. clone() brings the different
    // classes to one pointer type.
    const std::pair<const char *, std::function<std::unique_ptr<RenderObject>()>> items[] = {
        {"truss",
         [] {
             return StraightTrussObject(1, objectSpec(RIG_STRAIGHT_TRUSS, {3, 0.3f, 0.4f})).clone();
         }},
        {"short truss",
         [] {
             // Just 0.2 long but 0.3 high and deep, so there is less length than a square bay
             // would take.
             return StraightTrussObject(1, objectSpec(RIG_STRAIGHT_TRUSS, {0.2f, 0.3f, 0.3f})).clone();
         }},
        {"pipe",
         [] {
             return PipeObject(1, objectSpec(RIG_PIPE, {3, 0.05f, 0.05f})).clone();
         }},
        {"quarter", [] { return curvedTruss(90).clone(); }},
        {"half", [] { return curvedTruss(180).clone(); }},
        {"circle", [] { return curvedTruss(360).clone(); }},
        {"drape",
         [] {
             return DrapeObject(1, objectSpec(OBJECT_DRAPE, {4, 3, 0.3f})).clone();
         }},
        {"sphere", [&] { return form(FORM_SPHERE).clone(); }},
        {"cylinder", [&] { return form(FORM_CYLINDER).clone(); }},
        {"cone", [&] { return form(FORM_CONE).clone(); }},
        {"sheet", [&] { return form(FORM_SHEET).clone(); }},
        {"box", [&] { return form(FORM_BOX).clone(); }},
        {"spot",
         [] {
             return hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT))
                 .clone();
         }},
        {"scanner",
         [] {
             return hungFixture<MovingMirrorRenderObject>(
                        fixtureSpec(FIXTURE_MOVING_MIRROR, TEMPLATE_SCANNER))
                 .clone();
         }},
        {"PAR",
         [] {
             return hungFixture<StaticFixtureRenderObject>(fixtureSpec(FIXTURE_STATIC, TEMPLATE_PAR64_LONG))
                 .clone();
         }},
        {"tilt bar",
         [] {
             return hungFixture<MultiTiltRenderObject>(fixtureSpec(FIXTURE_MULTI_TILT, TEMPLATE_TILT_BAR), 5)
                 .clone();
         }},
        {"string",
         [] {
             return hungFixture<EmitterFixtureRenderObject>(fixtureSpec(FIXTURE_STATIC, TEMPLATE_STRING), 4)
                 .clone();
         }},
    };
    for (const auto &[name, make] : items) {
        SCOPED_TRACE(name);
        // A new store for each item: the checks below go over the whole store, and nothing left by
        // an earlier item may count.
        Workshop shop;
        const auto item = make();
        const auto batch = shop.build(*item);
        ASSERT_TRUE(batch);
        EXPECT_GT(batch->range.indexCount, 0u);
        EXPECT_TRUE(std::all_of(shop.meshes.indices.begin(), shop.meshes.indices.end(),
                                [&](uint32_t index) { return index < shop.meshes.vertices.size(); }));
        EXPECT_EQ(shop.block(batch->recordIndex).triangles.offset, batch->range.indexOffset);
        for (uint32_t i = 0; i < shop.blocks.count(); i++) {
            const ObjectBlock &block = shop.block(i);
            for (const BlockRange *range : {&block.triangles, &block.edges, &block.lensTriangles}) {
                // The end of a range may equal the number of indices but not pass it. This has to
                // hold before insideOut follows the indices, hence the ASSERT.
                ASSERT_LE(range->offset / 4 + range->count, shop.meshes.indices.size());
            }
            EXPECT_EQ(insideOut(shop, rangeOf(block.triangles)), 0) << "block " << i;
            EXPECT_EQ(insideOut(shop, rangeOf(block.lensTriangles)), 0) << "lenses of block " << i;
        }
    }
}

// Else light from one side falls on the other side of each fold.
TEST(BatchFactory, FoldsOfADrapeAreLitFromWhereTheyLook)
{
    Workshop shop;
    RoomObjectSpec spec = objectSpec(OBJECT_DRAPE, {4, 3, 0.3f});
    spec.param2 = 1; // as deep at the top
    const MeshRange drape = shop.build(DrapeObject(1, spec))->range;
    int slanted = 0;
    for (uint32_t i = 0; i + 2 < drape.indexCount; i += 3) {
        const QVector3D &a = shop.corner(drape, i).position, &b = shop.corner(drape, i + 1).position,
                        &c = shop.corner(drape, i + 2).position;
        const QVector3D face = QVector3D::normal(a, b, c);
        // A face turned by 45 degrees has about 0.71 in both x and z and is checked; one that
        // looks straight along z has no x and is skipped.
        if (std::fabs(face.x()) < 0.5f || std::fabs(face.z()) < 0.5f) {
            continue; // level with the drape, or one of its ends
        }
        slanted++;
        for (uint32_t corner = i; corner < i + 3; corner++) {
            // More than 0.5 between unit vectors means less than 60 degrees apart.
            EXPECT_GT(QVector3D::dotProduct(face, shop.corner(drape, corner).normal), 0.5f);
        }
    }
    // Without slanted faces the loop would pass with nothing checked.
    EXPECT_GT(slanted, 50);
}

// Braces that leave their truss would show at once.
TEST(BatchFactory, TrussesStayInTheirSize)
{
    constexpr float SLACK = 0.001f;
    Workshop shop;
    const StraightTrussObject straight(1, objectSpec(RIG_STRAIGHT_TRUSS, {3, 0.3f, 0.4f}));
    // The truss is centred in x and z but stands on y = 0: its length 3 reaches 1.5 to each side,
    // its depth 0.4 reaches 0.2, and its height runs from 0 to 0.3.
    for (const QVector3D &point : shop.meshes.rangePositions(shop.build(straight)->range)) {
        EXPECT_LE(std::fabs(point.x()), 1.5f + SLACK);
        EXPECT_LE(std::fabs(point.z()), 0.2f + SLACK);
        EXPECT_TRUE(point.y() > -SLACK && point.y() < 0.3f + SLACK) << point.y();
    }
    for (const float degrees : {20.0f, 90.0f, 180.0f, 360.0f}) {
        const CurvedTrussObject truss = curvedTruss(degrees);
        float widest = 0;
        for (const QVector3D &point : shop.meshes.rangePositions(shop.build(truss)->range)) {
            const float radius = std::hypot(point.x(), point.z());
            // The ends are as wide as a tube, and braces cut the corner of their bay.
            EXPECT_TRUE(radius > 2 - 0.4f - 0.03f && radius < 2 + SLACK) << degrees << ": " << radius;
            EXPECT_TRUE(point.y() > -SLACK && point.y() < 0.3f + SLACK) << point.y();
            // The angle is measured from -z, the middle of the curve, so the ends lie at half the
            // degrees: 90 degrees reach pi / 4 to either side, a full circle pi.
            widest = std::max(widest, std::fabs(std::atan2(point.x(), -point.z())));
        }
        EXPECT_NEAR(double(widest), double(degrees) / 360 * M_PI, 0.02) << degrees;
    }
    // Sizes that come from a damaged show end somewhere.
    for (const float size : {1e9f, 1e30f, -1.0f, 0.0f, std::numeric_limits<float>::quiet_NaN()}) {
        // Not a number fails each ordering comparison, so a limit that merely compares can let it
        // through. Getting past 1e30 at all shows that the number of parts is bounded.
        EXPECT_TRUE(shop.build(StraightTrussObject(1, objectSpec(RIG_STRAIGHT_TRUSS, {size, 0.1f, 0.1f}))));
        EXPECT_TRUE(shop.build(DrapeObject(1, objectSpec(OBJECT_DRAPE, {size, 3, 0.3f}))));
    }
}

TEST(BatchFactory, LensesSitWhereTheBeamsStart)
{
    Workshop shop;
    // Checks a lens against the item's own matrices: its middle must lie where the beam starts,
    // and it must look along the model's -y. The direction is held to 1e-4, the place to the
    // looser default.
    const auto expectLens = [&](const FixtureRenderBatch &head, const QMatrix4x4 &model, size_t lens,
                                const QVector3D &place) {
        const Face face = faceOf(shop, head.lenses.at(lens).range, model);
        expectNear(face.middle, place);
        expectNear(face.normal, model.mapVector({0, -1, 0}), 1e-4f);
    };

    const auto spot = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT, 1));
    const auto spotBatch = shop.buildAs<CompositeRenderBatch>(spot);
    expectLens(static_cast<FixtureRenderBatch &>(*spotBatch->inner), spot.lensMatrix, 0,
               spot.firstElementWorld);

    FixtureTemplateSpec grid = fixtureSpec(FIXTURE_STATIC, TEMPLATE_MATRIX, 2);
    grid.columns = 3;
    grid.rows = 2;
    const auto matrix = hungFixture<StaticFixtureRenderObject>(grid, 6);
    const auto matrixBatch = shop.buildAs<FixtureRenderBatch>(matrix);
    ASSERT_EQ(matrixBatch->lenses.size(), 6u);
    for (size_t i = 0; i < 6; i++) {
        // Cell positions are offsets from the first element in the lens's frame. mapVector turns
        // them without adding the translation, which firstElementWorld already has.
        expectLens(*matrixBatch, matrix.lensMatrix, i,
                   matrix.firstElementWorld +
                       matrix.lensMatrix.mapVector(matrix.lenses[i].cellPositions.at(0)));
        EXPECT_EQ(matrixBatch->lenses[i].lensId, i + 1);
    }

    const auto bar =
        hungFixture<MultiTiltRenderObject>(fixtureSpec(FIXTURE_MULTI_TILT, TEMPLATE_TILT_BAR, 3), 5);
    const auto barBatch = shop.buildAs<MultiHeadRenderBatch>(bar);
    barBatch->updateFrame(shop.blocks, bar);
    ASSERT_EQ(barBatch->heads.size(), 5u);
    for (uint32_t i = 0; i < 5; i++) {
        const FixtureRenderBatch &head = *barBatch->heads[i];
        expectLens(head, head.model, 0, bar.tilts[i].lensWorld);
        // The heads share one mesh and differ in their matrices and ids.
        EXPECT_EQ(head.range, barBatch->heads[0]->range);
        // Each head is picked as its own element.
        EXPECT_EQ(head.lenses[0].lensId, i + 1);
        EXPECT_EQ(shop.block(head.recordIndex).selectId[2], i + 1);
    }

    const auto scanner =
        hungFixture<MovingMirrorRenderObject>(fixtureSpec(FIXTURE_MOVING_MIRROR, TEMPLATE_SCANNER, 4));
    const auto scannerBatch = shop.buildAs<CompositeRenderBatch>(scanner);
    const auto &mirror = static_cast<FixtureRenderBatch &>(*scannerBatch->inner);
    ASSERT_EQ(mirror.lenses.size(), 1u);
    // The mirror turns about its own middle, so that middle is expected at the pivot.
    expectNear(faceOf(shop, mirror.lenses[0].range, scanner.lensMatrix).middle, scanner.pivot);
}

TEST(BatchFactory, FixturesOfOnePersonalityShareTheirMeshes)
{
    const auto spot = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT));
    // Has the personality of the spot but a PAR as its body. It is built first, so that a yoke cut
    // to the first head's width would be noticed.
    const auto asPar = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT), 1,
                                                           TEMPLATE_PAR64_LONG);
    Workshop shop;
    // A head with a body of its own choice hangs in the same yoke, and doesn't stand in the way of the
    // others.
    const auto chosen = shop.buildAs<CompositeRenderBatch>(asPar);
    const auto first = shop.buildAs<CompositeRenderBatch>(spot);
    // Taken after the first ordinary spot: the second must add neither a vertex nor an index.
    const size_t vertices = shop.meshes.vertices.size(), indices = shop.meshes.indices.size();
    const auto second = shop.buildAs<CompositeRenderBatch>(spot);
    EXPECT_EQ(shop.meshes.vertices.size(), vertices);
    EXPECT_EQ(shop.meshes.indices.size(), indices);

    EXPECT_GT(first->inner->range.indexCount, 0u);
    EXPECT_EQ(second->inner->range, first->inner->range);
    EXPECT_NE(chosen->inner->range, first->inner->range);
    // The outer range and the extra ranges are shared even with the head that has another body.
    // The record isn't, since each batch needs its own matrices and ids.
    for (const auto *other : {second.get(), chosen.get()}) {
        EXPECT_EQ(other->range, first->range);
        EXPECT_EQ(other->extraRanges, first->extraRanges);
        EXPECT_NE(other->recordIndex, first->recordIndex);
    }
    EXPECT_FLOAT_EQ(widthOf(shop, first->extraRanges.at(0)), 0.4f) << "the narrow par came first";
    const auto asBlinder = hungFixture<MovingHeadRenderObject>(
        fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT), 1, TEMPLATE_BLINDER);
    EXPECT_FLOAT_EQ(widthOf(shop, shop.buildAs<CompositeRenderBatch>(asBlinder)->extraRanges.at(0)), 0.5f)
        << "too wide for the others' yoke";
    // One record serves both extra ranges, so its triangle count is their sum. The item's id
    // 0x1234 is split into a high and a low byte.
    const ObjectBlock &block = shop.block(second->extraRecordIndex);
    EXPECT_EQ(block.selectId[0], 0x12u);
    EXPECT_EQ(block.selectId[1], 0x34u);
    EXPECT_EQ(block.triangles.count,
              first->extraRanges.at(0).indexCount + first->extraRanges.at(1).indexCount);
}

TEST(BatchFactory, FormsShowTheirPictureWhereOneLooks)
{
    Workshop shop;
    const auto picture = [&](RoomObjectType type) {
        const auto batch = shop.buildAs<ImageRenderBatch>(FormObject(1, objectSpec(type, {2, 1, 0.001f})));
        return batch->pictureRange;
    };
    EXPECT_EQ(picture(FORM_CONE).indexCount, 0u);
    const MeshRange sheet = picture(FORM_SHEET), side = picture(FORM_CYLINDER);
    for (uint32_t i = 0; i < sheet.indexCount; i++) {
        const MeshVertex &corner = shop.corner(sheet, i);
        EXPECT_EQ(corner.normal, QVector3D(0, 0, 1));
        // Texture coordinates from 0 to 1 cover the whole sheet: u = 0 is x = -1, u = 1 is x = 1,
        // and v is the height itself, as the sheet is 1 high. 0.0005 is half its thickness, which
        // puts the picture on the front.
        EXPECT_EQ(corner.position, QVector3D(corner.texCoord.x() * 2 - 1, corner.texCoord.y(), 0.0005f));
    }
    ASSERT_GT(side.indexCount, 0u);
    for (uint32_t i = 0; i < side.indexCount; i++) {
        EXPECT_NEAR(shop.corner(side, i).normal.y(), 0, 1e-6f); // not on the lids
    }
}

TEST(BatchFactory, ModelsAreScaledAndCanBeHidden)
{
    Workshop shop;
    const ModelObject object = chair();
    const auto batch = shop.build(object);
    ASSERT_EQ(batch->range.indexCount, 3u);
    EXPECT_EQ(shop.corner(batch->range, 1).position, QVector3D(2, 0, 0));
    // Normals take the inverse of the scale, so a factor of 2 leaves 0.5; the length isn't brought
    // back to 1.
    EXPECT_EQ(shop.corner(batch->range, 1).normal, QVector3D(0.5f, 0, 0));

    const ModelObject loading(9, objectSpec(0x600, {1, 1, 1}));
    // Three ways to nothing visible: a model object without its data, a model hidden on request,
    // and a hidden rig. Each still has a record, but one without triangles.
    for (const auto &hidden : {shop.build(loading), createHiddenModelBatch(object, shop.blocks),
                               shop.build(HiddenRigObject(9, objectSpec(RIG_HIDDEN, {1, 1, 1})))}) {
        EXPECT_TRUE(dynamic_cast<NullRenderBatch *>(hidden.get()));
        EXPECT_EQ(shop.block(hidden->recordIndex).triangles.count, 0u);
    }
}

TEST(RenderBatch, FollowsItsItemAndTheCamera)
{
    Workshop shop;
    auto spot = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT));
    spot.RenderElement::selectionFlags = ELEMENT_SELECTED;
    const auto batch = shop.buildAs<CompositeRenderBatch>(spot);
    // Cloned before the first update. The clone keeps the record numbers, so what it writes later
    // shows up in the records of the original.
    const auto copy = batch->clone();
    QMatrix4x4 view, projection;
    view.translate(0, 0, -9);
    projection.perspective(40, 1, 1, 100);

    // Compares a record with projection * view * model worked out here, with some room for
    // rounding, and checks that the selection set above reached that record.
    const auto expectMatrices = [&](uint32_t record, const QMatrix4x4 &model) {
        const ObjectBlock &block = shop.block(record);
        BlockMatrix expected;
        expected = projection * view * model;
        for (int i = 0; i < 16; i++) {
            EXPECT_NEAR(block.mvpMatrix.columns[i], expected.columns[i], 1e-4f) << record << ' ' << i;
        }
        EXPECT_EQ(block.selectId[3], 2u);
    };
    batch->updateFrame(shop.blocks, spot);
    // Set before updateMatrices, which multiplies it onto the world matrix for the extra record.
    batch->extraTransform = spot.yokeRotation;
    batch->updateMatrices(shop.blocks, false, view, projection * view);
    expectMatrices(batch->recordIndex, spot.worldMatrix);
    expectMatrices(batch->inner->recordIndex, spot.lensMatrix);
    expectMatrices(batch->extraRecordIndex, spot.worldMatrix * spot.yokeRotation);

    view.rotate(30, 0, 1, 0);
    // Just the camera has moved, so there is no updateFrame: the batch has to use the model
    // matrices it kept.
    batch->updateMatrices(shop.blocks, true, view, projection * view);
    expectMatrices(batch->inner->recordIndex, spot.lensMatrix);

    spot.setPosition({-4, 3, 0}); // takes the yoke along, although that doesn't turn
    spot.recomputeTransforms();
    copy->updateFrame(shop.blocks, spot);
    static_cast<CompositeRenderBatch &>(*copy).extraTransform = spot.yokeRotation;
    copy->updateMatrices(shop.blocks, false, view, projection * view);
    expectMatrices(batch->recordIndex, spot.worldMatrix);
    expectMatrices(batch->extraRecordIndex, spot.worldMatrix * spot.yokeRotation);
}
