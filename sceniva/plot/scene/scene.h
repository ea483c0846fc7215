#pragma once
// The 2D plot of a room: a symbol for each item that the filter lets through, seen from one side. It follows
// the room by its signals. It never changes the show: selections and moves are sent to the console, and show
// here when its answer has reached the room. GUI thread only.
//
//   scene.cpp                 construction, and how things look
//   scene_views.cpp           elevation, filter, angles, title
//   scene_items.cpp           the symbols, and how they follow the room
//   scene_labels.cpp          labels, and which of them give way
//   scene_frame.cpp           the datum and the measuring frame
//   scene_background.cpp      the reference image and the dimensions grid
//   scene_pointer.cpp         select modes, mouse and keys
//   scene_rubber_band.cpp     selecting several heads
//   scene_moves.cpp           dragging, undo and redo, the gizmos
//   scene_focus.cpp           focusing heads on a point or a line

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include <QGraphicsScene>
#include <QPointer>
#include <QTimer>

#include "sceniva/plot/plot_move_command.h"
#include "sceniva/plot/plot_projection.h"
#include "sceniva/plot/plot_style.h"
#include "sceniva/plot/vocabulary.h"
#include "sceniva/scene/engine/view_options.h"

class PlotItem;
class PlotObjectSymbol;
class RenderObject;

namespace Vis
{
class Room;
class Settings;
} // namespace Vis

namespace Plot
{

class CalibrationRectangle;
class FocusLine;
class Gismo;
class TrackerZone;

// A part of the plot on a screen or a page.
struct DrawingArea {
    QRectF device; // pixels
    QRectF scene;  // the metres that they show

    qreal scaleX() const { return device.width() / scene.width(); }
    qreal scaleY() const { return device.height() / scene.height(); }
    qreal pixelX(qreal x) const { return device.x() + (x - scene.x()) * scaleX(); }
    qreal pixelY(qreal y) const { return device.y() + (y - scene.y()) * scaleY(); }
    QTransform toDevice() const { return {scaleX(), 0, 0, scaleY(), pixelX(0), pixelY(0)}; }
    bool isValid() const { return device.isValid() && scene.isValid(); }
};

struct SymbolPosition {
    uint32_t head; // head-table index
    QPointF place;
    uint32_t elementId;
};

class Scene : public QGraphicsScene
{
    Q_OBJECT

public:
    static constexpr qreal LEAST_MARGIN = 0.3; // metres round the symbols

    // For printing on paper: set both before the view is chosen.
    bool printMode = false;
    float printScale = 1000; // dots a metre

    // What the last rebuild found.
    bool noSymbols = true;
    bool attachObjectHasItems = false; // two or more

    // The scene is empty until a setter or roomHasBeenCreated builds it. The room may be null.
    explicit Scene(std::shared_ptr<Vis::Room> room, QObject *parent = nullptr);
    ~Scene() override;

    Vis::Room *room() const { return shownRoom.get(); }
    const PlotProjection &projection() const { return plotProjection; }
    const PlotStyle &plotStyle() const { return *theme; }
    Elevation elevation() const { return shownElevation; }
    Filter filter() const { return shownFilter; }
    uint32_t group() const { return shownGroup; }
    uint32_t attachObject() const { return attachObjectId; }
    QString title() const { return shownTitle; }
    SelectMode selectMode() const { return mode; }
    SelectMode previousSelectMode() const { return previousMode; }
    DisplayMode displayMode() const { return labelMode; }
    TextOptions textOptions() const { return labelOptions; }
    bool transformText() const { return labelsScale; } // labels scale and turn with the plot
    float frameWidth() const { return frameBand; }     // pixels
    bool showsDatum() const { return showDatum; }
    float viewScale() const { return pixelsPerMetre; } // of the first view, 1 without one
    uint transformMode() const { return gismoFrame; }  // an ItemFrame
    Gismo *gismo() const;

