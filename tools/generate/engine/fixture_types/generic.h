// Types that the programs ask for by name: dimmers, the pixel mapper's bitmap, cameras and movers of the
// visualiser, and the console's own devices.
#pragma once

#include "tools/generate/engine/fixture_types/features.h"

using FixtureList = std::vector<FixtureMaker>;

// ---- Dimmers ----

// A conventional lantern on a dimmer.
inline FixtureMaker generic_dimmer()
{
    FixtureMaker f("Generic", "Dimmer", "", "Dimmer");
    f->id = 1;
    // Set directly, not through rdm(), which would also write a manufacturer id and a model.
    f->rdm_personality = 101;
    // uuid() stores the sixteen bytes of this text. QUuid turns a text that it cannot parse into
    // sixteen zero bytes without an error.
    f.uuid("{2bc24936-75d5-11eb-a583-80fa5b0e6026}");
    dimmer(f);
    beam_angles(f, 14, 14);
    head_size(f, SHAPE_PAR64LN, {204, 204, 425}, 200, 3);
    return f;
}

// The intensities that a multi-cell fixture without dimmers gets.
inline FixtureMaker virtual_dimmer(int cells)
{
    // The mode, such as "24ele", is also part of the file stem and so keeps the sizes apart. It
    // does not end in "ch", so finish() does not compare its number with the channel count.
    const QByteArray mode = QByteArray::number(cells) + "ele";
    FixtureMaker f("generic", "vdim", mode, "Virtual dimmer");
    f->options |= HEAD_OPTIONS_DUP;
    // Cells count from 1; 0 is what a channel gets when cell() was not called. cell() returns the
    // same maker, so the dimmers are all added to f.
    for (int i = 1; i <= cells; ++i)
        dimmer(f.cell(i));
    // cell() was called without a part, so the dimmers are in part 0. The part has no light
    // sources of its own.
    f.named_part(0, "Dimmers", HEAD_FN_TYPE_UNDEFINED, 0);
    f.grid(cells, 1);
    return f;
}

// ---- Pictures on a grid of heads ----

inline void bitmap_picture(FixtureMaker &f)
{
    dimmer(f);
    f.channel("Bank", ATTRIB_GOBO2).home(1);
    f.channel("Image", ATTRIB_GOBO1); // without ranges: the picture's own name is shown
    // fine() sets the home back to 0, so home() has to follow it. 0x8000 is split over both
    // channels: 0x80 in the coarse one, 0x00 in the fine one.
    f.channel("Position X", ATTRIB_POS1).fine().home(0x8000);
    f.channel("Position Y", ATTRIB_POS2).fine().home(0x8000);
    f.channel("Scale X", ATTRIB_POS3).home(128);
    f.channel("Scale Y", ATTRIB_POS4).home(128);
    f.channel("Rotation", ATTRIB_POS5).fine().home(0x8000);
    red_green_blue(f);
    // Without an end, choices() stretches the last name to 255: 0 is None, 1 Horizontal, 2
    // Vertical, and 3 to 255 are Both.
    f.channel("Mirror", ATTRIB_FX1).choices({"None", "Horizontal", "Vertical", "Both"});
    f.channel("Blend", ATTRIB_FX2).choices({"Normal", "Add", "Subtract", "Brightest"});
    f.channel("Play speed", ATTRIB_SPEED1).home(153);
    f.channel("Play mode", ATTRIB_MACRO1).choices({"Loop", "Once", "Bounce", "Pause"});
    f.channel("Transition", ATTRIB_SPEED2);
    f.channel("Crop left", ATTRIB_FRAME1);
    f.channel("Crop top", ATTRIB_FRAME2);
    f.channel("Crop right", ATTRIB_FRAME3);
    f.channel("Crop bottom", ATTRIB_FRAME4);
    f.channel("Text", ATTRIB_GOBO3);
    f.channel("Text list", ATTRIB_GOBO4).choices({"Show", "Cues", "Heads"});
    f.channel("Text font", ATTRIB_FX3);
    f.channel("Text size", ATTRIB_FX4).home(128);
    f.channel("Contrast", ATTRIB_CONT3).home(128);
    f.channel("Saturation", ATTRIB_CONT4).home(128);
    f.channel("Grid", ATTRIB_CONT1); // the 30th: which grid or group shows the picture
}

