// The show of a console also says which universes Sceniva listens to.
#include "engine/comms/comms.h"
#include "sceniva/scene/engine/lifecycle.h"

int comms_load_show()
{
    return vis_load_show_single() == SHOW_LOADED;
}
