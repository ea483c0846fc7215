/*
 * Describes a personality as one XML element for LED pixel mapping. pers_export_led_fixture first
 * turns away fixtures that can't be mapped, then read_pixel collects the colour order of one pixel
 * and pixel_type turns it into a type name. Only then does write_led_fixture write to the XML,
 * with the first channel of each matrix cell, so a refused fixture leaves nothing there.
 */
#include "engine/console/exchange/led_fixture.h"

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"

#include <optional>
#include <string>

namespace
{

// Orders of colours are written as letters: R, G, B, White and Amber.
constexpr struct {
    // Cyan, magenta and yellow attributes count as R, G and B even on a subtractive head;
    // pixel_type tells the two apart by HEAD_OPTIONS_RGB.
    uint32_t attribute;
    char letter;
} colour_letters[] = {
    {ATTRIB_CYAN, 'R'}, {ATTRIB_MAGENTA, 'G'}, {ATTRIB_YELLOW, 'B'}, {ATTRIB_WHITE, 'W'}, {ATTRIB_AMBER, 'A'},
};

// The whole order has to match. The orders of one or two letters listed here all become "L".
constexpr struct {
    const char *order;
    const char *type;
} eight_bit_types[] = {
    {"R", "L"},
    {"RG", "L"},
    {"RGB", "RGB"},
    {"RBG", "RBG"},
    {"RGBA", "RGBAmber"},
    {"RGBW", "RGBW"},
    {"GRB", "GRB"},
    {"RGBAW", "RGBAmberW"},
    {"RGBWA", "RGBWAmber"},
    {"GBR", "GBR"},
    {"BRG", "BRG"},
    {"BGR", "BGR"},
    {"BRGW", "BRGW"},
    {"BGRW", "BGRW"},
    {"W", "L"},
    {"WA", "L"},
    {"WRGB", "WRGB"},
    {"A", "L"},
    {"AW", "L"},
};

char colour_letter(uint32_t attribute)
{
    for (const auto &colour : colour_letters)
        if (colour.attribute == attribute)
            return colour.letter;
    // Zero also serves as "no colour" where the result is used as a condition.
    return 0;
}

// The order and the attributes grow together, one letter per attribute. Low bytes of 16-bit
// channels add to neither.
struct Pixel {
    std::string order;
    std::vector<uint32_t> attributes;
    bool sixteen_bits = false;
};

// The colours of the element's first pixel. Nothing when other channels stand between the first three
// colours.
std::optional<Pixel> read_pixel(const Personality &personality, int element)
{
    constexpr size_t most_colours = 10;
    Pixel pixel;
    bool gap = false;
    for (const PersonChannel &channel : std::span(personality.channels, personality.channel_count)) {
        const char letter = colour_letter(channel.attribute);
        // Passes over everything before the element's first colour, such as a dimmer.
        if (pixel.order.empty() && (channel.element != element || !letter))
            continue;
        // Once the pixel has begun, a channel of another element ends it.
        if (channel.element != element || pixel.order.size() == most_colours)
            break;
        if (!letter) {
            // A gap matters only if another colour follows. R, G, B, dimmer, W gives "RGB", while
            // R, dimmer, G gives nothing; R, G, B, dimmer simply ends as "RGB".
            gap = true;
        } else if (gap) {
            return pixel.order.size() >= 3 ? std::optional(pixel) : std::nullopt;
        } else if (channel.type & CHAN_16LO) {
            // Channels R, R low, G, G low, B, B low give "RGB" with this flag set.
            pixel.sixteen_bits = true;
        } else {
            pixel.order += letter;
            pixel.attributes.push_back(channel.attribute);
        }
    }
    return pixel;
}

// Null for an order that the tool doesn't know.
const char *pixel_type(const Pixel &pixel, const Personality &personality)
{
    const std::string &order = pixel.order;
    // Three or more colours from R on without the RGB option mean subtractive mixing, for which
    // only orders that begin with RGB have a type. This has to come before the 16-bit test, which
    // would give such a head an additive type.
    if (order[0] == 'R' && order.size() > 2 && !(personality.options & HEAD_OPTIONS_RGB))
        return order.starts_with("RGB") ? "CMY" : nullptr;
    if (pixel.sixteen_bits) {
        // Amber has no 16-bit type. In RGBAW it stands before white, so the type stops at blue; in
        // RGBWA it comes last, and white can be kept.
        if (order == "RGB" || order.starts_with("RGBAW"))
            return "RrGgBb";
        return order == "RGBW" || order.starts_with("RGBWA") ? "RrGgBbWw" : nullptr;
    }
    // On a CIE xy head these two channels are no pair of plain colours, so the table's "L" must
    // not apply.
    if (order == "RG" && (personality.options2 & HEAD_OPTIONS2_CIE_XY))
        return nullptr;
    for (const auto &known : eight_bit_types)
        if (order == known.order)
            return known.type;
    return nullptr;
}

// From 1; 0 when the element has no colour, nor an intensity where that counts.
int first_pixel_channel(const Personality &personality, int element, bool with_intensity)
{
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (channel.element == element &&
            (colour_letter(channel.attribute) || (with_intensity && channel.attribute == ATTRIB_INTENSITY)))
            return i + 1;
    }
    return 0;
}

