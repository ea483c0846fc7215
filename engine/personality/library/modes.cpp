// The modes of a fixture, free ids, and the icons that heads and groups show.
#include <algorithm>
#include <cstring>
#include <strings.h>

#include <QRegularExpression>

#include "engine/personality/icons/head_icons.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/groups.h"

// Answers questions about modes, ids and icons from the loaded personalities, the head index and
// the group table. A mode number is the RDM personality if there is one, else the digits found in
// the mode's text. The modes of a fixture are the index entries with its manufacturer and name,
// which visit_modes walks both for counting them and for picking one.
int pers_next_free_id()
{
    // Gaps aren't filled: ids 1, 2 and 7 give 8. An empty list gives 2.
    int highest = 1;
    for (const Personality *personality = personalities; personality; personality = personality->next)
        highest = std::max<int>(highest, personality->id);
    return highest + 1;
}

// "Mode 12 (Extended)" gives 12, "16ch M3" gives 3.
int mode_number_from_text(const char *text)
{
    // The first pattern is tried on the whole text before the second, so "M2 Mode 5" gives 5. The
    // second takes any m in front of digits, so "Beam 4" gives 4.
    static const QRegularExpression patterns[] = {QRegularExpression("mode ?([0-9]+)"),
                                                  QRegularExpression("m ?([0-9]+)")};
    const QString lower = QString::fromUtf8(text).toLower();
    for (const QRegularExpression &pattern : patterns) {
        const QRegularExpressionMatch match = pattern.match(lower);
        if (match.hasMatch())
            return match.captured(1).toInt();
    }
    return 0;
}

int mode_number_of_text(const char *mode)
{
    return mode && mode[0] ? mode_number_from_text(mode) : 0;
}

int pers_mode_number(const Personality *personality)
{
    if (!personality)
        return 0;
    return personality->rdm_personality ? personality->rdm_personality
                                        : mode_number_of_text(personality->mode);
}

// ---- Modes in the head index -----------------------------------------------------------------------------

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
        // The mode isn't compared, so the entry of the given file counts too. `visit` comes last
        // because the callers count its calls.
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
        // `n` starts at 0 for the first mode and drops by one per entry: with 2, the third entry
        // gives its stem and ends the walk. Past the last mode the result is null.
        found = n-- == 0 ? entry->file_stem : nullptr;
        return found != nullptr;
    });
    return found;
}

// ---- Icons -----------------------------------------------------------------------------------------------

uint32_t head_auto_icon_or_none(int index)
{
    return index ? head_auto_icon(index) : 0;
}

uint32_t group_auto_icon(int group_id)
{
    // The first head stands for the whole group. An id out of range, an empty group or a first
    // head of 0 gives 0.
    const Group *group = group_id >= 1 && group_id <= GROUP_MAX ? group_table[group_id] : nullptr;
    return group && group->head_count && group->heads[0] ? head_auto_icon(int(group->heads[0])) : 0;
}
