#pragma once
// Palettes that the console makes by itself.

#include <cstdint>

// ---- The default palettes of a head. Heads of all types share the palette of a name. ----

enum DefaultPaletteFlag : uint32_t {
    DEFAULT_PALETTES_ALL = 0x1,
    DEFAULT_PALETTES_INTENSITY = 0x4, // this and the next three: from the type's presets or by fixed rules
    DEFAULT_PALETTES_POSITION = 0x8,
    DEFAULT_PALETTES_COLOUR = 0x10,
    DEFAULT_PALETTES_BEAM = 0x20,
    DEFAULT_PALETTES_ROTATION = 0x40,
    DEFAULT_PALETTES_SHUTTER = 0x80,
    DEFAULT_PALETTES_IRIS = 0x100,
    DEFAULT_PALETTES_ZOOM = 0x200,
};

int pal_create_defaults(int head, uint32_t flags);
int pal_create_defaults_for_head(int channel, uint32_t flags); // for all parts of a multi-element head

// Gives the palette of the name a value at a position, of 256, in the head's first range of a type. 0 when
// the head has no such range, or the palette holds its channel already.
int pal_add_range_entry(int head, int attribute, uint32_t range_type, int position, int palette_type,
                        const char *name);

// ---- Others ----

int pal_make_soft(int id); // records the palette first when it is missing

// For the selected heads that have the attributes; ATTRIB_NONE leaves one out. Gives the id, 0 = failed.
int pal_create_from_values(int attribute, int value, int attribute2, int value2, int attribute3, int value3,
                           const char *name, uint32_t icon);

// ---- The four corners of the stage, from which the places of heads are calibrated ----

struct StageItem;

struct CalibrationPalette {
    const char *name;
    uint32_t icon;
};
constexpr CalibrationPalette calibration_palettes[] = {
    {"CalA DSR", 0x05000022},
    {"CalB DSL", 0x05000021},
    {"CalC USL", 0x05000023},
    {"CalD USR", 0x05000024},
};

StageItem *
pal_create_cal_markers(); // records the palettes that are missing and gives the item that marks them
int pal_cal_markers_present();

// A head's 16-bit pan and tilt in the position palette of a name, each as its fine and its coarse byte.
int pal_position_by_name(uint32_t head_number, const char *name, uint8_t pan[2], uint8_t tilt[2]);
