/*
 * Reads one stored personality record into a Personality and settles what becomes of it: a new
 * entry in the list, new contents for a loaded entry, or a record outside the list. The header
 * comes first, because its stem, names and channel count decide the target. The body is then read,
 * closed with finish() and brought up to date before derived data is made from it. While reading,
 * a problem is noted in damage and the fields go on being consumed; finish() turns the note into a
 * refusal.
 */
#include <algorithm>
#include <cstring>
#include <strings.h>

#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/edits/sync.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/text/identifiers.h"
#include "engine/foundation/text/text.h"
#include "engine/show/heads/heads.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/fixture_stem.h"
#include "engine/show/heads/queries.h"
#include "engine/personality/library/person_fields.h"
#include "engine/personality/library/record_upgrade.h"
#include "engine/show/edits/autosave.h"

// Maps the id a file uses to the id of the personality that was already loaded in its place. Ids
// of 203 and above are not recorded.
uint16_t person_id_remap[203];
// The id that a file gave to the personality which is loaded here under id 1.
uint16_t generic_dimmer_file_id;

constexpr uint32_t from_library = HEAD_OPTIONS_ORIG | HEAD_OPTIONS_LIB;

// ---- What the record holds in another shape --------------------------------------------------------------

void PersonReader::sizes_read(Personality &person)
{
    // A count left standing would make the row readers take the fields that follow for presets or
    // macros.
    if (!since(FV_KESTO_PRESET)) // the rows came later than their counts
        person.range_count = person.preset_count = person.macro_count = 0;
    if (options.expanded)
        person.options |= from_library;
}

void PersonReader::channels_read(Personality &person)
{
    // Reading does not stop here; finish() refuses the record later because of this note.
    if (person.channel_count && !more())
        damage = "Personality record ends before its last channel";
    std::for_each(person.channels, person.channels + person.channel_count, upgrade_channel);
    // Must follow upgrade_channel, since it compares attributes as numbers and older files hold
    // them as masks.
    upgrade_colour_options(person);
}

// The record lists pairs of channel and value, so a channel that isn't listed keeps the locate
// value it has.
void PersonReader::locate_values(Personality &person)
{
    uint16_t count;
    hex(count);
    for (int i = 0; i < count && more(); ++i) {
        uint16_t channel, value;
        hex(channel);
        hex(value);
        // A pair for a channel that doesn't exist has been consumed all the same, which keeps the
        // following fields in step.
        if (channel < person.channel_count)
            person.channels[channel].locate_value = PERSON_VALUE_SET | (value & 0xff);
    }
}

void PersonReader::presets(Personality &person)
{
    // Points at the link to fill next, so the list keeps the order of the file without being
    // walked again.
    Preset **end = &person.presets;
    const int count = person.preset_count;
    // The count starts over and grows with the list, so the two agree even if the record ends
    // early or memory runs out.
    person.preset_count = 0;
    for (int i = 0; i < count && more(); ++i) {
        Preset head = {};
        preset_fields(*this, head);
        Preset *preset = alloc_preset(head.count);
        // Takes the entries of a preset that couldn't be allocated; they still have to be read
        // past.
        PresetEntry dropped;
        for (int n = 0; n < head.count; ++n) {
            PresetEntry &entry = preset ? preset->entries[n] : dropped;
            preset_entry_fields(*this, entry);
            // The entry stays, moved to channel 0, so that the preset's count remains true.
            if (entry.channel >= person.channel_count)
                entry.channel = 0;
        }
        if (!preset)
            continue;
        // These fields come over from the copy on the stack; the entries were read straight into
        // the allocated preset.
        memcpy(preset->name, head.name, sizeof preset->name);
        preset->options = head.options;
        preset->icon = head.icon;
        *end = preset;
        end = &preset->next;
        ++person.preset_count;
    }
}

// Builds the list in file order, which macro_icons() relies on later.
void PersonReader::macros(Personality &person)
{
    PersonMacro **end = &person.macros;
    const int count = person.macro_count;
    person.macro_count = 0;
    for (int i = 0; i < count && more(); ++i) {
        PersonMacro head = {};
        text(head.name);
        hex(head.step_count);
        hex(head.channel_count);
        const uint32_t size = pers_macro_size(head.step_count, head.channel_count);
        // The allocator takes 16 bits. A size of 65536 would arrive there as 0 while the loop
        // below still wrote 65536 values.
        PersonMacro *macro = size <= UINT16_MAX ? alloc_macro(uint16_t(size)) : nullptr;
        if (!macro) {
            // The data of this macro is left unread, so whatever is read after it is out of step.
            // The damage note keeps such a record from being used.
            damage = "Personality macro too long";
            return;
        }
        memcpy(macro->name, head.name, sizeof macro->name);
        macro->step_count = head.step_count;
        macro->channel_count = head.channel_count;
        std::for_each(macro->data, macro->data + size, [&](uint8_t &value) { hex(value); });
        *end = macro;
        end = &macro->next;
        ++person.macro_count;
    }
}

