/*
 * Turns an audio file into three waveform files by running ffmpeg over one chunk at a time, then
 * loads them into memory. checkOrGenBinFiles loads a full set at once or starts the first chunk.
 * Each finished process leads to finishedWaveformProcess, which appends records to ".part" files
 * and then either queues the next chunk or renames the files and loads them. chunkStart,
 * totalSamples and m_state carry the progress between these events, so the reader's thread needs a
 * running event loop. A second process can draw a spectrogram.
 */
#include "engine/services/audio/audio_waveform_reader.h"

#include <QLoggingCategory>
#include <algorithm>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/services/audio/ffmpeg_output.h"
#include "engine/services/ffmpeg.h"

static Q_LOGGING_CATEGORY(waveformLog, "audio.waveform.reader", QtInfoMsg);

// ffmpeg's label of each band, and the name of the file that it writes for it.
static constexpr const char *BAND_NAMES[WAVEFORM_BANDS] = {"lo", "mid", "hi", "all"};
// In the order of the resolution index, by which waveformPath looks them up.
static constexpr const char *WAVEFORM_FILES[WAVEFORM_RESOLUTIONS] = {
    "LowResWaveform.bin", "MedResWaveform.bin", "HighResWaveform.bin"};
// Where the sound starts late or has gaps, there is silence.
static constexpr char BAND_FILTERS[] =
    "aresample=48000:async=1:first_pts=0,asplit=4[lo][mid][hi][all];[lo]lowpass=f=100[lo_out];"
    "[mid]highpass=f=300,lowpass=f=1100[mid_out];[hi]highpass=f=2800[hi_out];[all]aresample=48000[all_out]";
static constexpr char SPECTROGRAM_FILE[] = "spectro.png";

AudioWaveformReader::AudioWaveformReader(const QString &name) : AudioFilePaths(name)
{
    // Called only because it makes the item's folder when that is missing.
    binFilePath({});
}

AudioWaveformReader::~AudioWaveformReader()
{
    // The signals are cut first, so that killing a process can't call back into a reader that is
    // being destroyed. The wait lets it end before its files are removed.
    for (QProcess *process : findChildren<QProcess *>()) {
        process->disconnect(this);
        process->kill();
        process->waitForFinished();
    }
    // Must come before unloadWaveformFiles, which overwrites m_state.
    if (m_state == GENERATING)
        removeUnfinishedFiles();
    unloadWaveformFiles();
    qCDebug(waveformLog) << "Deleting Waveform Reader for " << baseName;
}

// Although const, it makes the item's folder when needed, so that ffmpeg and QFile find a
// directory to write in.
QString AudioWaveformReader::binFilePath(const QString &name) const
{
    const QString path = itemFolder + '/' + name;
    qCDebug(waveformLog) << path;
    if (!QFileInfo::exists(itemFolder)) {
        qCDebug(waveformLog) << "Creating directory " << itemFolder;
        fs_make_dir(itemFolder);
    }
    return path;
}

QString AudioWaveformReader::waveformPath(int resolution) const
{
    return binFilePath(WAVEFORM_FILES[resolution]);
}

// A file under its real name counts as whole, so it grows under another.
QString AudioWaveformReader::unfinishedPath(int resolution) const
{
    return waveformPath(resolution) + ".part";
}

QString AudioWaveformReader::statusText() const
{
    switch (m_state) {
    case NO_READER:
        return "No Waveform Reader";
    case CHECKING:
        return "Checking for waveform";
    case GENERATING:
        // Repeats the point progressPoints times, from none to three.
        return "Loading" + QString(progressPoints, '.');
    case GENERATED:
        return "Generated Waveform. Loading...";
    case LOADED:
        return "Loaded";
    case FAILED_OPENING:
        return "Failed opening";
    case FAILED_TO_PROCESS:
        return "Failed to process";
    case FFMPEG_FAILED:
        return "Process exit code " + QString::number(exitCode);
    case FFMPEG_OUTPUT_MISSING:
        return "FF failed to open";
    case IDLE:
    case ALSO_IDLE:
        return "Idle";
    case PROCESS_ERROR:
        return "Error in read audio process";
    }
    return "Unknown state";
}

bool AudioWaveformReader::hasWaveform() const
{
    return !waveforms[RESOLUTION_LOW].peak.isEmpty() && !waveforms[RESOLUTION_LOW].rms.isEmpty();
}

