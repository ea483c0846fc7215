/*
 * Checks that the framebuffer functions fail to resolve without a GL context, and that they
 * resolve and work once there is one.
 */
#include "sceniva/render/batch/framebuffer_functions.h"

#include "tests/support/gl_context.h"

#include <gtest/gtest.h>

TEST(FramebufferFunctions, ComeFromTheCurrentContext)
{
    FramebufferFunctions functions;
    EXPECT_FALSE(functions.resolve());
    GlContext gl;
    ASSERT_TRUE(functions.resolve());
    GLuint framebuffer = 0;
    functions.genFramebuffers(1, &framebuffer);
    // A generated name doesn't count as a framebuffer until it has been bound.
    functions.bindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    EXPECT_TRUE(functions.isFramebuffer(framebuffer));
    functions.deleteFramebuffers(1, &framebuffer);
}
