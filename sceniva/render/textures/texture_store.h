// The textures of a render worker, under numbers that render batches keep:
//   1 to 30          images that come with the program
//   from 31          image files, numbered when somebody asks for them
//   from 0x01000000  icons of the engine, by their icon id
// 0 is no texture. The images that come with the program are there after the first destroyTextures and
// loadPendingTextures.
//
// Any thread may ask for a file's number. All else belongs to the render thread with its context current.
#pragma once

#include <QHash>
#include <QMutex>
#include <QString>
#include <cstdint>
#include <deque>
#include <map>
#include <utility>

class QOpenGLFunctions_3_3_Core;

enum BuiltinTexture : uint32_t {
    TEXTURE_SPOT = 1,
    TEXTURE_WASH = 2,
    TEXTURE_BEAM = 3,
    TEXTURE_TRANSPARENT = 4,
    TEXTURE_WALL_BACK = 15,
    TEXTURE_GREY15 = 22,
    TEXTURE_GREY20 = 23,
    TEXTURE_GREY60 = 24,
    TEXTURE_RED = 27,
    TEXTURE_GREEN = 29,
    TEXTURE_BLUE = 30,
};

class TextureStore
{
public:
    static constexpr uint32_t FIRST_FILE = 31;
    static constexpr uint32_t FIRST_ICON = 0x01000000;

    TextureStore();
    ~TextureStore(); // complains about textures that were not destroyed

    void setTextureFormat(uint32_t internalFormat) { format = internalFormat; }

    uint32_t requestTexture(const QString &path); // any thread
    bool hasPendingTextures();

    void loadPendingTextures(QOpenGLFunctions_3_3_Core *gl);
    uint32_t texture(uint32_t number, QOpenGLFunctions_3_3_Core *gl); // the GL name; 0 when there is none

    // Every number stays good: its image is loaded again with the next loadPendingTextures.
    void destroyTextures(QOpenGLFunctions_3_3_Core *gl);

private:
    using File = std::pair<uint32_t, QString>;

    void loadTextureFile(QOpenGLFunctions_3_3_Core *gl, const File &file);

    std::map<uint32_t, uint32_t> textures; // number to GL name; 0: it failed
    uint32_t format;

    QMutex mutex; // guards what follows
    std::deque<File> pending;
    QHash<QString, uint32_t> numbers;
    std::map<uint32_t, QString> files; // every file that was ever taken from the queue
    uint32_t nextFile = FIRST_FILE;
};
