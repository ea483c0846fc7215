// Personality files on their way into the heads folder and out of it.
#include <memory>

#include <QDir>
#include <QFileInfo>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/library/library.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"

using FreshPersonality = std::unique_ptr<Personality, decltype(&pers_free_fresh)>;

// Counts UTF-8 bytes, not characters, because the paths are handed on as char text: a name of ten
// letters with two umlauts takes twelve bytes. The strict comparison leaves one byte for the
// terminating zero. An empty path does not fit either.
static bool path_fits(const QString &path)
{
    const int length = path.toUtf8().size();
    return length > 0 && length < PATH_FIELD_SIZE;
}

// Compares the cleaned absolute paths as text, so "heads/../heads" equals "heads", but symbolic
// links are not resolved.
static bool same_folder(const QString &a, const QString &b)
{
    return QDir(a).absolutePath() == QDir(b).absolutePath();
}

// Says what is wrong with the file itself; empty when it can be read.
static QString refuse_source(const QString &source, bool from_outside)
{
    if (!path_fits(source))
        return "Path is too long.";
    const QFileInfo file(source);
    if (!file.isFile() || !file.isReadable())
        return "File does not exist.";
    // Looks at the direct parent alone: a file in a subfolder such as heads/git_heads still counts
    // as outside.
    if (from_outside && same_folder(file.path(), datadir_show_file("heads")))
        return "Source file must be outside heads folder.";
    // In bytes, with both limits allowed. It is tested before anything parses the content.
    if (file.size() < 400 || file.size() > 600000)
        return QString("Unexpected file size (%1).").arg(file.size());
    return {};
}

static QString refuse_personality(const Personality *personality)
{
    // Has to come first, since the tests below read through the pointer.
    if (!personality)
        return "Cannot open file (corrupt?).";
    // A head without channels of its own is accepted when it carries the multi option.
    if (!personality->channel_count && !(personality->options & HEAD_OPTIONS_MULTI))
        return "0 channels in head.";
    // Without a file name the destination would be just the folder and a slash.
    if (!pers_hed_file_name(personality)[0] || !personality->manufacturer[0] || !personality->short_name[0])
        return "File corrupt.";
    return {};
}

// Reads a file and chooses its place in a folder of the show folder. Null, with a message, when it is
// refused.
static FreshPersonality read_for_folder(const QString &source, bool from_outside, const QString &folder,
                                        QString *destination, QString *message)
{
    destination->clear();
    FreshPersonality personality(nullptr, pers_free_fresh);
    *message = refuse_source(source, from_outside);
    // Each further step runs only while the message is empty, so the first refusal is the one that
    // is reported and a refused source is not opened.
    if (message->isEmpty()) {
        personality.reset(pers_open_file_quiet(source.toUtf8().constData()));
        *message = refuse_personality(personality.get());
    }
    if (message->isEmpty()) {
        *destination = folder + '/' + QString::fromUtf8(pers_hed_file_name(personality.get()));
        // The whole path is measured, although the destination handed back stays relative to the
        // show folder.
        if (!path_fits(datadir_show_file(*destination)))
            *message = "Destination path is too long.";
    }
    if (!message->isEmpty()) {
        destination->clear();
        personality.reset();
        return personality;
    }
    // Errors found here do not refuse the file. The personality and its destination are still
    // returned, so the callers save it and can report success together with this message.
    if (!pers_check(personality.get()) || personality->error_bits)
        *message = QString("Errors: %1").arg(QString::fromUtf8(pers_error_codes(personality->error_bits)));
    return personality;
}

static bool written(int result, QString *destination, QString *message)
{
    if (result)
        return true;
    // Replaces a message about errors in the content; after a successful write that message is
    // kept.
    destination->clear();
    *message = "Could not write file.";
    return false;
}

bool pers_import_file(const QString &source, QString *destination, QString *message)
{
    const FreshPersonality personality = read_for_folder(source, true, "heads", destination, message);
    if (!personality)
        return false;
    const QByteArray target = datadir_show_file(*destination).toUtf8();
    return written(pers_save_file(target.constData(), personality.get()), destination, message);
}

int pers_export_file(const QString &file_name, const QString &folder, QString *message)
{
    const QString name = fs_safe_name(file_name);
    const QString heads = datadir_show_file("heads");
    if (same_folder(folder, heads)) {
        *message = "Destination must be outside heads folder.";
        return 0;
    }
    Personality *personality =
        name.isEmpty() ? nullptr : pers_load_file(fs_join2(heads, name).toUtf8().constData());
    if (!personality) {
        *message = "Could not open head file.";
        return 0;
    }
    const QString target = fs_join2(folder, name);
    if (!path_fits(target)) {
        *message = "Destination path is too long.";
        return 0;
    }
    // The flag is shared by the whole program, so it is set just for this save and then gets its
    // former value back, before the result is looked at, so that a failed save restores it too.
    const bool no_recent = pers_no_recent;
    pers_no_recent = true;
    const int saved = pers_save_file(target.toUtf8().constData(), personality);
    pers_no_recent = no_recent;
    if (!saved)
        *message = "Could not save head file.";
    return saved;
}

bool pers_copy_to_git_heads(const QString &source, QString *destination, QString *message)
{
    // Unlike an import, this accepts a source that already lies in the heads folder, and removes
    // it once the copy is written.
    FreshPersonality personality = read_for_folder(source, false, "heads/git_heads", destination, message);
    if (!personality)
        return false;
    const QString target = datadir_show_file(*destination);
    // The write has to succeed before the source may go. The comparison below needs the target to
    // exist as well, because the canonical path of a missing file is empty.
    if (!written(pers_save_file(target.toUtf8().constData(), personality.get()), destination, message))
        return false;
    // The source may be that very file, seen through another path.
    if (QFileInfo(source).canonicalFilePath() != QFileInfo(target).canonicalFilePath())
        fs_remove_file(source);
    return true;
}
