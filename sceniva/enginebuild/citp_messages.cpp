// The messages of an outside visualiser. A message whose fields run past its end changes nothing.

#include "sceniva/enginebuild/citp_receive.h"

#include <QPixmap>
#include <QScopedValueRollback>
#include <QtMath>
#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "engine/citp/message.h"
#include "engine/citp/packet.h"
#include "engine/colour/gels.h"
#include "engine/comms/citp_link.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/items/placement.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"

// True while take_selection applies a visualiser's message, so that other code can tell such a
// change from the operator's own.
bool citp_selecting;

namespace
{

// Reads a universe and a channel, which both count from 0 in CITP.
int read_first_channel(CitpCursor *fields, int between = 0)
{
    // The universe is read in a statement of its own because C++ doesn't fix the order in which
    // the operands of a sum are evaluated. With 512 slots to a universe, universe 1 and channel 0
    // give 513. `between` is the number of bytes that lie between the two fields.
    const int universe = citp_read_u8(fields);
    citp_skip(fields, between);
    return universe * UNIVERSE_SLOTS + citp_read_u16(fields) + 1;
}

// ---- The patch ----

void on_patch_request(CitpCursor *)
{
    // Only a record that is the start of its head is sent, so a head with several records isn't
    // announced once for each.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (!record->head_offset && head_start_index(int(record->index)) == int(record->index))
            citp_send_patch(int(record->index));
}

void on_patch(CitpCursor *fields)
{
    citp_skip(fields, 4);
    const int number = citp_read_u16(fields);
    const int first = read_first_channel(fields, 1);
    const int channels = citp_read_u16(fields);
    char make[CITP_STRING_SIZE], name[CITP_STRING_SIZE];
    citp_read_string(fields, make);
    citp_read_string(fields, name);
    if (fields->cut || !chan_valid(first))
        return;
    patch_citp_head(number, first, channels, make, name);
    host_show_changed();
}

void on_gel_frames(CitpCursor *fields)
{
    const uint32_t number = citp_read_u16(fields);
    const int frames = citp_read_u8(fields);
    citp_skip(fields, 5);
    // Only the first name counts: "201", a newline and "202" give 201. The text must end with a
    // zero or a newline inside the message, or the message is dropped.
    const uint8_t *end = std::find_if(fields->at, fields->end, [](uint8_t c) { return !c || c == '\n'; });
    if (fields->cut || !frames || end == fields->end)
        return;
    const uint16_t gel = gel_code_parse(std::string(fields->at, end).c_str());
    // The search goes on after a match, since several records can carry the same head number.
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_number == number)
            record->gel = gel;
}

// One entry of a fixture list, held until the whole message has been read. `first` counts from 1
// across all universes.
struct PlacedFixture {
    char make[CITP_UCS2_TEXT_SIZE], name[CITP_UCS2_TEXT_SIZE];
    int channels, first, number;
    bool patched;
    float place[6]; // metres, then radians
};

// Unused fields are still read, because the position of each later field depends on their lengths.
// A message that ends early leaves a fixture that mustn't be used, so the caller checks `cut`.
PlacedFixture read_fixture(CitpCursor *fields)
{
    PlacedFixture fixture;
    char unused[CITP_UCS2_TEXT_SIZE];
    citp_skip(fields, 4);
    citp_read_ucs2(fields, fixture.make);
    citp_read_ucs2(fields, fixture.name);
    citp_read_ucs2(fields, unused); // the mode
    fixture.channels = citp_read_u16(fields);
    citp_skip(fields, 1);
    // Each identifier is a byte, a length of two bytes and as many bytes of data as the length
    // says.
    for (int identifiers = citp_read_u8(fields); identifiers > 0; --identifiers) {
        citp_skip(fields, 1);
        citp_skip(fields, citp_read_u16(fields));
    }
    fixture.patched = citp_read_u8(fields);
    fixture.first = read_first_channel(fields);
    citp_read_ucs2(fields, unused);
    fixture.number = citp_read_u16(fields);
    citp_read_ucs2(fields, unused);
    citp_read_ucs2(fields, unused);
    for (float &value : fixture.place)
        value = std::bit_cast<float>(citp_read_u32(fields));
    return fixture;
}

