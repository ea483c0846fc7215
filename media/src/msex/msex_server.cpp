/*
 * Keeps what the "Media" thread may ask of the player, and answers from it. The player's side
 * stores finished server info and layer images under stateMutex, and lends out its MediaManager
 * under managerMutex. The mp_ functions copy or look up under a lock, then read files and encode
 * pictures after letting go. Signals join the configuration and the manager to the MediaWorker.
 * The server's number is a separate atomic that needs neither mutex.
 */
#include "media/src/msex/msex_server.h"

#include "engine/citp/dmx_source.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"
#include "engine/show/settings/setup.h"
#include "media/src/manager/media_manager.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/msex/media_worker.h"
#include "media/src/msex/picture_data.h"
#include "media/src/msex/streams.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/base/configuration.h"

#include <QFile>
#include <QSysInfo>
#include <array>
#include <atomic>

namespace
{

MSEXServer *the_server;
std::atomic<int> playerServerId = NO_PLAYER_SERVER_ID;

// Guards the server's info and the images. Hold the mutex only to copy them: drawing waits for it.
QMutex stateMutex;
MsexServerInfo serverInfo;
std::array<QImage, MSEXServer::LAYER_COUNT> layerImages; // null while a layer plays nothing

// Held while the "Media" thread uses the manager, so that the manager isn't deleted meanwhile.
QMutex managerMutex;
MediaManager *mediaManager;

// Indexed by the configuration's protocol number, so the order must match it. An entry left out
// would be a silent 0.
constexpr uint32_t PROTOCOL_FLAGS[DMX_PROTOCOL_COUNT] = {UF_ARTNET_OUT, UF_SACN_OUT, UF_PATHPORT_OUT,
                                                         UF_RKUSB_OUT};

QString productName(bool quick)
{
    // The three texts go in together, so a %1 in a host name stays as it is.
    return QString("Vendrel %1v%2 on %3")
        .arg(quick ? "Quick " : "", Configuration::versionText(), QSysInfo::machineHostName().left(159));
}

// In quick mode there is one source, at the configured channel. In full mode layer i starts at i *
// 50, so layer 3 is at 150, and the configured channel plays no part.
std::vector<QByteArray> layerSources(const Configuration &configuration)
{
    constexpr int layerWidth = 50;
    const bool quick = configuration.hasOption(VO_QUICK_MODE);
    const int first = quick ? int(configuration.dmxChannel()) : 0; // the full mode fills its universe
    std::vector<QByteArray> sources;
    for (int i = 0; i < (quick ? 1 : MEDIA_LAYER_COUNT); ++i) {
        const char *personality = quick    ? "Vendrel Quick"
                                  : i == 0 ? "Vendrel Output"
                                  : i == 1 ? "Vendrel Text"
                                           : "Vendrel Layer";
        const MsexDmxSource source = {PROTOCOL_FLAGS[configuration.dmxProtocol() % DMX_PROTOCOL_COUNT],
                                      int(configuration.dmxUniverse()), first + i * layerWidth};
        sources.push_back(msex_format_dmx_source(source, personality));
    }
    return sources;
}

// The lock covers the lookup alone. Callers read and encode the file after it, so that
// ~MSEXServer() needn't wait for a disk.
MediaLibrary::EntryPointer mediaEntry(unsigned library, unsigned element)
{
    const QMutexLocker lock(&managerMutex);
    return mediaManager ? mediaManager->library.entry(library, element) : nullptr;
}

QImage layerImage(int layer)
{
    const QMutexLocker lock(&stateMutex);
    return layerImages[size_t(layer)];
}

// The bytes of a thumbnail file. Empty when the file can't be read.
QByteArray readThumbnail(const QString &path)
{
    const QByteArray name = path.toUtf8();
    QFile file(path);
    if (path.isEmpty() || !file.exists())
        return {};
    if (!file.open(QIODevice::ReadOnly)) {
        log_printf(LEVEL_WARNING, "Couldn't open thumnail file '%s'", name.constData());
        return {};
    }
    if (file.size() > MSEX_THUMBNAIL_MAX) {
        log_printf(LEVEL_WARNING, "Thumnail file '%s' is too big (%d > %d)", name.constData(),
                   int(std::min<qint64>(file.size(), INT_MAX)), MSEX_THUMBNAIL_MAX);
        return {};
    }
    return file.read(MSEX_THUMBNAIL_MAX);
}

} // namespace

