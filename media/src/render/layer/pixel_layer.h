/*
 * Takes decoded pictures into textures and draws them with the effects, mask and blending of a
 * layer. newFrame() compares the picture's layout with the last one; only when it differs, or no
 * uploader is set, does configure() choose formats, sizes and an uploader. The uploader then fills
 * the textures for each picture, and render() draws what they hold. The setters may come in
 * between in any order, as their values are read when drawing.
 */
#pragma once

#include "media/src/render/layer/blend.h"
#include "media/src/render/layer/effect_uniforms.h"
#include "media/src/render/layer/i_pixel_layer.h"
#include "media/src/render/gl/shader.h"
#include "media/src/render/gl/texture.h"

#include <array>
#include <vector>

struct AVFrame;

// Draws a media layer. Pictures go into textures as the decoder made them; the program turns them into
// colours.
class PixelLayer : public Shader, public IPixelLayer
{
    Q_OBJECT

public:
    explicit PixelLayer(const LayerContext &context);

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    void setUniforms() override;

    void loadMask(const QImage &mask) override { maskTexture.setMask(mask); }
    void newFrame(const Frame &frame) override;
    void tickPhysicalEffect() override { effects.physicalEffect.update(); }

    void setImageIntensity(float level) override;
    void setMaskIntensity(float level) override;
    void setInvertMask(bool on) override { invertMask = on; }
    void setMaskMatrix(const QMatrix4x4 &matrix) override { maskMatrix = matrix; }
    void setColourEffect(int effect, int param1, int param2, int param3, float red, float green,
                         float blue) override;
    void setBlendMode(int mode) override;
    void setPhysicalEffect(int effect, int p1, int p2, int p3) override;
    void setTile(int mirrorMode) override { tile = mirrorMode; }

    QSize maskSize() const override { return maskTexture.size(); }
    float imageIntensity() const override { return intensity.value; }

private:
    // The textures fit every picture of the same layout.
    struct Layout {
        int width = 0;
        int height = 0;
        int pixelFormat = -1;
        std::array<int, 3> lineSizes = {}; // negative for planes whose bottom row comes first

        // Compares every field, so a field added to the layout also makes configure() run when it
        // changes.
        bool operator==(const Layout &) const = default;
    };
    using Uploader = void (PixelLayer::*)(const AVFrame &picture);

    void configure(const AVFrame &picture);
    void configureYuv();
    void configurePacked(const TextureFormat &format, int decodeMode);
    void setLumaFormat(const TextureFormat &format);
    // Shows only the part of the texture's width that holds the picture, not the padding of its
    // rows.
    void buildQuad(int textureWidth);
    void showBlack();

    bool readsPictureBelow() const;
    void copyPictureBelow();
    void uploadYuvPlanes(const AVFrame &picture);
    void uploadPackedFrame(const AVFrame &picture);
    void uploadPaletteFrame(const AVFrame &picture);
    // Stands for a format that can't be shown. Being set, it keeps configure() from running again
    // for each picture.
    void uploadNothing(const AVFrame &) {}
    static void uploadPlane(Texture &texture, const AVFrame &picture, int plane);

    UniformValue<float> intensity, maskIntensity;
    UniformValue<bool> invertMask;
    UniformValue<int> blendMode;
    UniformValue<QMatrix4x4> maskMatrix;
    UniformValue<int> decode;
    UniformValue<bool> fullRange, bt709, yFlip, uFlip, vFlip;
    UniformValue<float> lumScale;
    UniformValue<QMatrix2x2> turn;
    UniformValue<int> tile;
    UniformValue<QPointF> belowCorner;
    EffectUniforms effects;
    Blend blend;

    // A pointer, because a change of format replaces the whole texture.
    std::unique_ptr<Texture> lumaTexture;
    Texture uTexture, vTexture, maskTexture, belowTexture;

    Layout layout;
    // Never below 1 by 1, since render() divides by the height.
    QSize upright{1, 1};
    Uploader uploader = nullptr; // none without a picture
    // Whether the textures already hold the black texel, so that showBlack() can skip the work.
    bool black = false;
    // The picture with its palette looked up, kept between frames to save allocating it each time.
    std::vector<uint32_t> paletteBuffer;
};
