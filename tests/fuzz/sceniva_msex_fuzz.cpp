// One message of a media server, by its connection and as a datagram.

#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/client.h"
#include "tests/support/sceniva/msex_messages.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    // The first part of the address is in the lowest byte, so this is 10.0.0.2.
    constexpr uint32_t address = 0x0200000A;
    static const QByteArray sources =
        MsexScript::sources({{7, "Output", 255}, {0, "Layer", 0}, {1, "Layer", 1}});
    // Drops Qt's own messages, which would flood the output.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    int slot = 0;
    for (const int type : {MEDIA_TYPE_MSEX, MEDIA_TYPE_ONE_OUTPUT, MEDIA_TYPE_ONE_OUTPUT}) {
        media_set_next_slot(slot);
        media_server_add(type, "", address, 40, 0, MEDIA_ENABLED | MEDIA_REQUEST_WANTED, 0);
        // The sources come first, so that the input meets a server that has already been told of
        // its output and layers.
        msex_handle_message(slot, MsexScript::span(sources));
        msex_handle_message(slot, {data, size});
        media_entry_update(slot++, MEDIA_OUTPUT, 0);
    }
    // By now all three servers stand at the address that the datagram comes from.
    citp_receive_datagram(address, {data, size});
    return 0;
}
