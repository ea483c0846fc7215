#pragma once
// A fan spreads a change over a list of items, such as the elements of the selected heads: each item gets a
// position in a range, and position / range is its share.
//
//   FanRange fan;
//   head_states_pass(fan, count, [&](uint32_t item) { return keys[item]; });
//   FanPosition place;
//   for (head_state_iter_init(place, fan, false); place.item < fan.count; head_state_iter_next(place))
//       level[place.item] += change * place.share();

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <utility>
#include <vector>

struct Grid;
struct HeadRecord;

enum FanShape : uint32_t {
    FAN_CENTRED = 0,  // from -1 to 1
    FAN_MIRRORED = 1, // 1 at both ends, 0 in the middle
    FAN_PLAIN = 2,    // from 0 to 1
};

struct FanRange {
    struct Place {
        uint32_t position;
        uint32_t count;
    };

    uint32_t shape = FAN_CENTRED;
    uint32_t repeat = 0;          // 0 = none, else positions start again after so many
    uint32_t groupSize = 1;       // neighbours that share a position
    uint32_t blocks = 0;          // 0 = none, else the items are divided into so many
    std::vector<Place> positions; // of each item; empty = they simply count up
    uint32_t count = 0;
};

struct FanPosition {
    uint32_t item = 0;
    int32_t position = 0;
    int32_t range = 1;
    const FanRange *fan = nullptr;

    double share() const { return double(position) / range; }
    bool operator==(const FanPosition &other) const { return fan == other.fan && item == other.item; }
    bool operator!=(const FanPosition &other) const { return !(*this == other); }
};

using FanKey = std::pair<int, int>; // a head's first channel, and an element

// Makes a fan from the fan settings, or from values in the same form: `repeat` and `group_size` less one.
void selection_range_from_globals(FanRange &fan, uint32_t count);
void selection_range_init(FanRange &fan, uint32_t count, uint32_t shape, uint32_t repeat, uint32_t group_size,
                          uint32_t blocks);
// Makes a fan from the fan settings and numbers its items as fan_spread_mode says: over all, within or by the
// selected groups, or by the rows of their grids.
FanRange &head_states_pass(FanRange &fan, uint32_t count, const std::function<FanKey(uint32_t item)> &key);
void group_values_collect(const Grid &grid, const std::map<FanKey, uint32_t> &items,
                          std::vector<FanRange::Place> &positions);

void head_state_iter_init(FanPosition &place, const FanRange &fan, bool at_end);
FanPosition head_state_iter_next(FanPosition &place);
void fan_position_update(FanPosition &place);

// Walks the selection and stops once at every element that takes part.
struct SelectionIterator {
    const HeadRecord *record = nullptr; // null at the end
    std::set<uint16_t> elements;        // the elements of this head that were visited already
};
using SelectionStep = std::pair<const HeadRecord *, std::set<uint16_t>>;

SelectionStep selection_iter_begin(SelectionIterator &iterator, const HeadRecord *first);
SelectionStep selection_iter_next(SelectionIterator &iterator);
