/*
 * Builds the shared blocks by adding the members in the order of their channels. The add calls
 * thus fix the layout: moving one shifts the channels behind it.
 */
#include "media/src/playback/dmx/layer_groups.h"

#include "media/src/render/layer/layer_geometry.h"

PositionGroup::PositionGroup(Form form) : DmxGroup("Position")
{
    add(x).add(y).add(scaleX).add(scaleY).add(rotation);
    if (form != NO_MIRROR_AND_STRETCH)
        add(mirror);
    if (form == FULL)
        add(stretch);
    // These five report on each decode, so their isChanged is always true and the group's flag
    // goes up each time. Only ticksSinceChange tells whether a level really changed.
    x.reportAlways = y.reportAlways = scaleX.reportAlways = scaleY.reportAlways = rotation.reportAlways =
        true;
}

// The cells are held as bare pointers, so the geometry must live as long as this group is decoded.
void PositionGroup::bindGeometry(LayerGeometry &geometry)
{
    rotation.observer = geometry.rotateZCell();
    x.observer = geometry.offsetXCell();
    y.observer = geometry.offsetYCell();
    scaleX.observer = geometry.zoomXCell();
    scaleY.observer = geometry.zoomYCell();
    mirror.observer = geometry.mirrorModeCell();
    stretch.observer = geometry.stretchModeCell();
}

MaskGroup::MaskGroup(bool omitStretch) : DmxGroup("Mask")
{
    add(folder).add(file).add(inverted).add(mirror);
    if (!omitStretch)
        add(stretch);
}

PhysFxGroup::PhysFxGroup()
{
    add(effect).add(parameter1).add(parameter2).add(parameter3);
}

KeystoneGroup::KeystoneGroup() : DmxGroup("Keystone")
{
    add(a).add(b).add(c).add(d).add(e).add(f).add(x).add(y);
}

bool KeystoneGroup::isOutOfDate() const
{
    // 0x8080 is a level of 128 on both the coarse and the fine channel. A and B aren't looked at.
    for (const DmxFineLevel *corner : {&c, &d, &e, &f, &x, &y})
        if (corner->raw != 0x8080)
            return false;
    return true;
}
