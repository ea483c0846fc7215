/*
 * Keeps one GL_TEXTURE_2D_ARRAY in which each layer holds an image of the same size. create
 * allocates the storage of all layers at once, loadBeamTextureLayers binds the array and has
 * loadLayer fill it image by image, and destroy gives it back. The array has to be created before
 * layers are loaded, because loadLayer writes into whatever array is bound.
 */
#include "sceniva/render/textures/texture_array.h"

#include "engine/foundation/host/host.h"

#include <QImage>
#include <QOpenGLFunctions_3_3_Core>

TextureArray::~TextureArray()
{
    if (name) {
        host_log_file_error("TextureArray destructor called before destroy().");
    }
}

void TextureArray::create(QOpenGLFunctions_3_3_Core *gl, uint32_t internalFormat)
{
    gl->glGenTextures(1, &name);
    gl->glBindTexture(GL_TEXTURE_2D_ARRAY, name);
    gl->glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GLint(internalFormat), size.width(), size.height(), layers, 0,
                     GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    // Only level 0 exists. OpenGL's default filter for minifying reads mipmaps, and without them
    // the texture would be incomplete and sample as black.
    gl->glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl->glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl->glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl->glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    gl->glBindTexture(GL_TEXTURE_2D_ARRAY, 0);
}

void TextureArray::loadLayer(QOpenGLFunctions_3_3_Core *gl, int layer, const QString &path)
{
    // OpenGL's first row is the bottom one. Lenses are blended as images whose colours hold their alpha: what
    // is transparent must be black, or each ring of a lens lights all of it.
    const QImage image = QImage(path).convertToFormat(QImage::Format_RGBA8888_Premultiplied).mirrored();
    // A file that can't be read gives a null image, which stays null through the conversion and
    // the mirroring, so one test after both is enough.
    if (image.isNull()) {
        host_log_file_error("Could not load %s for level %i.", path.toLocal8Bit().constData(), layer);
        return;
    }
    if (image.size() != size) {
        host_log_file_error("Image %s is wrong size for texture array, should be %ix%i",
                            path.toLocal8Bit().constData(), size.width(), size.height());
        return;
    }
    // Replaces one slice at depth `layer`. With four bytes a pixel the rows have no padding, which
    // suits OpenGL's default unpack alignment.
    gl->glTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, 0, 0, layer, size.width(), size.height(), 1, GL_RGBA,
                        GL_UNSIGNED_BYTE, image.constBits());
}

void TextureArray::destroy(QOpenGLFunctions_3_3_Core *gl)
{
    if (name) {
        gl->glDeleteTextures(1, &name);
        name = 0;
    }
}

void loadBeamTextureLayers(QOpenGLFunctions_3_3_Core *gl, TextureArray &lenses)
{
    // The place in this list is the layer: 0 the spot, 1 to 4, 5 to 7 and 8 to 9 the rings, 10
    // white. Another order would give lenses the wrong image.
    static const char *const LAYERS[LENS_LAYERS] = {
        ":/HiResSpot.png",   ":/BeamRing4-1.png", ":/BeamRing4-2.png",  ":/BeamRing4-3.png",
        ":/BeamRing4-4.png", ":/BeamRing3-1.png", ":/BeamRing3-2.png",  ":/BeamRing3-3.png",
        ":/BeamRing2-1.png", ":/BeamRing2-2.png", ":/WhiteForLens.png",
    };
    gl->glBindTexture(GL_TEXTURE_2D_ARRAY, lenses.texture());
    for (int layer = 0; layer < LENS_LAYERS; layer++) {
        lenses.loadLayer(gl, layer, LAYERS[layer]);
    }
    gl->glBindTexture(GL_TEXTURE_2D_ARRAY, 0);
}
