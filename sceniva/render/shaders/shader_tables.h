// What the shader programs are made of, and what their samplers, blocks and uniforms are bound to.
#pragma once

#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/uniform_blocks.h"

// A shader file together with the variant it is compiled for. One file can fill several slots:
// visprojected.frag is compiled four times, in slots 20, 21, 22 and 29, each with different
// switches in its text.
struct FragmentSource {
    // A Qt resource path, which is also printed in the log when compiling fails.
    const char *path;
    // Passed to shaderReplacements(). The default lets rows of shaders without shadows give just a
    // path.
    ShadowVariant variant = NO_SHADOWS;
};

// The two shaders of a program, as positions in VERTEX_SOURCES and FRAGMENT_SOURCES, not as OpenGL
// names. Shaders are shared between programs: the row {2, 0} joins visblur.vert with
// visbeammerge.frag, and vertex shader 2 also serves blur, select glow, lens merge and select
// merge.
struct ProgramParts {
    // 0 to 13, and required: linkProgram() indexes with it unchecked.
    int vertex;
    // 0 to 29, or NO_FRAGMENT_SHADER (30) for none. It is not the program's number: the projection
    // with coarse shadows is program 30 but uses fragment slot 29.
    int fragment;
};

// Tells which texture unit a sampler reads. Rows are found by comparing the program, not by
// position, so their order is free and a program can have several; the projection with smooth
// shadows has five.
struct SamplerUnit {
    int program;
    // Must be spelled as in the shader. For an unknown name the location is -1, the assignment
    // does nothing and no log entry is written, unlike for the names in UNIFORM_SLOTS.
    const char *name;
    // The plain number of the unit, so 2 stands for GL_TEXTURE2, not the value of that constant.
    // Units are reused between programs: unit 1 is shadowTex for beams with shadows but lensTex
    // for the lens merge, so the textures bound must suit the program in use.
    int unit;
};

// Ties a uniform block to a binding point for all programs at once. A buffer bound to that point
// is then seen by each program that uses the block, without binding it again on a change of
// program.
struct BlockBinding {
    // Used in three ways, so a new name must be changed in all of them: beamData is the block's
    // name in the linked program, the placeholder @beamData@ in shader texts, and the file
    // :/shaders/blocks/beamData.glsl that replaces it.
    const char *name;
    // Blocks that are used together need different points, since a point holds one buffer at a
    // time.
    UniformBinding point;
};

// Names a uniform whose location is looked up once, after linking. The row's position is its
// UniformSlot, and setUpProgram() stores the location under the same number. Locations belong to
// one program, so mvpMatrix has a row for each program that is given one here.
struct UniformPlace {
    // The location may be used only while this program is current, because glUniform calls act on
    // the program in use.
    int program;
    // A uniform that the shader declares but does not use can be dropped in linking; it is then
    // logged as not found and its slot holds -1.
    const char *name;
};

inline constexpr const char *VERTEX_SOURCES[ShaderPrograms::VERTEX_SHADERS] = {
    ":/shaders/visbeam.vert",                  // 0
    ":/shaders/visbeamwire.vert",              // 1
    ":/shaders/visblur.vert",                  // 2
    ":/shaders/visdepth.vert",                 // 3
    ":/shaders/vislens.vert",                  // 4
    ":/shaders/vismvp.vert",                   // 5
    ":/shaders/visobject.vert",                // 6
    ":/shaders/visoverlay.vert",               // 7
    ":/shaders/visoverlaylogo.vert",           // 8
    ":/shaders/visprojected.vert",             // 9
    ":/shaders/visshadow.vert",                // 10
    ":/shaders/beam_transforms/goboiris.vert", // 11
    ":/shaders/beam_transforms/prism.vert",    // 12
    ":/shaders/trackerzonewire.vert",          // 13
};

