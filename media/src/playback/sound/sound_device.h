// A sound device that plays 16-bit stereo. It may be missing, refuse to open, or be unplugged at any time:
// then it is closed, and the log says so once.
#pragma once

#include "media/src/base/playback_types.h"
#include "media/src/playback/sound/stereo_mix.h"

#include <QAudioOutput>
#include <QElapsedTimer>
#include <memory>
#include <vector>

class SoundDevice
{
public:
    explicit SoundDevice(char layerId) : tag(layerId) {}
    // Close the device before its destructor runs if events still wait on its thread: Qt handles them while
    // it deletes an output.

    // A device that is open at that rate and about that length plays on. Any other plays out first, and a new
    // one takes up to half a second. `anyFormat` tries a device that says it can't play this format.
    bool open(uint index, int rate, Pts_us bufferLength, bool anyFormat = false);
    void close(); // sound that the device still holds isn't heard any more

    bool isOpen() const { return device != nullptr; }
    bool isIdle() const;       // the device has nothing more to play
    bool hasPlayedOut() const; // true also when the device never says so
    int rate() const { return output ? output->format().sampleRate() : 0; }
    QAudioOutput *source() const { return output.get(); } // emits the device's state changes

    int bufferSize() const { return capacity * StereoMix::BYTES; }
    int periodSize() const { return period * StereoMix::BYTES; }

    int room(); // in samples. 0 also when the device was lost, which closes it
    int bytesFree() { return room() * StereoMix::BYTES; }
    Pts_us heldTime();           // how long until what is written now is heard
    int portion(Pts_us reserve); // how many samples to write so that the device holds about `reserve`

    // Both return how many samples the device took.
    int write(int16_t *samples, int count);
    int writeSilence(int count);
    // Takes out up to `most` samples that were written, except those that will be heard within `heard`.
    // Returns how many. New sound has to follow, or fadeOut.
    int takeBack(int most, Pts_us heard = STAYS);
    bool takesBack() const { return replaceable; } // false: the device keeps all that was written
    void fadeOut();                      // what was written ends without a click, also when there is no room
    void breakOff(Pts_us heard = STAYS); // fades out once `heard` has been played
    // The next sound doesn't continue what was written, and is led in without a click.
    void join() { joining = true; }

    static const char *stateName(QAudio::State state);
    static const char *errorName(QAudio::Error error);

private:
    // takeBack leaves at least this: the sound server may have fetched it.
    static constexpr Pts_us STAYS = 20'000;

    bool choose(uint index, int rate, bool anyFormat);
    bool start(Pts_us bufferLength);
    void playOut();
    void beginFromSilence();
    void rememberEnd(const int16_t *samples, int count);
    void replaceFrom(int samplesBack);
    int free();
    void lost();
    void smooth(int16_t *samples, int count);

    const char tag;
    std::unique_ptr<QAudioOutput> output;
    QIODevice *device = nullptr;
    uint chosen = 0;
    Pts_us askedLength = 0;
    int capacity = 0;
    int period = 0;
    bool replaceable = false;
    std::vector<int16_t> written; // the last samples, which the device may still hold
    QElapsedTimer sinceTaken;     // runs since the device took sound, or had room
    QElapsedTimer sinceWritten;

    bool joining = false;
    int stepsLeft = 0;            // of a join
    int16_t joinFrom[2] = {0, 0}; // the last sample before the join
    int16_t last[2] = {0, 0};     // the last sample that was written
    int steepest[2] = {0, 0};     // steepest step between the samples just before `last`
};
