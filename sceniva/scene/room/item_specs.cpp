/*
 * Translates stage items into the specs from which a room builds its objects, tracker zones and
 * heads. For objects, object_spec_of first gives empty sides a thickness, fills in what they have
 * in common, and then lets a helper for the category set type and size, which may overwrite the
 * common values. Heads draw on three sources: the item for the placement, the head's record for
 * patch and gel, and the personality for channels and ranges. Nothing is written back to the show.
 */
#include "sceniva/scene/room/item_specs.h"

#include <iterator>
#include <span>

#include "engine/colour/gels.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "engine/show/settings/options.h"
#include "sceniva/scene/fixture/fixture_template_spec.h"
#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/room/head_address.h"
#include "sceniva/scene/room/name_text.h"

namespace
{

template <size_t size> QString text_of(const char (&field)[size])
{
    // A text that fills the whole field has no terminator, so the search for its end stops at the
    // field's size.
    return QString::fromUtf8(field, int(qstrnlen(field, size)));
}

// ---- Objects ---------------------------------------------------------------------------------------------

const char *model_of(const StageItem &item)
{
    static constexpr const char *furniture[] = {":/models/FurnitureDrumkit.vmo",
                                                ":/models/FurnitureLecturn.vmo",
                                                ":/models/FurnitureAmp.vmo",
                                                ":/models/FurnitureBass.vmo",
                                                ":/models/FurnitureGuitar.vmo",
                                                ":/models/FurnitureBoomMicStand.vmo",
                                                ":/models/FurnitureStraightMicStand.vmo",
                                                ":/models/FurnitureGrandPiano.vmo",
                                                ":/models/FurnitureKeyboard.vmo",
                                                ":/models/FurnitureRK620.vmo",
                                                ":/models/FurnitureTurntable.vmo"};
    static constexpr const char *people[] = {
        ":/models/PeopleManStanding.vmo", ":/models/PeopleWomanStanding.vmo", ":/models/PeopleManSitting.vmo",
        ":/models/PeopleWomanSitting.vmo"};
    const bool person = item.category == ITEM_PEOPLE;
    const std::span<const char *const> models = person ? std::span<const char *const>(people) : furniture;
    // The tables must keep the order of the item codes: the first furniture code plus 2 is the
    // amp. A code below the first wraps round to a huge unsigned index, so the one test below
    // catches both ends and gives an empty name.
    const uint32_t index = item.code - (person ? ITEM_CODE_MAN_STANDING : ITEM_CODE_DRUMKIT);
    return index < models.size() ? models[index] : "";
}

void describe_truss(const StageItem &item, RoomObjectSpec &spec)
{
    // A truss runs along x, so length comes first here, unlike in size_of, which puts width first
    // and length last.
    spec.size = {item.length, item.height, item.width};
    switch (item.code) {
    case ITEM_CODE_OLD_TRUSS:
        // An old truss is a straight one that differs by being centred, hence the fall through.
        spec.centred = true;
        [[fallthrough]];
    case ITEM_CODE_STRAIGHT_TRUSS:
        spec.typeCode = RIG_STRAIGHT_TRUSS;
        break;
    case ITEM_CODE_CURVED_TRUSS:
        spec.typeCode = RIG_CURVED_TRUSS;
        spec.param1 = item.param_1;
        break;
    default:
        spec.typeCode = RIG_HIDDEN;
    }
}

void describe_pipe(const StageItem &item, RoomObjectSpec &spec)
{
    constexpr float across = 0.05f;
    spec.typeCode = item.code == ITEM_CODE_PIPE ? RIG_PIPE : RIG_HIDDEN;
    // The item's own width and height are ignored: a pipe is 5 cm thick.
    spec.size = {item.length, across, across};
    spec.centred = true;
}

void describe_form(const StageItem &item, RoomObjectSpec &spec)
{
    constexpr float sheet_depth = 0.001f;
    spec.size = size_of(item);
    switch (item.code) {
    case ITEM_CODE_SPHERE:
        spec.typeCode = FORM_SPHERE;
        break;
    case ITEM_CODE_CYLINDER:
        spec.typeCode = FORM_CYLINDER;
        // The width serves for both x and z, which keeps the base round. The item's length has no
        // effect.
        spec.size.setZ(item.width);
        break;
    case ITEM_CODE_CONE:
        spec.typeCode = FORM_CONE;
        spec.size.setZ(item.width);
        break;
    case ITEM_CODE_SHEET:
        spec.typeCode = FORM_SHEET;
        // with_solid_sides has already made a width of 0 into 0.001, so this limit must not be
        // below its smallest side. A sheet with length 3 and width 0 gets x = 3 and z = 0.001.
        if (item.width <= sheet_depth) // a new sheet has only a length, and would look like a thread
            spec.size.setX(item.length);
        spec.size.setZ(sheet_depth);
        break;
    default:
        spec.typeCode = FORM_BOX;
    }
}

// Only the height is given: the model keeps its proportions.
void describe_figure(const StageItem &item, RoomObjectSpec &spec)
{
    constexpr float lowest = 0.1f;
    spec.typeCode = OBJECT_MODEL;
    // A height of 0 arrives here as 0.001, and like others up to 0.1 it is replaced by the default
    // of the item's code.
    spec.size = {0, item.height > lowest ? item.height : item_type_default_dims(item.code), 0};
    spec.resourceName = model_of(item);
}

RoomObjectSpec common_spec(const StageItem &item)
{
    RoomObjectSpec spec;
    spec.name = vis_name_text(item.name);
    spec.position = position_of(item);
    spec.rotation = rotation_of(item);
    // This is what an ITEM_MODEL loads. Furniture, people and cameras put a built-in model in its
    // place.
    spec.resourceName = text_of(item.file_name);
    return spec;
}

void take_params(const StageItem &item, RoomObjectSpec &spec)
{
    spec.param1 = item.param_1;
    spec.param2 = item.param_2;
    spec.param3 = item.param_3;
}

// ---- Heads -----------------------------------------------------------------------------------------------

struct AxisCorrection {
    bool inverted = false;
    float offset = 0; // degrees
};

// What the console does to an axis before it sends it.
AxisCorrection correction_of(const HeadRecord &head, const Personality *personality, int attribute)
{
    constexpr uint16_t offset_curve = 16; // "Off Nowrap"
    const uint16_t channel = personality ? personality->attribute_channels[attribute] : PERSON_NO_CHANNEL;
    // The sum is made in 64 bits, so that it can't wrap before it is checked. The settings of an
    // axis are in the record of its own channel, not in that of the head.
    if (channel == PERSON_NO_CHANNEL || !chan_valid(int64_t(head.index) + channel))
        return {};
    const HeadRecord &record = head_table[head.index + channel];
    AxisCorrection correction{(record.chan_type & CHAN_INV) != 0, 0};
    const auto value = uint16_t(record.saved_word_1);
    // The option drops the offset but not the inversion.
    if (option_visualiser & VISUALISER_NO_OFFSETS || record.dimmer_curve != offset_curve)
        return correction;
    const bool pan = attribute == ATTRIB_PAN;
    const uint16_t range = pan ? personality->max_pan : personality->max_tilt;
    // Values above 32768 stand for negative offsets, and 65536 steps are the full range. With a
    // range of 540 degrees, 16384 gives 135, and 49152 becomes -16384 and gives -135. A
    // personality without a range counts as 540 for pan and 240 for tilt.
    const int steps = value > 32768 ? value - 65536 : value;
    correction.offset = float(range ? range : pan ? 540 : 240) * float(steps) / 65536;
    return correction;
}

void take_gel(const StageItem &item, const HeadRecord &head, HeadItemSpec &spec)
{
    constexpr uint16_t first_gel = 3, default_gel = 1130;
    const bool alternative = item.head_flags & ITEM_ALTERNATIVE_GEL;
    // With the alternative flag, a head without a gel gets the default one, and codes 1 and 2 are
    // looked up as well. Without it, codes below 3 mean no gel.
    const uint16_t code = head.gel || !alternative ? head.gel : default_gel;
    if (!code || (code < first_gel && !alternative))
        return;
    const GelRecord &gel = gel_find(code);
    const uint32_t colour = alternative ? gel.colourSource1 : gel.colourSource0;
    // Black counts as no colour, and the spec keeps its own.
    if (!(colour & 0xffffff))
        return;
    // Red is in the lowest byte: 0x0080ff gives red 1, green about 0.5 and blue 0.
    spec.colour = QVector3D(colour & 0xff, colour >> 8 & 0xff, colour >> 16 & 0xff) / 255;
    spec.colourName = QString::fromStdString(gel_code_text(code));
}

float beam_angle_of(const HeadRecord &head, const Personality *personality)
{
    constexpr float wide = 30, narrow = 10;
    // The head's own angle wins over the personality's zoom, and the widest zoom over the
    // narrowest. What follows is a guess from the channels.
    if (head.layout_word_1)
        return head.layout_word_1;
    if (!personality)
        return wide;
    if (personality->zoom_max > 0)
        return personality->zoom_max;
    if (personality->zoom_min > 0)
        return personality->zoom_min;
    const auto has = [personality](int attribute) {
        return personality->attribute_channels[attribute] != PERSON_NO_CHANNEL;
    };
    // Only a head with colour channels but no pan is taken as narrow.
    return has(ATTRIB_PAN) || (!has(ATTRIB_COL1) && !has(ATTRIB_CYAN)) ? wide : narrow;
}

int32_t template_type_of(const HeadRecord &head)
{
    constexpr uint16_t first = 16;
    static constexpr TemplateType types[] = {TEMPLATE_MATRIX,     TEMPLATE_NONE,        TEMPLATE_PAR64_LONG,
                                             TEMPLATE_PROFILE,    TEMPLATE_NONE,        TEMPLATE_PAR56_SHORT,
                                             TEMPLATE_PAR56_LONG, TEMPLATE_PAR64_SHORT, TEMPLATE_BLINDER};
    // Counts from 16: 16 is a matrix, 19 a profile, and 17 has no template. 15 wraps round to a
    // huge index and gets none either.
    const uint32_t index = uint32_t(head.layout_word_2) - first;
    return index < std::size(types) ? types[index] : TEMPLATE_NONE;
}

} // namespace

