/*
 * Runs both conversions over the files of the heads folder and logs how each went. A file that
 * holds a multi-element personality is turned into the DUP form, checked and saved over itself,
 * and only then is the way back tried on the copy in memory. The fixture's file therefore stays in
 * the DUP form whatever the second step gives.
 */
#include "engine/console/convert/convert.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/index/heads_folder.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"

static void convert_library_file(const char *path, FILE *log)
{
    Personality *personality = head_editor_load(path);
    if (!personality || !(personality->options & HEAD_OPTIONS_ELEMENTS))
        return;
    // A personality that is patched belongs to the show, and may differ from the library's file of that name.
    const char *reason = personality->use_count ? "Unable to convert - patched heads" : nullptr;
    if (!reason && pers_multi_to_dup(personality, &reason)) {
        pers_check(personality);
        reason = pers_save_file(path, personality) ? nullptr : "File not saved";
    }
    if (reason) {
        fprintf(log, "Failed to convert to dup %s - %s\n", path, reason);
        return;
    }
    fprintf(log, "Converted to Dup personality %s\n", path);
    if (pers_dup_to_multi(personality, &reason))
        fprintf(log, "Converted back to Multi personality %s\n", path);
    else
        fprintf(log, "Failed to convert back to multi %s - %s\n", path, reason);
}

void pers_convert_all_multi()
{
    ReplaceFile log(headidx_folder_file("multiconv.csv"));
    if (!log.stream())
        return;
    // The names are collected before the first conversion, so a new element file saved by the way
    // back isn't visited in the same run.
    HeadsFolder folder = heads_folder_files(headidx_folder_file(""));
    std::sort(folder.names.begin(), folder.names.end());
    for (const QByteArray &name : folder.names)
        convert_library_file(headidx_folder_file(name), log.stream());
    log.finish();
}
