// LED video processors of Megapixel VR, as the engine calls them. Each is an entry of media_servers, and
// `entry` is its index there. All of it runs on the thread that first calls megapixel_apply.
#pragma once

#include <QString>
#include <cstdint>

constexpr uint16_t MEDIA_TYPE_LED_PROCESSOR = 15;

// The DMX channels of one group of receivers. Values of two bytes have the coarse one first.
struct MegapixelGroupControl {
    uint8_t unused;
    uint8_t group;        // from 1; 0 = none
    uint8_t intensity[2]; // 0x8000 is a gain of 1
    uint8_t red[2];       // these three: gains below 1
    uint8_t green[2];
    uint8_t blue[2];
    uint8_t x[2]; // both in parts of the display
    uint8_t y[2];
    uint8_t selector; // MegapixelSelector
    uint8_t media;    // 255 shows a white picture
    uint8_t mask_top; // pixels
    uint8_t mask_left;
    uint8_t mask_bottom;
    uint8_t mask_right;

    bool operator==(const MegapixelGroupControl &) const = default;
};
static_assert(sizeof(MegapixelGroupControl) == 20);

// 1 to 5 are the test patterns red, green, blue, white and black. Only the first group's selector does more
// than the group's own pattern.
enum MegapixelSelector : uint8_t {
    MEGAPIXEL_OFF = 0,
    MEGAPIXEL_GROUP_PATTERN = 6,
    MEGAPIXEL_IDENTIFY = 254,
    MEGAPIXEL_HDMI = 255,
};

constexpr double MEGAPIXEL_NO_POSITION = 100000;

struct MegapixelGroup {
    uint8_t entry = 0;
    uint8_t id = 0; // the group's number less 1
    MegapixelGroupControl last_sent = {};
    double min_x = MEGAPIXEL_NO_POSITION; // the smallest positions among its receivers
    double min_y = MEGAPIXEL_NO_POSITION;
    char name[16] = "";
    uint64_t last_sent_tick = 0; // 0 = the next change goes out at once
};

struct MegapixelReceiver {
    uint8_t entry;
    QString key;
    double x;
    double y;
    int pixels_w;
    int pixels_h;
    int group_id; // -1 = none
};

// Sends what has changed, or first asks the processor to describe itself. 0 when the entry is no processor.
int megapixel_apply(int entry, const MegapixelGroupControl &control);
int megapixel_request_preview(int entry); // into the entry's preview
void megapixel_refresh(int entry);        // forgets its description and asks again
void megapixel_set_preview_interval(int ticks);

// 0 or null for what isn't known. The pointers hold until the event loop runs or something above is called.
int megapixel_display_width(int entry);
int megapixel_display_height(int entry);
int megapixel_group_count(int entry);
MegapixelGroup *megapixel_group_at(int entry, int n);
MegapixelGroup *megapixel_find_group(int entry, int id);
int megapixel_receiver_count(int entry);
MegapixelReceiver *megapixel_receiver_at(int entry, int n);
int megapixel_group_receiver_count(int entry, int group_id);
int megapixel_receiver_pixels_w(int entry, int group_id); // of the group's first receiver
int megapixel_receiver_pixels_h(int entry, int group_id);
