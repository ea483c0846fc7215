/*
 * Maps the numbers that callers keep to OpenGL textures. requestTexture only hands out a number
 * and queues the file; loadPendingTextures later takes the queue apart on the render thread, and
 * texture looks up the result. Icons skip the queue and are made at their first look-up. After
 * destroyTextures the queue is filled again from the list of known files, so the same numbers lead
 * to new textures. The mutex covers the queue and the file lists, but not the map of OpenGL names.
 */
#include "sceniva/render/textures/texture_store.h"

#include "engine/foundation/host/host.h"
#include "engine/show/settings/own_files.h"
#include "sceniva/render/textures/icon_texture.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/icon_image.h"

#include <QFileInfo>
#include <QImage>
#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>
#include <iterator>
#include <vector>

namespace
{

// These numbers have to stay below FIRST_FILE, or requestTexture would give them out again. 5 has
// no image, so texture answers 0 for it.
const std::pair<uint32_t, const char *> BUILTIN_TEXTURES[] = {
    {TEXTURE_SPOT, ":/HiResSpot.png"},
    {TEXTURE_WASH, ":/HiResWash.png"},
    {TEXTURE_BEAM, ":/HiResBeam.png"},
    {TEXTURE_TRANSPARENT, ":/TransBack.png"},
    {6, ":/BeamRing4-1.png"},
    {7, ":/BeamRing4-2.png"},
    {8, ":/BeamRing4-3.png"},
    {9, ":/BeamRing4-4.png"},
    {10, ":/BeamRing3-1.png"},
    {11, ":/BeamRing3-2.png"},
    {12, ":/BeamRing3-3.png"},
    {13, ":/BeamRing2-1.png"},
    {14, ":/BeamRing2-2.png"},
    {17, ":/images/wallbofr.png"},
    {TEXTURE_WALL_BACK, ":/images/wallback.png"},
    {18, ":/images/wallside.png"},
    {16, ":/images/walltop.png"},
    {19, ":/colours/black.png"},
    {20, ":/colours/grey05.png"},
    {21, ":/colours/grey10.png"},
    {22, ":/colours/grey15.png"},
    {23, ":/colours/grey20.png"},
    {24, ":/colours/grey60.png"},
    {25, ":/colours/grey80.png"},
    {26, ":/colours/white.png"},
    {TEXTURE_RED, ":/colours/red.png"},
    {28, ":/colours/orange.png"},
    {TEXTURE_GREEN, ":/colours/green.png"},
    {TEXTURE_BLUE, ":/colours/datumblue.png"},
};

// Expects four bytes a pixel in the order RGBA, since the upload names that layout whatever the
// image says. The new texture stays bound to GL_TEXTURE_2D.
uint32_t uploadImage(QOpenGLFunctions_3_3_Core *gl, const QImage &image, uint32_t format)
{
    uint32_t name = 0;
    gl->glGenTextures(1, &name);
    gl->glBindTexture(GL_TEXTURE_2D, name);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    gl->glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), image.width(), image.height(), 0, GL_RGBA,
                     GL_UNSIGNED_BYTE, image.constBits());
    // The minifying filter set above reads mipmaps, so the texture is complete only after this.
    gl->glGenerateMipmap(GL_TEXTURE_2D);
    return name;
}

uint32_t makeIconTexture(QOpenGLFunctions_3_3_Core *gl, uint32_t icon, uint32_t format)
{
    const QImage image = iconTextureImage(vis_icon_image(int(icon)));
    if (image.isNull()) {
        host_log_file_error("Vis: Can not create texture for icon %i", int(icon));
        vis_want_icon(icon); // all textures are made anew when it comes
        return 0;
    }
    return uploadImage(gl, image, format);
}

} // namespace

TextureStore::TextureStore() : format(GL_RGBA) {}

TextureStore::~TextureStore()
{
    if (!textures.empty()) {
        host_log_file_error("Texture Store deleted before textures were destroyed");
    }
}

uint32_t TextureStore::requestTexture(const QString &path)
{
    QMutexLocker lock(&mutex);
    // A path gets into `numbers` when loadPendingTextures takes it from the queue. Asked for again
    // before that, it is queued under a further number, and both numbers get a texture.
    const auto known = numbers.constFind(path);
    if (known != numbers.constEnd()) {
        return *known;
    }
    pending.emplace_back(nextFile, path);
    return nextFile++;
}

bool TextureStore::hasPendingTextures()
{
    const QMutexLocker lock(&mutex);
    return !pending.empty();
}

// The mutex is free while a file is read, so that look-ups never wait for the disk.
void TextureStore::loadPendingTextures(QOpenGLFunctions_3_3_Core *gl)
{
    for (;;) {
        File file;
        {
            QMutexLocker lock(&mutex);
            if (pending.empty()) {
                return;
            }
            file = std::move(pending.front());
            pending.pop_front();
            // Noted before the file is read: one that fails to load keeps its number, and is tried
            // again after the next destroyTextures if it exists by then.
            numbers.insert(file.second, file.first);
            files[file.first] = file.second;
        }
        loadTextureFile(gl, file);
    }
}

void TextureStore::loadTextureFile(QOpenGLFunctions_3_3_Core *gl, const File &file)
{
    const auto &[number, path] = file;
    // OpenGL's first row is the bottom one.
    const QImage image = QImage(file_in_use(path)).convertToFormat(QImage::Format_RGBA8888).mirrored();
    if (image.isNull()) {
        host_log_file_error("Failed to load texture file : %s, icon number: %i", path.toUtf8().constData(),
                            int(number));
        return;
    }
    // A new number starts with a 0 here, so there is nothing to delete. For one loaded before, the
    // old texture is freed first; a failed load has returned by now and leaves the old one in
    // place.
    uint32_t &name = textures[number];
    if (name) {
        gl->glDeleteTextures(1, &name);
    }
    name = uploadImage(gl, image, format);
}

uint32_t TextureStore::texture(uint32_t number, QOpenGLFunctions_3_3_Core *gl)
{
    const auto known = textures.find(number);
    if (known != textures.end()) {
        return known->second;
    }
    // Files and built-in images come only through the queue. Until then the answer is 0, and no
    // entry is made that would look like a failure.
    if (number < FIRST_ICON) {
        return 0;
    }
    // A missing icon is remembered too: it is looked for, and logged, once.
    return textures[number] = makeIconTexture(gl, number, format);
}

void TextureStore::destroyTextures(QOpenGLFunctions_3_3_Core *gl)
{
    std::vector<uint32_t> names;
    names.reserve(textures.size());
    for (const auto &[number, name] : textures) {
        names.push_back(name);
    }
    // Icons that failed stand in the list as 0, which glDeleteTextures ignores.
    gl->glDeleteTextures(int(names.size()), names.data());
    textures.clear();

    // Render batches keep texture numbers over a reset, so files are loaded under their old numbers.
    QMutexLocker lock(&mutex);
    // Adds the built-in images at the first call; later emplace finds the numbers taken and
    // changes nothing.
    for (const auto &[number, path] : BUILTIN_TEXTURES) {
        files.emplace(number, path);
    }
    // Known files are queued anew below, so their old entries go first. With two resets in a row,
    // number 1 would otherwise wait twice. A file that was asked for but never taken from the
    // queue isn't in `files` and keeps its place.
    std::erase_if(pending, [this](const File &file) { return files.count(file.first); });
    // Files that don't exist belonged to the last show, and are left out without an error.
    std::ranges::copy_if(files, std::back_inserter(pending),
                         [](const File &file) { return QFileInfo::exists(file_in_use(file.second)); });
}
