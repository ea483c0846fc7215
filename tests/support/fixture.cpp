/*
 * Builds a personality step by step through chained calls and can save it as a file. The object
 * owns the personality from construction to destruction. channel() appends, and range() and
 * linked() refer to the channel added last, so a channel has to come first.
 */
#include "tests/support/fixture.h"

#include "engine/personality/edit/edit.h"
#include "engine/personality/library/attributes.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"

#include <cstdio>

// The array's size is deduced from the field, so a longer text is cut to fit and stays terminated.
template <size_t size> static void set(char (&field)[size], const char *text)
{
    snprintf(field, size, "%s", text);
}

Fixture::Fixture(const char *manufacturer, const char *name, const char *mode) : person(alloc_person(0))
{
    set(person->manufacturer, manufacturer);
    set(person->short_name, name);
    set(person->mode, mode);
    set(person->full_name, name);
    // The stem is the file's name without its last four characters, so the names must be set
    // before this.
    const QString file = QString::fromUtf8(pers_hed_file_name(person));
    set(person->file_stem, file.left(file.size() - 4).toUtf8());
}

Fixture::~Fixture()
{
    free_person(person);
}

Fixture &Fixture::channel(const char *name, uint32_t attribute, uint32_t type, uint16_t element)
{
    pers_set_channel_count(person, person->channel_count + 1);
    // Taken after the count has changed, because growing may move the channels.
    PersonChannel &channel = person->channels[person->channel_count - 1];
    set(channel.name, name);
    channel.attribute = attribute;
    channel.type = type;
    channel.type2 = attr_channel_code(int(attribute));
    channel.element = element;
    // The last start address at which all channels still fit into 512: one channel gives 512, ten
    // give 503.
    person->start_max = uint16_t(513 - person->channel_count);
    pers_refresh_derived(person);
    return *this;
}

Fixture &Fixture::range(const char *name, int low, int high, uint32_t type, uint32_t icon)
{
    const int n = person->range_count;
    pers_insert_range(person, n);
    PersonRange &range = person->ranges[n];
    range = {};
    range.channel = uint16_t(person->channel_count - 1);
    range.low = uint8_t(low);
    range.high = uint8_t(high);
    range.flags = uint16_t(type);
    range.icon = icon;
    set(range.name, name);
    // The index is made from the ranges, so it follows once the new one is filled in.
    pers_index_ranges(person);
    return *this;
}

Fixture &Fixture::linked(const char *name, int low, int high, int other_channel, int value)
{
    range(name, low, high, PERSON_RANGE_LINKED);
    // range() has just appended this one, so it is the last.
    PersonRange &range = person->ranges[person->range_count - 1];
    range.linked_channel = uint16_t(other_channel);
    range.linked_value = uint8_t(value);
    return *this;
}

void Fixture::save() const
{
    const QString path = datadir_show_file("heads") + '/' + QString::fromUtf8(pers_hed_file_name(person));
    if (!pers_write_file(path.toUtf8(), person))
        qFatal("%s can't be written", qPrintable(path));
}
