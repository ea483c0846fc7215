// What a personality file holds, without loading it. The head index runs this over every file of a library.
#include <algorithm>
#include <cstring>
#include <vector>

#include "engine/personality/library/open_file.h"
#include "engine/show/heads/queries.h"
#include "engine/personality/library/person_fields.h"

namespace
{

// Passes over the rows that a summary doesn't need. The channels stand in a buffer that all files share, so
// that nothing is allocated for each.
class SummaryReader : public PersonReader
{
public:
    SummaryReader(FILE *file, const PersonReadOptions &options) : PersonReader(file, options) {}

    // Must run before the channels are read, with channel_count set. The person doesn't own the
    // array, and the next call overwrites it.
    void make_channels(Personality &person)
    {
        static std::vector<PersonChannel> channels;
        // Resets the values left by the file before, while the vector keeps its memory.
        channels.assign(person.channel_count, PersonChannel{});
        person.channels = channels.data();
    }

    // Takes the place of the reader's rows(). One row is read over and over and the pointer of the
    // person is left alone, so nothing may look for the rows afterwards. As a template it can't be
    // virtual and is found only through the static type SummaryReader.
    template <class Row, class Allocate, class Each> void rows(Row *&, uint16_t count, Allocate, Each each)
    {
        Row row = {};
        for (int i = 0; i < count && more(); ++i) {
            each(row);
            note(row);
        }
    }

    void presets(Personality &person)
    {
        Preset preset;
        for (int i = 0; i < person.preset_count && more(); ++i) {
            preset_fields(*this, preset);
            // An entry consists of two fields, channel and value, so a preset with 5 entries means
            // 10 fields.
            skip(2 * preset.count);
        }
    }

    void macros(Personality &person)
    {
        for (int i = 0; i < person.macro_count && more(); ++i) {
            // The name, which precedes the two counts.
            skip(1);
            uint16_t steps, channels;
            hex(steps);
            hex(channels);
            // One field for each byte of data. There is no upper limit as in the reader, because
            // nothing is allocated.
            skip(pers_macro_size(steps, channels));
        }
    }

    // Works because macros() above leaves macro_count as it was read.
    void macro_icons(Personality &person) { skip(person.macro_count); }

    void linked_ranges(Personality &)
    {
        // note() has seen the ranges by now. The table is present under the same condition as in
        // the writer.
        if (!has_linked_ranges)
            return;
        uint16_t count;
        hex(count);
        // Range, channel and value: a count of 4 means 12 fields.
        skip(3 * count);
    }

    void element_person(Personality &)
    {
        hex(element_persons);
        if (element_persons)
            skip_element_person();
    }

    void further_element_persons(Personality &)
    {
        for (int i = 1; i < element_persons && more(); ++i)
            skip_element_person();
    }

    // Starts out true and stays so when there are no emitters, so it means something only together
    // with the emitter count.
    bool emitters_complete = true;

private:
    // Catches the kinds of row that nothing is to be learnt from. The overloads below win for
    // their own types.
    template <class Row> void note(const Row &) {}
    void note(const PersonRange &range) { has_linked_ranges |= bool(range.flags & PERSON_RANGE_LINKED); }
    void note(const PersonEmitter &emitter)
    {
        // One emitter without a name, a colour position or a luminosity settles it for the whole
        // file.
        emitters_complete &= emitter.name[0] && emitter.x != 0 && emitter.y != 0 && emitter.luminosity != 0;
    }

    void skip_element_person()
    {
        // Scratch space for values that nobody reads, shared by all elements.
        static PersonChannel channels[PERSON_ELEMENT_MAX_CHANNELS];
        PersonHeader header = {};
        header_fields(*this, header);
        // Stops where read_element_person would stop as well, so both consume the same fields.
        if (!header_is_element(header))
            return;
        Personality element = {};
        element.channel_count = header.channel_count;
        element.channels = channels;
        element_person_fields(*this, element);
    }

