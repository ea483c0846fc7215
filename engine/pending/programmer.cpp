// The harmless least of selection calls that aren't built yet.

#include "engine/programmer/selection.h"

void sel_subselect_set_mode(int mode)
{
    sub_selection.order_mode = uint16_t(mode);
}

void sel_subselect_step() {}
