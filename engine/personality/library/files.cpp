// Personality files: opening and writing them, and the list of those saved last.
#include <cstring>

#include <QFile>
#include <QFileInfo>

#include "engine/foundation/files/app_data.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/personality/library/open_file.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/data_dir.h"

bool pers_no_recent;

// ---- Names -----------------------------------------------------------------------------------------------

const char *pers_hed_file_name(const Personality *personality)
{
    static thread_local QByteArray name;
    name.clear();
    if (personality)
        name = FixtureStem(personality->manufacturer, personality->short_name, personality->mode).file_name();
    return name.constData();
}

// ---- Reading ---------------------------------------------------------------------------------------------

FILE *open_personality_file(const char *path, bool *expanded)
{
    show_file_version = 0;
    rf_scrambled_in = false;
    rf_bytewise = false;
    rf_expanded_personality = false;
    rf_clear_errors();
    *expanded = false;
    FILE *file = fopen(path, "rb");
    if (!file) {
        const QByteArray found = path_resolve_case(path);
        file = found.isEmpty() ? nullptr : fopen(found.constData(), "rb");
    }
    if (!file) {
        file = headlib_open_personality(path);
        *expanded = file;
    }
    if (file)
        rf_begin_read(file, path);
    return file;
}

void close_personality_file(FILE *file)
{
    fclose(file);
    rf_bytewise = false;
}

bool next_personality_record(FILE *file)
{
    char token[rf_field_size];
    while (rf_read_token(file, token)) {
        if (token[0] == 'V')
            show_file_version = rf_read_hex16(file);
        else if (!strcmp(token, "P"))
            return true;
        else if (!strncmp(token, "PP", 2)) // the next personality of the packed library
            return false;
    }
    return false;
}

// The last personality of the file, null when its last record was refused.
static Personality *read_personalities(FILE *file, PersonReadOptions options)
{
    Personality *last = nullptr;
    const bool expanded = options.expanded;
    while (next_personality_record(file)) {
        options.expanded = expanded || rf_expanded_personality;
        if (options.fresh)
            pers_free_fresh(last);
        last = pers_read(file, options);
        if (!last)
            break;
    }
    close_personality_file(file);
    return last;
}

Personality *pers_open_file(const char *path, Personality *replace, bool quiet)
{
    PersonReadOptions options;
    FILE *file = open_personality_file(path, &options.expanded);
    if (!file) {
        if (!quiet)
            host_error_message("Can't open personality file %s", path);
        return nullptr;
    }
    const QByteArray stem = FixtureStem(path).text();
    options.stem = stem.constData();
    options.replace = replace;
    options.announce = !quiet;
    options.fresh = quiet;
    return read_personalities(file, options);
}

Personality *pers_open_file_quiet(const char *path)
{
    return pers_open_file(path, nullptr, true);
}

void pers_free_fresh(Personality *personality)
{
    if (!personality)
        return;
    Personality *element = personality->element_person;
    free_person(personality);
    if (!element || !(element->marks & PERSON_MARK_PARTIAL))
        return;
    for (const Personality *other = personalities; other; other = other->next)
        if (other->element_person == element)
            return;
    pers_unload_one(element, false, false);
}

Personality *pers_load_file(const char *path, Personality *replace)
{
    if (!path || !path[0])
        return nullptr;
    Personality *personality = pers_open_file(path, replace);
    char element_path[PATH_FIELD_SIZE];
    if (personality && !personality->element_person &&
        personality->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER) &&
        pers_element_file_path(personality, element_path)) {
        const PersonKeeper keeper(personality);
        Personality *element = pers_open_file(element_path);
        if (element != personality)
            personality->element_person = element;
    }
    return personality;
}

