// What the plot shows, and from where.

#include <algorithm>
#include <iterator>

#include "engine/show/items/placement.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

namespace
{

// What setView applies for one ViewType. The text serves both as the name of the view and, except
// for VIEW_POSITION, as the title.
struct NamedView {
    const char *text;
    Elevation elevation;
    Filter filter;
    bool rigging; // with the datum, and the heights of trusses
};

// In the order of ViewType.
constexpr NamedView NAMED_VIEWS[] = {
    {"Plan Elevation", ELEVATION_PLAN, FILTER_ALL, false},
    {"Flown Plan Elevation", ELEVATION_PLAN, FILTER_FLOWN, false},
    {"Floor Plan Elevation", ELEVATION_PLAN, FILTER_FLOOR, false},
    {"Front Elevation", ELEVATION_FRONT, FILTER_ALL, false},
    {"Flown Rigging Plan Elevation", ELEVATION_PLAN, FILTER_FLOWN, true},
    {"Floor Rigging Plan Elevation", ELEVATION_PLAN, FILTER_FLOOR, true},
    {"Rigging Front Elevation", ELEVATION_FRONT, FILTER_ALL, true},
    {"Rigging Side Elevation", ELEVATION_SIDE, FILTER_ALL, true},
    {"Position", ELEVATION_CUSTOM, FILTER_ATTACH_OBJECT, false},
};

const char *textAt(size_t index, std::initializer_list<const char *> texts)
{
    // The callers index by enum value, so each list must keep the order of its enum. A value past
    // the end gives an empty text instead of reading outside the list.
    return index < texts.size() ? texts.begin()[index] : "";
}

uint32_t firstOf(const std::vector<uint32_t> &ids)
{
    // 0 means none, here and in shownGroup and attachObjectId.
    return ids.empty() ? 0 : ids.front();
}

} // namespace

// ---- Texts -----------------------------------------------------------------------------------------------

QString Scene::elevationText(Elevation elevation)
{
    return textAt(elevation, {"Plan", "Front", "Side", "Custom", "Plan"});
}

QString Scene::filterText(Filter filter)
{
    return textAt(filter, {"All", "Flown", "Floor", "Selected", "Attach Object", "Group", "All"});
}

QString Scene::viewText(ViewType view)
{
    return view < std::size(NAMED_VIEWS) ? tr(NAMED_VIEWS[view].text) : QString();
}

QString Scene::selectModeText(SelectMode mode)
{
    return tr(textAt(mode, {"None", "Select elements and fixtures", "Select whole fixtures", "Select Items",
                            "Sub Select fixtures", "Focus selection hold", "Focus selection",
                            "Focus selection on line hold", "Adjust background image",
                            "Ardova is performing and action", "None"}));
}

QString Scene::displayModeText(DisplayMode mode)
{
    return tr(textAt(mode, {"Head Nos", "DMX Addrs", "Heads Nos + Order", "Sel Order", "Gels", "Intensity"}));
}

QString Scene::titleText() const
{
    const QString side = elevationText(shownElevation);
    // Group 3 named "Wash" seen from the front reads "Group: 3-Wash Front". Without a room the
    // name is left empty.
    if (shownFilter == FILTER_GROUP)
        return tr("Group: %1-%2 %3")
            .arg(QString::number(shownGroup), shownRoom ? shownRoom->group(shownGroup) : QString(), side);
    if (shownFilter != FILTER_ATTACH_OBJECT)
        return shownFilter <= FILTER_DEFAULT ? tr("%1 %2").arg(filterText(shownFilter), side) : QString();
    const RenderObject *object = findItem(attachObjectId);
    if (!object)
        return tr("Attach Object");
    // The custom elevation is the usual one for an attach object and is not named. An object
    // "Truss 1" gives "Attach Object: Truss 1", or "Attach Object: Truss 1 Front" from the front.
    return shownElevation == ELEVATION_CUSTOM ? tr("Attach Object: %1").arg(object->name)
                                              : tr("Attach Object: %1 %2").arg(object->name, side);
}

void Scene::setTitle(QString title)
{
    // Setting the same title again sends no signal, so callers needn't compare first.
    if (std::exchange(shownTitle, title) != title)
        emit titleChanged(title);
}

// ---- Elevation and filter --------------------------------------------------------------------------------

void Scene::applyElevation(Elevation elevation)
{
    // Neither rebuilds nor emits elevationChanged. That is left to the callers, which often change
    // the filter in the same step and want a single rebuild.
    shownElevation = elevation;
    plotProjection.setRotation(0);
    plotProjection.loadPreset(elevation);
    emit plotRotationChanged(0);
}

