/*
 * Manages the GL objects of a blur's two render targets. Creating makes names and attachments but
 * no storage, so a resize has to follow before drawing. Destroying has to come before the
 * destructor.
 */
#include "sceniva/render/frame/blur_data.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/frame/gl_textures.h"

#include <QOpenGLFunctions_3_3_Core>

BlurData::~BlurData()
{
    // There is no GL interface here to delete with, so names that are left can only be reported.
    if (framebuffers[0] || framebuffers[1] || textures[0] || textures[1]) {
        host_log_file_error("Failed to delete BlurData resources before destruction");
    }
}

void BlurData::create(QOpenGLFunctions_3_3_Core *gl)
{
    gl->glGenFramebuffers(2, framebuffers);
    for (int i = 0; i < 2; i++) {
        textures[i] = createTexture2D(gl, GL_LINEAR);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[i]);
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, textures[i], 0);
    }
    gl->glBindFramebuffer(GL_FRAMEBUFFER, 0);
    size = {-1, -1}; // the next resize allocates
}

void BlurData::resize(QOpenGLFunctions_3_3_Core *gl, QSize newSize)
{
    if (size == newSize) {
        return;
    }
    size = newSize;
    // The texture names stay the same, so the framebuffers keep their attachments.
    for (const uint32_t texture : textures) {
        allocateTexture2D(gl, texture, {internalFormat, GL_RGBA, GL_BYTE}, size);
    }
}

void BlurData::destroy(QOpenGLFunctions_3_3_Core *gl)
{
    if (framebuffers[0] || framebuffers[1]) {
        gl->glDeleteFramebuffers(2, framebuffers);
        // Zeros make a second call harmless and keep the destructor quiet.
        framebuffers[0] = framebuffers[1] = 0;
    }
    if (textures[0] || textures[1]) {
        gl->glDeleteTextures(2, textures);
        textures[0] = textures[1] = 0;
    }
    size = {-1, -1};
}
