/*
 * Picks the shape with which a fixture is drawn, from its names, channels, pan range and cell
 * matrix. pers_fixture_kind splits the cases: the generic dimmer goes by the name of the patched
 * head alone, a fixture with both pan and tilt goes to moving_shape, and the others go to
 * static_shape. Names are compared in lower case and without spaces, and within each case the
 * first rule that matches wins, so the order of the tests matters.
 */
#include "engine/console/repair/repair.h"

#include "engine/personality/icons/head_icons.h"
#include "engine/show/heads/head_records.h"

namespace
{

QByteArray search_name(const char *name)
{
    return QByteArray(name).toLower().replace(" ", "");
}

// Gives 0 when the name says nothing, which static_shape takes as the sign to try the next clue.
// "fres" is tested first and so wins over whatever shape_from_type_name would find.
uint32_t conventional_shape(const QByteArray &name)
{
    return name.contains("fres") ? uint32_t(SHAPE_FRESNEL12) : shape_from_type_name(name);
}

bool has_cells(const Personality &personality)
{
    return (personality.options & (HEAD_OPTIONS_ELEMENTS | HEAD_OPTIONS_DUP)) && personality.element_count;
}

SHAPE led_array_shape(int width, int height)
{
    // A single row is graded by its width: 12 cells give the bar of 10, 9 the bar of 8, and 7 the
    // bar of 6.
    if (height == 1 && width >= 8)
        return width >= 10 ? SHAPE_LEDBAR10X1 : SHAPE_LEDBAR8X1;
    if (height == 1 && width >= 6)
        return SHAPE_LEDBAR6X1;
    if (height <= 1 || width < 2)
        return SHAPE_LEDBAR4X1;
    // Both sides have to lie between the limits, whichever is longer: 6 by 7 and 7 by 6 both pass
    // for 6 to 7.
    const auto both_within = [=](int low, int high) {
        return std::min(width, height) >= low && std::max(width, height) <= high;
    };
    if (both_within(6, 7))
        return SHAPE_LEDPANEL6X6;
    if (both_within(8, 9))
        return SHAPE_LEDPANEL8X8;
    return both_within(10, UINT16_MAX) ? SHAPE_LEDPANEL10X10 : SHAPE_LEDPANEL4X4;
}

uint32_t static_shape(const Personality &personality, const QByteArray &head_name)
{
    // The personality's own name goes first; the head's name from the patch is asked only if that
    // gives no shape.
    for (const QByteArray &name : {search_name(personality.short_name), head_name})
        if (const uint32_t shape = conventional_shape(name))
            return shape;
    const uint16_t *counts = personality.attribute_counts;
    // The array shapes are for fixtures that have cells and mix colours; anything else without a
    // telling name is a box.
    if (!has_cells(personality) || !counts[ATTRIB_CYAN] || !counts[ATTRIB_MAGENTA] || !counts[ATTRIB_YELLOW])
        return SHAPE_BOX;
    return led_array_shape(personality.matrix_width, personality.matrix_height);
}

SHAPE moving_matrix_shape(int width, int height)
{
    static constexpr struct {
        int width, height;
        SHAPE shape;
    } known[] = {{4, 1, SHAPE_YOKE_MATRIX_4X1},
                 {2, 2, SHAPE_YOKE_MATRIX_2X2},
                 {4, 4, SHAPE_YOKE_MATRIX_4X4},
                 {6, 1, SHAPE_YOKE_MATRIX_6X1}};
    // Both sides must match in this order, so 4 by 1 is found while 1 by 4 falls to the general
    // matrix.
    for (const auto &matrix : known)
        if (matrix.width == width && matrix.height == height)
            return matrix.shape;
    return SHAPE_MATRIX;
}

SHAPE moving_shape(const Personality &personality)
{
    static constexpr struct {
        const char *word;
        SHAPE shape;
    } words[] = {{"spot", SHAPE_YOKE_SPOT}, {"prof", SHAPE_YOKE_SPOT},  {"wash", SHAPE_YOKE_WASH},
                 {"beam", SHAPE_YOKE_BEAM}, {"sharp", SHAPE_YOKE_BEAM}, {"led", SHAPE_LED}};
    const QByteArray name = search_name(personality.short_name);
    // A mirror can't turn all the way round.
    if ((personality.max_pan > 0 && personality.max_pan < 360) || name.contains("scan"))
        return SHAPE_SCANNER;
    if (has_cells(personality))
        return moving_matrix_shape(personality.matrix_width, personality.matrix_height);
    // The order of the list decides between several words: "LED Wash" becomes "ledwash" and
    // matches "wash" before "led".
    for (const auto &each : words)
        if (name.contains(each.word))
            return each.shape;
    return personality.max_pan ? SHAPE_YOKE_WASH : SHAPE_SCANNER;
}

} // namespace

uint32_t pers_fixture_kind(const Personality *personality, int head)
{
    constexpr int generic_dimmer = 1;
    if (!personality)
        return 0;
    // A head without a record gets an empty name, so the personality alone decides.
    const HeadRecord *record = head_patched_record(head);
    const QByteArray head_name = search_name(record ? record->name : "");
    // A dimmer's own name says nothing about the lamp on it. The result may be 0 here, unlike in
    // the branches below, which fall back to a shape.
    if (personality->id == generic_dimmer)
        return conventional_shape(head_name);
    if (personality->attribute_counts[ATTRIB_PAN] && personality->attribute_counts[ATTRIB_TILT])
        return moving_shape(*personality);
    return static_shape(*personality, head_name);
}
