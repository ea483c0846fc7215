// The tables that hold a show. Each is declared in the header of the folder whose records it holds; stage
// items stand with their list in engine/patch/items.
#include "engine/cues/cues.h"
#include "engine/cues/fx.h"
#include "engine/cues/markers.h"
#include "engine/cues/stacks.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/curves.h"
#include "engine/personality/personality.h"
#include "engine/programmer/macros.h"
#include "engine/showfile/views.h"

// The + 1 makes the highest id a valid index. As globals, the pointers start as null, which marks
// an empty slot.
Scene *cue_table[CUE_MAX + 1];
CueStack *stack_table[STACK_MAX + 1];
FxRecord *fx_table[FX_MAX + 1];
Wave *wave_list;
MarkerSet *marker_set_table[MARKER_SET_MAX + 1];
// Pages are held by value, so a slot has a page without any allocation.
Page page_table[PAGE_MAX + 1];
// Wings start on page 1. If WING_COUNT grows, add to the list: elements left out would start at 0.
uint16_t wing_pages[WING_COUNT] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
uint16_t page_set;
uint16_t page_sets[PAGE_SETS];

Palette *palette_tables[PALETTE_TYPES][PALETTE_SLOTS];
// Same two indices as palette_tables. The references lie outside the palette, so free_palette
// leaves them in place.
std::vector<uint32_t> palette_cue_refs[PALETTE_TYPES][PALETTE_SLOTS];
Group *group_table[GROUP_MAX + 1];
Grid *grid_table[GRID_MAX + 1];
// A lock belongs to the slot, not to the grid in it, so it exists even while the slot is empty.
QReadWriteLock grid_locks[GRID_MAX + 1];

Bitmap *bitmap_table[BITMAP_MAX + 1];
char *text_table[TEXT_MAX + 1];
// A text is a bare string with no room for a change count, so the count stands beside it under the
// same index.
uint32_t text_change_counts[TEXT_MAX + 1];
View *view_table[VIEW_MAX + 1];
KeyMacro *key_macro_table[KEY_MACRO_MAX + 1];
ExecGrid *exec_grid_table[EXEC_GRID_MAX + 1];
Automation *automation_list;
SceneZone scene_zones[SCENE_ZONES + 1];
uint16_t macro_recording;
Curve *curve_table[USER_CURVES + 1];
Personality *personalities;
