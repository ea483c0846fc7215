// Media servers on DMX. The channels are what the servers read, byte for byte: none may move.
#pragma once

#include "tools/generate/engine/fixture_types/generic.h"

// Kinds of media servers in the console's table.
constexpr uint16_t vendrel_server = 12, vendrel_quick_server = 14, led_processor = 15;

constexpr int unit_scale = 0x8000; // a picture in its own size
// Both bytes are 0x99, or 153, the value at which the bitmap's 8-bit play speed also starts.
constexpr int normal_speed = 0x9999;

// Pictures are no lamps: the visualiser shows a dot.
inline void picture_body(FixtureMaker &f)
{
    head_size(f, SHAPE_NONE, {20, 20, 20}, 10, 0);
    beam_angles(f, 1, 1);
}

// The common start of the server's single blocks. The kind of server is a parameter because quick
// mode has its own; the caller adds the channels in the order in which they are read.
inline FixtureMaker vendrel(const char *mode, const char *full_name, uint16_t server = vendrel_server)
{
    FixtureMaker f("Vendrel", "Vendrel", mode, full_name);
    f->media_server_kind = server;
    picture_body(f);
    return f;
}

// ---- Blocks that several layers share ----

inline void mirror(FixtureMaker &f, const char *name, int attribute)
{
    // The value reads as four bits: 1 is H flip, 2 V flip, 4 H mirror, 8 V mirror. A mirror hides
    // the flip in its own direction, so 5 (4 + 1) is again "H mirror", while 6 (4 + 2) is "H mir+V
    // flip". The repeated names have to stay, because a name's place in the list is its value. 12
    // to 15 have both mirrors.
    f.channel(name, attribute)
        .choices({"None", "H flip", "V flip", "H+V flip", "H mirror", "H mirror", "H mir+V flip",
                  "H mir+V flip", "V mirror", "V mir+H flip", "V mirror", "V mir+H flip", "H+V mirror"},
                 15);
}

// The end equals the last index, so each name is one value wide and 12 to 255 have no name. From 4
// on, the layer is the value less 3: 6 is "As layer 3".
inline void stretch(FixtureMaker &f, const char *name, int attribute)
{
    f.channel(name, attribute)
        .choices({"Fit", "Fill X", "Fill Y", "Fill X and Y", "As layer 1", "As layer 2", "As layer 3",
                  "As layer 4", "As layer 5", "As layer 6", "As layer 7", "As layer 8"},
                 11);
}

// Not pan and tilt: a palette that points all lamps somewhere leaves the pictures where they are.
inline void placement(FixtureMaker &f)
{
    f.channel("Position X", ATTRIB_POS1).fine().home(0x8000);
    f.channel("Position Y", ATTRIB_POS2).fine().home(0x8000);
    f.channel("Scale X", ATTRIB_POS3).fine().home(unit_scale);
    f.channel("Scale Y", ATTRIB_POS4).fine().home(unit_scale);
    f.channel("Rotation", ATTRIB_POS5).fine().home(0x8000);
}

inline void colour_effect(FixtureMaker &f)
{
    red_green_blue(f);
    f.channel("Col effect", ATTRIB_COL1)
        .choices({"None", "Black + white", "RGB select", "Posterise", "Colourise", "Mask", "Key",
                  "Hue offset", "Hue filter", "Invert"},
                 9);
    f.channel("Fx param R", ATTRIB_COL2);
    f.channel("Fx param G", ATTRIB_COL5);
    f.channel("Fx param B", ATTRIB_COL6);
}

// The mirror has its own attribute here, since the layers that use this block also have a mirror
// for the picture.
inline void mask(FixtureMaker &f)
{
    f.channel("Mask folder", ATTRIB_GOBO4);
    f.channel("Mask file", ATTRIB_GOBO3);
    f.channel("Mask invert", ATTRIB_FX1).range(0, 0, "Off").range(1, 255, "On");
    mirror(f, "Mask mirror", ATTRIB_FX2);
}

inline void physical_effect(FixtureMaker &f)
{
    f.channel("Phys Fx", ATTRIB_FX7)
        .choices({"None", "Shake gently", "Shake", "Scroll", "Scroll to", "Tile"}, 5);
    f.channel("Phys Fx1", ATTRIB_FX8);
    f.channel("Phys Fx2", ATTRIB_CONT5);
    f.channel("Phys Fx3", ATTRIB_CONT6);
}

// Fills places that the server reads but that have no use here, so that a block keeps its full
// length. The count must not be negative, because the loop stops only at 0.
inline void reserved(FixtureMaker &f, int count)
{
    while (count--)
        f.channel("(reserved)", ATTRIB_RESERVED);
}

// ---- The layers ----

