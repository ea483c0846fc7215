/*
 * Holds the one shared manager of audio items, makes sure that the show's audio folder exists, and
 * collects the audio files that cue stacks name. Until audio_manager_init has run, audio_manager
 * gives null. A second init sets the two settings again but keeps the living manager and its
 * items. The file list comes straight from the stack table and doesn't depend on the items.
 */
#include "engine/services/audio/audio_manager.h"

#include <QPointer>

#include "engine/foundation/files/files.h"
#include "engine/services/audio/audio_input.h"
#include "engine/services/audio/audio_paths.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"

static Q_LOGGING_CATEGORY(audioManagerLog, "ardova.audio.manager");
Q_LOGGING_CATEGORY(audioManagerVerboseLog, "ardova.audio.manager.verbose")
Q_LOGGING_CATEGORY(audioPlaybackLog, "ardova.audio.playback")
Q_LOGGING_CATEGORY(audioPlaybackVerboseLog, "ardova.audio.playback.verbose")

static QPointer<AudioManager> shared_audio_manager;

void audio_manager_init()
{
    option_audio_output = AUDIO_INTERNAL_CARD;
    console_setup.audio_value = 0;
    // The QPointer turns null by itself when the manager is destroyed, so a later init makes a new
    // one.
    if (!shared_audio_manager)
        shared_audio_manager = new AudioManager;
}

AudioManager *audio_manager()
{
    return shared_audio_manager;
}

void AudioManager::ensureAudioFolder()
{
    const QString folder = audio_folder_path();
    if (QFileInfo(folder).isDir())
        return;
    // A plain file of this name would stand in the way of the directory. The path loses its
    // closing separator to name that file.
    fs_remove_file(folder.chopped(1));
    qCInfo(audioManagerLog) << "Creating show/audio/ directory." << folder;
    if (!fs_make_dir(folder))
        qCWarning(audioManagerLog) << "Failed to create audio/ directory." << folder;
}

QSharedPointer<AudioMetadata> AudioManager::findItem(const QUuid &uuid)
{
    if (uuid.isNull())
        return {};
    const QSharedPointer<AudioMetadata> own = m_items.value(uuid);
    // A new item has no title or artist to compare, so it is stored under its uuid and returned at
    // once.
    if (!own)
        return m_items[uuid] = QSharedPointer<AudioMetadata>::create(uuid);
    if (own->title().isEmpty() || own->artist().isEmpty())
        return own;
    // The loop may meet the item itself or another with the same texts, and a QHash has no fixed
    // order. qAsConst keeps the loop from detaching the hash.
    for (const QSharedPointer<AudioMetadata> &item : qAsConst(m_items))
        if (item->title() == own->title() && item->artist() == own->artist())
            return item;
    return own;
}

QStringList AudioManager::usedAudioFiles()
{
    constexpr int STEP_AUDIO_TEXT = 2;
    QStringList paths;
    // An empty name gives the folder and a name that leads out of it gives an empty path; isFile
    // turns both down.
    const auto add = [&paths](const QString &name) {
        const QString path = audio_file_path(name);
        if (QFileInfo(path).isFile())
            paths += path;
    };
    for (const CueStack *stack : stack_table) {
        if (!stack)
            continue;
        add(QString::fromUtf8(stack->audio_file));
        for (int i = 0; i < stack->step_count; ++i) {
            const QString text = QString::fromUtf8(stack->steps[i].texts[STEP_AUDIO_TEXT]);
            if (text.contains('.'))
                add(text);
        }
    }
    // Several stacks and steps may name the same file.
    paths.removeDuplicates();
    return paths;
}
