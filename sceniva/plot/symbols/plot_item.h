#pragma once
// What the symbols of items and of their cells have in common: they stand for an element of the room, light
// up under the pointer, and turn a click into a selection on the console.
//
// A symbol keeps ids, never pointers into the room, which may be rebuilt on any engine tick.

#include <QGraphicsItem>

#include "sceniva/plot/vocabulary.h"
#include "sceniva/scene/render_object.h"

class PlotLabelItem;

namespace Plot
{
class Scene;
}

class PlotItem : public QGraphicsItem
{
public:
    uint32_t id = 0;        // of the fixture; 0 for other items
    uint32_t elementId = 0; // 0 = the fixture as a whole
    bool hovered = false;
    bool active = false;            // it can be picked in the scene's select mode
    PlotLabelItem *label = nullptr; // null until it has had something to say

    explicit PlotItem(QGraphicsItem *parent);
    ~PlotItem() override;
    static PlotItem *from(QGraphicsItem *item); // null for what isn't a symbol

    int type() const override { return Plot::TYPE_OTHER_SYMBOL; }
    void setIds(uint32_t id, uint32_t elementId); // before it enters a scene

    Plot::Scene *plotScene() const { return owner; }
    RenderObject *roomObject() const; // these three are null for what isn't a fixture, or is gone
    RenderElement *element() const;
    RenderElement *rootElement() const;

    virtual void setSelectMode(Plot::SelectMode) {}
    virtual void refresh() = 0; // colours, visibility and label, from the element and the scene's modes
    virtual void setDisplayMode(Plot::DisplayMode) { refresh(); }
    virtual void updateTextLabel(); // gives the label its font
    virtual void centreTextLabel(); // places it, and hides it while the symbol is too small
    virtual void showPlotPlacement(const PlotPlacement &) {}
    virtual void setPlotPlacement(const PlotPlacement &placement) { showPlotPlacement(placement); }
    void refreshOrderLabel();

    void setLabelText(const QString &text);
    void setLabelOffset(const QPointF &offset);
    bool selectionIsStale() const; // the console's selection has changed since the last refresh

protected:
    void hoverEnterEvent(QGraphicsSceneHoverEvent *event) override;
    void hoverLeaveEvent(QGraphicsSceneHoverEvent *event) override;
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    QVariant itemChange(GraphicsItemChange change, const QVariant &value) override;

    uint32_t noteSelection(); // for refresh: answers the element's selection flags
    QPen outlinePen(const QColor &colour) const;
    void showLabel(const QString &text, uint32_t stateFlags);

private:
    struct Selection {
        uint32_t flags = 0;
        int32_t order = 0;
        bool any = false; // of a whole fixture: it or one of its cells
        bool operator==(const Selection &) const = default;
    };
    Selection currentSelection() const;
    void leaveScene();

    Plot::Scene *owner = nullptr;
    Selection shownSelection;
    QPointF labelOffset;
};
