#include "engine/showfile/records/marker_records.h"

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/services/audio/audio_manager.h"
#include "engine/foundation/records/field_codec.h"

namespace
{

enum SetKind : uint8_t { SET_OF_STACK = 1, SET_OF_AUDIO = 2 };
constexpr int MARKER_TYPES = 5;

void text_field(FieldWriter &fields, const QString &text)
{
    fields.text_block(text.toUtf8());
}

void text_field(FieldReader &fields, QString &text)
{
    char read[rf_field_size];
    fields.text(read);
    text = QString::fromUtf8(read);
}

template <typename Fields, typename Colour> void colour_field(Fields &fields, Colour &colour)
{
    QRgb rgb = Fields::reading ? 0 : colour.rgb();
    fields.shortest_hex(rgb);
    if constexpr (Fields::reading)
        colour = QColor(rgb);
}

// ---- Markers ----

int field_count(const Marker &marker)
{
    static constexpr int counts[MARKER_TYPES] = {4, 1, 3, 5, 5};
    return marker.type < MARKER_TYPES ? counts[marker.type] : 0;
}

template <typename Fields, typename MarkerOrConst>
void named_fields(Fields &fields, MarkerOrConst &marker, FieldCount &count)
{
    if (count.next())
        colour_field(fields, marker.colour);
    if (count.next())
        text_field(fields, marker.name);
    if (count.next())
        colour_field(fields, marker.colour2);
}

template <typename Fields, typename MarkerOrConst>
void marker_fields(Fields &fields, MarkerOrConst &marker, FieldCount &count)
{
    if (count.next())
        fields.shortest_hex(marker.time);
    if (marker.type == 0)
        named_fields(fields, marker, count);
    if (marker.type == 2) {
        int32_t flag = marker.flag;
        if (count.next())
            fields.number(flag);
        if constexpr (Fields::reading)
            marker.flag = flag;
        if (count.next())
            fields.number(marker.value);
    }
    if (marker.type >= 3 && count.next())
        fields.shortest_hex(marker.value2);
    if (marker.type == 3)
        named_fields(fields, marker, count);
    if (marker.type == 4) {
        if (count.next())
            fields.number(marker.value);
        if (count.next())
            colour_field(fields, marker.colour);
        if (count.next())
            fields.shortest_hex(marker.index);
    }
}

void write_markers(FieldWriter &fields, const QMap<uint16_t, Marker> &markers)
{
    fields.hex(uint16_t(markers.size()), 2);
    fields.line_end();
    for (auto marker = markers.begin(); marker != markers.end(); ++marker) {
        FieldCount count(field_count(*marker));
        fields.shortest_hex(marker.key());
        fields.shortest_hex(marker->type);
        fields.number(field_count(*marker));
        marker_fields(fields, *marker, count);
        fields.line_end();
    }
}

void read_markers(FieldReader &fields, MarkerSet &set)
{
    set.clearMarkers();
    uint16_t markers = 0;
    fields.hex(markers);
    for (int i = 0; i < markers && fields.more(); ++i) {
        Marker marker;
        uint16_t key = 0;
        int32_t stored = 0;
        fields.hex(key);
        fields.hex(marker.type);
        fields.number(stored);
        FieldCount count(stored);
        const bool known = marker.type >= 0 && marker.type < MARKER_TYPES;
        if (known)
            marker_fields(fields, marker, count);
        count.skip_rest(fields);
        if (marker.type == 4) {
            key = uint16_t(i);
            marker.index = uint32_t(i);
        }
        if (known)
            set.setMarker(key, marker);
    }
}

// ---- Marker sets ----

template <typename Set> bool same_binding(const Set *a, const Set *b)
{
    return a->isCueStackSet() == b->isCueStackSet() && a->cueStack() == b->cueStack() &&
           a->audioId() == b->audioId();
}

MarkerSet *read_binding(FieldReader &fields)
{
    uint8_t kind = 0;
    fields.hex(kind);
    if (kind == SET_OF_STACK) {
        uint16_t stack = 0;
        fields.hex(stack);
        return new MarkerSet(stack);
    }
    if (kind != SET_OF_AUDIO)
        return nullptr;
    QString uuid;
    text_field(fields, uuid);
    return new MarkerSet(QUuid(uuid));
}

void read_set_fields(FieldReader &fields, MarkerSet &set)
{
    QString name;
    QColor colour;
    int32_t flag_a = 0, flag_b = 0;
    text_field(fields, name);
    colour_field(fields, colour);
    fields.number(flag_a);
    fields.number(flag_b);
    set.setName(name);
    set.setColour(colour);
    set.setFlagA(flag_a);
    set.setFlagB(flag_b);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(set.change_count);
    set.change_count = std::max(set.change_count, 1u);
    read_markers(fields, set);
}

} // namespace

MarkerSet *show_read_marker_set(FILE *file, int replace)
{
    FieldReader fields(file);
    MarkerSet *read = read_binding(fields);
    if (!read)
        return nullptr;
    uint16_t id = 0;
    fields.hex(id);
    if (id < 1 || id > MARKER_SET_MAX) {
        delete read;
        return nullptr;
    }
    MarkerSet *&slot = marker_set_table[id];
    if (slot && !replace && same_binding(slot, read)) {
        delete read;
    } else {
        delete slot;
        slot = read;
        slot->setId(id);
    }
    read_set_fields(fields, *slot);
    return slot;
}

int show_read_markers(FILE *file, MarkerSet *set)
{
    FieldReader fields(file);
    read_markers(fields, *set);
    return 1;
}

int show_write_marker_set(FILE *file, const MarkerSet *set)
{
    if (!set)
        return 0;
    FieldWriter fields(file);
    fields.put("k,");
    fields.shortest_hex(uint8_t(set->isCueStackSet() ? SET_OF_STACK : SET_OF_AUDIO));
    if (set->isCueStackSet())
        fields.hex(uint16_t(set->cueStack()));
    else
        text_field(fields, set->audioId().toString());
    fields.hex(uint16_t(set->id()), 2);
    text_field(fields, set->name());
    fields.hex(set->colour().rgb());
    fields.number(int32_t(set->flagA()));
    fields.number(int32_t(set->flagB()));
    fields.hex(set->change_count, 4);
    write_markers(fields, set->markers());
    fields.end_record();
    return 1;
}

int show_write_markers(FILE *file, const QMap<uint16_t, Marker> &markers)
{
    FieldWriter fields(file);
    write_markers(fields, markers);
    return 1;
}

int show_write_marker_sets(FILE *file)
{
    for (int id = 1; id <= MARKER_SET_MAX; ++id)
        show_write_marker_set(file, marker_set_table[id]);
    return 1;
}

// ---- Audio files ----

int show_read_metadata(FILE *)
{
    return 1;
}

int show_write_metadata(FILE *file, const AudioMetadata &item)
{
    if (item.uuid().isNull())
        return 0;
    FieldWriter fields(file);
    fields.put("m,");
    text_field(fields, item.uuid().toString());
    text_field(fields, item.fileName());
    text_field(fields, item.title());
    text_field(fields, item.artist());
    fields.hex(uint16_t(item.flags()));
    fields.shortest_hex(item.beats().size());
    for (const QString &beat : item.beats())
        text_field(fields, beat);
    fields.hex(uint16_t(item.changeCount()));
    fields.end_record();
    return 1;
}

int show_write_metadata_all(FILE *file)
{
    if (const AudioManager *manager = audio_manager())
        for (const auto &item : manager->items())
            show_write_metadata(file, *item);
    return 1;
}
