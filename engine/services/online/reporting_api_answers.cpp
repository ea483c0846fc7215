// What the report service answers.
#include "engine/services/online/reporting_api.h"

#include <QJsonDocument>

#include "engine/foundation/files/files.h"
#include "engine/personality/icons/icon_library.h"
#include "engine/personality/index/index.h"
#include "engine/services/online/file_downloader.h"
#include "engine/services/online/http.h"
#include "engine/show/settings/data_dir.h"

void ReportingAPI::handleReply()
{
    auto *answer = qobject_cast<QNetworkReply *>(sender());
    if (!unanswered.removeOne(answer))
        return;
    answer->deleteLater();
    // A redirected request hasn't arrived either.
    if (answer->error() != QNetworkReply::NoError ||
        answer->attribute(QNetworkRequest::RedirectionTargetAttribute).isValid()) {
        queueRequest(http_request_body(answer));
        return finish();
    }
    const QJsonDocument document = QJsonDocument::fromJson(http_read_answer(answer));
    if (document.isNull())
        return refuseAnswer();
    takeAnswer(document.object(), http_request_body(answer));
    if (finishWanted)
        finish();
}

void ReportingAPI::refuseAnswer()
{
    emit reply(tr("There was an error processing your request."), 1);
    finish();
}

void ReportingAPI::takeAnswer(const QJsonObject &answer, const QByteArray &request)
{
    const QString module = answer["module"].toString(), data = answer["data"].toString();
    const int status = answer["status"].toInt();
    if (module == "headsrequest" || module == "headsupdate" || module == "filesubmit")
        takeReceipt(module, status, data);
    else if (module == "statuscheck" && status >= 1)
        emit reply(tr("Personality file has been created for %1").arg(data), 1);
    else if (module == "statuscheck")
        queueRequest(request); // not yet: ask again next time
    else if (module == "filetime" && status >= 1)
        takeFileAnswer(answer);
    else if (module == "filetime")
        finish();
    else if (module == "remoteassistance")
        emit keyReceived(answer["key"].toString(), answer["username"].toString(),
                         answer["hostname"].toString());
}

void ReportingAPI::takeReceipt(const QString &module, int status, const QString &data)
{
    constexpr int FIRST_REQUEST_ID = 8401; // for fixtures the status is the number of the service's ticket
    if (status < (module == "filesubmit" ? 1 : FIRST_REQUEST_ID)) {
        emit reply(tr("There was an error processing your request. (%1)").arg(status), 1);
    } else if (module == "filesubmit") {
        emit reply(tr("Your file has been received. (%1)").arg(status), 1);
    } else if (module == "headsupdate") {
        emit reply(tr("Thank you for submitting your report"), 1);
    } else {
        emit reply(tr("Your request was received (%1)").arg(status), 1);
        queueStatusCheck(status, data);
    }
}

void ReportingAPI::takeFileAnswer(const QJsonObject &answer)
{
    const QString file = answer["file"].toString();
    if (file == "stable" || file == "beta")
        takeRelease(answer);
    else if (file == "heads")
        orderDownload(answer, "heads/heads.all", tr("Heads library"), headlib_is_whole);
    else if (file == "icons")
        orderDownload(answer, "icons/icons.all", tr("Icons library"), icons_is_library);
}

void ReportingAPI::takeRelease(const QJsonObject &answer)
{
    const auto number = [](QString version) { return version.remove('.').toInt(); };
    const QString own = "1.9.8.3", version = answer["version"].toString();
    if (number(version) <= number(own)) {
        emit reply(tr("Most recent version available is v%1 but this is v%2").arg(version, own), 0);
        return finish();
    }
    const QString name = fs_safe_name(answer["filename"].toString());
    if (name.isEmpty())
        return refuseAnswer();
    orderDownload(answer, name, tr("Ardova v%1").arg(version), nullptr);
}

// `name` is that below the folder "show".
void ReportingAPI::orderDownload(const QJsonObject &answer, const QString &name, const QString &title,
                                 bool (*check)(const QString &path))
{
    const QString url = answer["url"].toString();
    if (!http_is_web_address(QUrl(url)))
        return refuseAnswer();
    if (!downloader || downloading) // a client has one batch
        return finish();
    downloading = true;
    downloader->addFile(url, datadir_root() + "/show/" + name, title, answer["filesize"].toInt(),
                        answer["filehash"].toString(), false, check);
    downloader->start(false);
}
