// Textures with what the media servers of the show send now, for items that show their output. A server
// without a picture has its name there.
//
// Image batches ask on the prepare thread. All else belongs to the render thread with its context current.
#pragma once

#include <QElapsedTimer>
#include <QImage>
#include <QMutex>
#include <QSize>
#include <cstdint>
#include <map>
#include <vector>

class QOpenGLFunctions_3_3_Core;

class MediaServerPreviews
{
public:
    MediaServerPreviews();
    ~MediaServerPreviews(); // complains about textures that were not released

    void setStreaming(bool on) { streaming = on; } // off: names only
    void setPlaceholderFormat(uint32_t internalFormat) { placeholderFormat = internalFormat; }

    void request(uint32_t server); // from 1; prepare thread

    // Whether refresh would show something else. It also asks the servers to go on, in place of a frame that
    // isn't drawn.
    bool hasNews();

    // Call these once a frame, in this order.
    void createRequested();
    void refresh(QOpenGLFunctions_3_3_Core *gl);

    // What refresh does for one server: shows the picture, or the server's name when there is none.
    void updateEntry(QOpenGLFunctions_3_3_Core *gl, uint32_t server, const QImage &picture);

    uint32_t texture(uint32_t server); // the GL name; 0: nothing to draw
    void releaseAll(QOpenGLFunctions_3_3_Core *gl);

private:
    struct PreviewEntry {
        QSize size{128, 128};
        uint32_t texture = 0; // the live picture, or placeholderTexture while there is none
        uint32_t placeholderTexture = 0;
        int64_t pictureKey = 0; // of the live picture that was uploaded last
        bool receiving = false;
        int64_t idleMs = 0;
        bool active = true; // false: it has sent nothing for so long that it isn't shown
    };

    bool hasNews(const PreviewEntry &entry, const QImage &picture) const;
    static void countIdleTime(PreviewEntry &entry, int64_t elapsedMs);
    static void showPicture(QOpenGLFunctions_3_3_Core *gl, PreviewEntry &entry, const QImage &picture);
    void showPlaceholder(QOpenGLFunctions_3_3_Core *gl, uint32_t server, PreviewEntry &entry) const;
    uint32_t makePlaceholder(QOpenGLFunctions_3_3_Core *gl, uint32_t server) const;

    uint32_t placeholderFormat;
    bool streaming = false;
    QElapsedTimer frameTimer;

    QMutex requestMutex; // taken before entryMutex
    std::vector<uint32_t> requests;
    QRecursiveMutex entryMutex;
    std::map<uint32_t, PreviewEntry> entries;
};