inline FixtureMaker media_layer()
{
    FixtureMaker f = vendrel("Layer", "Vendrel media layer");
    f->media_server_layers = 8;
    dimmer(f);
    placement(f);
    mirror(f, "Mirror", ATTRIB_MACRO2);
    stretch(f, "Stretch", ATTRIB_CONT2);
    colour_effect(f);
    f.channel("Blend", ATTRIB_FX3).choices({"Normal", "Add", "Subtract", "Brightest"}, 3);
    f.channel("Folder", ATTRIB_GOBO2);
    f.channel("File", ATTRIB_GOBO1);
    // The second fine() makes 24 bits: the channels "Start", "Start Fine" and "Start Low". The
    // home stays 0.
    f.channel("Start", ATTRIB_FX4).fine().fine();
    f.channel("End", ATTRIB_FX5).fine().fine().home(0xffffff); // to the last frame
    f.channel("Speed", ATTRIB_SPEED1).fine().home(normal_speed);
    f.channel("Play mode", ATTRIB_MACRO1)
        .choices({"Once", "Once then black", "Loop", "Bounce", "First frame", "Last frame", "Pause",
                  "Next frame", "Once on up", "Black on up", "Loop on up", "Bounce on up"},
                 11);
    // 6555 is 0x199b, the same home as the glide time of the text layer.
    f.channel("Transition", ATTRIB_SPEED2).fine().home(6555);
    f.channel("Mask intensity", ATTRIB_IRIS).home(255);
    mask(f);
    stretch(f, "Mask stretch", ATTRIB_FX6);
    // Silent until programmed; locating the layer brings the sound up.
    f.channel("Audio gain", ATTRIB_CONT3).home(0, 26); // 26 is as loud as recorded
    f.channel("Audio pan", ATTRIB_CONT4).home(128);
    physical_effect(f);
    // Channels 47 to 50. The output and the text layer are filled up to 50 as well, which gives
    // the whole server its 500: 50 + 50 + 8 * 50.
    reserved(f, 4);
    return f;
}

// The last stage of the picture. It is open by itself, so that the layers alone decide what is seen.
inline FixtureMaker output_layer()
{
    FixtureMaker f = vendrel("Output", "Vendrel output");
    dimmer(f);
    // home() works on the last channel added, so this has to stand directly after dimmer().
    f.home(255);
    placement(f);
    mirror(f, "Mirror", ATTRIB_MACRO2);
    colour_effect(f);
    mask(f);

    // The corners as x and y: top left, bottom left, top right, bottom right.
    constexpr struct {
        // The homes are the corners of an undistorted picture. y grows upwards: the top left
        // corner is 0 and 0xffff, the bottom left 0 and 0.
        const char *name;
        int attribute, home;
    } corners[] = {
        {"Keystone A", ATTRIB_FRAME1, 0},      {"Keystone B", ATTRIB_FRAME2, 0xffff},
        {"Keystone C", ATTRIB_FRAME3, 0},      {"Keystone D", ATTRIB_FRAME4, 0},
        {"Keystone E", ATTRIB_FRAME5, 0xffff}, {"Keystone F", ATTRIB_FRAME6, 0xffff},
        {"Keystone X", ATTRIB_FRAME8, 0xffff}, {"Keystone Y", ATTRIB_FRAME7, 0},
    };
    // The order of the table is the order of the channels, two for each row.
    for (const auto &corner : corners)
        f.channel(corner.name, corner.attribute).fine().home(corner.home);
    f->framing_type = FRAMING_TYPE_KEY;

    f.channel("HUD control", ATTRIB_CONT1);
    f.channel("Audio volume", ATTRIB_CONT3).home(0, 255);
    physical_effect(f);
    f.channel("Proj blend", ATTRIB_FX3);
    // The layer is the value less 128: 131 is layer 3. Values above 136 have no name.
    f.channel("Timecode output", ATTRIB_CONT4).range(0, 128, "Off").range(129, 136, "Layer 1 to 8");
    reserved(f, 3);
    return f;
}

inline FixtureMaker text_layer()
{
    // As a 16-bit home this is 39 in the coarse channel and 21 in the fine one.
    constexpr int at_start = 10005; // character or line 0
    FixtureMaker f = vendrel("Text", "Vendrel text layer");
    dimmer(f);
    placement(f);
    red_green_blue(f);
    // The background takes attributes that colour_effect() uses for its effect and parameters, so
    // this layer calls red_green_blue() alone.
    f.channel("Bg red", ATTRIB_COL1).home(255);
    f.channel("Bg green", ATTRIB_COL2).home(255);
    f.channel("Bg blue", ATTRIB_COL5).home(255);
    f.channel("Bg transparency", ATTRIB_COL6).home(255);
    f.channel("Text folder", ATTRIB_GOBO2);
    f.channel("Text file", ATTRIB_GOBO1);
    f.channel("Font", ATTRIB_GOBO3);
    f.channel("Text lines", ATTRIB_FX1);
    f.channel("Direction", ATTRIB_FX2)
        .choices({"None", "Left", "Right", "Up", "Down", "To char/line", "Top left"}, 6);
    f.channel("Speed", ATTRIB_SPEED1).fine().home(normal_speed);
    f.channel("Loop", ATTRIB_MACRO1).choices({"Loop", "Stop", "Bounce"}, 2);
    f.channel("To char", ATTRIB_FX3).fine().home(at_start);
    f.channel("To line", ATTRIB_FX4).fine().home(at_start);
    f.channel("Glide time", ATTRIB_SPEED2).fine().home(0x199b);
    f.channel("Border", ATTRIB_FX5).home(102);
    // 33 channels are in use before this; 17 more make the 50 of a block.
    reserved(f, 17);
    return f;
}

