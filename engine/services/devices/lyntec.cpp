/*
 * Polls and switches the relay panels of lyntec_panels over HTTP. request() checks the panel,
 * picks its host and names the slot for the answer; parseWith later finds the panel by that host
 * and hands the page to a parser. The free functions forward to one shared instance and send
 * nothing before lyntec_create has run.
 */
#include "engine/services/devices/lyntec.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/online/http.h"
#include "engine/services/online/service_settings.h"

Lyntec *lyntec_instance;

// The table stays as it is: the show may have been loaded already.
Lyntec::Lyntec(QObject *parent) : DeviceClient(parent), demoHost(service_setting(SETTING_RELAY_DEMO_HOST))
{
    connect(manager, &QNetworkAccessManager::authenticationRequired, this, &Lyntec::onAuthenticationRequired);
}

int Lyntec::request(int panel, const QString &page, void (Lyntec::*slot)())
{
    if (panel < 0 || panel >= LYNTEC_PANELS || !lyntec_panels[panel].address)
        return 0;
    const uint32_t ip = lyntec_panels[panel].address;
    // The demo panel's address is only a marker, so the host comes from the settings; without that
    // setting nothing is sent.
    const QString host = ip == LYNTEC_DEMO_ADDRESS ? demoHost : ip_to_qstring(ip);
    if (host.isEmpty())
        return 0;
    answerTo(get(host, page), slot);
    return 1;
}

int Lyntec::pollPanel(int index)
{
    constexpr double CONFIG_PERIOD = 60 * TICKS_PER_SECOND;
    if (!requestStatus(index))
        return 0;
    LyntecPanel &panel = lyntec_panels[index];
    // Until LYNTEC_STATUS_READ is set, each poll asks for the names and the configuration as well;
    // after that, only when more than a minute has passed since they were last requested.
    if (!(panel.flags & LYNTEC_STATUS_READ) || double(engine_tick - panel.last_config_read) > CONFIG_PERIOD) {
        requestNames(index);
        requestConfig(index);
        panel.last_config_read = engine_tick;
    }
    return 1;
}

int Lyntec::requestSwitch(int panel, const QString &id, int value)
{
    return request(panel, QString("p1.cgi?%1=%2").arg(id).arg(value), &Lyntec::onSetReply);
}

int Lyntec::setRelay(int panel, int relay, int state)
{
    if (relay < 0 || relay >= LYNTEC_RELAYS)
        return 0;
    // Relay 0 is "Axa", and relay LYNTEC_GROUP_RELAYS, the first of the second group, is "Bxa".
    const QString id =
        QString::asprintf("%cx%c", 'A' + relay / LYNTEC_GROUP_RELAYS, 'a' + relay % LYNTEC_GROUP_RELAYS);
    // The value is inverted: a state other than 0 is sent as 0, and 0 as 1. Switching on relay 0
    // thus requests "p1.cgi?Axa=0". Zones send their value unchanged.
    return requestSwitch(panel, id, !state);
}

int Lyntec::setZone(int panel, int zone, int value)
{
    if (zone < 0 || zone >= LYNTEC_ZONES)
        return 0;
    return requestSwitch(panel, QString("Zx") + LYNTEC_ZONE_IDS[zone], value);
}

int Lyntec::panelOf(const QNetworkReply *reply) const
{
    // The setting goes through QUrl like the request did, so that a port or capital letters in it
    // don't spoil the comparison.
    const bool isDemo = reply->url().host() == address(demoHost, {}).host();
    for (int panel = 0; panel < LYNTEC_PANELS; ++panel) {
        const uint32_t ip = lyntec_panels[panel].address;
        if (ip == LYNTEC_DEMO_ADDRESS ? isDemo : isFrom(reply, ip))
            return panel;
    }
    logUnknownHost(reply);
    return -1;
}

void Lyntec::onAuthenticationRequired(QNetworkReply *reply, QAuthenticator *authenticator)
{
    if (const int panel = panelOf(reply); panel >= 0)
        authenticate(reply, authenticator, lyntec_panels[panel].user, lyntec_panels[panel].password);
}

void Lyntec::parseWith(void (*parse)(int panel, std::string_view page))
{
    QNetworkReply *reply = goodReply();
    // After an error, or for an unknown host, the parser isn't called and the panel keeps its last
    // values.
    if (const int panel = reply ? panelOf(reply) : -1; panel >= 0)
        parse(panel, http_read_answer(reply).toStdString());
}

void Lyntec::onSetReply()
{
    // goodReply gives null after an error, so the error text has to come from currentReply.
    if (!goodReply())
        host_log_debug("A relay panel didn't switch: %s", qUtf8Printable(http_error_text(currentReply())));
}

void lyntec_create()
{
    if (!lyntec_instance)
        lyntec_instance = new Lyntec;
}

int lyntec_poll_panel(int panel)
{
    return lyntec_instance ? lyntec_instance->pollPanel(panel) : 0;
}

void lyntec_poll_all()
{
    for (int panel = 0; panel < LYNTEC_PANELS; ++panel)
        lyntec_poll_panel(panel);
}

int lyntec_set_relay(int panel, int relay, int state)
{
    return lyntec_instance ? lyntec_instance->setRelay(panel, relay, state) : 0;
}

int lyntec_set_zone(int panel, int zone, int value)
{
    return lyntec_instance ? lyntec_instance->setZone(panel, zone, value) : 0;
}
