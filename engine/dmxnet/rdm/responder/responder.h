// The console as an RDM device: on some universes it answers for each patched head.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <vector>

#include "engine/show/edits/links.h"

struct Personality;

struct RdmResponderDevice {
    uint16_t universe;             // from 0
    Personality *head_personality; // null until the patch is known
    uint64_t uid;
    uint16_t model_id;
    uint16_t product_category;
    uint32_t software_version;
    uint16_t footprint;
    uint8_t sensor_count;
    uint8_t personality;
    uint8_t personality_count;
    uint16_t start_address;
    char manufacturer_label[40];
    char model_description[40];
    char personality_description[40];
    char device_label[32];
    uint8_t identify;
    // File transfer. Times are in ms.
    uint16_t ftc_state; // FtcResponderState
    uint16_t ftc_boot_state;
    uint16_t ftc_file_crc;
    uint32_t ftc_offset;
    uint64_t ftc_timer; // engine tick, 0 = none
    uint32_t ftc_flags = 0x0080003f;
    uint8_t ftc_block_size = 224;
    uint32_t ftc_start_delay = 500;
    uint16_t ftc_block_time = 20;
    uint16_t ftc_aux_time = 40;
    uint16_t ftc_sector_time;
    uint32_t ftc_sector_size;
    uint16_t ftc_commit_time = 1000;
    uint32_t ftc_expiry = 10000;
    uint32_t ftc_boot_time = 5000;
    uint16_t ftc_file_count = 1;
    char ftc_file_identity[16];
    uint16_t ftc_expected_crc;
    uint16_t ftc_session;
    uint8_t ftc_file_id;
    uint8_t ftc_transfer_id;
    uint64_t ftc_controller; // the controller that began the transfer
    uint64_t ftc_heard;      // engine tick of the controller's last request
    uint32_t ftc_file_size;
    QByteArray ftc_data;
    uint32_t ftc_last_block; // offset of the block that was downloaded last
    // The last exchange, to answer a repeated request as before.
    QByteArray ftc_last_request;
    QByteArray ftc_last_reply;
};

extern std::vector<RdmResponderDevice> rdmresp_devices;

// ---- The table follows the patch ----

void rdmresp_rebuild();
void rdmresp_rebuild_if_pending();
void rdmresp_build_universe(int universe);
void rdmresp_remove_universe(int universe);
void rdmresp_clear(); // for a new show

int rdmresp_has_devices();
int rdmresp_device_count();
RdmResponderDevice *rdmresp_device_at(int index); // null behind the last
RdmResponderDevice *rdmresp_find(uint64_t uid);
// The device of this UID, or a new one when the universe answers RDM. Null when it doesn't.
RdmResponderDevice *rdmresp_add_device(uint64_t uid, int universe);

constexpr int RDM_RESPONDER_MAX = 512; // devices of one universe
int rdmresp_list_uids(int universe, uint64_t *uids);
uint64_t rdmresp_uid_at(int universe, int ordinal); // 0 = none
int rdmresp_register_devices(); // adds the responders to the device table; 0 = there are none

// ---- Requests ----

// `reply_ip` is the Art-Net controller's, 0 for the console's own. Where nobody polls, the queue fills up and
// further requests are dropped.
constexpr size_t RDM_RESPONDER_QUEUE_MAX = 256;
void rdmresp_queue_request(const uint8_t *packet, int length, uint32_t reply_ip);
void rdmresp_poll(); // answers the queued requests
