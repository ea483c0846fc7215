// A fixture type for a device that the library doesn't know, made of what the device says of its slots.

#include <QString>
#include <algorithm>

#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/attributes.h"
#include "engine/personality/library/library.h"
#include "engine/show/settings/universes.h"

namespace
{
constexpr uint16_t SLOT_LABEL_RED = 0x0205;

const struct {
    uint16_t label_id;
    ATTRIBUTE attribute;
} SLOT_ATTRIBUTES[] = {
    {0x0001, ATTRIB_INTENSITY}, {0x0101, ATTRIB_PAN},          {0x0102, ATTRIB_TILT},
    {0x0201, ATTRIB_COL1},      {0x0202, ATTRIB_CYAN},         {0x0203, ATTRIB_YELLOW},
    {0x0204, ATTRIB_MAGENTA},   {SLOT_LABEL_RED, ATTRIB_CYAN}, {0x0206, ATTRIB_MAGENTA}, // green
    {0x0207, ATTRIB_YELLOW},                                                             // blue
    {0x0208, ATTRIB_CTC},       {0x0209, ATTRIB_CTO},                                    // colour scroll
    {0x0301, ATTRIB_GOBO1},                                                              // static gobos
    {0x0302, ATTRIB_GOBO2},                                                              // rotating gobos
    {0x0303, ATTRIB_FX1},                                                                // prisms
    {0x0304, ATTRIB_FX2},                                                                // effects wheel
    {0x0401, ATTRIB_IRIS},      {0x0402, ATTRIB_FROST2},                                 // edge
    {0x0403, ATTRIB_FROST1},    {0x0404, ATTRIB_SHUT},                                   // strobe
    {0x0405, ATTRIB_ZOOM},      {0x0406, ATTRIB_FRAME1},       {0x0407, ATTRIB_CONT5},   // shutter rotation
    {0x0408, ATTRIB_CONT5},                                                              // douser
    {0x0409, ATTRIB_CONT6},                                                              // barn door
    {0x0501, ATTRIB_CONT1},                                                              // lamp control
    {0x0502, ATTRIB_CONT2},                                                              // fixture control
    {0x0503, ATTRIB_CONT3},                                                              // fixture speed
    {0x0504, ATTRIB_MACRO1},
};

// Attributes for slots of unknown use, in the order in which they are given.
const ATTRIBUTE SPARE_ATTRIBUTES[] = {ATTRIB_CONT3,  ATTRIB_CONT4,  ATTRIB_CONT5,  ATTRIB_CONT6,
                                      ATTRIB_CONT7,  ATTRIB_CONT8,  ATTRIB_MACRO2, ATTRIB_FRAME1,
                                      ATTRIB_FRAME2, ATTRIB_FRAME3, ATTRIB_FRAME4, ATTRIB_FRAME5,
                                      ATTRIB_FRAME6, ATTRIB_FRAME7, ATTRIB_FRAME8, ATTRIB_INTENSITY};

uint32_t spare_attribute(std::span<const PersonChannel> channels)
{
    for (uint32_t attribute : SPARE_ATTRIBUTES)
        if (!std::ranges::count(channels, attribute, &PersonChannel::attribute))
            return attribute;
    return ATTRIB_FX8;
}

// `earlier` are the channels before the slot's own.
uint32_t attribute_of_slot(const RdmSlot &slot, std::span<const PersonChannel> earlier)
{
    // A secondary slot has the offset of its primary one in place of a label.
    const bool names_primary = slot.type != RDM_SLOT_PRIMARY && slot.label_id < earlier.size();
    if (names_primary && slot.type == RDM_SLOT_FINE)
        return earlier[slot.label_id].attribute;
    const int attribute = names_primary ? RDM_NO_ATTRIBUTE : rdm_slot_attribute(slot.label_id);
    return attribute == RDM_NO_ATTRIBUTE ? spare_attribute(earlier) : uint32_t(attribute);
}

void describe_channel(Personality *type, int offset)
{
    const RdmSlot slot = offset < RDM_SLOTS_MAX ? rdm_slots[offset] : RdmSlot{};
    PersonChannel &channel = type->channels[offset];
    channel.attribute = attribute_of_slot(slot, {type->channels, size_t(offset)});
    channel.type2 = attr_channel_code(int(channel.attribute));
    const bool intensity = channel.attribute == ATTRIB_INTENSITY;
    channel.type = (slot.type == RDM_SLOT_FINE ? CHAN_16LO : CHAN_16BIT) | (intensity ? CHAN_HTP : CHAN_LTP);
    qstr_to_cbuf(QString::fromUtf8(slot.description), channel.name, sizeof channel.name);

    // An intensity is dark by default and lit when located.
    constexpr uint8_t FULL = 255;
    channel.locate_value = PERSON_VALUE_SET | (intensity && !slot.default_value ? FULL : slot.default_value);
    channel.default_value = PERSON_VALUE_SET | (intensity ? 0 : slot.default_value);
    if (slot.label_id == SLOT_LABEL_RED)
        type->options |= HEAD_OPTIONS_RGB;
}

QByteArray name_part(const QByteArray &text, size_t field_size)
{
    char field[PERSON_TEXT_SIZE];
    qstr_to_cbuf(QString::fromUtf8(text).replace('_', ' '), field, std::min(field_size, sizeof field));
    return QByteArray(field).trimmed();
}

// A fixture type is found again by its three names, so each must fit its field, and together the file stem.
QByteArray new_type_name(const RdmDevice &device)
{
    constexpr size_t MODE_SIZE = 24;
    const QByteArray model = name_part(device.model_description, PERSON_NAME_SIZE);
    const QByteArray mode = device.personality_description[0]
                                ? name_part(device.personality_description, MODE_SIZE)
                                : QByteArray::number(device.footprint) + "ch";
    const QByteArray rest = '_' + model + '_' + mode;
    return name_part(device.manufacturer_label, size_t(PERSON_TEXT_SIZE - rest.size())) + rest;
}

// The fixture type of this name, which the user may have made for such a device without giving its RDM ids.
Personality *type_in_library(const QByteArray &name)
{
    char path[PATH_FIELD_SIZE];
    if (Personality *loaded = pers_find_by_stem(name))
        return loaded;
    return pers_locate_hed_file(name, path, sizeof path) ? pers_load_file(path) : nullptr;
}
} // namespace

