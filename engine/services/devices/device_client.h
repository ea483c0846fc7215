// What the clients of devices with a web interface share: each call sends one request, and a slot reads the
// answer. It knows the device by the host of the answer's address.
#pragma once

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <cstdint>

class QAuthenticator;

class DeviceClient : public QObject
{
    Q_OBJECT

protected:
    explicit DeviceClient(QObject *parent);

    // The answer lives until the slot has returned.
    template <typename Client> void answerTo(QNetworkReply *reply, void (Client::*slot)())
    {
        prepare(reply);
        connect(reply, &QNetworkReply::finished, static_cast<Client *>(this), slot);
    }
    QNetworkReply *get(const QString &host, const QString &path);
    QNetworkReply *currentReply() const; // call this in a slot of answerTo
    QNetworkReply *goodReply() const;    // like currentReply, but null after an error

    static QUrl address(const QString &host, const QString &path);
    static bool isFrom(const QNetworkReply *reply, uint32_t ip);
    static void logUnknownHost(const QNetworkReply *reply);
    // Gives nothing unless both are set, and nothing again to a device that has refused them.
    static void authenticate(QNetworkReply *reply, QAuthenticator *authenticator, const char *user,
                             const char *password);

    QNetworkAccessManager *manager;

private:
    static void prepare(QNetworkReply *reply);
};
