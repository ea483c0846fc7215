// CITP messages as a client sends them.
#pragma once

#include <QByteArray>
#include <initializer_list>

#include "engine/foundation/wire/wire.h"

// `fields` are what follows the headers.
inline QByteArray clientMessage(const char *type, int minor, const QByteArray &fields,
                                const char *layer = "MSEX")
{
    // The length is given because the header contains zero bytes, at which a plain string would
    // end.
    QByteArray bytes = QByteArray("CITP\1\0\0\0\0\0\0\0\1\0\0\0", 16) + layer + '\1' + char(minor) + type;
    bytes += fields;
    // Bytes 8 to 11 hold the size of the whole message, so they are filled last. Four-letter layer
    // and type without fields make 26.
    put_le32(reinterpret_cast<uint8_t *>(bytes.data()) + 8, uint32_t(bytes.size()));
    return bytes;
}

inline QByteArray bytes(std::initializer_list<int> values)
{
    QByteArray result;
    for (const int value : values)
        result += char(value);
    return result;
}
