// Removes all media of the user: libraries 10 to 255 with their folders and thumbnails.
#pragma once

#include <QThread>

class MediaLibrary;
class ThreadStatusSender;

class UserMediaDeleter : public QThread
{
    Q_OBJECT

public:
    // The object deletes itself after its run.
    UserMediaDeleter(const QString &indexPath, QObject *parent);

    void connectTo(ThreadStatusSender *receiver) const;

signals:
    void error(const QString &text);
    void status(const QString &text);                                 // tells the result
    void progress(size_t current, size_t total, const QString &text); // counts libraries
    // Counts the thumbnails of one library.
    void partProgress(size_t current, size_t total, const QString &text);

protected:
    void run() override;

private:
    void removeThumbnails(const MediaLibrary &media, uint32_t library);
    void report(const QString &text);

    const QString indexPath;
    bool failed = false;
};
