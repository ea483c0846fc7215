// What Sceniva does when the show's settings change.
#include "engine/foundation/host/host.h"
#include "sceniva/scene/engine/settings.h"

static const bool connected = (
    host_show_settings_changed = [](int) { return vis_settings_reset(); }, true);
