/*
 * Manages the OpenGL objects that frames draw into and read from: textures, uniform buffers, blur
 * targets and the layout of the shadow tiles. initialise() makes them, resize() gives those that
 * depend on the view new storage when size or quality changes, and the upload methods send only
 * bytes that differ from the last ones. destroy() also resets the records of size and uploads, so
 * that a later initialise() fills everything anew. Methods that take a Gl need its context to be
 * current.
 */
#include "sceniva/render/frame/shared_render_data.h"

#include "sceniva/render/cross_section.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/render_config.h"
#include "sceniva/render/uniform_blocks.h"
#include "sceniva/render/without_gpu.h"

#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>
#include <cstdlib>
#include <numeric>

using Gl = QOpenGLFunctions_3_3_Core;

namespace
{

constexpr TextureFormat BYTES{GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
constexpr TextureFormat DEPTHS{GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT};
constexpr TextureFormat SHORT_DEPTHS{GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT};
constexpr TextureFormat LIGHT{GL_RGBA16F, GL_RGBA, GL_FLOAT};

// Adding 0.5 before the cut rounds to the nearest pixel: 1920 / 2.2 = 872.7 gives 873.
QSize scaled(QSize size, double factor)
{
    return {int(size.width() * factor + 0.5), int(size.height() * factor + 0.5)};
}

} // namespace

SharedRenderDataGL3::SharedRenderDataGL3(MediaServerPreviews *previews, TextureStore *textures)
    : previewStore(previews), textureStore(textures),
      lensArray(LENS_LAYERS, {LENS_IMAGE_SIZE, LENS_IMAGE_SIZE}), reducedBlur(GL_RGBA8), fullBlur(GL_RGBA16F)
{
    frameIntervals.reserve(COUNTED_FRAMES);
    frameTimer.start();
    animationTimer.start();
}

void SharedRenderDataGL3::initialise(Gl *gl, uint32_t textureFormat)
{
    gl->glGenBuffers(FRAME_BUFFER_COUNT, uniformBuffers);
    gl->glBindBuffer(GL_UNIFORM_BUFFER, uniformBuffers[BUFFER_STATIC_BEAM]);
    gl->glBufferData(GL_UNIFORM_BUFFER, sizeof(StaticBeamBlock), nullptr, GL_DYNAMIC_DRAW);
    gl->glBindBuffer(GL_UNIFORM_BUFFER, uniformBuffers[BUFFER_STATIC_OBJECT]);
    gl->glBufferData(GL_UNIFORM_BUFFER, sizeof(StaticObjectBlock), nullptr, GL_DYNAMIC_DRAW);
    // These two bindings stay valid when a later upload gives the buffers new storage. The object,
    // beam and cross-section buffers get their storage in upload().
    gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_STATIC_BEAM, uniformBuffers[BUFFER_STATIC_BEAM]);
    gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_STATIC_OBJECT, uniformBuffers[BUFFER_STATIC_OBJECT]);
    gl->glBindBuffer(GL_UNIFORM_BUFFER, 0);

    fullBlur.create(gl);
    reducedBlur.create(gl);
    createTextures(gl);
    // A small first size gives the textures storage before the view's size is known. This has to
    // follow the creation of the blurs and textures, which it allocates for.
    resize(gl, {8, 8}, highQuality, hardShadows);
    lensArray.create(gl, textureFormat);
    loadBeamTextureLayers(gl, lensArray);
    createNoiseTexture(gl);
    initialised = true;
    gl->glFinish();
}

void SharedRenderDataGL3::createTextures(Gl *gl)
{
    gl->glActiveTexture(GL_TEXTURE0);
    for (int i = 0; i < FRAME_TEXTURE_COUNT; i++) {
        const bool smooth = i == FRAME_LENSES || i == FRAME_SELECT_GLOW || i == FRAME_CROSS_SECTION_A ||
                            i == FRAME_CROSS_SECTION_B;
        // A texture is fixed to the kind of target it is first bound to, so this one gets only a
        // name here and becomes 3D in createNoiseTexture().
        if (i == FRAME_NOISE) {
            gl->glGenTextures(1, &frameTextures[i]);
        } else {
            frameTextures[i] = createTexture2D(gl, smooth ? GL_LINEAR : GL_NEAREST);
        }
    }
    // The cross-section textures are allocated here only. Gobos don't paint their corners, which keep the
    // colour that a new renderer clears them to.
    for (const FrameTexture target : {FRAME_CROSS_SECTION_A, FRAME_CROSS_SECTION_B}) {
        allocateTexture2D(gl, frameTextures[target], BYTES, {CROSS_SECTION_SIZE, CROSS_SECTION_SIZE});
    }
    // Shaders read the stored depth itself from this texture. The shadow map below answers with a
    // comparison instead, which passes where the tested depth is less than the stored one.
    gl->glBindTexture(GL_TEXTURE_2D, frameTextures[FRAME_DEPTH]);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_NONE);
    gl->glBindTexture(GL_TEXTURE_2D, frameTextures[FRAME_SHADOW_MAP]);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LESS);
    gl->glBindTexture(GL_TEXTURE_2D, 0);
}

