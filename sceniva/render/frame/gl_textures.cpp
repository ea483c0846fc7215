/*
 * Creates, sizes and binds the textures that frames are drawn into. createTexture2D gives a name
 * and its parameters but no storage, which allocateTexture2D adds and may replace later for a new
 * size. Both leave the active unit without a 2D texture, so callers have to bind theirs again.
 */
#include "sceniva/render/frame/gl_textures.h"

#include "engine/foundation/host/host.h"

#include <QOpenGLFunctions_3_3_Core>

void setTextureParameters(QOpenGLFunctions_3_3_Core *gl, uint32_t texture, int filter)
{
    if (texture == 0) {
        host_log_file_error("Can't initialise texture 0");
    }
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // Serves both directions, so it has to be GL_NEAREST or GL_LINEAR: magnification takes no
    // mipmap filter.
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl->glBindTexture(GL_TEXTURE_2D, 0);
}

uint32_t createTexture2D(QOpenGLFunctions_3_3_Core *gl, int filter)
{
    uint32_t texture = 0;
    gl->glGenTextures(1, &texture);
    setTextureParameters(gl, texture, filter);
    return texture;
}

void allocateTexture2D(QOpenGLFunctions_3_3_Core *gl, uint32_t texture, const TextureFormat &format,
                       QSize size)
{
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    // Null reserves storage without filling it, so the content is undefined until something is
    // drawn or cleared.
    gl->glTexImage2D(GL_TEXTURE_2D, 0, GLint(format.internalFormat), size.width(), size.height(), 0,
                     format.format, format.type, nullptr);
    gl->glBindTexture(GL_TEXTURE_2D, 0);
}

void bindTextureUnit(QOpenGLFunctions_3_3_Core *gl, uint32_t unit, uint32_t target, uint32_t texture)
{
    gl->glActiveTexture(GL_TEXTURE0 + unit);
    gl->glBindTexture(target, texture);
    gl->glActiveTexture(GL_TEXTURE0);
}
