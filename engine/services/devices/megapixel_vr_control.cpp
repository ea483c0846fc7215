// From the DMX channels of a group to requests.
#include "engine/services/devices/megapixel_vr.h"

#include <cmath>

#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/sync.h"

// From 0 to just under 1.
static float control_fraction(const uint8_t (&value)[2])
{
    // The coarse byte counts 256 times: 0x80, 0x00 gives 32768 / 65536 = 0.5, and two bytes of 255
    // stay just below 1.
    return float(value[0] << 8 | value[1]) / 65536;
}

// Of two consoles with one show only the one in charge speaks to the processors.
static bool other_console_in_charge()
{
    constexpr uint32_t STANDING_BY = 4;
    return ms_state == MS_STATE_SLAVE || ms_state == STANDING_BY;
}

static QJsonObject ingest_pattern(uint8_t selector)
{
    const QStringList types = {"", "red", "green", "blue", "white", "black"};
    // Selector 6 is a pattern of the group itself, which sendGroupValues sends, and 255 picks an
    // input, so both switch this pattern off.
    const bool enabled =
        selector != MEGAPIXEL_OFF && selector != MEGAPIXEL_GROUP_PATTERN && selector != MEGAPIXEL_HDMI;
    return {{"enabled", enabled},
            {"motion", false},
            {"type", selector == MEGAPIXEL_IDENTIFY ? QString("blue") : types.value(selector, "")}};
}

// Compares the channels with those last sent and sends the difference at most once in a period. A
// change that has to wait isn't queued: last_sent stays as it was, so a later call finds the
// difference again and sends the values of that moment.
void MegapixelVR::applyGroupControl(int entry, const MegapixelGroupControl &control)
{
    constexpr double SEND_PERIOD = 2 * TICKS_PER_SECOND; // unless the processor answers sooner
    if (!isEntry(entry))
        return;
    // Forgetting the description here means that an entry which is enabled again gets asked anew.
    if (!media_server_copy(entry).has(MEDIA_ENABLED))
        return resetEntry(entry);
    if (other_console_in_charge() || !control.group)
        return;
    // Positions are parts of the display, so nothing can be sent before its size is known.
    if (processors[entry].width == 0 || processors[entry].height == 0)
        return requestInfo(entry);
    MegapixelGroup *group = findGroup(entry, control.group - 1);
    if (!group) {
        group = &addGroup(entry, uint8_t(control.group - 1));
        // A group that no receiver has brought along takes the present channels as sent, so only a
        // later change goes out.
        group->last_sent = control;
        group->min_x = group->min_y = 0;
    }
    const MegapixelGroupControl before = group->last_sent;
    if (control == before ||
        (group->last_sent_tick && double(engine_tick - group->last_sent_tick) < SEND_PERIOD))
        return;
    if (!media_server_copy(entry).has(MEDIA_NO_POSITIONS))
        sendPositions(*group, control);
    sendGroupValues(*group, control);
    if (group->id == 0 && control.selector != before.selector)
        sendSelector(entry, before.selector, control.selector);
    if (group->id == 0 && control.media != before.media)
        sendMedia(entry, control.media);
    group->last_sent_tick = engine_tick;
    // Must come after the sending, because sendGroupValues still compares with the old selector in
    // last_sent.
    group->last_sent = control;
}

// Sends {"dev": {keys[0]: {keys[1]: ... value}}}.
void MegapixelVR::patchDevice(int entry, const QStringList &keys, QJsonValue value, bool toData)
{
    // Built from the inside out: with the keys "groups" and "3" the value is first wrapped as "3",
    // then as "groups", and last as "dev".
    for (auto key = keys.rbegin(); key != keys.rend(); ++key)
        value = QJsonObject{{*key, value}};
    patchJson(entry, {{"dev", value}}, toData);
}

