#pragma once
// One item of the room in the plot. Moving or turning the symbol asks the console to do the same with the
// item. The symbol then runs ahead of its item until the console has answered: see Scene::holdSymbol.

#include <vector>

#include <QGraphicsPathItem>

#include "sceniva/plot/symbols/plot_item.h"

class PlotElementSymbol;
class PlotProjection;

// An outline that leaves clicks to its symbol.
class PlotShapeItem : public QGraphicsPathItem
{
public:
    using QGraphicsPathItem::QGraphicsPathItem;
    QPainterPath shape() const override { return {}; }
    bool contains(const QPointF &) const override { return false; }
    void paint(QPainter *painter, const QStyleOptionGraphicsItem *option, QWidget *widget) override;
};

class PlotObjectSymbol : public PlotItem
{
public:
    static constexpr qreal ROUNDED_PLACE = 0.01; // consoles tell places in centimetres

    const uint32_t objectId;
    const bool hasElements;
    bool isType800 = false; // a camera, which stays level when it is turned
    PlotShapeItem *const body;
    std::vector<PlotElementSymbol *> cells;
    QPointF homePos; // where its item is

    explicit PlotObjectSymbol(const RenderObject &item, QGraphicsItem *parent = nullptr);
    ~PlotObjectSymbol() override;
    static PlotObjectSymbol *from(QGraphicsItem *item); // null for other items

    int type() const override { return Plot::TYPE_OBJECT_SYMBOL; }
    QRectF boundingRect() const override { return bounds; }
    QPainterPath shape() const override;
    void paint(QPainter *, const QStyleOptionGraphicsItem *, QWidget *) override {}

    void setRestingHeight(qreal height); // the symbol's z value while its fixture isn't selected
    void setOutline(const QPainterPath &path);
    void setBodyTransform(const QTransform &transform);
    void addCell(PlotElementSymbol *cell, const QPointF &place);
    void removeCells();

    void setSelectMode(Plot::SelectMode mode) override;
    void setDisplayMode(Plot::DisplayMode mode) override;
    void refresh() override;
    void showPlotPlacement(const PlotPlacement &placement) override; // by hand: the console is told
    void setPlotPlacement(const PlotPlacement &placement) override;  // as its item lies: nobody is told
    // Like setPlotPlacement, and moves the symbol to the item's place.
    void placeAt(const RenderObject &item, const PlotProjection &projection);

    bool isMirrored() const { return mirrored; }
    bool isCarriedAlong() const; // by a selected item, when that moves
    bool highlightIsStale(const RenderObject &item) const { return item.itemFlag != highlighted; }
    bool outlineIsStale(const RenderObject &item) const { return item.rotationAngles != outlineAngles; }
    bool awaitsSameModel(const RenderObject &item) const; // as it had before the room was built anew
    void noteOutlineOf(const RenderObject &item);         // with all else that only a new outline changes

    // For a held symbol: takes note of the console's answer. True when the item is where the user put it.
    bool followAnswer(const RenderObject &item, const PlotProjection &projection);
    // After the console's last answer: how far the item still is from where the user put it, and a turn that
    // was lost on the way, which is sent again.
    QPointF wayLeft(const RenderObject &item, const PlotProjection &projection) const;
    bool sendLostTurn(); // false when no turn was lost

protected:
    void hoverEnterEvent(QGraphicsSceneHoverEvent *event) override;
    void hoverLeaveEvent(QGraphicsSceneHoverEvent *event) override;
    QVariant itemChange(GraphicsItemChange change, const QVariant &value) override;

private:
    void updateBounds();
    void refreshCells();
    void raiseWhenSelected(const RenderElement *fixture);
    QColor outlineColour(uint32_t state) const;
    void sendMove(const QPointF &way);
    void sendTurn();

    QString shownModel;           // file of the 3D model that the outline shows, else empty
    bool pickedByOutline = false; // clicks must hit the outline, else the rectangle round it
    QRectF bounds;
    qreal restingHeight = 0;
    bool mirrored = false, highlighted = false;
    QVector3D outlineAngles; // of the item, when the outline was made

    bool placing = false; // the program moves it, not the user
    bool dragged = false;
    qreal unsentTurn = 0, sentTurn = 0;
    bool turnUnderWay = false;
    QVector3D anglesBeforeTurn;
};
