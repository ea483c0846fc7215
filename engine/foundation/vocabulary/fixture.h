#pragma once

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/chan_type.h"
#include "engine/foundation/vocabulary/names.h"

// First option word of a personality.
// clang-format off
#define HEAD_OPTIONS_LIST(X) \
    X(0x1, HEAD_OPTIONS_YOKE, "YOKE") \
    X(0x2, HEAD_OPTIONS_RGB, "RGB")                 /* colour mixing by emitters (see ColourMixType) */ \
    X(0x4, HEAD_OPTIONS_VIRTUAL_CHANS, "VIRTUAL_CHANS") \
    X(0x10, HEAD_OPTIONS_HSI, "HSI")                /* colour by hue, saturation and intensity */ \
    X(0x20, HEAD_OPTIONS_SPLIT_CHANS, "SPLIT_CHANS") \
    X(0x100, HEAD_OPTIONS_BEFORE, "BEFORE") \
    X(0x200, HEAD_OPTIONS_AFTER, "AFTER") \
    X(0x400, HEAD_OPTIONS_REPEAT, "REPEAT") \
    X(0x800, HEAD_OPTIONS_MULTI, "MULTI") \
    X(0x1000, HEAD_OPTIONS_AMBER, "AMBER")          /* has an amber emitter */ \
    X(0x2000, HEAD_OPTIONS_WHITE, "WHITE")          /* has a white emitter */ \
    X(0x4000, HEAD_OPTIONS_FROM_GDTF, "FROM_GDTF")  /* personality made from a GDTF description */ \
    X(0x10000, HEAD_OPTIONS_DUP, "DUP") \
    X(0x20000, HEAD_OPTIONS_RKTRACK, "RKTRACK") \
    X(0x40000000, HEAD_OPTIONS_ORIG, "ORIG") \
    X(0x80000000, HEAD_OPTIONS_LIB, "LIB")
// clang-format on
enum HEAD_OPTIONS : uint32_t { HEAD_OPTIONS_LIST(VOCABULARY_CONSTANT) };

// Second option word of a personality.
// clang-format off
#define HEAD_OPTIONS2_LIST(X) \
    X(0x1, HEAD_OPTIONS2_INV_PAN, "INV_PAN")                         /* pan inverted */ \
    X(0x2, HEAD_OPTIONS2_INV_TILT, "INV_TILT")                       /* tilt inverted */ \
    X(0x4, HEAD_OPTIONS2_VIRTUAL_DIM, "VIRTUAL_DIM")                 /* personality has a virtual dimmer */ \
    X(0x8, HEAD_OPTIONS2_HAD_EXTRA, "HAD_EXTRA") \
    X(0x10, HEAD_OPTIONS2_UVLIME, "UVLIME")                          /* has a UVLIME emitter */ \
    X(0x20, HEAD_OPTIONS2_CIE_XY, "CIE_XY")                          /* colour by CIE xy */ \
    X(0x40, HEAD_OPTIONS2_ADITIONAL_EMITTER1, "ADITIONAL_EMITTER1")  /* one additional emitter (see ColourMixType) */ \
    X(0x80, HEAD_OPTIONS2_ADITIONAL_EMITTER2, "ADITIONAL_EMITTER2")  /* two additional emitters (see ColourMixType) */ \
    X(0x100, HEAD_OPTIONS2_CTC, "CTC")                               /* colour by colour temperature */
// clang-format on
enum HEAD_OPTIONS2 : uint32_t { HEAD_OPTIONS2_LIST(VOCABULARY_CONSTANT) };

