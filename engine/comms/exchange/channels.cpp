// The output words of channels, for consoles that show or share them.

#include <algorithm>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/kinds.h"
#include "engine/foundation/host/host.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"

bool sync_values_changed;

static constexpr int WORDS_A_MESSAGE = 200;

// Splits the range into messages of at most 200 words: 450 channels from 0 go out as 200, 200 and
// 50. The result is that of the last message, or 0 when the range is empty.
int comms_send_channel_data(int link, int count, int first)
{
    const int end = std::min(first + count, channel_count);
    int sent = 0;
    // The first channel travels in a 16-bit field, so no message can start beyond 65535.
    for (; first < end && first <= UINT16_MAX; first += WORDS_A_MESSAGE) {
        const int words = std::min(end - first, WORDS_A_MESSAGE);
        CommsDraft draft(COMMS_CHANNEL_DATA);
        draft.u16(10, words).u16(12, first);
        for (int i = 0; i < words; ++i)
            draft.u32(16 + 4 * i, channel_output[first + i]);
        sent = draft.send(link);
    }
    return sent;
}

int comms_on_channel_request(int link, const CommsMessage &message)
{
    return comms_send_channel_data(link, message.u16(10), message.u16(12));
}

int comms_on_channel_data(int, const CommsMessage &message)
{
    const int count = message.list_count(16, 4);
    const int first = message.u16(12);
    // The whole range is tested before anything is written, so a refused message changes no word.
    if (count < 0 || count > WORDS_A_MESSAGE || first + count > channel_count)
        return 0;
    for (int i = 0; i < count; ++i)
        remote_channel_words[first + i] = message.u32(16 + 4 * i);
    return 1;
}

int comms_on_channels_taken_back(int, const CommsMessage &message)
{
    if (!(message.u16(10) & SYNC_TO_SLAVES) || message.u32(12))
        return 0;
    multi_console_mode = 0;
    std::ranges::fill(multi_console_table, 0);
    host_info_message("Channels taken back by master console");
    return 1;
}

int comms_on_type59(int, const CommsMessage &message)
{
    const int count = message.list_count(12, 4);
    if (count < 0)
        return 0;
    // Channel numbers come from the sender, so each is tested before it serves as an index.
    // Invalid ones are skipped, and the rest still count.
    for (int i = 0; i < count; ++i)
        if (const uint32_t channel = message.u32(12 + 4 * i); chan_valid(channel))
            head_table[channel].sync_flags |= SYNC_VALUE;
    // Only a console that isn't a slave passes the request on, so it goes down from the master and
    // no further.
    if (!is_slave)
        CommsDraft(message).send_to_slaves();
    return 1;
}

int comms_on_type61(int link, const CommsMessage &message)
{
    CommsDraft draft(COMMS_CHANNEL_VALUES, 12);
    int count = 0;
    // The number of pairs goes into a 16-bit field, which ends the walk at 65535. Each pair takes
    // 8 bytes, so the third has its channel at 28 and its word at 32.
    for (const HeadRecord *record = patched_channels; record && count < UINT16_MAX;
         record = record->next_patched) {
        const uint32_t word = channel_output[record->index];
        if (record->owner_number == message.u32(12) && uint8_t(word) != OUTPUT_UNDRIVEN) {
            draft.u32(12 + 8 * count, record->index).u32(16 + 8 * count, word);
            ++count;
        }
    }
    return draft.u16(10, count).send(link);
}

int comms_on_channel_values(int, const CommsMessage &message)
{
    const int count = message.list_count(12, 8);
    if (count < 0)
        return 0;
    std::vector<RemoteChannelValue> values;
    for (int i = 0; i < count; ++i)
        values.push_back({message.u32(12 + 8 * i), message.u32(16 + 8 * i)});
    // The new list replaces the old one, so an empty list clears all remote values. A malformed
    // list has returned above and leaves them alone.
    chan_clear_remote_values();
    chan_set_remote_values(values.data(), count);
    return 1;
}
