// A PulseAudio of the test's own, with one device that plays to nobody and whose sound is recorded.
#pragma once

#include <QProcess>
#include <QTemporaryDir>
#include <cstdint>
#include <vector>

class SoundServer
{
public:
    static constexpr int RATE = 48000;

    SoundServer(); // before anything asks for sound devices
    ~SoundServer();

    bool isRunning() const { return running; }
    void unplug(); // the device
    void plugIn(); // it again
    void kill();   // the server
    void start();  // it again
    void hang(bool on);

    void startRecording();
    std::vector<int16_t> stopRecording(); // left and right in turn

private:
    QTemporaryDir folder;
    QProcess server;
    QProcess recorder;
    bool running = false;
};

// For tests that can't do without one.
#define NEED_SOUND(server)                                                                                   \
    if (!(server).isRunning())                                                                               \
    GTEST_SKIP() << "PulseAudio doesn't start here"

// Of one side, 0 or 1.
std::vector<int16_t> sideOf(const std::vector<int16_t> &stereo, int side);
std::vector<int16_t> withoutSilence(std::vector<int16_t> samples); // before and behind
double pitchOf(const std::vector<int16_t> &samples);               // in Hz
int peakOf(const std::vector<int16_t> &samples);
int largestStep(const std::vector<int16_t> &samples); // a click is one
