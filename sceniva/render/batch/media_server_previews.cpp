/*
 * Keeps a texture for each media server in use, showing its picture or, for a while, a placeholder
 * with its name. A request waits in a list until createRequested turns it into an entry; refresh
 * then updates the textures, and texture hands them out for drawing. hasNews tells beforehand
 * whether a refresh would change anything. The requests and the entries have a mutex each, and
 * releaseAll must run before the object is destroyed.
 */
#include "sceniva/render/batch/media_server_previews.h"

#include "engine/foundation/host/host.h"
#include "engine/services/media_servers.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QPainter>

using Gl = QOpenGLFunctions_3_3_Core;

namespace
{

constexpr int64_t SHOWN_MS = 60000; // how long the name of a server without a picture is shown

QImage pictureOf(uint32_t server)
{
    constexpr int OUTPUT = 0xffff, PREVIEW = 3;
    // Servers count from 1 here and from 0 in the call.
    return media_entry_update(int(server) - 1, OUTPUT, PREVIEW);
}

bool isServer(uint32_t server)
{
    return server >= 1 && server <= MEDIA_SERVERS;
}

uint32_t createTexture(Gl *gl)
{
    uint32_t texture = 0;
    gl->glGenTextures(1, &texture);
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    return texture;
}

} // namespace

MediaServerPreviews::MediaServerPreviews() : placeholderFormat(GL_RGBA)
{
    // Must run from the start, because hasNews and refresh both read the time passed since the
    // last refresh.
    frameTimer.start();
}

MediaServerPreviews::~MediaServerPreviews()
{
    const QMutexLocker lock(&entryMutex);
    // Deleting textures takes a context, which a destructor doesn't have. Entries still here mean
    // that releaseAll wasn't called.
    if (!entries.empty()) {
        host_log_file_error("Media Server was not shut down properly");
    }
}

void MediaServerPreviews::request(uint32_t server)
{
    const QMutexLocker lock(&requestMutex);
    requests.push_back(server);
}

void MediaServerPreviews::createRequested()
{
    // Where both mutexes are needed, requestMutex is taken first, as in hasNews. The reverse order
    // in one place could lock up two threads.
    const QMutexLocker requestLock(&requestMutex);
    const QMutexLocker entryLock(&entryMutex);
    for (const uint32_t server : requests) {
        if (isServer(server)) {
            // Leaves an existing entry as it is, so repeated requests for a server do no harm.
            entries.try_emplace(server);
        }
    }
    requests.clear();
}

uint32_t MediaServerPreviews::texture(uint32_t server)
{
    const QMutexLocker lock(&entryMutex);
    // The index operator adds an entry for a valid server that has none, and later refreshes then
    // include it.
    return isServer(server) ? entries[server].texture : 0;
}

bool MediaServerPreviews::hasNews()
{
    const QMutexLocker requestLock(&requestMutex);
    const QMutexLocker entryLock(&entryMutex);
    bool news = !requests.empty();
    for (const auto &[server, entry] : entries) {
        const QImage picture = pictureOf(server);
        news |= hasNews(entry, streaming ? picture : QImage());
    }
    return news;
}

bool MediaServerPreviews::hasNews(const PreviewEntry &entry, const QImage &picture) const
{
    if (!picture.isNull()) {
        // These are the cases in which showPicture does something; the two must be changed
        // together.
        return !entry.receiving || !entry.texture || picture.size() != entry.size ||
               picture.cacheKey() != entry.pictureKey;
    }
    // idleMs grows only in refresh, so the time since then is added. With 59990 ms counted and 20
    // ms passed the sum is 60010, and the name is due to go.
    const bool named = entry.active && entry.idleMs + frameTimer.elapsed() <= SHOWN_MS;
    // News if a stream has just stopped, or if the placeholder has to appear or vanish.
    return entry.receiving || named != bool(entry.texture);
}

void MediaServerPreviews::refresh(Gl *gl)
{
    const int64_t elapsed = frameTimer.restart();
    const QMutexLocker lock(&entryMutex);
    for (auto &[server, entry] : entries) {
        const QImage picture = pictureOf(server);
        // Comes before the update, which reads active and may change receiving. The time is
        // counted by the state that the last refresh left.
        countIdleTime(entry, elapsed);
        updateEntry(gl, server, streaming ? picture : QImage());
    }
}

