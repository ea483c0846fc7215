// What the CITP server has from the player: its media, live pictures of its layers, and where it listens.
//
// The player makes the MSEXServer and tells it of the layers, on the GUI thread. The CITP server asks by the
// functions below, on the "Media" thread. They give nothing while there is no player, and never hold up its
// drawing.
#pragma once

#include "engine/citp/replies.h"

#include <QImage>
#include <QObject>
#include <optional>

constexpr int OUTPUT_SOURCE = 8; // the video source behind the eight layers

class Configuration;
class MediaManager;
class Thumbnail;

class MSEXServer : public QObject
{
    Q_OBJECT

public:
    MSEXServer(MediaManager *manager, const Configuration *configuration);
    ~MSEXServer() override;

    void registerLayer(const Thumbnail *thumbnail); // under the number of its layer
    void clearLayers();

    static constexpr int LAYER_COUNT = 10; // eight of media, the text and the output

signals:
    void playerServerIdChanged(int id);

private:
    void updateServerInfo();
    void setLayerImage(int layer, const QImage &image);

    MediaManager *const manager;
    const Configuration *const configuration;
};

// The number that consoles know this server by: 0 to 49, or none yet. Each change is the server's signal.
constexpr int LAST_PLAYER_SERVER_ID = 49;
constexpr int NO_PLAYER_SERVER_ID = 51;
int mp_get_player_server_id();
void mp_set_player_server_id(int id);
void mp_check_player_server_id();        // a number that is too high becomes 0
void mp_update_player_server_id(int id); // sets and checks
void mp_reset_player_server_id();

MsexServerInfo mp_get_server_info();

int mp_get_library_element_count(unsigned library);
uint32_t mp_get_library_serial(unsigned library);
std::optional<MsexElementInfo> mp_get_media_info(unsigned library, unsigned element);

// The thumbnail of a medium, in the format that was asked for.
std::optional<MsexPicture> mp_get_media_thumb(unsigned library, unsigned element, uint32_t format);
// What a video source shows now: 0 to 7 are the media layers, 8 is the output. Nothing while the source plays
// nothing.
std::optional<MsexPicture> mp_get_layer_thumb(unsigned source, uint32_t format);

// `text` is null when there is none.
void mp_record_command(uint8_t library, uint8_t element, int command, const char *text);
