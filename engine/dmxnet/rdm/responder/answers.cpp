/*
 * Turns a request into the reply of one responder. rdmresp_answer sorts by command class and
 * parameter: file transfer goes to rdmresp_answer_transfer, the rest to answer_get or answer_set.
 * These build an RdmAnswer by chaining its append methods, so the order of the calls is the order
 * of the bytes in the reply. Values come from the fields of the RdmResponderDevice, but the
 * description of a personality is looked up in the head index when it is asked for.
 */
#include "engine/dmxnet/rdm/responder/answers.h"

#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/responder/file_transfer.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/personality/index/index.h"
#include "engine/personality/match/rdm_match.h"
#include "engine/show/heads/personality.h"

RdmAnswer &RdmAnswer::byte(int value)
{
    // Keeps the low eight bits, which word() relies on: word(0x1234) appends 0x12 and then 0x34.
    data += char(value);
    return *this;
}

RdmAnswer &RdmAnswer::word(int value)
{
    return byte(value >> 8).byte(value);
}

RdmAnswer &RdmAnswer::dword(uint32_t value)
{
    return word(uint16_t(value >> 16)).word(uint16_t(value));
}

RdmAnswer &RdmAnswer::text(const char *text, int field_size)
{
    // Counts bytes. "abc" in a field of 32 gets 29 zeros; a longer text is cut, and one that fills
    // the field has no zero behind it.
    data += QByteArray(text).leftJustified(field_size, 0, true);
    return *this;
}