// Patches the fixture if its channel is free, gives it an item on the stage if it has none, then
// moves the item. Without `may_add` only an item that is already there moves.
void place_fixture(const PlacedFixture &fixture, bool may_add)
{
    constexpr int visualiser_window = 3;
    const auto first = uint32_t(fixture.first);
    if (may_add && fixture.patched && !head_patched_record(first)) {
        patch_citp_head(fixture.number, fixture.first, fixture.channels, fixture.make, fixture.name);
        host_show_changed();
    }
    // The record is looked up again because the step above may just have patched it.
    if (may_add && head_patched_record(first) && !item_find_for_head(first))
        item_add_for_head(first);
    StageItem *item = item_find_for_head(first);
    const float *place = fixture.place;
    // The test is made on degrees because a finite angle can overflow when converted: 1e37 radians
    // would be about 5.7e38 degrees, beyond a float's 3.4e38. The metres go through the same test.
    if (!item ||
        !std::all_of(place, place + 6, [](float value) { return std::isfinite(qRadiansToDegrees(value)); }))
        return;
    item_set_transform(item, place[0], place[1], place[2], qRadiansToDegrees(place[3]),
                       qRadiansToDegrees(place[4]), qRadiansToDegrees(place[5]));
    engine_refresh_flags |= REFRESH_MOVED;
    host_refresh_window(visualiser_window);
}

void on_fixture_list(CitpCursor *fields)
{
    host_log_debug("Got CAEX Patch XYZ");
    const bool full_list = !citp_read_u8(fields);
    // The fixtures are collected first and placed later, so a message that is cut in its last
    // fixture doesn't leave the earlier ones placed.
    std::vector<PlacedFixture> fixtures;
    for (int count = citp_read_u16(fields); count > 0 && !fields->cut; --count)
        fixtures.push_back(read_fixture(fields));
    if (fields->cut)
        return;
    if (full_list)
        option_visualiser |= VISUALISER_AUTO_INSERT;
    // The last channel is tested, and a fixture with 0 channels counts as having one. A first
    // channel of 500 with 20 channels tests 519.
    for (const PlacedFixture &fixture : fixtures)
        if (chan_valid(fixture.first + std::max(fixture.channels, 1) - 1))
            place_fixture(fixture, full_list);
}

// ---- The selection ----

template <typename Read> std::vector<uint32_t> read_head_numbers(CitpCursor *fields, Read read)
{
    std::vector<uint32_t> numbers;
    // Stops at the first read past the end, so a large count in a short message doesn't fill the
    // list. Callers drop the list when `cut` is set.
    for (int count = citp_read_u16(fields); count > 0 && !fields->cut; --count)
        numbers.push_back(read(fields));
    return numbers;
}

void take_selection(bool clear, const std::vector<uint32_t> &numbers, int (*change)(uint32_t number))
{
    {
        // The inner block ends the edit before the host is told. `edit` is destroyed before
        // `selecting`, so the flag is still set while the edit closes.
        const QScopedValueRollback selecting(citp_selecting, true);
        SelectionEdit edit;
        if (clear)
            sel_clear_all();
        for (uint32_t number : numbers)
            change(number);
    }
    host_selection_changed();
}

void on_select(CitpCursor *fields)
{
    // A complete selection replaces the old one; otherwise the heads are added to it.
    const bool complete = citp_read_u8(fields);
    citp_skip(fields, 1);
    if (const auto numbers = read_head_numbers(fields, citp_read_u16); !fields->cut)
        take_selection(complete, numbers, sel_add_head_number);
}

void on_deselect(CitpCursor *fields)
{
    // An empty list clears the whole selection. The check of `cut` matters here, or a message
    // without its count could be taken for an empty list.
    if (const auto numbers = read_head_numbers(fields, citp_read_u16); !fields->cut)
        take_selection(numbers.empty(), numbers, sel_remove_head_number);
}

void on_whole_selection(CitpCursor *fields)
{
    if (const auto numbers = read_head_numbers(fields, citp_read_u32); !fields->cut)
        take_selection(true, numbers, sel_add_head_number);
}

// ---- Levels ----

// Undoes what the output does to the programmer's level.
int programmer_level(const HeadRecord &record, int level)
{
    constexpr uint16_t offset_curve = 16;
    // The inversion is undone before the offset. An inverted level of 55 becomes 200, and a saved
    // word of 5120 then takes off 5120 / 256 = 20, which leaves 180. A result below 0 is raised to
    // 0.
    if (record.chan_type & CHAN_INV)
        level = UINT8_MAX - level;
    if (record.dimmer_curve == offset_curve && !(option_visualiser & VISUALISER_NO_OFFSETS))
        level -= record.saved_word_1 / 256;
    return std::clamp(level, 0, int(UINT8_MAX));
}

