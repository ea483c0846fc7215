// Selecting the heads in a rectangle, while it is being drawn.

#include <algorithm>

#include "engine/foundation/host/variants.h"
#include "engine/foundation/text/csv.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_item.h"

namespace Plot
{

namespace
{

void appendHeadsOf(const RenderElement &element, SelectMode mode, std::vector<uint32_t> &heads)
{
    if (mode == SELECT_HEADS)
        element.appendHeadNumbers(heads);
    else
        element.appendFirstHead(heads);
}

void dropRepeats(std::vector<uint32_t> &heads)
{
    // The first of equal numbers stays in its place: 5, 3, 5, 7 becomes 5, 3, 7. The set is held
    // outside the lambda because an algorithm may copy its predicate.
    std::set<uint32_t> seen;
    std::erase_if(heads, [&seen](uint32_t head) { return !seen.insert(head).second; });
}

int headNumberOf(const PlotItem *symbol) // 0 = none
{
    const RenderElement *element = symbol ? symbol->element() : nullptr;
    // Only the first number of an element counts. A null symbol, an element without numbers and a
    // number without a record all end as 0.
    const HeadRecord *head =
        element && !element->headNumbers.empty() ? head_patched_record(element->headNumbers[0]) : nullptr;
    return head ? int(head->head_number) : 0;
}

// Writes the numbers behind the "@" of a command such as "copy 1 @".
void writeToCommandLine(const QList<int> &headNumbers)
{
    const QByteArray line(cmd_line);
    // In "copy 1 @7" the sign is at index 7, so the first 8 characters stay and the old numbers
    // go. Without an "@" indexOf gives -1, nothing is kept, and the numbers become the whole line.
    cmd_set_text(line.left(line.indexOf('@') + 1) + int_list_to_range_text(headNumbers).toLatin1());
}

} // namespace

void Scene::startRubberBand(const QPointF &place, const PlotItem *pressed)
{
    band = {true, place, place, {}, {}};
    // For the console a press alone already picks the head under it, before the band has any size.
    // In the other modes the symbols have had the press themselves.
    if (const int number = mode == SELECT_FOR_CONSOLE ? headNumberOf(pressed) : 0) {
        band.pickedHeads = {number};
        writeToCommandLine(band.pickedHeads);
    }
    update();
}

void Scene::stretchRubberBand(const QPointF &place)
{
    band.end = place;
    std::vector<PlotItem *> covered;
    // Inactive symbols are collected too. Selecting skips them later, while picking for the
    // console takes them.
    for (QGraphicsItem *item : items(rubberBandRect()))
        if (PlotItem *symbol = PlotItem::from(item); symbol && symbol->element())
            covered.push_back(symbol);
    if (mode == SELECT_FOR_CONSOLE)
        pickInBand(covered);
    else
        selectInBand(covered);
    update();
}

void Scene::selectInBand(const std::vector<PlotItem *> &covered)
{
    // Only the difference from the last move is acted on. If the band held A and B and now covers
    // B and C, A is undone, B is left alone and C is added.
    const std::set<PlotItem *> before = std::exchange(band.items, {covered.begin(), covered.end()});
    for (PlotItem *symbol : before) {
        RenderElement *element = symbol->element();
        if (!symbol->active || !element || band.items.contains(symbol))
            continue;
        if (mode == SELECT_ELEMENTS)
            element->selectFirstHead(false, false);
        else if (mode == SELECT_HEADS)
            element->selectHeads(false, false);
        else
            element->toggleFirstHead();
    }

    std::vector<uint32_t> heads;
    for (PlotItem *symbol : covered) {
        if (!symbol->active || before.contains(symbol))
            continue;
        RenderElement *element = symbol->element();
        if (mode != SELECT_ELEMENTS && mode != SELECT_HEADS)
            element->toggleFirstHead();
        else if (!(element->selectionFlags & ELEMENT_SELECTED))
            appendHeadsOf(*element, mode, heads);
    }
    dropRepeats(heads);
    if (!heads.empty())
        sel_heads_from_remote(heads.data(), int(heads.size()), true);
}

// The numbers keep the order in which the band reached them.
void Scene::pickInBand(const std::vector<PlotItem *> &covered)
{
    // Holds the numbers under the band that are not yet in picked. Each erase succeeds once, which
    // also removes repeats. With 4, 2 picked before and 2, 7, 4, 7 covered now, the first loop
    // gives 4, 2 and the second adds 7.
    std::set<int> unlisted;
    for (const PlotItem *symbol : covered)
        unlisted.insert(headNumberOf(symbol));
    unlisted.erase(0);
    QList<int> picked;
    for (const int number : band.pickedHeads)
        if (unlisted.erase(number))
            picked.append(number);
    for (const PlotItem *symbol : covered)
        if (const int number = headNumberOf(symbol); unlisted.erase(number))
            picked.append(number);
    band.pickedHeads = picked;
    writeToCommandLine(picked);
}

// The order of the selection becomes that from left to right, so that fans and effects run across the stage.
void Scene::reselectFromLeftToRight()
{
    // Tuples compare by x, then by y: places (10, 5), (3, 9) and (10, 2) come out as (3, 9), (10,
    // 2), (10, 5).
    std::vector<std::tuple<qreal, qreal, const RenderElement *>> places;
    for (const PlotItem *symbol : band.items)
        if (const RenderElement *element = symbol->element(); element && symbol->active)
            places.emplace_back(symbol->scenePos().x(), symbol->scenePos().y(), element);
    std::ranges::sort(places);
    std::vector<uint32_t> heads;
    for (const auto &[x, y, element] : places)
        appendHeadsOf(*element, mode, heads);
    // A head that appears at several places keeps its leftmost one.
    dropRepeats(heads);
    if (!heads.empty())
        sel_reselect_heads_from_remote(heads.data(), int(heads.size()));
}

void Scene::stopRubberBanding()
{
    if (!band.active)
        return;
    // This reads band.items, so it must come before the band is cleared.
    if (mode != SELECT_FOR_CONSOLE && !(options & KeepSelectionOrder))
        reselectFromLeftToRight();
    band = {};
    update();
}

void Scene::setEnableRubberBanding(bool enabled)
{
    // Switching off in the middle of a band ends it just as a release would, with the new order
    // applied.
    enableRubberBanding = enabled;
    if (!enabled)
        stopRubberBanding();
}

} // namespace Plot
