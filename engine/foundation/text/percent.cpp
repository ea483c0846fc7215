/*
 * Converts levels between DMX values, percentages and fractional counts. Two lookup tables, filled
 * during static initialisation, hold the conversions that round to the nearest, and
 * dmx_to_percent_adjusted goes through both of them. The functions that take a typed percentage
 * calculate directly and use truncate_to, which limits a result before it is narrowed.
 */
#include "engine/foundation/text/percent.h"

#include "engine/foundation/text/numbers.h"

uint8_t dmx_to_percent[257];
uint8_t percent_to_dmx[101];

[[maybe_unused]] static const int percent_tables_filled = percent_tables_init();

int percent_tables_init()
{
    for (int dmx = 0; dmx <= 255; ++dmx)
        dmx_to_percent[dmx] = uint8_t((200 * dmx + 255) / 510); // to the nearest
    // Rounding alone would show 1 as 0 and 254 as 100, which belong to the two ends.
    dmx_to_percent[1] = 1;
    dmx_to_percent[127] = 50;
    dmx_to_percent[254] = 99;
    dmx_to_percent[256] = 100;

    // Of the values that show one percentage, the one farthest from the middle stands for it.
    for (int dmx = 128; dmx <= 255; ++dmx)
        percent_to_dmx[dmx_to_percent[dmx]] = uint8_t(dmx);
    // Both loops run outwards from the middle, and the last write for a percentage wins.
    for (int dmx = 126; dmx >= 0; --dmx)
        percent_to_dmx[dmx_to_percent[dmx]] = uint8_t(dmx);
    // These four replace what the loops chose, yet still show the same percentage: 130 gives 26255
    // / 510 = 51.
    percent_to_dmx[1] = 2;
    percent_to_dmx[50] = 127;
    percent_to_dmx[51] = 130;
    percent_to_dmx[99] = 253;
    return 1;
}

int dmx_to_percent_adjusted(int dmx, int step)
{
    // The step is clamped before the addition so that the sum can't overflow. 127 and a step of 10
    // make 60 percent, which gives 154.
    const int percent = dmx_to_percent[std::clamp(dmx, 0, 255)] + std::clamp(step, -100, 100);
    return percent_to_dmx[std::clamp(percent, 0, 100)];
}

int percent_to_256ths(int percent)
{
    if (percent <= 0)
        return 0;
    return percent > 99 ? 256 : (percent * 256 + 128) / 100;
}

static int cut_percent(int dmx)
{
    return int(float(dmx) * 100 / 255);
}

int dmx_percent_text(char *buffer, int dmx)
{
    return value_text_printf(buffer, "%d%%", cut_percent(dmx));
}

int percent_to_dmx_value(uint16_t &dmx, float percent)
{
    dmx = truncate_to<uint16_t>(percent * 255 / 100);
    // 50 percent gives 127, which cut_percent shows as 49, so 128 is stored. The limit keeps the
    // increment from wrapping to 0.
    if (dmx < UINT16_MAX && cut_percent(dmx) != truncate_to<uint16_t>(percent))
        ++dmx;
    return dmx;
}

static int worded_percent_text(char *buffer, float percent)
{
    if (percent == 0)
        return value_text_printf(buffer, "0%% (none)");
    if (percent > 99 && percent < 101)
        return value_text_printf(buffer, "100%% (even)");
    return value_text_printf(buffer, "%0.0f%%", percent);
}

int frac256_percent_text(char *buffer, int whole, int fraction)
{
    return worded_percent_text(buffer, (float(fraction) / 256 + float(whole)) * 100);
}

int permille_percent_text(char *buffer, int permille)
{
    return worded_percent_text(buffer, float(permille) / 10);
}

void percent_to_int_frac256(uint16_t &whole, uint16_t &fraction, float percent)
{
    const float x = percent / 100;
    whole = truncate_to<uint16_t>(x);
    // 150 percent gives 1 and 128.
    fraction = truncate_to<uint8_t>((x - whole) * 256);
}

float counts_percent_text(char *buffer, uint16_t whole, uint16_t fine, uint16_t steps, uint16_t sub_range)
{
    *buffer = 0;
    if (!steps || !sub_range)
        return 0;
    // With 4 steps of 100 counts, step 1 and count 50 give 1.5 * 100 / 4 = 37.5 percent.
    const float percent = (float(fine) / sub_range + whole) * 100 / steps;
    value_text_printf(buffer, "%0.0f%%", percent);
    return percent;
}

void percent_to_counts(uint16_t &whole, uint16_t &fine, uint16_t steps, uint16_t sub_range, float percent)
{
    if (!steps || !sub_range)
        return;
    // The remainders close the cycle: 100 percent is stored as step 0, count 0.
    whole = uint16_t(truncate_to<int>(percent / 100 * steps)) % steps;
    fine = uint16_t(truncate_to<int>(percent * sub_range * steps / 100)) % sub_range;
}
