#pragma once
// What a plot can be asked to show, and what the pointer does in it.

#include <cstdint>

#include <QFlags>
#include <QGraphicsItem>

namespace Plot
{

// The side of the room that faces the viewer.
enum Elevation : uint8_t {
    ELEVATION_PLAN = 0,
    ELEVATION_FRONT = 1,
    ELEVATION_SIDE = 2,
    ELEVATION_CUSTOM = 3, // the plan of the attach object, however that hangs
    ELEVATION_DEFAULT = 4,
};

enum Filter : uint8_t {
    FILTER_ALL = 0,
    FILTER_FLOWN = 1,
    FILTER_FLOOR = 2,
    FILTER_SELECTED = 3,
    FILTER_ATTACH_OBJECT = 4, // one truss, pipe or box, and what hangs on it
    FILTER_GROUP = 5,
    FILTER_DEFAULT = 6,
};

// The plots of the paperwork.
enum ViewType : uint8_t {
    VIEW_PLAN = 0,
    VIEW_FLOWN_PLAN = 1,
    VIEW_FLOOR_PLAN = 2,
    VIEW_FRONT = 3,
    VIEW_FLOWN_RIGGING_PLAN = 4,
    VIEW_FLOOR_RIGGING_PLAN = 5,
    VIEW_RIGGING_FRONT = 6,
    VIEW_RIGGING_SIDE = 7,
    VIEW_POSITION = 8, // the attach object
};

enum SelectMode : uint8_t {
    SELECT_NONE = 0,
    SELECT_ELEMENTS = 1,
    SELECT_HEADS = 2,
    SELECT_ITEMS = 3, // design mode: Qt's own selection, and dragging
    SELECT_SUB = 4,
    SELECT_FOCUS_HOLD = 5,
    SELECT_FOCUS_ONCE = 6,
    SELECT_FOCUS_LINE = 7,
    SELECT_BACKGROUND = 8,
    SELECT_FOR_CONSOLE = 9, // a command waits for heads: they go into the command line
};

constexpr bool isFocusMode(SelectMode mode)
{
    return mode >= SELECT_FOCUS_HOLD && mode <= SELECT_FOCUS_LINE;
}

// What labels show. RenderObject::labelText takes the same numbers.
enum DisplayMode : uint8_t {
    DISPLAY_HEAD_NUMBERS = 0,
    DISPLAY_ADDRESSES = 1,
    DISPLAY_NUMBERS_AND_ORDER = 2,
    DISPLAY_ORDER = 3,
    DISPLAY_GELS = 4,
    DISPLAY_INTENSITY = 5,
};

constexpr bool showsOrder(DisplayMode mode)
{
    return mode == DISPLAY_NUMBERS_AND_ORDER || mode == DISPLAY_ORDER;
}

enum TextOption : uint32_t { TEXT_TRIM = 0x1 }; // trusses and pipes tell their name and height
Q_DECLARE_FLAGS(TextOptions, TextOption)

enum ThemeType : uint8_t { THEME_PRINT = 0, THEME_SCREEN = 1 };

enum gismoType : uint16_t { GISMO_ORIGINAL = 1, GISMO_ROTATION = 2, GISMO_POSITION = 4 };

// What QGraphicsItem::type answers.
enum ItemType : int {
    TYPE_OBJECT_SYMBOL = QGraphicsItem::UserType,
    TYPE_ELEMENT_SYMBOL,
    TYPE_OTHER_SYMBOL,
    TYPE_FOCUS_LINE,
    TYPE_LABEL_OR_HANDLE,
    TYPE_ROTATION_GISMO,
    TYPE_CALIBRATION_RECTANGLE,
    TYPE_TRACKER_ZONE,
};

} // namespace Plot
