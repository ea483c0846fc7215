/*
 * Gives elements their default answers for aiming and whole-fixture selection, and passes
 * selection of an element's own head on to the console. Head 0 stands for no head, so the
 * first-head calls do nothing for it. updateSelectionState reads the console's flags back.
 */
#include "sceniva/scene/render_element.h"

#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/selection.h"
#include "sceniva/scene/hooks.h"

PanTilt RenderElement::aimAt(const QVector3D &, bool, float) const
{
    return {};
}

PlaneHit RenderElement::intersectPlane(const QVector3D &, const QVector3D &, const QMatrix4x4 &) const
{
    return {};
}

void RenderElement::selectHeads(bool, bool) {}

void RenderElement::appendHeadNumbers(std::vector<uint32_t> &) const {}

void RenderElement::selectFirstHead(bool select, bool add)
{
    if (!firstHead())
        return;
    if (select)
        sel_head_from_remote(int(firstHead()), add);
    else
        sel_deselect_head_from_remote(int(firstHead()));
}

void RenderElement::toggleFirstHead()
{
    if (firstHead())
        sel_toggle_head_from_remote(int(firstHead()));
}

void RenderElement::appendFirstHead(std::vector<uint32_t> &list) const
{
    if (firstHead())
        list.push_back(firstHead());
}

SelectionChange RenderElement::updateSelectionState()
{
    const uint32_t before = selectionFlags;
    selectionFlags = vis_head_select_state(firstHead());
    const bool selected = selectionFlags & ELEMENT_SELECTED;
    // The place in the selection is dropped once the element is no longer selected. A change of
    // ELEMENT_ACTIVE alone is still reported as a change, but keeps the place.
    if (selectionFlags != before && !selected)
        groupOrder = 0;
    return {selectionFlags != before, selected};
}

bool RenderElement::setGroupOrder(int32_t order)
{
    const bool changed = order != groupOrder;
    groupOrder = order;
    return changed;
}
