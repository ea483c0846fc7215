// One item of each kind, as a room would hold it.
#pragma once

#include "sceniva/scene/fixture/emitter_fixture_render_object.h"
#include "sceniva/scene/fixture/moving_mirror_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"
#include "sceniva/scene/objects/room_objects.h"

inline RoomObjectSpec objectSpec(int32_t type, const QVector3D &size)
{
    RoomObjectSpec spec;
    spec.typeCode = type;
    spec.size = size;
    return spec;
}

// The angle of the curve travels in param1, in degrees; the size is the same for every angle.
inline CurvedTrussObject curvedTruss(float degrees)
{
    RoomObjectSpec spec = objectSpec(RIG_CURVED_TRUSS, {4, 0.3f, 0.4f});
    spec.param1 = degrees;
    return CurvedTrussObject(1, spec);
}

// Type, body and personality vary, while the measures stay fixed, so two fixtures built from this
// differ only by what the caller asked for.
inline FixtureTemplateSpec fixtureSpec(FixtureType type, TemplateType body, int32_t personality = 7)
{
    FixtureTemplateSpec spec;
    spec.fixtureType = type;
    spec.lensKind = LENS_SPOT;
    spec.templateType = body;
    spec.personalityId = personality;
    spec.panRange = 540;
    spec.tiltRange = 270;
    spec.baseSize = {0.4f, 0.1f, 0.3f};
    spec.headSize = {0.3f, 0.5f, 0.3f};
    spec.armWidth = 0.05f;
    spec.armLength = 0.3f;
    spec.yokeDepth = 0.1f;
    spec.lensSize = 0.16f;
    spec.lensOffset = 0.25f;
    spec.columns = spec.rows = 1;
    return spec;
}

// `lenses` lenses, turned by pan and tilt where it can turn.
template <typename Fixture>
Fixture hungFixture(const FixtureTemplateSpec &spec, uint32_t lenses = 1, int32_t bodyOfHead = 0)
{
    Fixture fixture(spec);
    fixture.id = 0x1234;
    // Lenses go in before the state is applied, because the loop further down hands the state to
    // those present by then.
    for (uint32_t i = 0; i < lenses; i++) {
        fixture.addLens(i, {spec.lensKind, spec.lensSize}, {});
    }
    HeadItemSpec head;
    head.id = fixture.id;
    head.position = {1, 5, 2};
    head.rotation = {10, 20, 30};
    head.templateType = bodyOfHead;
    fixture.update(head);
    fixture.placementChanged();

    ElementState state;
    state.pan = 0.6f;
    state.tilt = 0.7f;
    FixtureLevelState level;
    fixture.updateFromState(state, level, true);
    // Lenses take the state by a call of their own, so each gets the same pan and tilt as the
    // fixture.
    for (FixtureElement &lens : fixture.lenses) {
        lens.updateFromState(state, level, true);
    }
    // Time passes first and the transforms come last, so they are worked out from the place, state
    // and time set above.
    fixture.advance(1000);
    fixture.recomputeTransforms();
    return fixture;
}
