// The fields of a head index entry in the order in which every file of the index holds them. Behind these
// follow the 64 attribute channels, the library offset and the UUID.
#pragma once

#include "engine/personality/index/index.h"

#include <cstddef>

struct HeadIndexField {
    enum Kind { TEXT, COUNT, WORD, LIBRARY_FLAGS, SOURCE_FLAGS, RDM_ID } kind;
    size_t offset;
    size_t size; // room for a text
};

constexpr size_t HEADIDX_CSV_ORIGIN_SIZE = 50; // the cache keeps only this much of an origin file stem

#define HEADIDX_FIELD(kind, name)                                                                            \
    HeadIndexField                                                                                           \
    {                                                                                                        \
        HeadIndexField::kind, offsetof(HeadIndexEntry, name), sizeof HeadIndexEntry::name                    \
    }
constexpr HeadIndexField headidx_fields[] = {
    HEADIDX_FIELD(TEXT, manufacturer),
    HEADIDX_FIELD(TEXT, name),
    HEADIDX_FIELD(TEXT, mode),
    HEADIDX_FIELD(TEXT, file_stem),
    HEADIDX_FIELD(COUNT, channel_count),
    HEADIDX_FIELD(WORD, icon_id),
    HEADIDX_FIELD(TEXT, capture_manufacturer),
    HEADIDX_FIELD(TEXT, capture_name),
    HEADIDX_FIELD(TEXT, wyg_name),
    HEADIDX_FIELD(TEXT, origin_stem),
    HEADIDX_FIELD(LIBRARY_FLAGS, library_flags),
    HEADIDX_FIELD(RDM_ID, rdm_manufacturer),
    HEADIDX_FIELD(RDM_ID, rdm_model),
    HEADIDX_FIELD(RDM_ID, rdm_personality),
    HEADIDX_FIELD(TEXT, alias),
    HEADIDX_FIELD(SOURCE_FLAGS, source_flags),
};
#undef HEADIDX_FIELD

inline char *headidx_text(HeadIndexEntry &entry, const HeadIndexField &field)
{
    return reinterpret_cast<char *>(&entry) + field.offset;
}
inline const char *headidx_text(const HeadIndexEntry &entry, const HeadIndexField &field)
{
    return reinterpret_cast<const char *>(&entry) + field.offset;
}

// The numbers as every file of the index holds them: the channel count in decimal, the others in hexadecimal.
struct HeadIndexText {
    char text[40];
};
HeadIndexText headidx_number_text(const HeadIndexEntry &entry, const HeadIndexField &field);
void headidx_set_number(HeadIndexEntry &entry, const HeadIndexField &field, uint32_t value);

// "{8-4-4-4-12}". A text that is none gives the null UUID.
HeadIndexText headidx_uuid_text(const uint8_t *uuid);
void headidx_parse_uuid(const char *text, uint8_t *uuid);
