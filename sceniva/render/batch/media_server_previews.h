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
    static constexpr uint32_t LAST_SERVER = 50;

    MediaServerPreviews();
    ~MediaServerPreviews(); // complains about textures that were not released

    void setStreaming(bool on) { streaming = on; } // off: names only
    void setPlaceholderFormat(uint32_t internalFormat) { placeholderFormat = internalFormat; }

    void request(uint32_t server); // prepare thread

    // Once a frame, in this order.
    void createRequested();
    void refresh(QOpenGLFunctions_3_3_Core *gl);

    uint32_t texture(uint32_t server); // the GL name; 0: nothing to draw
    void releaseAll(QOpenGLFunctions_3_3_Core *gl);

private:
    struct PreviewEntry {
        QSize size{128, 128};
        uint32_t texture = 0;
        uint32_t placeholderTexture = 0;
        QImage placeholderImage;
        bool receiving = false;
        int32_t idleMs = 0;
        bool active = true;
    };

    void updateEntry(QOpenGLFunctions_3_3_Core *gl, uint32_t server, const uint8_t *pixels, QSize size);
    void makePlaceholder(QOpenGLFunctions_3_3_Core *gl, uint32_t server, PreviewEntry &entry);

    QSize placeholderSize{512, 512};
    uint32_t placeholderFormat;
    bool streaming = false;
    QElapsedTimer frameTimer;

    QMutex requestMutex; // taken before entryMutex
    std::vector<uint32_t> requests;
    QMutex entryMutex;
    std::map<uint32_t, PreviewEntry> entries;
};