// ---- The player's side -----------------------------------------------------------------------------------

MSEXServer::MSEXServer(MediaManager *manager, const Configuration *configuration)
    : manager(manager), configuration(configuration)
{
    if (the_server)
        log_printf(LEVEL_FATAL, "MSEXServer overriding instance");
    the_server = this;
    clearLayers();
    updateServerInfo();
    {
        const QMutexLocker lock(&managerMutex);
        mediaManager = manager;
    }
    // Connected before the worker's slot on the same signal: slots run in the order of their
    // connection, so the info is new by the time the worker sends it.
    connect(configuration, &Configuration::networkSettingsChanged, this, &MSEXServer::updateServerInfo);
    // The worker must exist by now: without one these connections aren't made.
    if (const MediaWorker *worker = media_worker_instance()) {
        connect(configuration, &Configuration::networkSettingsChanged, worker, &MediaWorker::sendServerInfo);
        connect(worker, &MediaWorker::dmxConfigRequest, configuration, &Configuration::setDMXConfig);
        connect(manager, &MediaManager::libraryChanged, worker, &MediaWorker::sendLibraryInfo);
        connect(manager, &MediaManager::conversionProgress, worker, &MediaWorker::sendConversionProgress);
    }
}

MSEXServer::~MSEXServer()
{
    // A server that another has replaced must leave the other's state alone.
    if (the_server != this)
        return;
    the_server = nullptr;
    clearLayers();
    // Waits until the "Media" thread is out of the manager. The MediaManager must therefore be
    // deleted after this object, not before.
    const QMutexLocker lock(&managerMutex);
    mediaManager = nullptr;
}

void MSEXServer::registerLayer(const Thumbnail *thumbnail)
{
    const int layer = thumbnail->context().index;
    if (layer < 0 || layer >= LAYER_COUNT)
        return;
    // The connection ends with either object, and the slot runs on this object's thread. An idle
    // layer stores a null image, so that its last picture isn't shown on.
    connect(thumbnail, &Thumbnail::thumb, this, [this, thumbnail, layer](const QImage &image) {
        setLayerImage(layer, thumbnail->isIdle() ? QImage() : image);
    });
}

void MSEXServer::setLayerImage(int layer, const QImage &image)
{
    const QMutexLocker lock(&stateMutex);
    layerImages[size_t(layer)] = image;
}

void MSEXServer::clearLayers()
{
    const QMutexLocker lock(&stateMutex);
    layerImages = {};
}

// The info is built before the lock is taken, so the "Media" thread waits for one assignment at
// most.
void MSEXServer::updateServerInfo()
{
    const QString product = productName(configuration->hasOption(VO_QUICK_MODE));
    const MsexServerInfo info = {identity_uuid, product, layerSources(*configuration)};
    const QMutexLocker lock(&stateMutex);
    serverInfo = info;
}

// ---- The server's number ---------------------------------------------------------------------------------

static void announce_server_id(int id)
{
    // Stored before the signal, so that a slot which asks for the number gets the new one. Without
    // a server the number is still kept.
    playerServerId = id;
    if (the_server)
        emit the_server->playerServerIdChanged(id);
}

int mp_get_player_server_id()
{
    return playerServerId;
}

void mp_set_player_server_id(int id)
{
    if (id != playerServerId)
        announce_server_id(id);
}

// NO_PLAYER_SERVER_ID, 51, is above the limit of 49 too, so a server without a number gets 0 here.
void mp_check_player_server_id()
{
    if (playerServerId > LAST_PLAYER_SERVER_ID)
        announce_server_id(0);
}

// A new number that is too high is announced twice: 60 goes out as 60 and then as 0.
void mp_update_player_server_id(int id)
{
    mp_set_player_server_id(id);
    mp_check_player_server_id();
}