void Scene::applyFilter(Filter filter)
{
    // The attach object filter borrows the elevation. Coming from the front, ELEVATION_FRONT is
    // saved and ELEVATION_CUSTOM shown; on leaving, the front comes back. A saved ELEVATION_CUSTOM
    // means that nothing is saved, and gives the plan. This test needs the old filter, so it comes
    // before shownFilter is set.
    if (shownFilter == FILTER_ATTACH_OBJECT) {
        applyElevation(savedElevation == ELEVATION_CUSTOM ? ELEVATION_PLAN : savedElevation);
        savedElevation = ELEVATION_CUSTOM;
    }
    shownFilter = filter;
    setTransformMode(filter == FILTER_ATTACH_OBJECT ? ITEM_FRAME_PARENT : ITEM_FRAME_WORLD);
    if (filter == FILTER_ATTACH_OBJECT) {
        // Setting the attach object filter while it is already shown passes through the block
        // above first, so what is saved here is again the elevation from before, not the custom
        // one.
        savedElevation = shownElevation;
        applyElevation(ELEVATION_CUSTOM);
    }
}

void Scene::setElevation(Elevation elevation)
{
    // A custom elevation exists only with an attach object. It is replaced before the comparison,
    // so asking for it while the plan is shown does nothing.
    if (elevation == ELEVATION_CUSTOM && shownFilter != FILTER_ATTACH_OBJECT)
        elevation = ELEVATION_PLAN;
    if (elevation == shownElevation)
        return;
    applyElevation(elevation);
    // The title is made from shownElevation, so it has to follow applyElevation. Listeners are
    // told of the elevation only after the rebuild.
    setTitle(titleText());
    rebuild();
    emit elevationChanged(elevation);
    emit viewChanged();
    emit plotRotationChanged(0);
    // Tells the angle controls where the new elevation stands: azimuth -90 and elevation 0 for the
    // side, 0 and -90 for the plan, 0 and 0 for the others.
    emit plotAzimuthChanged(elevation == ELEVATION_SIDE ? -90 : 0);
    emit plotElevationChanged(elevation == ELEVATION_PLAN ? -90 : 0);
}

void Scene::setFilter(Filter filter)
{
    if (filter == shownFilter)
        return;
    // applyFilter may change the elevation when it enters or leaves the attach object filter, and
    // listeners must hear of that too.
    const Elevation before = shownElevation;
    applyFilter(filter);
    setTitle(titleText());
    rebuild();
    if (shownElevation != before)
        emit elevationChanged(shownElevation);
    emit filterChanged(filter);
    emit viewChanged();
}

void Scene::setFilterAndElevation(uint16_t both)
{
    // The low byte is the filter and the high byte the elevation: 258 is 1 * 256 + 2, so filter 2
    // with elevation 1. Values out of range become FILTER_ALL and ELEVATION_PLAN.
    const int filter = both % 256, elevation = both / 256;
    // The filter goes first, because it may set an elevation of its own, and because setElevation
    // accepts the custom one only under the attach object filter.
    setFilter(filter < FILTER_DEFAULT ? Filter(filter) : FILTER_ALL);
    setElevation(elevation < ELEVATION_DEFAULT ? Elevation(elevation) : ELEVATION_PLAN);
}

void Scene::setView(ViewType view)
{
    // The title stays empty for VIEW_POSITION and for a value outside the table.
    setTitle({});
    if (view < std::size(NAMED_VIEWS)) {
        const NamedView &named = NAMED_VIEWS[view];
        // The filter must come before the elevation. It may bring back a saved elevation, which
        // the one of the view then replaces; and on entering the attach object filter it has to
        // save the elevation shown until now.
        applyFilter(named.filter);
        applyElevation(named.elevation);
        showDatum = named.rigging;
        includeDatumInRect = view != VIEW_POSITION;
        labelOptions.setFlag(TEXT_TRIM, named.rigging);
        if (view == VIEW_POSITION) {
            plotProjection.setLandscape(false);
            setDisplayMode(DISPLAY_HEAD_NUMBERS);
        } else {
            setTitle(viewText(view));
        }
    }
    // Unlike setFilter and setElevation, this rebuilds and signals even when the same view is set
    // again, since display options may have changed as well.
    rebuild();
    emit filterChanged(shownFilter);
    emit elevationChanged(shownElevation);
    emit viewChanged();
}

// ---- Angles ----------------------------------------------------------------------------------------------

void Scene::changeAngle(float from, float to, AngleSetter set, AngleSignal announce)
{
    // NaN and infinity are dropped before they reach the projection. qFuzzyCompare is relative, so
    // next to 0 only 0 itself counts as equal and even a tiny first step is applied.
    if (qFuzzyCompare(from, to) || !std::isfinite(to))
        return;
    (plotProjection.*set)(to);
    rebuild();
    emit(this->*announce)(to);
    emit viewChanged();
}

