/*
 * An interface for whatever can be switched on and off.
 */
#pragma once

class Enableable
{
public:
    virtual ~Enableable() = default;
    virtual bool isEnabled() const = 0;
    virtual void setEnabled(bool on) = 0;
};
