// Values for the programmer, from a visualiser or another console's programmer.

#include <cstring>
#include <memory>
#include <utility>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/cue_record.h"

static constexpr int CUE_BODY_AT = 12;
// Set by changes and cleared by comms_send_changed_programmer, so many changes between two of its
// calls lead to one sending.
static bool programmer_is_unsent;

void sync_programmer_changed()
{
    programmer_is_unsent = true;
}

void sync_head_programmer_changed(int index)
{
    // Going back by head_offset finds the head's first channel, so the whole head is marked
    // whichever channel was given. Index 105 with offset 5 starts at 100.
    if (const HeadRecord *record = head_patched_record(index))
        for (const HeadRecord &channel : head_records(index - record->head_offset))
            chan_mark_sync(int(channel.index));
    sync_programmer_changed();
}

int comms_on_head_list(int, const CommsMessage &message)
{
    constexpr uint32_t channel_bits = 0xFFFFFF;
    const int count = message.list_count(12, 4);
    const std::unique_ptr<Palette, void (*)(Palette *)> values(
        count > 0 ? alloc_palette(uint32_t(count)) : nullptr, free_palette);
    if (!values)
        return 0;
    // From here on the count is the place of the next entry, so skipped channels leave no gaps.
    values->count = 0;
    for (int i = 0; i < count; ++i) {
        // The top byte is the value and the lower 24 bits are the channel: 0x80000005 sets channel
        // 5 to 128.
        const uint32_t word = message.u32(12 + 4 * i);
        if (!chan_valid(word & channel_bits))
            continue;
        ChannelEntry &entry = values->entries[values->count++];
        entry.channel = word & channel_bits;
        entry.value = uint8_t(word >> 24);
    }
    return pal_apply_record(values.get());
}

int comms_send_programmer(int link)
{
    if (!comms_link_is_open(link))
        return 0;
    uint8_t *message = comms_start_message(link, COMMS_PROGRAMMER);
    memset(message + COMMS_HEADER_SIZE, 0, CUE_BODY_AT - COMMS_HEADER_SIZE);
    // The cue is written straight into the message behind its 12 bytes of header and padding, and
    // can't take more than the rest of the buffer.
    rf_open_memory_write(reinterpret_cast<char *>(message) + CUE_BODY_AT, COMMS_BUFFER_SIZE - CUE_BODY_AT);
    show_write_cue(nullptr, prog_scene, 1);
    const int length = int(rf_memory_length());
    rf_open_memory_write(nullptr, 0);
    // The extra byte is for the final zero, which the receiver needs to find the end of the text.
    // Nothing is sent when the cue came out empty.
    return length && comms_send(link, CUE_BODY_AT + length + 1);
}

void comms_send_changed_programmer()
{
    // The flag is cleared even when the option is off, so changes made in that time aren't sent
    // when it is switched on.
    if (!std::exchange(programmer_is_unsent, false) || !option_prog_sync_mode)
        return;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (is_slave ? link == comms_followed_link() : comms_link_follows(link))
            comms_send_programmer(link);
}

int comms_on_programmer_data(int link, const CommsMessage &message)
{
    // A message without a body counts as an empty text, and an empty text asks for this console's
    // programmer. A text without an end gives null and is refused.
    const char *body = message.holds(CUE_BODY_AT + 1) ? message.text(CUE_BODY_AT) : "";
    if (!body)
        return 0;
    if (!*body)
        return comms_send_programmer(link);
    rf_open_memory_read(body, strlen(body), rf_format_version, option_show_format);
    Scene *scene = rf_begin_read(nullptr, "") && rf_read_token(nullptr, nullptr)
                       ? show_read_cue(nullptr, 1, nullptr, 0)
                       : nullptr;
    // The reader must let go of the message, which is freed soon.
    rf_open_memory_read(nullptr, 0, rf_format_version, option_show_format);
    if (!scene)
        return 0;
    // Restoring the old state, rather than clearing it, keeps a local change that still waits to
    // be sent.
    const bool was_unsent = programmer_is_unsent;
    prog_include_scene(scene);
    programmer_is_unsent = was_unsent; // two consoles mustn't send the same values to each other for ever
    free_scene(scene);
    host_info_message("Included programmer data from other console");
    return 1;
}
