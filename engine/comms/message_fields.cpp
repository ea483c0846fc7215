/*
 * Reads fields out of a received message and builds outgoing ones, both by offset, which must not
 * be negative. The reading side checks the message's length before it touches a field, while a
 * draft grows to fit what is written. A draft's header is completed late: by message(), or by
 * comms_send once send() has copied the bytes into the link's buffer.
 */
#include "engine/comms/message_fields.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/wire/wire.h"

// ---- Reading ---------------------------------------------------------------------------------------------

int CommsMessage::type() const
{
    return u16(COMMS_TYPE_AT);
}

uint16_t CommsMessage::u16(int at) const
{
    return holds(at + 2) ? get_le16(bytes + at) : 0;
}

uint32_t CommsMessage::u32(int at) const
{
    return holds(at + 4) ? get_le32(bytes + at) : 0;
}

float CommsMessage::real(int at) const
{
    return std::bit_cast<float>(u32(at));
}

// Floats behind the end read as 0 and pass as finite, so this doesn't show that they are there.
bool CommsMessage::reals_are_finite(int at, int count) const
{
    for (int i = 0; i < count; ++i)
        if (!std::isfinite(real(at + 4 * i)))
            return false;
    return true;
}

const char *CommsMessage::text(int at) const
{
    const bool ends = at < length && memchr(bytes + at, 0, size_t(length - at));
    return ends ? reinterpret_cast<const char *>(bytes + at) : nullptr;
}

// With entries of 4 bytes from offset 12, a count of 3 needs 24 bytes; a message of 23 gives -1.
int CommsMessage::list_count(int at, int entry_size) const
{
    const int count = u16(COMMS_HEADER_SIZE);
    return holds(at + count * entry_size) ? count : -1;
}

// ---- Writing ---------------------------------------------------------------------------------------------

CommsDraft::CommsDraft(int type, int least_length) : bytes(size_t(std::max(least_length, COMMS_HEADER_SIZE)))
{
    u16(COMMS_TYPE_AT, type);
}

CommsDraft::CommsDraft(const CommsMessage &message) : bytes(message.bytes, message.bytes + message.length) {}

// Growing may move the bytes, so the pointer holds only until the next field is written.
uint8_t *CommsDraft::room(int at, size_t size)
{
    bytes.resize(std::max(bytes.size(), size_t(at) + size));
    return bytes.data() + at;
}

CommsDraft &CommsDraft::u16(int at, int value)
{
    put_le16(room(at, 2), value);
    return *this;
}

CommsDraft &CommsDraft::u32(int at, uint32_t value)
{
    put_le32(room(at, 4), value);
    return *this;
}

CommsDraft &CommsDraft::real(int at, float value)
{
    return u32(at, std::bit_cast<uint32_t>(value));
}

CommsDraft &CommsDraft::raw(int at, std::string_view data)
{
    std::copy(data.begin(), data.end(), room(at, data.size()));
    return *this;
}

CommsDraft &CommsDraft::text(int at, std::string_view text)
{
    *room(at + int(text.size()), 1) = 0;
    // The zero went in first, so the draft has room for the whole text already.
    return raw(at, text);
}

// The result points into this draft: use it before the draft grows or goes away.
CommsMessage CommsDraft::message()
{
    comms_put_header(bytes.data(), get_le16(bytes.data() + COMMS_TYPE_AT), length());
    return {bytes.data(), length()};
}

// A link of -1 is allowed and gives 0, so the result of comms_followed_link can be passed as it
// is.
int CommsDraft::send(int link) const
{
    if (link < 0 || !comms_link_is_open(link))
        return 0;
    uint8_t *buffer = comms_start_message(link, get_le16(bytes.data() + COMMS_TYPE_AT));
    if (length() < COMMS_BUFFER_SIZE) // comms_send refuses and logs longer messages
        std::copy(bytes.begin(), bytes.end(), buffer);
    return comms_send(link, length());
}

int CommsDraft::send_where(const CommsLinkTest &wanted) const
{
    int sent = 0;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link) && wanted(link))
            sent |= send(link);
    return sent;
}

// Outside a handler comms_current_link is -1, so then no open link is left out.
int CommsDraft::send_to_others() const
{
    return send_where([](int link) { return link != comms_current_link; });
}

int CommsDraft::send_to_slaves() const
{
    return send_where([](int link) {
        return link != comms_current_link && comms_links[link].peer_flags & COMMS_PEER_SLAVE;
    });
}
