// Where the personality of a fixture's elements lies.
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"

static bool locate_element_file(const FixtureStem &stem, char *path)
{
    path[0] = 0;
    if (stem.is_empty() || !pers_locate_hed_file(stem.text(), path, PATH_FIELD_SIZE))
        return false;
    // A packed fixture has no file; opening this path leads to it.
    const HeadIndexEntry *entry = headidx_find_by_file(path);
    return path_exists_or_resource(QString::fromUtf8(path)) || (entry && entry->library_offset);
}

int pers_element_file_path(const Personality *personality, char *path)
{
    path[0] = 0;
    if (!personality || !personality->element_manufacturer[0] || !personality->element_short_name[0])
        return 0;
    if (locate_element_file(FixtureStem(personality->element_manufacturer, personality->element_short_name,
                                        personality->element_mode),
                            path) ||
        locate_element_file(FixtureStem(personality->element_stem), path))
        return 1;
    host_log_debug("File not found %s in %s", path, pers_hed_file_name(personality));
    return 0;
}
