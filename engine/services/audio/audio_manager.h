// The show's audio items, one for each audio file that it refers to.
#pragma once

#include <QHash>
#include <QLoggingCategory>
#include <QSharedPointer>

#include "engine/services/audio/audio_metadata.h"

class AudioManager : public QObject
{
    Q_OBJECT

public:
    using Items = QHash<QUuid, QSharedPointer<AudioMetadata>>;

    AudioManager() { ensureAudioFolder(); }

    const Items &items() const { return m_items; }
    // Makes the item when there is none; null for a null uuid. Items of one title and artist count as one.
    QSharedPointer<AudioMetadata> findItem(const QUuid &uuid);

    // The paths of the files in the audio folder that cue stacks and their steps name.
    static QStringList usedAudioFiles();
    static void ensureAudioFolder();

private:
    Items m_items;
};

void audio_manager_init();     // also chooses the internal sound card as the output
AudioManager *audio_manager(); // null until then

// For a host that plays the files.
Q_DECLARE_LOGGING_CATEGORY(audioManagerVerboseLog)
Q_DECLARE_LOGGING_CATEGORY(audioPlaybackLog)
Q_DECLARE_LOGGING_CATEGORY(audioPlaybackVerboseLog)
