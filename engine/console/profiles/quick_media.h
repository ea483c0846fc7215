#pragma once
// A Vendrel in its "Quick" mode is one fixture. It belongs to the media server that listens on its address.

#include <cstdint>
#include <vector>

int media_quick_links_update();              // 1 when a link was dropped or made
std::vector<uint32_t> quick_fixture_heads(); // the numbers of those without a server