    static QString elevationText(Elevation elevation);
    static QString filterText(Filter filter);
    static QString viewText(ViewType view);
    static QString selectModeText(SelectMode mode);
    static QString displayModeText(DisplayMode mode);
    QString titleText() const;

    // ---- Symbols ----
    void rebuild();
    RenderObject *findItem(uint32_t id) const;
    PlotObjectSymbol *symbolOf(uint32_t id) const;
    std::vector<SymbolPosition> symbolPositions() const;     // one for each head, by its index
    std::vector<PlotObjectSymbol *> selectedSymbols() const; // of design mode, by id

    // For the symbols themselves.
    void addElementSymbol(PlotItem *symbol);
    void forgetElementSymbol(PlotItem *symbol);
    void labelHasChanged();
    // Called when the user moves or turns a symbol. The symbol then ignores its item until the console has
    // moved that, too, or has taken too long.
    void holdSymbol(const PlotObjectSymbol &symbol);

    // ---- Drawing round the symbols, with the painter in device pixels ----
    void drawFrame(QPainter &painter, const DrawingArea &area) const; // leaves a clip to its inside
    void drawDatum(QPainter &painter, const DrawingArea &area) const;
    void drawReferences(QPainter &painter, const DrawingArea &area) const; // image and grid
    static QString rulerLabel(bool imperial, float metres);
    QString frameLabel(Qt::Orientation along, qreal place) const; // at a place on the plot's x or y axis
    bool isRubberBanding() const { return band.active; }
    QRectF rubberBandRect() const { return QRectF(band.start, band.end).normalized(); }

    // ---- Pages ----
    double heightForWidth(double width) const;
    QRectF pageRectFor(const QRectF &page); // turns the plot to landscape when it fits better so

    void pushMove(const PlotMoveCommand &command);

signals:
    void viewChanged(); // the plot was rebuilt, and may have another size
    void elevationChanged(Plot::Elevation elevation);
    void filterChanged(Plot::Filter filter);
    void groupChanged(uint16_t group);
    void plotRotationChanged(float degrees);
    void plotAzimuthChanged(float degrees);
    void plotElevationChanged(float degrees);
    void attachObjectChanged(uint itemID);
    void attachObjectNameChanged(QString name);
    void transformTextChanged(bool transformText);
    void titleChanged(QString title);
    void selectModeChanged(Plot::SelectMode mode);
    void displayModeChanged(Plot::DisplayMode mode);
    void optionsChanged(Plot::Options options);
    void itemHasMoved(); // the user has moved an item
    void undoAvailableChanged(bool available);
    void redoAvailableChanged(bool available);
    void transformModeChanged(uint frame);
    void gismoTickValueChanged(float degrees);

public slots:
    // ---- What is shown ----
    void setView(Plot::ViewType view);
    void setElevation(Plot::Elevation elevation); // custom only with the attach object's filter
    void setFilter(Plot::Filter filter);
    void setFilterAndElevation(uint16_t both); // elevation * 256 + filter
    void setPlotRotation(float degrees);
    void setPlotAzimuth(float degrees);
    void setPlotElevation(float degrees);
    void adjustPlotRotation(float degrees); // all three stay within a quarter turn
    void adjustPlotAzimuth(float degrees);
    void adjustPlotElevation(float degrees);
    void resetPlotRotation();
    void setLandscape(bool landscape);
    void setAttachObject(uint itemID); // an unknown id stands for the room's first rigging item
    void setAttachObjectToFirst();
    void setGroup(uint groupID); // 0: the room's first
    void setGroupToFirst();
    void setTitle(QString title);
    void resetSceneRect();
    QRectF sceneRectSelected() const; // round the selected heads, or everything

