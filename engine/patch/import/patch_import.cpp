/*
 * Brings a patch list into the patch. patch_import reads and parses the file, then ListImport goes
 * once through the rows in their order: it finds the type, patches a new head or moves the
 * existing one, and places the head on stage. Addresses found on the way are written back into the
 * rows, so placing must follow patching. Groups, palette masks and head names depend on the
 * finished patch and are renewed once at the end.
 */
#include "engine/patch/import/patch_import.h"

#include <cstring>
#include <map>

#include "engine/colour/gels.h"
#include "engine/comms/citp_link.h"
#include "engine/foundation/host/host_busy.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/addresses.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/head_records.h"
#include "engine/patch/import/row_places.h"
#include "engine/patch/import/row_types.h"
#include "engine/patch/import/text_file.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/library/queries.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/programmer/command_line.h"

namespace
{

bool head_number_valid(uint32_t number)
{
    return number >= 1 && number <= HEAD_NUMBER_MAX;
}

// The first channel of the row's head, if that is patched and, unless `any_size`, has the row's size.
int existing_head(const PatchImportRow &row, bool any_size = false)
{
    const int head = head_number_valid(row.head_number) ? int(head_number_index[row.head_number]) : 0;
    return any_size || !row.channels || head_channel_count(head) == row.channels ? head_start_index(head) : 0;
}

void describe_head(int head, const PatchImportRow &row)
{
    // A row without a name leaves the head's name as it is, except that a generic dimmer with a
    // gel is named after the gel. The flags below are added and not cleared, so a "no" in the list
    // does not undo one already set.
    const bool named_by_gel = row.gel && pers_is_generic_dimmer(head_table[head].personality);
    for (HeadRecord &record : head_records(head)) {
        if (row.name[0])
            memcpy(record.name, row.name, sizeof record.name);
        else if (named_by_gel)
            snprintf(record.name, sizeof record.name, "Dim %s", gel_code_text(row.gel).c_str());
        record.gel = row.gel;
        if (record.attribute == ATTRIB_PAN)
            record.chan_type |= (row.pan_invert ? CHAN_INV : 0u) | (row.swap ? CHAN_FLIP : 0u);
        if (record.attribute == ATTRIB_TILT)
            record.chan_type |=
                (row.tilt_invert ? CHAN_INV : 0u) | (row.swap ? CHAN_FLIP | CHAN_FLIP_TILT : 0u);
    }
}

class ListImport
{
public:
    ListImport(PatchList &list, uint32_t options, uint16_t palette_flags)
        : list(list), types(list.layout), options(options), palette_flags(palette_flags),
          spare_number(uint32_t(patch_next_head_number(1)))
    {
        // Looks at the whole list before the first head is patched. behind_list ends a full
        // universe past the highest listed address, which leaves room for the head there. With 12
        // as the patch's next number and 40 as the highest in the list, spare_number becomes 41,
        // so rows without a number do not take one that a later row lists.
        for (const PatchImportRow &row : list.rows) {
            if (row.address)
                behind_list = std::max(behind_list, row.address + CHANNELS_IN_UNIVERSE);
            if (head_number_valid(row.head_number))
                spare_number = std::max(spare_number, row.head_number + 1);
        }
    }

    void run()
    {
        const PatchBatch batch;
        patch_rebuild_soon();
        patch_end_hint = std::max(behind_list, CHANNELS_IN_UNIVERSE); // keeps virtual dimmers out of the way
        for (size_t i = 0; i < list.rows.size(); ++i) {
            PatchImportRow &row = list.rows[i];
            // With IMPORT_PLACE_ONLY the patch stays as it is and rows serve for their placement
            // alone. The next row goes along because the gap to it can hint at the size of this
            // head.
            if (!row.type.isEmpty() && !(options & IMPORT_PLACE_ONLY))
                patch_row(row, i + 1 < list.rows.size() ? &list.rows[i + 1] : nullptr);
            if (row.has_placement)
                import_place_head(list.layout, row);
        }
        patch_end_hint = 0;
        import_size_room(list.rows);
    }

private:
    void patch_row(PatchImportRow &row, const PatchImportRow *next)
    {
        const int listed_channels = row.channels;
        Personality *type = types.find(row, next);
        row.channels = listed_channels; // a guess serves the search alone: a gap to the next head is no size
        if (type && (options & IMPORT_UPDATE))
            update_head(row, type);
        else if (type)
            patch_new(row, type);
        else if (options & IMPORT_UPDATE)
            cmd_messagef2(1, "Unknown head type: %s", row.type.constData());
        else
            cmd_messagef2(1, "%i Unknown head type %s", row.number, types.lookup_name.constData());
    }

