#include "engine/foundation/text/numbers.h"

#include <cstdlib>

float text_to_float(const char *text)
{
    const float x = strtof(text, nullptr);
    return std::isfinite(x) ? x : 0;
}

int text_to_int(const char *text, int otherwise)
{
    char *end;
    const long long number = strtoll(text, &end, 10);
    return end == text ? otherwise : int(std::clamp<long long>(number, INT32_MIN, INT32_MAX));
}

int float_nearly_equal(float a, float b)
{
    return std::fabs(double(a - b)) < 0.005;
}

float round_to_hundredths(float x)
{
    // A typed 0.29 is a little less as a float, and must not become 0.28.
    const float raised = float(x + 0.0011);
    return float(truncate_to<int>(raised * 100)) / 100;
}

float packed_hundredths_to_float(uint32_t packed)
{
    return float(packed % 256) / 100 + float(packed / 256);
}

uint32_t float_to_packed_hundredths(float x)
{
    // Rounded as a whole, so that 1.999 becomes 2.00 and not 1.00.
    const uint32_t hundredths = truncate_to<uint32_t>(std::round(x * 100));
    return hundredths / 100 * 256 + hundredths % 100;
}

void count_less_one(uint16_t &count, float typed)
{
    if (typed >= 0 && typed <= 10240)
        count = typed < 2 ? 0 : uint16_t(typed - 1);
}
