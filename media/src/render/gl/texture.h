#pragma once

#include "media/src/base/layer_context.h"

#include <QOpenGLFunctions_3_2_Core>
#include <QSize>

class QImage;
class QOpenGLShaderProgram;

// How pixels lie in memory, and what OpenGL makes of them.
struct TextureFormat {
    GLint internalFormat;
    GLenum pixelFormat;
    GLenum type;
    float borderValue = 0; // the grey round the picture
};

constexpr TextureFormat TEXTURE_RGBA = {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
constexpr TextureFormat TEXTURE_BGRA = {GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE}; // a QImage's Format_ARGB32
constexpr TextureFormat TEXTURE_LUMA = {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
constexpr TextureFormat TEXTURE_CHROMA = {GL_R8, GL_RED, GL_UNSIGNED_BYTE, 0.5f};
constexpr TextureFormat TEXTURE_RGB = {GL_RGBA8, GL_RGB, GL_UNSIGNED_BYTE};
constexpr TextureFormat TEXTURE_BGR = {GL_RGBA8, GL_BGR, GL_UNSIGNED_BYTE};
constexpr TextureFormat TEXTURE_RGBA4 = {GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4};

const TextureFormat &textureFormatFor(GLint internalFormat); // TEXTURE_RGBA for those not listed
int texelBytes(const TextureFormat &format);

// One texture in one of the units that a program's samplers read. It makes its layer's context current,
// since masks are loaded at any time.
class Texture : protected QOpenGLFunctions_3_2_Core
{
public:
    // Empty until the first resize. The program has to be bound.
    Texture(const LayerContext &context, const char *name, const TextureFormat &format, bool nearest,
            bool clampToEdge, QOpenGLShaderProgram *program, const char *sampler, int unitIndex);
    // Takes over a texture that exists, such as a frame buffer's, and deletes it in the end.
    Texture(const LayerContext &context, const char *name, GLuint existing, bool nearest, bool clampToEdge,
            QOpenGLShaderProgram *program, const char *sampler, int unitIndex);
    ~Texture() override;
    Texture(const Texture &) = delete;
    Texture &operator=(const Texture &) = delete;

    void makeCurrent() const;
    void release();
    void resize(int newWidth, int newHeight); // loses what it held
    void resize(QSize size) { resize(size.width(), size.height()); }
    void bind();

    // Rows of `lineSize` bytes. Without it they are padded to multiples of 4, as those of a QImage.
    void upload(const void *pixels, int lineSize = 0);
    void setData(int newWidth, int newHeight, const void *pixels);
    void setImage(QImage &image); // of 32 bits a pixel. Its alpha is inverted
    void clear();                 // one transparent texel

    void setMask(const QImage &mask); // `mask` is as readMaskImage gives it. A null image masks nothing

    QSize size() const { return {width, height}; }

private:
    Texture(const LayerContext &context, const char *name, const TextureFormat &format, GLuint existing,
            bool nearest, bool clampToEdge, int unitIndex);

    TextureFormat format;
    GLuint id = 0;
    int width = 0;
    int height = 0;
    GLenum unit;
    bool clampToEdge;
    GLint filter;
    LayerContext layer;
};