// Escapes ampersands, angle brackets and double quotes, which would otherwise break the attributes
// of the element.
QByteArray xml_text(const char *text)
{
    return QString::fromUtf8(text).toHtmlEscaped().toUtf8();
}

// False when no cell has a channel.
bool write_led_fixture(FILE *xml, const Personality &personality, const char *type, int pixel_element)
{
    // Only for this type may a cell be found by its intensity channel.
    const bool one_colour = !strcmp(type, "L");
    const ElementMatrix matrix = grid_person_matrix(&personality);
    std::vector<int> channels;
    // A used cell holds its element from 0 beside the flag, while the channels count elements from
    // 1. An unused cell is written as 0.
    for (const uint16_t cell : matrix.cells)
        channels.push_back(
            cell & MATRIX_USED ? first_pixel_channel(personality, (cell & ~MATRIX_USED) + 1, one_colour) : 0);
    // Without a matrix the fixture is a single pixel, written as 1 by 1.
    if (!matrix)
        channels.push_back(first_pixel_channel(personality, pixel_element, one_colour));

    fprintf(xml, "    <LEDFixture manufacturer=\"%s\" product=\"%s\" mode=\"%s\" channel_count=\"%i\">\n",
            xml_text(personality.manufacturer).constData(), xml_text(personality.short_name).constData(),
            xml_text(personality.mode).constData(), personality.channel_count);
    fprintf(xml, "        <PixelMapping width=\"%i\" height=\"%i\" type=\"%s\">", matrix ? matrix.width : 1,
            matrix ? matrix.height : 1, type);
    for (size_t i = 0; i < channels.size(); ++i)
        fprintf(xml, i ? " %i" : "%i", channels[i]);
    fputs("</PixelMapping>\n    </LEDFixture>\n", xml);
    return std::any_of(channels.begin(), channels.end(), [](int channel) { return channel != 0; });
}

QByteArray no_type_reason(const Pixel &pixel)
{
    QByteArray reason = "No type," + QByteArray::number(int(pixel.attributes.size())) + ',';
    for (const uint32_t attribute : pixel.attributes)
        reason += QByteArray(attr_short_name(int(attribute))) + ',';
    return reason + '\n';
}

} // namespace

int pers_export_led_fixture(FILE *xml, const Personality *personality, FILE *report)
{
    if (!personality)
        return 0;
    const auto tell = [&](const QByteArray &reason) {
        if (report)
            fprintf(report, "%s,%s,%s,%s", personality->manufacturer, personality->short_name,
                    personality->mode, reason.constData());
        // Returning 0 lets a refusal be told and returned in one statement.
        return 0;
    };
    const QByteArray with_file = QByteArray(",") + personality->file_stem + "\n,";
    if (personality->channel_count > 512)
        return tell("More than 512 chans" + with_file);
    if (personality->options & (HEAD_OPTIONS_ELEMENTS | HEAD_OPTIONS_MULTI))
        return tell("BARM\n,");

    // Duplicated elements count from 1, so the first stands for all; otherwise the channels belong
    // to element 0.
    const int element = personality->options & HEAD_OPTIONS_DUP ? 1 : 0;
    const std::optional<Pixel> pixel = read_pixel(*personality, element);
    if (!pixel)
        return tell("No attribs" + with_file);
    // A fixture without colours goes on only if it has an intensity, and then gets the type "L".
    if (pixel->order.empty() && !first_pixel_channel(*personality, element, true))
        return 0;
    const char *type = pixel->order.empty() ? "L" : pixel_type(*pixel, *personality);
    if (!type)
        return tell(no_type_reason(*pixel));
    // The element is already in the XML by now, so the report gets a note but the result stays 1.
    if (!write_led_fixture(xml, *personality, type, element))
        tell("No array eles" + with_file);
    return 1;
}
