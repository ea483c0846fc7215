// A node in the tree of values that a layer reads from its DMX channels.
#pragma once

#include <QList>
#include <QString>
#include <cstdint>

class IDMXValue
{
public:
    using channel = uint8_t;

    IDMXValue() = default;
    virtual ~IDMXValue() = default;
    IDMXValue(const IDMXValue &) = delete; // others point to it
    IDMXValue &operator=(const IDMXValue &) = delete;

    // Reads width() channels and moves the cursor behind them.
    virtual void decode(const channel **cursor) = 0;
    virtual bool isChanged() const = 0;
    virtual void clearChanged() {}
    virtual uint32_t ticksSinceChange() const = 0; // at most MAX_TICKS
    virtual void setChangeFlag(bool *) {}          // set whenever a new value comes
    virtual void collectLeaves(QList<IDMXValue *> &) {}
    virtual const char *name() const = 0;
    virtual const char *shortName() const = 0;
    virtual QString valueText() const { return {}; }
    virtual QString rawText() const { return {}; }
    virtual QString minText() const { return {}; }
    virtual QString maxText() const { return {}; }
    virtual QString defaultText() const { return {}; }
    virtual unsigned width() const = 0; // in channels
    virtual bool isValid() const { return true; }
    virtual bool isReserved() const { return false; }

    static constexpr uint32_t MAX_TICKS = 100;
};

inline uint8_t readDmx8(const IDMXValue::channel **cursor)
{
    return *(*cursor)++;
}

inline uint16_t readDmx16(const IDMXValue::channel **cursor) // coarse, fine
{
    const uint8_t coarse = readDmx8(cursor);
    return uint16_t(coarse << 8 | readDmx8(cursor));
}

inline uint32_t readDmx24(const IDMXValue::channel **cursor)
{
    const uint32_t coarse = readDmx16(cursor);
    return coarse << 8 | readDmx8(cursor);
}
