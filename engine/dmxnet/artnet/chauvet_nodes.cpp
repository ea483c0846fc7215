#include "engine/dmxnet/artnet/chauvet_nodes.h"

#include <QRegularExpression>
#include <QStringList>
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/text.h"

std::vector<ChauvetNode> chauvet_nodes;
char chauvet_user[64];
char chauvet_password[64];
char chauvet_password_addresses[1024];

bool chauvet_may_get_password(uint32_t ip)
{
    static const QRegularExpression separators("[\\s,]+");
    const QStringList addresses = QString(chauvet_password_addresses).split(separators);
    return addresses.contains(ip_to_qstring(ip));
}

int chauvet_add_node(uint32_t ip)
{
    const auto is_it = [ip](const ChauvetNode &node) { return node.address == ip; };
    if (std::any_of(chauvet_nodes.begin(), chauvet_nodes.end(), is_it))
        return 1;
    if (chauvet_nodes.size() >= CHAUVET_NODES_MAX)
        return 0;
    chauvet_nodes.push_back({.address = ip});
    return 1;
}

void chauvet_clear_nodes()
{
    chauvet_nodes.clear();
}

void chauvet_parse_status(ChauvetNode &node, const char *page)
{
    const char *list = strstr(page, "\"data\"");
    if (!list)
        return;
    // Reading starts behind the opening quote of "data": at the quote, csv_next_field would begin a quoted
    // field.
    int position = 2;
    int fields_read = 0;
    int value = 0; // stays when a field is no number
    const auto field = [&](int number) {
        char text[40] = "";
        for (; fields_read < number; ++fields_read)
            position = csv_next_field(list, position, text, sizeof text);
        sscanf(text, "%i", &value);
        return unsigned(value);
    };
    node.item5 = int16_t(field(5));
    node.item6 = int16_t(field(6));
    const unsigned major = field(7), minor = field(8) % 16, patch = field(9) % 16;
    node.version = uint16_t(major << 8 | minor << 4 | patch);
    node.item15 = uint16_t(field(15));
    node.item25 = uint16_t(field(25));
    node.flags |= CHAUVET_STATUS_READ;
}