// ---- Making the files ------------------------------------------------------------------------------------

void AudioWaveformReader::checkOrGenBinFiles()
{
    // A second start during a run would mix its records into the same ".part" files and the same
    // totalSamples.
    if (processing || m_state == LOADED) {
        qCDebug(waveformLog) << (processing ? "Waveform reader processing audio"
                                            : "Binary files already loaded");
        return;
    }
    m_state = CHECKING;
    qCDebug(waveformLog) << "Checking for binary files";
    const auto exists = [this](const char *name) { return QFile::exists(binFilePath(name)); };
    // One missing file is enough to make all three again, so that the set comes from a single run.
    if (std::all_of(std::begin(WAVEFORM_FILES), std::end(WAVEFORM_FILES), exists)) {
        qCDebug(waveformLog) << "Bin files generated " << baseName;
        loadGenerated();
        return;
    }
    // appendRecords opens the ".part" files for appending, so leftovers would end up in front of
    // the new records.
    removeUnfinishedFiles();
    for (const char *name : WAVEFORM_FILES)
        fs_remove_file(binFilePath(name));
    processing = true;
    m_state = GENERATING;
    startProcessingAudioFile(0);
}

QProcess *AudioWaveformReader::makeProcess(void (AudioWaveformReader::*finished)(int))
{
    auto *process = new QProcess(this);
    process->setWorkingDirectory(QDir::tempPath());
    // ffmpeg writes its log to the error channel. Merged, it reaches isLastChunk through readAll.
    process->setProcessChannelMode(QProcess::MergedChannels);
    connect(process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), this, finished);
    connect(process, &QProcess::errorOccurred, this, &AudioWaveformReader::errorInProcess);
    return process;
}

QStringList AudioWaveformReader::chunkArguments(int start) const
{
    QStringList arguments = {"-loglevel", "56", "-y"};
    // Placed before "-i", both options apply to the input: ffmpeg seeks to the start and reads at
    // most one chunk from there.
    arguments << "-ss" << QString::number(start) << "-t" << QString::number(chunkSeconds) << "-i"
              << audioPath;
    arguments += {"-ac", "1", "-filter_complex:a", BAND_FILTERS};
    // Each band goes to a raw file of 16-bit mono samples without a header, which is why byte
    // counts are halved to get samples.
    for (const char *band : BAND_NAMES) {
        arguments += {"-map", QString("[%1_out]").arg(band)};
        arguments += {"-ac", "1", "-c:a", "pcm_s16le", "-f", "data", binFilePath(band)};
    }
    return arguments;
}

void AudioWaveformReader::startProcessingAudioFile(int start)
{
    qCDebug(waveformLog) << "Processing " << baseName << start;
    chunkStart = start;
    // One process object serves all chunks until errorInProcess drops it; then a new one is made
    // here.
    if (!waveformProcess)
        waveformProcess = makeProcess(&AudioWaveformReader::finishedWaveformProcess);
    if (!QFile::exists(ffmpeg_path())) {
        qCDebug(waveformLog) << "Processing failed wrong thread!";
        fail(FAILED_TO_PROCESS);
        return;
    }
    qCDebug(waveformLog) << "Processing waveform data for" << baseName;
    waveformProcess->start(ffmpeg_path(), chunkArguments(start));
}

void AudioWaveformReader::finishedWaveformProcess(int code)
{
    exitCode = code;
    if (code != 0)
        return fail(FFMPEG_FAILED);
    WaveformChunk chunk;
    if (!takeChunk(chunk))
        return fail(FFMPEG_OUTPUT_MISSING);
    // Counted before fillGapBefore adds silence, because isLastChunk needs to know what ffmpeg
    // itself gave.
    chunkSamples = chunk[BAND_FULL].size() / 2;
    // An empty chunk writes nothing. The next one with sound finds totalSamples behind and fills
    // the whole gap.
    if (chunkSamples > 0 && !(fillGapBefore(chunk) && appendRecords(chunk)))
        return fail(FAILED_TO_PROCESS);
    if (isLastChunk())
        finishGeneration();
    else
        continueWithNextChunk();
}

