#pragma once
// The choices that Vis::Settings keeps for the 3D views, the plot and the reports.

#include <cstdint>

#include <QFlags>
#include <QMetaType>

namespace Vis
{

// What the 3D views leave out, and a few things that they do more.
enum RenderOption : uint32_t {
    HideAllBeams = 0x1,
    HideDetailBeams = 0x2, // as older shows have it; stored as the next two
    HideMultiElementBeams = 0x4,
    HideStaticColourMixBeams = 0x8,
    HideStaticBeams = 0x10,
    HideProjIfNoBeam = 0x100,
    HideToolbars = 0x200,
    UseOpenGl3 = 0x400,
    NoBlurEdges = 0x800,
    NoShadows = 0x1000,
    FixturesCastShadows = 0x2000,
    HighQualityBeams = 0x4000,
    NoSelectionHighlight = 0x8000,
    NoUserModels = 0x20000,
    NoSmoothShadows = 0x40000,
};
Q_DECLARE_FLAGS(RenderOptions, RenderOption)

enum ReportOption : uint32_t {
    FixtureSheet = 0x1,
    SortByHeadNo = 0x2, // else by DMX address
    DimmerSheet = 0x4,
    PatchSheets = 0x10, // any sheet at all
    RiggingSheet = 0x20,
    HeadPlots = 0x100,
    DmxPlots = 0x200,
    PositionPlots = 0x400,
    RiggingPlots = 0x800,
    FrontPlots = 0x1000,
    Plots = 0x8000, // any plot at all
};
Q_DECLARE_FLAGS(ReportOptions, ReportOption)

enum ProjectionType : uint32_t {
    PROJECTION_PERSPECTIVE = 0,
    PROJECTION_TOP = 1,
    PROJECTION_FRONT = 2,
    PROJECTION_SIDE = 3,
    PROJECTION_FREE = 4,
    PROJECTION_DMX_CAMERA = 0x10, // a camera head steers it
    PROJECTION_DMX_PERSPECTIVE = 0x11,
    PROJECTION_DMX_ORTHOGRAPHIC = 0x12,
};

// Which of the console's outputs a view shows.
enum Source : uint16_t {
    SOURCE_OUTPUT = 0,
    SOURCE_BLIND_PROGRAMMER = 1,
    SOURCE_PLAYBACK = 2,
    SOURCE_NEXT_GO = 3,
    SOURCE_PROGRAMMER_ONLY = 4,
};

// A head can reach most points in several ways. It takes the one whose pan is nearest to this.
enum FocusBaseType : uint8_t {
    FOCUS_BASE_DEFAULT = 0, // the head's default direction
    FOCUS_BASE_CURRENT = 1,
    FOCUS_BASE_PROGRAMMER = 2,
    FOCUS_BASE_PALETTE = 3, // the pan of Settings::focusBasePalette
};

enum ConnectionState : int32_t {
    CONNECTION_UNKNOWN = -1,
    CONNECTION_NONE = 0,    // no console known
    CONNECTION_WAITING = 1, // a console is known, but there is no link to it
    CONNECTION_SYNCING = 2,
    CONNECTION_READY = 3,
    CONNECTION_OFFLINE = 4, // the user opened a show file
};

using SnapshotOptions = uint32_t; // sent with a console's request, for the view that takes the picture

// The answers of Room::createGridFromPlane.
enum GridError : int {
    GRID_MADE = 0,
    GRID_NO_FIXTURES = 1,
    GRID_NOTHING = 2,
    GRID_TOO_CLOSE = 3,
    GRID_NUMBER = 4
};

} // namespace Vis

namespace Plot
{

enum Option : uint32_t {
    KeepSelectionOrder = 0x1, // a rubber band doesn't reorder the selection
    ShowDimensionsGrid = 0x2,
};
Q_DECLARE_FLAGS(Options, Option)

} // namespace Plot

Q_DECLARE_OPERATORS_FOR_FLAGS(Vis::RenderOptions)
Q_DECLARE_OPERATORS_FOR_FLAGS(Vis::ReportOptions)
Q_DECLARE_OPERATORS_FOR_FLAGS(Plot::Options)
Q_DECLARE_METATYPE(Vis::RenderOptions)
