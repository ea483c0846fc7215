// The icons that heads show by themselves, and what else the words in a fixture's name give away.
#pragma once

#include <cstdint>

// All give 0 for none.
uint32_t head_auto_icon(int index);
uint32_t head_auto_icon_or_none(int index);                 // also for index 0
uint32_t head_icon_by_keyword(const char *name);            // what hangs on a dimmer: "Par 3", "Hazer"
uint32_t head_icon_by_keyword_wide(const char *name);       // moving lights too
uint32_t shape_from_type_name(const char *lower_case_name); // SHAPE

// Icons of the kind ICON_HEADS.
enum HeadIcon : uint32_t {
    HEAD_ICON_SPOT = 0x21000001,
    HEAD_ICON_FRESNEL = 0x21000002,
    HEAD_ICON_LASER = 0x21000003,
    HEAD_ICON_BLINDER_4 = 0x21000004,
    HEAD_ICON_SMALL_BAR = 0x21000006,
    HEAD_ICON_SUNSTRIP = 0x21000007,
    HEAD_ICON_WASH = 0x21000008,
    HEAD_ICON_BEAM = 0x21000009,
    HEAD_ICON_BLINDER = 0x2100000A,
    HEAD_ICON_STROBE = 0x2100000B,
    HEAD_ICON_UV = 0x2100000D,
    HEAD_ICON_SMOKE = 0x2100000E,
    HEAD_ICON_MATRIX_5 = 0x21000010,
    HEAD_ICON_STARCLOTH = 0x21000011,
    HEAD_ICON_FAN = 0x21000013,
    HEAD_ICON_PRACTICAL = 0x21000014,
    HEAD_ICON_MATRIX_3 = 0x21000016,
    HEAD_ICON_BLINDER_2 = 0x21000018,
    HEAD_ICON_MOON_FLOWER = 0x21000019,
    HEAD_ICON_MATRIX_4 = 0x2100001B,
    HEAD_ICON_BAR_16 = 0x2100001C,
    HEAD_ICON_BAR_8 = 0x2100001D,
    HEAD_ICON_LARGE_MATRIX = 0x2100001E,
    HEAD_ICON_BAR_6 = 0x2100001F,
    HEAD_ICON_HAZE = 0x21000021,
    HEAD_ICON_PIN_SPOT = 0x21000023,
    HEAD_ICON_PAR = 0x21000024,
    HEAD_ICON_MOVING_LED = 0x21000026,
    HEAD_ICON_LED = 0x21000028,
};
