// The harmless least of value conversions that aren't built yet.

#include "engine/foundation/text/values.h"

#include <algorithm>
#include <cstdlib>

// Only intensities in percent.
int parse_attribute_value(int, int attribute, const char *text, int current)
{
    if (attribute != 0)
        return current;
    return std::clamp(atoi(text), 0, 100) * 255 / 100 * 256;
}