// Positions are the fragment slots of PROGRAM_PARTS, under the same rule of order and size.
// Program 22 is {9, 22}: visprojected.vert with visprojected.frag in its SMOOTH_SHADOWS variant. A
// new variant of a file needs its own row here and a program that refers to it.
inline constexpr FragmentSource FRAGMENT_SOURCES[ShaderPrograms::FRAGMENT_SHADERS] = {
    {":/shaders/visbeammerge.frag"},                 // 0
    {":/shaders/visbeamray.frag"},                   // 1
    {":/shaders/visbeamray.frag", HARD_SHADOWS},     // 2
    {":/shaders/visbeamwire.frag"},                  // 3
    {":/shaders/visblur.frag"},                      // 4
    {":/shaders/viscreateselectglow.frag"},          // 5
    {":/shaders/visdepthmap.frag"},                  // 6
    {":/shaders/vislens.frag"},                      // 7
    {":/shaders/vislensblurmerge.frag"},             // 8
    {":/shaders/vislenswire.frag"},                  // 9
    {":/shaders/vislensselect.frag"},                // 10
    {":/shaders/visline.frag"},                      // 11
    {":/shaders/visnormalmap.frag"},                 // 12
    {":/shaders/visnull.frag"},                      // 13
    {":/shaders/visobject.frag"},                    // 14
    {":/shaders/visobject2ndpass.frag"},             // 15
    {":/shaders/visobjectselect.frag"},              // 16
    {":/shaders/visobjectwire.frag"},                // 17
    {":/shaders/visoverlay.frag"},                   // 18
    {":/shaders/visoverlaylogo.frag"},               // 19
    {":/shaders/visprojected.frag"},                 // 20
    {":/shaders/visprojected.frag", HARD_SHADOWS},   // 21
    {":/shaders/visprojected.frag", SMOOTH_SHADOWS}, // 22
    {":/shaders/visselectblurmerge.frag"},           // 23
    {":/shaders/vissmoothlines.frag"},               // 24
    {":/shaders/viswireline.frag"},                  // 25
    {":/shaders/beam_transforms/prism.frag"},        // 26
    {":/shaders/beam_transforms/goboiris.frag"},     // 27
    {":/shaders/trackerzonewire.frag"},              // 28
    {":/shaders/visprojected.frag", COARSE_SHADOWS}, // 29
};

// In the order of ShaderProgram.
inline constexpr ProgramParts PROGRAM_PARTS[PROGRAM_COUNT] = {
    {0, 1},                                  // 0 beam
    {2, 0},                                  // 1 beam merge
    {0, 2},                                  // 2 beam with shadows
    {1, 3},                                  // 3 beam wire
    {2, 4},                                  // 4 blur
    {2, 5},                                  // 5 select glow
    {3, ShaderPrograms::NO_FRAGMENT_SHADER}, // 6 depth
    {7, 6},                                  // 7 depth map
    {4, 7},                                  // 8 lens
    {2, 8},                                  // 9 lens merge
    {5, 9},                                  // 10 lens wire
    {5, 10},                                 // 11 lens select
    {5, 11},                                 // 12 line
    {7, 12},                                 // 13 normal map
    {6, 14},                                 // 14 object
    {7, 15},                                 // 15 object shading
    {3, 16},                                 // 16 object select
    {3, 17},                                 // 17 object wire
    {7, 18},                                 // 18 overlay
    {8, 19},                                 // 19 textured lines
    {9, 20},                                 // 20 projection
    {9, 21},                                 // 21 projection with shadows
    {9, 22},                                 // 22 projection with smooth shadows
    {2, 23},                                 // 23 select merge
    {10, 13},                                // 24 shadow map
    {7, 24},                                 // 25 smooth edges
    {5, 25},                                 // 26 wire line
    {12, 26},                                // 27 prism
    {11, 27},                                // 28 gobo
    {13, 28},                                // 29 tracker zone
    {9, 29},                                 // 30 projection with coarse shadows
};