StageItem with_solid_sides(StageItem item)
{
    constexpr float smallest = 0.001f;
    // Only an exact 0 is replaced. The item is a copy, so the show keeps its zeros.
    for (float *side : {&item.length, &item.width, &item.height})
        if (*side == 0)
            *side = smallest;
    return item;
}

std::optional<RoomObjectSpec> object_spec_of(const StageItem &stored)
{
    // A model keeps its zeros, since in an OBJECT_MODEL a side of 0 is one that isn't given, as in
    // describe_figure.
    const StageItem item = stored.category == ITEM_MODEL ? stored : with_solid_sides(stored);
    RoomObjectSpec spec = common_spec(item);
    switch (ItemCategory(item.category)) { // without a default, so that the compiler asks for new ones
    case ITEM_TRUSS:
        describe_truss(item, spec);
        return spec;
    case ITEM_PIPE:
        describe_pipe(item, spec);
        return spec;
    case ITEM_FORM:
        describe_form(item, spec);
        return spec;
    case ITEM_FURNITURE:
    case ITEM_PEOPLE:
        describe_figure(item, spec);
        return spec;
    case ITEM_MODEL:
        spec.typeCode = OBJECT_MODEL;
        spec.size = size_of(item);
        return spec;
    case ITEM_DRAPE:
        spec.typeCode = OBJECT_DRAPE;
        spec.size = size_of(item);
        take_params(item, spec);
        return spec;
    case ITEM_CAMERA:
        spec.typeCode = OBJECT_CAMERA;
        spec.resourceName = ":/models/Camera.vmo";
        return spec;
    case ITEM_CATEGORY_NONE:
    case ITEM_CATEGORY_3:
    case ITEM_ROOM:
    case ITEM_CAL_MARKERS:
    case ITEM_TRACKER_ZONE:
        break;
    }
    return std::nullopt;
}

