// Reads and writes the controller's feeds in the status file.
#pragma once

#include "engine/showfile/program_status.h"
#include "media/src/base/file_saver.h"

#include <QObject>
#include <atomic>

namespace ScreenCapture
{

// Values from the file are brought into the range that the window allows.
class SavedFeeds : public CaptureFeeds
{
public:
    // While a SavedFeeds exists, the engine reads and writes the file's feeds through it.
    SavedFeeds() { capture_feeds = this; }
    ~SavedFeeds() override { capture_feeds = nullptr; }

    int count() const override;
    CaptureFeed feed(int index) const override;
    void setFeed(int index, const CaptureFeed &saved) override;
    CaptureOutput output(int index) const override;
    void setOutput(int index, const CaptureOutput &saved) override;
};

// Writes the status file some seconds after a change of the feeds, since the power may go without warning.
class FeedKeeper : public QObject
{
public:
    explicit FeedKeeper(const QString &path);
    void look();

protected:
    void timerEvent(QTimerEvent *) override { look(); }

private:
    const QString path;
    QByteArray kept; // the present content of the file
    std::atomic<bool> hasFailed = false;
    FileSaver saver;
};

} // namespace ScreenCapture
