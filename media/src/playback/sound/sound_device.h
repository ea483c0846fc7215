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
    // Close it first if events still wait on its thread: Qt handles them while it deletes an output.

    // One that is open at that rate and about that length already plays on. Any other plays out first, and a
    // new one takes up to half a second.
    // `anyFormat` tries a device that says it can't.
    bool open(uint index, int rate, Pts_us bufferLength, bool anyFormat = false);
    void close(); // what it holds isn't heard any more

    bool isOpen() const { return device != nullptr; }
    bool isIdle() const;       // it has nothing more to play
    bool hasPlayedOut() const; // also when it never says so
    int rate() const { return output ? output->format().sampleRate() : 0; }
    QAudioOutput *source() const { return output.get(); } // of its state changes

    int bufferSize() const { return capacity * StereoMix::BYTES; }
    int periodSize() const { return period * StereoMix::BYTES; }

    int room(); // in samples. 0 also when the device was lost, which closes it
    int bytesFree() { return room() * StereoMix::BYTES; }
    Pts_us heldTime();           // how long until what is written now is heard
    int portion(Pts_us reserve); // how many samples to write so that it holds about that

    // Both return what the device took.
    int write(int16_t *samples, int count);
    int writeSilence(int count);
    // What isn't about to be heard is taken out again, but no more than that. Returns how much it was. Sound
    // has to follow, or fadeOut.
    int takeBack(int most, Pts_us heard = STAYS);
    bool takesBack() const { return replaceable; } // others hold on to all
    void fadeOut();                      // what was written ends without a click, also when there is no room
    void breakOff(Pts_us heard = STAYS); // and after so long
    void join() { joining = true; } // what comes next doesn't continue what was written: let it not click

    static const char *stateName(QAudio::State state);
    static const char *errorName(QAudio::Error error);

private:
    static constexpr Pts_us STAYS = 20'000; // of what is held: later the sound server may have fetched it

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
    std::vector<int16_t> written; // the last that may still be held
    QElapsedTimer sinceTaken;     // that it took sound, or had room
    QElapsedTimer sinceWritten;

    bool joining = false;
    int stepsLeft = 0;            // of a join
    int16_t joinFrom[2] = {0, 0}; // what it leads away from
    int16_t last[2] = {0, 0};     // that was written
    int steepest[2] = {0, 0};     // step between the samples just before that
};
