/*
 * Follows a media server's preview texture through its life on a real GL context: a request marks
 * work to do, createRequested and refresh turn it into a texture showing the name, and updateEntry
 * then puts the server's pictures in its place. The steps have to run in that order, and hasNews
 * tells whether any are due.
 */
#include "sceniva/render/batch/media_server_previews.h"

#include "tests/support/gl_context.h"

#include <gtest/gtest.h>

namespace
{

// GL hands over the bottom row first, so the mirroring makes (0, 0) the top left. The size is
// asked of the texture itself, which lets a test check it.
QImage readTexture(GlContext &gl, uint32_t texture)
{
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    GLint width = 0, height = 0;
    gl->glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    gl->glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &height);
    QImage image(width, height, QImage::Format_RGBA8888);
    gl->glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, image.bits());
    return image.mirrored();
}

} // namespace

TEST(MediaServerPreviews, ShowTheServersNameUntilItSendsPictures)
{
    GlContext gl;
    MediaServerPreviews previews;
    // Of these only 3 and 50 get a texture; the others must be taken without an error and yield 0.
    for (const uint32_t server : {0u, 3u, 50u, 51u, 0xffffffffu}) {
        previews.request(server);
    }
    EXPECT_TRUE(previews.hasNews());
    previews.createRequested();
    previews.refresh(gl);
    EXPECT_FALSE(previews.hasNews());
    for (const uint32_t server : {0u, 51u, 0xffffffffu}) {
        EXPECT_EQ(previews.texture(server), 0u) << server;
    }
    EXPECT_NE(previews.texture(50), 0u);
    const uint32_t name = previews.texture(3);
    EXPECT_EQ(readTexture(gl, name).size(), QSize(512, 512));

    QImage picture(320, 240, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.setPixelColor(0, 0, Qt::green); // top left
    previews.updateEntry(gl, 3, picture);   // the first one ends the pause
    EXPECT_EQ(previews.texture(3), 0u);
    for (const QSize size : {QSize(320, 240), QSize(640, 480)}) {
        previews.updateEntry(gl, 3, picture.scaled(size));
        const QImage shown = readTexture(gl, previews.texture(3));
        EXPECT_EQ(shown.size(), size);
        EXPECT_EQ(shown.pixelColor(0, 0), QColor(Qt::green));
        EXPECT_EQ(shown.pixelColor(size.width() - 1, size.height() - 1), QColor(Qt::red));
    }
    EXPECT_TRUE(previews.hasNews()) << "it has stopped sending";
    // An empty picture ends the sending, and the id from before the first picture comes back.
    previews.updateEntry(gl, 3, {});
    EXPECT_FALSE(previews.hasNews());
    EXPECT_EQ(previews.texture(3), name);
    previews.releaseAll(gl);
    EXPECT_EQ(gl.messages.join('\n'), "");
}
