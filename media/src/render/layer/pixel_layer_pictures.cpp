// How pictures reach the textures of a media layer.
#include "media/src/base/frame.h"
#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/layer/picture_turn.h"
#include "media/src/render/layer/pixel_layer.h"
#include "media/src/render/gl/render_context.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>
#include <cstdlib>

// The fragment program knows these modes by the same names.
enum DecodeMode {
    DECODE_AS_RGB,
    DECODE_AS_YUV,
    DECODE_AS_RGBA,
    DECODE_AS_ABGR,
    DECODE_AS_PALETTE_ARGB,
    DECODE_AS_PALETTE_BGRA,
};

// Any frame that isn't video, or has no picture, blackens the layer. Otherwise the textures are
// set up if need be and then filled.
void PixelLayer::newFrame(const Frame &frame)
{
    const AVFrame *picture = frame.kind == FrameKind::VIDEO ? frame.frame.get() : nullptr;
    if (Logger::isEnabled(LEVEL_DECODER))
        logPrintf(LEVEL_DECODER, layer.id, "PixelLayer::newFrame() %p", static_cast<const void *>(picture));
    // Everything below, showBlack() included, makes OpenGL calls and needs the layer's context.
    makeContextCurrent(layer);
    if (!picture) {
        showBlack();
        return;
    }
    // The turn and the shape of the pixels can change while the layout stays the same, so both are
    // taken from every picture.
    turn = pictureTurn(*picture);
    upright = uprightSize(*picture).expandedTo({1, 1});
    const int *sizes = picture->linesize;
    const Layout newLayout{picture->width, picture->height, picture->format, {sizes[0], sizes[1], sizes[2]}};
    // Without an uploader the textures may hold the black texel, so even a picture of the old
    // layout has to be configured anew. A layout that configure() turned down is tried again with
    // each picture for the same reason.
    if (!uploader || newLayout != layout) {
        layout = newLayout;
        configure(*picture);
    }
    if (uploader)
        (this->*uploader)(*picture);
    glCheckError(__FILE__, __LINE__, 130);
    if (Logger::isEnabled(LEVEL_DECODER))
        logPrintf(LEVEL_DECODER, layer.id, "PixelLayer::newFrame() done");
}

void PixelLayer::configure(const AVFrame &picture)
{
    // Cleared first, so that each way out that finds data missing leaves nothing to upload with.
    uploader = nullptr;
    const auto &sizes = layout.lineSizes;
    const int format = layout.pixelFormat;
    if (sizes[0] == 0 || !picture.data[0]) {
        logPrintf(LEVEL_FATAL, layer.id, "Missing Y data for YUV pixel format: %d, %p", sizes[0],
                  static_cast<const void *>(picture.data[0]));
        return;
    }
    // Only the sign counts here. The line sizes are part of the layout, so the flips stay right
    // until the next configure().
    yFlip = sizes[0] < 0;
    uFlip = sizes[1] < 0;
    vFlip = sizes[2] < 0;

    switch (format) {
    case AV_PIX_FMT_YUV420P:
    case AV_PIX_FMT_YUV444P:
    case AV_PIX_FMT_YUV411P:
    case AV_PIX_FMT_YUVJ420P:
    case AV_PIX_FMT_YUVJ422P:
    case AV_PIX_FMT_YUVJ444P:
        if (sizes[1] != 0 && sizes[2] != 0 && picture.data[1] && picture.data[2])
            configureYuv();
        else
            logPrintf(LEVEL_FATAL, layer.id, "Missing U or V data for YUV pixel format: %d, %d, %p, %p",
                      sizes[1], sizes[2], static_cast<const void *>(picture.data[1]),
                      static_cast<const void *>(picture.data[2]));
        break;
    case AV_PIX_FMT_RGB24:
        configurePacked(TEXTURE_RGB, DECODE_AS_RGB);
        break;
    case AV_PIX_FMT_BGR24:
        configurePacked(TEXTURE_BGR, DECODE_AS_RGB);
        break;
    case AV_PIX_FMT_RGBA:
        configurePacked(TEXTURE_RGBA, DECODE_AS_RGBA);
        break;
    case AV_PIX_FMT_ABGR:
        configurePacked(TEXTURE_RGBA, DECODE_AS_ABGR);
        break;
    case AV_PIX_FMT_BGRA:
        configurePacked(TEXTURE_BGRA, DECODE_AS_RGBA);
        break;
    case AV_PIX_FMT_PAL8:
        // The second plane is the palette and not a row of pixels, so its pointer is tested but
        // not its line size.
        if (picture.data[1])
            configurePacked(TEXTURE_RGBA, DECODE_AS_PALETTE_BGRA);
        else
            logPrintf(LEVEL_FATAL, layer.id, "Missing pallet data for pixel format: %d", format);
        break;
    default:
        log_printf(LEVEL_FATAL, "Layer %c unknown pixel format %d. Please contact customer support.",
                   layer.id, format);
        // Clears the uploader too, so the next line has to come after it.
        showBlack();
        uploader = &PixelLayer::uploadNothing; // the error is logged only once
    }
}

