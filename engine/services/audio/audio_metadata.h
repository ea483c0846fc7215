// What the show knows of one audio file, and which marker sets belong to it.
#pragma once

#include <QList>
#include <QMutex>
#include <QObject>
#include <QPair>
#include <QUuid>
#include <QVector>

class MarkerSet;

class AudioMetadata : public QObject
{
    Q_OBJECT

public:
    explicit AudioMetadata(const QUuid &uuid) : m_uuid(uuid) {}

    QUuid uuid() const { return m_uuid; }
    void setUuid(const QUuid &uuid) { m_uuid = uuid; }
    QString status() const { return m_status; }
    QString fileName() const; // from any thread
    void setFileName(const QString &name);
    QString title() const { return m_title; }
    void setTitle(const QString &title) { m_title = title; }
    QString artist() const { return m_artist; }
    void setArtist(const QString &artist) { m_artist = artist; }
    int flags() const { return m_flags; }
    void setFlags(int flags) { m_flags = flags; }
    int changeCount() const { return m_changeCount; }
    void setChangeCount(int count) { m_changeCount = count; }
    bool hasMetadata() const { return !m_title.isEmpty() && !m_artist.isEmpty() && m_flags; }

    QPair<QByteArray, QByteArray> waveform() const { return {waveformPeaks, waveformRms}; }
    void setWaveform(const QByteArray &peaks, const QByteArray &rms);
    bool hasWaveform() const { return !waveformPeaks.isEmpty() && !waveformRms.isEmpty(); }

    QVector<QString> beats() const { return m_beats; }
    bool hasBeat(const QString &beat) const { return m_beats.contains(beat); }
    void addBeat(const QString &beat);
    void setBeats(const QVector<QString> &beats, bool merge = false);

    // Its marker sets other than the primary one and that of generated beats.
    QList<int> markerSetIds() const { return m_markerSetIds; }
    int markerSetIdCount() const { return m_markerSetIds.size(); }
    void addMarkerSetId(int id);
    void removeMarkerSetId(int id) { m_markerSetIds.removeAll(id); }
    void clearMarkerSetIds() { m_markerSetIds.clear(); }

    // Looks through the show's marker sets for its own, and destroys sets of generated beats that hold none.
    // Gives markerSetIdCount.
    int matchMarkerSets();
    // The file's two special marker sets, null when the show has none for it.
    MarkerSet *primaryMarkerSet();
    MarkerSet *bpmMarkerSet();
    bool hasPrimaryMarkers() const;
    bool hasBpmMarkers() const;

signals:
    void metaBeatsGenerated();
    void metaBeatsProgress(int ms);

public slots:
    void loadFile(QString filename); // from any thread

private:
    static constexpr int NO_SET = -1;

    void matchMarkerSet(int id);

    mutable QMutex mutex; // for m_fileName
    QByteArray waveformPeaks;
    QByteArray waveformRms;
    QUuid m_uuid;
    QString m_status = "Loading";
    QString m_fileName;
    QString m_title;
    QString m_artist;
    int m_flags = 0;
    int primarySetId = NO_SET;
    int bpmSetId = NO_SET;
    QList<int> m_markerSetIds;
    QVector<QString> m_beats;
    int m_changeCount = 0;
};
