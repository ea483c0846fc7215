// Requests to the processors, and questions about what is known of them.
#include "engine/services/devices/megapixel_vr.h"

#include <QJsonDocument>

#include "engine/foundation/text/text.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/online/http.h"

// One tick serves all processors, so asking one of them holds back the questions to the others for
// a second.
uint64_t megapixel_last_info_tick;

static constexpr char API_PATH[] = "api/v1/";

void MegapixelVR::sendJson(int entry, const char *verb, const QString &path, const QJsonObject &json)
{
    if (!isEntry(entry))
        return;
    const QUrl url = address(ip_to_qstring(media_servers[entry].address), API_PATH + path);
    const QByteArray body = QJsonDocument(json).toJson(QJsonDocument::Compact);
    // Answers to changes go to onInfoReply as well, so whatever description they contain is taken
    // over like that of a plain request.
    answerTo(manager->sendCustomRequest(http_json_request(url, body), verb, body), &MegapixelVR::onInfoReply);
}

QNetworkReply *MegapixelVR::getPath(int entry, const QString &path)
{
    // The entry is used as an index unchecked; callers test it first.
    return get(ip_to_qstring(media_servers[entry].address), API_PATH + path);
}

int MegapixelVR::postJson(int entry, const QJsonObject &json, const QString &path)
{
    sendJson(entry, "POST", path, json);
    return 0;
}

int MegapixelVR::postJsonText(int entry, const QString &text, const QString &path)
{
    // Text that isn't a JSON object turns into an empty one, and that is still sent.
    return postJson(entry, QJsonDocument::fromJson(text.toUtf8()).object(), path);
}

int MegapixelVR::patchJson(int entry, const QJsonObject &json, bool toData)
{
    sendJson(entry, "PATCH", toData ? "data" : "public", json);
    return 0;
}

int MegapixelVR::getPublic(int entry, const QString &suffix)
{
    if (isEntry(entry))
        answerTo(getPath(entry, "public" + suffix), &MegapixelVR::onInfoReply);
    return 0;
}

int MegapixelVR::requestPreview(int entry)
{
    const int interval = previewInterval ? previewInterval : int(TICKS_PER_SECOND);
    // After a reset the last tick is 0, so the next preview may go out at once, unless the engine
    // has run for less than the interval.
    if (!isEntry(entry) || int64_t(engine_tick - processors[entry].lastPreviewTick) < interval)
        return 0;
    // Noted when sending, so a request that fails uses up the interval too.
    processors[entry].lastPreviewTick = engine_tick;
    answerTo(getPath(entry, "preview/preview"), &MegapixelVR::onPreviewReply);
    return 0;
}

void MegapixelVR::requestInfo(int entry)
{
    if (!isEntry(entry))
        return;
    if (qstricmp(media_servers[entry].name, "test") == 0) {
        makeTestData(entry);
    } else if (engine_tick == 0 || double(engine_tick - megapixel_last_info_tick) > TICKS_PER_SECOND) {
        // applyGroupControl comes here on each call while the display size is 0; the limit of one
        // request a second keeps that from flooding the network.
        getPublic(entry, "");
        megapixel_last_info_tick = engine_tick;
    }
}

void MegapixelVR::makeTestData(int entry)
{
    constexpr uint8_t TEST_GROUPS = 7;
    // Without the reset a second call would append the seven groups and receivers again.
    resetEntry(entry);
    Processor &processor = processors[entry];
    processor.width = 400;
    processor.height = 300;
    for (uint8_t id = 0; id < TEST_GROUPS; ++id) {
        processor.receivers.push_back(
            {uint8_t(entry), QString::asprintf("1.2.3.4.5.%i", id), 0, 0, 60, 30, id});
        // joinGroup isn't used here, so min_x and min_y stay at MEGAPIXEL_NO_POSITION and
        // sendPositions adds no offsets for these groups.
        addGroup(entry, id);
    }
}

void MegapixelVR::resetEntry(int entry)
{
    // Ends the life of the groups and receivers, so pointers to them must not be kept across this.
    // The width returns to 0, which makes applyGroupControl ask for a description.
    if (isEntry(entry))
        processors[entry] = {};
}

void MegapixelVR::refresh(int entry)
{
    resetEntry(entry);
    // The limit may swallow this request; the next applyGroupControl for an enabled entry then
    // tries again.
    requestInfo(entry);
}

MegapixelGroup &MegapixelVR::addGroup(int entry, uint8_t id)
{
    // Growing the vector can move the groups, which invalidates earlier pointers and references to
    // them.
    return processors[entry].groups.emplace_back(MegapixelGroup{.entry = uint8_t(entry), .id = id});
}

MegapixelGroup *MegapixelVR::groupAt(int entry, int n)
{
    return n >= 0 && n < groupCount(entry) ? &processors[entry].groups[size_t(n)] : nullptr;
}

MegapixelGroup *MegapixelVR::findGroup(int entry, int id)
{
    // groupAt gives null behind the last group and for a wrong entry, which ends the loop.
    for (int n = 0; MegapixelGroup *group = groupAt(entry, n); ++n)
        if (group->id == id)
            return group;
    return nullptr;
}

int MegapixelVR::receiverCount(int entry) const
{
    return isEntry(entry) ? int(processors[entry].receivers.size()) : 0;
}

MegapixelReceiver *MegapixelVR::receiverAt(int entry, int n)
{
    return n >= 0 && n < receiverCount(entry) ? &processors[entry].receivers[size_t(n)] : nullptr;
}

std::vector<const MegapixelReceiver *> MegapixelVR::receiversOf(int entry, int groupId) const
{
    // Keeps the order of the receivers, so front() in the functions below is the group's earliest
    // one.
    std::vector<const MegapixelReceiver *> members;
    if (!isEntry(entry))
        return members;
    for (const MegapixelReceiver &receiver : processors[entry].receivers)
        if (receiver.group_id == groupId)
            members.push_back(&receiver);
    return members;
}

int MegapixelVR::groupReceiverCount(int entry, int groupId) const
{
    return int(receiversOf(entry, groupId).size());
}

int MegapixelVR::receiverPixelsW(int entry, int groupId) const
{
    const auto members = receiversOf(entry, groupId);
    return members.empty() ? 0 : members.front()->pixels_w;
}

int MegapixelVR::receiverPixelsH(int entry, int groupId) const
{
    const auto members = receiversOf(entry, groupId);
    return members.empty() ? 0 : members.front()->pixels_h;
}
