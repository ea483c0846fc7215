/*
 * Lets Qt code ask whether something is on, without switching it.
 */
#pragma once

#include <QObject>

class EnableableFlag
{
public:
    virtual ~EnableableFlag() = default;
    virtual bool isEnabled() const = 0;
};
Q_DECLARE_INTERFACE(EnableableFlag, "EnableableFlag")