// At the limit of 90 degrees the angle is announced again, to set back a control that has gone further.
void Scene::adjustAngle(float from, float by, AngleSetter set, AngleSignal announce)
{
    // From 80 a step of 15 gives 90. A further step of 5 gives 90 again: the angle is announced,
    // and changeAngle then finds nothing to do. Only steps are limited here; the plain setters
    // pass on any finite angle.
    const float to = std::clamp(from + by, -90.0f, 90.0f);
    if (by != 0 && qFuzzyCompare(from, to))
        emit(this->*announce)(from);
    changeAngle(from, to, set, announce);
}

void Scene::setPlotRotation(float degrees)
{
    changeAngle(plotProjection.rotation(), degrees, &PlotProjection::setRotation,
                &Scene::plotRotationChanged);
}

void Scene::setPlotAzimuth(float degrees)
{
    changeAngle(plotProjection.azimuth(), degrees, &PlotProjection::setAzimuth, &Scene::plotAzimuthChanged);
}

void Scene::setPlotElevation(float degrees)
{
    changeAngle(plotProjection.elevation(), degrees, &PlotProjection::setElevation,
                &Scene::plotElevationChanged);
}

void Scene::adjustPlotRotation(float degrees)
{
    adjustAngle(plotProjection.rotation(), degrees, &PlotProjection::setRotation,
                &Scene::plotRotationChanged);
}

void Scene::adjustPlotAzimuth(float degrees)
{
    adjustAngle(plotProjection.azimuth(), degrees, &PlotProjection::setAzimuth, &Scene::plotAzimuthChanged);
}

void Scene::adjustPlotElevation(float degrees)
{
    adjustAngle(plotProjection.elevation(), degrees, &PlotProjection::setElevation,
                &Scene::plotElevationChanged);
}

void Scene::resetPlotRotation()
{
    // Does nothing, not even a signal, when the rotation is already 0.
    setPlotRotation(0);
}

void Scene::setLandscape(bool landscape)
{
    if (landscape == plotProjection.landscape())
        return;
    plotProjection.setLandscape(landscape);
    rebuild();
}

// ---- Attach object and group -----------------------------------------------------------------------------

void Scene::setAttachObject(uint itemID)
{
    // An id that finds no object is replaced by the first rig, or by 0 if there is no room or no
    // rig.
    if (!findItem(itemID))
        itemID = shownRoom ? firstOf(shownRoom->rigIds()) : 0;
    // The comparison uses the replaced id, so an unknown id does nothing when the first rig is
    // already chosen.
    if (std::exchange(attachObjectId, itemID) == itemID)
        return;
    emit attachObjectChanged(itemID);
    if (const RenderObject *object = findItem(itemID))
        emit attachObjectNameChanged(object->name);
    // Under another filter the choice is only stored, and the plot is not rebuilt for something it
    // doesn't show.
    if (shownFilter == FILTER_ATTACH_OBJECT) {
        rebuild();
        emit viewChanged();
    }
}

void Scene::setAttachObjectToFirst()
{
    // Relies on findItem finding nothing for 0, which leads to the first rig.
    setAttachObject(0);
}

void Scene::setGroup(uint groupID)
{
    // Only 0 is replaced by the first group. Unlike in setAttachObject, any other id is kept
    // without looking it up.
    if (!groupID && shownRoom)
        groupID = firstOf(shownRoom->groupIds());
    if (std::exchange(shownGroup, groupID) == groupID)
        return;
    emit groupChanged(uint16_t(groupID));
    if (shownFilter == FILTER_GROUP) {
        rebuild();
        emit viewChanged();
    }
}

void Scene::setGroupToFirst()
{
    setGroup(0);
}

void Scene::updateGroup(uint groupId)
{
    // With no group chosen yet, any update is a chance to choose the first. Otherwise the items
    // are taken again only if the updated group is the one on show.
    if (!shownGroup)
        setGroupToFirst();
    else if (groupId == shownGroup && shownFilter == FILTER_GROUP)
        takeItems();
}

void Scene::roomHasBeenCreated()
{
    // Choices made earlier survive a new room; only missing ones are filled in. Both must be
    // settled before titleText, which reads the group and the attach object.
    if (!shownGroup)
        setGroupToFirst();
    if (!attachObjectId)
        setAttachObjectToFirst();
    takeItems();
    setTitle(titleText());
    if (!roomHasChanged)
        emit viewChanged();
}

} // namespace Plot
