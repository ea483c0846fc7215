/*
 * Checks the texts that spell out numbers and flag words by name, and the masks that sort
 * attributes into beam, colour and position. A flag word prints its name, its value as eight
 * hexadecimal digits and the names found in it, joined by bars; a plain number such as an
 * attribute prints in decimal. What happens to a value without a name differs from list to list,
 * so the table holds such values for many of them.
 */
#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/foundation/vocabulary/windows.h"

#include <gtest/gtest.h>

TEST(DebugTexts, PrintEachWordAsItsListSays)
{
    // Names may stand for a bit, a group of bits or the whole word. In 0x31 the bits 0x30 together
    // are POS, so BEAM, which is 0x10, must not appear as well. Where two names have the value 0,
    // both are printed, as in NONE | DIM. An unnamed value gives UNKNOWN in some lists and an
    // empty end in others. For range options the names also depend on the attribute: 0x3000 is
    // IRIS_OC for the iris.
    const struct {
        QString text;
        const char *expected;
    } cases[] = {
        {debug_text_chan_type(0), "CHAN_TYPE: 0x00000000: NONE | DIM"},
        {debug_text_chan_type(CHAN_HTP | CHAN_LTP), "CHAN_TYPE: 0x00000003: HTP | LTP"},
        {debug_text_chan_type(CHAN_HTP | CHAN_POS), "CHAN_TYPE: 0x00000031: HTP | POS"},
        {debug_text_chan_type(0x10), "CHAN_TYPE: 0x00000010: BEAM"},
        {debug_text_chan_type(0x40), "CHAN_TYPE: 0x00000040:"},
        {debug_text_preset_options(0x60), "PRESET_OPTIONS: 0x00000060: COLOUR | COL_MIX"},
        {debug_text_head_options(0), "HEAD_OPTIONS: 0x00000000: NONE | DIM"},
        {debug_text_head_options(HEAD_OPTIONS_LIB | HEAD_OPTIONS_ORIG),
         "HEAD_OPTIONS: 0xc0000000: ORIG | LIB"},
        {debug_text_head_options2(0), "HEAD_OPTIONS2: 0x00000000: NONE"},
        {debug_text_colour_mix_type(COLOUR_MIX_CTC), "ColourMixType: 0x0000000d: CTC"},
        {debug_text_attribute(4), "ATTRIBUTE 4: ATTRIB_PAN"},
        {debug_text_attribute(64), "ATTRIBUTE 64:  UNKNOWN"},
        {debug_text_attribute(255), "ATTRIBUTE 255: ATTRIB_NONE"},
        {debug_text_led_order(0x8003), "LED_ORDER: 0x00008003: CUSTOM"},
        {debug_text_led_order(0x10), "LED_ORDER: 0x00000010: UNKNOWN"},
        {debug_text_pos(0), "POS: 0x00000000: NONE/ELEMENT_BASE/POS_CENTRE"},
        {debug_text_pos(0x11), "POS: 0x00000011: UNKNOWN"},
        {debug_text_range_options_type(0, ATTRIB_IRIS), "RANGE_OPTIONS_TYPE: 0x00000000: NONE"},
        {debug_text_range_options_type(0x3000, ATTRIB_IRIS), "RANGE_OPTIONS_TYPE: 0x00003000: IRIS_OC"},
        {debug_text_range_options_type(0x5000, ATTRIB_IRIS), "RANGE_OPTIONS_TYPE: 0x00005000:"},
        {debug_text_range_options_type(0xF000, 99), "RANGE_OPTIONS_TYPE: 0x0000f000: NO_ENC"},
        {debug_text_product(PRODUCT_PC), "PRODUCT 29: PRODUCT_PC"},
        {debug_text_product(11), "PRODUCT 11:  UNKNOWN"},
        {debug_text_fv(FV_KESTO_PERSON_UUID), "102: FV_KESTO_PERSON_UUID"},
        {debug_text_fv(0), "0: "},
        {debug_text_fv(-1), "-1: "},
        {debug_text_fv(136), "136: "},
        {debug_text_wave_inst_settings2(1), "WAVE_INST_SETTINGS2: 0x00000001:"},
        {debug_text_wave_inst_settings2(0x10020),
         "WAVE_INST_SETTINGS2: 0x00010020: TRACK_OUT | GROUP_SPREAD_V"},
        {debug_text_opcode(0x50B), "OPCODE: 0x0000050b: GET_SNAPSHOTS_INFO"},
        {debug_text_rk_brontel(1), "RK_BRONTEL: 0x00000001: UNKNOWN"},
        {debug_text_win_status(0x8001), "WIN_STATUS: 0x00008001: ACTIVE | WIN_STATUS_EXTERNAL"},
        {debug_text_win_status4(5), "WIN_STATUS4: 0x00000005:"},
        {debug_text_kes_win(0), "KES_WIN: 0x00000000: UNKNOWN"},
        {debug_text_stack_step_settings(0x2003), "STACK_STEP_SETTINGS: 0x00002003: CHASE_MASK | HALT"},
        {debug_text_pb_flag(3), "PB_FLAG: 0x00000003: 1 - UNUSED! | 2 - UNUSED!"},
    };
    // Comparing as std::string makes a failure print readable text.
    for (const auto &c : cases)
        EXPECT_EQ(c.text.toStdString(), c.expected);
}

TEST(Attributes, HaveOneClassEach)
{
    // Bits 4 and 5; 4 is ATTRIB_PAN in the table above.
    EXPECT_EQ(attrib_mask_position.words[0], 0x30u);
    EXPECT_EQ(attrib_mask_position.words[1], 0xFC000u); // 46 to 51
    for (uint16_t attribute = 0; attribute < 64; ++attribute) {
        // bit_test gives 0 or 1, so the sum counts the classes the attribute is in. A new
        // attribute that is put in no mask, or in two, fails here.
        const int classes = bit_test(attribute, attrib_mask_beam) + bit_test(attribute, attrib_mask_colour) +
                            bit_test(attribute, attrib_mask_position);
        // The condition covers both comparisons: the two intensities belong to none of the three
        // classes, the others to exactly one.
        EXPECT_EQ(classes, attribute == ATTRIB_INTENSITY || attribute == ATTRIB_INTENSITY2 ? 0 : 1)
            << attribute;
    }
}