// The icons stand apart from the macros and have no count of their own. They match by position, so
// macros() must have run before.
void PersonReader::macro_icons(Personality &person)
{
    for (PersonMacro *macro = person.macros; macro; macro = macro->next)
        hex(macro->icon);
}

void PersonReader::linked_ranges(Personality &person)
{
    const auto is_linked = [](const PersonRange &range) { return range.flags & PERSON_RANGE_LINKED; };
    // The table exists in the file if at least one range is linked. Reading a count without that
    // check would swallow the next field.
    if (std::none_of(person.ranges, person.ranges + person.range_count, is_linked))
        return;
    uint16_t count;
    hex(count);
    for (int i = 0; i < count && more(); ++i) {
        uint16_t range, channel;
        uint8_t value;
        hex(range);
        hex(channel);
        hex(value);
        // A row for a range that doesn't exist is dropped after its three fields were read.
        if (range >= person.range_count)
            continue;
        person.ranges[range].linked_channel = channel;
        person.ranges[range].linked_value = value;
    }
}

// Rows and emitters beyond what a Personality can hold are read and dropped, so a longer table
// doesn't upset the fields behind it.
void PersonReader::part_table(Personality &person)
{
    uint16_t rows;
    hex(rows);
    for (int i = 0; i < rows && more(); ++i) {
        PersonPart part = {};
        part_fields(*this, part);
        uint16_t emitters;
        decimal(emitters);
        for (int n = 0; n < emitters && more(); ++n) {
            uint16_t emitter;
            hex(emitter);
            // The stored number of emitters only steers the loop; emitter_count grows with the
            // ones that are kept.
            if (n < PERSON_PART_EMITTERS)
                part.emitters[part.emitter_count++] = emitter;
        }
        if (i < PERSON_PARTS)
            person.parts[i] = part;
    }
}

void PersonReader::uuid(uint8_t (&uuid)[16])
{
    char field[rf_field_size];
    text(field);
    // Text that isn't a UUID gives Qt's null UUID instead of an error.
    uuid_to_bytes(QUuid(QByteArray(field)), uuid);
}

// ---- The personality of one element ----------------------------------------------------------------------

void take_names(Personality &person, const PersonHeader &header)
{
    // The sizes are those of the Personality fields, so the header's fields must be at least as
    // large.
    memcpy(person.file_stem, header.file_stem, sizeof person.file_stem);
    memcpy(person.manufacturer, header.manufacturer, sizeof person.manufacturer);
    memcpy(person.mode, header.mode, sizeof person.mode);
    memcpy(person.short_name, header.short_name, sizeof person.short_name);
}

// A new record outside the list, null when memory runs out.
static Personality *new_person(uint16_t channel_count)
{
    Personality *person = alloc_person(channel_count);
    // A record without channels is valid and gets no channel array.
    if (!person || !channel_count)
        return person;
    person->channels = alloc_person_channels(channel_count);
    if (person->channels)
        return person;
    // Makes the count agree with the missing array before the record is freed.
    person->channel_count = 0;
    free_person(person);
    return nullptr;
}

// Needs the final channel count and all ranges, so it runs after the fields were read. A range of
// a missing channel moves to channel 0 before the index is built.
static void index_ranges(Personality &person)
{
    for (int i = 0; i < person.range_count; ++i)
        if (person.ranges[i].channel >= person.channel_count)
            person.ranges[i].channel = 0;
    pers_index_ranges(&person);
}

// An element's record doesn't pass through read_body, so its channels get their limits here.
static void finish_element_person(Personality &element)
{
    for (int i = 0; i < element.channel_count; ++i) {
        PersonChannel &channel = element.channels[i];
        // A channel that is neither HTP nor LTP counts as LTP, the same rule as in
        // upgrade_channel.
        if (!(channel.type & (CHAN_HTP | CHAN_LTP)))
            channel.type |= CHAN_LTP;
        if (channel.attribute >= PERSON_ATTRIBUTES)
            channel.attribute = ATTRIB_INTENSITY;
    }
    element.macro_count = 0; // counted, but not stored here
    index_ranges(element);
    pers_refresh_derived(&element);
}

