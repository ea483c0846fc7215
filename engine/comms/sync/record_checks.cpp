// The readers of heads and items work in place and fill what is missing with zeros, which suits a file that
// is all there is. A record of another console would wipe a good object that way, so it is looked at first.

#include <cctype>
#include <cmath>
#include <cstring>

#include "engine/comms/sync/applying.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/items.h"

namespace
{

// Skips fields. False when the record ends before the next field.
bool pass_fields(int count)
{
    for (; count > 0; --count)
        rf_read_text(nullptr, nullptr, 0);
    return !rf_record_ended && !rf_eof;
}

bool fields_are_finite(int count, float (*read)(FILE *))
{
    for (; count > 0; --count)
        if (rf_record_ended || !std::isfinite(read(nullptr)))
            return false;
    return true;
}

bool item_is_sound(uint32_t id)
{
    constexpr int words_before_place = 10, place_values = 7, sizes = 3, words_before_parameters = 3;
    if (rf_read_hex32(nullptr) != id || !id || id > ITEM_MAX_ID)
        return false;
    const int kind = rf_read_hex16(nullptr);
    if (!pass_fields(words_before_place) || !fields_are_finite(place_values, rf_read_coded_float))
        return false;
    if (kind == ITEM_HEAD)
        return rf_read_hex32(nullptr) < uint32_t(channel_count) && pass_fields(1);
    return kind != ITEM_OBJECT ||
           (pass_fields(1) && fields_are_finite(sizes, rf_read_float) &&
            (!pass_fields(words_before_parameters) || fields_are_finite(sizes, rf_read_float)));
}

bool head_is_sound(uint32_t index)
{
    constexpr int name_and_type = 2, values_before_gel = 5;
    if (rf_read_hex32(nullptr) != index || !chan_valid(index) || !pass_fields(name_and_type))
        return false;
    const Personality *personality = sync_personality_of(rf_read_hex16(nullptr));
    const uint32_t offset = rf_read_hex16(nullptr);
    return personality && offset < personality->channel_count && offset < index &&
           chan_valid(int64_t(index - offset) + personality->channel_count - 1) &&
           pass_fields(values_before_gel);
}

bool ends_with_a_record(const char *payload, int length)
{
    while (length > 0 && isspace(uint8_t(payload[length - 1])))
        --length;
    return length > 0 && payload[length - 1] == ';' && !memchr(payload, 0, size_t(length));
}

} // namespace

bool sync_records_are_sound(const char *payload, int length, uint32_t id, int format)
{
    char token[rf_field_size];
    rf_open_memory_read(payload, size_t(length), rf_format_version, format);
    if (!rf_begin_read(nullptr, "") || !rf_read_token(nullptr, token))
        return false;
    if (token[0] == 'P') // some consoles leave out a personality's last ';', and its reader checks the rest
        return rf_read_hex16(nullptr) == id && !rf_read_token(nullptr, token);
    do {
        if (token[0] == 'P' || (token[0] == 'H' && !item_is_sound(id)) ||
            (token[0] == 'L' && !head_is_sound(id)))
            return false;
    } while (rf_read_token(nullptr, token));
    return ends_with_a_record(payload, length);
}
