// The personality open in the head editor, and what the library's file says of a loaded personality.
#include <cstdio>
#include <cstring>
#include <strings.h>

#include <QFileInfo>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"

// Manages the one personality that is open in the head editor, with its path and flags, and
// compares loaded personalities with the library. head_editor_load and pers_save_as_new put
// another personality in its place, and leave head_editor_path empty when nothing was loaded or
// saved. pers_replace_from_library picks a file with find_library_file, checks its channel count
// and reads it into the loaded record. The RDM calls find a head index entry by names and read its
// words from the entry's file.
char head_editor_path[PATH_FIELD_SIZE];
uint32_t head_editor_flags;

static bool is_file(const char *path)
{
    // An empty path is answered without asking the file system.
    return path[0] && QFileInfo(QString::fromUtf8(path)).isFile();
}

Personality *head_editor_load(const char *path)
{
    const QString copy = QString::fromUtf8(path); // `path` may be head_editor_path itself
    // Does nothing while the old personality is in use. It then stays in the list and only stops
    // being the editor's.
    pers_unload(head_editor_person, true);
    head_editor_person = pers_load_file(path);
    // A failed load empties the path, so that it doesn't name a file while head_editor_person is
    // null.
    qstr_to_cbuf(head_editor_person ? copy : QString(), head_editor_path, sizeof head_editor_path);
    return head_editor_person;
}

// ---- A new personality -----------------------------------------------------------------------------------

static Personality *save_new(Personality *personality, const char *name)
{
    personality->options &= ~(HEAD_OPTIONS_ORIG | HEAD_OPTIONS_LIB);
    pers_split_file_name(personality, name);
    // The unsaved flag holds only during the save: pers_save_as_new clears it after this returns.
    head_editor_flags = HEAD_EDITOR_OPEN | HEAD_EDITOR_UNSAVED;
    if (pers_save_file(head_editor_path, personality)) {
        headidx_refresh_file(head_editor_path);
        host_info_message("New file saved.");
        return personality;
    }
    host_error_message("New file save failed.  Save as a different name");
    // Takes back the failed attempt: the path, and the record that pers_add had put in the list.
    // The null result becomes head_editor_person in the caller.
    head_editor_path[0] = 0;
    pers_unload_one(personality, true, false);
    return nullptr;
}

// A new file would take the place of this one, or hide the packed one.
static bool is_in_library(const char *stem, const char *path)
{
    // An index entry alone doesn't block the name. It has to have a library_offset, or there has
    // to be a file at the path.
    const HeadIndexEntry *entry = headidx_find_by_file(stem);
    return is_file(path) || (entry && entry->library_offset);
}

// The name can come from a device on the network.
Personality *pers_save_as_new(const char *name, int channel_count)
{
    const QByteArray stem = FixtureStem(fs_safe_name(QString::fromUtf8(name)).toUtf8()).text();
    // The order matters: pers_hed_path fills head_editor_path before is_in_library looks at it. A
    // refusal returns before the old personality is unloaded, so head_editor_person stays while
    // the path is emptied.
    if (stem.isEmpty() || !pers_hed_path(stem, head_editor_path, sizeof head_editor_path) ||
        is_in_library(stem, head_editor_path)) {
        head_editor_path[0] = 0;
        host_error_message("New file save failed.  Save as a different name");
        return nullptr;
    }
    pers_unload(head_editor_person, true);

    uint16_t id = 0;
    // Only 1 means a new record, which is then named and saved. On 0, head_editor_person is the
    // personality already loaded under this stem, or null when none could be added, and no file is
    // written.
    if (pers_add(stem.constData(), &id, channel_count, false, &head_editor_person, false))
        head_editor_person = save_new(head_editor_person, stem.constData());
    else
        head_editor_path[0] = 0;
    if (head_editor_person)
        head_editor_person->options &= ~HEAD_OPTIONS_FROM_GDTF;
    head_editor_flags &= ~HEAD_EDITOR_UNSAVED;
    return head_editor_person;
}

// ---- The library's file of a loaded personality ----------------------------------------------------------

// In the library, this maker's fixtures are listed under two newer names.
constexpr char renamed_maker[] = "Chauvet";