// The stem follows from the names; a file that says something else was renamed by hand, or is older than the
// way in which stems are made.
static void take_stem_of_names(PersonHeader &header)
{
    const FixtureStem named(header.manufacturer, header.short_name, header.mode);
    // A stem that already matches the names keeps its own spelling.
    if (!named.is(header.file_stem))
        strcpy(header.file_stem, stem_for_field(named.text()));
}

// The oldest files have only the stem, which is to follow from the names when the fixture is written again.
// Its words are the maker, the name and the mode; what is too much for the name goes to the mode.
static void take_names_of_stem(PersonHeader &header, const QString &stem)
{
    // "Maker_Spot_Wide" gives the maker "Maker", the name "Spot" and the mode "Wide". In "Maker
    // Spot Wide" the first space ends the maker, and the name is "Spot Wide" if that fits.
    const int maker_end = stem.indexOf(stem.contains('_') ? '_' : ' ');
    const QString rest = stem.mid(maker_end + 1);
    // Without a separator maker_end is -1: the maker stays empty and the whole stem serves as the
    // rest.
    qstr_to_cbuf(stem.left(std::max(maker_end, 0)), header.manufacturer, sizeof header.manufacturer);
    qstr_to_cbuf(rest.section('_', 0, 0), header.short_name, sizeof header.short_name);
    // Measured on the name as it was stored, so characters that were cut off there begin the mode.
    // If nothing was cut, the text begins with the underscore, which the next line drops.
    const QString mode = rest.mid(QString::fromUtf8(header.short_name).size());
    qstr_to_cbuf(mode.mid(mode.startsWith('_')), header.mode, sizeof header.mode);
}

// Without a parent the fields are read and dropped.
void PersonReader::read_element_person(Personality *parent)
{
    PersonHeader header = {};
    header_fields(*this, header);
    // No further fields are read for such a header.
    if (!header_is_element(header))
        return;
    take_stem_of_names(header);

    Personality *element = nullptr;
    bool added = false;
    // With no parent, element stays null and the record goes into a scratch personality.
    if (parent) {
        uint16_t id = header.id;
        added = pers_add(header.file_stem, &id, header.channel_count, options.check_id, &element, false);
    }
    // Another personality that is loaded already may hold this id.
    if (element && !added && strcasecmp(element->file_stem, header.file_stem))
        element = nullptr;

    // The fields must be read in any case. If the element wasn't added to the list, they go into a
    // record that is freed again below.
    Personality *target = added ? element : new_person(header.channel_count);
    if (!target) {
        damage = "No memory for an element personality";
        return;
    }
    take_names(*target, header);
    element_person_fields(*this, *target);
    if (!added) {
        // A matching element that was loaded before keeps its contents and is still linked to the
        // parent.
        free_person(target);
    } else {
        if (options.expanded)
            element->options |= from_library;
        // Lets pers_read fill this entry when the full record of the same fixture turns up.
        element->marks |= PERSON_MARK_PARTIAL;
        finish_element_person(*element);
        show_mark_changed(0);
        if (options.announce)
            sync_personality_changed(element);
    }
    // A fixture whose element turns out to be itself isn't linked to itself.
    if (parent && parent != element)
        parent->element_person = element;
}

void PersonReader::element_person(Personality &person)
{
    uint16_t count;
    hex(count);
    // Kept for further_element_persons(), which comes later in the record and has no count of its
    // own.
    element_person_count = count;
    if (count)
        read_element_person(&person);
}

void PersonReader::further_element_persons(Personality &person)
{
    if (!since(FV_KESTO_EXTRA_INC))
        return;
    // Starts at 1, because element_person() has read the first one.
    for (int i = 1; i < element_person_count && more(); ++i)
        read_element_person(nullptr);
    // The flag is worked out from what the record held, whatever the stored options said.
    person.options2 &= ~HEAD_OPTIONS2_HAD_EXTRA;
    if (element_person_count)
        person.options2 |= HEAD_OPTIONS2_HAD_EXTRA;
}

// ---- The record ------------------------------------------------------------------------------------------

