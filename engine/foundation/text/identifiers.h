// IPv4 addresses as C texts, and UUIDs as records hold them.
#pragma once

#include <QUuid>
#include <cstdint>

// Each text is valid until this thread calls the same function again.
const char *ip_to_cstr(uint32_t address);    // the first octet in the lowest byte
const char *ip_to_cstr_be(uint32_t address); // the first octet in the highest byte
uint32_t ip_from_text(const char *text);     // as ip_to_cstr; all but digits and dots is ignored

// 16 bytes in the order of RFC 4122.
QUuid uuid_from_bytes(const uint8_t *bytes);
void uuid_to_bytes(const QUuid &uuid, uint8_t *bytes);
