#pragma once
// The icons that heads show by themselves.

#include <cstdint>

uint32_t head_auto_icon(int index); // 0 = none
