/*
 * Reads and writes stored FX as 'X' records: settings, heads, type names and, where there is one,
 * the scene embedded in the record. Reading collects the first fields in a draft and a vector,
 * because alloc_fx needs the final counts. The new FX then goes into fx_table, and the remaining
 * fields are read straight into it.
 */
#include "engine/showfile/records/fx_record.h"

#include <vector>

#include "engine/show/cues/fx.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/foundation/records/field_codec.h"

namespace
{

constexpr uint32_t largest_type_count = 201;

template <typename Fields, typename Head> void head_fields(Fields &fields, Head &head)
{
    fields.shortest_hex(head.channel);
    fields.hex(head.type);
    fields.hex(head.attribute);
    fields.line_end();
}

// Drops heads whose type isn't below `type_count`, so the result can be shorter than `count`: with
// two types, heads of types 0, 5 and 1 give two heads. The vector grows only with what is read, so
// a huge count in a damaged record reserves nothing.
std::vector<FxHead> read_heads(FieldReader &fields, uint32_t count, uint32_t type_count)
{
    std::vector<FxHead> heads;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        FxHead head = {};
        head_fields(fields, head);
        if (head.type < type_count)
            heads.push_back(head);
    }
    return heads;
}

// The cue that holds the FX's contents and the FX name each other.
void bind_cue(FxRecord &fx, uint16_t cue)
{
    // Cue 0 means none. The cue must already be in cue_table at this point, or no link is made in
    // either direction.
    if (cue < 1 || cue > CUE_MAX || !cue_table[cue])
        return;
    fx.cue = cue;
    cue_table[cue]->owner_fx = fx.id;
}

// Frees the FX that had this id; the table holds the new one from here on.
void store(FxRecord *fx)
{
    free_fx(fx_table[fx->id]);
    fx_table[fx->id] = fx;
}

} // namespace

int show_read_fx(FILE *file, const uint16_t *waves, int replace)
{
    FieldReader fields(file);
    FxRecord draft = {};
    fields.hex(draft.id);
    if (!draft.id)
        return 1;
    if (draft.id > FX_MAX)
        return 0;
    if (fx_table[draft.id] && !replace) {
        rf_report_error("FX already allocated");
        return 0;
    }
    uint16_t cue = 0;
    uint32_t head_count = 0, type_count = 0;
    fields.text(draft.name);
    fields.hex(cue);
    fields.hex(draft.word);
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(draft.icon);
    // Files before this version leave both counts at 0, which gives an FX without heads or types.
    if (fields.since(FV_KESTO_FX_LIBRARY)) {
        fields.hex(head_count);
        fields.hex(type_count);
    }
    if (type_count > largest_type_count)
        return 0;

    const std::vector<FxHead> heads = read_heads(fields, head_count, type_count);
    FxRecord *fx = alloc_fx(draft.id, uint32_t(heads.size()), type_count);
    if (!fx)
        return 1;
    std::copy(heads.begin(), heads.end(), fx->heads);
    std::copy(std::begin(draft.name), std::end(draft.name), fx->name);
    fx->word = draft.word;
    fx->icon = draft.icon;
    // Stored before the scene is read, so an unreadable scene still leaves the FX with its
    // settings, heads and type names.
    store(fx);
    bind_cue(*fx, cue);
    if (fields.since(FV_KESTO_FX_LIBRARY)) {
        for (uint32_t i = 0; i < type_count; ++i)
            fields.text(fx->types[i].name);
        uint16_t has_scene = 0;
        fields.hex(has_scene);
        if (has_scene) {
            fx->scene = show_read_cue(file, /*embedded=*/1, waves, /*replace=*/0);
            if (!fx->scene)
                return 1; // the end of a scene that can't be read is unknown, and so are the fields behind it
            fx->scene->owner_fx = fx->id;
        }
    }
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(fx->change_count);
    fx->change_count = std::max(fx->change_count, 1u);
    return 1;
}

int show_write_fx(FILE *file, int id, int for_library)
{
    const FxRecord *fx = id >= 0 && id <= FX_MAX ? fx_table[id] : nullptr;
    if (!fx)
        return 1;
    FieldWriter fields(file);
    // Heads and types are written only for an FX that has a scene; otherwise both counts are 0.
    const uint32_t heads = fx->scene ? fx->head_count : 0;
    const uint32_t types = fx->scene ? fx->type_count : 0;
    fields.put("X,");
    fields.hex(fx->id);
    fields.text(fx->name);
    // A library entry names no cue. The conditional yields an int, so the cast brings back the
    // 16-bit type that the reader uses for this field.
    fields.hex(uint16_t(for_library ? 0 : fx->cue));
    fields.hex(fx->word);
    fields.hex(fx->icon);
    fields.shortest_hex(heads);
    fields.shortest_hex(types);
    fields.line_end();
    for (uint32_t i = 0; i < heads; ++i)
        head_fields(fields, fx->heads[i]);
    for (uint32_t i = 0; i < types; ++i) {
        fields.text(fx->types[i].name);
        fields.line_end();
    }
    const bool with_scene = fx->scene && !(fx->scene->flags & CHANGE_NEVER_SAVED);
    fields.hex(uint16_t(with_scene));
    if (with_scene) {
        // The scene goes to `file` directly, past this writer, so what the writer still holds must
        // go out first.
        fields.flush();
        show_write_scene(file, fx->scene, SCENE_INSIDE);
    }
    fields.line_end();
    fields.hex(fx->change_count);
    fields.end_record();
    return 1;
}

int show_write_all_fx(FILE *file)
{
    for (int id = 0; id <= FX_MAX; ++id)
        show_write_fx(file, id, 0);
    return 1;
}
