#pragma once
// Changes of stage items that the plot and its dialogs ask for. Moves and turns go to the console, which owns
// the show; its answer moves the items here. Unknown ids change nothing.

#include <cstdint>

#include <QVector3D>

// `frame` is an ItemFrame. With children, what hangs on the item goes along.
void vis_move_item(uint32_t id, const QVector3D &delta, bool with_children, bool second_flag, int frame);
void vis_rotate_item(uint32_t id, const QVector3D &delta, bool with_children, int frame, bool second_flag);

uint32_t vis_add_object(int category, uint32_t code, const QVector3D &size); // its id, 0 = failed
void vis_delete_item(uint32_t id);