static void read_header(PersonReader &reader, PersonHeader &header, const char *stem)
{
    header_fields(reader, header);
    // Must come before the stem is made from the names, or a file without names would lose the
    // words of its stem.
    if (!header.manufacturer[0] && !header.short_name[0] && !header.mode[0])
        take_names_of_stem(header, QString::fromUtf8(stem ? stem : header.file_stem));
    if (reader.since(FV_KESTO_PER_NAME) || header.manufacturer[0])
        take_stem_of_names(header);
    // The caller's stem comes last, so that it wins over one made from the names.
    if (stem)
        strcpy(header.file_stem, stem_for_field(stem));
}

// In the library, one maker's fixtures are listed under two newer names.
static bool is_renamed_maker(const char *old_name, const char *new_name)
{
    // Works in one direction: a loaded fixture with the old name accepts the newer ones, but not
    // the reverse.
    return !strcasecmp(old_name, "Chauvet") &&
           (!strcasecmp(new_name, "Chauvet Pro") || !strcasecmp(new_name, "Chauvet DJ"));
}

// The channel count has to agree in every case: 20 channels are not replaced by 21, even under the
// same names. Beyond that, one match of stem, names or renamed maker is enough.
static bool may_replace(const Personality &target, const PersonHeader &header)
{
    if (target.channel_count != header.channel_count)
        return false;
    return !strcasecmp(target.file_stem, header.file_stem) ||
           (!strcasecmp(target.manufacturer, header.manufacturer) &&
            !strcasecmp(target.short_name, header.short_name) && !strcasecmp(target.mode, header.mode)) ||
           is_renamed_maker(target.manufacturer, header.manufacturer);
}

// Moves to the end of the record and tells whether it can be used. It has to run after the last
// field and before anything is derived.
bool PersonReader::finish()
{
    if (more())
        rf_skip_record(file);
    // A cut file is reported already. A record from another console may lack its last ';'.
    if (file && !rf_record_ended)
        return false;
    // A later damage text overwrites an earlier one, so a record gives one message at most.
    if (damage)
        rf_report_error(damage);
    return !damage;
}

// Reads everything behind the header. False when the record can't be used.
static bool read_body(PersonReader &reader, const PersonHeader &header, Personality &person)
{
    take_names(person, header);
    channel_list_fields(reader, person);
    other_fields(reader, person);
    if (!reader.finish())
        return false;

    // Bits that read_into carried over from the target have served upgrade_colour_options by now.
    // In records of this age only the bit set by further_element_persons may stay.
    if (!reader.since(FV_KESTO_VIS_INVERT))
        person.options2 &= HEAD_OPTIONS2_HAD_EXTRA;
    if (!person.change_count)
        person.change_count = 1;
    if (strchr(person.origin_stem, ','))
        person.origin_stem[0] = 0;
    index_ranges(person);
    pers_matrix_from_elements(&person);
    upgrade_person(person);
    // In older records number_elements assigns the element numbers, and element_count stays as it
    // was read.
    if (person.options & HEAD_OPTIONS_DUP && reader.since(FV_KESTO_DMX_OFFSET))
        person.element_count = uint16_t(pers_max_element_number(&person));
    // This is reported, but the record is accepted.
    if (!person.channel_count && !person.multi_patch_count) {
        const QString message =
            QStringLiteral("%1 %2 %3 no chans")
                .arg(QString::fromUtf8(person.manufacturer), QString::fromUtf8(person.short_name),
                     QString::fromUtf8(person.mode));
        rf_report_error(message.toUtf8().constData());
    }

    pers_after_read(&person);
    pers_refresh_derived(&person);
    if (!reader.since(FV_PERSON_PART_TYPES))
        pers_assign_part_roles(&person);
    return true;
}

// The loaded personality keeps its place: heads and other consoles know it by that.
static void replace_contents(Personality *target, Personality *source)
{
    // Swaps everything and then swaps back what belongs to the place in the list. With id 7 loaded
    // and id 12 in the file, target holds 12 after this line and 7 again below. Pointers to target
    // stay valid.
    std::swap(*target, *source);
    std::swap(target->next, source->next);
    std::swap(target->id, source->id);
    std::swap(target->use_count, source->use_count);
    std::swap(target->sync_state, source->sync_state);
    std::swap(target->pan_speed, source->pan_speed);
    std::swap(target->tilt_speed, source->tilt_speed);
    // After the swap source holds the old marks. They are kept, except that the personality is
    // complete now.
    target->marks = source->marks & ~PERSON_MARK_PARTIAL;
    free_person(source);
}