    // ---- How it looks ----
    void setTheme(Plot::ThemeType theme);
    void setFrameWidth(float pixels);
    void setLocusSize(int pixels);
    void setShowDatum(bool show);
    void setIncludeDatumInRect(bool include);
    void setOptions(Plot::Options options);
    void connectSettings(Vis::Settings &settings);
    void setReferenceImageIDs(int topId, int frontId, int sideId); // this and the next call are for all plots
    void setReferenceImageID(int view, int Id);
    void setDisplayMode(Plot::DisplayMode mode);
    void setTextOption(Plot::TextOption option, bool on = true);
    void setTransformText(bool transformText);
    void updateTextLabels(); // their fonts
    void centreTextLabels(); // their places, after a zoom
    // Draws the labels that keep their size at any zoom, over the lines of all symbols.
    void drawTextLabels(QPainter &painter, const QTransform &toPixels) const;

    // ---- Following the room ----
    void roomHasBeenCreated();
    void updateGroup(uint groupId);
    void recreateObject(uint itemId);
    void objectHasMoved(uint itemId);
    void trackerZoneMoved(uint itemId);
    void attributeTargetsStateChanged();
    void pollIntensitiesTextLabelChanges();
    void updateHasConsoleSelection(bool hasSelection);
    void updateArdovaActions(bool actionState);
    void removeItemFromMap(uint itemId);

    // ---- Selecting ----
    // Focus modes need selected heads. With extSource the focus line stays where it is.
    void setSelectMode(Plot::SelectMode m, bool extSource);
    void deselectAll();
    void selectSingleItem(uint32_t itemID); // with the next rebuild: for an item that was just made
    void selectItem(uint32_t itemID);
    void deselectItem(uint32_t itemID);
    void stopRubberBanding();
    void setEnableRubberBanding(bool enabled);

