// Finds the pictures of an open file by their number. Most clips hold only pictures that are whole by
// themselves. In others a picture builds on those before it, back to the last whole one: there reading
// begins.
#pragma once

#include "media/src/playback/decode/media_file.h"

#include <deque>
#include <vector>

class PictureReader
{
public:
    explicit PictureReader(MediaFile &file)
        : file(file), packet(av_packet_alloc()), needsAll(file.videoStream->codecpar->video_delay > 0)
    {
    }

    // The next read gives this picture, or the last one where the file ends before it.
    AvError seek(int64_t number);
    // Decodes the picture that will be sought first. When it is another one in the end, nothing is lost.
    AVFrame *prepare(int64_t number); // the reader keeps the picture; null when it can't be decoded
    // Gives the picture, and the sound that belongs beside it.
    AvError read(FramePtr &picture, std::vector<FramePtr> &sound);
    void readSoundAhead(std::vector<FramePtr> &sound); // some of the sound that would follow

    int64_t lastRead() const { return shown; }
    bool hasJumped() const { return jumped && !leavesOut; } // the last seek left the order of the file

private:
    enum Landing { LOST, TOO_FAR, PLACED };

    bool jumpsBack(int64_t number) const;
    bool passOver();
    AvError jump();
    AvError rewind();
    void flush();
    bool recall(int64_t number);
    void keep(FramePtr picture);
    AvError find(FramePtr &picture, std::vector<FramePtr> &sound);
    Landing place(const AVFrame &picture);
    AvError decode(FramePtr &picture, std::vector<FramePtr> &sound);
    int nextPacket();
    void decodeSound(std::vector<FramePtr> &sound);
    void readSoundBeside(const AVFrame &picture, std::vector<FramePtr> &sound, int pictures = 1);
    void readSoundUntil(int64_t end, std::vector<FramePtr> &sound);
    int64_t firstEntry() const;
    int64_t timeOf(int64_t number) const;
    int64_t numberAt(int64_t time) const;

    static constexpr int64_t UNKNOWN = -1;

    MediaFile &file;
    PacketPtr packet;
    bool fresh = true; // nothing was read yet
    int64_t next = 0;  // the number of the picture that decoding gives
    int64_t shown = UNKNOWN;
    bool jumped = false;
    bool leavesOut = false; // the last seek skips a few pictures of a clip that plays
    int64_t wanted = UNKNOWN;
    int64_t startTime = AV_NOPTS_VALUE; // of the first picture
    // True when no picture may be left out: pictures build on others, or come out in another order.
    bool needsAll;
    // Packets of pictures, met while the sound beside the last picture was read.
    std::deque<PacketPtr> ahead;
    int64_t soundEnd = AV_NOPTS_VALUE; // of the sound that was read
    FramePtr prepared;
    std::vector<FramePtr> preparedSound;
    FramePtr recalled;
    FramePtr last;      // the last picture that was decoded and shown
    bool ended = false; // the file's end was read
    std::deque<FramePtr>
        passed; // the pictures up to `lastPassed` that were decoded on the way to the last one
    int64_t lastPassed = UNKNOWN;
    int jumps = 0; // since the seek
};
