#include "engine/patch/edit/morphing.h"

#include <array>
#include <cstring>
#include <vector>

#include "engine/colour/gels.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/settings.h"

// The new head is placed in free slots and gets the programming. Only then the old one goes, and the new one
// moves to its address.

namespace
{

using FurtherAddresses = std::array<uint32_t, HEAD_EXTRA_ADDRESSES>;

int refuse_morph(const char *reason)
{
    cmd_report(reason, 1);
    return 0;
}

// The first channels of a head's elements; none for a plain head.
std::vector<int> element_parts(int index)
{
    std::vector<int> parts;
    for (const HeadRecord &record : head_all_records(index))
        if (record.personality && record.head_offset == 0 && (record.chan_type & CHAN_MULTI_HEAD) &&
            (!(record.chan_type & CHAN_MULTI_MAIN) || (record.personality->options & HEAD_OPTIONS_REPEAT)))
            parts.push_back(int(record.index));
    return parts;
}

bool has_main_part(const Personality &personality)
{
    return personality.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER);
}

// No other head than the one at `own` has output in the slots.
bool slots_open(int start, int count, int own)
{
    if (!chan_valid(int64_t(start) + count - 1))
        return false;
    return std::none_of(head_table + start, head_table + start + count, [own](const HeadRecord &slot) {
        const HeadRecord *user = patch_slot_user(int(slot.index));
        return user && head_start_index(int(user->index)) != own;
    });
}

// A head that goes back to its address only passes through the run, so any will do. The last one is tried
// first: in a packed rig each search would walk past all the other heads.
int find_run_for_morph(int start, int size, int search_from)
{
    static int last_run;
    const bool comes_back = !(head_table[start].chan_type & CHAN_UNPATCHED) && slots_open(start, size, start);
    if (comes_back && last_run >= start + size && chan_valid(last_run))
        search_from = last_run;
    return last_run = patch_find_free_run(size, search_from);
}

// Grid cells go on to the part's successor. Without their intensity they look up all their channels anew.
void hand_over_cells(int part, int successor)
{
    const auto records = head_records(part);
    for (const HeadRecord &record : records) {
        const HeadRecord *dimmer = head_patched_record(record.vdim_channel);
        if (dimmer && vdim_came_by_itself(*dimmer))
            grids_forget_channels(int(dimmer->index), 1);
        if (record.attribute == ATTRIB_INTENSITY)
            grids_forget_channels(int(record.index), 1);
    }
    grids_move_channels(part, successor, int(std::min(records.size(), head_records(successor).size())));
}

bool is_position(int attribute)
{
    return attribute == ATTRIB_PAN || attribute == ATTRIB_TILT;
}

// Heads with elements are named after their type, with a number behind it.
bool has_own_name(const HeadRecord &head)
{
    const char *type = head.personality->short_name;
    if (!(head.chan_type & CHAN_MULTI_HEAD))
        return strcmp(head.name, type);
    const size_t length = strlen(type);
    return strncmp(head.name, type, length) || head.name[length + strspn(head.name + length, " 0123456789")];
}

// Some heads have their colours only in their cells.
int colour_kind_of(int head)
{
    int kind = 0;
    for (const HeadRecord &record : head_all_records(head))
        if (record.personality)
            kind = std::max<int>(kind, record.personality->colour_kind);
    return kind;
}

// What the user has turned round on a head: inverted pan or tilt, or the two swapped.
uint32_t turned_by_user(int head, int attribute)
{
    for (const HeadRecord &record : head_records(head))
        if (record.attribute == attribute)
            return (record.chan_type ^ placed_chan_type(*record.personality, head_person_channel(record))) &
                   (CHAN_INV | CHAN_FLIP | CHAN_FLIP_TILT);
    return 0;
}

// The head is repeated wherever there is room for the new type. The user is told where there is none.
void keep_further_addresses(int part, const FurtherAddresses &addresses)
{
    HeadRecord &head = head_table[part];
    const int size = patch_extra_size(head.personality), start = head_start_index(part);
    for (size_t slot = 0; slot < addresses.size(); ++slot) {
        const int address = int(addresses[slot]);
        const bool on_itself = address < start + head_channel_count(part) && start < address + size;
        if (address && !on_itself && patch_slots_usable(address, size) &&
            patch_clear_slots(address, size, address, address + size - 1))
            patch_set_extra_address(head, int(slot), address);
    }
}

class Morph
{
public:
    explicit Morph(int channel)
        : start(head_start_index(channel)), main(head_main_index(channel)), old(head_table[main]),
          elements(element_parts(channel)), type(chosen_personality), size(pers_channel_count(type)),
          selected(std::ranges::any_of(head_all_records(channel), [](const HeadRecord &record) {
              return record.state & STATE_SELECTED;
          }))
    {
        if (selected)
            sel_remove_head(main);
        morph_in_progress = true;
    }

