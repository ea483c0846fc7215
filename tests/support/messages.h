#pragma once

#include <string>
#include <vector>

// What the engine told the user since the last look.
std::vector<std::string> take_messages();
