/*
 * Keeps shadow maps in a grid of equal tiles and gives up the one unused for longest. Each use
 * gets a rising number; beginRound() notes the latest, and tiles used after it can't be
 * overwritten in that round.
 */
#include "sceniva/render/frame/shadow_tiles.h"

#include <algorithm>

void ShadowTiles::resize(int side, int bytes, int most)
{
    constexpr int64_t MEMORY = 64 << 20;
    constexpr int LONGEST_SIDE = 8192;
    tileSide = std::max(side, 1);
    // A side of 1024 at 4 bytes a pixel takes 4 MiB, so 16 tiles fit: 8 columns, as LONGEST_SIDE
    // allows, and 16 / 8 = 2 rows.
    const auto fitting = int(std::clamp<int64_t>(MEMORY / (int64_t(tileSide) * tileSide * bytes), 1, most));
    columns = std::clamp(LONGEST_SIDE / tileSide, 1, fitting);
    rows = std::clamp(LONGEST_SIDE / tileSide, 1, fitting / columns);
    entries.clear();
    for (int i = 0; i < columns * rows; i++) {
        entries.push_back({{i % columns * tileSide, i / columns * tileSide, false}, 0, 0});
    }
    uses = roundStart = 0;
}

const ShadowTiles::Tile *ShadowTiles::take(size_t content)
{
    Entry *oldest = nullptr;
    for (Entry &entry : entries) {
        if (entry.lastUse && entry.content == content) {
            entry.lastUse = ++uses;
            // A hit counts as drawn, so the caller must draw the map whenever it gets a tile that
            // isn't.
            entry.tile.isDrawn = true;
            return &entry.tile;
        }
        if (!oldest || entry.lastUse < oldest->lastUse) {
            oldest = &entry;
        }
    }
    // If even the oldest tile was used in this round, all of them were.
    if (!oldest || oldest->lastUse > roundStart) {
        return nullptr;
    }
    oldest->content = content;
    oldest->lastUse = ++uses;
    oldest->tile.isDrawn = false;
    return &oldest->tile;
}

QVector4D ShadowTiles::placeOf(const Tile &tile) const
{
    const QSize whole = textureSize();
    const float width = float(whole.width()), height = float(whole.height());
    return {float(tile.x) / width, float(tile.y) / height, float(tileSide) / width, float(tileSide) / height};
}