    ~Morph()
    {
        morph_in_progress = false;
        patch_end_hint = 0;
        patch_rebuild_soon();
        sync_patch_changed();
    }

    // Places `count` heads of the new type one after another.
    bool place(int run, int count)
    {
        patch_end_hint = run + count * size;
        // The new head must not take the old one for its virtual dimmer, nor the other way round.
        for (const HeadRecord &record : head_all_records(start))
            head_number_index[record.head_number] = 0;
        for (int i = 0; i < count; ++i) {
            if (!patch_place_head(run + i * size, type, int(old.head_number) + i)) {
                for (int placed : heads) {
                    patch_remove_vdims(placed);
                    patch_unpatch_head(placed, 1);
                }
                return false;
            }
            heads.push_back(run + i * size);
            patch_note_new_head(heads.back());
        }
        if (count == 1)
            vdim_keep_tied(main, head_main_index(run));
        type->marks |= PERSON_MARK_GROUPS;
        return true;
    }

    int finish(const char *no_room)
    {
        for (int head : heads)
            inherit(head);
        const int new_main = head_main_index(heads[0]);
        head_table[new_main].rdm_uid = old.rdm_uid;
        items_set_head_index(uint32_t(main), uint32_t(new_main));
        items_refresh_personality(uint32_t(new_main));
        const std::vector<Succession> successions = find_successions(new_main);
        for (const Succession &part : successions)
            hand_over_cells(part.old, part.successor);
        if (auto_palette_mode)
            pal_update_all_attr_masks();

        if (auto_vdim || type->attribute_counts[ATTRIB_INTENSITY] ||
            (type->options2 & HEAD_OPTIONS2_VIRTUAL_DIM))
            patch_remove_vdims(main);
        vdim_hand_over_lamp(main, new_main);
        if (!patch_unpatch_head(main, 1))
            return 0;
        const int address = heads.size() > 1 ? elements[0] : start;
        std::vector<int> places;
        for (size_t i = 0; i < heads.size(); ++i)
            places.push_back(settle(heads[i], address + int(i) * size, no_room));
        for (const Succession &part : successions) {
            const size_t i = std::min(size_t(part.successor - heads[0]) / size_t(size), heads.size() - 1);
            keep_further_addresses(places[i] + part.successor - heads[i], part.further_addresses);
        }
        return 1;
    }

    const int start, main;
    const HeadRecord old;
    const std::vector<int> elements;
    std::vector<int> heads; // first channels of the new heads

private:
    struct Succession {
        int old, successor;
        FurtherAddresses further_addresses;
    };

    std::vector<Succession> find_successions(int new_main) const
    {
        std::vector<Succession> found;
        const auto add = [&found](int part, int successor) {
            found.push_back({part, successor, std::to_array(head_table[part].extra_address)});
        };
        const std::vector<int> successors = heads.size() > 1 ? heads : element_parts(heads[0]);
        for (size_t i = 0; i < std::min(elements.size(), successors.size()); ++i)
            add(elements[i], successors[i]);
        if (!std::ranges::count(elements, main) || successors.empty())
            add(main, new_main);
        return found;
    }

    // Gives a new head what belongs to the lamp, and not to its fixture type.
    void inherit(int head) const
    {
        const bool own_name = has_own_name(old);
        // A lamp that has come to mix its colours needs no gel.
        const bool own_gel = gel_code_is_filter(old.gel) && colour_kind_of(head) <= colour_kind_of(main);
        for (HeadRecord &record : head_all_records(head)) {
            record.colour = old.colour;
            record.external_id = old.external_id;
            record.layout_word_1 = old.layout_word_1;
            record.layout_word_2 = old.layout_word_2;
            record.layout_long = old.layout_long;
            memcpy(record.label, old.label, sizeof record.label);
            if (own_name)
                memcpy(record.name, old.name, sizeof record.name);
            if (own_gel)
                record.gel = old.gel;
            if (is_position(record.attribute))
                record.chan_type ^= turned_by_user(main, record.attribute);
        }
        head_link_channels(head_main_index(head));
        patch_auto_palettes(head);
    }

    // Moves a new head to its address, or leaves it without output when it doesn't fit. Gives its first
    // channel.
    int settle(int head, int address, const char *no_room) const
    {
        const bool had_output = !(old.chan_type & CHAN_UNPATCHED);
        if (had_output && slots_open(address, size, head) && patch_move_head(head, address, MOVE_ASK) == 1) {
            head = address;
        } else {
            if (had_output) {
                cmd_report(no_room, 1);
                strcpy(engine_message_text, "Morphed Heads - some did not fit and were unpatched");
            }
            head_mark_unpatched(head);
            for (HeadRecord &record : head_all_records(head))
                record.state |= old.state & STATE_SILENCED;
        }
        if (selected)
            sel_add_head(head);
        return head;
    }

