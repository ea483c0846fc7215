// What kind of fixture a personality is: the built-in ones, how it mixes colour, and its feature code.
#include <QString>
#include <cstdio>
#include <cstring>
#include <strings.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/queries.h"

// FIXTURE_TYPE_COUNT fixes the size: one row more than it doesn't compile, and with fewer rows the
// last entries would be left empty. Change both together.
const FixtureTypeName fixture_type_names[FIXTURE_TYPE_COUNT] = {
    {SHAPE_NONE, "None"},
    {SHAPE_YOKE_SPOT, "Yoke Spot"},
    {SHAPE_YOKE_WASH, "Yoke Wash"},
    {SHAPE_YOKE_BEAM, "Yoke Beam"},
    {SHAPE_LED, "Yoke LED"},
    {SHAPE_LED_RINGS, "Yoke LED Rings"},
    {SHAPE_MATRIX, "Yoke Matrix"},
    {SHAPE_MULTI_TILT, "Yoke Multiple Tilts"},
    {SHAPE_BOX, "Box"},
    {SHAPE_SCANNER, "Scanner"},
    {SHAPE_PROFILE, "Profile"},
    {SHAPE_STRING, "String"},
    {SHAPE_PAR64LN, "Par64 Long Nose"},
    {SHAPE_PAR64SN, "Par64 Short Nose"},
    {SHAPE_PAR56LN, "Par56 Long Nose"},
    {SHAPE_PAR56SN, "Par56 Short Nose"},
    {SHAPE_DWE4LITESQ, "4 Lite DWE Square"},
    {SHAPE_BLINDER_2X1, "2 Lite DWE"},
    {SHAPE_STRING_SHORT, "String short"},
    {SHAPE_SCANNER_SMALL, "Scanner small"},
    {SHAPE_BOX_SMALL, "Box small"},
    {SHAPE_YOKE_MATRIX_2X2, "Yoke Matrix 2x2"},
    {SHAPE_YOKE_MATRIX_4X4, "Yoke Matrix 4x4"},
    {SHAPE_YOKE_MATRIX_4X1, "Yoke Matrix 4x1"},
    {SHAPE_YOKE_MATRIX_6X1, "Yoke Matrix 6x1"},
    {SHAPE_PAR16, "Par16"},
    {SHAPE_PAR38, "Par38"},
    {SHAPE_PAR64, "Par64"},
    {SHAPE_PARAXIAL, "Par Axial"},
    {SHAPE_PARLEDOCT, "LED Par Oct"},
    {SHAPE_PARLEDROUND, "LED Par Round"},
    {SHAPE_PARLEDSQUARE, "LED Par Square"},
    {SHAPE_LEDBAR4X1, "LED Bar 4x1"},
    {SHAPE_LEDBAR6X1, "LED Bar 6x1"},
    {SHAPE_LEDBAR8X1, "LED Bar 8x1"},
    {SHAPE_LEDBAR10X1, "LED Bar 10x1"},
    {SHAPE_LEDPANEL4X4, "LED Panel 4x4"},
    {SHAPE_LEDPANEL6X6, "LED Panel 6x6"},
    {SHAPE_LEDPANEL8X8, "LED Panel 8x8"},
    {SHAPE_LEDPANEL10X10, "LED Panel 10x10"},
    {SHAPE_STROBELED, "LED Strobe"},
    {SHAPE_STROBELEDWIDE, "LED Strobe wide"},
    {SHAPE_STROBETUBE, "Strobe Tube"},
    {SHAPE_LIGHTPANELSQS, "Light Panel small"},
    {SHAPE_LIGHTPANELSQS_LRG, "Light Panel large"},
    {SHAPE_LIGHTPANELWIDE, "Light Panel wide"},
    {SHAPE_LEDTUBE, "LED Tube"},
    {SHAPE_RETRO_HALOGEN, "Retro Halogen"},
    {SHAPE_BEAM_PROG_10, "Beam Proj 10"},
    {SHAPE_BEAM_PROG_12, "Beam Proj 12"},
    {SHAPE_BEAM_PROG_16, "Beam Proj 16"},
    {SHAPE_ELLIPSOIDEN_5, "Ellips En 5"},
    {SHAPE_ELLIPSOIDEN_10, "Ellips En 10"},
    {SHAPE_ELLIPSOIDEN_15, "Ellips En 15"},
    {SHAPE_ELLIPSFLOOD_10, "Ellips Flood 10"},
    {SHAPE_ELLIPSFLOOD_12, "Ellips Flood 12"},
    {SHAPE_ELLIPSFLOOD_14, "Ellips Flood 14"},
    {SHAPE_ELLIPSFLOOD_18, "Ellips Flood 18"},
    {SHAPE_ELLIPSTAX6X9, "Ellips Ax 6x9"},
    {SHAPE_ELLIPSTAX6X12, "Ellips Ax 6x12"},
    {SHAPE_ELLIPSTAX6X16, "Ellips Ax 6x16"},
    {SHAPE_ELLIPSTAX6X22, "Ellips Ax 6x22"},
    {SHAPE_ELLIPSTAX8X9, "Ellips Ax 8x9"},
    {SHAPE_ELLIPSTAX8X10, "Ellips Ax 8x10"},
    {SHAPE_ELLIPSTAX8X11, "Ellips Ax 8x11"},
    {SHAPE_ELLIPSTAX8X13, "Ellips Ax 8x13"},
    {SHAPE_ELLIPSTRA6X9, "Ellips Ra 6x9"},
    {SHAPE_ELLIPSTRA6X12, "Ellips Ra 6x12"},
    {SHAPE_ELLIPSTRA6X16, "Ellips Ra 6x16"},
    {SHAPE_ELLIPSTRA6X22, "Ellips Ra 6x22"},
    {SHAPE_ELLIPSTRA8X9, "Ellips Ra 8x9"},
    {SHAPE_ELLIPSTRA8X10, "Ellips Ra 8x10"},
    {SHAPE_ELLIPSTRA8X11, "Ellips Ra 8x11"},
    {SHAPE_ELLIPSTRA8X13, "Ellips Ra 8x13"},
    {SHAPE_FRESNEL3, "Fresnel 3"},
    {SHAPE_FRESNEL6, "Fresnel 6"},
    {SHAPE_FRESNEL8, "Fresnel 8"},
    {SHAPE_FRESNEL12, "Fresnel 12"},
};

