// Textures, framebuffers and meshes in the few forms that the pictures need.
#pragma once

#include "sceniva/render/mesh/mesh_store.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QSize>
#include <cstdint>
#include <initializer_list>
#include <stdexcept>

using Gl = QOpenGLFunctions_3_3_Core;

// Leaves the new texture bound, so a caller can go on setting its parameters.
inline uint32_t makeTexture(Gl *gl, uint32_t format, QSize size, int filter = GL_NEAREST)
{
    const bool depth = format == GL_DEPTH_COMPONENT32;
    const bool ids = format == GL_RGBA8UI;
    uint32_t name = 0;
    gl->glGenTextures(1, &name);
    gl->glBindTexture(GL_TEXTURE_2D, name);
    // Even without data, format and type must suit the internal format: integer textures demand an
    // integer format and depth textures a depth format, or the call fails.
    gl->glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), size.width(), size.height(), 0,
                     depth ? GL_DEPTH_COMPONENT
                     : ids ? GL_RGBA_INTEGER
                           : GL_RGBA,
                     depth ? GL_UNSIGNED_INT : GL_UNSIGNED_BYTE, nullptr);
    for (const uint32_t wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) {
        gl->glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
    }
    for (const uint32_t which : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) {
        gl->glTexParameteri(GL_TEXTURE_2D, which, filter);
    }
    return name;
}

// Attaches the colours in the order of the list, which thus fixes the output numbers of the
// shaders. There is room for eight, a depth of 0 means none, and the new framebuffer stays bound.
inline uint32_t makeFramebuffer(Gl *gl, std::initializer_list<uint32_t> colours, uint32_t depth = 0)
{
    uint32_t name = 0;
    gl->glGenFramebuffers(1, &name);
    gl->glBindFramebuffer(GL_FRAMEBUFFER, name);
    uint32_t buffers[8];
    int count = 0;
    for (const uint32_t texture : colours) {
        buffers[count] = GL_COLOR_ATTACHMENT0 + uint32_t(count);
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, buffers[count++], GL_TEXTURE_2D, texture, 0);
    }
    if (depth) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    }
    // By default only attachment 0 receives output, so the others must be named. An empty list
    // turns colour output off for a depth-only target.
    gl->glDrawBuffers(count, buffers);
    if (gl->glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        throw std::runtime_error("incomplete framebuffer");
    }
    return name;
}

// Into the bound vertex array.
inline void loadMeshes(Gl *gl, MeshStore &meshes)
{
    meshes.createBuffers(false);
    meshes.upload();
    const int counts[] = {3, 2, 3};
    const size_t offsets[] = {offsetof(MeshVertex, position), offsetof(MeshVertex, texCoord),
                              offsetof(MeshVertex, normal)};
    // Attributes 0, 1 and 2 are position, texture coordinate and normal. Each pointer refers to
    // the array buffer bound at this moment, so the upload has to come first.
    for (uint32_t i = 0; i < 3; i++) {
        gl->glVertexAttribPointer(i, counts[i], GL_FLOAT, GL_TRUE, sizeof(MeshVertex),
                                  reinterpret_cast<const void *>(offsets[i]));
        gl->glEnableVertexAttribArray(i);
    }
}