static HeadIndexEntry *find_renamed(const char *manufacturer, const char *short_name, const char *mode)
{
    // Other makers get null, so find_entry can use this as a plain fallback.
    if (strcasecmp(manufacturer, renamed_maker))
        return nullptr;
    HeadIndexEntry *entry = headidx_find_by_names("Chauvet Pro", short_name, mode);
    return entry ? entry : headidx_find_by_names("Chauvet DJ", short_name, mode);
}

static HeadIndexEntry *find_entry(const char *manufacturer, const char *short_name, const char *mode)
{
    // The names as given come first. The renamed ones are tried only when the index doesn't have
    // these.
    HeadIndexEntry *entry = headidx_find_by_names(manufacturer, short_name, mode);
    return entry ? entry : find_renamed(manufacturer, short_name, mode);
}

// The file that a loaded personality is renewed from.
static void find_library_file(const Personality *personality, char *path, size_t size)
{
    const HeadIndexEntry *renamed =
        find_renamed(personality->manufacturer, personality->short_name, personality->mode);
    path[0] = 0;
    if (renamed)
        headidx_entry_path(renamed, path, size);
    // Personalities of this maker accept any file of its newer names, so the file in the head editor could be
    // another fixture's.
    if (!strcasecmp(personality->manufacturer, renamed_maker))
        return;
    char name[PATH_FIELD_SIZE];
    // Reached only for other makers. When the editor has no existing file, the file found by the
    // origin stem becomes the editor's path too. The tests depend on each other: the first lookup
    // fills `name`, the second turns it into `path`.
    if (!is_file(head_editor_path) && headidx_find_by_origin(personality->origin_stem, name) &&
        pers_locate_hed_file(name, path, size) && is_file(path))
        snprintf(head_editor_path, sizeof head_editor_path, "%s", path);
    // Overwrites what an unsuccessful search may have left in `path`. An empty head_editor_path
    // gives an empty result, which the caller reports as not found.
    snprintf(path, size, "%s", head_editor_path);
}

int pers_replace_from_library(Personality *personality)
{
    if (!personality)
        return 0;
    char path[PATH_FIELD_SIZE];
    find_library_file(personality, path, sizeof path);
    PersonSummary summary;
    if (!path[0] || !pers_read_file_summary(path, &summary) || !summary.channel_count) {
        host_error_message("Could not find personality");
        return 0;
    }
    // Checked before anything is read into the record, so a 16-channel personality stays untouched
    // when the file has 18. The summary counts the channels of elements too.
    if (summary.channel_count != uint32_t(pers_channel_count(personality))) {
        host_error_message("Personality has different number of channels");
        return 0;
    }
    return pers_load_file(path, personality) != nullptr;
}

// 1 says that there was an entry, not that its file could be read. Both words are 0 when it
// couldn't.
int pers_library_path(const HeadIndexEntry *entry, uint32_t *word_1, uint32_t *word_2)
{
    *word_1 = *word_2 = 0;
    if (!entry)
        return 0;
    char path[PATH_FIELD_SIZE];
    PersonSummary summary;
    if (pers_hed_path(entry->file_stem, path, sizeof path) && pers_read_file_summary(path, &summary)) {
        *word_1 = summary.rdm_words[0];
        *word_2 = summary.rdm_words[1];
    }
    return 1;
}

int pers_library_rdm_words(const Personality *personality, uint32_t *word_1, uint32_t *word_2)
{
    *word_1 = *word_2 = 0;
    return personality && pers_library_path(find_entry(personality->manufacturer, personality->short_name,
                                                       personality->mode),
                                            word_1, word_2);
}

int pers_library_rdm_info(const char *manufacturer, const char *short_name, const char *mode,
                          PersonRdmInfo *info)
{
    *info = {};
    const HeadIndexEntry *entry = find_entry(manufacturer, short_name, mode);
    if (!entry)
        return 1;
    pers_library_path(entry, &info->library_words[0], &info->library_words[1]);
    // Looked up by the entry's file stem, not by the names passed in. The library words come from
    // the file and these from memory, so a caller can compare the two.
    if (const Personality *loaded = pers_find_by_stem(entry->file_stem)) {
        info->loaded_words[0] = loaded->rdm_words[0];
        info->loaded_words[1] = loaded->rdm_words[1];
        info->options = loaded->options;
    }
    return 1;
}