int rdm_slot_attribute(int label_id)
{
    for (const auto &entry : SLOT_ATTRIBUTES)
        if (entry.label_id == label_id)
            return entry.attribute;
    return RDM_NO_ATTRIBUTE;
}

int rdm_create_personality(const RdmDevice *device)
{
    if (!device || !device->footprint || device->footprint > UNIVERSE_SLOTS ||
        !device->manufacturer_label[0] || !device->model_description[0] || !rdm_slots[0].label_id)
        return 0;
    const QByteArray name = new_type_name(*device);
    if (Personality *known = type_in_library(name)) {
        if (pers_channel_count(known) != device->footprint)
            return 0;
        known->rdm_model_2 = device->model_id;
        known->rdm_personality_2 = device->personality;
        chosen_personality = known;
        return 1;
    }
    Personality *type = pers_save_as_new(name, device->footprint);
    if (!type)
        return 0;
    chosen_personality = type;
    type->esta_id = rdm_maker(device->uid);
    type->rdm_model = device->model_id;
    type->rdm_personality = device->personality;
    for (int offset = 0; offset < device->footprint; ++offset)
        describe_channel(type, offset);
    pers_refresh_derived(type);

    // The new type's file has only empty channels so far, and is saved again.
    if (head_editor_path[0] && pers_save_file(head_editor_path, type))
        headidx_refresh_file(head_editor_path);
    constexpr int HEAD_EDITOR_WINDOW = 11;
    host_refresh_window(HEAD_EDITOR_WINDOW);
    host_log_debug("Created %s", pers_hed_file_name(type));
    return 1;
}
