// What RDM writes into the log, and how it tells the host that there is something new to show.
#pragma once

#include <QByteArray>
#include <cstdint>

#include "engine/dmxnet/rdm/options.h"
#include "engine/foundation/host/host.h"

struct RdmMessage;

// Each writes, and works out its arguments, only while its option is set.
#define RDM_LOG(...) (rdm_option(RDM_OPTION_LOG) ? host_log_debug(__VA_ARGS__) : void())
#define RDMRESP_LOG(...) (rdm_option(RDM_OPTION_RESPONDER_LOG) ? host_log_debug(__VA_ARGS__) : void())

// Secret values are left out of both texts.
QByteArray rdm_dump_text(const uint8_t *packet, int length); // in hexadecimal, grouped by fields
QByteArray rdm_data_text(const RdmMessage &message);         // " (7)"

void rdm_refresh_window();