void PixelLayer::configureYuv()
{
    const AVPixFmtDescriptor *format = av_pix_fmt_desc_get(AVPixelFormat(layout.pixelFormat));
    // How often the width is halved for the chroma planes: 0 times for 4:4:4, once for 4:2:0,
    // twice for 4:1:1.
    const int shift = format->log2_chroma_w;
    const auto row = [&](int plane) { return std::abs(layout.lineSizes[plane]); };
    // One coordinate finds a point in all three planes, so they need the same share of padding. Some
    // allocators pad each plane on its own; of those only a part of the longer rows is taken.
    const int width = std::min({row(0), row(1) << shift, row(2) << shift});
    // Negating before and after the shift rounds the width up: 5 with a shift of 1 gives -5 >> 1 =
    // -3, so 3. It still fits in the chroma rows, as the width is at most their length shifted
    // back. A picture of one row keeps one row of chroma.
    const QSize chroma(-(-width >> shift), std::max(layout.height >> format->log2_chroma_h, 1));

    decode = DECODE_AS_YUV;
    setLumaFormat(TEXTURE_LUMA);
    lumaTexture->resize(width, layout.height);
    uTexture.resize(chroma);
    vTexture.resize(chroma);
    buildQuad(width);
    uploader = &PixelLayer::uploadYuvPlanes;
}

void PixelLayer::configurePacked(const TextureFormat &format, int decodeMode)
{
    const bool palette = layout.pixelFormat == AV_PIX_FMT_PAL8;
    // The texture is as wide as the whole row with its padding: 6144 bytes of RGB make 2048
    // texels. A palette picture has one byte to a pixel although its texture has four, so its
    // bytes are counted as they are.
    const int width = std::abs(layout.lineSizes[0]) / (palette ? 1 : texelBytes(format));
    decode = decodeMode;
    setLumaFormat(format);
    lumaTexture->resize(width, layout.height);
    buildQuad(width);
    if (palette)
        paletteBuffer.resize(size_t(width) * size_t(layout.height));
    uploader = palette ? &PixelLayer::uploadPaletteFrame : &PixelLayer::uploadPackedFrame;
}

void PixelLayer::setLumaFormat(const TextureFormat &format)
{
    // The black texel goes away with the old texture. showBlack() therefore sets the flag again
    // after it has called this.
    black = false;
    // The new texture is given the program and the name of its sampler, so the program is bound
    // while it is made.
    program->bind();
    lumaTexture = std::make_unique<Texture>(layer, "Y", format, false, true, program, "y", 0);
    program->release();
    glCheckError(__FILE__, __LINE__, 120);
}