// Samplers that are not named here read unit 0.
inline constexpr SamplerUnit SAMPLER_UNITS[] = {
    {PROGRAM_BEAM, "goboTex", 0},
    {PROGRAM_BEAM, "coordinateTex", 2},
    {PROGRAM_BEAM, "noiseTex", 5},
    {PROGRAM_BEAM_SHADOWS, "goboTex", 0},
    {PROGRAM_BEAM_SHADOWS, "shadowTex", 1},
    {PROGRAM_BEAM_SHADOWS, "coordinateTex", 2},
    {PROGRAM_BEAM_SHADOWS, "noiseTex", 5},
    {PROGRAM_PROJECTION, "goboTex", 0},
    {PROGRAM_PROJECTION, "coordinateTex", 2},
    {PROGRAM_PROJECTION, "objColourTex", 3},
    {PROGRAM_PROJECTION, "normalTex", 6},
    {PROGRAM_PROJECTION_SHADOWS, "goboTex", 0},
    {PROGRAM_PROJECTION_SHADOWS, "shadowTex", 1},
    {PROGRAM_PROJECTION_SHADOWS, "coordinateTex", 2},
    {PROGRAM_PROJECTION_SHADOWS, "objColourTex", 3},
    {PROGRAM_PROJECTION_SHADOWS, "normalTex", 6},
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "goboTex", 0},
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "shadowTex", 1},
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "coordinateTex", 2},
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "objColourTex", 3},
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "normalTex", 6},
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "goboTex", 0},
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "shadowTex", 1},
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "coordinateTex", 2},
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "objColourTex", 3},
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "normalTex", 6},
    {PROGRAM_BEAM_MERGE, "beamTex", 0},
    {PROGRAM_BLUR, "tex", 0},
    {PROGRAM_SELECT_GLOW, "tex", 0},
    {PROGRAM_DEPTH_MAP, "depthTex", 0},
    {PROGRAM_LENS, "tex", 0},
    {PROGRAM_LENS_MERGE, "blurredTex", 0},
    {PROGRAM_LENS_MERGE, "lensTex", 1},
    {PROGRAM_LENS_MERGE, "projectedTex", 2},
    {PROGRAM_LINE, "depthTex", 4},
    {PROGRAM_NORMAL_MAP, "normalTex", 6},
    {PROGRAM_OBJECT, "tex", 0},
    {PROGRAM_OBJECT_SHADING, "objColourTex", 3},
    {PROGRAM_OBJECT_SHADING, "normalTex", 6},
    {PROGRAM_OVERLAY, "tex", 0},
    {PROGRAM_TEXTURED_LINES, "tex", 0},
    {PROGRAM_SELECT_MERGE, "blurredTex", 0},
    {PROGRAM_SELECT_MERGE, "selectGlowTexture", 1},
    {PROGRAM_SMOOTH_EDGES, "projectedTex", 0},
    {PROGRAM_SMOOTH_EDGES, "depthMap", 4},
    {PROGRAM_SMOOTH_EDGES, "normalMap", 6},
};

// Read twice: shaderReplacements() loads the file of each row for each shader it prepares, and
// setUpProgram() binds the blocks that a program really has. A new row therefore needs its file in
// the resources as well as its binding point.
inline constexpr BlockBinding BLOCK_BINDINGS[] = {
    {"beamData", BINDING_BEAM},
    {"staticBeamData", BINDING_STATIC_BEAM},
    {"xSectionBeamData", BINDING_CROSS_SECTION},
    {"objectData", BINDING_OBJECT},
    {"staticObjectData", BINDING_STATIC_OBJECT},
};

// In the order of UniformSlot.
inline constexpr UniformPlace UNIFORM_SLOTS[UNIFORM_SLOT_COUNT] = {
    {PROGRAM_LINE, "initXY"},                          // 0
    {PROGRAM_LINE, "offset"},                          // 1
    {PROGRAM_LINE, "mvpMatrix"},                       // 2
    {PROGRAM_OBJECT_SHADING, "intensity"},             // 3
    {PROGRAM_TEXTURED_LINES, "mvpMatrix"},             // 4
    {PROGRAM_SHADOW_MAP, "vpMatrix"},                  // 5
    {PROGRAM_LENS, "colour"},                          // 6
    {PROGRAM_LENS, "goboTex"},                         // 7
    {PROGRAM_LENS, "mvpMatrix"},                       // 8
    {PROGRAM_LENS, "selectId"},                        // 9
    {PROGRAM_LENS_SELECT, "mvpMatrix"},                // 10
    {PROGRAM_LENS_SELECT, "selectId"},                 // 11
    {PROGRAM_LENS_WIRE, "mvpMatrix"},                  // 12
    {PROGRAM_LENS_WIRE, "selectId"},                   // 13
    {PROGRAM_WIRE_LINE, "initXY"},                     // 14
    {PROGRAM_WIRE_LINE, "offset"},                     // 15
    {PROGRAM_WIRE_LINE, "mvpMatrix"},                  // 16
    {PROGRAM_PRISM, "fraction"},                       // 17
    {PROGRAM_PRISM, "mvpMatrix"},                      // 18
    {PROGRAM_TRACKER_ZONE, "mvpMatrixIn"},             // 19
    {PROGRAM_TRACKER_ZONE, "mvpMatrixOut"},            // 20
    {PROGRAM_BEAM_SHADOWS, "shadowTile"},              // 21
    {PROGRAM_PROJECTION_SHADOWS, "shadowTile"},        // 22
    {PROGRAM_PROJECTION_SMOOTH_SHADOWS, "shadowTile"}, // 23
    {PROGRAM_PROJECTION_COARSE_SHADOWS, "shadowTile"}, // 24
};