// How a fixture mixes colour. The letters name the emitters; V is UV or lime, C an additional one.
// clang-format off
#define COLOUR_MIX_LIST(X) \
    X(0, COLOUR_MIX_CMY, "CMY") \
    X(1, COLOUR_MIX_RGB, "RGB") \
    X(2, COLOUR_MIX_HSI, "HSI") \
    X(3, COLOUR_MIX_RGBA, "RGBA") \
    X(4, COLOUR_MIX_RGBAW, "RGBAW") \
    X(5, COLOUR_MIX_RGBAWV, "RGBAWV") \
    X(6, COLOUR_MIX_RGBW, "RGBW") \
    X(7, COLOUR_MIX_CIE_XY, "CIE_XY") \
    X(8, COLOUR_MIX_RGBV, "RGBV") \
    X(9, COLOUR_MIX_RGBAV, "RGBAV") \
    X(10, COLOUR_MIX_RGBWV, "RGBWV") \
    X(11, COLOUR_MIX_RGBAWVC, "RGBAWVC") \
    X(12, COLOUR_MIX_RGBAWVCC, "RGBAWVCC") \
    X(13, COLOUR_MIX_CTC, "CTC")
// clang-format on
enum ColourMixType : int32_t { COLOUR_MIX_LIST(VOCABULARY_CONSTANT) };

// What the check of a personality finds, one bit a kind of problem.
// clang-format off
#define PERSON_ERROR_LIST(X) \
    X(0x1, PERSON_ERROR_ATTRIB_CLASH, "ATTRIB_CLASH") \
    X(0x2, PERSON_ERROR_ENC_CLASH, "ENC_CLASH") \
    X(0x4, PERSON_ERROR_POS_SPEED, "POS_SPEED") \
    X(0x8, PERSON_ERROR_COL_SPEED, "COL_SPEED") \
    X(0x10, PERSON_ERROR_BEAM_SPEED, "BEAM_SPEED") \
    X(0x20, PERSON_ERROR_ATTRIB_IRIS, "ATTRIB_IRIS") \
    X(0x40, PERSON_ERROR_ATTRIB_FROST, "ATTRIB_FROST") \
    X(0x80, PERSON_ERROR_ATTRIB_FOCUS, "ATTRIB_FOCUS") \
    X(0x100, PERSON_ERROR_ATTRIB_ZOOM, "ATTRIB_ZOOM") \
    X(0x200, PERSON_ERROR_ATTRIB_PRISM, "ATTRIB_PRISM") \
    X(0x400, PERSON_ERROR_ATTRIB_PRISM_ROT, "ATTRIB_PRISM_ROT") \
    X(0x800, PERSON_ERROR_SHUT_TYPES, "SHUT_TYPES") \
    X(0x1000, PERSON_ERROR_IRIS_TYPES, "IRIS_TYPES") \
    X(0x2000, PERSON_ERROR_COL_TYPES, "COL_TYPES") \
    X(0x4000, PERSON_ERROR_GOBO_TYPES, "GOBO_TYPES") \
    X(0x8000, PERSON_ERROR_SPEED_TYPES, "SPEED_TYPES") \
    X(0x10000, PERSON_ERROR_RANGE_VALS, "RANGE_VALS") \
    X(0x20000, PERSON_ERROR_EXTRA_PERSON, "EXTRA_PERSON") \
    X(0x40000, PERSON_ERROR_DIMMER_LTP, "DIMMER_LTP") \
    X(0x80000, PERSON_ERROR_COL_ICONS, "COL_ICONS") \
    X(0x100000, PERSON_ERROR_GOBO_ICONS, "GOBO_ICONS") \
    X(0x200000, PERSON_ERROR_ZOOM_TYPES, "ZOOM_TYPES") \
    X(0x400000, PERSON_ERROR_GOBO_NAMES, "GOBO_NAMES") \
    X(0x800000, PERSON_ERROR_PARAMS, "PARAMS") \
    X(0x1000000, PERSON_ERROR_WEIGHT, "WEIGHT") \
    X(0x2000000, PERSON_ERROR_BEAM_SHAPE, "BEAM_SHAPE") \
    X(0x4000000, PERSON_ERROR_GRID, "GRID") \
    X(0x8000000, PERSON_ERROR_DMX, "DMX") \
    X(0x10000000, PERSON_ERROR_ATTRIB_COL, "ATTRIB_COL") \
    X(0x20000000, PERSON_ERROR_ATTRIB_INT, "ATTRIB_INT")
// clang-format on
enum PERSON_ERROR : uint32_t { PERSON_ERROR_LIST(VOCABULARY_CONSTANT) };