// ---- Built-in fixtures -----------------------------------------------------------------------------------

using Uuid = uint8_t[16];
// These identifiers are compared byte by byte with the personality's uuid field, so the order of
// the bytes matters.
constexpr Uuid uuid_movement = {0x93, 0xae, 0xf1, 0xeb, 0x5d, 0x93, 0x40, 0x6c,
                                0xa5, 0x19, 0xc4, 0x9f, 0x21, 0x8d, 0xac, 0x65};
constexpr Uuid uuid_camera = {0xe7, 0x82, 0xb2, 0x11, 0x28, 0xa0, 0x44, 0xd7,
                              0x96, 0x6c, 0xcf, 0x6e, 0xb3, 0xed, 0x3d, 0x18};
constexpr Uuid uuid_dimmer = {0x2b, 0xc2, 0x49, 0x36, 0x75, 0xd5, 0x11, 0xeb,
                              0xa5, 0x83, 0x80, 0xfa, 0x5b, 0x0e, 0x60, 0x26};
constexpr Uuid uuid_camera_selection = {0x4a, 0x80, 0x40, 0x8d, 0xc1, 0xef, 0x4b, 0xf3,
                                        0xac, 0xdf, 0xe9, 0x8d, 0x26, 0x21, 0x20, 0xbc};
// is_builtin wants this number together with the UUID; pers_is_generic_movement accepts the UUID
// alone.
constexpr uint16_t builtin_rdm_personality = 101;

static bool has_uuid(const Personality *personality, const Uuid &uuid)
{
    // `uuid` is a reference to an array, so sizeof gives all 16 bytes; for a pointer it would give
    // only the size of the pointer.
    return !memcmp(personality->uuid, uuid, sizeof uuid);
}

static bool is_generic(const Personality *personality, std::initializer_list<const char *> short_names)
{
    // The manufacturer must be "Generic" in full, in upper or lower case, before a short name
    // counts. An empty list of names never matches.
    if (strcasecmp(personality->manufacturer, "Generic"))
        return false;
    for (const char *name : short_names)
        if (!strcasecmp(personality->short_name, name))
            return true;
    return false;
}

int pers_is_generic_movement(const Personality *personality)
{
    return personality && (has_uuid(personality, uuid_movement) || is_generic(personality, {"Movement"}));
}

