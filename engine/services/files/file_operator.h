// Copies, deletes and renames files one after another, from the event loop of its thread. A copy blocks that
// thread, so give it one of its own and reach it through queued calls:
//
//   addCopyToQueue(...); setQueueCompletedString(...); queueComplete(); requestRun();
#pragma once

#include <QCryptographicHash>
#include <QObject>
#include <QQueue>
#include <QStringList>
#include <QTimer>
#include <atomic>
#include <functional>

class QElapsedTimer;
class QFile;

class FileOperator : public QObject
{
    Q_OBJECT

public:
    using Files = QStringList;
    using CallBack = std::function<void(bool success, Files files)>;

    // In the formats "@src" and "@dst" stand for the two files, "@pc" for the percentage done, "@fn" for the
    // number of the operation and "@tot" for how many there are. With `checkSum` each copy is read back and
    // compared, and the first error ends the queue.
    FileOperator(const QString &copyFormat, const QString &completeFormat, const QString &checksumFormat,
                 bool checkSum, QObject *parent = nullptr);

    // This class doesn't call `f` itself: the signal runCallBack hands it to the thread that wants it.
    void setCallBack(const CallBack &f) { callBack = f; }
    void addRenameToQueue(const QString &dest, const QString &src, bool startNow);

    // From any thread. Stops the copy at work and drops what waits; the run ends without success.
    void cancel();

signals:
    void progressMessage(QString mess, float fraction, int screenID);
    void errorMessage(QString error, int screenID);
    void queueCompleteMessage(QString message, int screenID);
    void runCallBack(FileOperator::CallBack f, bool success, FileOperator::Files files);
    void done();

public slots:
    void addCopyToQueue(QString dest, QString src, bool startNow);
    void addDeleteToQueue(QString src, bool startNow);
    void addConvertAudioToQueue(QString dest, QString src,
                                bool startNow); // counted, but nothing is converted
    void copy(QString dest, QString src);       // at once, outside the queue
    void onError(QString mess, int);
    // Queues the deletion of backups that are older than their show or have none, except this show's.
    void cleanUpBackups(QString dirPath, QString showFilename);
    void requestRun();
    void setScreenID(int id) { screenID = id; }
    void setCheckSum(bool b) { checkSum = b; }
    void setCompleteString(QString s) { completeFormat = s; }
    void setQueueCompletedString(QString s) { queueCompletedText = s; }
    void queueComplete() { complete = true; }
    void runNextOnQueue();

private:
    enum class Kind { COPY, DELETE, RENAME, CONVERT_AUDIO };
    struct Operation {
        Kind kind;
        QString src;
        QString dest;
    };
    struct Copy {
        QString src;
        QString temporary;
        QString srcName; // these two as the texts show them
        QString destName;
    };
    static constexpr int FIRST_RETRY_DELAY = 10;

    void enqueue(const Operation &operation, bool startNow);
    void run(const Operation &operation);
    void waitForMore();
    void abandon();
    void handBack(bool success);
    bool fail(const QString &text); // gives false
    void deleteFile(const QString &src);
    void renameFile(const QString &dest, const QString &src);

    void copyFile(const QString &dest, const QString &src);
    bool writeCopy(const Copy &copy, QFile &source, QFile &target, QCryptographicHash &hash);
    bool verifyCopy(const Copy &copy, const QByteArray &expected);
    void reportWhenDue(const QString &format, const Copy &copy, qint64 bytes, qint64 size,
                       QElapsedTimer &sinceReport);
    void report(QString format, const Copy &copy, double fraction);
    void synchronise();

    const qint64 blockSize = 256 * 1024; // much smaller blocks spend their time in system calls
    const int writeTimeout = 5000;       // ms since the last progress message
    const int progressInterval = 100;    // ms
    const QCryptographicHash::Algorithm hashAlgorithm = QCryptographicHash::Md5;
    CallBack callBack;
    QString copyFormat;
    QString checksumFormat;
    QString completeFormat;
    QString queueCompletedText;
    QQueue<Operation> queue;
    Files files; // the source of every operation so far
    int fileNumber = 1;
    int total = 0;
    bool complete = false;
    bool ok = true; // false from an error to the end of the run
    bool checkSum;
    int retryDelay = FIRST_RETRY_DELAY; // ms
    QTimer nextRun{this};
    int screenID = -1;
    std::atomic<bool> cancelled = false;
};

Q_DECLARE_METATYPE(FileOperator::CallBack)
