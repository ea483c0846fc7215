// The show of a console also says which universes Sceniva listens to.
#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "sceniva/enginebuild/comms_handlers.h"
#include "sceniva/scene/engine/lifecycle.h"

int comms_load_show()
{
    const int result = vis_load_show_single();
    comms_choose_buffers(); // loading the show has set up the inputs, which resets the buffers
    return result == SHOW_LOADED;
}
