// What consoles ask of Sceniva's views.
#include "sceniva/enginebuild/comms_handlers.h"

#include "engine/comms/comms.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/settings/universes.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/hooks.h"

void comms_choose_buffers()
{
    // With the flag set, the views show the second buffer and the preview shows the input. Without
    // it the views show the input, and the preview has no buffer.
    const bool second = vis_view_flags & VIS_VIEW_SECOND_BUFFER;
    vis_set_dmx_buffer(second ? dmx_second_buffer : dmx_input_buffer);
    vis_set_preview_dmx_buffer(second ? dmx_input_buffer : nullptr);
}

int comms_on_view_state(int, const CommsMessage &message)
{
    constexpr int visualiser_window = 3;
    // The window is refreshed only for a new projection, not for each message.
    if (vis_projection != message.u32(12)) {
        vis_projection = message.u32(12);
        host_refresh_window(visualiser_window);
    }
    vis_view_flags = message.u16(40);
    vis_source = message.u16(42);
    // Must follow the new vis_view_flags, from which it chooses.
    comms_choose_buffers();
    return 1;
}

int comms_on_snapshot_request(int, const CommsMessage &message)
{
    return vis_snapshot_request(message.u32(12), message.u16(16));
}

int comms_on_focus_line(int, const CommsMessage &message)
{
    // Six reals of four bytes fill bytes 16 to 39. If one is infinite or not a number, the line
    // stays as it was and 0 is returned.
    return message.reals_are_finite(16, 6) &&
           vis_focus_line_from_console({message.u32(12), message.real(16), message.real(20), message.real(24),
                                        message.real(28), message.real(32), message.real(36),
                                        message.u16(10)});
}

int comms_rx_file_changed(uint32_t icon_id)
{
    icon_get(icon_id);
    host_programmer_notice();
    return 1;
}
