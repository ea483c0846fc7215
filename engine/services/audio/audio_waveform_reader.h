// The waveform of a file of the audio folder, at three resolutions. The first time ffmpeg decodes the file a
// minute at a time, and the result is kept in three files. It needs the event loop of its thread.
#pragma once

#include <QPointer>
#include <QProcess>

#include "engine/services/audio/audio_paths.h"
#include "engine/services/audio/waveform_records.h"

class AudioWaveformReader : public QObject, public AudioFilePaths
{
    Q_OBJECT

public:
    enum State {
        NO_READER = -1,
        CHECKING,
        GENERATING,
        GENERATED,
        LOADED,
        FAILED_OPENING,
        FAILED_TO_PROCESS,
        FFMPEG_FAILED,
        FFMPEG_OUTPUT_MISSING,
        IDLE,
        ALSO_IDLE,
        PROCESS_ERROR,
    };

    explicit AudioWaveformReader(const QString &name);
    ~AudioWaveformReader() override;

    QString binFilePath(const QString &name) const; // in the item's folder, which it makes
    void startSpectrogram();                        // draws "spectro.png" there
    void unloadWaveformFiles();

    State state() const { return m_state; }
    QString statusText() const;
    bool isBusy() const { return m_state < GENERATED; }
    bool hasWaveform() const;
    int recordCount() const { return m_recordCount; } // at low resolution; 0 when the files were only loaded

    // The arguments for the chunk that starts at this second.
    QStringList chunkArguments(int start) const;

    std::array<Waveform, WAVEFORM_RESOLUTIONS> waveforms;

signals:
    void waveformLoaded();

public slots:
    void checkOrGenBinFiles();
    void startProcessingAudioFile(int start);
    void finishedWaveformProcess(int code);
    void finishedSpectrogramProcess(int code);
    void errorInProcess(QProcess::ProcessError error);
    void loadWaveformFiles();

private:
    QProcess *makeProcess(void (AudioWaveformReader::*finished)(int));
    QString waveformPath(int resolution) const;
    QString unfinishedPath(int resolution) const;
    bool takeChunk(WaveformChunk &chunk) const;
    bool fillGapBefore(WaveformChunk &chunk);
    bool isLastChunk() const;
    bool appendRecords(const WaveformChunk &chunk);
    void continueWithNextChunk();
    void finishGeneration();
    void loadGenerated();
    void fail(State reason);
    void removeUnfinishedFiles() const;

    QPointer<QProcess> waveformProcess;
    QPointer<QProcess> spectrogramProcess;
    State m_state = CHECKING;
    int progressPoints = 0; // behind "Loading"
    int m_recordCount = 0;
    int chunkSamples = 0;
    int chunkStart = 0; // seconds
    int exitCode = 0;
    uint64_t totalSamples = 0;
    bool processing = false; // stays set after a failure: this reader doesn't try again
    const int chunkSeconds = 60;
    const int spectrogramDivisor = 3000;
};
