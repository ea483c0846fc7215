// The personalities of the show: how they come from files and show records, get their ids, are saved, and
// leave again. Ids are small and unique, because heads, shows and other consoles refer to them.
#pragma once

#include <QString>
#include <QStringList>
#include <cstdint>
#include <cstdio>

#include "engine/show/heads/personality.h"

struct HeadIndexEntry;

// ---- The loaded personalities ----------------------------------------------------------------------------

// Adds a record, or finds the one to use. Returns 1 when `result` is a new record of `channel_count`
// channels, else 0, and `result` is the loaded personality to use instead, or null.
//   check_id  the id stays as given (shows)
//   keep_id   the id stays, and whatever holds it is replaced (other consoles)
int pers_add(const char *file_stem, uint16_t *id, int channel_count, bool check_id, Personality **result,
             bool keep_id);

// Takes a personality out of the list and frees it. What still points at it is cleared: heads, the head
// editor, the patch's chosen personality and the personalities that use it as their element.
int pers_unload_one(Personality *personality, bool announce, bool even_in_use);
int pers_unload(Personality *personality, bool announce); // with its element personality; not while in use
int pers_unlink(Personality *personality, bool announce); // out of the list; the caller frees it
int pers_unload_unused(bool announce);
void pers_unload_all(); // also personalities in use: for clearing a show
int pers_recount_use();

// Keeps a personality from being unloaded to make room for others while it lives.
class PersonKeeper
{
public:
    explicit PersonKeeper(Personality *personality) : personality(personality)
    {
        if (personality)
            ++personality->use_count;
    }
    ~PersonKeeper()
    {
        if (personality)
            --personality->use_count;
    }
    PersonKeeper(const PersonKeeper &) = delete;
    PersonKeeper &operator=(const PersonKeeper &) = delete;

private:
    Personality *personality;
};

Personality *pers_find_by_stem(const char *name);   // folder and extension are ignored
bool pers_is_generic_dimmer_stem(const char *stem); // the one personality with id 1

// ---- The 'P' record --------------------------------------------------------------------------------------

extern uint16_t person_id_remap[203];   // by the id in a show file: the id it got when it was loaded
extern uint16_t generic_dimmer_file_id; // the id in the show file of the generic dimmer, now 1
extern bool pers_no_recent;             // saved files don't enter the recent list

struct PersonReadOptions {
    bool check_id = false;          // shows: the id has to be 1 to 201, and stays
    uint16_t *file_id = nullptr;    // out: the id that the record carries
    Personality *replace = nullptr; // read into this loaded personality; its id and heads stay
    bool announce = false;          // tell the other consoles
    const char *stem = nullptr;     // the file's own name; it counts more than the stem in the record
    bool expanded = false;          // the record comes from the packed library
    bool fresh = false;             // outside the list; free it with pers_free_fresh
    bool keep_id = false;           // see pers_add
};

// Reads one record, whose type token has just been read. Null when it was refused.
Personality *pers_read(FILE *file, const PersonReadOptions &options = {});
int pers_write(FILE *file, const Personality *personality);
int pers_write_all(FILE *file);
// Reads the names of a record and finds the loaded personality that has them. The outputs have the sizes of
// the fields of Personality.
Personality *pers_find_loaded_by_header(FILE *file, char *manufacturer, char *short_name, char *mode);

// What every personality needs after it was read or made: emitters, gamma and known mistakes.
void pers_after_read(Personality *personality);

// ---- Personality files -----------------------------------------------------------------------------------

// The name of a personality's file, made of manufacturer, name and mode (see FixtureStem). Empty when they
// give none. Valid until the next call on this thread.
const char *pers_hed_file_name(const Personality *personality);

// The file of the element personality, in PATH_FIELD_SIZE characters. 0 when there is none.
int pers_element_file_path(const Personality *personality, char *path);

// A file that isn't there is looked for without regard to case, then in the packed library.
Personality *pers_open_file(const char *path, Personality *replace = nullptr, bool quiet = false);
Personality *pers_open_file_quiet(const char *path); // outside the list; free it with pers_free_fresh
void pers_free_fresh(Personality *personality);      // and the element that came along with it
Personality *pers_load_file(const char *path, Personality *replace = nullptr); // with its element personality
Personality *pers_read_library_entry(const char *library_path, const HeadIndexEntry *entry);

int pers_write_file(const char *path, Personality *personality, bool plain = false);
int pers_save_file(const char *path, Personality *personality, bool plain = false);
QStringList pers_recent_list();

// What the head index keeps of a file.
struct PersonSummary {
    char manufacturer[PERSON_TEXT_SIZE];
    char mode[PERSON_TEXT_SIZE];
    char short_name[PERSON_NAME_SIZE];
    char display_name[80];
    uint32_t options;
    uint16_t attribute_channels[PERSON_ATTRIBUTES]; // first coarse channel of each, PERSON_NO_CHANNEL = none
    uint32_t channel_count;                         // with the channels of the elements
    char element_suffix[16];                        // "8E", "8DE" or empty
    uint32_t icon;
    bool multi_patch;
    char wyg_name[80];
    char capture_manufacturer[PERSON_TEXT_SIZE];
    char capture_name[PERSON_TEXT_SIZE];
    char origin_stem[PERSON_TEXT_SIZE];
    bool cie_xy;
    bool ctc;
    uint32_t library_flags;
    uint16_t esta_id;
    uint16_t rdm_model;
    uint16_t rdm_personality;
    uint32_t rdm_words[2];
    char alias_name[79];
    uint16_t emitter_count;
    bool emitters_complete; // each has a name, a colour and a luminosity
    uint8_t uuid[16];
};

// Reads a file without loading it. With `names_only` it stops after the channels and leaves the rest empty.
// 0 when there is no personality in it.
int pers_read_file_summary(const char *path, PersonSummary *summary, bool names_only = false);
int pers_read_file_names(const char *path, char *manufacturer, char *short_name, char *mode);

struct PersonDescription {
    QString text; // feature code and full name
    int channel_count;
    uint32_t error_bits;
    uint32_t library_flags;
};
int pers_file_description(const char *path, PersonDescription *description);

// ---- The head editor, and the library's own copy of a loaded personality ---------------------------------

constexpr uint32_t HEAD_EDITOR_OPEN = 0x1;
constexpr uint32_t HEAD_EDITOR_UNSAVED = 0x2;

extern char head_editor_path[160];
extern uint32_t head_editor_flags;

Personality *head_editor_load(const char *path); // in place of its last one, which goes unless it is in use
Personality *pers_save_as_new(const char *name, int channel_count);
int pers_replace_from_library(Personality *personality);
int pers_library_path(const HeadIndexEntry *entry, uint32_t *word_1, uint32_t *word_2);
int pers_library_rdm_words(const Personality *personality, uint32_t *word_1, uint32_t *word_2);

struct PersonRdmInfo {
    uint32_t library_words[2];
    uint32_t loaded_words[2]; // 0 unless the personality is loaded
    uint32_t options;
};
int pers_library_rdm_info(const char *manufacturer, const char *short_name, const char *mode,
                          PersonRdmInfo *info);

// ---- Files into and out of the heads folder --------------------------------------------------------------

// Each fills the message for the user. The destination is relative to the show folder.
bool pers_import_file(const QString &source, QString *destination, QString *message);
int pers_export_file(const QString &file_name, const QString &folder, QString *message);
bool pers_copy_to_git_heads(const QString &source, QString *destination, QString *message);
