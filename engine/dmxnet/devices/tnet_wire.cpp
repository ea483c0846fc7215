#include "engine/dmxnet/devices/tnet_wire.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include <QRandomGenerator>

#include "engine/dmxnet/scramble.h"

namespace
{

constexpr char MAGIC[4] = {'Z', 'R', 'C', 'P'};
constexpr int PROTOCOL_VERSION = 2;
enum HeaderField { AT_NONCE = 0, AT_MAGIC = 4, AT_OPCODE = 8, AT_VERSION = 10, AT_LENGTH = 12 };

enum PortField {
    PORT_NUMBER = 0,
    PORT_DIRECTION = 1,
    PORT_DEVICE_BYTE = 2,
    PORT_PROTOCOL = 3,
    PORT_A = 4,
    PORT_B = 6,
    PORT_C = 8,
    PORT_D = 10,
    PORT_LIVE_1 = 12,
    PORT_LIVE_2 = 16,
    PORT_UNIVERSE = 20,
    PORT_E = 22,
    PORT_FLAGS = 24,
    PORT_NAME = 28,
};
constexpr uint8_t WIRE_OUTPUT_3 = 3;
constexpr uint8_t PORT_KEPT_FLAGS = 0x1;

} // namespace

void tnet_seal_frame(uint8_t *frame, int opcode, int length)
{
    memset(frame, 0, TNET_HEADER_SIZE);
    put_le16(frame + AT_NONCE, QRandomGenerator::global()->bounded(UINT16_MAX));
    memcpy(frame + AT_MAGIC, MAGIC, sizeof MAGIC);
    put_le16(frame + AT_OPCODE, opcode);
    put_le16(frame + AT_VERSION, PROTOCOL_VERSION);
    put_le16(frame + AT_LENGTH, length);
    net_scramble_words(frame, TNET_HEADER_SIZE + length);
}

bool tnet_open_frame(uint8_t *datagram, int length, uint32_t source, TolvNetFrame *frame)
{
    tnet_unscramble(datagram, length);
    memset(datagram + length, 0, size_t(TNET_DATAGRAM_MAX - length));
    *frame = {source, get_le16(datagram + AT_OPCODE), datagram + TNET_HEADER_SIZE, length - TNET_HEADER_SIZE};
    return length >= TNET_HEADER_SIZE && !memcmp(datagram + AT_MAGIC, MAGIC, sizeof MAGIC);
}

void tnet_unscramble(void *data, int length)
{
    constexpr uint16_t seed = 0xC6A1, mix = 0x3B75, step = 0x2E09;
    uint16_t key = seed;
    for (int i = 0; i < length / 2; ++i) {
        uint8_t *at = static_cast<uint8_t *>(data) + 2 * i;
        const uint16_t sent = get_le16(at);
        put_le16(at, sent ^ key);
        key = uint16_t(std::rotl(uint16_t(sent ^ mix), i % 13 + 1) - step);
    }
}

uint16_t tnet_check_value(const uint8_t *session)
{
    static constexpr uint8_t table[TNET_SESSION_SIZE] = {0x3D, 0xA7, 0x52, 0xE9, 0x1C, 0x86, 0x6B, 0xF0,
                                                         0x95, 0x2E, 0xC4, 0x79, 0x0B, 0xD8, 0x47, 0xB2};
    const int turn = session[3];
    uint16_t value = 0;
    for (int i = 0; i < TNET_SESSION_SIZE; i += 2) {
        const int high = session[i] ^ table[(i + turn) % TNET_SESSION_SIZE];
        const int low = session[i + 1] ^ table[(i + 1 + turn) % TNET_SESSION_SIZE];
        value = uint16_t(std::rotl(value, 3) + high * 256 + low);
    }
    return value;
}

void tnet_write_port(uint8_t *record, const NetPort &port)
{
    memset(record, 0, TNET_PORT_RECORD_SIZE);
    record[PORT_NUMBER] = port.number;
    record[PORT_DIRECTION] = port.direction == NET_PORT_OUTPUT_3 ? WIRE_OUTPUT_3 : port.direction;
    record[PORT_DEVICE_BYTE] = port.device_byte;
    record[PORT_PROTOCOL] = port.protocol;
    put_le16(record + PORT_A, port.param_a);
    put_le16(record + PORT_B, port.param_b);
    put_le16(record + PORT_C, port.param_c);
    put_le16(record + PORT_D, port.param_d);
    put_le16(record + PORT_UNIVERSE, port.universe);
    put_le16(record + PORT_E, port.param_e);
    tnet_write_text(record + PORT_NAME, sizeof port.name, port.name);
}

NetPort tnet_read_port(const uint8_t *record)
{
    NetPort port = {};
    port.number = record[PORT_NUMBER];
    port.direction =
        record[PORT_DIRECTION] == WIRE_OUTPUT_3 ? uint8_t(NET_PORT_OUTPUT_3) : record[PORT_DIRECTION];
    port.device_byte = record[PORT_DEVICE_BYTE];
    port.protocol = record[PORT_PROTOCOL];
    port.param_a = get_le16(record + PORT_A);
    port.param_b = get_le16(record + PORT_B);
    port.param_c = get_le16(record + PORT_C);
    port.param_d = get_le16(record + PORT_D);
    port.live1 = get_le32(record + PORT_LIVE_1);
    port.live2 = get_le32(record + PORT_LIVE_2);
    port.universe = get_le16(record + PORT_UNIVERSE);
    port.param_e = get_le16(record + PORT_E);
    port.flags = record[PORT_FLAGS] & PORT_KEPT_FLAGS;
    tnet_read_text(port.name, sizeof port.name, record + PORT_NAME);
    return port;
}

void tnet_read_text(char *text, int size, const uint8_t *field)
{
    std::fill_n(text, size, 0);
    std::copy(field, std::find(field, field + size - 1, 0), text);
}

void tnet_write_text(uint8_t *field, int size, const char *text)
{
    memcpy(field, text, strnlen(text, size_t(size - 1)));
}
