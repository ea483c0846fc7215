// Requests to the report service, and their queue.
#include "engine/services/online/reporting_api.h"

#include <QCryptographicHash>
#include <QDir>
#include <QJsonDocument>
#include <QUuid>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/services/online/http.h"
#include "engine/services/online/owned_downloader.h"
#include "engine/services/online/service_settings.h"
#include "engine/show/settings/setup.h"

// Four groups, each six characters of the installation's identifier and eight of a digest. It tells the
// service who asks; it is no secret.
static QString auth_token(const QString &module)
{
    const QByteArray installation = identity_uuid.toByteArray(QUuid::Id128);
    const QByteArray digest =
        QCryptographicHash::hash(installation + "Ardova" + module.toUtf8(), QCryptographicHash::Md5)
            .toHex()
            .toUpper();
    QByteArray token;
    for (int group = 0; group < 4; ++group)
        token += installation.mid(group * 6, 6) + digest.mid(group * 8, 8);
    return QString::fromLatin1(token);
}

static QUrl report_service_address()
{
    const QUrl address(service_setting(SETTING_REPORT_SERVICE));
    return http_is_web_address(address) ? address : QUrl();
}

ReportingAPI::~ReportingAPI()
{
    for (QNetworkReply *answer : qAsConst(unanswered)) {
        answer->disconnect(this);
        queueRequest(http_request_body(answer));
    }
}

void ReportingAPI::initNetwork()
{
    manager = new QNetworkAccessManager(this);
    downloader = make_owned_downloader(this, [this] {
        downloader = nullptr;
        downloading = false;
        finish();
    });
}

void ReportingAPI::connectSignals()
{
    connect(this, &ReportingAPI::reply, this, &ReportingAPI::replyComment);
}

int ReportingAPI::submitHeadsUpdate(const QString &filename, const QString &message, const QString &email,
                                    const QVariantMap &files)
{
    return postRequest({{"module", "headsupdate"},
                        {"filename", filename},
                        {"message", message},
                        {"email", email},
                        {"files", QJsonObject::fromVariantMap(files)}});
}

int ReportingAPI::submitFiles(const QString &message, const QString &email, const QVariantMap &files)
{
    return postRequest({{"module", "filesubmit"},
                        {"message", message},
                        {"email", email},
                        {"files", QJsonObject::fromVariantMap(files)}});
}

int ReportingAPI::requestPersonality(const QString &manufacturer, const QString &product,
                                     const QString &message, const QString &email, const QVariantMap &files)
{
    return postRequest({{"module", "headsrequest"},
                        {"manufacturer", manufacturer},
                        {"product", product},
                        {"message", message},
                        {"email", email},
                        {"data", QString(manufacturer + ' ' + product)},
                        {"files", QJsonObject::fromVariantMap(files)}});
}

int ReportingAPI::requestFile(const QString &file, const QString &platform)
{
    return postRequest({{"module", "filetime"}, {"file", file}, {"platform", platform}});
}

int ReportingAPI::postJsonText(const QString &text)
{
    return postRequest(QJsonDocument::fromJson(text.toUtf8()).object());
}

int ReportingAPI::postRequest(QJsonObject request)
{
    const QUrl address = report_service_address();
    if (address.isEmpty() || !manager) {
        error(QNetworkReply::HostNotFoundError);
        return 0;
    }
    request["authtoken"] = auth_token(request.value("module").toString());
    const QByteArray body = QJsonDocument(request).toJson(QJsonDocument::Compact);
    QNetworkReply *answer = manager->post(http_json_request(address, body), body);
    http_limit_answer(answer);
    connect(answer, &QNetworkReply::finished, this, &ReportingAPI::handleReply);
    unanswered += answer;
    return 0;
}

void ReportingAPI::error(QNetworkReply::NetworkError)
{
    emit reply(tr("An error occurred when accessing the report server"), 1);
    finish();
}

// Owners delete the client on `finished`, which would cut off its other requests.
void ReportingAPI::finish()
{
    finishWanted = downloading || !unanswered.isEmpty();
    if (!finishWanted)
        emit finished();
}

void ReportingAPI::queueRequest(const QByteArray &body)
{
    QJsonObject request = QJsonDocument::fromJson(body).object();
    request.remove("authtoken"); // each attempt gets its own
    ReplaceFile file(QDir::current().filePath("report_" + QUuid::createUuid().toString() + ".req"));
    if (file.stream())
        fputs(QJsonDocument(request).toJson(QJsonDocument::Compact).constData(), file.stream());
    if (!file.finish())
        log_printf(LEVEL_ERROR, "A request to the report server couldn't be kept for later");
}

void ReportingAPI::queueStatusCheck(int requestId, const QString &data)
{
    const QJsonObject request = {{"module", "statuscheck"}, {"requestid", requestId}, {"data", data}};
    queueRequest(QJsonDocument(request).toJson());
}

bool ReportingAPI::sendQueuedFile(const QString &name)
{
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return false;
    const QByteArray text = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return false;
    postJsonText(QString::fromUtf8(text));
    return true;
}

void ReportingAPI::sendQueuedRequests()
{
    if (report_service_address().isEmpty() || !manager)
        return;
    for (const QString &name : QDir::current().entryList({"report_*.req"}, QDir::NoFilter, QDir::Unsorted))
        if (sendQueuedFile(name))
            QFile::remove(name); // a post that fails writes a new file
}
