// Two textures of one size, each with a framebuffer, that a blur writes in turn.
//
// All but the constructor needs the context that owns them.
#pragma once

#include <QSize>
#include <cstdint>

class QOpenGLFunctions_3_3_Core;

class BlurData
{
public:
    explicit BlurData(uint32_t internalFormat) : internalFormat(internalFormat) {}
    ~BlurData(); // complains about what was not destroyed

    void create(QOpenGLFunctions_3_3_Core *gl);
    void resize(QOpenGLFunctions_3_3_Core *gl, QSize newSize);
    void destroy(QOpenGLFunctions_3_3_Core *gl);

    QSize size{1, 1}; // of textures that were not allocated yet too
    uint32_t framebuffers[2] = {};
    uint32_t textures[2] = {};

private:
    uint32_t internalFormat;
};
