// TolvNet nodes: found, set up, upgraded, and their scenes fetched.

#include <iomanip>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/dmxnet/devices/tnet_snapshots.h"
#include "engine/dmxnet/sockets.h"
#include "tests/console/commands.h"

namespace
{

// Steers TolvNet nodes by their ids in the engine's device table. Nothing is polled until the
// nodes command sets this flag; after that poll_nodes polls in each tick, and the table fills as
// nodes answer, so the first listing may be short. The other commands, except add-node, look their
// node up with next_node, which reports an unknown id itself and gives null. They then only start
// the work in the engine, and nodes prints the status text that tells how it goes.
bool polls_nodes;

void poll_nodes()
{
    if (polls_nodes)
        tnet_poll();
}

void print_node(const TolvNetDevice &node)
{
    const uint32_t ip = node.ip;
    printf("%d \"%s\" %s %u.%u.%u.%u %s", node.id, node.name, tnet_model_name(&node), ip & 0xff,
           ip >> 8 & 0xff, ip >> 16 & 0xff, ip >> 24, node.flags & TD_ONLINE ? "online" : "away");
    // Each port is direction, protocol and universe: "oS3" is an sACN output on universe 3, "iA1"
    // an input on universe 1. Whatever isn't sACN shows as A.
    for (int k = 0; k < node.port_count; ++k) {
        const NetPort &port = node.ports[k];
        printf(" %c%c%d", tnet_port_is_output(port) ? 'o' : 'i', port.protocol == NET_PORT_SACN ? 'S' : 'A',
               port.universe);
    }
    printf("\n");
}

bool list_nodes(Words &)
{
    polls_nodes = true;
    for (const TolvNetDevice &node : tnet_device_table)
        if (node.flags & TD_USED)
            print_node(node);
    printf("%s\n", net_status_text);
    return true;
}

// Gives the entry in the table itself, not a copy, so the callers' changes reach the node. Entries
// without TD_USED are passed over, whatever id they hold.
TolvNetDevice *next_node(Words &words)
{
    int id = -1;
    words >> id;
    for (TolvNetDevice &node : tnet_device_table)
        if (node.flags & TD_USED && node.id == id)
            return &node;
    refuse("No such node; try nodes");
    return nullptr;
}

bool add_node(Words &words)
{
    int id = -1, mode = 0, product = 0;
    // hex applies only from the product on: "add-node 12 1 12" means node 12 and product 0x12,
    // which is 18. A product that is missing or unreadable stays or becomes 0 and is refused.
    words >> id >> mode >> std::hex >> product;
    return id >= 0 && product && tnet_add_device(id, mode, product);
}

bool set_node(Words &words)
{
    TolvNetDevice *node = next_node(words);
    int mode = 0, universe = 0;
    words >> mode >> universe;
    // The universe shares one argument with the flag that says how to count it.
    return node && tnet_configure_ports(node, TNET_START_ABSOLUTE | universe, mode, 0);
}

bool edit_node(Words &words)
{
    TolvNetDevice *node = next_node(words);
    std::string ip, name;
    words >> ip >> std::quoted(name);
    // tnet_edit_copy is shared by all edits, so it may be filled only after tnet_begin_edit has
    // accepted the node. The node itself changes with tnet_apply_edit.
    if (!node || !tnet_begin_edit(node))
        return false;
    tnet_edit_copy.ip = net_resolve(ip.c_str());
    // A name too long for the field is cut, and always ends in a zero.
    snprintf(tnet_edit_copy.name, TNET_NAME_FIELD, "%s", name.c_str());
    return tnet_apply_edit(node);
}

bool upgrade_node(Words &words)
{
    const TolvNetDevice *node = next_node(words);
    int version = 0;
    words >> version;
    // The file for the node's product has to be loaded before the first step. If either fails, the
    // engine's status text becomes the reason for the refusal.
    return node && ((tnet_firmware_load_for(node->product, version) && tnet_firmware_step(node)) ||
                    refuse(net_status_text));
}

bool fetch_scenes(Words &words)
{
    TolvNetDevice *node = next_node(words);
    // The playbacks are the console's side in both directions: here the scenes land on them, in
    // send_scenes they come from them.
    return node && tnet_retrieve_snapshots(node, TNET_SOURCE_PLAYBACKS);
}

bool send_scenes(Words &words)
{
    TolvNetDevice *node = next_node(words);
    return node && tnet_send_snapshots(node, TNET_SOURCE_PLAYBACKS);
}

const ConsoleCommands node_commands({
    {"nodes", "", "looks for TolvNet nodes from now on; lists them, and how the last work on them goes",
     list_nodes},
    {"add-node", "ID MODE PRODUCT", "one that comes later; the product is hexadecimal", add_node},
    {"set-node", "ID MODE UNIVERSE", "its ports: 1 sACN out, 2 Art-Net out, 3 and 4 in", set_node},
    {"edit-node", "ID IP NAME", "its address and its name", edit_node},
    {"upgrade-node", "ID VERSION", "with a file of the folder firmware", upgrade_node},
    {"fetch-scenes", "ID", "onto the first ten playbacks", fetch_scenes},
    {"send-scenes", "ID", "from there", send_scenes},
});
// Ticks run with --offline too, so it is polls_nodes that keeps this quiet until nodes is called.
const ConsoleTick node_tick(poll_nodes);

} // namespace