Personality *pers_read_library_entry(const char *library_path, const HeadIndexEntry *entry)
{
    if (!entry || !entry->library_offset)
        return nullptr;
    FILE *file = fopen(library_path, "rb");
    if (!file)
        return nullptr;
    // The first record tells whether a personality starts here; then it is read from its start.
    const auto begin = [=] {
        rf_clear_errors();
        rf_bytewise = true;
        rf_scrambled_in = true;
        rf_restart_key_in();
        rf_expanded_personality = false;
        return fseek(file, long(entry->library_offset), SEEK_SET) == 0 && rf_begin_read(file, library_path);
    };
    if (!begin() || (rf_line[0] != 'V' && rf_line[0] != 'P' && rf_line[0] != '\\') || !begin()) {
        close_personality_file(file);
        return nullptr;
    }
    PersonReadOptions options;
    options.stem = entry->file_stem;
    return read_personalities(file, options);
}

int pers_read_file_names(const char *path, char *manufacturer, char *short_name, char *mode)
{
    manufacturer[0] = short_name[0] = mode[0] = 0;
    bool expanded;
    FILE *file = open_personality_file(path, &expanded);
    if (!file)
        return 0;
    if (next_personality_record(file))
        pers_find_loaded_by_header(file, manufacturer, short_name, mode);
    close_personality_file(file);
    return 1;
}

int pers_file_description(const char *path, PersonDescription *description)
{
    *description = {};
    Personality *personality = pers_open_file_quiet(path);
    if (!personality)
        return 0;
    pers_check(personality);
    char code[PERSON_FEATURE_CODE_SIZE];
    pers_feature_code(personality, code);
    description->text = QString::fromUtf8(code) + ' ' + QString::fromUtf8(personality->full_name);
    description->channel_count = pers_channel_count(personality);
    description->error_bits = personality->error_bits;
    description->library_flags = personality->library_flags;
    pers_free_fresh(personality);
    return 1;
}

// ---- Writing ---------------------------------------------------------------------------------------------

static QString recent_list_path()
{
    return datadir_app_data_path() + "/recent_saved_heads.txt";
}

QStringList pers_recent_list()
{
    constexpr int most_names = 10;
    constexpr int longest_name = 100;
    QStringList names;
    QFile file(recent_list_path());
    if (!file.open(QIODevice::ReadOnly))
        return names;
    for (int i = 0; i < most_names && !file.atEnd(); ++i) {
        const QString name = QString::fromUtf8(file.readLine(longest_name + 1)).trimmed();
        if (name.endsWith(".hed", Qt::CaseInsensitive) && !names.contains(name, Qt::CaseInsensitive))
            names.append(name);
    }
    return names;
}

static void remember_saved(const QString &name)
{
    const QStringList names = pers_recent_list();
    if (name.isEmpty() || names.contains(name, Qt::CaseInsensitive))
        return;
    ReplaceFile file(recent_list_path());
    if (!file.stream())
        return;
    for (const QString &line : QStringList(name) + names)
        fprintf(file.stream(), "%s\n", line.toUtf8().constData());
    file.finish();
}

int pers_write_file(const char *path, Personality *personality, bool plain)
{
    if (!personality || !path || !path[0])
        return 0;
    personality->options &= ~HEAD_OPTIONS_ORIG;
    ReplaceFile file(QString::fromUtf8(path));
    if (!file.stream())
        return 0;
    // Git shows what changed in a plain file.
    rf_scrambled_out = !plain && !(datadir_heads_in_git() && strstr(path, "git_heads"));
    rf_restart_key_out();
    rf_printf(file.stream(), "\\ Ardova personality file. Made by the fixture library; change it there.\n");
    rf_printf(file.stream(), "\\ Personality file for %s %s\n", text_unquoted(personality->manufacturer),
              text_unquoted(personality->full_name));
    rf_printf(file.stream(), "V,%04x,\"Ardova 1\";\n", rf_format_version);
    pers_write(file.stream(), personality);
    rf_scrambled_out = false;
    if (!file.finish())
        return 0;
    if (!pers_no_recent)
        remember_saved(QString::fromUtf8(pers_hed_file_name(personality)));
    return 1;
}

int pers_save_file(const char *path, Personality *personality, bool plain)
{
    return file_writes_off ? 0 : pers_write_file(path, personality, plain);
}
