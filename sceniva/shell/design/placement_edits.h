// The numbers of the properties box: reading them off an item, and giving one of them to many items.
#pragma once

#include "sceniva/shell/design/selected_items.h"

#include <QString>
#include <QVector3D>
#include <optional>

struct StageItem;

enum PlacementPart { PLACEMENT_POSITION, PLACEMENT_ROTATION, PLACEMENT_PARTS };

// What the first and the last item get. Those between are spread evenly.
struct ValueRange {
    float start, end;
};

// "3", "0 > 10" or "0~10"; what is no number reads as 0. None for numbers beyond any stage.
std::optional<ValueRange> parseValueRange(const QString &text);

// Relative: in the frame of the item's parent, and NaN without one.
QVector3D placementOf(const StageItem &item, PlacementPart part, bool relative);

// Asks the console for the moves or turns that give this axis of the items these values.
void spreadPlacement(const SelectedItems &ids, PlacementPart part, int axis, ValueRange range, bool relative);
