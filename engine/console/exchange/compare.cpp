/*
 * Compares a personality in memory with one read from a file, and writes the differences it finds
 * to a text report. One collector object goes through fields, channels and tables, so a mismatch
 * is noted and the comparison goes on. Lines that merely inform don't count as a mismatch. The
 * result is 1 when no mismatch was noted; 0 can also mean that the file couldn't be found or
 * opened. The file to compare with is either given or looked up by the personality's names and
 * then its origin.
 */
#include "engine/console/exchange/compare.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/text/identifiers.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"

#include <QFileInfo>
#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <strings.h>

namespace
{

// In every line the show's value comes first, then the file's.
class Differences
{
public:
    explicit Differences(FILE *report) : report(report) {}

    bool found = false;
    int channel = 0; // from 1 while channels are compared

    // The positions are 3 and 4 because the hidden object pointer counts as the first argument.
    __attribute__((format(printf, 3, 4))) void line(bool is_mismatch, const char *format, ...)
    {
        // Noted before the report is looked at, so the result is right even when no report could
        // be opened.
        found |= is_mismatch;
        if (!report)
            return;
        if (channel)
            fprintf(report, "Chan %i ", channel);
        va_list arguments;
        va_start(arguments, format);
        vfprintf(report, format, arguments);
        va_end(arguments);
    }

