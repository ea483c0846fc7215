#pragma once
// What DMX says about the parts of a fixture. The decoders write an ElementState for the body of a head and
// for each of its elements; the render objects show it.

#include <cstdint>

// Which way a strobing element flashes.
enum StrobeKind : int32_t {
    STROBE_EVEN = 0,
    STROBE_PULSE = 1, // short flashes
    STROBE_RANDOM = 2,
    STROBE_RANDOM_PULSE = 3,
};

// Speeds are turns a second. 0 means that the angle holds; STILL_SPEED marks a wheel that could turn and
// doesn't.
constexpr float STILL_SPEED = 1e-8f;

struct ElementState {
    float intensity = 1;
    float pan = 0.5f, tilt = 0.5f;      // fractions of the axis' range
    float red = 1, green = 1, blue = 1; // everything that colours the beam multiplies them

    uint32_t goboSlot1 = 0, goboSlot2 = 0; // icon ids, 0 = open
    float goboAngle1 = 0, goboSpeed1 = 0;  // degrees; clockwise speeds are positive
    float goboAngle2 = 0, goboSpeed2 = 0;

    float iris = 1; // 1 = open
    bool shutterOpen = true;
    int32_t strobeKind = STROBE_EVEN;
    float strobeRate = 0; // flashes a second, 0 = none
    float beamAngle = 20; // degrees

    int32_t effectSlot = 0, prismSlot = 0;  // keys of the ElementLayoutTable; 0 = none, -1 = an unknown one
    float effectAngle = 0, effectSpeed = 0; // degrees; clockwise speeds are negative here
    float prismAngle = 0, prismSpeed = 0;

    float frost = 0;
    float framing[8] = {}; // how far the four blades are in, 0 to 1, then their angles in degrees
    float framingRotation = 0;
};

// What the body of a fixture drives for all of its elements at once.
struct FixtureLevelState {
    float intensity = 1;
    float beamAngle = 0; // 0 = each element has its own

    bool shutterValid = false;
    bool shutterOpen = true;
    float strobeRate = 0;
    int32_t strobeKind = STROBE_EVEN;

    bool goboValid = false;
    uint32_t goboSlot1 = 0, goboSlot2 = 0;
    float goboAngle1 = 0, goboSpeed1 = 0;
    float goboAngle2 = 0, goboSpeed2 = 0;

    float red = 1, green = 1, blue = 1;
};
