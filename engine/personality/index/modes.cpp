// The modes of a fixture that the head index knows.
#include <strings.h>

#include "engine/personality/index/index.h"

// Calls `visit` for every index entry of the same model until it returns true.
template <typename Visit> static void visit_modes(const char *file_stem, Visit visit)
{
    char manufacturer[sizeof(HeadIndexEntry::manufacturer)];
    char name[sizeof(HeadIndexEntry::name)];
    char mode[sizeof(HeadIndexEntry::mode)];
    char alias[sizeof(HeadIndexEntry::alias)];
    if (!file_stem || !headidx_library_names(file_stem, manufacturer, name, mode, alias))
        return;
    for (int i = 0; i < headidx_count(); ++i) {
        const HeadIndexEntry *entry = headidx_entry(i);
        if (!strcasecmp(entry->manufacturer, manufacturer) && !strcasecmp(entry->name, name) && visit(entry))
            return;
    }
}

int headidx_mode_count(const char *file_stem)
{
    int count = 0;
    visit_modes(file_stem, [&](const HeadIndexEntry *) {
        ++count;
        return false;
    });
    return count;
}

const char *headidx_mode_file(const char *file_stem, int n)
{
    const char *found = nullptr;
    visit_modes(file_stem, [&](const HeadIndexEntry *entry) {
        found = n-- == 0 ? entry->file_stem : nullptr;
        return found != nullptr;
    });
    return found;
}
