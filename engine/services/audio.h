// The show's audio files: what is known of each.
#pragma once

#include <QHash>
#include <QSharedPointer>
#include <QString>
#include <QUuid>
#include <QVector>

// Keeps plain records of audio files in a hash by uuid, shared through QSharedPointer. A record
// gets its uuid at construction and has no setter for it. Beats are handed out as a value, so a
// caller who changes the list must give it back with setBeats. The change count starts at 0 and
// can only be read here.
class AudioMetadata
{
public:
    explicit AudioMetadata(const QUuid &uuid) : m_uuid(uuid) {}

    QUuid uuid() const { return m_uuid; }
    QString fileName() const { return m_fileName; }
    void setFileName(const QString &name) { m_fileName = name; }
    QString title() const { return m_title; }
    void setTitle(const QString &title) { m_title = title; }
    QString artist() const { return m_artist; }
    void setArtist(const QString &artist) { m_artist = artist; }
    int flags() const { return m_flags; }
    void setFlags(int flags) { m_flags = flags; }
    QVector<QString> beats() const { return m_beats; }
    void setBeats(const QVector<QString> &beats) { m_beats = beats; }
    int changeCount() const { return m_changeCount; }

private:
    QUuid m_uuid;
    QString m_fileName;
    QString m_title;
    QString m_artist;
    int m_flags = 0;
    QVector<QString> m_beats;
    int m_changeCount = 0;
};

class AudioManager
{
public:
    // The hash can't be changed through this reference, but the items that its pointers lead to
    // can.
    const QHash<QUuid, QSharedPointer<AudioMetadata>> &items() const { return m_items; }

private:
    QHash<QUuid, QSharedPointer<AudioMetadata>> m_items;
};

AudioManager *audio_manager(); // null while there is none
