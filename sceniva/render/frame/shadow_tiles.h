// Where in the shadow texture each beam has its map. A map is drawn once and kept for as long as its light
// and what stands in it stay as they are.
#pragma once

#include <QSize>
#include <QVector4D>
#include <cstddef>
#include <cstdint>
#include <vector>

class ShadowTiles
{
public:
    struct Tile {
        int x, y;     // in pixels
        bool isDrawn; // it holds this map already
    };

    static constexpr int MOST_TILES = 128;

    // Forgets all maps. `bytes` are those of a pixel: large tiles are fewer.
    void resize(int side, int bytes, int most = MOST_TILES);

    // Tiles of the round before may be overwritten from now on.
    void beginRound() { roundStart = uses; }
    // The tile for a map with this content, or null when the round has taken all of them.
    const Tile *take(size_t content);

    int side() const { return tileSide; }
    QSize textureSize() const { return {columns * tileSide, rows * tileSide}; }
    QVector4D placeOf(const Tile &tile) const; // in the texture: its corner and its size, 0 to 1

private:
    struct Entry {
        Tile tile;
        size_t content;
        uint64_t lastUse; // 0: never
    };

    int tileSide = 0, columns = 0, rows = 0;
    std::vector<Entry> entries;
    uint64_t uses = 0, roundStart = 0;
};