// The whole server on seven channels.
inline FixtureMaker quick_mode()
{
    FixtureMaker f = vendrel("Quick", "Vendrel quick mode", vendrel_quick_server);
    f->media_server_layers = 1;
    dimmer(f);
    f.channel("Folder", ATTRIB_GOBO2);
    f.channel("File", ATTRIB_GOBO1);
    f.channel("Trans type", ATTRIB_FX1)
        .choices({"Dissolve", "Wipe down", "Wipe left", "Wipe right", "Wipe up"}, 4);
    // 0x0100 is 1 in the coarse channel and 0 in the fine one: one second.
    f.channel("Trans time", ATTRIB_SPEED1).fine().home(0x0100); // seconds, then 1/255 of one
    // Values 1 and 2 are both Loop, and home is the second of them.
    f.channel("Play mode", ATTRIB_MACRO1).home(2).choices({"Once", "Loop", "Loop"}, 2);
    return f;
}

// A whole server. It reads the first 500 channels of its universe: output, text, then the layers. The layers
// have the first head numbers.
inline FixtureMaker whole_vendrel(const FixtureMaker &layer, const FixtureMaker &output,
                                  const FixtureMaker &text)
{
    FixtureMaker f("Media Server", "Vendrel", "8 Layers", "Vendrel with 8 layers");
    f->media_server_kind = vendrel_server;
    f->media_server_layers = 8;
    // The last number counts heads from 0: the layers take 0 to 7, the output 8 and the text 9.
    // The order of the calls is the order of the blocks in the universe. With another number of
    // layers, the 8 and the 9 have to change too.
    f.contains(output, 1, 8);
    f.contains(text, 1, 9);
    f.contains(layer, 8, 0);
    // contains() marks the type as a multi fixture, so finish() keeps this value instead of
    // working one out. Because it is 1, finish() sets start_min to 0.
    f->start_max = 1;
    return f;
}

// One group of panels of an LED processor.
inline FixtureMaker processor_layer()
{
    FixtureMaker f("Megapixel", "Layer", "", "LED processor group");
    f->media_server_kind = led_processor;
    f->media_server_layers = 8;
    picture_body(f);
    f.channel("(reserved)", ATTRIB_RESERVED);
    f.channel("Group", ATTRIB_CONT1).home(1);
    dimmer(f, true);
    // This needs the 16-bit dimmer. On a single channel home() would keep only the low byte of
    // 0x8000, which is 0, and locating would leave the group dark.
    f.home(0, 0x8000); // twice that is the brightest
    f->options |= HEAD_OPTIONS_RGB;
    // The colours are carried by the cyan, magenta and yellow attributes. All three at full make
    // white the home.
    f.channel("Red", ATTRIB_CYAN).fine().home(0xffff);
    f.channel("Green", ATTRIB_MAGENTA).fine().home(0xffff);
    f.channel("Blue", ATTRIB_YELLOW).fine().home(0xffff);
    f.channel("Position X", ATTRIB_POS1).fine();
    f.channel("Position Y", ATTRIB_POS2).fine();
    // The end of 6 keeps "Group test" to one value. Without it that name would last to 255 and
    // overlap Identify and HDMI; 7 to 253 have no name.
    f.channel("Source", ATTRIB_GOBO1)
        .choices({"Off", "Red", "Green", "Blue", "White", "Black", "Group test"}, 6)
        .range(254, 254, "Identify")
        .range(255, 255, "HDMI");
    f.channel("Media", ATTRIB_GOBO2).range(0, 254, "Off").range(255, 255, "White picture");
    f.channel("Mask top", ATTRIB_FRAME4);
    f.channel("Mask left", ATTRIB_FRAME1);
    f.channel("Mask bottom", ATTRIB_FRAME2);
    f.channel("Mask right", ATTRIB_FRAME3);
    f->framing_type = FRAMING_TYPE_MIMIK120;
    return f;
}

inline FixtureList media_servers()
{
    FixtureList list;
    list.push_back(media_layer());
    list.push_back(output_layer());
    list.push_back(text_layer());
    // The first three entries have to be in the list by now, in this order. All three parameters
    // have the same type, so the compiler would not notice a swap. Only names that the constructor
    // has set are copied, so the blocks need no finish() first.
    list.push_back(whole_vendrel(list[0], list[1], list[2]));
    list.push_back(quick_mode());
    list.push_back(processor_layer());
    return list;
}