    // Upper and lower case count as equal here, so "Spot" and "SPOT" are no mismatch.
    void text(const char *what, const char *a, const char *b)
    {
        if (strcasecmp(a, b))
            line(true, "Mismatch %s %s %s\n", what, a, b);
    }
    // The full values decide; the mask only limits what is printed. With a mask of 255, the value
    // 0x1280 is shown as 128.
    void number(const char *what, uint32_t a, uint32_t b, uint32_t shown = UINT32_MAX)
    {
        if (a != b)
            line(true, "Mismatch %s %i %i\n", what, int(a & shown), int(b & shown));
    }
    void flags(const char *what, uint32_t a, uint32_t b, uint32_t ignored = 0)
    {
        // The exclusive or leaves just the bits that differ, and the ignored ones are then taken
        // out. The line still prints both values in full.
        if ((a ^ b) & ~ignored)
            line(true, "Mismatch %s %08x %08x\n", what, a, b);
    }
    // Compared exactly, without a tolerance, so a value that was rounded on its way to the file
    // shows up.
    void real(const char *what, float a, float b)
    {
        if (a != b)
            line(true, "Mismatch %s %f %f\n", what, a, b);
    }

private:
    FILE *report;
};

void compare_fields(Differences &d, const Personality &a, const Personality &b)
{
    d.text("manufacturer", a.manufacturer, b.manufacturer);
    d.text("short name", a.short_name, b.short_name);
    // The byte arrays are temporaries, but they last until the call has returned, which is long
    // enough for the text pointers.
    d.text("uuid", uuid_from_bytes(a.uuid).toByteArray(), uuid_from_bytes(b.uuid).toByteArray());
    d.text("mode", a.mode, b.mode);
    d.number("num chans", a.channel_count, b.channel_count);
    d.number("max pan", a.max_pan, b.max_pan);
    d.number("max tilt", a.max_tilt, b.max_tilt);
    d.number("dmx divby", a.start_step, b.start_step);
    d.number("dmx min", a.start_min, b.start_min);
    d.number("dmx max", a.start_max, b.start_max);
    d.number("framing type", a.framing_type, b.framing_type);
    // The three ignored options tell where a personality came from, not what it is.
    d.flags("options", a.options, b.options, HEAD_OPTIONS_LIB | HEAD_OPTIONS_ORIG | HEAD_OPTIONS_FROM_GDTF);
    d.real("rot speed slow", a.rotation_slow, b.rotation_slow);
    d.real("rot speed fast", a.rotation_fast, b.rotation_fast);
    d.real("zoom min", a.zoom_min, b.zoom_min);
    d.real("zoom max", a.zoom_max, b.zoom_max);
    d.real("strobe slow", a.strobe_slow, b.strobe_slow);
    d.real("strobe fast", a.strobe_fast, b.strobe_fast);
    d.real("pan speed", a.pan_speed, b.pan_speed);
    d.real("tilt speed", a.tilt_speed, b.tilt_speed);
    d.real("CIE x range", a.cie_max_x, b.cie_max_x);
    d.real("CIE y range", a.cie_max_y, b.cie_max_y);
    d.number("ESTA man", a.esta_id, b.esta_id);
    d.number("RDM fix id", a.rdm_model, b.rdm_model);
    d.number("RDM personality", a.rdm_personality, b.rdm_personality);
}

void compare_channel(Differences &d, const PersonChannel &a, const PersonChannel &b)
{
    d.number("attrib no", a.attribute, b.attribute);
    d.number("def val", a.default_value, b.default_value, UINT8_MAX);
    d.number("locate", a.locate_value, b.locate_value, UINT8_MAX);
    d.number("low light", a.low_light, b.low_light, UINT8_MAX);
    d.number("high light", a.high_light, b.high_light, UINT8_MAX);
    d.flags("type", a.type, b.type);
    d.flags("type2", a.type2, b.type2);
    d.flags("icon", a.icon, b.icon);
    d.number("Dup element", a.element, b.element);
    d.number("num ranges", a.range_count, b.range_count);
    d.text("name", a.name, b.name);
}

using Ranges = std::span<const PersonRange>;

// Looks for a range with the same low and high value, first at the same position and then in the
// whole list. An empty list on the other side gives no line here, because the differing number of
// ranges is reported with the channel.
void compare_range(Differences &d, const PersonRange &range, Ranges others, size_t position)
{
    const auto same = [&](const PersonRange &other) {
        return other.low == range.low && other.high == range.high;
    };
    // Linked ranges share their low values: without this, such a fixture would differ from its own file.
    if (others.empty() || (position < others.size() && same(others[position])))
        return;
    for (const PersonRange &other : others) {
        if (same(other))
            return;
        if (other.low == range.low)
            d.line(true, "Range min %i max mismatch %i %i\n", range.low, range.high, other.high);
    }
    d.line(true, "Range min %i no match\n", range.low);
}

// Fewer icons than in the file are a mismatch: 3 of 8 against 5 of 8, for example. If the file has
// no more either, as with 5 of 8 on both sides, the gap is only mentioned and the result isn't
// affected.
void compare_gobo_icons(Differences &d, Ranges a, Ranges b)
{
    const auto icons = [](Ranges ranges) {
        return int(
            std::count_if(ranges.begin(), ranges.end(), [](const PersonRange &r) { return r.icon != 0; }));
    };
    if (icons(a) < icons(b))
        d.line(true, "Loaded personality has fewer gobo icons %i/%zu - file %i/%zu\n", icons(a), a.size(),
               icons(b), b.size());
    else if (icons(a) < int(a.size()))
        d.line(false, "Incomplete gobo icons loaded %i/%zu - file %i/%zu\n", icons(a), a.size(), icons(b),
               b.size());
}

void compare_channels(Differences &d, const Personality &a, const Personality &b)
{
    // With different channel counts nothing is compared here, as the same position needn't mean
    // the same channel. The differing count is already reported with the fields.
    for (int i = 0; a.channel_count == b.channel_count && i < a.channel_count; ++i) {
        d.channel = i + 1;
        compare_channel(d, a.channels[i], b.channels[i]);
        const Ranges ranges = pers_channel_ranges(&a, i), others = pers_channel_ranges(&b, i);
        for (size_t n = 0; n < ranges.size(); ++n)
            compare_range(d, ranges[n], others, n);
        const uint32_t attribute = a.channels[i].attribute;
        if (attribute == ATTRIB_GOBO1 || attribute == ATTRIB_GOBO2 || attribute == ATTRIB_GOBO3)
            compare_gobo_icons(d, ranges, others);
    }
    // Back to 0, or the lines about the tables would still be printed with the last channel's
    // number.
    d.channel = 0;
}

// Names must agree in upper and lower case here, and the numbers exactly.
bool same_emitter(const PersonEmitter &a, const PersonEmitter &b)
{
    return !strcmp(a.name, b.name) && a.attribute == b.attribute && a.x == b.x && a.y == b.y &&
           a.luminosity == b.luminosity;
}

void compare_tables(Differences &d, const Personality &a, const Personality &b)
{
    d.number("num macros", a.macro_count, b.macro_count);
    d.number("num elements", a.element_record_count, b.element_record_count);
    // Element records are compared only if their counts agree. Emitters are compared as far as the
    // shorter list goes, so one added at the end shows up in the count alone. Of the macros only
    // the number is compared.
    for (int i = 0; a.element_record_count == b.element_record_count && i < a.element_record_count; ++i)
        if (memcmp(&a.elements[i], &b.elements[i], sizeof(PersonElement)))
            d.line(true, "Mismatch element data %i\n", i + 1);
    for (int i = 0; i < std::min(a.emitter_count, b.emitter_count); ++i)
        if (!same_emitter(a.emitters[i], b.emitters[i]))
            d.line(true, "Mismatch emitter data %i\n", i + 1);
    d.number("num emitters", a.emitter_count, b.emitter_count);
}

bool find_file_to_compare(const Personality &p, char *path)
{
    // With the index, the path may lead into the packed library.
    if (show_library_index_option & 1)
        return headidx_entry_path(headidx_find_by_names(p.manufacturer, p.short_name, p.mode), path,
                                  PATH_FIELD_SIZE);
    // Reads the path at the time of the call, so the same test serves for both candidates below.
    const auto exists = [path] { return QFileInfo(QString::fromUtf8(path)).isFile(); };
    headidx_lookup_path(p.manufacturer, p.short_name, p.mode, path);
    char name[PATH_FIELD_SIZE];
    // The origin is tried only when there is no file under the names. It then overwrites the path,
    // which has to lead to a file as well.
    return exists() || (headidx_find_by_origin(p.origin_stem, name) &&
                        pers_hed_path(name, path, PATH_FIELD_SIZE) && exists());
}

} // namespace