RoomObjectSpec tracker_zone_spec_of(const StageItem &item)
{
    RoomObjectSpec spec = common_spec(item);
    // Codes other than cylinder and sphere give a box. Sides of 0 stay, as with_solid_sides isn't
    // applied here.
    spec.typeCode = item.code == ITEM_CODE_ZONE_CYLINDER ? FORM_CYLINDER
                    : item.code == ITEM_CODE_ZONE_SPHERE ? FORM_SPHERE
                                                         : FORM_BOX;
    spec.size = size_of(item);
    take_params(item, spec);
    return spec;
}

HeadItemSpec head_spec_of(const StageItem &item, const HeadRecord &head, const Personality *personality)
{
    HeadItemSpec spec;
    spec.id = item.id;
    spec.parentId = uint32_t(item.parent_id);
    spec.position = position_of(item);
    spec.rotation = rotation_of(item);
    spec.name = vis_name_text(head.name);
    spec.headNumber = item.head_number;
    // Addresses count from 1 through all universes: 512 is channel 512 of universe 1, and 513 is
    // channel 1 of universe 2. An address of 0 must not get here, as 0 - 1 would wrap.
    if (const uint32_t address = vis_head_address(head)) {
        spec.dmxChannel = (address - 1) % 512 + 1;
        spec.dmxUniverse = (address - 1) / 512 + 1;
    }

    const auto flags = uint32_t(item.head_flags);
    // Reversal belongs to the stage item, while the inversion below comes from the console's
    // channel records. They are kept apart in the spec.
    spec.reversePan = flags & ITEM_REVERSE_PAN;
    spec.reverseTilt = flags & ITEM_REVERSE_TILT;
    const AxisCorrection pan = correction_of(head, personality, ATTRIB_PAN);
    const AxisCorrection tilt = correction_of(head, personality, ATTRIB_TILT);
    spec.invertPan = pan.inverted;
    spec.panOffset = pan.offset;
    spec.invertTilt = tilt.inverted;
    spec.tiltOffset = tilt.offset;
    // The top byte holds hundredths: 150 gives 1.5, and 2.55 is the most. The flags were made
    // unsigned above, so that a byte from 128 up isn't shifted down as a negative number.
    if (flags & ITEM_HAS_LENS_FACTOR)
        spec.lensFactor = float(flags >> 24) / 100;

    take_gel(item, head, spec);
    spec.beamAngle = beam_angle_of(head, personality);
    spec.templateType = template_type_of(head);
    return spec;
}
