/*
 * Follows pictures from files and icons into OpenGL textures. A file gets its number from
 * requestTexture at once, but its texture comes with the next loadPendingTextures; until then, and
 * after a failure, texture() gives 0. destroyTextures drops the OpenGL objects and keeps the
 * numbers, so that another load brings the pictures back. Icons need no request, as texture()
 * makes them when asked. Texture arrays are filled layer by layer and refuse pictures of another
 * size. Failures are read from the captured log, and textures are checked by reading texels back.
 */
#include <gtest/gtest.h>

#include "engine/personality/icons/icons.h"
#include "engine/show/settings/own_files.h"
#include "sceniva/render/textures/icon_texture.h"
#include "sceniva/render/textures/texture_array.h"
#include "sceniva/render/textures/texture_store.h"
#include "tests/support/data_directory.h"
#include "tests/support/gl_context.h"
#include "tests/support/log_capture.h"

#include <QImage>

namespace
{

// QImage::save makes no folders, so the one in the name has to exist already.
QString saveImage(const DataDirectory &data, const char *name, int size, Qt::GlobalColor colour)
{
    QImage image(size, size, QImage::Format_RGB32);
    image.fill(colour);
    image.save(data.path(name));
    return data.path(name);
}

// The bottom left texel of what is bound.
QRgb firstTexel(GlContext &gl, uint32_t texture)
{
    GLint width = 0, height = 0;
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    gl->glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    gl->glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &height);
    // Four bytes to a texel keep the rows aligned, so nothing is padded: 8 by 8 texels take 256
    // bytes.
    std::vector<uint8_t> texels(size_t(width * height * 4));
    gl->glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, texels.data());
    // A texture without an image has width 0 and gives 0, which is transparent black.
    return texels.empty() ? 0 : qRgba(texels[0], texels[1], texels[2], texels[3]);
}

} // namespace

TEST(TextureStore, NumbersFilesAndKeepsTheirNumbersOverAReset)
{
    DataDirectory data;
    LogCapture log;
    GlContext gl;
    TextureStore store;
    const QString red = saveImage(data, "red.png", 8, Qt::red),
                  green = saveImage(data, "green.png", 8, Qt::green);
    // Files are numbered from 31 on, because 1 to 30 belong to the store's own textures, which the
    // loop below goes through.
    EXPECT_EQ(store.requestTexture(red), 31u);
    EXPECT_EQ(store.requestTexture(green), 32u);
    EXPECT_EQ(store.texture(31, gl), 0u); // not loaded yet
    store.loadPendingTextures(gl);
    EXPECT_EQ(firstTexel(gl, store.texture(31, gl)), qRgb(255, 0, 0));
    EXPECT_EQ(store.requestTexture(red), 31u);

    store.destroyTextures(gl);
    EXPECT_EQ(store.texture(31, gl), 0u);
    // Just the green file is requested again, yet the load below has to bring back 31 too.
    EXPECT_EQ(store.requestTexture(green), 32u);
    store.loadPendingTextures(gl);
    EXPECT_EQ(firstTexel(gl, store.texture(31, gl)), qRgb(255, 0, 0));
    EXPECT_EQ(firstTexel(gl, store.texture(32, gl)), qRgb(0, 255, 0));
    EXPECT_EQ(firstTexel(gl, store.texture(TEXTURE_RED, gl)), qRgb(255, 0, 0));
    for (uint32_t number = 1; number <= 30; number++)
        EXPECT_EQ(store.texture(number, gl) != 0, number != 5) << number;
    EXPECT_EQ(store.texture(33, gl), 0u);

    store.destroyTextures(gl);
    EXPECT_EQ(log.lines().join('\n'), "");
    EXPECT_EQ(gl.messages.join('\n'), "");
}

TEST(TextureStore, AMissingFileOrIconLeavesItsNumberEmpty)
{
    DataDirectory data;
    LogCapture log;
    GlContext gl;
    TextureStore store;
    const uint32_t number = store.requestTexture("nowhere.png");
    store.loadPendingTextures(gl);
    EXPECT_EQ(store.texture(number, gl), 0u);
    // Asked twice, but the log below has one line for it, so a failed icon must not be reported
    // again. 0x0AFFFFFF is the 184549375 of that line.
    EXPECT_EQ(store.texture(0x0AFFFFFF, gl), 0u);
    EXPECT_EQ(store.texture(0x0AFFFFFF, gl), 0u);
    EXPECT_EQ(log.lines().join('\n'), "Failed to load texture file : nowhere.png, icon number: 31\n"
                                      "Vis: Can not create texture for icon 184549375");
    store.destroyTextures(gl);
}

