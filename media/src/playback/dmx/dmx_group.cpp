/*
 * Passes the calls on to the children in the order in which they were added, which must be that of
 * their channels. A plain child raises this group's flag through the pointer that `add` hands it.
 * A nested group keeps its own flag, so its changes show in ticksSinceChange but not in isChanged.
 */
#include "media/src/playback/dmx/dmx_group.h"

#include <QStringList>
#include <algorithm>

DmxGroup &DmxGroup::add(IDMXValue &child)
{
    child.setChangeFlag(&changed);
    return addGroup(child);
}

DmxGroup &DmxGroup::addGroup(IDMXValue &child)
{
    children.append(&child);
    return *this;
}

void DmxGroup::decode(const channel **cursor)
{
    for (IDMXValue *child : qAsConst(children))
        child->decode(cursor);
}

void DmxGroup::clearChanged()
{
    for (IDMXValue *child : qAsConst(children))
        child->clearChanged();
    // Parameters only raise this flag and never lower it, so it stays up over further decodes
    // until this line.
    changed = false;
}

uint32_t DmxGroup::ticksSinceChange() const
{
    // An empty group thus counts as unchanged for long.
    uint32_t ticks = MAX_TICKS;
    for (const IDMXValue *child : children)
        ticks = std::min(ticks, child->ticksSinceChange());
    return ticks;
}

void DmxGroup::collectLeaves(QList<IDMXValue *> &list)
{
    for (IDMXValue *child : qAsConst(children))
        child->collectLeaves(list);
}

QString DmxGroup::valueText() const
{
    QStringList texts;
    for (const IDMXValue *child : children)
        texts += QString::fromUtf8(child->shortName()) + ':' + child->valueText();
    return '[' + texts.join(QStringLiteral(", ")) + ']';
}

unsigned DmxGroup::width() const
{
    unsigned channels = 0;
    for (const IDMXValue *child : children)
        channels += child->width();
    return channels;
}

bool DmxGroup::isValid() const
{
    return std::all_of(children.begin(), children.end(), [](const IDMXValue *c) { return c->isValid(); });
}
