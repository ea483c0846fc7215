/*
 * Copies the bytes of its channels without reading a meaning into them, and keeps the copy from
 * the decode before.
 */
#include "media/src/playback/dmx/dmx_raw_block.h"

// The width is fixed here: channels that the source gains later aren't read.
DmxRawBlock::DmxRawBlock(const IDMXValue &source)
    : current(int(source.width()), 0), previous(current), sourceName(source.name())
{
}

void DmxRawBlock::decode(const channel **cursor)
{
    const int size = current.size();
    previous = current;
    current = QByteArray(reinterpret_cast<const char *>(*cursor), size);
    *cursor += size;
}
