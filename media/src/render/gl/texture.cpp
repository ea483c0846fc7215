/*
 * Holds one 2D texture, made and deleted through TexturePool, with its size, format, filter and
 * texture unit. resize() replaces the texture by an empty one; setData() does that and then
 * uploads, and setImage(), clear() and setMask() end up there. upload() alone refills the texture
 * that exists, so the pixels must match its size and format. Resizing and releasing switch to the
 * layer's context first, while bind() and upload() work in the current one.
 */
#include "media/src/render/gl/texture.h"

#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/gl/render_context.h"
#include "media/src/render/gl/texture_pool.h"

#include <QImage>
#include <QOpenGLShaderProgram>

const TextureFormat &textureFormatFor(GLint internalFormat)
{
    static constexpr TextureFormat formats[] = {TEXTURE_RGBA, TEXTURE_BGRA, TEXTURE_LUMA, TEXTURE_CHROMA,
                                                TEXTURE_RGBA4};
    for (const TextureFormat &format : formats) {
        // The first entry with this internal format wins, and an unknown one counts as
        // TEXTURE_RGBA.
        if (format.internalFormat == internalFormat)
            return format;
    }
    return formats[0];
}

int texelBytes(const TextureFormat &format)
{
    // Asked first, because the type packs all four channels into 2 bytes whatever the pixel format
    // says.
    if (format.type == GL_UNSIGNED_SHORT_4_4_4_4)
        return 2;
    switch (format.pixelFormat) {
    case GL_RED:
        return 1;
    case GL_RGB:
    case GL_BGR:
        return 3;
    default:
        return 4;
    }
}

Texture::Texture(const LayerContext &context, const char *name, const TextureFormat &format, GLuint existing,
                 bool nearest, bool clampToEdge, int unitIndex)
    : format(format), id(existing), unit(GLenum(GL_TEXTURE0 + unitIndex)), clampToEdge(clampToEdge),
      filter(nearest ? GL_NEAREST : GL_LINEAR), layer(LayerContext::copyNamed(context, name))
{
}

Texture::Texture(const LayerContext &context, const char *name, const TextureFormat &format, bool nearest,
                 bool clampToEdge, QOpenGLShaderProgram *program, const char *sampler, int unitIndex)
    : Texture(context, name, format, 0, nearest, clampToEdge, unitIndex)
{
    initialiseOpenGL(*this, 5);
    // Sets the uniform of the bound program, so the caller must have bound this one. There is no
    // texture until resize().
    program->setUniformValue(sampler, unitIndex);
    glCheckError(__FILE__, __LINE__, 230);
}

Texture::Texture(const LayerContext &context, const char *name, GLuint existing, bool nearest,
                 bool clampToEdge, QOpenGLShaderProgram *program, const char *sampler, int unitIndex)
    : Texture(context, name, TEXTURE_RGBA, existing, nearest, clampToEdge, unitIndex)
{
    initialiseOpenGL(*this, 6);
    // Logs errors that earlier calls left behind as warnings, so that the check at the end reports
    // only what happens here.
    glCheckErrorWarn(__FILE__, __LINE__, 231);
    program->setUniformValue(sampler, unitIndex);
    glBindTexture(GL_TEXTURE_2D, id);
    GLint internalFormat = 0;
    // The size and format of a texture made elsewhere are read back from OpenGL. From now on this
    // object deletes it like its own.
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &height);
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_INTERNAL_FORMAT, &internalFormat);
    this->format = textureFormatFor(internalFormat);
    glCheckError(__FILE__, __LINE__, 235);
}

Texture::~Texture()
{
    release();
}

void Texture::makeCurrent() const
{
    makeContextCurrent(layer);
}

void Texture::release()
{
    // An id of 0 means that there is no texture, so releasing twice does no harm.
    if (id == 0)
        return;
    makeCurrent();
    TexturePool::deleteTexture(&id);
    id = 0;
}