// Options of a preset: the attribute class, as in CHAN_TYPE, and one flag.
// clang-format off
#define PRESET_OPTIONS_LIST(X) \
    X(0x10, PRESET_OPTIONS_BEAM, "BEAM") \
    X(0x20, PRESET_OPTIONS_COLOUR, "COLOUR") \
    X(0x30, PRESET_OPTIONS_POS, "POS") \
    X(0x40, PRESET_OPTIONS_COL_MIX, "COL_MIX")
// clang-format on
enum PRESET_OPTIONS : uint32_t { PRESET_OPTIONS_LIST(VOCABULARY_CONSTANT) };
constexpr uint32_t PRESET_OPTIONS_CLASS = 0x30;
constexpr uint32_t PRESET_OPTIONS_DIM = 0;

// The kind of framing system.
// clang-format off
#define FRAMING_TYPE_LIST(X) \
    X(0, FRAMING_TYPE_NONE, "NONE") \
    X(1, FRAMING_TYPE_KEY, "KEY") \
    X(2, FRAMING_TYPE_DUAL_POS, "DUAL_POS") \
    X(3, FRAMING_TYPE_POS_ROT, "POS_ROT") \
    X(4, FRAMING_TYPE_CORNERS, "CORNERS") \
    X(5, FRAMING_TYPE_SINGLE_POS, "SINGLE_POS") \
    X(6, FRAMING_TYPE_MIMIK120, "MIMIK120")
// clang-format on
enum FRAMING_TYPE : int32_t { FRAMING_TYPE_LIST(VOCABULARY_CONSTANT) };

// Reserved gel codes. Those above 2 name gels of the catalogue.
// clang-format off
#define GEL_LIST(X) \
    X(0, GEL_NO_COLOUR, "NO_COLOUR") \
    X(1, GEL_COL_WHEEL, "COL_WHEEL") \
    X(2, GEL_COL_MIX, "COL_MIX")
// clang-format on
enum GEL : int32_t { GEL_LIST(VOCABULARY_CONSTANT) };

// The order of the cells of an LED matrix: the start corner and the direction.
// clang-format off
#define LED_ORDER_LIST(X) \
    X(0x0, LED_ORDER_TL2R, "TL2R") \
    X(0x1, LED_ORDER_TL2B, "TL2B") \
    X(0x2, LED_ORDER_TR2L, "TR2L") \
    X(0x3, LED_ORDER_TR2B, "TR2B") \
    X(0x4, LED_ORDER_BL2R, "BL2R") \
    X(0x5, LED_ORDER_BL2T, "BL2T") \
    X(0x6, LED_ORDER_BR2L, "BR2L") \
    X(0x7, LED_ORDER_BR2T, "BR2T") \
    X(0x8, LED_ORDER_TL2RS, "TL2RS") \
    X(0x9, LED_ORDER_TL2BS, "TL2BS") \
    X(0xA, LED_ORDER_TR2LS, "TR2LS") \
    X(0xB, LED_ORDER_TR2BS, "TR2BS") \
    X(0xC, LED_ORDER_BL2RS, "BL2RS") \
    X(0xD, LED_ORDER_BL2TS, "BL2TS") \
    X(0xE, LED_ORDER_BR2LS, "BR2LS") \
    X(0xF, LED_ORDER_BR2TS, "BR2TS") \
    X(0x8000, LED_ORDER_COL_WEB1, "COL_WEB1") \
    X(0x8001, LED_ORDER_COL_WEB2, "COL_WEB2") \
    X(0x8002, LED_ORDER_BB7, "BB7") \
    X(0x8003, LED_ORDER_CUSTOM, "CUSTOM")
// clang-format on
enum LED_ORDER : int32_t { LED_ORDER_LIST(VOCABULARY_CONSTANT) };

// clang-format off
#define LAMP_TYPE_LIST(X) \
    X(0, LAMP_TYPE_NONE, "NONE") \
    X(1, LAMP_TYPE_ARC, "ARC") \
    X(2, LAMP_TYPE_INC, "INC") \
    X(3, LAMP_TYPE_LED, "LED")
// clang-format on
enum LAMP_TYPE : int32_t { LAMP_TYPE_LIST(VOCABULARY_CONSTANT) };

