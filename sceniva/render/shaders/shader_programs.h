// The shader programs of a render worker. They are built from the texts of resources/shaders, into which the
// values of the render configuration are written.
//
// Only the render thread calls this, with its context current. SharedRenderDataGL3 is derived from it.
#pragma once

#include "engine/foundation/files/text_files.h"

#include <QString>

class QOpenGLFunctions_3_3_Core;

enum ShaderProgram {
    // Draw the mesh of a beam so that the faces away from the camera are filled: the camera may be inside.
    PROGRAM_BEAM = 0,
    PROGRAM_BEAM_MERGE = 1,
    PROGRAM_BEAM_SHADOWS = 2,
    PROGRAM_BEAM_WIRE = 3,
    PROGRAM_BLUR = 4,
    PROGRAM_SELECT_GLOW = 5,
    PROGRAM_DEPTH = 6,
    PROGRAM_DEPTH_MAP = 7,
    PROGRAM_LENS = 8,
    PROGRAM_LENS_MERGE = 9,
    PROGRAM_LENS_WIRE = 10,
    PROGRAM_LENS_SELECT = 11,
    PROGRAM_LINE = 12,
    PROGRAM_NORMAL_MAP = 13,
    PROGRAM_OBJECT = 14,
    PROGRAM_OBJECT_SHADING = 15,
    PROGRAM_OBJECT_SELECT = 16,
    PROGRAM_OBJECT_WIRE = 17,
    PROGRAM_OVERLAY = 18,
    PROGRAM_TEXTURED_LINES = 19,
    PROGRAM_PROJECTION = 20, // the same mesh as the beams
    PROGRAM_PROJECTION_SHADOWS = 21,
    PROGRAM_PROJECTION_SMOOTH_SHADOWS = 22,
    PROGRAM_SELECT_MERGE = 23,
    PROGRAM_SHADOW_MAP = 24,
    PROGRAM_SMOOTH_EDGES = 25,
    PROGRAM_WIRE_LINE = 26,
    PROGRAM_PRISM = 27,
    PROGRAM_GOBO = 28,
    PROGRAM_TRACKER_ZONE = 29,
    PROGRAM_PROJECTION_COARSE_SHADOWS = 30, // smooth shadows of a small map
    PROGRAM_COUNT = 31,
};

enum UniformSlot {
    UNIFORM_LINE_INIT_XY = 0,
    UNIFORM_LINE_OFFSET = 1,
    UNIFORM_LINE_MVP = 2,
    UNIFORM_SHADING_INTENSITY = 3,
    UNIFORM_TEXTURED_LINES_MVP = 4,
    UNIFORM_SHADOW_MAP_VP = 5,
    UNIFORM_LENS_COLOUR = 6,
    UNIFORM_LENS_GOBO = 7, // a float: the layer of the lens textures
    UNIFORM_LENS_MVP = 8,
    UNIFORM_LENS_SELECT_ID = 9, // uvec4
    UNIFORM_LENS_SELECT_MVP = 10,
    UNIFORM_LENS_SELECT_SELECT_ID = 11, // uvec4
    UNIFORM_LENS_WIRE_MVP = 12,
    UNIFORM_LENS_WIRE_SELECT_ID = 13, // uint: 0, 1 or 2
    UNIFORM_WIRE_LINE_INIT_XY = 14,
    UNIFORM_WIRE_LINE_OFFSET = 15,
    UNIFORM_WIRE_LINE_MVP = 16,
    UNIFORM_PRISM_FRACTION = 17,
    UNIFORM_PRISM_MVP = 18,
    UNIFORM_TRACKER_ZONE_INNER = 19,
    UNIFORM_TRACKER_ZONE_OUTER = 20,
    // The part of the shadow texture with the map of the beam: its corner and its size, 0 to 1.
    UNIFORM_BEAM_SHADOW_TILE = 21,
    UNIFORM_PROJECTION_SHADOW_TILE = 22,
    UNIFORM_SMOOTH_SHADOW_TILE = 23,
    UNIFORM_COARSE_SHADOW_TILE = 24,
    UNIFORM_SLOT_COUNT = 25,
};

enum ShadowVariant {
    NO_SHADOWS = 0,
    HARD_SHADOWS = 1,
    SMOOTH_SHADOWS = 2,
    COARSE_SHADOWS = 3,
};

class ShaderPrograms
{
public:
    static constexpr int VERTEX_SHADERS = 14;
    static constexpr int FRAGMENT_SHADERS = 30;
    static constexpr int NO_FRAGMENT_SHADER = FRAGMENT_SHADERS;

    ShaderPrograms();

    // Shaders that fail are logged, and the other programs are still built.
    void buildPrograms(QOpenGLFunctions_3_3_Core *gl);
    void deletePrograms(QOpenGLFunctions_3_3_Core *gl);

    uint32_t program(int index) const { return programs[index]; } // 0: not built
    bool complete() const;                                        // every program has a name
    int uniform(UniformSlot slot) const { return uniforms[slot]; }

    void useProgram(QOpenGLFunctions_3_3_Core *gl, int index);

    uint32_t currentProgram = 0; // update it with every glUseProgram

    // Uniforms of PROGRAM_BLUR.
    int blurTex = -1;
    int blurTexOffset = -1;
    int blurHorizontal = -1;

    // Uniforms of the two line programs: 1 takes the colour of the texture on unit 0 in place of yellow.
    int lineTextured = -1;
    int wireLineTextured = -1;

    void compileVertexShader(QOpenGLFunctions_3_3_Core *gl, int slot, const QString &path, int variant);
    void compileFragmentShader(QOpenGLFunctions_3_3_Core *gl, int slot, const QString &path, int variant);
    void compileShader(QOpenGLFunctions_3_3_Core *gl, uint32_t &slot, uint32_t type, const QString &path,
                       int variant);
    void linkProgram(QOpenGLFunctions_3_3_Core *gl, int index, int vertexSlot, int fragmentSlot);

private:
    void compileShaders(QOpenGLFunctions_3_3_Core *gl);
    void deleteShaders(QOpenGLFunctions_3_3_Core *gl);
    void setUpProgram(QOpenGLFunctions_3_3_Core *gl, int index);

    uint32_t vertexShaders[VERTEX_SHADERS] = {};
    uint32_t fragmentShaders[FRAGMENT_SHADERS] = {};
    uint32_t programs[PROGRAM_COUNT] = {};
    int uniforms[UNIFORM_SLOT_COUNT];
};

// What is replaced in a shader's text: the switches of the variant, then the values of the configuration,
// then the uniform blocks.
TextReplacements shaderReplacements(int variant);
