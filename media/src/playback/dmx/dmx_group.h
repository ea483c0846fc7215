// Values in the order of their channels. They belong to the object that builds the group.
#pragma once

#include "media/src/playback/dmx/dmx_value.h"

class DmxGroup : public IDMXValue
{
public:
    explicit DmxGroup(const char *name = "DMX Group") : groupName(name) {} // not copied

    // A change of `child` counts as a change of this group, unless `child` is a group: that has its own flag.
    DmxGroup &add(IDMXValue &child);
    DmxGroup &addGroup(IDMXValue &child);

    void decode(const channel **cursor) override;
    bool isChanged() const override { return changed; }
    void clearChanged() override;
    uint32_t ticksSinceChange() const override; // of the child that changed last
    void collectLeaves(QList<IDMXValue *> &list) override;
    const char *name() const override { return groupName; }
    const char *shortName() const override { return groupName; }
    QString valueText() const override;
    unsigned width() const override;
    bool isValid() const override;

private:
    const char *groupName;
    QList<IDMXValue *> children;
    bool changed = false;
};
