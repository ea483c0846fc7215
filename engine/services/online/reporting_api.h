// The client of the maker's report service: it takes reports and requests for fixtures, and tells where the
// newest libraries and releases are. Each request is one JSON object, posted to the service's address. One
// that can't be delivered becomes a file "report_*.req" in the working directory, to be sent again.
//
// Make one for each task, and call initNetwork first. The requests give 0 and answer by signals.
#pragma once

#include <QJsonObject>
#include <QNetworkReply>
#include <QPointer>
#include <QVariantMap>

class FileDownloader;

class ReportingAPI : public QObject
{
    Q_OBJECT

public:
    explicit ReportingAPI(QObject *parent = nullptr) : QObject(parent) {}
    ~ReportingAPI() override; // queues what has no answer yet
    void initNetwork();
    void connectSignals();

    int submitHeadsUpdate(const QString &filename, const QString &message, const QString &email,
                          const QVariantMap &files);
    int submitFiles(const QString &message, const QString &email, const QVariantMap &files);
    int requestPersonality(const QString &manufacturer, const QString &product, const QString &message,
                           const QString &email, const QVariantMap &files);
    // These ask the user before anything is downloaded.
    int requestFile(const QString &file, const QString &platform);
    int requestHeadsLibrary() { return requestFile("heads", ""); }
    int requestIconsLibrary() { return requestFile("icons", ""); }
    int requestLatestStable() { return requestFile("stable", PLATFORM); }
    int requestLatestBeta() { return requestFile("beta", PLATFORM); }
    int requestRemoteAssistance(int) { return 0; } // no such request is agreed with the service
    int postJsonText(const QString &text);
    int postRequest(QJsonObject request);

    void queueRequest(const QByteArray &body);
    void queueStatusCheck(int requestId, const QString &data);
    bool sendQueuedFile(const QString &name); // false when it can't be read
    void sendQueuedRequests();

signals:
    void reply(QString message, int error); // for the user
    void downloadReceived(QString filename);
    void keyReceived(QString key, QString userName, QString hostName);
    // After a failure, and after a request for a file. It waits for all else that this client has under way.
    void finished();

public slots:
    void error(QNetworkReply::NetworkError);
    void replyComment(QString) {}

private slots:
    void handleReply();

private:
    static constexpr char PLATFORM[] = "linux_amd64";

    void takeAnswer(const QJsonObject &answer, const QByteArray &request);
    void takeReceipt(const QString &module, int status, const QString &data);
    void takeFileAnswer(const QJsonObject &answer);
    void takeRelease(const QJsonObject &answer);
    void orderDownload(const QJsonObject &answer, const QString &name, const QString &title,
                       bool (*check)(const QString &path));
    void refuseAnswer();
    void finish();

    QNetworkAccessManager *manager = nullptr;
    QPointer<FileDownloader> downloader;
    QList<QNetworkReply *> unanswered;
    bool downloading = false;
    bool finishWanted = false;
};