// clang-format off
#define POWER_OPTIONS_LIST(X) \
    X(0x0, POWER_OPTIONS_NONE, "NONE") \
    X(0x1, POWER_OPTIONS_CABLE, "CABLE") \
    X(0x2, POWER_OPTIONS_IEC, "IEC") \
    X(0x3, POWER_OPTIONS_POWERCON, "POWERCON") \
    X(0x10, POWER_OPTIONS_OUT, "OUT")
// clang-format on
enum POWER_OPTIONS : int32_t { POWER_OPTIONS_LIST(VOCABULARY_CONSTANT) };

// A place on a fixture: a surface, an element or a side. 0 is neutral for all three.
// clang-format off
#define POS_LIST(X) \
    X(0x0, POS_NONE, "NONE/ELEMENT_BASE/POS_CENTRE") \
    X(0x1, POS_SURFACE_FRONT, "SURFACE_FRONT") \
    X(0x2, POS_SURFACE_LEFT, "SURFACE_LEFT") \
    X(0x3, POS_SURFACE_BACK, "SURFACE_BACK") \
    X(0x4, POS_SURFACE_RIGHT, "SURFACE_RIGHT") \
    X(0x5, POS_SURFACE_BOTTOM, "SURFACE_BOTTOM") \
    X(0x6, POS_SURFACE_TOP, "SURFACE_TOP") \
    X(0x10, POS_ELEMENT_YOKE, "ELEMENT_YOKE") \
    X(0x20, POS_ELEMENT_HEAD, "ELEMENT_HEAD") \
    X(0x100, POS_LEFT, "POS_LEFT") \
    X(0x200, POS_RIGHT, "POS_RIGHT")
// clang-format on
enum POS : int32_t { POS_LIST(VOCABULARY_CONSTANT) };

// Flags of a fixture's network connectors.
// clang-format off
#define NETWORK_OPTIONS_LIST(X) \
    X(0x10, NETWORK_OPTIONS_100, "100") \
    X(0x20, NETWORK_OPTIONS_GIG, "GIG") \
    X(0x100, NETWORK_OPTIONS_ETHERCON, "ETHERCON")
// clang-format on
enum NETWORK_OPTIONS : uint32_t { NETWORK_OPTIONS_LIST(VOCABULARY_CONSTANT) };

// Flags of a fixture's DMX connectors.
// clang-format off
#define DMX_OPTIONS_LIST(X) \
    X(0x1, DMX_OPTIONS_XLR3_OUT, "XLR3_OUT") \
    X(0x2, DMX_OPTIONS_XLR3_IN, "XLR3_IN") \
    X(0x4, DMX_OPTIONS_XLR5_IN, "XLR5_IN") \
    X(0x8, DMX_OPTIONS_XLR5_OUT, "XLR5_OUT") \
    X(0x100, DMX_OPTIONS_RDM, "RDM")
// clang-format on
enum DMX_OPTIONS : uint32_t { DMX_OPTIONS_LIST(VOCABULARY_CONSTANT) };

// The kind of a personality function.
// clang-format off
#define HEAD_FN_TYPE_LIST(X) \
    X(0, HEAD_FN_TYPE_UNDEFINED, "UNDEFINED") \
    X(1, HEAD_FN_TYPE_MAIN_RGB, "MAIN_RGB") \
    X(2, HEAD_FN_TYPE_MAIN_STROBE, "MAIN_STROBE") \
    X(3, HEAD_FN_TYPE_CANDY, "CANDY")
// clang-format on
enum HEAD_FN_TYPE : int32_t { HEAD_FN_TYPE_LIST(VOCABULARY_CONSTANT) };

// Flags of a personality function.
// clang-format off
#define HEAD_FN_OPTIONS_LIST(X) \
    X(0x1, HEAD_FN_OPTIONS_CMY, "CMY") \
    X(0x2, HEAD_FN_OPTIONS_CIE_XY, "CIE_XY") \
    X(0x4, HEAD_FN_OPTIONS_HSI, "HSI") \
    X(0x8, HEAD_FN_OPTIONS_CTC, "CTC") \
    X(0x10, HEAD_FN_OPTIONS_COLWHEEL, "COLWHEEL") \
    X(0x100, HEAD_FN_OPTIONS_NO_GRID, "NO_GRID")
