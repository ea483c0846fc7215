#pragma once
// Reading the fields of a message that came, and putting one together. Offsets count from its header.

#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

// A whole message. What lies behind its end reads as 0, so ask `holds` for whatever must be there.
struct CommsMessage {
    const uint8_t *bytes;
    int length;

    bool holds(int64_t end) const { return end <= length; }
    int type() const;
    uint16_t u16(int at) const;
    uint32_t u32(int at) const;
    float real(int at) const;
    bool reals_are_finite(int at, int count) const;
    const char *text(int at) const; // null when the text doesn't end within the message
    // The length of a list whose entries start at `at` and whose count is at offset 10; -1 when the message
    // is too short for so many entries.
    int list_count(int at, int entry_size) const;
};

using CommsLinkTest = std::function<bool(int link)>;

// A message to be sent. It grows with its fields; what lies between them is 0.
class CommsDraft
{
public:
    explicit CommsDraft(int type, int least_length = 0);
    explicit CommsDraft(const CommsMessage &message); // a copy of a message, to pass it on

    CommsDraft &u16(int at, int value);
    CommsDraft &u32(int at, uint32_t value);
    CommsDraft &real(int at, float value);
    CommsDraft &raw(int at, std::string_view data);
    CommsDraft &text(int at, std::string_view text); // appends a zero to the text
    int length() const { return int(bytes.size()); }
    CommsMessage message();

    // The send functions give 1 when the message went to a link.
    int send(int link) const;
    int send_where(const CommsLinkTest &wanted) const;
    int send_to_others() const; // all but the link whose message is being handled
    int send_to_slaves() const; // all slaves but the one whose message is being handled

private:
    uint8_t *room(int at, size_t size);

    std::vector<uint8_t> bytes;
};
