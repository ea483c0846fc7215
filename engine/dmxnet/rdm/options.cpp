#include "engine/dmxnet/rdm/options.h"

#include "engine/show/settings/options.h"
#include "engine/show/settings/settings.h"

bool rdm_option(uint32_t any_of)
{
    return rdm_options & any_of;
}

bool llrp_enabled()
{
    constexpr uint32_t ENABLED = 0x1;
    return option_llrp_mode & ENABLED;
}

bool llrp_carries_all_rdm()
{
    constexpr uint32_t ALL_RDM = 0x2;
    return option_llrp_mode & ALL_RDM;
}
