// The OpenGL objects that the room renderers of one render worker use in turn: programs, uniform buffers and
// the textures that a frame is drawn into on its way to the renderer's own output.
//
// All but the constructor belongs to the render thread with its context current.
#pragma once

#include "sceniva/render/frame/blur_data.h"
#include "sceniva/render/frame/shadow_tiles.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/textures/texture_array.h"

#include <QElapsedTimer>
#include <QMetaType>
#include <QSize>
#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

class MediaServerPreviews;
class TextureStore;
struct MeshRange;
struct StaticObjectBlock;

enum FrameTexture {
    FRAME_BEAMS = 0, // light in the haze, at its own size
    FRAME_DEPTH = 1,
    FRAME_LENSES = 2,
    FRAME_NOISE = 3, // 3D
    FRAME_SCENE = 4, // the lit room
    FRAME_OBJECT_COLOUR = 5,
    FRAME_POSITIONS = 6, // of surfaces in the room, and z of their normals
    FRAME_NORMALS = 7,   // x and y, seen from the camera
    FRAME_SELECT_GLOW = 8,
    FRAME_SHADOW_MAP = 9, // the shadow maps of many beams, side by side
    FRAME_SMOOTHED = 10,
    FRAME_CROSS_SECTION_A = 11, // of a beam
    FRAME_CROSS_SECTION_B = 12,
    FRAME_TEXTURE_COUNT = 13,
};

enum FrameBuffer {
    BUFFER_BEAM = 0,
    BUFFER_STATIC_BEAM = 1,
    BUFFER_CROSS_SECTION = 2,
    BUFFER_OBJECT = 3,
    BUFFER_STATIC_OBJECT = 4,
    FRAME_BUFFER_COUNT = 5,
};

class SharedRenderDataGL3 : public ShaderPrograms
{
public:
    bool drawsOnProcessor = false;              // there is no GPU
    const std::atomic<bool> *stopped = nullptr; // the worker's
    ShadowTiles shadowTiles;                    // of FRAME_SHADOW_MAP

    // The caller keeps owning both objects. They may still be under construction: the constructor only stores
    // the pointers.
    SharedRenderDataGL3(MediaServerPreviews *previews, TextureStore *textures);

    void initialise(QOpenGLFunctions_3_3_Core *gl, uint32_t textureFormat); // then buildPrograms
    void destroy(QOpenGLFunctions_3_3_Core *gl);
    bool isInitialised() const { return initialised; }
    // True when the view waits for the worker's end: nobody will see this frame, and its long steps break
    // off.
    bool isStopped() const { return stopped && *stopped; }

    // These two do nothing when nothing has changed.
    void resize(QOpenGLFunctions_3_3_Core *gl, QSize newSize, bool highQualityBeams, bool hardShadows);
    void resizeBeamTexture(QOpenGLFunctions_3_3_Core *gl); // follows the render configuration

    // These two give the blurred texture. `quad` is drawn over the whole target; its vertex array has to be
    // bound.
    uint32_t blurReduced(QOpenGLFunctions_3_3_Core *gl, uint32_t source, QSize sourceSize,
                         const MeshRange &quad, int iterations);
    uint32_t blurFullSize(QOpenGLFunctions_3_3_Core *gl, uint32_t source, QSize sourceSize,
                          const MeshRange &quad, int iterations);

    // These four replace a whole uniform buffer, unless it holds the same already.
    void uploadObjectData(QOpenGLFunctions_3_3_Core *gl, const std::vector<uint8_t> &bytes);
    void uploadBeamData(QOpenGLFunctions_3_3_Core *gl, const std::vector<uint8_t> &bytes);
    void uploadCrossSectionData(QOpenGLFunctions_3_3_Core *gl, const std::vector<uint8_t> &bytes);
    void uploadClipPlanes(QOpenGLFunctions_3_3_Core *gl, const StaticObjectBlock &planes);

    float noisePosition() const { return float(animationTimer.elapsed()) / 16000; }
    float focusLineOffset() const { return float(animationTimer.elapsed()) / 70; }

    void countFrame();                         // call it at the end of each frame
    void skipFrame() { frameTimer.restart(); } // a pause doesn't make the next one slow
    float framesPerSecond() const { return fps; }

    MediaServerPreviews &previews() { return *previewStore; }
    TextureStore &textures() { return *textureStore; }
    uint32_t texture(FrameTexture which) const { return frameTextures[which]; }
    uint32_t buffer(FrameBuffer which) const { return uniformBuffers[which]; }
    uint32_t lensTextures() const { return lensArray.texture(); }
    QSize frameSize() const { return size; }
    QSize reducedSize() const { return reducedBlur.size; }
    bool coarseShadows() const { return drawsOnProcessor && !highQuality && !hardShadows; }
    QSize beamTextureSize() const { return beamSize; }

private:
    static constexpr size_t COUNTED_FRAMES = 100;

    float beamScale() const;
    void createTextures(QOpenGLFunctions_3_3_Core *gl);
    void createNoiseTexture(QOpenGLFunctions_3_3_Core *gl);
    void upload(QOpenGLFunctions_3_3_Core *gl, FrameBuffer which, std::span<const uint8_t> bytes);
    uint32_t blur(QOpenGLFunctions_3_3_Core *gl, BlurData &targets, uint32_t source, QSize sourceSize,
                  const MeshRange &quad, int iterations);

    QElapsedTimer frameTimer;
    float fps = 0;
    std::vector<int> frameIntervals{1}; // milliseconds
    size_t nextInterval = 0; // index of the oldest interval, which the next one replaces after COUNTED_FRAMES

    bool initialised = false;
    MediaServerPreviews *previewStore;
    TextureStore *textureStore;
    uint32_t frameTextures[FRAME_TEXTURE_COUNT] = {};
    uint32_t uniformBuffers[FRAME_BUFFER_COUNT] = {};
    std::vector<uint8_t> uploaded[FRAME_BUFFER_COUNT]; // copies of what uniformBuffers hold
    TextureArray lensArray;
    QSize size{0, 0};
    BlurData reducedBlur, fullBlur;
    bool highQuality = false;
    QElapsedTimer animationTimer;
    bool hardShadows = false;
    QSize beamSize{4, 4};
};

Q_DECLARE_METATYPE(SharedRenderDataGL3 *)
