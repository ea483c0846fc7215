/*
 * Builds a small show directly in the engine's global tables and reduces a saved file to what can
 * be compared. The constructor supplies the fixture files, resets the engine, patches the heads
 * and then adds the groups, palettes, cues and a stack that refer to them, so its order matters. A
 * fixture that is missing, unreadable or doesn't fit ends the program at once.
 */
#include "tests/support/sample_show.h"

#include <QDir>
#include <QFile>
#include <cstring>

#include "engine/foundation/tables/block.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/source_tree.h"

static void patch_heads(const char *fixture, int first, int count, int number)
{
    const QByteArray path = datadir_show_file(QString("heads/") + fixture).toUtf8();
    Personality *personality = pers_load_file(path);
    if (!personality)
        qFatal("%s can't be loaded", fixture);
    const int footprint = personality->channel_count;
    // Heads stand back to back: with 31 channels each from 101, they start at 101, 132, 163 and so
    // on.
    for (int i = 0; i < count; ++i)
        if (!patch_place_head(first + i * footprint, personality, number + i))
            qFatal("%s doesn't fit", fixture);
}

static void add_truss()
{
    StageItem *truss = item_append(item_next_free_id());
    truss->kind = ITEM_OBJECT;
    truss->category = ITEM_TRUSS;
    truss->code = ITEM_CODE_STRAIGHT_TRUSS;
    truss->length = 12;
    truss->width = truss->height = 0.3f;
    snprintf(truss->name, sizeof truss->name, "Front, 6\" up");
}

static void record_cue(int id, int first_channel, int level)
{
    // Values left from the previous cue would otherwise be recorded into this one.
    prog_clear();
    // Four neighbouring channels get rising levels: a level of 200 gives 200, 201, 202 and 203.
    for (int i = 0; i < 4; ++i)
        prog_put_value(first_channel + i, level + i, 0, 10, 99, 0);
    // Recording comes before naming, because the name is written into the cue's entry in the
    // table.
    cue_record(id, RECORD_NEW);
    snprintf(cue_table[id]->name, sizeof cue_table[id]->name, "Look %i", id);
}

static void add_group(int id, std::initializer_list<uint32_t> heads)
{
    group_table[id] = alloc_group(id, uint32_t(heads.size()));
    std::copy(heads.begin(), heads.end(), group_table[id]->heads);
    snprintf(group_table[id]->name, sizeof group_table[id]->name, "Group; %i", id);
}

static void add_palette(int index, uint32_t channel)
{
    Palette *palette = alloc_palette(1);
    // The id carries the kind of palette in its flag bits beside the index, which is also the
    // place in the table.
    palette->id = uint16_t(PALETTE_REF | PALETTE_POSITION | index);
    palette->count = 1;
    palette->entries[0] = {channel, 127, 0, 0};
    palette_tables[1][index] = palette;
}

SampleShow::SampleShow()
{
    // The files have to be in the show's own folder before patch_heads loads them from there.
    for (const char *name : {"Generic_Dimmer.hed", "Generic_Moving Spot_31ch.hed",
                             "Generic_LED Par_RGB 5ch.hed", "Generic_LED Bar_8 cells 26ch.hed"}) {
        QFile file(QString(source_path("data/user/show/heads/")) + name);
        if (!file.open(QIODevice::ReadOnly))
            qFatal("%s is missing", name);
        data.write(QString("show/heads/") + name, file.readAll());
    }
    // Defaults come first, so that they don't undo the options set further down.
    show_set_defaults();
    engine_runtime_reset();
    option_visualiser = VISUALISER_AUTO_INSERT;
    add_truss();
    patch_heads("Generic_Dimmer.hed", 1, 12, 1);
    patch_heads("Generic_Moving Spot_31ch.hed", 101, 6, 101);
    // With 512 channels to a universe, 513 begins the second one and 1025 below the third.
    patch_heads("Generic_LED Par_RGB 5ch.hed", 513, 8, 201);
    patch_heads("Generic_LED Bar_8 cells 26ch.hed", 1025, 2, 301);
    rebuildDmxMap();
    snprintf(head_table[102].label, sizeof head_table[102].label, "On the boom");

    // The first three moving spots, by their first channels.
    add_group(1, {101, 132, 163});
    add_palette(3, 101);
    record_cue(1, 1, 200);
    record_cue(2, 101, 30);
    record_cue(40, 513, 90);
    prog_clear();
    stack_create(1);
    for (int cue : {1, 2, 40})
        stack_add_cue(1, cue, 0);
    text_table[5] = alloc_text("Doors at \"seven\"");
    option_grand_master = 3;
    option_update_default = 1; // 0 reads as 1
    show_configure_after_load();
    net_set_primary(0x0100000A, 0, 0); // 10.0.0.1; without an address, a load would make one up
}

std::string show_content(const QByteArray &file)
{
    std::string content;
    bool status = false;
    // A record that starts with "J," is dropped up to the line that ends in a semicolon, however
    // many lines it spans.
    for (const QByteArray &line : file.split('\n')) {
        status |= line.startsWith("J,");
        const bool names_file = line.startsWith('\\') || line.startsWith("T,");
        if (!status && !names_file)
            content += line.toStdString() + '\n';
        // Cleared only after the line was judged, so the closing line is dropped as well.
        status &= !line.endsWith(';');
    }
    return content;
}
