// Gives a fixture a colour, sets its framing shutter, and tells what its channels make of it.
//
//   fixture_colour Acme_Wash                              at its default levels
//   fixture_colour -d data/user Acme_Wash --colour L201   a gel; or 3200K, #ff8000, or CIE x and y: 0.31,0.33
//   fixture_colour spot.hed --blades 0.3:10,0,0,0.2 --rotation 15
//   fixture_colour spot.hed --set 3=255 --set 5=128       channels by hand

#include "engine/colour/gels.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "tools/common/fixture_levels.h"

namespace
{

// The levels of one head. Writing past its end does nothing.
struct HeadLevels {
    // Counted from 0, while print_channels shows index 0 as channel 1.
    std::vector<uint8_t> value;

    // The reading half: returns the level and whether the channel exists. A negative channel
    // becomes a huge number in the cast, so one comparison catches both ends.
    ChannelLevel operator()(int channel) const
    {
        const bool there = size_t(channel) < value.size();
        return {there ? value[size_t(channel)] : uint8_t(0), there};
    }
    // The writing half, called by the colour and framing controllers. The third argument is not
    // used here.
    void operator()(int channel, uint8_t level, int)
    {
        if (size_t(channel) < value.size())
            value[size_t(channel)] = level;
    }
};

// A run of channels with controllers of its own: the fixture, or one of the elements that stand before or
// behind its other channels.
struct Section {
    const Personality *person;
    // Index of the section's first channel within the levels of the whole fixture, from 0. The
    // controllers get it as their offset.
    int first;
    int element; // 0: the fixture
};

// Works out where each section starts. With 10 channels and 4 elements of 3, the fixture starts at
// 0 and the elements at 10, 13, 16 and 19. With HEAD_OPTIONS_BEFORE the elements start at 0, 3, 6
// and 9 and the fixture at 12.
std::vector<Section> sections_of(const Personality &person)
{
    const bool before = person.options & HEAD_OPTIONS_BEFORE;
    const int elements = person.element_person ? person.element_count : 0;
    // The fixture itself is always entry 0, also when its channels come last. show_fixture relies
    // on that for the shutter.
    std::vector<Section> sections = {{&person, before ? elements * person.element_channels : 0, 0}};
    for (int e = 0; e < elements; ++e)
        sections.push_back({person.element_person,
                            (before ? 0 : person.channel_count) + e * person.element_channels, e + 1});
    return sections;
}

// ---- What people type ----

bool parse_colour(const QString &text, XyPair &xy)
{
    // Stays false unless the text ends in K, as toFloat is not called otherwise.
    bool is_kelvin = false;
    const float kelvin = text.endsWith('K', Qt::CaseInsensitive) ? text.chopped(1).toFloat(&is_kelvin) : 0;
    // A temperature outside this range falls through to the other forms and ends up being looked
    // up as a gel.
    if (is_kelvin && kelvin >= 1667 && kelvin <= 25000) {
        xy = colour_planck_xy(kelvin);
    } else if (text.startsWith('#') && text.size() == 7) {
        const XyYColour colour = colour_rgb24_to_xyY(colour_parse_hex24(text.toUtf8().constData()), false);
        // The gel comes last because any text can be looked up as one. If only one number was
        // read, x has been written already, but the lookup replaces both.
        xy = {colour.x, colour.y};
    } else if (sscanf(text.toUtf8().constData(), "%f,%f", &xy.x, &xy.y) != 2) {
        constexpr int daylight = 1;
        const GelRecord &gel = gel_find(gel_code_parse(text.toUtf8().constData()));
        // A gel without a chromaticity leaves an empty pair for the check below to judge.
        xy = gel.flags & GEL_HAS_XY ? gel.xy[daylight] : XyPair{};
    }
    return colour_xy_known(xy.x, xy.y);
}

// "0.3:10,0,0,0.2": how far in and how many degrees askew the top, right, bottom and left blade are.
bool parse_blades(const QString &text, FramingBlades &blades)
{
    const QStringList parts = text.split(',');
    // The angle may be left out, as one value is enough: in 0.3:10,0,0,0.2 only the top blade
    // names one, and the others keep the angle they came with.
    for (int k = 0; k < 4 && k < parts.size(); ++k)
        if (sscanf(parts[k].toUtf8().constData(), "%f:%f", &blades.blades[k].insertion,
                   &blades.blades[k].angle) < 1)
            return false;
    // Checked last, so blades may be partly filled when this returns false. The caller gives up
    // then and does not use them.
    return parts.size() == 4;
}

// ---- The fixture ----

void give_colour(const std::vector<Section> &sections, XyYColour colour, float mix, HeadLevels &levels)
{
    // One cache serves all sections of this one write.
    ColourWriteCache cache;
    for (const Section &section : sections) {
        // Needs controllers that are ready, which is why show_fixture waits for those of every
        // section first.
        const ControllersEntry &entry = head_controllers_for(section.person);
        for (int e = 0; e < int(entry.elementCount); ++e)
            controllers_element_write_colour(entry, e, colour, levels, section.first, cache, mix);
    }
}

// ---- What it makes of its levels ----

void print_channels(const Personality &person, const HeadLevels &levels)
{
    for (int i = 0; i < int(levels.value.size()); ++i) {
        PersonChannelInfo channel;
        pers_channel_info(&person, i, &channel);
        printf("  %3d  %-16s %3d\n", i + 1, channel.name, levels.value[size_t(i)]);
    }
}

// Reads the colours back out of the levels, so it shows what the channels really give, including
// changes by hand. Returns how many elements have a colour, and 0 makes the caller say so.
int print_colours(const std::vector<Section> &sections, const HeadLevels &levels)
{
    // Indexed by the kind of the element, so the order has to follow the COLOUR_SETUP values. The
    // empty first name stands for no colour.
    static const char *const kinds[] = {"",       "emitters",           "CMY",  "HSI",
                                        "CIE xy", "colour temperature", "wheel"};
    int count = 0;
    for (const Section &section : sections) {
        const ControllersEntry &entry = head_controllers_for(section.person);
        for (int e = 0; e < int(entry.elementCount); ++e) {
            const int kind = controllers_element_kind(entry, e);
            if (kind == COLOUR_SETUP_NONE)
                continue;
            ++count;
            const XyYColour colour = controllers_element_read_colour(entry, e, levels, section.first);
            const RgbColour rgb = colour_rgb_into_gamut(colour_xyY_to_rgb(colour, nullptr));
            // Elements of the fixture itself count from 0, and those of the section with element 3
            // from 3.
            printf("element %d, %s: x %.4f y %.4f at %.0f %%, #%06x\n", section.element + e, kinds[kind],
                   double(colour.x), double(colour.y), double(colour.Y) * 100,
                   colour_rgb_to_hex24(rgb.r, rgb.g, rgb.b));
        }
    }
    return count;
}

void print_blades(const FramingBlades &blades)
{
    static const char *const sides[] = {"top", "right", "bottom", "left"};
    printf("shutter:");
    for (int k = 0; k < 4; ++k)
        printf(" %s %.3f at %.1f degrees,", sides[k], double(blades.blades[k].insertion),
               double(blades.blades[k].angle));
    printf(" turned %.1f degrees\n", double(blades.rotation));
}

// The order of the steps matters: default levels first, then the colour, then the shutter, and
// last the channels set by hand, which therefore win. Whatever can't be understood ends it before
// anything is printed.
int show_fixture(const QCommandLineParser &options, const QString &name)
{
    const Personality *person = load_fixture(name);
    if (!person)
        return refuse("no such fixture", name);
    const std::vector<Section> sections = sections_of(*person);
    for (const Section &section : sections)
        if (!wait_for_controllers(section.person))
            return refuse("its colours could not be worked out", name);

    HeadLevels levels = {default_levels(*person)};
    const QString colour = options.value("colour"), shutter = options.value("blades");
    XyPair xy;
    if (!colour.isEmpty() && !parse_colour(colour, xy))
        return refuse("no known colour", colour);
    // The level is typed in percent, and the colour takes it as a fraction: 50 becomes 0.5.
    if (!colour.isEmpty())
        give_colour(sections, {xy.x, xy.y, options.value("level").toFloat() / 100},
                    options.value("mix").toFloat(), levels);

    // Empty for a fixture without framing. Only the fixture's own controllers are asked, not those
    // of its elements.
    const FramingControllerPtr framing = head_controllers_for(person).framingController;
    const int first = sections[0].first;
    FramingBlades blades;
    blades.rotation = options.value("rotation").toFloat();
    // Wrong blades are refused even if the fixture has no shutter to set.
    if (!shutter.isEmpty() && !parse_blades(shutter, blades))
        return refuse("blades are four of INSERTION:DEGREES", shutter);
    // Without either option the shutter keeps its default levels. --rotation alone also writes the
    // blades, as they stand in a new FramingBlades.
    if (framing && (!shutter.isEmpty() || options.isSet("rotation")))
        framing->levelsFromBlades(blades, levels, first);
    for (const QString &text : options.values("set"))
        if (!set_level(text, levels.value))
            return refuse("no such channel or level", text);

    print_channels(*person, levels);
    if (!print_colours(sections, levels))
        printf("no colour of its own%s\n", colour.isEmpty() ? "" : ": only a gel in front gives it one");
    // Read back from the levels, so it can differ from what was asked for, for example after
    // --set.
    if (framing)
        print_blades(framing->bladesFromLevels(levels, first));
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addOptions({
        {{"c", "colour"}, "L201, 3200K, #ff8000 or 0.31,0.33", "COLOUR"},
        {"level", "of the colour, in percent", "LEVEL", "100"},
        {"mix", "the balance between emitters that can stand in for one another, 0 to 1", "BALANCE", "0.5"},
        {"blades", "top, right, bottom and left: 0.3:10,0,0,0.2", "BLADES"},
        {"rotation", "of the whole shutter", "DEGREES"},
    });
    // The options are held by reference and read only when the function is called, so they must
    // have been parsed by then. Nothing in main does that itself.
    return try_out_fixture(options, [&](const QString &name) { return show_fixture(options, name); });
}
