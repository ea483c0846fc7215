#include "sceniva/scene/engine/choices.h"

#include <QThreadPool>
#include <string>
#include <tuple>

#include "engine/comms/comms.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/show_copy.h"
#include "sceniva/scene/engine/show_saving.h"

void vis_keep_choices(const char *absent_show)
{
    using Choices = std::tuple<std::string, uint32_t, uint32_t, uint32_t>;
    const Choices now = {chosen_port.name, chosen_port.ip, chosen_console_ip, comms_home_ip};
    static Choices kept = now;
    if (now == kept || file_writes_off || vis_copies_show() || comms_state_flags & COMMS_STATE_RESYNC)
        return; // a load writes them, too
    kept = now;
    vis_file_writer().start([path = datadir_file_path(status_file_name),
                             text = status_text(*last_loaded_show ? vis_show_to_open() : absent_show)] {
        replace_file(path, text);
    });
}
