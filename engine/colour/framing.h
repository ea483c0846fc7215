#pragma once
// The four framing blades of a fixture and the quadrilateral that they leave of its beam.

struct FramingBlade {
    float insertion = 0; // 0 at the beam's edge, 1 at the opposite edge
    float angle = 0;     // degrees
};

struct FramingBlades {
    FramingBlade blades[4]; // top, right, bottom, left
    float rotation = 0;     // degrees, of the whole framing system
};

struct FramingPoint {
    double x = 0, y = 0;
};

// In the beam square of -1 to 1, y up. Corner 0 is top left, then clockwise.
struct FramingQuad {
    FramingPoint corners[4];
};

enum FramingEditMode : int {
    FRAMING_ONE_BLADE = 0,
    FRAMING_OPPOSITE = 1, // the opposite blade follows symmetrically
    FRAMING_ALL_BLADES = 2,
};

FramingQuad framing_quad_from_blades(const FramingBlades &blades);
FramingBlades framing_blades_from_quad(const FramingQuad &quad); // rotation 0: the caller sets it
FramingQuad framing_quad_clip(FramingQuad quad);

void framing_set_rotation(FramingBlades &blades, float rotation);
bool framing_blades_equal(const FramingBlades &a, const FramingBlades &b);
bool framing_blades_differ(const FramingBlades &a, const FramingBlades &b);

// blades: the four of them; which: 0 the insertion, else the angle; mode: a FramingEditMode.
void framing_set_value(FramingBlade *blades, int index, int which, int mode, float value);
void framing_adjust(FramingBlade *blades, int index, int which, int mode, float delta);
void framing_set_pair(FramingBlade *blades, int index, FramingBlade pair, int mode);
// Moves every setting one blade on, or one back.
void framing_rotate_blades(FramingBlades &blades, bool back);
