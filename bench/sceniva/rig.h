// A rig of moving heads in Sceniva's room.
#pragma once

#include <QCoreApplication>
#include <QDir>

#include "engine/foundation/tables/engine_size.h"
#include "engine/patch/heads.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/options.h"
#include "engine/showfile/setup.h"
#include "engine/showfile/show_file.h"

inline void start_engine()
{
    static int argc = 0;
    static const QCoreApplication application(argc, nullptr);
    if (head_table)
        return;
    QDir::setCurrent("data/user"); // bench runs in the project's folder
    engine_set_universes(400);
    prog_memory_init();
    show_set_defaults();
    option_visualiser = VISUALISER_AUTO_INSERT;
}

// Patches or removes heads until there are `count`.
inline bool patch_heads(int count)
{
    static int patched = 0;
    static Personality *type = pers_load_file("show/heads/Generic_Moving Spot_31ch.hed");
    if (!type)
        return false;
    const auto first_channel = [](int head) { return 1 + head * type->channel_count; };
    for (; patched < count; ++patched)
        if (!patch_place_head(first_channel(patched), type, patched + 1))
            return false;
    for (; patched > count; --patched)
        patch_unpatch_head(first_channel(patched - 1), 1);
    rebuildDmxMap();
    return true;
}