    bool has_linked_ranges = false;
    uint16_t element_persons = 0;
};

// Cuts text that is too long and always ends it with a zero. The size comes from the array itself,
// so a pointer won't compile.
template <size_t size> void copy_text(char (&to)[size], const char *from)
{
    snprintf(to, size, "%s", from);
}

void fill_names(const Personality &person, PersonSummary *summary)
{
    copy_text(summary->manufacturer, person.manufacturer);
    copy_text(summary->mode, person.mode);
    copy_text(summary->short_name, person.short_name);
    // In those files the mode field holds the full name.
    if (show_file_version < FV_KESTO_PERSON_MODE)
        copy_text(summary->display_name, person.mode);
    else
        snprintf(summary->display_name, sizeof summary->display_name, "%s%s%s", person.short_name,
                 person.mode[0] ? " " : "", person.mode);
    summary->options = person.options;
    for (int i = 0; i < person.channel_count; ++i) {
        const PersonChannel &channel = person.channels[i];
        // Relies on upgrade_channel having limited the attribute.
        uint16_t &first = summary->attribute_channels[channel.attribute];
        // The first coarse channel of an attribute wins. Fine channels don't count, and
        // PERSON_NO_CHANNEL must have been filled in before.
        if (!(channel.type & (CHAN_16LO | CHAN_24BIT)) && first == PERSON_NO_CHANNEL)
            first = uint16_t(i);
    }
}

void fill_sizes(const Personality &person, PersonSummary *summary)
{
    // The parts of a composite fixture are counted when they are patched.
    summary->channel_count =
        uint32_t(person.options & HEAD_OPTIONS_MULTI ? person.channel_count : pers_channel_count(&person));
    // Stays null for a fixture without elements, whose suffix then remains empty.
    const char *format = nullptr;
    if (person.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER | HEAD_OPTIONS_REPEAT))
        format = "%iE";
    else if (person.options & HEAD_OPTIONS_DUP)
        format = "%iDE";
    // Twelve elements give "12E", or "12DE" for the second format.
    if (format)
        snprintf(summary->element_suffix, sizeof summary->element_suffix, format,
                 pers_element_count(&person));
}

void fill_rest(const Personality &person, PersonSummary *summary)
{
    if (person.full_name[0] || show_file_version >= FV_KESTO_PERSON_MODE)
        copy_text(summary->display_name, person.full_name);
    summary->icon = person.icon;
    summary->multi_patch = person.multi_patch_count;
    copy_text(summary->wyg_name, person.wyg_name);
    copy_text(summary->capture_manufacturer, person.capture_manufacturer);
    copy_text(summary->capture_name, person.capture_name);
    // read_body drops a stem with a comma as well. Here the field stays empty from the reset.
    if (!strchr(person.origin_stem, ','))
        copy_text(summary->origin_stem, person.origin_stem);
    summary->cie_xy = person.options2 & HEAD_OPTIONS2_CIE_XY;
    summary->ctc = person.options2 & HEAD_OPTIONS2_CTC;
    summary->library_flags = person.library_flags;
    summary->esta_id = person.esta_id;
    summary->rdm_model = person.rdm_model;
    summary->rdm_personality = person.rdm_personality;
    std::copy_n(person.rdm_words, 2, summary->rdm_words);
    copy_text(summary->alias_name, person.alias_name);
    summary->emitter_count = person.emitter_count;
    memcpy(summary->uuid, person.uuid, sizeof summary->uuid);
}

// The names are filled in before the rest is read, so they are in the summary even if false is
// returned later.
bool read_summary(FILE *file, const PersonReadOptions &options, PersonSummary *summary, bool names_only)
{
    SummaryReader reader(file, options);
    PersonHeader header = {};
    header_fields(reader, header);
    Personality person = {};
    take_names(person, header);
    // The channel fields are read into the array, so count and array must be ready before
    // channel_list_fields.
    person.channel_count = header.channel_count;
    reader.make_channels(person);
    channel_list_fields(reader, person);
    fill_names(person, summary);
    // The rest of the record is left unread, and finish() doesn't check it.
    if (names_only)
        return true;
    other_fields(reader, person);
    if (!reader.finish())
        return false;
    fill_sizes(person, summary);
    fill_rest(person, summary);
    // Without the count, a file that has no emitters would pass as complete.
    summary->emitters_complete = person.emitter_count && reader.emitters_complete;
    return true;
}

} // namespace

int pers_read_file_summary(const char *path, PersonSummary *summary, bool names_only)
{
    *summary = {};
    // Zero is a valid channel, so the reset above doesn't do for these.
    std::fill_n(summary->attribute_channels, PERSON_ATTRIBUTES, PERSON_NO_CHANNEL);
    PersonReadOptions options;
    FILE *file = open_personality_file(path, &options.expanded);
    if (!file)
        return 0;
    bool read = false;
    if (next_personality_record(file)) {
        // Added to what opening the file found; either one is enough.
        options.expanded |= rf_expanded_personality;
        read = read_summary(file, options, summary, names_only);
    }
    // The file is closed whether or not a record was found or could be read.
    close_personality_file(file);
    // 0 for a file without a record or with one that can't be used; the summary may be partly
    // filled then.
    return read;
}