    // ---- Editing ----
    void itemMoved();
    void undo();
    void redo();
    void setTransformMode(uint frame);
    void setGismoTickStr(QString tickVal);
    void setGismoOriginal() { setGismoMode(GISMO_ORIGINAL); }
    void setGismoRotation() { setGismoMode(GISMO_ROTATION); }
    void setGismoPosition() { setGismoMode(GISMO_POSITION); }
    void setGismoMode(Plot::gismoType type);

protected:
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseDoubleClickEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseReleaseEvent(QGraphicsSceneMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void drawBackground(QPainter *, const QRectF &) override {} // the view or the page draws both
    void drawForeground(QPainter *, const QRectF &) override {}

private slots:
    void qtSelectionChanged();
    void updateEndpoints(QVector3D end1, QVector3D end2);
    void updateFocusLineMode(bool isLine);

private:
    struct RubberBand {
        bool active = false;
        QPointF start, end;
        std::set<PlotItem *> items;
        QList<int> pickedHeads; // head numbers, for the command line
    };
    using AngleSetter = void (PlotProjection::*)(float);
    using AngleSignal = void (Scene::*)(float);

    void connectRoom();
    void connectFocusLine();
    void forEachSymbol(const std::function<void(PlotItem &)> &visit) const; // cells too

    // scene_views.cpp
    void applyElevation(Elevation elevation);
    void applyFilter(Filter filter);
    void changeAngle(float from, float to, AngleSetter set, AngleSignal announce);
    void adjustAngle(float from, float by, AngleSetter set, AngleSignal announce);

    // scene_items.cpp
    void clearItems();
    std::vector<uint32_t> filteredIds();
    std::vector<uint32_t> attachObjectIds();
    void takeItems();
    void matchSymbols(std::vector<uint32_t> ids);
    void createSymbol(uint32_t id);
    void removeSymbol(uint32_t id);
    void applyModes(PlotObjectSymbol &symbol);
    void followItem(uint32_t id); // stops holding the symbol, which goes to where its item is
    void updateSymbol(uint32_t id, bool redraw);
    void takeTrackerZones();
    void placeCalibrationRectangle();
    void makeRoomForModels();
    QRectF contentRect() const;

    // scene_labels.cpp
    void captureViewScale();
    void thinOutLabels();
    PlotItem *labelledAt(const QPointF &place, const QTransform &toPixels) const;

    // scene_frame.cpp
    std::optional<qreal> rulerOffset() const;
    int roomSignOf(int plotAxis) const;
    QPen guidePen(QPen pen) const;

    // scene_pointer.cpp
    bool handlePress(QGraphicsSceneMouseEvent *event);
    PlotItem *symbolNear(const QGraphicsSceneMouseEvent &event) const;
    bool focusAtPointer(const QPointF &place);
    bool isStillClick(const QGraphicsSceneMouseEvent &event);
    void endMouseGrab();

    // scene_rubber_band.cpp
    void startRubberBand(const QPointF &place, const PlotItem *pressed);
    void stretchRubberBand(const QPointF &place);
    void selectInBand(const std::vector<PlotItem *> &covered);
    void pickInBand(const std::vector<PlotItem *> &covered);
    void reselectFromLeftToRight();

    // scene_moves.cpp
    bool isDragging() const; // also after the drop, while symbols wait for the console's answers
    void dragItems(QGraphicsSceneMouseEvent *event);
    void finishDrag();
    bool hasArrived(uint32_t id);
    void releaseArrivedSymbols();
    void releaseHeldSymbols();
    void settleDrag();
    bool sendWhatIsLeft();
    void forgetMoves();
    void clearUndo();
    void forgetOldMoves();
    void placeTypedHead(const QPointF &place);
    Gismo *createGismo();
    void updateGismo();

    // scene_focus.cpp
    void startFocusLine(bool lineMode, bool keepEndpoints);
    void focusPointFromPlot(const QPointF &place);
    QVector3D pointOnFirstBeam() const;

    const std::shared_ptr<Vis::Room> shownRoom;
    PlotProjection plotProjection;
    Elevation shownElevation = ELEVATION_PLAN;
    Elevation savedElevation = ELEVATION_CUSTOM; // from before the attach object's filter; custom = none
    Filter shownFilter = FILTER_ALL;
    uint32_t attachObjectId = 0, shownGroup = 0;
    QString shownTitle;

    std::unique_ptr<PlotStyle> theme = PlotStyle::forTheme(THEME_PRINT);
    Options options;
    float frameBand = 0;
    int locusSize = 10;
    bool showDatum = true, includeDatumInRect = true;
    DisplayMode labelMode = DISPLAY_HEAD_NUMBERS;
    TextOptions labelOptions;
    bool labelsScale = true;
    float pixelsPerMetre = 1;
    QTimer thinOutTimer;
    QTimer modelTimer;

    std::vector<PlotObjectSymbol *> itemsById; // null = not shown
    std::set<uint32_t> unplottableIds;         // to be shown once they have a real place
    // By item and element. Several cells can belong to one element.
    std::multimap<std::pair<uint32_t, uint32_t>, PlotItem *> elementSymbols;
    std::map<uint32_t, TrackerZone *> trackerZones;
    QPointer<CalibrationRectangle> calibrationRectangle;
    uint32_t pendingSelectId = 0;

    SelectMode mode = SELECT_NONE, previousMode = SELECT_NONE;
    bool consoleAction = false;
    bool pressIsDrag = false; // the pointer has left the place of the press
    RubberBand band;
    bool enableRubberBanding = true;

    QPointer<FocusLine> focusLine;
    QVector3D focusV1, focusV2, focusPoint; // where the line and the point were last
    bool focusPointValid = false;

    PlotMoveCommand pendingMove;
    bool inDragStep = false, dragStepMoved = false;
    std::set<uint32_t> heldIds;
    std::set<uint32_t> draggedIds; // items of the last drag, until sendWhatIsLeft() has seen to them
    bool roomHasChanged = false;   // the room has changed during a drag: viewChanged waits for its end
    bool turnIsDue = false;        // the attach object has turned, and the view follows after the drag
    QTimer answerTimer;
    std::vector<PlotMoveCommand> undoStack;
    int undoIndex = -1;    // the last command that isn't undone, -1 = none
    uint32_t lastEdit = 0; // vis_edit_count when the stack was up to date

    gismoType gismoMode = GISMO_ORIGINAL;
    QPointer<Gismo> activeGismo;
    uint gismoFrame = 1;
    float gismoTick = 0;
};

} // namespace Plot
