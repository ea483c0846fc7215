/*
 * Creates and deletes two-dimensional textures through whichever OpenGL context is current, so
 * both calls need one.
 */
#include "media/src/render/gl/texture_pool.h"

#include "media/src/render/gl/gl_check.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>

GLuint TexturePool::createTexture(const TextureFormat &format, int width, int height)
{
    QOpenGLFunctions *gl = QOpenGLContext::currentContext()->functions();
    GLuint id = 0;
    gl->glGenTextures(1, &id);
    gl->glBindTexture(GL_TEXTURE_2D, id);
    // The null pointer reserves storage without filling it, so the texels are undefined until
    // something is uploaded.
    gl->glTexImage2D(GL_TEXTURE_2D, 0, format.internalFormat, width, height, 0, format.pixelFormat,
                     format.type, nullptr);
    glCheckError(__FILE__, __LINE__, 310);
    return id;
}

void TexturePool::deleteTexture(const GLuint *id)
{
    QOpenGLContext::currentContext()->functions()->glDeleteTextures(1, id);
    glCheckError(__FILE__, __LINE__, 320);
}