void MediaServerPreviews::countIdleTime(PreviewEntry &entry, int64_t elapsedMs)
{
    if (entry.receiving) {
        entry.idleMs = 0;
        entry.active = true;
        return;
    }
    entry.idleMs += elapsedMs;
    if (entry.idleMs > SHOWN_MS) {
        entry.active = false;
    }
}

void MediaServerPreviews::updateEntry(Gl *gl, uint32_t server, const QImage &picture)
{
    // refresh already holds this mutex when it calls, so the mutex must let the same thread lock
    // it again.
    const QMutexLocker lock(&entryMutex);
    const auto found = entries.find(server);
    if (found == entries.end()) {
        host_log_file_error("Media Preview -  Media Server data not found:%i", int(server));
    } else if (picture.isNull()) {
        showPlaceholder(gl, server, found->second);
    } else {
        showPicture(gl, found->second, picture);
    }
}

void MediaServerPreviews::showPicture(Gl *gl, PreviewEntry &entry, const QImage &picture)
{
    if (!entry.receiving) { // the first picture after a pause isn't shown: it ends the pause
        entry.receiving = true;
        // The texture is the placeholder or 0 at this point. It is let go without being deleted,
        // as placeholderTexture still owns it.
        entry.texture = 0;
        return;
    }
    if (picture.size() != entry.size) {
        entry.size = picture.size();
        // The storage has a fixed size, so a new size needs a new texture. OpenGL ignores the name
        // 0 here.
        gl->glDeleteTextures(1, &entry.texture);
        entry.texture = 0;
    }
    if (!entry.texture) {
        entry.texture = createTexture(gl);
        gl->glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, entry.size.width(), entry.size.height(), 0, GL_RGB,
                         GL_UNSIGNED_BYTE, nullptr);
    } else if (picture.cacheKey() == entry.pictureKey) {
        // The key shows that this picture is already in the texture.
        return;
    }
    entry.pictureKey = picture.cacheKey();
    // OpenGL takes the first row as the bottom one, while a QImage starts at the top. Four bytes
    // per pixel also suit the default row alignment.
    const QImage pixels = picture.convertToFormat(QImage::Format_RGBA8888).mirrored();
    gl->glBindTexture(GL_TEXTURE_2D, entry.texture);
    gl->glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, pixels.width(), pixels.height(), GL_RGBA, GL_UNSIGNED_BYTE,
                        pixels.constBits());
}

void MediaServerPreviews::showPlaceholder(Gl *gl, uint32_t server, PreviewEntry &entry) const
{
    entry.receiving = false;
    if (!entry.placeholderTexture) {
        entry.placeholderTexture = makePlaceholder(gl, server);
    }
    const uint32_t shown = entry.active ? entry.placeholderTexture : 0;
    // A texture other than the placeholder belongs to the stream that has ended and is deleted.
    // The placeholder is kept for the next pause, even while it isn't shown.
    if (entry.texture != entry.placeholderTexture) {
        gl->glDeleteTextures(1, &entry.texture);
    }
    entry.texture = shown;
}

uint32_t MediaServerPreviews::makePlaceholder(Gl *gl, uint32_t server) const
{
    constexpr int SIDE = 512, OUTLINE = 5;
    QImage image(SIDE, SIDE, QImage::Format_RGBA8888);
    image.fill(Qt::black);
    QPainter painter(&image);
    painter.setPen(QPen(Qt::white, OUTLINE));
    painter.drawRect(image.rect());
    QFont font = painter.font();
    // A fifth of the side: 512 / 5 gives 102 pixels.
    font.setPixelSize(SIDE / 5);
    painter.setFont(font);
    painter.drawText(image.rect(), Qt::AlignCenter | Qt::TextWordWrap,
                     QString("Media Server %1").arg(server));
    // The painter has to let go of the image before the image is replaced.
    painter.end();
    image = image.mirrored();

    const uint32_t texture = createTexture(gl);
    gl->glTexImage2D(GL_TEXTURE_2D, 0, GLint(placeholderFormat), SIDE, SIDE, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     image.constBits());
    return texture;
}

void MediaServerPreviews::releaseAll(Gl *gl)
{
    const QMutexLocker lock(&entryMutex);
    for (const auto &[server, entry] : entries) {
        gl->glDeleteTextures(1, &entry.placeholderTexture);
        // While the name is shown both fields hold the same texture, which must be deleted just
        // once.
        if (entry.texture != entry.placeholderTexture) {
            gl->glDeleteTextures(1, &entry.texture);
        }
    }
    entries.clear();
}
