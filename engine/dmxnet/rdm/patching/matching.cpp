/*
 * Finds the fixture type file for a device in two stages: first by its RDM ids in the index, then
 * by the names that it has told. The match yields only a file name; loading turns that into a
 * path, reads the file and leaves the type in chosen_personality, where the patching code picks it
 * up.
 */
#include "engine/dmxnet/rdm/patching/matching.h"

#include <QLoggingCategory>
#include <cstring>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/foundation/files/paths.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/personality/match/rdm_match.h"
#include "engine/show/programmer/command_line.h"

char work_personality_path[PATH_FIELD_SIZE];

namespace
{
Q_LOGGING_CATEGORY(rdmSearchLog, "ardova.rdm.search")

bool has_told_names(const RdmDevice *device)
{
    return device && device->manufacturer_label[0] && device->model_description[0] && device->footprint;
}
} // namespace

int rdm_match_hed(char *name, const RdmDevice *device)
{
    if (headidx_match_rdm(name, rdm_maker(device->uid), device->model_id, device->personality,
                          device->footprint, device->personality_description))
        return 1;
    qCInfo(rdmSearchLog) << "Searching for .hed file from RDM data."
                         << "ESTA Manufacturer ID(hex):" << Qt::hex << rdm_maker(device->uid)
                         << "RDM model ID(hex):" << device->model_id << "RDM personality number:" << Qt::dec
                         << device->personality << "RDM Text data:" << device->manufacturer_label << ","
                         << device->model_description << "," << device->personality_description << ","
                         << device->footprint;
    return headmap_match(name, device->manufacturer_label, device->model_description,
                         device->personality_description, device->footprint) != nullptr;
}

int rdm_search_personality(int index, char *name)
{
    const RdmDevice *device = rdm_device_at(index);
    // Cleared first, so that a text left by an earlier command isn't taken for the reason of this
    // failure.
    engine_message_text[0] = 0;
    if (has_told_names(device))
        return rdm_match_hed(name, device);
    strcpy(engine_message_text, device ? "No RDM personality data" : "No RDM fixtures");
    return 0;
}

int rdm_find_personality(const RdmDevice *device)
{
    // Reset before the first check, so that a failed search can't leave the type of an earlier
    // device behind. Callers must save the old value if they still need it.
    chosen_personality = nullptr;
    char name[PATH_FIELD_SIZE], path[PATH_FIELD_SIZE];
    if (!device || !rdm_match_hed(name, device) || !pers_hed_path(name, path, sizeof path))
        return 0;
    chosen_personality = pers_load_file(path);
    // Copied only once the file has loaded: after a failure the path of the earlier match remains,
    // though chosen_personality is null.
    if (chosen_personality)
        strcpy(work_personality_path, path);
    return chosen_personality != nullptr;
}

int rdm_device_find_personality(const RdmDevice *device)
{
    return has_told_names(device) && rdm_find_personality(device);
}
