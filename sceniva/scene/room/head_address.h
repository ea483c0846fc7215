#pragma once

#include <cstdint>

struct HeadRecord;

// The channel where a head's DMX begins, with all its cells: the one that a technician sets at the fixture.
// 0 when it has no output.
uint32_t vis_head_address(const HeadRecord &head);
