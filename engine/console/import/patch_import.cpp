/*
 * Brings the rows of a patch list into the patch of the show. patch_import() reads the file and
 * runs a ListImport, which takes the rows in order: each patches a new head, changes one that is
 * there, or only sets a head's place, as the options and the row's type decide. What happened
 * gathers in the global patch_import_answer, which is told as one message at the end. Updated
 * heads are counted only after the last row, because later rows can push them aside. Groups,
 * palettes and names follow once all rows are through.
 */
#include "engine/console/import/patch_import.h"

#include <cstdarg>
#include <cstring>
#include <map>

#include "engine/colour/gels.h"
#include "engine/comms/citp_link.h"
#include "engine/console/import/row_heads.h"
#include "engine/console/import/row_places.h"
#include "engine/console/import/row_types.h"
#include "engine/console/import/text_file.h"
#include "engine/foundation/host/host_busy.h"
#include "engine/foundation/host/variants.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/show/heads/address_text.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"

PatchImportAnswer patch_import_answer;

std::string PatchImportAnswer::counts() const
{
    // Counts of 0 are left out, except for the patched heads: "Patched 0, moved 3".
    std::string text = "Patched " + std::to_string(patched);
    for (const auto &[what, count] : {std::pair(", without an address in the list ", found_room),
                                      {", moved ", moved},
                                      {", already there ", unchanged},
                                      {", only placed ", placed},
                                      {", left out ", int(left_out.size())}})
        if (count)
            text += what + std::to_string(count);
    return text;
}

std::string PatchImportAnswer::text() const
{
    constexpr size_t most_told = 5;
    // Rows left out come first, so they are the last to be cut when more than five remarks have
    // gathered: of 4 left out and 3 displaced, one displaced is told, then "...".
    std::vector<std::string> remarks = left_out;
    for (const auto *more : {&displaced, &likened})
        remarks.insert(remarks.end(), more->begin(), more->end());
    std::string text = counts();
    for (size_t i = 0; i < std::min(remarks.size(), most_told); ++i)
        text += (i ? "; " : ": ") + remarks[i];
    return text + (remarks.size() > most_told ? "; ..." : "");
}

namespace
{

bool head_number_valid(uint32_t number)
{
    return number >= 1 && number <= HEAD_NUMBER_MAX;
}

bool has_size_of_row(int head, const PatchImportRow &row)
{
    // A row that tells no number of channels fits any head.
    return !row.channels || head_channel_count(head) == row.channels;
}

__attribute__((format(printf, 1, 2))) void leave_out(const char *format, ...)
{
    char text[CMD_LINE_SIZE];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    cmd_report(text, 1);
    patch_import_answer.left_out.push_back(text);
}

void skip_row(const PatchImportRow &row, const char *reason)
{
    // The reason goes in as an argument, not as the format, since it may hold text of the list
    // with a percent sign.
    leave_out("Row %i skipped: %s", row.number, reason);
}

bool is_at_address(const PatchImportRow &row, uint32_t head_number)
{
    // An address in the middle of a head fails the first test; only a head that starts here
    // counts.
    return head_start_index(row.address) == row.address &&
           head_table[head_main_index(row.address)].head_number == head_number;
}

void skip_taken(const PatchImportRow &row)
{
    leave_out("Row %i skipped: head %i is at %i-%i", row.number,
              int(head_table[head_main_index(row.address)].head_number), address_universe(row.address),
              address_channel(row.address));
}

void describe_head(int head, const PatchImportRow &row)
{
    const bool named_by_gel = row.gel && pers_is_generic_dimmer(head_table[head].personality);
    for (HeadRecord &record : head_records(head)) {
        if (row.name[0])
            memcpy(record.name, row.name, sizeof record.name);
        else if (named_by_gel)
            snprintf(record.name, sizeof record.name, "Dim %s", gel_code_text(row.gel).c_str());
        record.gel = row.gel;
        // Flags are only added, so one that is already set stays when the list says nothing.
        if (record.attribute == ATTRIB_PAN)
            record.chan_type |= (row.pan_invert ? CHAN_INV : 0u) | (row.swap ? CHAN_FLIP : 0u);
        if (record.attribute == ATTRIB_TILT)
            record.chan_type |=
                (row.tilt_invert ? CHAN_INV : 0u) | (row.swap ? CHAN_FLIP | CHAN_FLIP_TILT : 0u);
    }
}

// One import. The constructor looks through all rows first, since addresses and numbers for rows
// without them must not be ones that a later row asks for.
class ListImport
{
public:
    ListImport(PatchList &list, uint32_t options, uint16_t palette_flags)
        : list(list), types(list), heads(list.rows, options & IMPORT_MORPH), options(options),
          palette_flags(palette_flags), spare_number(uint32_t(patch_next_head_number(1)))
    {
        for (const PatchImportRow &row : list.rows) {
            // A universe is added for the length of the last head: with 512 channels in one, a
            // head of that size at 100 ends at 611, and the search for free slots begins at 612.
            if (row.address)
                behind_list = std::max(behind_list, row.address + CHANNELS_IN_UNIVERSE);
            // With 1, 2 and 40 in the list, heads without a number begin at 41 or later.
            if (head_number_valid(row.head_number))
                spare_number = std::max(spare_number, row.head_number + 1);
        }
    }

