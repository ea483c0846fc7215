/*
 * Does the HTTP work that device clients share: it sends requests, checks replies, matches them to
 * devices and supplies credentials. One manager, owned by the client, serves its requests.
 */
#include "engine/services/devices/device_client.h"

#include <QAuthenticator>
#include <QNetworkProxy>

#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/services/online/http.h"

DeviceClient::DeviceClient(QObject *parent) : QObject(parent), manager(new QNetworkAccessManager(this))
{
    manager->setProxy(QNetworkProxy::NoProxy); // the devices stand on the lighting network
}

void DeviceClient::prepare(QNetworkReply *reply)
{
    http_limit_answer(reply);
    // deleteLater waits for the event loop, so a slot that answerTo connects after this can still
    // read the reply.
    connect(reply, &QNetworkReply::finished, reply, &QObject::deleteLater);
}

QUrl DeviceClient::address(const QString &host, const QString &path)
{
    return QUrl("http://" + host + '/' + path);
}

QNetworkReply *DeviceClient::get(const QString &host, const QString &path)
{
    return manager->get(http_request(address(host, path)));
}

QNetworkReply *DeviceClient::currentReply() const
{
    // sender() is only set while a signal's slot runs; elsewhere this gives null.
    return qobject_cast<QNetworkReply *>(sender());
}

QNetworkReply *DeviceClient::goodReply() const
{
    QNetworkReply *reply = currentReply();
    return reply && reply->error() == QNetworkReply::NoError ? reply : nullptr;
}

bool DeviceClient::isFrom(const QNetworkReply *reply, uint32_t ip)
{
    // Address 0 stands for no device and matches nothing.
    return ip && reply->url().host() == ip_to_qstring(ip);
}

void DeviceClient::logUnknownHost(const QNetworkReply *reply)
{
    host_log_debug("An answer of no known device: %s", qUtf8Printable(reply->url().toDisplayString()));
}

void DeviceClient::authenticate(QNetworkReply *reply, QAuthenticator *authenticator, const char *user,
                                const char *password)
{
    constexpr char ANSWERED[] = "credentialsGiven";
    // Qt asks again when credentials are refused, and leaving the authenticator untouched then
    // ends the request with an error. The mark belongs to the reply, so the next request may offer
    // them again.
    if (!*user || !*password || reply->property(ANSWERED).toBool())
        return;
    reply->setProperty(ANSWERED, true);
    authenticator->setUser(QString::fromUtf8(user));
    authenticator->setPassword(QString::fromUtf8(password));
}
