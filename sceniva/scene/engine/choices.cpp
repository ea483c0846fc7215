#include "sceniva/scene/engine/choices.h"

#include <QThreadPool>
#include <atomic>
#include <string>
#include <tuple>

#include "engine/comms/home.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/show_copy.h"
#include "sceniva/scene/engine/show_saving.h"

void vis_keep_choices(const char *absent_show)
{
    constexpr uint64_t ticks_between = 50; // a slider that is being dragged changes in every tick
    const VisSettings &view = setup_vis_settings;
    // A new show counts as a change, too: loading it has written the file, but an older text that waited for
    // the disk may have put the last show's name back.
    const auto now =
        std::make_tuple(std::string(chosen_port.name), chosen_port.ip, comms_target_ip, comms_home_ip,
                        view.plot_options, view.room_brightness, view.beam_brightness, view.report_options,
                        view.render_options, std::string(report_folder), window_geometry,
                        std::string(last_loaded_show), std::string(show_file_name));
    static auto kept = now;
    static std::atomic<bool> failed; // the last write failed: the disk may have room by now
    static uint64_t next_tick;
    if ((now == kept && !failed) || engine_tick < next_tick || file_writes_off || vis_copies_show() ||
        comms_state_flags & COMMS_STATE_RESYNC)
        return;
    kept = now;
    next_tick = engine_tick + ticks_between;
    vis_file_writer().start([path = datadir_file_path(status_file_name),
                             text = status_text(*last_loaded_show ? vis_show_to_open() : absent_show)] {
        failed = !replace_file(path, text);
    });
}