// A chunk is short or empty when a gap reaches its end. What follows still stands at its own time.
bool AudioWaveformReader::fillGapBefore(WaveformChunk &chunk)
{
    const int most = chunkSeconds * WAVEFORM_SAMPLE_RATE;
    // What should stand before this chunk, less what is written. If chunks were 10 seconds long
    // and the third, at 20, found 12 seconds written, 8 seconds of silence would go in front of
    // it. A result of 0 or less adds nothing.
    int64_t missing = int64_t(chunkStart) * WAVEFORM_SAMPLE_RATE - int64_t(totalSamples);
    WaveformChunk silence;
    // Long gaps are written a chunk at a time, so memory use doesn't grow with the gap. What is
    // left, at most one chunk, goes in front of the sound. Zero bytes are silence in signed
    // samples.
    for (; missing > most; missing -= most) {
        silence.fill(QByteArray(most * 2, 0));
        if (!appendRecords(silence))
            return false;
    }
    for (QByteArray &band : chunk)
        if (missing > 0)
            band.prepend(QByteArray(int(missing) * 2, 0));
    return true;
}

// The sound ends where ffmpeg gives no more, unless the file is longer: then it is a gap. But asked for a
// time behind the end, some formats give their last moment again and again, so there only the length counts.
bool AudioWaveformReader::isLastChunk() const
{
    // readAll empties the buffer, so this log can be read only once for each chunk.
    const QString output = QString::fromUtf8(waveformProcess->readAll());
    if (chunkSamples > 0 && !ffmpeg_repeats_the_end(output))
        return false;
    const int length = ffmpeg_duration(output).value_or(0);
    // Without a length, or with one that ffmpeg has only estimated, a chunk shorter than asked for
    // counts as the end.
    if (length == 0 || output.contains("Estimating duration"))
        return chunkSamples < chunkSeconds * WAVEFORM_SAMPLE_RATE;
    // The length is in ms. With chunks of 10 seconds and a file of 25000 ms, the chunk at 10 ends
    // at 20000 and isn't the last; the one at 20 ends at 30000 and is.
    return length <= (chunkStart + chunkSeconds) * 1000;
}

bool AudioWaveformReader::takeChunk(WaveformChunk &chunk) const
{
    for (int band = 0; band < WAVEFORM_BANDS; ++band) {
        QFile file(binFilePath(BAND_NAMES[band]));
        if (!file.open(QIODevice::ReadOnly))
            return false;
        chunk[band] = file.readAll();
        // Removed once read, so that a band which the next run fails to write is noticed as
        // missing instead of being read twice. After a failure here, fail removes the rest.
        file.remove();
    }
    return true;
}

bool AudioWaveformReader::appendRecords(const WaveformChunk &chunk)
{
    // Silence counts as well: fillGapBefore takes totalSamples for the place where the ".part"
    // files end.
    totalSamples += uint64_t(chunk[BAND_FULL].size() / 2);
    const auto records = waveform_records(chunk);
    for (int resolution = 0; resolution < WAVEFORM_RESOLUTIONS; ++resolution) {
        QFile file(unfinishedPath(resolution));
        if (!file.open(QIODevice::Append) || file.write(records[resolution]) != records[resolution].size())
            return false;
        // write may only have filled a buffer, so a full disk can show up as late as the flush in
        // close.
        file.close();
        if (file.error() != QFileDevice::NoError)
            return false;
    }
    return true;
}

void AudioWaveformReader::continueWithNextChunk()
{
    constexpr int MOST_POINTS = 3;
    const auto next = [this] { startProcessingAudioFile(chunkStart + chunkSeconds); };
    // Queued, so that the handler of the finished signal returns before the same process object is
    // started again.
    QMetaObject::invokeMethod(this, next, Qt::QueuedConnection);
    qCDebug(waveformLog) << statusText();
    progressPoints = (progressPoints + 1) % (MOST_POINTS + 1);
}

void AudioWaveformReader::finishGeneration()
{
    // The real names appear only after the last chunk. If a move fails, the files already moved
    // stay, but an incomplete set doesn't pass the check in checkOrGenBinFiles.
    for (int resolution = 0; resolution < WAVEFORM_RESOLUTIONS; ++resolution)
        if (!fs_move_file_overwrite(unfinishedPath(resolution), waveformPath(resolution), true))
            return fail(FAILED_TO_PROCESS);
    qCDebug(waveformLog) << "Finished processing " << baseName;
    processing = false;
    loadGenerated();
}

void AudioWaveformReader::fail(State reason)
{
    m_state = reason;
    removeUnfinishedFiles();
}