// Unlike the setter, it signals even when there was no number before.
void mp_reset_player_server_id()
{
    announce_server_id(NO_PLAYER_SERVER_ID);
}

// ---- The server's side -----------------------------------------------------------------------------------

MsexServerInfo mp_get_server_info()
{
    if (msex_has_feeds())
        return {identity_uuid, productName(false), {}}; // a screen capture has no layers
    const QMutexLocker lock(&stateMutex);
    return serverInfo;
}

int mp_get_library_element_count(unsigned library)
{
    const QMutexLocker lock(&managerMutex);
    return mediaManager ? int(mediaManager->library.elementCount(library)) : 0;
}

uint32_t mp_get_library_serial(unsigned library)
{
    const QMutexLocker lock(&managerMutex);
    return mediaManager ? mediaManager->library.librarySerial(library) : 0;
}

std::optional<MsexElementInfo> mp_get_media_info(unsigned library, unsigned element)
{
    const MediaLibrary::EntryPointer entry = mediaEntry(library, element);
    if (!entry || entry->mediaPath.isEmpty())
        return {};
    MsexElementInfo info = {uint8_t(element),         entry->serial,           "",
                            uint16_t(entry->width),   uint16_t(entry->height), uint32_t(entry->length),
                            uint8_t(entry->frameRate)};
    qstr_to_cbuf(entry->name, info.name, sizeof info.name);
    return info;
}

std::optional<MsexPicture> mp_get_media_thumb(unsigned library, unsigned element, uint32_t format)
{
    const MediaLibrary::EntryPointer entry = mediaEntry(library, element);
    const QByteArray file = entry ? readThumbnail(entry->thumbPath) : QByteArray();
    if (file.isEmpty())
        return {};
    // A JPEG file that is asked for as JPEG goes out as it is, with the size the entry has on
    // record. The two bytes that open a JPEG are checked because the thumbnail may be in another
    // format.
    if (citp_is_jpeg(format) && file.startsWith("\xFF\xD8"))
        return MsexPicture{format, entry->thumbWidth, entry->thumbHeight, file};
    // Bytes that can't be decoded make a null image, for which encodePicture() returns nothing.
    return encodePicture(QImage::fromData(file), format, MSEX_THUMBNAIL_MAX, LAYER_NONE);
}

std::optional<MsexPicture> mp_get_layer_thumb(unsigned source, uint32_t format)
{
    if (source > OUTPUT_SOURCE)
        return {};
    int layer = source == OUTPUT_SOURCE ? LAYER_OUTPUT : int(source);
    QImage image = layerImage(layer);
    // `layer` changes along with the image, so that a message in the log names the output and not
    // layer 0.
    if (image.isNull() && layer == 0)
        image = layerImage(layer = LAYER_OUTPUT); // consoles that know one source only ask for the first
    return encodePicture(image, format, MSEX_FRAME_MAX, layer);
}

void mp_record_command(uint8_t library, uint8_t element, int command, const char *text)
{
    enum { TEXT = 1, SNAPSHOT_OUTPUT = 2, ASSIGN_SNAPSHOT = 3 };
    // Held for the whole command, unlike in the lookups: the manager itself does the work here.
    const QMutexLocker lock(&managerMutex);
    if (!mediaManager)
        return;
    const bool log = Logger::isEnabled(LEVEL_DEBUG);
    switch (command) {
    case TEXT:
        if (log)
            log_printf(LEVEL_DEBUG, "MP_RECORD_CMD_TEXT, \"%s\"", text ? text : "");
        if (text)
            mediaManager->recordText(text);
        break;
    case SNAPSHOT_OUTPUT:
        if (log)
            log_printf(LEVEL_DEBUG, "MP_RECORD_CMD_SNAPSHOT_OUTPUT");
        mediaManager->snapshotOutput();
        break;
    case ASSIGN_SNAPSHOT:
        if (log)
            log_printf(LEVEL_DEBUG, "MP_RECORD_CMD_ASSIGN_SNAPSHOT %u/%u", library, element);
        mediaManager->assignRecording(library, element);
        break;
    default:
        log_printf(LEVEL_ERROR, "Unknown MSEX CITP record command %u", unsigned(command));
    }
}
