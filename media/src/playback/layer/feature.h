// Something that can be taken out of service.
#pragma once

class Feature
{
public:
    virtual ~Feature() = default;
    virtual void setActive(bool on) = 0;
    virtual int featureIndex() const = 0;
};
