// The framebuffer calls of an OpenGL context, for code that can't rely on version 3.
#pragma once

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>

struct FramebufferFunctions {
    bool ok = false;
    PFNGLFRAMEBUFFERTEXTURE2DPROC framebufferTexture2D = nullptr;
    PFNGLGENFRAMEBUFFERSPROC genFramebuffers = nullptr;
    PFNGLDELETEFRAMEBUFFERSPROC deleteFramebuffers = nullptr;
    PFNGLBINDFRAMEBUFFERPROC bindFramebuffer = nullptr;
    PFNGLISFRAMEBUFFERPROC isFramebuffer = nullptr;
    PFNGLBLITFRAMEBUFFERPROC blitFramebuffer = nullptr;

    // Takes the functions from the current context. False, with a log line each, when some are missing.
    bool resolve();
};