// A show may hold a built-in fixture from before it had a UUID, so the names are compared, too.
static int is_builtin(const Personality *personality, const Uuid &uuid,
                      std::initializer_list<const char *> short_names)
{
    if (!personality)
        return 0;
    // The number and the UUID must both fit, or else the names alone.
    return (personality->rdm_personality == builtin_rdm_personality && has_uuid(personality, uuid)) ||
           is_generic(personality, short_names);
}

int pers_is_visualiser_camera(const Personality *personality)
{
    return is_builtin(personality, uuid_camera, {"sceniva camera", "scenivacamera"});
}

// The names are enough here, so whatever pers_is_generic_dimmer accepts is accepted here too.
int pers_is_generic_dimmer_by_uuid(const Personality *personality)
{
    return is_builtin(personality, uuid_dimmer, {"Dimmer"});
}

int pers_is_builtin_uuid(const Personality *personality)
{
    // With no names to compare, only the number together with the UUID can match.
    return is_builtin(personality, uuid_camera_selection, {});
}

int pers_is_generic_dimmer(const Personality *personality)
{
    return personality && is_generic(personality, {"Dimmer"});
}

int pers_is_generic_bitmap(const Personality *personality)
{
    // Whole names are compared, so "Bitmap" doesn't cover "BitmapFX" and each spelling needs its
    // own entry.
    return personality && is_generic(personality, {"Bitmap", "BitmapFX", "BitmapFX2", "Generic Bitmap"});
}

int pers_is_media_master(const Personality *personality)
{
    // Looks for the text anywhere in the short name, in upper or lower case, and doesn't check the
    // manufacturer.
    return personality && strcasestr(personality->short_name, "mediamaster");
}

// ---- Colour mixing ---------------------------------------------------------------------------------------

int pers_colour_mix_type(const Personality *personality)
{
    if (!personality)
        return 0;
    const uint32_t options = personality->options;
    const uint32_t options2 = personality->options2;
    // The tests go by rank and the first hit wins, so a personality with both CIE XY and RGB set
    // is CIE XY.
    if (options2 & HEAD_OPTIONS2_CIE_XY)
        return COLOUR_MIX_CIE_XY;
    if (options & HEAD_OPTIONS_HSI)
        return COLOUR_MIX_HSI;
    if (options2 & HEAD_OPTIONS2_CTC)
        return COLOUR_MIX_CTC;
    // From here on only RGB remains. A CMY fixture with white or amber set is still plain CMY.
    if (!(options & HEAD_OPTIONS_RGB))
        return COLOUR_MIX_CMY;
    // The second additional emitter is tested first, so a personality with both flags gets the
    // larger type.
    if (options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER2)
        return COLOUR_MIX_RGBAWVCC;
    if (options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER1)
        return COLOUR_MIX_RGBAWVC;
    static constexpr int with_emitters[2][2][2] = {
        // [UV or lime][amber][white]
        {{COLOUR_MIX_RGB, COLOUR_MIX_RGBW}, {COLOUR_MIX_RGBA, COLOUR_MIX_RGBAW}},
        {{COLOUR_MIX_RGBV, COLOUR_MIX_RGBWV}, {COLOUR_MIX_RGBAV, COLOUR_MIX_RGBAWV}},
    };
    // The double negation turns a masked bit into 0 or 1; the bare bit value could index far
    // outside the table. Amber and white without UV or lime read [0][1][1], which is
    // COLOUR_MIX_RGBAW.
    return with_emitters[!!(options2 & HEAD_OPTIONS2_UVLIME)][!!(options & HEAD_OPTIONS_AMBER)]
                        [!!(options & HEAD_OPTIONS_WHITE)];
}

const char *pers_colour_mix_text(const Personality *personality)
{
    // Each thread has one buffer, so a text built here lasts only until the thread's next call
    // that builds one. Callers that keep it must copy it.
    static thread_local char text[16];
    if (!personality)
        return "";
    if (personality->options2 & HEAD_OPTIONS2_CTC)
        return "CTC";
    if (personality->options2 & HEAD_OPTIONS2_CIE_XY)
        return "CIE XY";
    const uint32_t options = personality->options;
    const uint32_t options2 = personality->options2;
    const char *base = options & HEAD_OPTIONS_HSI ? "HSI" : options & HEAD_OPTIONS_RGB ? "RGB" : "CMY";
    // The letters follow any base, so CMY with white reads "CMYW", and each additional emitter
    // adds a plus. The longest text, "RGBAWV++", has 8 characters and fits the buffer.
    snprintf(text, sizeof text, "%s%s%s%s%s%s", base, options & HEAD_OPTIONS_AMBER ? "A" : "",
             options & HEAD_OPTIONS_WHITE ? "W" : "", options2 & HEAD_OPTIONS2_UVLIME ? "V" : "",
             options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER1 ? "+" : "",
             options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER2 ? "+" : "");
    return text;
}