// Each show has a place of its own for what came with it.
TEST(TextureStore, APictureOfThePastShowIsMissedByNobody)
{
    DataDirectory data;
    // The empty file comes first for the sake of its folder; the picture then replaces it.
    data.write("show/past.console/bitmaps/logo.png", {});
    saveImage(data, "show/past.console/bitmaps/logo.png", 8, Qt::red);
    const QString logo = data.path("show/bitmaps/logo.png");
    LogCapture log;
    GlContext gl;
    TextureStore store;
    // Destroying before loading makes the store read the file anew, under the show that is in use
    // at that moment.
    const auto load = [&] {
        const uint32_t number = store.requestTexture(logo);
        store.destroyTextures(gl);
        store.loadPendingTextures(gl);
        return firstTexel(gl, store.texture(number, gl));
    };
    // The picture lies in show/past.console/bitmaps, but is requested as show/bitmaps/logo.png. It
    // can be found while past.shw is the show in use.
    own_files_use(data.path("show/past.shw"));
    EXPECT_EQ(load(), qRgb(255, 0, 0));

    // The store still knows the number of the logo, which this show doesn't have. Loading without
    // a new request has to pass over it in silence.
    own_files_use(data.path("show/next.shw"));
    store.destroyTextures(gl);
    store.loadPendingTextures(gl);
    EXPECT_EQ(log.lines().join('\n'), "");

    own_files_use(data.path("show/past.shw"));
    EXPECT_EQ(load(), qRgb(255, 0, 0));
    store.destroyTextures(gl);
}

TEST(TextureStore, MakesIconTexturesOnFirstUse)
{
    DataDirectory data;
    GlContext gl;
    TextureStore store;
    const uint32_t gobo = icon_id_of(0x0A, 5); // a square
    icon_get(gobo);
    const uint32_t texture = store.texture(gobo, gl);
    EXPECT_NE(texture, 0u);
    // The same name again means that the icon wasn't uploaded a second time.
    EXPECT_EQ(store.texture(gobo, gl), texture);
    EXPECT_EQ(qAlpha(firstTexel(gl, texture)), 0);
    store.destroyTextures(gl);
}

TEST(IconTexture, BlackPartsBecomeTransparent)
{
    QImage icon(36, 20, QImage::Format_ARGB32);
    // The colours count by weight: red 20 has a qGray of 6 and vanishes, green 16 has one of 8 and
    // stays. A bright colour keeps the alpha it came with.
    const struct {
        QRgb colour;
        int alpha;
    } cases[] = {
        {qRgb(0, 0, 0), 0}, {qRgb(20, 0, 0), 0}, {qRgb(0, 16, 0), 255}, {qRgba(255, 255, 255, 90), 90}};
    for (const auto &[colour, alpha] : cases) {
        icon.fill(colour);
        const QImage texture = iconTextureImage(icon);
        EXPECT_EQ(texture.size(), QSize(32, 16));
        EXPECT_NEAR(qAlpha(texture.pixel(5, 5)), alpha, 1) << std::hex << colour;
    }
    EXPECT_TRUE(iconTextureImage({}).isNull());
}

TEST(TextureArray, TakesLayersOfItsOwnSizeOnly)
{
    DataDirectory data;
    LogCapture log;
    GlContext gl;
    TextureArray lenses(LENS_LAYERS, {LENS_IMAGE_SIZE, LENS_IMAGE_SIZE});
    lenses.create(gl, GL_RGBA);
    loadBeamTextureLayers(gl, lenses);
    EXPECT_EQ(log.lines().join('\n'), ""); // all images are there and have the size

    // The rings of a set add up to the spot.
    gl->glBindTexture(GL_TEXTURE_2D_ARRAY, lenses.texture());
    constexpr size_t LAYER = size_t(LENS_IMAGE_SIZE) * LENS_IMAGE_SIZE * 4;
    std::vector<uint8_t> texels(LAYER * LENS_LAYERS);
    gl->glGetTexImage(GL_TEXTURE_2D_ARRAY, 0, GL_RGBA, GL_UNSIGNED_BYTE, texels.data());
    // Layer 0 is the spot; the sets are layers 1 to 4, 5 to 7, and 8 to 9.
    for (const auto &[first, last] : {std::pair(1, 4), std::pair(5, 7), std::pair(8, 9)}) {
        // Starts at the alpha byte of the first texel and takes every 97th texel. As 97 doesn't
        // divide the width of 512, the columns shift from row to row.
        for (size_t texel = 3; texel < LAYER; texel += 4 * 97) {
            int sum = 0;
            for (int layer = first; layer <= last; layer++)
                sum += texels[LAYER * size_t(layer) + texel];
            // Each layer is rounded to whole bytes by itself, so a sum may be off by a little.
            ASSERT_NEAR(sum, texels[texel], 2) << first << " " << texel;
        }
    }

    const QString small = saveImage(data, "small.png", 256, Qt::white);
    lenses.loadLayer(gl, 0, small);
    lenses.loadLayer(gl, 1, "nowhere.png");
    EXPECT_EQ(log.lines().join('\n'), "Image " + small +
                                          " is wrong size for texture array, should be 512x512\n" +
                                          "Could not load nowhere.png for level 1.");
    lenses.destroy(gl);
    EXPECT_EQ(gl.messages.join('\n'), "");
}