    // Behind the list, where no later row has its address. Slots only fill up here, so the search for a size
    // goes on where it ended.
    int free_address(int size)
    {
        // Starts at behind_list for a size not asked for before. from is a reference into the map,
        // so the assignment below keeps the new place for the next search.
        int &from = search_from.try_emplace(size, behind_list).first->second;
        return from = patch_find_free_channels(from, size);
    }

    bool find_address(PatchImportRow &row, const Personality *type)
    {
        // A row with a number but no address takes that of the patched head with this number and
        // size, or else free slots. With neither address nor number there is nothing to go by, and
        // the row is reported.
        if (!row.address && head_number_valid(row.head_number) && !(row.address = existing_head(row)))
            row.address = free_address(pers_channel_count(type));
        if (!row.address)
            cmd_messagef2(1, "Unknown DMX address for head type: %s head no %i", row.type.constData(),
                          int(row.head_number));
        return row.address;
    }

    void patch_new(PatchImportRow &row, Personality *type)
    {
        cmd_messagef2(0, "Importing %i...%s %s %s", row.number, type->manufacturer, type->short_name,
                      type->mode);
        if (!find_address(row, type))
            return;
        // A head without output only waits in its slots, and makes way.
        const HeadRecord &there = head_table[row.address];
        // Slots of a head with output are left alone. So is a waiting head that already is the one
        // of this number, which keeps a second import of the same list from patching it again.
        if (there.personality &&
            (!(there.chan_type & CHAN_UNPATCHED) || row.address == existing_head(row, true)))
            return;
        const uint32_t number = head_number_valid(row.head_number) ? row.head_number : spare_number++;
        if (!patch_place_head_checked(row.address, int(number), type, 0)) {
            cmd_messagef2(1, "Unable to allocate head type %s at dmx %i", row.type.constData(), row.address);
            return;
        }
        // Looked up after placing, as the main index need not be the row's address. Description,
        // output flag and links go by it; the notices below go by the address.
        const int main = head_main_index(row.address);
        describe_head(main, row);
        if (row.unpatched)
            head_mark_unpatched(main);
        patch_changed = true;
        patch_note_new_head(row.address);
        head_link_channels(main);
        host_heads_changed(row.address, pers_channel_count(type));
        if (external_vis_mode == EXTERNAL_VIS_SEND_PATCH)
            citp_send_patch(row.address);
        if (palette_flags)
            pal_create_defaults_for_head(row.address, palette_flags);
    }

    int clone_of(int head, const PatchImportRow &row)
    {
        // The copy first goes to any free run from channel 1. update_head then moves it to the
        // row's address, so the original stays where it was.
        const int clone = patch_find_free_channels(1, head_channel_count(head));
        if (!patch_clone_head(head, clone))
            return 0;
        cmd_messagef2(0, "Cloned head %i to %i-%i...", int(row.head_number), address_universe(clone),
                      address_channel(clone));
        return clone;
    }

    void update_head(const PatchImportRow &row, Personality *type)
    {
        // A row without an address changes nothing here. The size must match unless the head is to
        // be morphed, since a new type may well have another size.
        int head = row.address ? existing_head(row, options & IMPORT_MORPH) : 0;
        if (head && (options & IMPORT_CLONE))
            head = clone_of(head, row);
        if (!head || patch_move_head(head, row.address, MOVE_ASIDE) != 1)
            return;
        if ((options & IMPORT_MORPH) && head_main_personality(row.address) != type) {
            // patch_morph_heads gets no type as an argument, so the global has to be set first.
            // Heads that already have the type skip this.
            chosen_personality = type;
            patch_morph_heads(row.address, MOVE_ASIDE);
        }
        cmd_messagef2(0, "Readdressed head %i to %i-%i...", int(row.head_number),
                      address_universe(row.address), address_channel(row.address));
    }

    PatchList &list;
    RowTypes types;
    const uint32_t options;
    const uint16_t palette_flags;
    uint32_t spare_number; // for rows without one
    int behind_list = 1;
    std::map<int, int> search_from;
};

} // namespace

bool patch_import(const char *path, uint32_t options, uint16_t palette_flags)
{
    // Turned down before caches and messages are cleared.
    if (strstr(path, ".mvr"))
        return false;
    headmap_cache_clear();
    cmd_report("Importing CSV... may take some time", 0);
    cmd_clear_message();
    const std::optional<QStringList> lines = import_read_lines(path);
    if (!lines)
        return false;
    const HostBusy busy;
    std::optional<PatchList> list = patch_read_list(*lines);
    if (!list)
        return false;

    // The batch ends with run(), so it is closed before groups are made from the new heads.
    ListImport(*list, options, palette_flags).run();
    if (patch_makes_groups())
        group_make_person_groups_all();
    pal_update_all_attr_masks();
    head_names_refresh();
    return true;
}
