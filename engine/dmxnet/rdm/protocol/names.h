// The numbers of RDM in the console's words.
#pragma once

#include <QString>
#include <cstdint>

const char *rdm_pid_name(int pid);
const char *rdm_data_type_name(int type);
const char *rdm_nack_text(int reason);
const char *rdm_ftc_status_text(int status);
QString rdm_uid_text(uint64_t uid); // "21A4-0000012F"