void PixelLayer::buildQuad(int textureWidth)
{
    // The share of the row that is picture: 1920 of 2048 gives 0.9375. The mask has no padding and
    // always runs to 1. A texture narrower than the picture, such as the black texel, is shown
    // whole.
    const float right = textureWidth > layout.width ? float(layout.width) / float(textureWidth) : 1;
    lumScale = right;
    const float corners[] = {
        // position, picture, mask
        -1, -1, 0,     0, 0, 0, //
        -1, 1,  0,     1, 0, 1, //
        1,  -1, right, 0, 1, 0, //
        1,  1,  right, 1, 1, 1,
    };
    bindPositionBuffer();
    glBufferData(GL_ARRAY_BUFFER, sizeof corners, corners, GL_STATIC_DRAW);
    // Each corner has six floats, two for each attribute, which begin at 0, 2 and 4. A change to
    // the table above has to be followed in these three calls.
    setAttributeArray(program->attributeLocation("in_Position"), 2, 6, 0);
    setAttributeArray(program->attributeLocation("in_LumTexture"), 2, 6, 2);
    setAttributeArray(program->attributeLocation("in_MaskTexture"), 2, 6, 4);
    setDrawArrays(4, GL_TRIANGLE_STRIP);
    glCheckError(__FILE__, __LINE__, 110);
}

void PixelLayer::showBlack()
{
    // Done even when the layer is black already, so that the next picture is sure to be
    // configured.
    uploader = nullptr;
    if (black)
        return;
    decode = DECODE_AS_RGB;
    setLumaFormat(TEXTURE_RGB);
    // Four zero bytes, enough for one texel of RGB as well as for one of chroma.
    constexpr uint32_t texel = 0;
    for (Texture *texture : {lumaTexture.get(), &uTexture, &vTexture})
        texture->setData(1, 1, &texel);
    buildQuad(1);
    black = true;
}

// A plane whose bottom row comes first ends where its data pointer stands.
void PixelLayer::uploadPlane(Texture &texture, const AVFrame &picture, int plane)
{
    const ptrdiff_t lineSize = picture.linesize[plane];
    const uint8_t *start = picture.data[plane];
    // With 1080 rows of -1920 bytes the start moves back by 1079 * 1920 bytes, to the lowest
    // address. The rows then go up in memory as the upload expects, and the flip uniforms tell the
    // program that they are upside down. The height is the texture's own, as chroma planes can
    // have fewer rows.
    if (lineSize < 0)
        start += (texture.size().height() - 1) * lineSize;
    texture.upload(start, int(std::abs(lineSize)));
}

static bool has_full_range(const AVFrame &picture)
{
    // The YUVJ formats mean full range by themselves, even when the picture's range field doesn't
    // say so.
    return picture.color_range == AVCOL_RANGE_JPEG || picture.format == AV_PIX_FMT_YUVJ420P ||
           picture.format == AV_PIX_FMT_YUVJ422P || picture.format == AV_PIX_FMT_YUVJ444P;
}

void PixelLayer::uploadYuvPlanes(const AVFrame &picture)
{
    // Neither the range nor the colour space is part of the layout, so they are set for each
    // picture.
    fullRange = has_full_range(picture);
    bt709 = picture.colorspace == AVCOL_SPC_BT709;
    uploadPlane(*lumaTexture, picture, 0);
    uploadPlane(uTexture, picture, 1);
    uploadPlane(vTexture, picture, 2);
}

void PixelLayer::uploadPackedFrame(const AVFrame &picture)
{
    uploadPlane(*lumaTexture, picture, 0);
}

void PixelLayer::uploadPaletteFrame(const AVFrame &picture)
{
    const ptrdiff_t lineSize = picture.linesize[0];
    const ptrdiff_t width = std::abs(lineSize);
    const uint8_t *indices = picture.data[0];
    if (lineSize < 0)
        indices += (layout.height - 1) * lineSize;
    const auto *palette = reinterpret_cast<const uint32_t *>(picture.data[1]);
    // The padding is looked up as well. Its bytes may be anything, but a palette has 256 entries,
    // so each byte finds one, and buildQuad() leaves those texels out of view.
    std::transform(indices, indices + width * layout.height, paletteBuffer.begin(),
                   [palette](uint8_t index) { return palette[index]; });
    lumaTexture->upload(paletteBuffer.data());
}