    void run()
    {
        const PatchBatch batch;
        patch_rebuild_soon();
        patch_end_hint = std::max(behind_list, CHANNELS_IN_UNIVERSE); // keeps virtual dimmers out of the way
        for (PatchImportRow &row : list.rows) {
            if (row.fault)
                skip_row(row, row.fault);
            else
                import_row(row);
        }
        patch_end_hint = 0;
        // Only now has each row had its chance to push heads aside.
        if (options & IMPORT_UPDATE)
            check_moved();
        patch_import_answer.likened = types.likened;
        import_size_room(list.rows);
    }

private:
    void import_row(PatchImportRow &row)
    {
        const bool only_places = row.type.isEmpty() || (options & IMPORT_PLACE_ONLY);
        if (!only_places)
            patch_row(row);
        // patch_row() may have filled in the address, so a head that was just patched, or was
        // there already, gets its place too. Otherwise the head is looked up.
        if (row.address <= 0)
            row.address = row.has_placement ? heads.find(row, nullptr) : 0;
        const bool placed = row.has_placement && import_place_head(list.layout, row);
        if (only_places && placed)
            ++patch_import_answer.placed;
        else if (only_places)
            skip_row(row, row.has_placement    ? "no such head"
                          : row.type.isEmpty() ? "no fixture type"
                                               : "no place");
    }

    void patch_row(PatchImportRow &row)
    {
        Personality *type = types.find(row);
        if (!type && (options & IMPORT_UPDATE))
            leave_out("Unknown head type: %s", row.type.constData());
        else if (!type)
            leave_out("%i Unknown head type %s", row.number, types.lookup_name.constData());
        else if (row.address == ADDRESS_INVALID)
            skip_row(row, "no DMX address: " + row.address_text);
        else if (options & IMPORT_UPDATE)
            update_head(row, type);
        else
            patch_new(row, type);
    }

    // Free slots behind the list, where no later row has its address. Slots only fill up during an import, so
    // the search for heads of one size goes on where it ended.
    int free_address(int size)
    {
        // The first search for a size starts at behind_list. If a head of 16 channels then went to
        // 612, the next one of 16 starts its search at 612 and finds slots behind it.
        int &from = search_from.try_emplace(size, behind_list).first->second;
        return from = patch_find_free_channels(from, size);
    }

    bool find_address(PatchImportRow &row, const Personality *type)
    {
        // Only a head number can stand in for an address. The head with this number gives its
        // address when its size fits the row; otherwise a free place is sought.
        if (!row.address && head_number_valid(row.head_number)) {
            const int head = heads.find(row, type);
            row.address = head && has_size_of_row(head, row) ? head : free_address(pers_channel_count(type));
            heads.claim(row);
        }
        if (!row.address)
            leave_out("Unknown DMX address for head type: %s head no %i", row.type.constData(),
                      int(row.head_number));
        return row.address;
    }

