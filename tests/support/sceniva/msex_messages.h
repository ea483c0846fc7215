// What media servers send, field by field as MSEX 1.`minor` describes it. It shares no code with Vendrel.
#pragma once

#include <QBuffer>
#include <QImage>
#include <QVector>

#include "tests/support/citp_messages.h"

namespace MsexScript
{

// Low byte first, so 0x0102 goes out as 02 01.
inline QByteArray u16(int value)
{
    return bytes({value, value >> 8});
}

// The low half goes first, and each half has its low byte first: 77 becomes 4D 00 00 00.
inline QByteArray u32(int value)
{
    return u16(value) + u16(value >> 16);
}

// The two bytes beyond the text are the terminating zero that utf16() guarantees, so "Clip" takes
// ten bytes and an empty text still takes two. The units keep the byte order of this computer,
// which has to be little-endian to agree with u16.
inline QByteArray ucs2(const QString &text)
{
    return QByteArray(reinterpret_cast<const char *>(text.utf16()), 2 * text.size() + 2);
}

// Counts are two bytes wide in 1.2 and one byte in the minors before it, where a value above 255
// doesn't fit.
inline QByteArray count(int minor, int value)
{
    return minor == 2 ? u16(value) : bytes({value});
}

// 1.0 names a library by one byte. Later minors give a path of four: the depth, here 1, then the
// number on that level and two unused levels. Library 3 is 03 or 01 03 00 00.
inline QByteArray libraryId(int minor, int number)
{
    return minor ? bytes({1, number, 0, 0}) : bytes({number});
}

// Empty before 1.2, so callers can add it without asking for the minor themselves.
inline QByteArray serial(int minor)
{
    return minor == 2 ? u32(77) : QByteArray();
}

// 36 characters that go out without a length or a terminating zero. serverInfo and frame send the
// same ones, so that a 1.2 frame names the server that announced itself.
inline const QByteArray UUID = "00112233-4455-6677-8899-aabbccddeeff";

inline QByteArray announcement(int port, const QByteArray &type, const QByteArray &name)
{
    // The terminating zeros are added one by one, because appending a literal to a QByteArray
    // leaves out its own.
    const QByteArray rest = "PLoc" + u16(port) + type + '\0' + name + '\0' + "Running" + '\0';
    // The size counts the whole message: 20 bytes from "CITP" to "PINF", then the rest. With the
    // type "MediaServer" and the name "A" the rest has 28 bytes, which makes 48.
    return "CITP" + bytes({1, 0, 0, 0}) + u32(20 + rest.size()) + u16(1) + u16(0) + "PINF" + rest;
}

inline QByteArray serverInfo(int minor, const QByteArray &layerSource)
{
    // The conditional parts here and below become empty for older minors, which leaves the common
    // fields in their order.
    QByteArray fields = (minor == 2 ? UUID : "") + ucs2("Scripted") + bytes({3, 1});
    // A count stands before each list: one version, one thumbnail format, two stream formats. The
    // format names are four characters each and have no separator, so a new one needs its count
    // raised too.
    if (minor == 2)
        fields += bytes({0, 1}) + u16(0x0102) + u16(1) + bytes({1}) + "JPEG" + bytes({2}) + "RGB8JPEG";
    // The 1 is the number of layers, so exactly one zero-terminated source follows.
    return clientMessage("SInf", minor, fields + bytes({1}) + layerSource + '\0');
}

struct Source {
    int id;
    QString name;
    int layer;
};
inline QByteArray sources(const QVector<Source> &list)
{
    // Two bytes of count, then the entries back to back. An empty list gives a valid message with
    // the count 0.
    QByteArray fields = u16(list.size());
    for (const Source &source : list)
        fields +=
            u16(source.id) + ucs2(source.name) + bytes({0, source.layer}) + u16(0) + u16(640) + u16(360);
    // Sent as 1.0 whatever minor the other messages use, hence no parameter for it.
    return clientMessage("VSrc", 0, fields);
}

inline QByteArray layerStatus(int minor, int layer, int position, int length)
{
    // Both forms mean element 4 of library 3: 01 01 03 00 00 04 in 1.2, and 03 04 before.
    const QByteArray medium = minor == 2 ? bytes({1}) + libraryId(2, 3) + bytes({4}) : bytes({3, 4});
    return clientMessage("LSta", minor,
                         bytes({1, layer, 0}) + medium + ucs2("Clip") + u32(position) + u32(length) +
                             bytes({25}) + u32(1));
}

// Library n has the levels from 10 n on.
inline QByteArray libraries(int minor, const QVector<int> &elementCounts)
{
    QByteArray fields = bytes({1}) + count(minor, elementCounts.size());
    // Both levels are single bytes, so n may go up to 24, which has 240 to 249; the next library
    // would pass 255. The count of sub-libraries, 0 here, exists from 1.1 on.
    for (int n = 0; n < elementCounts.size(); ++n)
        fields += libraryId(minor, n) + serial(minor) + bytes({10 * n, 10 * n + 9}) + ucs2("Library") +
                  (minor ? count(minor, 0) : "") + count(minor, elementCounts[n]);
    return clientMessage("ELIn", minor, fields);
}

// Element n has the levels from 5 n on.
inline QByteArray elements(int minor, int library, const QStringList &names)
{
    QByteArray fields = libraryId(minor, library) + count(minor, names.size());
    // Element 3 has the levels 15 to 19. They fit into a byte up to element 50, with 250 to 254.
    for (int n = 0; n < names.size(); ++n)
        fields += bytes({n}) + serial(minor) + bytes({5 * n, 5 * n + 4}) + ucs2(names[n]) + u32(1) + u32(2) +
                  u16(1280) + u16(720) + u32(250) + bytes({25});
    return clientMessage("MEIn", minor, fields);
}

// The format has to be exactly four characters, as no length goes with it. The data's size is sent
// in 16 bits, so more than 65535 bytes would give a wrong size.
inline QByteArray picture(const char *format, QSize size, const QByteArray &data)
{
    return format + u16(size.width()) + u16(size.height()) + u16(data.size()) + data;
}

// The message says 64 by 46 whatever size the picture in the data really has.
inline QByteArray thumbnail(int minor, int library, int element, const QByteArray &data)
{
    return clientMessage("EThn", minor,
                         bytes({1}) + libraryId(minor, library) + bytes({element}) +
                             picture("JPEG", {64, 46}, data));
}

inline QByteArray frame(int minor, int source, const char *format, QSize size, const QByteArray &data)
{
    return clientMessage("StFr", minor, (minor == 2 ? UUID : "") + u16(source) + picture(format, size, data));
}

inline QByteArray compressed(QSize size, const QColor &colour, const char *format)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(colour);
    QBuffer buffer;
    // The buffer isn't open yet; save opens it for writing. A format that Qt has no writer for
    // leaves the result empty.
    image.save(&buffer, format);
    return buffer.data();
}

// A view without a copy: the message has to outlive it and stay unchanged.
inline std::span<const uint8_t> span(const QByteArray &message)
{
    return {reinterpret_cast<const uint8_t *>(message.constData()), size_t(message.size())};
}

} // namespace MsexScript