// clang-format on
enum HEAD_FN_OPTIONS : uint32_t { HEAD_FN_OPTIONS_LIST(VOCABULARY_CONSTANT) };

// The body of a fixture.
// clang-format off
#define SHAPE_LIST(X) \
    X(0, SHAPE_NONE, "NONE") \
    X(1, SHAPE_YOKE_SPOT, "YOKE_SPOT") \
    X(2, SHAPE_YOKE_WASH, "YOKE_WASH") \
    X(3, SHAPE_YOKE_BEAM, "YOKE_BEAM") \
    X(4, SHAPE_LED, "LED") \
    X(5, SHAPE_MATRIX, "MATRIX") \
    X(6, SHAPE_LED_RINGS, "LED_RINGS") \
    X(7, SHAPE_MULTI_TILT, "MULTI_TILT") \
    X(16, SHAPE_BOX, "BOX") \
    X(17, SHAPE_SCANNER, "SCANNER") \
    X(18, SHAPE_PAR64LN, "PAR64LN") \
    X(19, SHAPE_PROFILE, "PROFILE") \
    X(20, SHAPE_STRING, "STRING") \
    X(21, SHAPE_PAR56SN, "PAR56SN") \
    X(22, SHAPE_PAR56LN, "PAR56LN") \
    X(23, SHAPE_PAR64SN, "PAR64SN") \
    X(24, SHAPE_DWE4LITESQ, "DWE4LITESQ") \
    X(25, SHAPE_BLINDER_2X1, "BLINDER_2X1") \
    X(26, SHAPE_STRING_SHORT, "STRING_SHORT") \
    X(27, SHAPE_SCANNER_SMALL, "SCANNER_SMALL") \
    X(28, SHAPE_BOX_SMALL, "BOX_SMALL") \
    X(29, SHAPE_YOKE_MATRIX_2X2, "YOKE_MATRIX_2X2") \
    X(30, SHAPE_YOKE_MATRIX_4X4, "YOKE_MATRIX_4X4") \
    X(31, SHAPE_YOKE_MATRIX_4X1, "YOKE_MATRIX_4X1") \
    X(32, SHAPE_YOKE_MATRIX_6X1, "YOKE_MATRIX_6X1") \
    X(33, SHAPE_PAR16, "PAR16") \
    X(34, SHAPE_PAR38, "PAR38") \
    X(35, SHAPE_PAR64, "PAR64") \
    X(36, SHAPE_PARAXIAL, "PARAXIAL") \
    X(37, SHAPE_PARLEDOCT, "PARLEDOCT") \
    X(38, SHAPE_PARLEDROUND, "PARLEDROUND") \
    X(39, SHAPE_PARLEDSQUARE, "PARLEDSQUARE") \
    X(40, SHAPE_LEDBAR4X1, "LEDBAR4X1") \
    X(41, SHAPE_LEDBAR6X1, "LEDBAR6X1") \
    X(42, SHAPE_LEDBAR8X1, "LEDBAR8X1") \
    X(43, SHAPE_LEDBAR10X1, "LEDBAR10X1") \
    X(44, SHAPE_LEDPANEL4X4, "LEDPANEL4X4") \
    X(45, SHAPE_LEDPANEL6X6, "LEDPANEL6X6") \
    X(46, SHAPE_LEDPANEL8X8, "LEDPANEL8X8") \
    X(47, SHAPE_LEDPANEL10X10, "LEDPANEL10X10") \
    X(48, SHAPE_STROBELED, "STROBELED") \
    X(49, SHAPE_STROBELEDWIDE, "STROBELEDWIDE") \
    X(50, SHAPE_STROBETUBE, "STROBETUBE") \
    X(51, SHAPE_LIGHTPANELSQS, "LIGHTPANELSQS") \
    X(52, SHAPE_LIGHTPANELSQS_LRG, "LIGHTPANELSQS_LRG") \
    X(53, SHAPE_LIGHTPANELWIDE, "LIGHTPANELWIDE") \
    X(54, SHAPE_LEDTUBE, "LEDTUBE") \
    X(55, SHAPE_RETRO_HALOGEN, "RETRO_HALOGEN") \
    X(56, SHAPE_BEAM_PROG_10, "BEAM_PROG_10") \
    X(57, SHAPE_BEAM_PROG_12, "BEAM_PROG_12") \
    X(58, SHAPE_BEAM_PROG_16, "BEAM_PROG_16") \
    X(59, SHAPE_ELLIPSOIDEN_5, "ELLIPSOIDEN_5") \
    X(60, SHAPE_ELLIPSOIDEN_10, "ELLIPSOIDEN_10") \
    X(61, SHAPE_ELLIPSOIDEN_15, "ELLIPSOIDEN_15") \
    X(62, SHAPE_ELLIPSFLOOD_10, "ELLIPSFLOOD_10") \
    X(63, SHAPE_ELLIPSFLOOD_12, "ELLIPSFLOOD_12") \
    X(64, SHAPE_ELLIPSFLOOD_14, "ELLIPSFLOOD_14") \
    X(65, SHAPE_ELLIPSFLOOD_18, "ELLIPSFLOOD_18") \
    X(66, SHAPE_ELLIPSTAX6X9, "ELLIPSTAX6X9") \
    X(67, SHAPE_ELLIPSTAX6X12, "ELLIPSTAX6X12") \
    X(68, SHAPE_ELLIPSTAX6X16, "ELLIPSTAX6X16") \
    X(69, SHAPE_ELLIPSTAX6X22, "ELLIPSTAX6X22") \
    X(70, SHAPE_ELLIPSTAX8X9, "ELLIPSTAX8X9") \
    X(71, SHAPE_ELLIPSTAX8X10, "ELLIPSTAX8X10") \
    X(72, SHAPE_ELLIPSTAX8X11, "ELLIPSTAX8X11") \
    X(73, SHAPE_ELLIPSTAX8X13, "ELLIPSTAX8X13") \
    X(74, SHAPE_ELLIPSTRA6X9, "ELLIPSTRA6X9") \
    X(75, SHAPE_ELLIPSTRA6X12, "ELLIPSTRA6X12") \
    X(76, SHAPE_ELLIPSTRA6X16, "ELLIPSTRA6X16") \
    X(77, SHAPE_ELLIPSTRA6X22, "ELLIPSTRA6X22") \
    X(78, SHAPE_ELLIPSTRA8X9, "ELLIPSTRA8X9") \
    X(79, SHAPE_ELLIPSTRA8X10, "ELLIPSTRA8X10") \
    X(80, SHAPE_ELLIPSTRA8X11, "ELLIPSTRA8X11") \
    X(81, SHAPE_ELLIPSTRA8X13, "ELLIPSTRA8X13") \
    X(82, SHAPE_FRESNEL3, "FRESNEL3") \
    X(83, SHAPE_FRESNEL6, "FRESNEL6") \
    X(84, SHAPE_FRESNEL8, "FRESNEL8") \
    X(85, SHAPE_FRESNEL12, "FRESNEL12")
// clang-format on
enum SHAPE : int32_t { SHAPE_LIST(VOCABULARY_CONSTANT) };

// One readable line for logs and debugging.
QString debug_text_person_error(uint32_t errors);
QString debug_text_head_options(uint32_t options);
QString debug_text_head_options2(uint32_t options);
QString debug_text_preset_options(uint32_t options);
QString debug_text_colour_mix_type(int32_t type);
QString debug_text_framing_type(uint16_t type);
QString debug_text_gel(uint16_t gel);
QString debug_text_led_order(uint16_t order);
QString debug_text_lamp_type(uint32_t type);
QString debug_text_power_options(uint32_t options);
QString debug_text_pos(uint32_t place);
QString debug_text_network_options(uint32_t options);
QString debug_text_dmx_options(uint32_t options);
QString debug_text_head_fn_type(uint32_t type);
QString debug_text_head_fn_options(uint32_t options);
QString debug_text_shape(uint32_t shape);
