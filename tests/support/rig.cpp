/*
 * Runs an engine of eight universes on a copy of the source tree's fixture files, and gives tests
 * short calls to patch, select, group and set heads and to read back what a cue plays. Patching
 * keeps the next channel and head number in the object, so that successive calls don't overlap.
 * The static methods work on the engine's global tables instead.
 */
#include "tests/support/rig.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <gtest/gtest.h>

#include "engine/patch/patching.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "tests/support/source_tree.h"

Rig::Rig() : EmptyPatch(8)
{
    for (const QString folder : {"show/heads", "show/fx"}) {
        QDir().mkpath(data.path(folder));
        for (const QFileInfo &file : QDir(source_path("data/user/" + folder)).entryInfoList(QDir::Files))
            QFile::copy(file.filePath(), data.path(folder + "/" + file.fileName()));
    }
}

Rig::~Rig()
{
    // Only start_colours creates anything that has to be stopped here.
    if (!colours_run)
        return;
    gamut_thread_stop_wait(20000);
    head_states_teardown();
}

Rig::Heads Rig::patch(const char *type, int count)
{
    const QByteArray path = data.path(QString("show/heads/Generic_%1.hed").arg(type)).toUtf8();
    // A type that is already loaded is used again, so repeated calls share one personality.
    Personality *loaded = pers_find_by_stem(path);
    return patch(loaded ? loaded : pers_load_file(path), count);
}

Rig::Heads Rig::patch(Personality *type, int count)
{
    Heads heads;
    EXPECT_TRUE(type);
    // A null type fails the expectation above and gives an empty list instead of a crash.
    while (type && count--) {
        next_channel = patch_find_space(next_channel, type);
        EXPECT_TRUE(patch_place_head(next_channel, type, next_number));
        heads.push_back(head_main_index(next_channel));
        // A multi-head fixture uses up one number per element: with 8 elements at number 5, the
        // next fixture gets 13.
        next_number +=
            head_table[next_channel].chan_type & CHAN_MULTI_HEAD ? head_element_count(next_channel) : 1;
        next_channel += pers_channel_count(type);
    }
    rebuildDmxMap();
    return heads;
}

void Rig::start_colours()
{
    colours_run = true;
    head_controllers_create();
    // One deadline of 60 seconds covers all types together. Events are processed between the
    // checks so that the application's event loop work goes on during the wait.
    const QDeadlineTimer deadline(60000);
    for (const Personality *type = personalities; type; type = type->next)
        while (!controllers_entry_complete(head_controllers_for(type)) && !deadline.hasExpired())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
}

void Rig::select(const Heads &heads)
{
    SelectionEdit edit;
    sel_clear_all();
    for (int head : heads)
        sel_add_head(head);
}

Group *Rig::record_group(int id, const Heads &heads, const char *name)
{
    // The selection supplies the heads and the command text the name, so both are set before
    // recording and cleared after it. A selection made earlier is lost.
    select(heads);
    cmd_set_text(name);
    EXPECT_TRUE(group_record(id));
    cmd_clear();
    sel_clear_all();
    return group_table[id];
}

Rig::Heads Rig::members(int id)
{
    const Group *group = group_by_id(id);
    return group ? Heads(group->heads, group->heads + group->head_count) : Heads();
}

void Rig::set(int head, int attribute, int level)
{
    EXPECT_TRUE(prog_set_channel(head_value_channel(head, attribute), level, nullptr, 0));
}

int Rig::level(int head, int attribute)
{
    const HeadRecord &record = head_table[head_value_channel(head, attribute)];
    return record.state & STATE_IN_PROGRAMMER ? record.prog_level : -1;
}

std::vector<std::vector<int>> Rig::played(const Scene *cue)
{
    std::vector<std::vector<int>> entries;
    Scene *scene = gcue_expand(cue, 1, 1);
    for (uint32_t i = 0; i < scene->channel_count; ++i) {
        const ChannelEntry &entry = scene->channels[i];
        // A scene can hold fewer times than channels; the entries beyond them get a default
        // ChannelTime.
        const ChannelTime time = i < scene->time_count ? scene->times[i] : ChannelTime();
        entries.push_back({int(entry.channel), entry.value, entry.palette, time.delay, time.fade});
    }
    // The expanded scene belongs to this function, and its values have been copied by now.
    free_scene(scene);
    return entries;
}

int Rig::played(const Scene *cue, int channel)
{
    for (const std::vector<int> &entry : played(cue))
        if (entry[0] == channel)
            return entry[1];
    return -1;
}
