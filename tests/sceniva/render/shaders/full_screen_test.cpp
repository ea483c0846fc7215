// The passes over a whole picture, each on textures of one colour.
#include <gtest/gtest.h>

#include "sceniva/render/shaders/shader_programs.h"
#include "tests/support/gl_context.h"
#include "tests/support/sceniva/beam_room/targets.h"

#include <array>
#include <cmath>
#include <vector>

namespace
{

using Colour = std::array<float, 4>;

// The whole texture is cleared to the colour and then bound to this unit. Components left out in a
// row are zero, so {4, {0.3f}} gives unit 4 the colour 0.3, 0, 0, 0.
struct Input {
    int unit;
    Colour colour;
};

struct Pass {
    int program;
    std::vector<Input> inputs;
    Colour output;
};

// The target is cleared to this before a pass draws, so a row that expects it checks that the
// shader leaves the pixel alone.
const Colour NOTHING{-1, -1, -1, -1};

// Turns linear light into the value for a screen with a gamma of 2.2: 0.2 becomes about 0.48.
float screen(float light)
{
    return std::pow(light, 1 / 2.2f);
}

const Pass PASSES[] = {
    // As much light as the tone mapping's constant is half of what a screen shows.
    {PROGRAM_BEAM_MERGE, {{0, {0.4f, 0.2f, 0, 1}}}, {screen(0.2f), screen(0.1f), 0, 0.5f}},
    {PROGRAM_BLUR, {{0, {0.5f, 0.25f, 1, 1}}}, {0.5f, 0.25f, 1, 1}},
    {PROGRAM_SELECT_GLOW, {{0, {0, 9, 0, 0}}}, {0, 0, 0, 0}},
    {PROGRAM_SELECT_GLOW, {{0, {0, 9, 0, 1}}}, {1, 0, 0, 1}},
    {PROGRAM_SELECT_GLOW, {{0, {0, 9, 0, 2}}}, {0.5f, 0.2f, 0, 1}},
    // Beside the object, over the object itself, and far from it.
    {PROGRAM_SELECT_MERGE, {{0, {0.2f, 0, 0, 0.2f}}, {1, {0, 0, 0, 0}}}, {1, 0, 0, 0.6f}},
    {PROGRAM_SELECT_MERGE, {{0, {0.2f, 0, 0, 0.2f}}, {1, {1, 0, 0, 1}}}, {1, 0, 0, 0}},
    {PROGRAM_SELECT_MERGE, {{0, {0, 0, 0, 0}}, {1, {0, 0, 0, 0}}}, NOTHING},
    // A lens hides the room, its glow only takes from it.
    {PROGRAM_LENS_MERGE, {{0, {}}, {1, {0.5f, 0.5f, 0, 1}}, {2, {1, 1, 1, 1}}}, {0.5f, 0.5f, 0, 1}},
    {PROGRAM_LENS_MERGE, {{0, {0.2f, 0, 0, 0}}, {1, {}}, {2, {0.5f, 0.5f, 4, 1}}}, {0.7f, 0.4f, 1, 1}},
    // A surface that faces the camera, one from the side, and a marked one.
    {PROGRAM_OBJECT_SHADING, {{3, {0.8f, 0.4f, 0, 0}}, {6, {0, 0}}}, {0.4f, 0.2f, 0, 1}},
    {PROGRAM_OBJECT_SHADING, {{3, {0.8f, 0.4f, 0, 0}}, {6, {1, 0}}}, {0.2f, 0.1f, 0, 1}},
    {PROGRAM_OBJECT_SHADING, {{3, {0.8f, 0.4f, 0, 1}}, {6, {1, 0}}}, {0.8f, 0.4f, 0, 1}},
    {PROGRAM_SMOOTH_EDGES, {{0, {0.5f, 2, 0, 1}}, {4, {0.3f}}, {6, {0, 0}}}, {0.5f, 1, 0, 1}},
    {PROGRAM_OVERLAY, {{0, {0.1f, 0.2f, 0.3f, 0.4f}}}, {0.1f, 0.2f, 0.3f, 0.4f}},
    {PROGRAM_DEPTH_MAP, {{0, {0.495f}}}, {1.5f, 0.5f, -0.5f, 1}},
    {PROGRAM_NORMAL_MAP, {{6, {0.6f, 0}}}, {0.8f, 0.5f, 0.9f, 1}},
};

// The clear reaches the texture through the framebuffer made just before it. An integer texture
// needs glClearBufferuiv, as OpenGL leaves the result of the float call on it undefined.
uint32_t makeInput(Gl *gl, const Input &input, bool ids)
{
    const uint32_t texture = makeTexture(gl, ids ? GL_RGBA8UI : GL_RGBA16F, {4, 4});
    makeFramebuffer(gl, {texture});
    if (ids) {
        // Just the fourth component of the row's colour is taken, so the 0, 9, 0 here has to match
        // what the rows say.
        const std::array<uint32_t, 4> id{0, 9, 0, uint32_t(input.colour[3])};
        gl->glClearBufferuiv(GL_COLOR, 0, id.data());
    } else {
        gl->glClearBufferfv(GL_COLOR, 0, input.colour.data());
    }
    return texture;
}

// Two triangles over the whole target, with texture coordinates.
void bindQuad(Gl *gl)
{
    // Each corner is x, y and then u, v, in the order of a strip: top left, bottom left, top
    // right, bottom right.
    const float corners[] = {-1, 1, 0, 1, -1, -1, 0, 0, 1, 1, 1, 1, 1, -1, 1, 0};
    uint32_t buffer, vertexArray;
    gl->glGenVertexArrays(1, &vertexArray);
    gl->glBindVertexArray(vertexArray);
    gl->glGenBuffers(1, &buffer);
    gl->glBindBuffer(GL_ARRAY_BUFFER, buffer);
    gl->glBufferData(GL_ARRAY_BUFFER, sizeof corners, corners, GL_STATIC_DRAW);
    for (const uint32_t i : {0u, 1u}) {
        // Four floats make the stride of 16 bytes; attribute 0 starts at byte 0 and attribute 1 at
        // byte 8.
        gl->glVertexAttribPointer(i, 2, GL_FLOAT, GL_FALSE, 16,
                                  reinterpret_cast<const void *>(size_t(i * 8)));
        gl->glEnableVertexAttribArray(i);
    }
}

} // namespace