// Half of the noise is 0, since the bytes count as signed. The other half lies anywhere between 0 and 1.
void SharedRenderDataGL3::createNoiseTexture(Gl *gl)
{
    constexpr int SIDE = 128, DEPTH = 8;
    std::vector<uint8_t> noise(size_t(SIDE) * SIDE * DEPTH * 4);
    std::generate(noise.begin(), noise.end(), [] { return uint8_t(std::rand() / 8421504); });

    gl->glActiveTexture(GL_TEXTURE5);
    gl->glBindTexture(GL_TEXTURE_3D, frameTextures[FRAME_NOISE]);
    gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_S, GL_REPEAT);
    gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_T, GL_REPEAT);
    gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_R, GL_MIRRORED_REPEAT);
    // Only level 0 is filled. The default filter for shrinking reads mipmaps and would leave the
    // texture incomplete.
    gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    // Not compressed: not every driver takes S3TC for 3D textures.
    gl->glTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, SIDE, SIDE, DEPTH, 0, GL_RGBA, GL_BYTE, noise.data());
    gl->glBindTexture(GL_TEXTURE_3D, 0);
    gl->glActiveTexture(GL_TEXTURE0);
}

void SharedRenderDataGL3::resize(Gl *gl, QSize newSize, bool highQualityBeams, bool hardOnes)
{
    if (newSize == size && highQualityBeams == highQuality && hardOnes == hardShadows) {
        return;
    }
    // The new values are stored first because resizeBeamTexture() and beamScale() read them from
    // the members.
    size = newSize;
    highQuality = highQualityBeams;
    hardShadows = hardOnes;
    // The glow texture takes its size from this blur, and the shadow texture from the tiles, so
    // both are resized before the table of targets.
    reducedBlur.resize(gl, scaled(size, 1 / 2.2));
    const int longer = std::max(size.width(), size.height());
    const ShadowQuality &shadows = coarseShadows() ? COARSE_SHADOW_MAPS : FINE_SHADOW_MAPS;
    // The tiles forget their maps here, just as the shadow texture loses its contents to the new
    // allocation below.
    shadowTiles.resize(longer / shadows.timesSmaller, shadows.depthBytes);

    // Positions need whole floats: half ones step by 16 mm at 20 m.
    const struct {
        FrameTexture texture;
        TextureFormat format;
        QSize size;
    } targets[] = {
        {FRAME_DEPTH, DEPTHS, size},
        {FRAME_LENSES, BYTES, size},
        {FRAME_SCENE, LIGHT, size}, // nobody needs its alpha, but drivers may refuse to draw into RGB16F
        {FRAME_OBJECT_COLOUR, BYTES, size},
        {FRAME_POSITIONS, {GL_RGBA32F, GL_RGBA, GL_FLOAT}, size},
        {FRAME_NORMALS, {GL_RG16F, GL_RG, GL_FLOAT}, size},
        {FRAME_SELECT_GLOW, BYTES, reducedBlur.size},
        {FRAME_SHADOW_MAP, shadows.depthBytes == 2 ? SHORT_DEPTHS : DEPTHS, shadowTiles.textureSize()},
        {FRAME_SMOOTHED, BYTES, size},
    };
    for (const auto &target : targets) {
        allocateTexture2D(gl, frameTextures[target.texture], target.format, target.size);
    }
    resizeBeamTexture(gl);
}

float SharedRenderDataGL3::beamScale() const
{
    constexpr auto SETTING = Vis::ConfigFloat::BeamTextureSizeScale;
    const float scale = Vis::RenderConfig::currentValue(SETTING);
    if (highQuality) {
        return 1;
    }
    // Without a GPU the coarse scale replaces only the default; any other value of the setting is
    // kept. The values are compared, so a setting equal to the default counts as untouched.
    return drawsOnProcessor && scale == Vis::configRow(SETTING).defaultValue ? COARSE_HAZE_SCALE : scale;
}

void SharedRenderDataGL3::resizeBeamTexture(Gl *gl)
{
    // A small size can round to nothing: 8 * 0.05 = 0.4 gives 0, and a texture without pixels
    // can't be drawn into.
    beamSize = scaled(size, double(beamScale())).expandedTo({1, 1});
    allocateTexture2D(gl, frameTextures[FRAME_BEAMS], LIGHT, beamSize);
    fullBlur.resize(gl, drawsOnProcessor ? beamSize : size);
    // A blur that is no finer than the haze has to read between its texels, as it does in the second pass.
    setTextureParameters(gl, frameTextures[FRAME_BEAMS], drawsOnProcessor ? GL_LINEAR : GL_NEAREST);
}

uint32_t SharedRenderDataGL3::blurReduced(Gl *gl, uint32_t source, QSize sourceSize, const MeshRange &quad,
                                          int iterations)
{
    return blur(gl, reducedBlur, source, sourceSize, quad, iterations);
}