// Has to run after bitmap_picture(), so that the picture's channels keep the same numbers in the
// modes with and without effects. The effect's own home is 0, Off.
inline void bitmap_effect(FixtureMaker &f)
{
    f.channel("FX", ATTRIB_FX5).choices({"Off", "Wipe", "Circles", "Rain", "Sparkle", "Noise", "Plasma"});
    f.channel("FX speed", ATTRIB_SPEED3).home(128);
    f.channel("FX size", ATTRIB_FX6).home(128);
    f.channel("FX angle", ATTRIB_FX7);
}

// Each mode is the one before it with more channels at the end. The list's size after emplace_back
// is the mode's number from 1, so the order of the names decides what a mode gets: "With FX 2" is
// third and has the effect and its two colours, but no spread or direction.
inline FixtureList bitmaps()
{
    FixtureList list;
    for (const char *mode : {"Std", "With FX", "With FX 2", "With FX 3"}) {
        // The reference holds only until the next emplace_back, which may move the makers to new
        // memory.
        FixtureMaker &f = list.emplace_back("Generic", "Bitmap", mode, "Bitmap on a grid");
        bitmap_picture(f);
        if (list.size() > 1)
            bitmap_effect(f);
        if (list.size() > 2) {
            f.channel("FX 1st colour", ATTRIB_COL5);
            f.channel("FX 2nd colour", ATTRIB_COL6);
        }
        if (list.size() > 3) {
            f.channel("FX spread", ATTRIB_FX8);
            f.channel("FX direction", ATTRIB_CONT2).choices({"Forward", "Backward", "Bounce", "Random"});
        }
    }
    return list;
}

// ---- The visualiser's cameras and moving objects ----

inline void point(FixtureMaker &f, int x, int y, int z)
{
    f.channel("X", ATTRIB_POS1).fine().home(x);
    f.channel("Y", ATTRIB_POS2).fine().home(y);
    f.channel("Z", ATTRIB_POS3).fine().home(z);
}

// These take the same three attributes as azimuth, elevation and distance of the target camera, so
// a type can have only one of the two sets.
inline void angles(FixtureMaker &f)
{
    f.channel("Angle X", ATTRIB_POS4).fine().home(0x8000);
    f.channel("Angle Y", ATTRIB_POS5).fine().home(0x8000);
    f.channel("Angle Z", ATTRIB_POS6).fine().home(0x8000);
}

// Moves the object that the head is placed on.
inline FixtureMaker movement()
{
    FixtureMaker f("Generic", "Movement", "", "Moving stage object");
    f.uuid("{93aef1eb-5d93-406c-a519-c49f218dac65}");
    point(f, 0x8000, 0x8000, 0x8000);
    angles(f);
    // Values from 101 on have no range and so no name.
    f.channel("Tracked point", ATTRIB_CONT1).range(0, 0, "Off").range(1, 100, "Point 1 to 100");
    return f;
}

// 0 to 40 degrees: 40 - value * 39 / 65536.
inline void field_of_view(FixtureMaker &f, int value)
{
    f.channel("View angle", ATTRIB_ZOOM).fine().home(value);
}

// The first six values are a place and angles, or the angles and distance of an orbit and its target. Home is
// the view from the front.
inline FixtureMaker sceniva_camera()
{
    FixtureMaker f("Generic", "Sceniva Camera", "", "Sceniva camera");
    f->rdm_personality = 101;
    f.uuid("{e782b211-28a0-44d7-966c-cf6eb3ed3d18}");
    point(f, 0x8000, 0x8000, 0x2000);
    angles(f);
    f.channel("Room light", ATTRIB_FX1).fine().home(0x8000);
    // Home is the first Free. The second one is the last name and covers 4 to 255.
    f.channel("Mode", ATTRIB_MACRO1).home(1).choices({"Off", "Free", "Look at", "Orbit", "Free"});
    // By the formula at field_of_view(), a higher value is a narrower view: 0xD2D2 is 53970, about
    // 7.9 degrees.
    field_of_view(f, 0xD2D2);
    f.channel("Beam light", ATTRIB_FX2).fine().home(0x8000);
    dimmer(f); // any level switches the camera on
    return f;
}