    Personality *const type;
    const int size;
    const bool selected;
};

bool may_morph(int channel)
{
    if (!head_patched_record(channel) || !chosen_personality ||
        !programmer_is_clear("Programmer must be clear before morphing heads"))
        return false;
    return sync_may_edit() || refuse_morph("Not supported in Slave mode");
}

// Cells without a master have intensities of their own. The new master takes the first one's; where a cue
// lacks that, the next one's.
void give_master_intensity(const Morph &morph, int master)
{
    const int to = head_value_channel(master, ATTRIB_INTENSITY);
    for (auto part = morph.elements.rbegin(); to && part != morph.elements.rend(); ++part)
        if (const int from = head_value_channel(*part, ATTRIB_INTENSITY))
            channel_copy_everywhere(from, to, 0, 1);
    // A group that lacked the master would no longer dim the fixture.
    groups_copy_channel(morph.elements.front(), master);
}

void copy_into_elements(const Morph &morph)
{
    const int head = morph.heads[0];
    if (has_main_part(*chosen_personality) && (morph.old.personality->options & HEAD_OPTIONS_REPEAT))
        give_master_intensity(morph, head_main_index(head));
    if (has_main_part(*chosen_personality) && !(morph.old.personality->options & HEAD_OPTIONS_REPEAT))
        patch_copy_head_data(morph.main, head_main_index(head), 0, 0, 0);
    const std::vector<int> sources = morph.elements.empty() ? std::vector{morph.main} : morph.elements;
    const std::vector<int> targets = element_parts(head);
    for (size_t i = 0; i < targets.size(); ++i) {
        // The old main part's intensity goes to each element when the new head has no main part to take it.
        if (has_main_part(*morph.old.personality) && !has_main_part(*chosen_personality))
            patch_copy_head_data(morph.main, targets[i], 0, 0, 0);
        const bool last_use = i + sources.size() >= targets.size();
        patch_copy_head_data(sources[i % sources.size()], targets[i], last_use, 0, 0);
    }
}

void copy_into_heads(const Morph &morph)
{
    for (size_t i = 0; i < morph.heads.size(); ++i) {
        const int head = head_main_index(morph.heads[i]);
        // The main part comes first: where both have a channel, the element's own value counts.
        if (morph.elements.empty() || has_main_part(*morph.old.personality))
            patch_copy_head_data(morph.main, head, morph.elements.empty(), 0, 0);
        if (!morph.elements.empty())
            patch_copy_head_data(morph.elements[i], head, 1, 0, 0);
    }
}

} // namespace

int patch_morph_head(int channel)
{
    if (!may_morph(channel))
        return 0;
    const int run = find_run_for_morph(head_start_index(channel), pers_channel_count(chosen_personality), 1);
    if (!run)
        return refuse_morph("No room to morph heads");
    const PatchBatch batch;
    Morph morph(channel);
    if (!morph.place(run, 1))
        return 0;
    copy_into_elements(morph);
    return morph.finish("Head does not fit - unpatching");
}

int patch_morph_heads(int channel, int mode)
{
    if (!may_morph(channel))
        return 0;
    const uint32_t options = chosen_personality->options & HEAD_OPTIONS_DUP ? 0 : chosen_personality->options;
    if (options & HEAD_OPTIONS_MULTI)
        return refuse_morph("Can't morph to multi part head");
    const bool to_elements = options & HEAD_OPTIONS_ELEMENTS;
    if (!to_elements && (head_table[channel].chan_type & CHAN_MULTI_HEAD) &&
        !(head_main_personality(channel)->options & HEAD_OPTIONS_ELEMENTS))
        return refuse_morph("Can't morph from multi part head");

    const int start = head_start_index(channel);
    const int count = to_elements ? 1 : std::max(int(element_parts(channel).size()), 1);
    const int size = count * pers_channel_count(chosen_personality);
    if (mode == MOVE_REFUSE && !slots_open(start, size, start))
        return refuse_morph("Destination channels in use");
    if (to_elements)
        return patch_morph_head(channel);
    const int run = find_run_for_morph(start, size, start + size);
    if (!run)
        return refuse_morph("No room to morph heads");

    const PatchBatch batch;
    Morph morph(channel);
    if (!morph.place(run, count))
        return 0;
    copy_into_heads(morph);
    return morph.finish("No room for new Head at address - unpatching");
}
