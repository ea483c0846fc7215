/*
 * Reads a monitor's EDID through a loop of requests and answers. askForNext asks for the data at
 * the offset received, receiveData stores the answer and starts the pause, and the end of the
 * pause asks again. Once 128 bytes have come, decode parses them and announces the sorted modes.
 */
#include "media/src/shell/monitor/edid_getter.h"

#include "engine/foundation/host/logger.h"
#include "media/src/shell/monitor/hex_dump.h"

#include <algorithm>

EdidGetter::EdidGetter(int port) : port(port)
{
    pause.setSingleShot(true);
    pause.setInterval(50);
    connect(&pause, &QTimer::timeout, this, &EdidGetter::askForNext);
}

void EdidGetter::restart()
{
    reset();
    askForNext();
}

void EdidGetter::reset()
{
    // A pause still running would otherwise send a request after the reset.
    pause.stop();
    modes.clear();
    buffer.fill(0);
    received = 0;
}

void EdidGetter::askForNext()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "EdidGetter asking for (%d, %d)", port, received);
    emit dataRequest(uint(port), uint(received));
}

void EdidGetter::receiveData(uint offset, const QByteArray &data)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "EDID data: port %d address %4.4x", port, offset);
    // The larger of the two bounds both the write into the buffer and the count. With 112 bytes
    // received, 16 more at offset 112 just fit.
    if (std::max<qint64>(offset, received) + data.size() > EDID_SIZE) {
        log_printf(LEVEL_ERROR, "EDID data overflow port %d, %d:%d", port, offset, data.size());
        reset();
        return;
    }
    buffer.replace(int(offset), data.size(), data);
    received += data.size();
    if (received < EDID_SIZE)
        pause.start();
    else
        decode();
}

void EdidGetter::decode()
{
    Edid edid;
    edid.parse(buffer);
    if (!edid.valid)
        return;
    if (Logger::isEnabled(LEVEL_DEBUG))
        hexRowsToLog(buffer);
    edid.dump();
    modes = edid.modes;
    if (modes.isEmpty()) {
        log_printf(LEVEL_ERROR, "No video modes in EDID for DVI %d", port);
        return;
    }
    std::sort(modes.begin(), modes.end(), std::greater());
    emit complete();
}