// The tail of both camera modes. Each puts six 16-bit channels before it, so the tail starts at
// channel 13 in both.
inline void generic_camera_end(FixtureMaker &f)
{
    f.channel("Room light", ATTRIB_FX1).fine().home(0x8000);
    // Off until programmed, but locating the camera sends 255, which lies in the On range.
    f.channel("Active", ATTRIB_MACRO1)
        .home(0, 255)
        .range(0, 0, "Off")
        .range(1, 1, "Hold")
        .range(2, 255, "On");
    field_of_view(f, 0);
    f.channel("Beam light", ATTRIB_FX2).fine().home(0x8000);
}

inline FixtureList generic_cameras()
{
    FixtureList list;
    // This reference is dead once the second camera is added, so the free camera has to be
    // complete before that.
    FixtureMaker &free = list.emplace_back("Generic", "Camera", "Free", "Camera at a place");
    point(free, 0x8000, 0x8000, 0x1A00);
    angles(free);
    generic_camera_end(free);

    FixtureMaker &target = list.emplace_back("Generic", "Camera", "Target", "Camera round a target");
    point(target, 0x8000, 0x8000, 0x8000);
    target.channel("Azimuth", ATTRIB_POS4).fine().home(0x8000);
    target.channel("Elevation", ATTRIB_POS5).fine().home(0x8000);
    // The home splits into 0x30 for the coarse channel and 0xA4 for the fine one.
    target.channel("Distance", ATTRIB_POS6).fine().home(0x30A4);
    generic_camera_end(target);
    return list;
}

// Chooses which of the placed cameras the view shows.
inline FixtureMaker camera_selector()
{
    FixtureMaker f("Generic", "Camera Selector", "", "Camera selector");
    f->rdm_personality = 101;
    f.uuid("{4a80408d-c1ef-4bf3-acdf-e98d262120bc}");
    f.channel("Camera", ATTRIB_MACRO1).range(0, 0, "None").range(1, 255, "Camera number");
    f.channel("View angle", ATTRIB_ZOOM).fine().home(0x8000);
    beam_angles(f, 5, 90);
    return f;
}

// ---- Devices beside the console ----

// Steers the light that has its head number.
inline FixtureMaker follow_spot_tracker()
{
    FixtureMaker f("Generic", "Tracker", "", "Follow spot tracker");
    f->options |= HEAD_OPTIONS_RKTRACK;
    f.channel("Transmitter", ATTRIB_POS1).range(0, 0, "None").range(1, 255, "Transmitter no.");
    f.channel("Command", ATTRIB_POS2).choices({"Off", "Follow", "Hold", "Calibrate"});
    f.channel("Damping", ATTRIB_POS3).home(64);
    f.channel("Acceleration", ATTRIB_POS4).home(128);
    return f;
}

// The lamps of the console's rack.
inline FixtureMaker rack_lamps()
{
    FixtureMaker f("Generic", "rklamps", "", "Rack lamps");
    dimmer(f);
    // channel() makes only ATTRIB_INTENSITY highest takes precedence; with this attribute the
    // latest value wins. Locating sets it to full.
    f.channel("Key lights", ATTRIB_INTENSITY2).home(0, 255);
    head_size(f, SHAPE_PAR16, {60, 60, 90}, 50, 0.2f);
    beam_angles(f, 60, 60);
    return f;
}

inline FixtureList generic_types()
{
    FixtureList list;
    list.push_back(generic_dimmer());
    for (int cells = 1; cells <= 16; ++cells)
        list.push_back(virtual_dimmer(cells));
    // With one channel for each cell, 512 cells fill a universe. finish() then works out 513 - 512
    // = 1 as the last start address and sets the first to 0, to keep the two different.
    for (const int cells : {24, 32, 48, 64, 96, 128, 256, 512})
        list.push_back(virtual_dimmer(cells));
    // A maker owns its personality through a unique_ptr and cannot be copied, hence the non-const
    // reference and the move. The temporary list lives until the loop ends.
    for (FixtureMaker &f : bitmaps())
        list.push_back(std::move(f));
    for (FixtureMaker &f : generic_cameras())
        list.push_back(std::move(f));
    list.push_back(movement());
    list.push_back(sceniva_camera());
    list.push_back(camera_selector());
    list.push_back(follow_spot_tracker());
    list.push_back(rack_lamps());
    return list;
}
