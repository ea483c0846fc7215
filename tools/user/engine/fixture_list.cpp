// Lists the fixtures of a library, tells what the channels of one mean, and changes it.
//
//   fixture_list                                    everything in ./show/heads and its "heads.all"
//   fixture_list -d data/user moving spot           of another data directory, names with these words
//   fixture_list --show "Generic_Dimmer"            by its name in the library, or a ".hed" file
//   fixture_list --show spot.hed --set name="Spot 2" --set pan=630 --set 3.default=128 --save spot2.hed

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/library/attributes.h"
#include "tools/common/fixture_levels.h"

namespace
{

// ---- The library -----------------------------------------------------------------------------------------

int list_fixtures(const QStringList &words)
{
    // Counts only the fixtures that pass the filter, and that count also decides the exit code.
    int count = 0;
    for (int i = 0; i < headidx_count(); ++i) {
        const HeadIndexEntry &entry = *headidx_entry(i);
        // The names are joined so that each word may match a different one of them. Giving all
        // four to one arg call keeps a percent sign within a name from being taken for a place to
        // fill.
        const QString names =
            QString("%1 %2 %3 %4").arg(entry.manufacturer, entry.name, entry.mode, entry.alias);
        bool wanted = true;
        // Every word has to occur, in upper or lower case and also inside a longer word. Without
        // words, everything is wanted.
        for (const QString &word : words)
            wanted &= names.contains(word, Qt::CaseInsensitive);
        if (!wanted)
            continue;
        char path[PATH_FIELD_SIZE];
        headidx_entry_path(&entry, path, sizeof path);
        // An entry with no file at its own path is listed as packed.
        const char *place = QFileInfo(path).isFile() ? "file" : "packed";
        printf("%-20s %-20s %-20s %4d channels  %-7s  %s\n", entry.manufacturer, entry.name, entry.mode,
               entry.channel_count, place, entry.file_stem);
        ++count;
    }
    printf("%d fixtures\n", count);
    // Finding nothing is a failure only if words were given. An empty library listed without words
    // still ends with 0.
    return count || words.isEmpty() ? 0 : 1;
}

// ---- One fixture -----------------------------------------------------------------------------------------

const char *shape_name(uint32_t shape)
{
    for (const FixtureTypeName &type : fixture_type_names)
        if (type.shape == shape)
            return type.name;
    return "?";
}

void print_value(const char *name, uint16_t value)
{
    // The level is in the low byte and PERSON_VALUE_SET is a flag beside it, so a value set to 0
    // is printed and one never set is not.
    if (value & PERSON_VALUE_SET)
        printf("  %s %d", name, value & 0xff);
}

void print_range(const Personality &person, const PersonRange &range)
{
    // A linked range stands for a level on another channel and has its line to itself. That
    // channel is stored from 0 and shown from 1.
    if (range.flags & PERSON_RANGE_LINKED) {
        printf("        %3d-%-3d  as channel %d at %d\n", range.low, range.high, range.linked_channel + 1,
               range.linked_value);
        return;
    }
    int count;
    const int attribute = int(person.channels[range.channel].attribute);
    // What a range type means depends on the attribute of its channel, so the names are looked up
    // for that attribute.
    const RangeTypeName *types = attr_range_type_table(attribute, &count);
    const char *type = "";
    for (int i = 0; i < count; ++i)
        if (types[i].value && types[i].value == (range.flags & PERSON_RANGE_TYPE_MASK))
            type = types[i].name;
    printf("        %3d-%-3d  %-16s %-16s", range.low, range.high, range.name, type);
    // Without an icon the format has no place for the number, and printf ignores the extra
    // argument.
    printf(range.icon ? "icon %08x\n" : "\n", range.icon);
}

// Serves for the fixture and for the person of its elements, so the numbers start at 1 again for
// the latter.
void print_channels(const Personality &person)
{
    for (int i = 0; i < person.channel_count; ++i) {
        const PersonChannel &channel = person.channels[i];
        printf("  %3d  %-16s %-10s", i + 1, channel.name, attr_short_name(int(channel.attribute)));
        if (channel.type & (CHAN_16LO | CHAN_24BIT))
            printf("  fine");
        if (channel.element)
            printf("  element %d", channel.element);
        print_value("default", channel.default_value);
        print_value("located", channel.locate_value);
        printf("\n");
        // All channels share one array of ranges, and each owns a run of it: a first_range of 5
        // with a range_count of 3 means ranges 5, 6 and 7.
        for (int n = 0; n < channel.range_count; ++n)
            print_range(person, person.ranges[channel.first_range + n]);
    }
}

void print_fixture(const Personality &person)
{
    char code[PERSON_FEATURE_CODE_SIZE];
    pers_feature_code(&person, code);
    printf("%s %s, %s (%s)\n", person.manufacturer, person.full_name,
           person.mode[0] ? person.mode : "no mode", person.file_stem);
    printf("%s, %d channels, %s, colour %s, pan %d, tilt %d, beam %g to %g degrees, %g kg\n",
           shape_name(person.body.shape), pers_channel_count(&person), code, pers_colour_mix_text(&person),
           person.max_pan, person.max_tilt, double(person.zoom_min), double(person.zoom_max),
           double(person.body.weight));
    print_channels(person);
    // The elements share one person, so its channels are listed once and not for each element.
    if (person.element_person) {
        printf("%d elements, each %s %s:\n", person.element_count, person.element_person->manufacturer,
               person.element_person->short_name);
        print_channels(*person.element_person);
    }
    for (int i = 0; i < person.multi_patch_count; ++i) {
        const MultiPatch &part = person.multi_patch[i];
        printf("  %d x %s %s %s\n", part.repeat_count, part.manufacturer, part.short_name, part.mode);
    }
    // Palettes and macros are linked lists that end in null, unlike the counted arrays above.
    for (const Preset *preset = person.presets; preset; preset = preset->next)
        printf("  palette %s: %d channels\n", preset->name, preset->count);
    for (const PersonMacro *macro = person.macros; macro; macro = macro->next)
        printf("  macro %s: %d steps\n", macro->name, macro->step_count);
}

// ---- Changes ---------------------------------------------------------------------------------------------

bool set_text(Personality &person, const QString &key, const QString &value)
{
    // Each key goes with the field it fills and that field's size, which is the limit for the
    // copy. The name key fills short_name, while the heading of print_fixture shows full_name.
    const struct {
        const char *key;
        char *field;
        size_t size;
    } fields[] = {
        {"manufacturer", person.manufacturer, sizeof person.manufacturer},
        {"name", person.short_name, sizeof person.short_name},
        {"mode", person.mode, sizeof person.mode},
        {"full-name", person.full_name, sizeof person.full_name},
    };
    for (const auto &field : fields)
        if (key == field.key) {
            qstr_to_cbuf(value, field.field, field.size);
            return true;
        }
    // No error yet: change goes on to try the key as a channel, pan or tilt.
    return false;
}

// Levels must be whole numbers from 0 to 255, as they share their field with PERSON_VALUE_SET. The
// flag goes in with them, so default=0 counts as set. False leaves the channel as it was.
bool set_channel(PersonChannel &channel, const QString &key, const QString &value)
{
    bool is_number;
    const uint level = value.toUInt(&is_number);
    if (key == "name")
        qstr_to_cbuf(value, channel.name, sizeof channel.name);
    else if (key == "default" && is_number && level < 256)
        channel.default_value = uint16_t(PERSON_VALUE_SET | level);
    else if (key == "locate" && is_number && level < 256)
        channel.locate_value = uint16_t(PERSON_VALUE_SET | level);
    else
        return false;
    return true;
}

// "name=Spot 2", "pan=540" or, for channel 3, "3.default=128".
bool change(Personality &person, const QString &text)
{
    const QString key = text.section('=', 0, 0);
    // Takes all that follows the first equals sign, so name=A=B gives the name A=B.
    const QString value = text.section('=', 1);
    if (set_text(person, key, value))
        return true;
    // For 3.default this is 3. For pan it is 0, as that is no number, and the key falls through to
    // the end.
    const int channel = key.section('.', 0, 0).toInt();
    if (channel >= 1 && channel <= person.channel_count)
        return set_channel(person.channels[channel - 1], key.section('.', 1), value);
    bool is_number;
    // Fails on negative numbers, on those above 65535 and on text that is no number.
    const uint16_t number = value.toUShort(&is_number);
    if (!is_number || (key != "pan" && key != "tilt"))
        return false;
    (key == "pan" ? person.max_pan : person.max_tilt) = number;
    return true;
}

// Changes the fixture in memory, and writes it only if a target is given. Returns 1 if it can't be
// loaded or written and 2 for a change that can't be made.
int show_fixture(const QString &name, const QStringList &changes, const QString &target)
{
    Personality *person = load_fixture(name);
    if (!person) {
        fprintf(stderr, "%s: %s\n", qPrintable(name), rf_first_error[0] ? rf_first_error : "no such fixture");
        return 1;
    }
    // Applied in the order given, so a later change to the same field wins. The first that fails
    // ends it before anything is printed or saved.
    for (const QString &text : changes)
        if (!change(*person, text)) {
            fprintf(stderr, "Can't set %s\n", qPrintable(text));
            return 2;
        }
    print_fixture(*person);
    // What the check finds is only told, and does not stop the saving.
    if (pers_check(person) && person->error_bits)
        printf("The check finds: %s\n", pers_error_codes(person->error_bits));
    if (target.isEmpty())
        return 0;
    pers_no_recent = true;
    if (!pers_write_file(target.toUtf8().constData(), person)) {
        fprintf(stderr, "%s can't be written\n", qPrintable(target));
        return 1;
    }
    printf("Saved as %s\n", qPrintable(target));
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addPositionalArgument("words", "list only fixtures whose names hold them", "[WORD...]");
    parser.addOptions({
        {{"d", "data"}, "the data directory, instead of this folder", "FOLDER"},
        {{"s", "show"}, "show one fixture: a file, or its name in the library", "FIXTURE"},
        {"set", "change it: manufacturer, name, mode, full-name, pan, tilt, N.name, N.default, N.locate",
         "WHAT=VALUE"},
        {"save", "write it to this file", "FILE"},
    });
    parser.process(application);

    // Files are named from where the user stands, the library's folders from the data directory.
    const auto from_here = [](const QString &name) {
        // An empty name means that the option was not given, and has to stay empty to be
        // recognised later.
        return name.isEmpty() ? name : QFileInfo(name).absoluteFilePath();
    };
    // Made absolute before the working directory changes below. Afterwards a relative name would
    // point into the data directory.
    const QString target = from_here(parser.value("save"));
    QString fixture = parser.value("show");
    // Only the name of an existing file is made absolute. Anything else is left as it is, to be
    // looked up in the library.
    if (QFileInfo(fixture).isFile())
        fixture = from_here(fixture);
    // The second test runs after the change of directory, so it looks for show/heads inside the
    // data directory.
    if (!QDir::setCurrent(parser.isSet("data") ? parser.value("data") : ".") ||
        !QDir("show/heads").exists()) {
        fprintf(stderr, "No show/heads here. Name the data directory with --data.\n");
        return 2;
    }
    // Runs once the working directory is right, and before either branch below uses the library.
    headidx_generate_default();
    // Without --show the fixtures are listed, and --set and --save have no effect.
    return fixture.isEmpty() ? list_fixtures(parser.positionalArguments())
                             : show_fixture(fixture, parser.values("set"), target);
}