void Texture::resize(int newWidth, int newHeight)
{
    // release() switches the context only if there is a texture to delete, but making the new one
    // needs it too.
    makeCurrent();
    release();
    width = newWidth;
    height = newHeight;
    id = TexturePool::createTexture(format, width, height);

    // The settings below go to the texture that is bound, so createTexture has to leave the new
    // one bound.
    const GLint wrap = clampToEdge ? GL_CLAMP_TO_EDGE : GL_CLAMP_TO_BORDER;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
    if (clampToEdge) {
        glCheckError(__FILE__, __LINE__, 260);
    } else {
        const float grey = format.borderValue;
        const float border[] = {grey, grey, grey, 255};
        glTexParameterfv(GL_TEXTURE_2D, GL_TEXTURE_BORDER_COLOR, border);
        glCheckError(__FILE__, __LINE__, 250);
    }
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
}

void Texture::bind()
{
    glActiveTexture(unit);
    glBindTexture(GL_TEXTURE_2D, id);
}

// OpenGL knows the length of a row only as whole texels, rounded up to this many bytes. Decoders pad the rows
// of some formats to 4 bytes, and those of others not at all: with 4 for both, a raw picture of odd width
// shears and is read past its end, with 1 a padded one of 24 bits shears.
static int unpack_alignment(int line_size, int texel_bytes)
{
    // The bytes of a row's whole texels. A 24-bit row of 304 bytes holds 101 texels, 303 bytes,
    // which rounded up to 4 give 304: the alignment is 4. A row of 101 one-byte texels fits
    // neither 4 nor 2, so it gets 1.
    const int texels = line_size / texel_bytes * texel_bytes;
    for (const int alignment : {4, 2}) {
        if ((texels + alignment - 1) / alignment * alignment == line_size)
            return alignment;
    }
    return 1;
}

void Texture::upload(const void *pixels, int lineSize)
{
    glBindTexture(GL_TEXTURE_2D, id);
    // A line size of 0 means rows of just the texture's width, padded to 4 bytes as OpenGL expects
    // by default.
    if (lineSize != 0) {
        glPixelStorei(GL_UNPACK_ALIGNMENT, unpack_alignment(lineSize, texelBytes(format)));
        glPixelStorei(GL_UNPACK_ROW_LENGTH, lineSize / texelBytes(format));
    }
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, format.pixelFormat, format.type, pixels);
    if (lineSize != 0) {
        // These settings belong to the context and not to the texture, so the defaults are put
        // back for the next upload.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    }
    glCheckError(__FILE__, __LINE__, 240);
}

void Texture::setData(int newWidth, int newHeight, const void *pixels)
{
    resize(newWidth, newHeight);
    upload(pixels);
}

void Texture::setImage(QImage &image)
{
    // Alpha is turned round in the caller's own image: 255 becomes 0. This counts on 4 bytes per
    // pixel with alpha last.
    if (image.hasAlphaChannel()) {
        for (int y = 0; y < image.height(); ++y) {
            uchar *row = image.scanLine(y);
            for (int x = 0; x < image.width(); ++x)
                row[x * 4 + 3] ^= 0xff;
        }
    }
    // No line size is needed, as QImage pads its rows to 4 bytes too.
    setData(image.width(), image.height(), image.constBits());
}

void Texture::clear()
{
    // Four bytes are enough for one texel of any format, as texelBytes() returns at most 4.
    constexpr uchar transparent[4] = {};
    setData(1, 1, transparent);
}

void Texture::setMask(const QImage &mask)
{
    // setImage() changes the pixels it gets. QImage separates the copy at the first write, so the
    // caller's mask stays as it was.
    if (QImage copy = mask; !copy.isNull()) {
        setImage(copy);
        return;
    }
    // An invalid mask still leaves a texture of one texel, so bind() doesn't go on using the
    // previous mask.
    clear();
    if (Logger::isEnabled(LEVEL_WARNING))
        logPrintf(LEVEL_WARNING, layer.id, "Mask was invalid, no mask loaded.");
}