int pers_compare(const Personality *personality, const char *path)
{
    Personality *file = pers_open_file_quiet(path);
    // Leaves before the report is opened, so a file that can't be read doesn't replace the report
    // of an earlier comparison.
    if (!file)
        return 0;
    ReplaceFile report(QFileInfo("compare_person.txt").absoluteFilePath());
    // The stream may be null, and the comparison then runs without writing.
    Differences differences(report.stream());
    differences.line(false, "Checking %s %s %s (%i) against %s\n", personality->manufacturer,
                     personality->short_name, personality->mode, personality->channel_count, path);
    compare_fields(differences, *personality, *file);
    compare_channels(differences, *personality, *file);
    compare_tables(differences, *personality, *file);
    differences.line(false, differences.found ? "Mismatch personality" : "Show personality matches");
    report.finish();
    // The opened personality belongs to this function and is freed after its last use; the one
    // passed in is left alone.
    pers_free_fresh(file);
    return !differences.found;
}

int pers_compare_file(const Personality *personality, const char *path)
{
    return personality ? pers_compare(personality, path) : 0;
}

int pers_compare_library(const Personality *personality)
{
    char path[PATH_FIELD_SIZE];
    // The pointer is tested first, because the search takes a reference. A null personality ends
    // with the same message as one that isn't found.
    if (personality && find_file_to_compare(*personality, path))
        return pers_compare(personality, path);
    cmd_report("Personality not found in Library", 1);
    return 0;
}