void on_levels(CitpCursor *fields)
{
    citp_skip(fields, 1);
    const int first = read_first_channel(fields);
    const int count = citp_read_u16(fields);
    // The levels are read straight from the message and not through the cursor, so their number
    // has to be compared with the bytes that are left.
    if (fields->cut || !count || fields->end - fields->at < count)
        return;
    ProgrammerEdit edit;
    for (int i = 0; i < count && chan_valid(first + i); ++i)
        prog_set_channel(first + i, programmer_level(head_table[first + i], fields->at[i]), nullptr, 0);
    prog_changed();
}

// ---- Pictures for cues ----

void on_view_status(CitpCursor *fields)
{
    constexpr uint32_t get_live_view_image = 0x200, jpeg_of_128_by_128 = 0x80008001;
    constexpr int camera_size = 24;
    // One packet serves all requests and is begun anew for each, so this function mustn't run
    // twice at the same time.
    static MsexPacket request;
    host_log_debug("Got live view status message, requesting image");
    const bool available = citp_read_u8(fields);
    citp_skip(fields, 4);
    // The camera's bytes go back unread in the request, so their presence is checked here.
    if (!available || fields->cut || fields->end - fields->at < camera_size)
        return;
    citp_packet_begin(&request, CITP_CAEX, get_live_view_image);
    msex_put_u32(&request, jpeg_of_128_by_128);
    msex_put_u8(&request, 0);
    msex_put_bytes(&request, fields->at, camera_size);
    citp_link_send(&request);
}

void on_view_image(CitpCursor *fields)
{
    host_log_debug("Got live view image for icon %08lx", static_cast<unsigned long>(citp_snapshot_icon));
    citp_skip(fields, 1);
    const uint32_t size = citp_read_u32(fields);
    QPixmap picture;
    // An icon number of 0 means that no picture is wanted. The size is checked before loadFromData
    // reads that many bytes.
    if (!citp_snapshot_icon || fields->cut || size > size_t(fields->end - fields->at) ||
        !picture.loadFromData(fields->at, size, "JPEG"))
        return;
    // Held until the function returns, because `entry` is used up to the last line.
    const IconLock lock = icon_cache_lock();
    icon_cache_remove(citp_snapshot_icon);
    IconCacheEntry *entry = icon_get(citp_snapshot_icon);
    entry->image = QIcon(picture);
    icon_save_file(entry, {});
    entry->image = QIcon(); // read from its file when it is needed
}

// clang-format off
constexpr struct {
    uint32_t layer, type;
    bool shares_patch; // only from a visualiser that the patch is exchanged with
    void (*handle)(CitpCursor *fields);
} citp_handlers[] = {
    {CITP_FPTC,         citp_code("SPtc"), false, on_patch_request},
    {CITP_FPTC,         citp_code("Ptch"), true,  on_patch},
    {citp_code("FSEL"), citp_code("Sele"), true,  on_select},
    {citp_code("FSEL"), citp_code("DeSe"), true,  on_deselect},
    {citp_code("FINF"), citp_code("Fram"), false, on_gel_frames},
    {citp_code("SDMX"), citp_code("ChBk"), false, on_levels},
    {CITP_CAEX,         0x00000101,        false, on_view_status},
    {CITP_CAEX,         0x00000201,        false, on_view_image},
    {CITP_CAEX,         0x00020201,        true,  on_fixture_list},
    {CITP_CAEX,         0x00020300,        false, on_whole_selection},
};
// clang-format on

} // namespace

void citp_peer_handle(std::span<const uint8_t> message)
{
    CitpCursor fields = {message.data(), message.data() + message.size(), false};
    citp_skip(&fields, CITP_LAYER_OFFSET);
    // The layer is read before the type, as declarators are evaluated from left to right. A pair
    // that isn't in the table is ignored, and so is a message that shares the patch while
    // external_vis_mode has another value.
    const uint32_t layer = citp_read_u32(&fields), type = citp_read_u32(&fields);
    for (const auto &handler : citp_handlers)
        if (handler.layer == layer && handler.type == type &&
            (!handler.shares_patch || external_vis_mode == EXTERNAL_VIS_SEND_PATCH))
            handler.handle(&fields);
}
