// Turns a media file into frames. A layer's decoder lives on a thread of its own: ask it by signals. What may
// be called from other threads as well says so.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/base/media_info.h"
#include "media/src/library/file_stamp.h"

#include <QObject>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

class MediaFile;
class PictureReader;
struct AvError;

class MediaDecoder : public QObject
{
    Q_OBJECT

public:
    explicit MediaDecoder(const LayerContext &layer);
    ~MediaDecoder() override;

    // Any thread.
    MediaInfo info() const;
    QString name() const { return info().name; } // also after it was closed
    float frameRate() const;
    bool isOpen() const { return info().isOpen(); }
    FileStamp version() const; // of the file that was opened last
    bool reopen();             // the file that was opened last
    // Decodes the picture that will be asked for first, and returns its size, upright. A photo that can't be
    // decoded is closed.
    QSize prepare(uint firstFrame);
    void close();
    // Closes the file after some more sound: the next clip's first picture may take a while to the screen.
    void closeAfterSound();

    // The next getFrame gives the picture with the request's number.
    bool seekToFrame(const Frame &request);
    // Fills in the picture and its times. Unless `silent`, it goes out as a signal and `frame` keeps none.
    bool getFrame(Frame &frame, bool silent = false);

    // Files of which only the sound is open.
    Frame getAudioFrame(); // an END frame when there is no more
    bool audioSeek(Pts_us time);
    bool isDiskLost() const { return diskLost; } // the last read or seek failed because the disk is away

    // Answers from the first pictures.
    bool allKeyFrames();
    bool isInterlaced();

    // Beside pictures only sound that needs no decoding is played.
    static bool audioCodecSupported(AVCodecID codec, bool anyAllowed);

public slots:
    // `quiet` is for analysis: nothing is logged, and sound of any kind stays.
    bool open(const QString &path, bool quiet = false, bool audioOnly = false);
    void seekToAndGet(const Frame &request);

signals:
    void newFrame(const Frame &frame); // without a picture when none was wanted
    void error(int code);              // the file is closed
    void seekToAndGetFrameRequest(const Frame &request);
    void opened(const QString &name, MediaMode mode);
    void audioOpen(const QString &fileName, float frameRate, int rate, int channels, int format,
                   qint64 mediaSequence);
    void newAudioFrame(const Frame &frame); // sound, a JUMP or a LOOP
    void frameCountUpdated(uint count);     // the file has fewer frames than it says

private:
    bool fail(const AvError &reason);
    void handleDecodeError(const AvError &reason, int64_t frameNumber);
    void markJump(const Frame &request);
    bool readPicture(Frame &frame, std::vector<Frame> &sound);
    void fillPicture(Frame &frame, AVFrame *picture);
    void addTurn(AVFrame &picture) const;
    Frame soundFrame(AVFrame *block);
    void noteLastFrame(uint32_t count);
    void analyse();

    const LayerContext layer;
    std::atomic<int> waiting = 0;     // requests that were sent and not yet looked at
    std::recursive_timed_mutex mutex; // guards what follows
    std::unique_ptr<MediaFile> file;
    std::unique_ptr<PictureReader> reader;
    std::shared_ptr<AVFrame> still; // the only picture of the file
    QString path;
    bool quiet = false;
    bool audioOnly = false;
    int64_t mediaSequence = 0;
    uint64_t audioFrameCounter = 0;
    int64_t lastRequested = 0;
    FrameAction lastAction = FrameAction::CONTINUE;
    uint32_t claimedFrames = 0; // by the file; there may be fewer
    bool fresh = true;          // nothing was read yet
    bool nonKeyWarned = false;
    unsigned errorCount = 0; // in a row
    std::atomic<bool> diskLost = false;

    bool analysed = false;
    bool interlaced = false;
    bool onlyKeyFrames = true;

    mutable std::mutex infoMutex; // held for a moment only, so that other threads needn't wait for a picture
    MediaInfo openInfo;
    FileStamp openedVersion;
};
