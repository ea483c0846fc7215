// Messages of the followed console, from their type on. Behind the type of sync data stand only its records.
// The room is built of what they leave behind.

#include <QApplication>
#include <QTemporaryDir>
#include <cstdlib>

#include "engine/comms/comms.h"
#include "engine/comms/sync/applying.h"
#include "engine/show/settings/universes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"
#include "engine/show/settings/setup.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/link_peer.h"
#include "tests/support/source_tree.h"

// AddressSanitizer asks for this at its start. Leaks aren't reported, as objects such as the
// QApplication are made here with new and stay until the process ends.
extern "C" const char *__asan_default_options()
{
    return "detect_leaks=0";
}

static void start_small_engine()
{
    // QApplication keeps referring to argc and argv, so they have to live as long as it does.
    static int argc = 1;
    static char name[] = "fuzz", *argv[] = {name};
    // Qt reads this while the QApplication is made, so it has to be set before; no display is
    // needed then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    new QApplication(argc, argv);
    static const QTemporaryDir folder;
    static const QByteArray folder_name = folder.path().toUtf8();
    qputenv("HOME", folder_name);
    QDir(folder.path()).mkpath("show");
    datadir_use(folder.path());
    console_files_folder = folder_name;
    engine_set_universes(16);
    prog_memory_init();
    show_set_defaults();
    // One zeroed buffer serves under both names.
    dmx_input_buffer = dmx_second_buffer = new uint8_t[size_t(channel_count)]();
    vis_set_dmx_buffer(dmx_input_buffer);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr int inputs_a_show = 500;
    static int count;
    if (!count)
        start_small_engine();
    static LinkPeer &console = *new LinkPeer(0, "10.77.0.2"); // it outlasts the tables of the engine
    static const auto room = vis_room(0);
    // The show is loaded afresh at inputs 0, 500, 1000 and so on, so at most 499 earlier inputs
    // have worked on it.
    if (count++ % inputs_a_show == 0) {
        show_new(0);
        if (!show_load_file(source_path("data/user/show/demo.shw").toUtf8(), 0))
            abort();
        file_writes_off = 1;
    }
    // Byte 0 is the type of the message and byte 1 is skipped; the fields begin at byte 2 and may
    // be empty.
    if (size < 2 || size > 100000)
        return 0;
    // Set again for each input, because a message before it may have changed the link.
    show_data_sync_ip = console.ip;
    comms_state_flags |= COMMS_STATE_SYNCED;
    comms_links[console.link].peer_show = 0; // a changed hello would have the rest ignored
    const std::string fields(data + 2, data + size);
    // The id is hexadecimal text from the third character on: fields of "AB1F," give 0x1F = 31.
    // With fewer than two characters the pointer stops at the closing zero, and the id is 0.
    const auto id = uint32_t(strtoul(fields.c_str() + std::min<size_t>(2, fields.size()), nullptr, 16));
    console.tell(data[0] == COMMS_SYNC_DATA ? sync_data_message(id, uint32_t(count), fields)
                                            : CommsDraft(data[0]).raw(COMMS_HEADER_SIZE, fields));
    console.take();
    vis_poll_rooms();
    // Handles the queued Qt events now, so that they don't pile up for a later input.
    QCoreApplication::processEvents();
    return 0;
}
