// The client of the LED processors' JSON interface, and what they have told it. See megapixel.h.
#pragma once

#include <QJsonObject>
#include <vector>

#include "engine/services/devices/device_client.h"
#include "engine/services/devices/megapixel.h"
#include "engine/services/media_servers.h"

class MegapixelVR : public DeviceClient
{
    Q_OBJECT

public:
    explicit MegapixelVR(QObject *parent = nullptr) : DeviceClient(parent) {}
    static bool isEntry(int entry) { return entry >= 0 && entry < MEDIA_SERVERS; }

    // Paths are those below "/api/v1/". All give 0.
    int postJson(int entry, const QJsonObject &json, const QString &path);
    int postJsonText(int entry, const QString &text, const QString &path);
    int patchJson(int entry, const QJsonObject &json, bool toData); // `toData`: to "data", else to "public"
    int getPublic(int entry, const QString &suffix);
    int requestPreview(int entry);

    void applyGroupControl(int entry, const MegapixelGroupControl &control);
    void requestInfo(int entry); // an entry named "test" gets a made-up description
    void resetEntry(int entry);
    void refresh(int entry);
    void setPreviewInterval(int ticks) { previewInterval = ticks; }

    int displayWidth(int entry) const { return isEntry(entry) ? int(processors[entry].width) : 0; }
    int displayHeight(int entry) const { return isEntry(entry) ? int(processors[entry].height) : 0; }
    int groupCount(int entry) const { return isEntry(entry) ? int(processors[entry].groups.size()) : 0; }
    MegapixelGroup *groupAt(int entry, int n);
    MegapixelGroup *findGroup(int entry, int id);
    int receiverCount(int entry) const;
    MegapixelReceiver *receiverAt(int entry, int n);
    int groupReceiverCount(int entry, int groupId) const;
    int receiverPixelsW(int entry, int groupId) const;
    int receiverPixelsH(int entry, int groupId) const;

private slots:
    void onInfoReply();
    void onPreviewReply();

private:
    struct Processor {
        double x = 0; // the display, in pixels
        double y = 0;
        double width = 0; // 0 until the processor has described itself
        double height = 0;
        uint64_t lastPreviewTick = 0;
        std::vector<MegapixelGroup> groups;
        std::vector<MegapixelReceiver> receivers;
    };

    void sendJson(int entry, const char *verb, const QString &path, const QJsonObject &json);
    QNetworkReply *getPath(int entry, const QString &path);
    std::vector<const MegapixelReceiver *> receiversOf(int entry, int groupId) const;
    MegapixelGroup &addGroup(int entry, uint8_t id);
    void makeTestData(int entry);

    static int entryOf(const QNetworkReply *reply); // -1 for none
    void takeDescription(int entry, const QJsonObject &device);
    void takeReceivers(int entry, const QJsonObject &receivers);
    void joinGroup(const MegapixelReceiver &receiver);

    void patchDevice(int entry, const QStringList &keys, QJsonValue value, bool toData = false);
    void sendPositions(const MegapixelGroup &group, const MegapixelGroupControl &control);
    void sendGroupValues(const MegapixelGroup &group, const MegapixelGroupControl &control);
    void sendSelector(int entry, uint8_t before, uint8_t now);
    void sendMedia(int entry, uint8_t media);

    Processor processors[MEDIA_SERVERS];
    int previewInterval = 0; // engine ticks; 0 = a second
};

extern MegapixelVR *megapixel_instance;   // made by the first megapixel_apply
extern uint64_t megapixel_last_info_tick; // of the last request for a description, to whichever processor
