/*
 * Decides whether colour levels go straight to the programmer's channels or are gathered for the
 * selected groups. A count of open ColourWritings ties nested ones together: the first may create
 * the shared GroupColours, writes fill it, and the end of the last stores it.
 */
#include "engine/palettes/colour/colour_writing.h"

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

namespace
{

// Gathers levels by group and attribute until store() sends each pair once, however many heads
// wrote to it.
class GroupColours
{
public:
    GroupColours()
    {
        for (int id = 1; id <= GROUP_MAX; ++id)
            if (group_is_selected(id))
                for (uint32_t head : group_heads(group_table[id]))
                    groupsOfHead[head].push_back(id);
        // Entry 0 is dropped so that collect() cannot take it for a head.
        groupsOfHead.erase(0);
    }

    void collect(const HeadRecord &channel, uint8_t byte)
    {
        // The head that starts at the channel, or nearest before it.
        auto head = groupsOfHead.upper_bound(channel.index);
        // With heads at 10 and 20, channel 15 finds 20 here and steps back to 10 below. If begin()
        // is returned, no head lies at or before the channel and there is nothing to step back to.
        if (head == groupsOfHead.begin() || (channel.chan_type & CHAN_24BIT))
            return;
        for (int group : (--head)->second)
            collect(values[{group, channel.attribute}], channel, byte);
    }

    void store() const
    {
        const ProgrammerEdit edit;
        for (const auto &[place, value] : values) {
            const auto [group, attribute] = place;
            // Coarse and fine form one 16-bit level, so 255 and 255 give 65535.
            const int level = mirrored_level(*value.type, attribute, value.coarse << 8 | value.fine);
            gcue_prog_set_simple(group, attribute, level, 0, nullptr, 1);
        }
    }

private:
    struct Value {
        uint8_t coarse = 0;
        uint8_t fine = 0;
        const Personality *type = nullptr;
    };

    static void collect(Value &value, const HeadRecord &channel, uint8_t byte)
    {
        if (channel.chan_type & CHAN_16LO)
            value.fine = byte;
        else
            value.coarse = byte;
        if (!(channel.chan_type & (CHAN_16BIT | CHAN_16LO)))
            value.fine = byte; // so that 255 is full level
        value.type = channel.personality;
    }

    // For each head, all selected groups that hold it: the old colour of a group that was left out would win.
    std::map<uint32_t, std::vector<int>> groupsOfHead;
    std::map<std::pair<int, int>, Value> values; // by group and attribute; the last head decides
};

int open_writings;
std::optional<GroupColours> group_colours;

} // namespace

ColourWriting::ColourWriting()
{
    // Only the outermost writing asks for the mode, so a change of mode while one is open has no
    // effect until all have ended.
    if (!open_writings++ && sel_use_group_programming())
        group_colours.emplace();
}

ColourWriting::~ColourWriting()
{
    // The exchange empties group_colours before store() runs, so a writing opened meanwhile would
    // start afresh. The member edit is destroyed after this body and therefore still spans the
    // store.
    if (!--open_writings && group_colours)
        std::exchange(group_colours, std::nullopt)->store();
}

void ColourWriting::write(int channel, uint8_t level) const
{
    // While groups are collected, nothing is written to the channel itself, and a channel without
    // a patched record is ignored.
    if (!group_colours)
        head_state_set_channel(channel, level);
    else if (const HeadRecord *record = head_patched_record(channel))
        group_colours->collect(*record, level);
}

void head_state_set_channel(int channel, uint8_t level)
{
    prog_set_channel(channel, level, nullptr, 1);
}