const char *pers_cie_range_text(const Personality *personality)
{
    if (!personality)
        return "";
    // One figure stands for both axes, so it is shown only when they are equal.
    if (personality->cie_max_x != personality->cie_max_y)
        return "Custom";
    // The f suffix matters: 0.85 has no exact binary form, so a float holding it wouldn't equal
    // the double literal.
    if (personality->cie_max_x == 0.85f)
        return "0.85";
    if (personality->cie_max_x == 0.8f)
        return "0.8";
    return personality->cie_max_x == 1.0f ? "1.0" : "Custom";
}

// ---- Feature code ----------------------------------------------------------------------------------------

int pers_feature_code(const Personality *personality, char *text)
{
    // The code is read from attribute_channels, so pers_derive_flags must have run after the last
    // change to the channels. `text` needs room for PERSON_FEATURE_CODE_SIZE characters.
    if (!personality)
        return 0;
    const auto has = [=](int attribute) {
        return personality->attribute_channels[attribute] != PERSON_NO_CHANNEL;
    };
    // The low bytes lie PERSON_ATTRIBUTES entries after the coarse channels, as
    // derive_attribute_tables enters them.
    const auto has_fine = [&](int attribute) { return has(attribute + PERSON_ATTRIBUTES); };

    char code[64] = ""; // longer than all parts of a code together
    // The order of the calls is the order in the code. A fixture with intensity, 16-bit pan and
    // tilt and RGBW mixing gives "IPT16RGBW".
    const auto add = [&](bool condition, const char *part) {
        if (condition)
            strcat(code, part);
    };
    add(has(ATTRIB_INTENSITY), "I");
    add(has_fine(ATTRIB_INTENSITY), "16");
    add(has(ATTRIB_PAN), "P");
    add(has(ATTRIB_TILT), "T");
    // One "16" covers pan and tilt together, so it is left out when only one of them is fine.
    add(has_fine(ATTRIB_PAN) && has_fine(ATTRIB_TILT), "16");
    add(has(ATTRIB_COL1), "C1");
    add(has(ATTRIB_COL2), "C2");
    // All three colours are needed; a fixture with only cyan and magenta shows no mixing. The
    // extra letters belong to RGB, so "CMY" stays bare.
    if (has(ATTRIB_CYAN) && has(ATTRIB_MAGENTA) && has(ATTRIB_YELLOW)) {
        const bool rgb = personality->options & HEAD_OPTIONS_RGB;
        add(true, rgb ? "RGB" : "CMY");
        add(rgb && personality->options & HEAD_OPTIONS_AMBER, "A");
        add(rgb && personality->options & HEAD_OPTIONS_WHITE, "W");
        add(rgb && personality->options2 & HEAD_OPTIONS2_UVLIME, "V");
        add(rgb && personality->options2 & HEAD_OPTIONS2_CIE_XY, "XY");
    }
    add(has_fine(ATTRIB_CYAN) && has_fine(ATTRIB_MAGENTA) && has_fine(ATTRIB_YELLOW), "16");
    add(has(ATTRIB_GOBO1), "G1");
    add(has(ATTRIB_GOBO2), "G2");
    add(has(ATTRIB_GOBO3), "G3");

    const bool numbered = personality->options & HEAD_OPTIONS_DUP;
    // Numbered channels give the highest element number; otherwise the stored count is taken as it
    // is, whatever the element options say.
    const int elements = numbered ? pers_max_element_number(personality) : personality->element_count;
    // A count of 0 adds nothing. Twelve elements add ",12DE" with numbered channels and ",12E"
    // without.
    if (elements)
        sprintf(code + strlen(code), numbered ? ",%iDE" : ",%iE", elements);
    // The parts before the element suffix make up to 27 characters, so a full code with a long
    // suffix is cut at 31.
    snprintf(text, PERSON_FEATURE_CODE_SIZE, "%.31s", code);
    return 1;
}
