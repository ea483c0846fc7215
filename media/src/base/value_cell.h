// A value that a DMX parameter sets whenever it changes. The object that uses the value owns the cell.
#pragma once

template <typename T> class ValueFilter
{
public:
    virtual ~ValueFilter() = default;
    virtual T apply(T value) { return value; }
};

template <typename T> class ValueCell
{
public:
    explicit ValueCell(T initial = T(), ValueFilter<T> *valueFilter = nullptr)
        : value(initial), filter(valueFilter)
    {
    }
    virtual ~ValueCell() = default;

    virtual const T *set(const T *input)
    {
        value = filter ? filter->apply(*input) : *input;
        return &value;
    }

    T value;
    ValueFilter<T> *filter; // optional, not owned
};