    // A head without output only waits in its slots, and makes way for others.
    bool is_taken(const PatchImportRow &row, const Personality *type)
    {
        const HeadRecord &there = head_table[row.address];
        // A head with the row's number and type at this address is counted as already there; any
        // other patched head stays, and the row is skipped.
        const bool is_own = is_at_address(row, row.head_number);
        if (!there.personality || (!is_own && (there.chan_type & CHAN_UNPATCHED)))
            return false;
        if (is_own && head_main_personality(row.address) == type)
            ++patch_import_answer.unchanged;
        else
            skip_taken(row);
        return true;
    }

    void patch_new(PatchImportRow &row, Personality *type)
    {
        cmd_messagef2(0, "Importing %i...%s %s %s", row.number, type->manufacturer, type->short_name,
                      type->mode);
        // Noted before find_address() fills in row.address, as afterwards a found place looks like
        // one from the list.
        const bool has_address = row.address || row.unpatched;
        if (!find_address(row, type) || is_taken(row, type))
            return;
        // Comes after the checks, so a row that is skipped above uses up no spare number.
        const uint32_t number = head_number_valid(row.head_number) ? row.head_number : spare_number++;
        if (!patch_place_head_checked(row.address, int(number), type, 0)) {
            leave_out("Unable to allocate head type %s at dmx %i", row.type.constData(), row.address);
            return;
        }
        ++patch_import_answer.patched;
        patch_import_answer.found_room += !has_address;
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
        const int clone = patch_find_free_channels(1, head_channel_count(head));
        if (!patch_clone_head(head, clone))
            return 0;
        cmd_messagef2(0, "Cloned head %i to %i-%i...", int(row.head_number), address_universe(clone),
                      address_channel(clone));
        return clone;
    }

    // Why the head can't become what the row says, null when it can.
    const char *obstacle(const PatchImportRow &row, int head, const Personality *type) const
    {
        // update_head() gives head 0 for a row without an address, so the address is tested first
        // to get the right reason.
        if (!row.address)
            return "no DMX address";
        if (!head)
            return "no such head";
        // Without a new type the head keeps its size, so the row must agree with it. With one, the
        // last channel of the new type must exist.
        if (!(options & IMPORT_MORPH))
            return has_size_of_row(head, row) ? nullptr : "the head has another number of channels";
        if ((head_table[head].chan_type & CHAN_MULTI_HEAD) && !(type->options & HEAD_OPTIONS_ELEMENTS))
            return "the head has elements, and the new type has none"; // each element would become a head
        const int64_t last = int64_t(row.address) + pers_channel_count(type) - 1;
        return chan_valid(last) ? nullptr : "no room for it at this address";
    }

    static void morph_head(int head, Personality *type)
    {
        // The new type reaches patch_morph_heads() through this global.
        chosen_personality = type;
        patch_morph_heads(head, MOVE_ASIDE);
    }

    // Moves a head to `address`, and gives it the new type. The head travels as the smaller of its two types:
    // as the larger one it could push aside heads that are already in their places.
    static bool bring_head(int head, int address, Personality *new_type)
    {
        // From 30 channels to 20, the head shrinks where it stands and then travels with 20. From
        // 20 to 30 it travels with 20, the 10 slots behind it are cleared as well, and it grows at
        // the new address.
        const int size = new_type ? pers_channel_count(new_type) : 0;
        const bool shrinks =
            new_type && size < head_channel_count(head) && !(head_table[head].chan_type & CHAN_UNPATCHED);
        // A new type can't be taken back, so the place is cleared before the head gets it.
        if (shrinks && patch_move_together({{head, head}}, MOVE_ASIDE, {{address, size}}) != 1)
            return false;
        if (shrinks)
            morph_head(head, new_type);
        // Measured after a possible shrinking: a head that went from 30 to 20 has 20 here, and no
        // further slots are cleared.
        const int old_size = head_channel_count(head);
        if (patch_move_together({{head, address}}, MOVE_ASIDE, {{address + old_size, size - old_size}}) != 1)
            return false;
        if (new_type && !shrinks)
            morph_head(address, new_type);
        return true;
    }

