// Watches and switches the panels of lyntec_panels, whenever the host asks. Use it on the engine's thread.
// Panels, relays and zones count from 0. The results are 1 when a request was sent.
#pragma once

#include "engine/services/devices/device_client.h"
#include "engine/services/devices/lyntec_panels.h"

class Lyntec : public DeviceClient
{
    Q_OBJECT

public:
    explicit Lyntec(QObject *parent = nullptr);

    int requestStatus(int panel) { return request(panel, "p1.cgi", &Lyntec::onStatusReply); }
    int requestNames(int panel) { return request(panel, "config2.cgi", &Lyntec::onNamesReply); }
    int requestConfig(int panel) { return request(panel, "config.cgi", &Lyntec::onConfigReply); }
    int pollPanel(int panel);                      // the status, and once a minute the other two
    int setRelay(int panel, int relay, int state); // to the opposite of `state`
    int setZone(int panel, int zone, int value);

private slots:
    void onAuthenticationRequired(QNetworkReply *reply, QAuthenticator *authenticator);
    void onStatusReply() { parseWith(lyntec_parse_status); }
    void onNamesReply() { parseWith(lyntec_parse_names); }
    void onConfigReply() { parseWith(lyntec_parse_config); }
    void onSetReply();

private:
    int request(int panel, const QString &page, void (Lyntec::*slot)());
    int requestSwitch(int panel, const QString &id, int value);
    int panelOf(const QNetworkReply *reply) const; // -1 for none
    void parseWith(void (*parse)(int panel, std::string_view page));

    const QString demoHost;
};

extern Lyntec *lyntec_instance;

void lyntec_create();
int lyntec_poll_panel(int panel);
void lyntec_poll_all();
int lyntec_set_relay(int panel, int relay, int state);
int lyntec_set_zone(int panel, int zone, int value);
