/*
 * Ties a graphics item to an object in the room, and gives symbols their label, outline pen and
 * pointer handling. An item knows its object by id and looks it up through the scene that owns it,
 * so without a scene or an id there is no object. Entering a scene registers the item and leaving
 * it or being destroyed removes it, which means that the ids must be set before. Selection flows
 * from the room to the symbol: refresh notes what it shows, and later comparisons find out whether
 * that is stale.
 */
#include "sceniva/plot/symbols/plot_item.h"

#include <QGraphicsSceneMouseEvent>

#include "sceniva/plot/console_lock.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_label_item.h"

using namespace Plot;

PlotItem::PlotItem(QGraphicsItem *parent) : QGraphicsItem(parent)
{
    // Without this flag Qt doesn't report moves and turns to itemChange.
    setFlag(ItemSendsGeometryChanges);
}

// Must happen here: in the base class's destructor this class's itemChange is no longer called,
// and the scene would keep a dangling pointer.
PlotItem::~PlotItem()
{
    leaveScene();
}

PlotItem *PlotItem::from(QGraphicsItem *item)
{
    // Relies on the symbol types being numbered without a foreign type between the first and the
    // last. Null gives null.
    const bool symbol = item && item->type() >= TYPE_OBJECT_SYMBOL && item->type() <= TYPE_OTHER_SYMBOL;
    return symbol ? static_cast<PlotItem *>(item) : nullptr;
}

void PlotItem::setIds(uint32_t itemId, uint32_t element)
{
    id = itemId;
    elementId = element;
}

// ---- The scene and the room ------------------------------------------------------------------------------

void PlotItem::leaveScene()
{
    // A second call does nothing, as the owner is already cleared.
    if (owner)
        owner->forgetElementSymbol(this);
    owner = nullptr;
}

QVariant PlotItem::itemChange(GraphicsItemChange change, const QVariant &value)
{
    // Qt sends this before the switch, while the old owner is still known, and the next one after
    // it, when scene() is the new one. The owner becomes null if that isn't a Plot::Scene; an item
    // without an id gets an owner but isn't registered.
    if (change == ItemSceneChange)
        leaveScene();
    if (change == ItemSceneHasChanged && (owner = qobject_cast<Plot::Scene *>(scene())) && id)
        owner->addElementSymbol(this);
    return QGraphicsItem::itemChange(change, value);
}

// Looked up on each call and not kept, so callers must expect null.
RenderObject *PlotItem::roomObject() const
{
    return owner && id ? owner->findItem(id) : nullptr;
}

RenderElement *PlotItem::element() const
{
    RenderObject *object = roomObject();
    return object ? object->elementAt(elementId) : nullptr;
}

RenderElement *PlotItem::rootElement() const
{
    RenderObject *object = roomObject();
    return object ? object->elementAt(0) : nullptr;
}

// Without an element this is the default selection, which keeps the comparison valid for items
// that have left the room.
PlotItem::Selection PlotItem::currentSelection() const
{
    const RenderElement *own = element();
    return own ? Selection{own->selectionFlags, own->groupOrder, own->isSelected()} : Selection{};
}

bool PlotItem::selectionIsStale() const
{
    return currentSelection() != shownSelection;
}

uint32_t PlotItem::noteSelection()
{
    shownSelection = currentSelection();
    return shownSelection.flags;
}

QPen PlotItem::outlinePen(const QColor &colour) const
{
    QPen pen = hairline(colour);
    // Dividing by the scale keeps printed lines equally thick: at twice the scale the width is
    // half.
    if (owner && owner->printMode)
        pen.setWidthF(PRINTED_LINE_DOTS / owner->printScale);
    return pen;
}

// ---- The label -------------------------------------------------------------------------------------------

void PlotItem::showLabel(const QString &text, uint32_t stateFlags)
{
    // The text goes first, since it may create the label that the colour is for. Once there is a
    // label the owner is used untested, so the item must be in a scene.
    setLabelText(text);
    if (label)
        label->setBrush(owner->plotStyle().labelColour(stateFlags, owner->displayMode()));
}

void PlotItem::setLabelText(const QString &text)
{
    // Without a label, an empty text changes nothing, so none is created. An existing label is
    // emptied but kept.
    if (label ? text == label->text() : text.isEmpty())
        return;
    if (!label) {
        label = new PlotLabelItem(this);
        updateTextLabel();
    }
    label->setText(text);
    centreTextLabel();
}

// May be called before there is a label or a scene: the offset is kept and applied at the next
// centring.
void PlotItem::setLabelOffset(const QPointF &offset)
{
    if (offset == labelOffset)
        return;
    labelOffset = offset;
    centreTextLabel();
}

void PlotItem::updateTextLabel()
{
    if (label && owner)
        label->updateFont(*owner, id != 0);
}

void PlotItem::centreTextLabel()
{
    if (!label || !owner)
        return;
    label->setPos(labelOffset);
    const QSizeF size = boundingRect().size();
    // Passes the rotation of the topmost item, since a cell lies within a fixture that is turned
    // as a whole.
    label->updateGeometry(*owner, float(std::max(size.width(), size.height())),
                          float(topLevelItem()->rotation()));
    owner->labelHasChanged();
}

void PlotItem::refreshOrderLabel()
{
    if (owner && showsOrder(owner->displayMode()))
        setDisplayMode(owner->displayMode());
}

// ---- The pointer -----------------------------------------------------------------------------------------

void PlotItem::hoverEnterEvent(QGraphicsSceneHoverEvent *)
{
    if (!owner)
        return;
    const SelectMode mode = owner->selectMode();
    // In these modes a highlight needs an id, while picking whole items also lights up symbols
    // without one.
    const bool picksHeads =
        mode == SELECT_ELEMENTS || mode == SELECT_HEADS || mode == SELECT_SUB || mode == SELECT_FOR_CONSOLE;
    if (mode == SELECT_ITEMS || (picksHeads && id))
        hovered = true;
    refresh();
}

void PlotItem::hoverLeaveEvent(QGraphicsSceneHoverEvent *)
{
    hovered = false;
    refresh();
}

void PlotItem::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    // Ignored unless accepted below, so that Qt offers the press to the items underneath.
    event->ignore();
    if (refusedByConsoleLock())
        return;
    // Picking whole items is left to Qt's own selecting and dragging.
    if (!owner || owner->selectMode() == SELECT_ITEMS) {
        event->accept();
        QGraphicsItem::mousePressEvent(event);
        return;
    }
    const SelectMode mode = owner->selectMode();
    const bool whole = mode == SELECT_HEADS || mode == SELECT_SUB;
    // Cells are inactive when heads are picked, so the press passes through them to the fixture,
    // which selects from its root element.
    RenderElement *picked = whole && active ? rootElement() : mode == SELECT_ELEMENTS ? element() : nullptr;
    // When cells are picked, the press stops here even if there was no element to pick.
    event->setAccepted(picked || mode == SELECT_ELEMENTS);
    if (!picked)
        return;

    // A press on something selected deselects it; Shift adds to the selection just when selecting.
    const bool select = !(picked->selectionFlags & ELEMENT_SELECTED);
    const bool add = select && event->modifiers() & Qt::ShiftModifier;
    if (owner->filter() == FILTER_SELECTED)
        picked->toggleFirstHead();
    else if (whole)
        picked->selectHeads(select, add);
    else
        picked->selectFirstHead(select, add);
}