namespace
{
// Parameters that responders offer beside those that every device has.
const RdmPid OFFERED_PIDS[] = {PID_DEVICE_MODEL_DESCRIPTION,
                               PID_MANUFACTURER_LABEL,
                               PID_DEVICE_LABEL,
                               PID_DMX_PERSONALITY,
                               PID_DMX_PERSONALITY_DESCRIPTION,
                               PID_FTC_INITIATE,
                               PID_FTC_TRANSFER_UPLOAD,
                               PID_FTC_COMMIT,
                               PID_FTC_CANCEL,
                               PID_FTC_GET_FILELIST,
                               PID_FTC_TRANSFER_DOWNLOAD};

// Two bytes for each PID, 22 in all. A parameter that is added to answer_get belongs in
// OFFERED_PIDS too, or a controller that goes by this list won't ask for it.
RdmAnswer supported_parameters()
{
    RdmAnswer answer;
    for (RdmPid pid : OFFERED_PIDS)
        answer.word(pid);
    return answer;
}

RdmAnswer device_info(const RdmResponderDevice &device)
{
    // The order and widths below are those of DEVICE_INFO in E1.20: 2 + 2 + 2 + 4 + 2 + 1 + 1 + 2
    // + 2 + 1 = 19 bytes.
    constexpr int PROTOCOL_VERSION = 0x0100, SUB_DEVICES = 0;
    RdmAnswer answer;
    answer.word(PROTOCOL_VERSION).word(device.model_id).word(device.product_category);
    answer.dword(device.software_version).word(device.footprint);
    answer.byte(device.personality).byte(device.personality_count);
    return answer.word(device.start_address).word(SUB_DEVICES).byte(device.sensor_count);
}

// A type can be unloaded between the unpatching of its head and the next rebuild.
bool is_loaded(const Personality *type)
{
    // Only addresses are compared, since `type` may point to memory that has been released. For a
    // null `type` the answer is false.
    const Personality *loaded = personalities;
    while (loaded && loaded != type)
        loaded = loaded->next;
    return loaded;
}

// The mode with this number; else the mode at this place in the list, if it has no number of its own.
const HeadIndexEntry *find_mode(const Personality *type, int number)
{
    if (!is_loaded(type))
        return nullptr;
    // Held back until the loop ends, because a later entry that has the number as its own goes
    // first.
    const HeadIndexEntry *by_place = nullptr;
    int place = 0;
    for (int position : headidx_model_modes(type).positions) {
        const HeadIndexEntry *entry = headidx_entry(position);
        // Entries without both ids are passed over and don't take up a place.
        if (!entry->rdm_manufacturer && !entry->rdm_model)
            continue;
        if (number && entry->rdm_personality == number)
            return entry;
        // With own numbers 0, 3, 0 in the list, 1 finds the first entry by place and 3 the second
        // by its number. 2 finds nothing, as the entry at that place has a number of its own.
        if (++place == number && !entry->rdm_personality)
            by_place = entry;
    }
    return by_place;
}

RdmAnswer personality_description(const RdmResponderDevice &device, int number)
{
    if (const HeadIndexEntry *mode = find_mode(device.head_personality, number))
        return RdmAnswer().byte(number).word(mode->channel_count).text(mode->mode);
    // An unknown number is still acknowledged, with number 0, no channels and a blank text.
    return RdmAnswer().byte(0).word(0).text("");
}

RdmAnswer answer_get(const RdmResponderDevice &device, const RdmMessage &request)
{
    switch (request.pid) {
    case PID_QUEUED_MESSAGE:
    case PID_STATUS_MESSAGES:
        // Nothing is ever queued here, so both get an empty list of status messages. The PID is
        // set because it differs from that of a request for PID_QUEUED_MESSAGE.
        return {.pid = PID_STATUS_MESSAGES};
    case PID_SUPPORTED_PARAMETERS:
        return supported_parameters();
    case PID_DEVICE_INFO:
        return device_info(device);
    case PID_DEVICE_MODEL_DESCRIPTION:
        return RdmAnswer().text(device.model_description);
    case PID_MANUFACTURER_LABEL:
        return RdmAnswer().text(device.manufacturer_label);
    case PID_DEVICE_LABEL:
        return RdmAnswer().text(device.device_label);
    case PID_DMX_PERSONALITY:
        return RdmAnswer().byte(device.personality).byte(device.personality_count);
    case PID_DMX_PERSONALITY_DESCRIPTION:
        // A request without data reads as number 0, which find_mode matches to no mode.
        return personality_description(device, request.data[0]);
    case PID_DMX_START_ADDRESS:
        return RdmAnswer().word(device.start_address);
    case PID_IDENTIFY_DEVICE:
        return RdmAnswer().byte(device.identify);
    }
    return RdmAnswer::nack(RDM_NR_UNKNOWN_PID);
}

template <typename Field> RdmAnswer set_number(Field &field, const RdmMessage &request)
{
    // One byte for a start address, which takes two, is refused and leaves the field as it was.
    // More data than needed are accepted and ignored.
    if (request.size < int(sizeof field))
        return RdmAnswer::nack(RDM_NR_FORMAT_ERROR);
    field = Field(sizeof field == 1 ? request.data[0] : request.word(0));
    return {};
}

// A SET changes only the responder, until the next rebuild: nobody on the network may edit the show.
RdmAnswer answer_set(RdmResponderDevice &device, const RdmMessage &request)
{
    switch (request.pid) {
    case PID_DMX_PERSONALITY:
        return set_number(device.personality, request);
    case PID_DMX_START_ADDRESS:
        return set_number(device.start_address, request);
    case PID_IDENTIFY_DEVICE:
        return set_number(device.identify, request);
    }
    return RdmAnswer::nack(RDM_NR_UNKNOWN_PID);
}
} // namespace

RdmAnswer rdmresp_answer(RdmResponderDevice *device, const RdmMessage &request)
{
    // Past this test, whatever isn't a GET is a SET; the choice at the end depends on that.
    if (request.command_class != RDM_GET && request.command_class != RDM_SET)
        return RdmAnswer::nack(RDM_NR_UNSUPPORTED_CLASS);
    if (rdm_is_ftc_pid(request.pid))
        return rdmresp_answer_transfer(device, request);
    return request.command_class == RDM_GET ? answer_get(*device, request) : answer_set(*device, request);
}
