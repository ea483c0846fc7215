/*
 * Keeps one audio file's name, beats, waveform data and links to marker sets. The primary set and
 * the BPM set are held as ids and looked up in marker_set_table at each use, so an emptied slot
 * gives null. matchMarkerSets fills in the ids by scanning that table. The mutex guards the file
 * name alone, which loadFile stores at once even when it is called from another thread.
 */
#include "engine/services/audio/audio_metadata.h"

#include <QFile>
#include <QLoggingCategory>
#include <QThread>
#include <utility>

#include "engine/services/audio/audio_paths.h"
#include "engine/show/cues/markers.h"

// With QtInfoMsg as the lowest level, debug lines stay silent until logging rules turn them on.
static Q_LOGGING_CATEGORY(metadataLog, "ardova.audio.metadata", QtInfoMsg);

static constexpr int PRIMARY_MARKER = 2;
static constexpr int BPM_MARKER = 4;

static MarkerSet *linked_marker_set(int id)
{
    // The range check also catches NO_SET, which is negative.
    return id >= 0 && id <= MARKER_SET_MAX ? marker_set_table[id] : nullptr;
}

static bool set_holds_markers(int id, int type)
{
    const MarkerSet *set = linked_marker_set(id);
    return set && !set->markersOfType(type).isEmpty();
}

QString AudioMetadata::fileName() const
{
    const QMutexLocker lock(&mutex);
    return m_fileName;
}

void AudioMetadata::setFileName(const QString &name)
{
    const QMutexLocker lock(&mutex);
    m_fileName = name;
}

void AudioMetadata::setWaveform(const QByteArray &peaks, const QByteArray &rms)
{
    waveformPeaks = peaks;
    waveformRms = rms;
}

void AudioMetadata::addBeat(const QString &beat)
{
    if (!hasBeat(beat))
        m_beats += beat;
}

void AudioMetadata::setBeats(const QVector<QString> &beats, bool merge)
{
    if (!merge) {
        m_beats = beats;
        return;
    }
    for (const QString &beat : beats)
        addBeat(beat);
}

void AudioMetadata::addMarkerSetId(int id)
{
    if (!m_markerSetIds.contains(id))
        m_markerSetIds += id;
}

int AudioMetadata::matchMarkerSets()
{
    for (int id = 1; id <= MARKER_SET_MAX; ++id) {
        if (!marker_set_table[id])
            removeMarkerSetId(id);
        else if (marker_set_table[id]->audioId() == m_uuid)
            matchMarkerSet(id);
    }
    return markerSetIdCount();
}

// The order of the tests decides: a set with both kinds of marker counts as primary. As
// matchMarkerSets goes upwards, the highest id wins among several primary sets.
void AudioMetadata::matchMarkerSet(int id)
{
    const MarkerSet *set = marker_set_table[id];
    if (set->countMarkersOfType(PRIMARY_MARKER)) {
        primarySetId = id;
    } else if (set->countMarkersOfType(BPM_MARKER)) {
        bpmSetId = id;
    } else if (set->name().contains("BPM Gen Markers")) {
        // The slot is emptied before the set is destroyed, so the table never holds a pointer to a
        // dead set.
        delete std::exchange(marker_set_table[id], nullptr);
        bpmSetId = NO_SET;
    } else {
        addMarkerSetId(id);
    }
}

MarkerSet *AudioMetadata::primaryMarkerSet()
{
    // A found id is kept without another scan. While there is none, each call scans the table
    // again.
    if (primarySetId == NO_SET)
        matchMarkerSets();
    return linked_marker_set(primarySetId);
}

MarkerSet *AudioMetadata::bpmMarkerSet()
{
    if (bpmSetId == NO_SET)
        matchMarkerSets();
    return linked_marker_set(bpmSetId);
}

// Doesn't scan, unlike primaryMarkerSet, so it gives false until a match has set the id.
bool AudioMetadata::hasPrimaryMarkers() const
{
    return set_holds_markers(primarySetId, PRIMARY_MARKER);
}

bool AudioMetadata::hasBpmMarkers() const
{
    return set_holds_markers(bpmSetId, BPM_MARKER);
}

void AudioMetadata::loadFile(QString filename)
{
    if (filename.isEmpty())
        return;
    // The caller has the name at once, while the check for the file waits for the object's own
    // thread. With this as the context, Qt drops the queued call if the object is destroyed first.
    if (QThread::currentThread() != thread()) {
        qCDebug(metadataLog) << "Loading metadata early for" << filename;
        setFileName(filename);
        QMetaObject::invokeMethod(
            this, [this, filename] { loadFile(filename); }, Qt::QueuedConnection);
        return;
    }
    const QString path = audio_file_path(filename);
    if (QFile::exists(path)) {
        setFileName(filename);
        qCDebug(metadataLog) << "Loading file:" << filename;
    } else {
        qCDebug(metadataLog) << "Could not find" << path;
        m_status = "Missing file";
    }
}
