#include "engine/showfile/records/reduce_templates.h"

#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

namespace
{

constexpr int PERSONALITY_IDS = 203;
constexpr int HEAD_OFFSETS = 128;

ReduceTemplate cue_reduce_templates[PERSONALITY_IDS][HEAD_OFFSETS];
// Templates with an older pass number count as empty, which is faster than clearing them for each record.
uint32_t pass = 1;

} // namespace

void reduce_templates_clear()
{
    ++pass;
}

ReduceTemplate *reduce_template_of(uint32_t channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record || record->head_offset >= HEAD_OFFSETS || record->personality->id >= PERSONALITY_IDS)
        return nullptr;
    ReduceTemplate &entry = cue_reduce_templates[record->personality->id][record->head_offset];
    if (entry.pass != pass)
        entry = {{}, {}, pass};
    return &entry;
}
