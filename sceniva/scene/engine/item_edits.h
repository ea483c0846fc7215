#pragma once
// Changes of stage items that the plot and its dialogs ask for. Moves and turns go to the console, which owns
// the show; its answer moves the items here. Unknown ids change nothing.

#include <cstdint>
#include <span>

#include <QVector3D>

// Raised with each edit by the user, whichever window it is made in, but once for a whole drag in the plot:
// so that undo takes back the last edit or nothing.
extern uint32_t vis_edit_count;

// `frame` is an ItemFrame. With children, what hangs on the item goes along.
void vis_move_item(uint32_t id, const QVector3D &delta, bool with_children, bool second_flag, int frame);
void vis_rotate_item(uint32_t id, const QVector3D &delta, bool with_children, int frame, bool second_flag);

void vis_choose_item_id(); // before an item is added

// The functions below change the items here at once, and tell the console. A size is width, height, length.
constexpr int OBJECT_SIZE_MAX = 1000; // metres
bool vis_object_size_valid(const QVector3D &size);
uint32_t vis_add_object(int category, uint32_t code, const QVector3D &size); // its id, 0 = failed
void vis_delete_item(uint32_t id); // what hung on it stays, unattached

// A hang type is a value of item_hang_positions.
void vis_fit_heads(std::span<const uint32_t> ids, uint32_t object_id, uint32_t hang_type); // evenly along it
void vis_set_hang_type(uint32_t id, uint32_t hang_type); // keeps its place along what it hangs on
