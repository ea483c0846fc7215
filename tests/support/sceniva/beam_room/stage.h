// A small room by hand: a floor and a rear wall, and what is put into it. Lengths are in metres; the middle
// of the floor is the origin.
#pragma once

#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/render/uniform_blocks.h"
#include "tests/support/sceniva/stage_meshes.h"

#include <cmath>
#include <vector>

// Collects a room's geometry and the uniform records that go with it. The builders append vertices
// to one mesh store, and add() ties the resulting range to a new object record and lists both for
// drawing. Floor and wall are added on construction and so come first. The lens stays outside that
// list, since it is drawn in a pass of its own.
constexpr uint32_t GREY_15 = 22, GREY_60 = 24, GREY_20 = 23;

struct StageObject {
    MeshRange mesh;
    // Index of the record in Stage::blocks, not a byte offset.
    uint32_t block;
};

class Stage
{
public:
    static constexpr float WIDTH = 10, HEIGHT = 6, DEPTH = 8;

    explicit Stage(size_t alignment) : blocks(sizeof(ObjectBlock), alignment) { addRoom(); }

    MeshStore meshes;
    ObjectUniformBlock blocks;
    std::vector<StageObject> objects;
    // Holds one lens: a further addSpot() replaces it, though the earlier housing stays.
    MeshRange lens;

    StageObject addBox(const QVector3D &size, const QVector3D &middle, uint32_t texture = GREY_20)
    {
        QMatrix4x4 place;
        place.translate(middle);
        return add(buildBoxMesh(meshes, size, place), texture);
    }

    void addTruss(const QVector3D &middle, float length)
    {
        add(buildTrussByHand(meshes, middle, length), GREY_60);
    }

    // `place`: the lens at the origin, the light along -y.
    void addSpot(const QMatrix4x4 &place, float lensRadius)
    {
        MeshRange body;
        meshes.appendRange(body, buildTube(meshes, {0, 0, 0}, {0, 0.45f, 0}, lensRadius * 1.25f, 20));
        QMatrix4x4 back;
        back.translate(0, 0.45f, 0);
        back.rotate(-90, 1, 0, 0);
        QMatrix4x4 turned;
        turned.rotate(-90, 1, 0, 0);
        // Joins the rear disc to the tube's range, so one draw call covers the housing.
        meshes.appendRange(body, buildDiscMesh(meshes, 20, back, turned, lensRadius * 1.25f));
        add(body, GREY_15, place, true);

        QMatrix4x4 down = place;
        // Turns the disc's +z side to -y, the direction of the light.
        down.rotate(90, 1, 0, 0);
        lens = buildLensDiscMesh(meshes, down, lensRadius);
    }

private:
    StageObject add(MeshRange mesh, uint32_t texture, const QMatrix4x4 &model = {}, bool isFixture = false)
    {
        mesh.textureId = texture;
        const uint32_t index = blocks.append();
        auto &block = blocks.block<ObjectBlock>(index);
        block.modelMatrix = model;
        // Starts at 1, because 0 is what the id target is cleared to.
        block.selectId[1] = index + 1;
        block.wireColour = {0.5f, 0.5f, 0.5f};
        block.isFixture = isFixture;
        return objects.emplace_back(StageObject{mesh, index});
    }

    void addRoom()
    {
        QMatrix4x4 floor, wall;
        floor.translate(0, -0.05f, 0);
        // Half the thickness is taken off, so the wall's front lies at z = -4 and the floor's top
        // at y = 0.
        wall.translate(0, HEIGHT / 2, -DEPTH / 2 - 0.05f);
        MeshRange room = buildBoxMesh(meshes, {WIDTH, 0.1f, DEPTH}, floor);
        meshes.appendRange(room, buildBoxMesh(meshes, {WIDTH, HEIGHT, 0.1f}, wall));
        add(room, TEXTURE_WALL_BACK);
    }
};
