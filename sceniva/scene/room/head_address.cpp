/*
 * Answers 0 for a head flagged as unpatched, without looking up its start index.
 */
#include "sceniva/scene/room/head_address.h"

#include "engine/show/heads/heads.h"

uint32_t vis_head_address(const HeadRecord &head)
{
    return head.chan_type & CHAN_UNPATCHED ? 0 : uint32_t(head_start_index(int(head.index)));
}
