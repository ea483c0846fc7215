// Chooses what the status line shows: errors before texts, each for as long as one needs to read it. For the
// GUI thread.
#pragma once

#include "media/src/shell/player/message_list.h"
#include "media/src/base/status_receiver.h"

#include <QObject>

class PrioritisedStatusReceiver : public QObject, public IStatusReceiver
{
    Q_OBJECT

public:
    void error(const QString &text) override;
    void status(const QString &text) override;
    void progress(size_t done, size_t total, const QString &text) override;
    void partProgress(size_t done, size_t total, const QString &text) override;
    void partProgressSpeed(size_t done, size_t total, const QString &text, float speed) override;

    void expire();
    StatusMessage takeStatus();
    ProgressMessage takeProgress(MessageList<ProgressMessage> &list) { return list.take(); }
    bool hasMessages() const; // the progress of parts doesn't count
    bool hasError() const { return !errorList.items.empty(); }
    QString line(); // all that is to be shown, in one line
    // An error for a line that has nothing else to show: the last errors by turns, and then a pause. Each
    // error was first shown for a moment only, perhaps while nobody looked.
    QString pastError(const QDateTime &now = QDateTime::currentDateTime());
    void forgetErrors(const QString &part); // forgets errors that have `part` in their text
    void forgetFile(const QString &path);   // the file has gone, or has another name

    MessageList<ProgressMessage> progressList{1, StatusKind::Timed, 1, 1, {}};
    MessageList<ProgressMessage> partProgressList{1, StatusKind::Timed, 1, 1, {}};

private:
    MessageList<StatusMessage> errorList{0, StatusKind::Untimed, 1, 3, {}};
    MessageList<StatusMessage> pastErrors{20, StatusKind::Untimed, 3600, 3600, {}};
    MessageList<StatusMessage> statusList{0, StatusKind::Timed, 1, 3, {}};
};
