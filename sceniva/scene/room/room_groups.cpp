// The show's groups as lists of room items.

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "sceniva/scene/room/name_text.h"
#include "sceniva/scene/room/room.h"

namespace Vis
{

// Keeps the name and the members of each group by its id. refreshGroup stores the name with an
// empty member list, and groupMembers fills that list from the engine's group when it is first
// asked for. A later change to the heads of a group is therefore seen only after another
// refreshGroup.
static const Group *engine_group(uint32_t id)
{
    return id >= 1 && id <= GROUP_MAX ? group_table[id] : nullptr;
}

std::vector<uint32_t> Room::groupIds() const
{
    std::vector<uint32_t> ids;
    for (const auto &[id, group] : groups)
        ids.push_back(id);
    return ids;
}

QString Room::group(uint32_t id) const
{
    const auto found = groups.find(id);
    return found == groups.end() ? QString() : found->second.name;
}

// Each item stands where the first of its heads stands in the group.
static std::vector<uint32_t> members_of(const Group &group, const Room::ItemMap &items)
{
    std::vector<uint32_t> places(static_cast<size_t>(channel_count)); // from 1, by head
    // A head that is listed twice keeps its last place. Places start at 1, so that 0 can mean that
    // the head isn't in the group.
    for (uint32_t i = 0; i < group.head_count; ++i)
        if (chan_valid(group.heads[i]))
            places[group.heads[i]] = i + 1;
    std::vector<uint32_t> members;
    for (const auto &[id, item] : items) {
        for (uint32_t head : item->elementHeadNumbers()) {
            const uint32_t place = chan_valid(head) ? places[head] : 0;
            if (!place)
                continue;
            // Places without an item stay 0. With heads 5, 9, 7 and items only for 5 and 7, the
            // list is the first item, 0, the second item.
            if (members.size() < place)
                members.resize(place);
            members[place - 1] = id;
            break;
        }
    }
    return members;
}

std::vector<uint32_t> Room::groupMembers(uint32_t id)
{
    const auto found = groups.find(id);
    if (found == groups.end())
        return {};
    std::vector<uint32_t> &members = found->second.members;
    const Group *source = engine_group(id);
    if (members.empty() && source && source->heads)
        members = members_of(*source, items);
    return members;
}

// Unless it announces, this leaves a group that the engine no longer has as it is.
void Room::refreshGroup(uint32_t id, bool announce)
{
    if (const Group *source = engine_group(id)) {
        groups[id] = {vis_name_text(source->name), {}};
        if (announce)
            emit groupChanged(id);
    } else if (announce) {
        removeGroup(id);
    }
}

void Room::removeGroup(uint32_t id)
{
    groups.erase(id);
    emit groupChanged(id);
}

} // namespace Vis