// Covers the ".part" files and the raw band files of a chunk. It also runs before a generation,
// when there may be none of them.
void AudioWaveformReader::removeUnfinishedFiles() const
{
    for (int resolution = 0; resolution < WAVEFORM_RESOLUTIONS; ++resolution)
        fs_remove_file(unfinishedPath(resolution));
    for (const char *band : BAND_NAMES)
        fs_remove_file(binFilePath(band));
}

void AudioWaveformReader::errorInProcess(QProcess::ProcessError error)
{
    qCWarning(waveformLog) << "Process failed to start for " << audioPath << "with error" << error;
    if (waveformProcess) {
        qCDebug(waveformLog) << waveformProcess->readAll();
        host_log_debug("Audio Analysis failed: %s", qUtf8Printable(waveformProcess->arguments().join(' ')));
        waveformProcess->disconnect(this); // after a crash it would also report an exit code
        // This may run inside a signal of that very process, so it must outlive the call. The null
        // pointer makes the next start create a new one.
        waveformProcess->deleteLater();
        waveformProcess = nullptr;
    }
    fail(PROCESS_ERROR);
}

// ---- Loading them ----------------------------------------------------------------------------------------

void AudioWaveformReader::loadGenerated()
{
    m_state = GENERATED;
    m_recordCount = int(totalSamples / WAVEFORM_RECORD_SAMPLES[RESOLUTION_LOW]);
    // Back to 0, or a later run would take these samples for its own and misjudge its gaps.
    totalSamples = 0;
    loadWaveformFiles();
}

void AudioWaveformReader::loadWaveformFiles()
{
    qCDebug(waveformLog) << "Loading waveform files " << baseName;
    for (int resolution = 0; resolution < WAVEFORM_RESOLUTIONS; ++resolution) {
        QFile file(waveformPath(resolution));
        if (!file.open(QIODevice::ReadOnly))
            continue;
        const QByteArray records = file.readAll();
        // An empty file ends the loading: the state stays GENERATED and waveformLoaded isn't sent.
        if (records.isEmpty())
            return;
        waveforms[resolution].append(records);
    }
    m_state = LOADED;
    emit waveformLoaded();
}

void AudioWaveformReader::unloadWaveformFiles()
{
    qCDebug(waveformLog) << "Unloading waveform files";
    waveforms = {};
    // Leaves LOADED, so that checkOrGenBinFiles will load the files again when asked.
    m_state = CHECKING;
}

// ---- The spectrogram -------------------------------------------------------------------------------------

void AudioWaveformReader::startSpectrogram()
{
    if (!spectrogramProcess)
        spectrogramProcess = makeProcess(&AudioWaveformReader::finishedSpectrogramProcess);
    // The last chunk may be empty, and loaded files had none. ffmpeg refuses a picture without width.
    constexpr int WIDTH_WITHOUT_SAMPLES = 1024;
    // The width follows the sample count of the last chunk: with a divisor of 48000, 480000
    // samples would give 1200 columns. The whole-number division can also give 0 for a very short
    // chunk, and then the fixed width serves.
    const int width = chunkSamples * 120 / spectrogramDivisor;
    const QString filter = QString("aresample=48000,showspectrumpic=s=%1x128:legend=disabled:stop=12000")
                               .arg(width ? width : WIDTH_WITHOUT_SAMPLES);
    spectrogramProcess->start(ffmpeg_path(), {"-loglevel", "56", "-y", "-i", audioPath, "-filter_complex:a",
                                              filter, binFilePath(SPECTROGRAM_FILE)});
}

void AudioWaveformReader::finishedSpectrogramProcess(int code)
{
    if (!spectrogramProcess)
        return;
    if (code == 0 && QFile::exists(binFilePath(SPECTROGRAM_FILE))) {
        qCDebug(waveformLog) << "Read Spectrogram for" << baseName;
        // Deleted later because this runs inside the process's own signal.
        spectrogramProcess->deleteLater();
        spectrogramProcess = nullptr;
        return;
    }
    if (code == 0)
        qCWarning(waveformLog) << "A temporary file could not be opened" << false;
    else
        qCDebug(waveformLog) << "Spectrogram process finished with exit code" << code;
    // After a failure the process object is kept, and the next startSpectrogram uses it again.
    qCDebug(waveformLog) << spectrogramProcess->readAll();
}
