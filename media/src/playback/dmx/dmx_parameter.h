// One value of a layer, on one to three channels. A level out of its range gives the default value.
//
// A kind tells what the levels mean; dmx_kinds.h has them. It is a struct with
//   Raw, Value, channels               the types, and how many channels it takes
//   static Value value(Raw)            what a level means
//   static QString text(Value)
#pragma once

#include "media/src/playback/dmx/dmx_value.h"
#include "media/src/base/value_cell.h"

template <typename Kind> class DmxParameter : public IDMXValue
{
public:
    using Raw = typename Kind::Raw;
    using Value = typename Kind::Value;
    static constexpr uint32_t FULL = (1U << Kind::channels * 8) - 1;

    // The names aren't copied.
    DmxParameter(const char *name, const char *shortName, Raw defaultRaw, Raw minRaw = 0,
                 Raw maxRaw = Raw(FULL))
        : value(Kind::value(defaultRaw)), raw(defaultRaw), longName(name), columnName(shortName),
          defaultRaw(defaultRaw), minRaw(minRaw), maxRaw(maxRaw)
    {
    }

    void decode(const channel **cursor) override
    {
        const Raw old = raw;
        raw = read(cursor);
        changed = raw != old || pending;
        valid = inRange(raw);
        if (changed) {
            pending = false;
            value = Kind::value(valid ? raw : defaultRaw);
            ticks = 0;
            report();
            return;
        }
        if (reportAlways)
            report();
        if (ticks < MAX_TICKS)
            ++ticks;
    }

    bool isChanged() const override { return changed || reportAlways; }
    void clearChanged() override { changed = false; }
    uint32_t ticksSinceChange() const override { return ticks; }
    void setChangeFlag(bool *flag) override { changeFlag = flag; }
    void collectLeaves(QList<IDMXValue *> &list) override { list.append(this); }
    const char *name() const override { return longName; }
    const char *shortName() const override { return columnName; }
    QString valueText() const override { return Kind::text(value); }
    QString rawText() const override { return QString::number(raw); }
    QString minText() const override { return QString::number(minRaw); }
    QString maxText() const override { return QString::number(maxRaw); }
    QString defaultText() const override { return QString::number(defaultRaw); }
    unsigned width() const override { return Kind::channels; }
    bool isValid() const override { return valid; }

    virtual bool inRange(Raw level) const { return level >= minRaw && level <= maxRaw; }

    Value value;
    Raw raw;                              // the level as it came
    bool reportAlways = false;            // the observer is told of unchanged values, too
    ValueCell<Value> *observer = nullptr; // optional, not owned

private:
    static Raw read(const channel **cursor)
    {
        if constexpr (Kind::channels == 1)
            return readDmx8(cursor);
        else if constexpr (Kind::channels == 2)
            return readDmx16(cursor);
        else
            return readDmx24(cursor);
    }

    void report()
    {
        if (observer)
            observer->set(&value);
        if (changeFlag)
            *changeFlag = true;
    }

    const char *longName;
    const char *columnName;
    Raw defaultRaw;
    Raw minRaw;
    Raw maxRaw;
    bool changed = false;
    bool pending = true; // the first level counts as a change, whatever it is
    bool valid = true;
    uint32_t ticks = MAX_TICKS;
    bool *changeFlag = nullptr;
};