// The group moves as a whole: its receivers keep their distances.
void MegapixelVR::sendPositions(const MegapixelGroup &group, const MegapixelGroupControl &control)
{
    const Processor &processor = processors[group.entry];
    // With x at 0x8000 and a width of 400 the group starts at 200. Receivers at 120 and 200, whose
    // least is 120, then go to 200 and 280.
    const double x = std::trunc(control_fraction(control.x) * processor.width);
    const double y = std::trunc(control_fraction(control.y) * processor.height);
    const auto offset = [](double own, double least) {
        // Without a known minimum the receivers all go to the group's own position.
        return least < MEGAPIXEL_NO_POSITION ? own - least : 0;
    };
    for (const MegapixelReceiver *receiver : receiversOf(group.entry, group.id)) {
        const QJsonObject position = {{"x", x + offset(receiver->x, group.min_x)},
                                      {"y", y + offset(receiver->y, group.min_y)}};
        patchDevice(group.entry, {"receivers", receiver->key}, position);
    }
}

void MegapixelVR::sendGroupValues(const MegapixelGroup &group, const MegapixelGroupControl &control)
{
    // Doubled, so that 0x8000 gives 1 and the full value just under 2.
    const QJsonObject gains = {{"i", 2 * control_fraction(control.intensity)},
                               {"r", control_fraction(control.red)},
                               {"g", control_fraction(control.green)},
                               {"b", control_fraction(control.blue)}};
    // The bytes widen to int before the sign changes, so a mask of 10 pixels is sent as -10.
    const QJsonObject edges = {{"t", -control.mask_top},
                               {"l", -control.mask_left},
                               {"b", -control.mask_bottom},
                               {"r", -control.mask_right}};
    const bool masked = control.mask_top || control.mask_left || control.mask_bottom || control.mask_right;
    QJsonObject values = {{"gains", gains}, {"mask", QJsonObject{{"enabled", masked}, {"offset", edges}}}};
    // The pattern is mentioned only when the selector enters or leaves 6; otherwise the request
    // leaves it out.
    const bool hadPattern = group.last_sent.selector == MEGAPIXEL_GROUP_PATTERN;
    const bool hasPattern = control.selector == MEGAPIXEL_GROUP_PATTERN;
    if (hasPattern && !hadPattern)
        values["testPattern"] = QJsonObject{{"enabled", true}, {"a", 1}, {"b", 1}, {"g", 1}, {"r", 1}};
    else if (hadPattern && !hasPattern)
        values["testPattern"] = QJsonObject{{"enabled", false}};
    patchDevice(group.entry, {"groups", QString::number(group.id)}, values);
}

void MegapixelVR::sendSelector(int entry, uint8_t before, uint8_t now)
{
    patchDevice(entry, {"ingest", "testPattern"}, ingest_pattern(now));
    // The input is touched only on the way into or out of 255, so a change from red to green
    // doesn't switch it.
    if (before == MEGAPIXEL_HDMI || now == MEGAPIXEL_HDMI)
        patchDevice(entry, {"ingest", "input"}, now == MEGAPIXEL_HDMI ? "hdmi" : "sdi1");
    if (before != MEGAPIXEL_IDENTIFY && now != MEGAPIXEL_IDENTIFY)
        return;
    // Going from 254 to another selector sends false to each receiver, one request apiece.
    for (const MegapixelReceiver &receiver : processors[entry].receivers)
        patchDevice(entry, {"receivers", receiver.key, "identifyEnabled"}, now == MEGAPIXEL_IDENTIFY, true);
}

void MegapixelVR::sendMedia(int entry, uint8_t media)
{
    constexpr uint8_t WHITE_PICTURE = 255;
    // Other values don't choose a picture: a change from 10 to 20 just sends the switch-off again.
    if (media == WHITE_PICTURE)
        postJson(entry, {{"name", "whitefullhd.png"}}, "media/show");
    else
        patchDevice(entry, {"ingest", "testPattern", "mediaEnabled"}, false, true);
}