uint32_t SharedRenderDataGL3::blurFullSize(Gl *gl, uint32_t source, QSize sourceSize, const MeshRange &quad,
                                           int iterations)
{
    return blur(gl, fullBlur, source, sourceSize, quad, iterations);
}

// Passes alternate between two targets, each reading what the one before wrote. With 2 iterations
// they write 0, 1, 0, 1, so the result ends up in texture 1. At least one iteration is needed, or
// that texture still holds an older result. The quad's index buffer must be bound, and the next
// blur with the same targets overwrites the result.
uint32_t SharedRenderDataGL3::blur(Gl *gl, BlurData &targets, uint32_t source, QSize sourceSize,
                                   const MeshRange &quad, int iterations)
{
    gl->glViewport(0, 0, targets.size.width(), targets.size.height());
    useProgram(gl, PROGRAM_BLUR);
    gl->glActiveTexture(GL_TEXTURE0);
    QSize texels = sourceSize;
    for (int pass = 0; pass < 2 * iterations; pass++) {
        // The step is one texel of the texture being read: the source at first, then a target,
        // which may differ in size.
        gl->glUniform2f(blurTexOffset, 1 / float(texels.width()), 1 / float(texels.height()));
        gl->glUniform1i(blurHorizontal, pass % 2);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, targets.framebuffers[pass % 2]);
        gl->glBindTexture(GL_TEXTURE_2D, pass == 0 ? source : targets.textures[(pass + 1) % 2]);
        gl->glDrawElements(GL_TRIANGLE_STRIP, GLsizei(quad.indexCount), GL_UNSIGNED_INT,
                           reinterpret_cast<const void *>(quad.indexOffset));
        texels = targets.size;
    }
    // The viewport returns to the frame size, but the blur's framebuffer and program stay bound,
    // so callers must set their own.
    gl->glViewport(0, 0, size.width(), size.height());
    return targets.textures[1];
}

void SharedRenderDataGL3::upload(Gl *gl, FrameBuffer which, std::span<const uint8_t> bytes)
{
    // The buffer ends up bound even when nothing is sent.
    gl->glBindBuffer(GL_UNIFORM_BUFFER, uniformBuffers[which]);
    if (std::ranges::equal(bytes, uploaded[which])) {
        return;
    }
    gl->glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), GL_STATIC_DRAW);
    // This copy must match the buffer. If the buffer were written in another way, a later upload
    // of bytes equal to the copy would be skipped.
    uploaded[which].assign(bytes.begin(), bytes.end());
}

void SharedRenderDataGL3::uploadObjectData(Gl *gl, const std::vector<uint8_t> &bytes)
{
    upload(gl, BUFFER_OBJECT, bytes);
}

void SharedRenderDataGL3::uploadBeamData(Gl *gl, const std::vector<uint8_t> &bytes)
{
    upload(gl, BUFFER_BEAM, bytes);
}

void SharedRenderDataGL3::uploadCrossSectionData(Gl *gl, const std::vector<uint8_t> &bytes)
{
    upload(gl, BUFFER_CROSS_SECTION, bytes);
}

void SharedRenderDataGL3::uploadClipPlanes(Gl *gl, const StaticObjectBlock &planes)
{
    upload(gl, BUFFER_STATIC_OBJECT, {reinterpret_cast<const uint8_t *>(&planes), sizeof planes});
}

void SharedRenderDataGL3::countFrame()
{
    const int interval = int(frameTimer.restart());
    if (frameIntervals.size() < COUNTED_FRAMES) {
        frameIntervals.push_back(interval);
    } else {
        // Once the list is full, nextInterval points at the oldest interval, which the new one
        // replaces.
        frameIntervals[nextInterval] = interval;
        nextInterval = (nextInterval + 1) % COUNTED_FRAMES;
    }
    const int total = std::accumulate(frameIntervals.begin(), frameIntervals.end(), 0);
    // Intervals are in milliseconds: 4 frames of 20 ms give 1000 * 4 / 80 = 50. The lower bound of
    // 1 prevents a division by zero when all intervals are 0.
    fps = 1000 * float(frameIntervals.size()) / float(std::max(total, 1));
}

void SharedRenderDataGL3::destroy(Gl *gl)
{
    lensArray.destroy(gl);
    deletePrograms(gl);
    reducedBlur.destroy(gl);
    fullBlur.destroy(gl);
    gl->glDeleteTextures(FRAME_TEXTURE_COUNT, frameTextures);
    gl->glDeleteBuffers(FRAME_BUFFER_COUNT, uniformBuffers);
    std::fill(std::begin(frameTextures), std::end(frameTextures), 0);
    std::fill(std::begin(uniformBuffers), std::end(uniformBuffers), 0);
    // New buffers start empty. With the old copies still here, upload() would take equal bytes for
    // already sent.
    for (auto &bytes : uploaded) {
        bytes.clear();
    }
    gl->glFinish();
    // A size of 0 gets the next initialise() past the early return in resize(), so that its 8 x 8
    // textures are allocated.
    size = beamSize = {0, 0};
}
