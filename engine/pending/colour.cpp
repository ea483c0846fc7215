// The harmless least of colour calls that aren't built yet.

#include "engine/colour/controllers/head_controllers.h"
#include "engine/colour/gels.h"

void head_controllers_update(Personality *) {}

const GelRecord &gel_find(uint16_t)
{
    static const GelRecord none;
    return none;
}

bool gel_code_exists(uint16_t)
{
    return false;
}

GelCodeParts gel_code_decode(uint16_t)
{
    return {};
}

std::string gel_code_text(uint16_t)
{
    return {};
}