    void update_head(const PatchImportRow &row, Personality *type)
    {
        int head = row.address ? heads.find(row, type) : 0;
        if (const char *reason = obstacle(row, head, type))
            return skip_row(row, reason);
        // From here on the copy is changed and moved instead of the original.
        if (options & IMPORT_CLONE)
            head = clone_of(head, row);
        Personality *new_type =
            (options & IMPORT_MORPH) && head_main_personality(head) != type ? type : nullptr;
        // Has to be found before bring_head(), which moves the head to the address and may change
        // its type.
        const bool stays = head == row.address && !new_type && !(head_table[head].chan_type & CHAN_UNPATCHED);
        if (!head || !bring_head(head, row.address, new_type)) {
            // A copy that can't reach its address is unpatched again instead of being left in the
            // slots where it was made.
            if (head && (options & IMPORT_CLONE))
                patch_unpatch_head(head, 1);
            return skip_row(row, "the head could not move there");
        }
        const uint32_t number = head_table[head_main_index(row.address)].head_number;
        // Neither moved nor unchanged is counted here; check_moved() does it when the last row is
        // through. The pointer goes into list.rows, which must not grow until then.
        moved.push_back({&row, number, new_type, stays});
        cmd_messagef2(0, "Readdressed head %i to %i-%i...", int(row.head_number),
                      address_universe(row.address), address_channel(row.address));
    }

    // A later row may have taken the place of an earlier one's head.
    void check_moved()
    {
        for (const auto &[row, number, new_type, stayed] : moved) {
            const HeadRecord &there = head_table[row->address];
            // Still in place means that the head starts at the address, has the number noted, and
            // has not lost its output.
            const bool in_place = is_at_address(*row, number) && !(there.chan_type & CHAN_UNPATCHED);
            if (in_place && new_type && head_main_personality(row->address) != new_type)
                skip_row(*row, "the head could not get this type");
            else if (in_place)
                ++(stayed ? patch_import_answer.unchanged : patch_import_answer.moved);
            else if (there.personality)
                skip_taken(*row);
            else
                skip_row(*row, "no room for it at this address");
        }
        patch_import_answer.displaced = heads.displaced();
    }

    struct MovedHead {
        const PatchImportRow *row;
        uint32_t number;             // the head's number; a clone has a new one
        const Personality *new_type; // null = the head keeps its type
        bool stayed;                 // the head was already at this address
    };

    PatchList &list;
    RowTypes types;
    RowHeads heads;
    std::vector<MovedHead> moved;
    const uint32_t options;
    const uint16_t palette_flags;
    uint32_t spare_number; // the next head number for a row without one
    int behind_list = 1;
    std::map<int, int> search_from;
};

} // namespace

bool patch_import(const char *path, uint32_t options, uint16_t palette_flags)
{
    // Cleared before the first return, so a failed import shows no counts of the one before.
    patch_import_answer = {};
    if (strstr(path, ".mvr"))
        return false;
    headmap_cache_clear();
    cmd_report("Importing CSV... may take some time", 0);
    cmd_clear_message();
    const std::optional<QString> text = import_read_text(path);
    if (!text)
        return false;
    const HostBusy busy;
    std::optional<PatchList> list = patch_read_list(*text);
    if (!list)
        return false;

    ListImport(*list, options, palette_flags).run();
    // These work on the whole patch, so they wait until all rows are in.
    if (patch_makes_groups())
        group_make_person_groups_all();
    pal_update_all_attr_masks();
    head_names_refresh();
    // The message gets the same mark as a failure when rows were left out.
    cmd_report(patch_import_answer.text().c_str(), !patch_import_answer.left_out.empty());
    return true;
}