TEST(FullScreenPasses, GiveTheirColours)
{
    GlContext gl;
    ShaderPrograms programs;
    programs.buildPrograms(gl);
    bindQuad(gl);
    gl->glViewport(0, 0, 4, 4);
    for (const Pass &pass : PASSES) {
        SCOPED_TRACE(testing::Message() << "row " << &pass - PASSES);
        std::vector<uint32_t> textures;
        for (const Input &input : pass.inputs)
            textures.push_back(makeInput(gl, input, pass.program == PROGRAM_SELECT_GLOW));
        // Made after the inputs, which have framebuffers of their own: the last one made takes the
        // clear, the draw and the read. Half floats keep values outside 0 to 1, such as the 1.5
        // and -0.5 of one row.
        makeFramebuffer(gl, {makeTexture(gl, GL_RGBA16F, {4, 4})});
        gl->glClearBufferfv(GL_COLOR, 0, NOTHING.data());
        for (size_t i = 0; i < textures.size(); i++) {
            gl->glActiveTexture(GL_TEXTURE0 + uint32_t(pass.inputs[i].unit));
            gl->glBindTexture(GL_TEXTURE_2D, textures[i]);
        }
        gl->glActiveTexture(GL_TEXTURE0);

        programs.useProgram(gl, pass.program);
        // glUniform1f writes to the program in use, so this has to follow useProgram. The colours
        // expected of the shading rows hold for 0.5.
        if (pass.program == PROGRAM_OBJECT_SHADING)
            gl->glUniform1f(programs.uniform(UNIFORM_SHADING_INTENSITY), 0.5f);
        gl->glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);

        Colour pixel;
        gl->glReadPixels(2, 2, 1, 1, GL_RGBA, GL_FLOAT, pixel.data());
        for (size_t i = 0; i < pixel.size(); i++)
            EXPECT_NEAR(pixel[i], pass.output[i], 0.004) << i;
    }
    EXPECT_EQ(gl.messages.join('\n'), "");
}