// Reads into a record outside the list, so a failed read leaves target as it was. Without a target
// the caller gets that record itself.
static Personality *read_into(PersonReader &reader, const PersonHeader &header, Personality *target)
{
    const PersonKeeper keeper(target);
    Personality *fresh = new_person(header.channel_count);
    if (!fresh)
        return nullptr;
    fresh->id = header.id;
    fresh->options2 = target ? target->options2 : 0; // see upgrade_colour_options
    if (!read_body(reader, header, *fresh)) {
        pers_free_fresh(fresh);
        return nullptr;
    }
    if (!target)
        return fresh;
    replace_contents(target, fresh);
    return target;
}

static Personality *read_added(PersonReader &reader, const PersonHeader &header, Personality *added)
{
    {
        // The inner scope ends the keeper before the personality is unloaded below.
        const PersonKeeper keeper(added);
        if (read_body(reader, header, *added))
            return added;
    }
    // It was in the list before its body was read, so a failure has to take it out again.
    pers_unload_one(added, false, true);
    return nullptr;
}

// Returns the personality now in use for this record, or null. The result may be one that was
// loaded before, so callers must not expect the id of the file.
Personality *pers_read(FILE *file, const PersonReadOptions &options)
{
    PersonReader reader(file, options);
    PersonHeader header = {};
    read_header(reader, header, options.stem);
    // The caller learns the file's id even if the record is refused afterwards.
    if (options.file_id)
        *options.file_id = header.id;
    if (options.check_id && (header.id == 0 || header.id > PERSON_MAX_ID)) {
        rf_report_error("Personality ID oor");
        return nullptr;
    }
    // The result isn't in the list and isn't announced here.
    if (options.fresh)
        return read_into(reader, header, nullptr);

    Personality *personality = options.replace;
    if (personality && sync_applying && !may_replace(*personality, header)) {
        // Undo or a master has another fixture there, or one of another size. Its heads' records follow.
        pers_unload_one(personality, false, true);
        personality = nullptr;
    }
    if (personality) {
        if (!may_replace(*personality, header)) {
            rf_report_error("Replace personality mismatch");
            return nullptr;
        }
        personality = read_into(reader, header, personality);
    } else {
        // A copy, because pers_add gets a pointer to it while header.id must remain the file's id
        // for the remapping below.
        uint16_t id = header.id;
        const bool added = pers_add(header.file_stem, &id, header.channel_count, options.check_id,
                                    &personality, options.keep_id);
        if (personality && personality->id == 1 && header.id != 1)
            generic_dimmer_file_id = header.id;
        if (added) {
            personality = read_added(reader, header, personality);
        } else if (personality) {
            // If the file says 12 and the fixture is loaded as 5, entry 12 becomes 5.
            if (header.id < std::size(person_id_remap))
                person_id_remap[header.id] = personality->id;
            // A complete personality is left alone: its body isn't read, and no change is marked
            // or announced.
            if (!(personality->marks & PERSON_MARK_PARTIAL) || !may_replace(*personality, header))
                return personality;
            // The personality was known only as the element of another fixture until now.
            personality = read_into(reader, header, personality);
        }
    }
    if (!personality)
        return nullptr;
    show_mark_changed(0);
    if (options.announce)
        sync_personality_changed(personality);
    head_controllers_update(personality);
    return personality;
}

// Reads no further than the header. The three buffers must have the size of the header's fields,
// and they are filled even if null is returned.
Personality *pers_find_loaded_by_header(FILE *file, char *manufacturer, char *short_name, char *mode)
{
    const PersonReadOptions options;
    PersonReader reader(file, options);
    PersonHeader header = {};
    read_header(reader, header, nullptr);
    memcpy(manufacturer, header.manufacturer, sizeof header.manufacturer);
    memcpy(short_name, header.short_name, sizeof header.short_name);
    memcpy(mode, header.mode, sizeof header.mode);
    // Unlike may_replace, this doesn't compare channel counts.
    for (Personality *personality = personalities; personality; personality = personality->next)
        if (!strcasecmp(personality->file_stem, header.file_stem) ||
            (!strcasecmp(personality->manufacturer, header.manufacturer) &&
             !strcasecmp(personality->short_name, header.short_name) &&
             !strcasecmp(personality->mode, header.mode)))
            return personality;
    return nullptr;
}
