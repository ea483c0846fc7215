// Runs the procedures that take many ticks, one at a time. Their steps count down, and at 0 they are over.
#pragma once

#include <cstdint>

struct RdmDevice;

enum RdmProcedure {
    RDM_PROC_IDLE = 0,
    RDM_PROC_DISCOVERY = 1,
    RDM_PROC_GET_INFO = 2,
    RDM_PROC_PERSONALITY_INFO = 3,
    RDM_PROC_CHECK_PATCH = 4,
    RDM_PROC_CHECK_STATUS = 5,
    RDM_PROC_PREPARE_DISCOVERY = 6,
    RDM_PROC_SPLITTER_ORDER = 7,
    RDM_PROC_BROWSE = 8,
    RDM_PROC_COPY_PARAMS = 9,
    RDM_PROC_UPLOAD = 10,
    RDM_PROC_RELAY_ORDER = 11,
    RDM_PROC_DOWNLOAD = 12,
    RDM_PROC_BROADCAST_UPLOAD = 13,
};

// Call rdm_tick once a tick: it runs the current procedure, the request pump, and the console's own
// responders.
void rdm_tick();

int rdm_proc_state_get(); // RdmProcedure
int rdm_proc_step_get();
int rdm_proc_is_discovering();
int rdm_status_polling_active();
const char *rdm_proc_status_text(); // of the last procedure that has a text
void rdm_proc_abort();

// ---- Discovery. It takes over from whatever runs, and leads on to reading the devices. ----

// A universe may be RDM_ALL_UNIVERSES. The texts are for the user.
const char *rdm_start_discovery(int universe);
void rdm_start_discovery_all();
const char *rdm_rediscover_universe(int universe); // checks the patch afterwards
int rdm_discover_ports(int universe);              // 0 when there is nothing to ask
const char *rdm_request_tod(int universe);         // asks the nodes what they have found already

// ---- These give 0 while another procedure runs. ----

int rdm_start_get_info(int universe); // a status poll gives way to it
int rdm_start_check_patch();
int rdm_start_check_status();
// Reads rdm_browse_pid from every device. When refused, the reading starts later by itself.
int rdm_start_browse_read();
// Gives the values of the device whose parameters were read to all others of its model.
constexpr int RDM_ALL_PIDS = 0xFFFF;
int rdm_start_param_copy(uint64_t source, int pid);
// Makes a fixture type of the device's slots.
int rdm_start_personality_info(int index);
int rdm_start_personality_info_uid(uint64_t uid);

// ---- For the procedures themselves ----

extern int rdm_proc_state;
extern int rdm_proc_step;
extern uint16_t rdm_proc_universe;
extern uint64_t rdm_proc_start_tick;
extern uint64_t rdm_proc_step_tick;
extern uint64_t rdm_last_poll_tick; // of the last discovery or status poll that started by itself
extern int rdm_check_patch_pending; // the patch is checked once the devices have been read
extern int rdm_proc_wait;           // passes waited within a step
extern uint8_t rdm_proc_deferred;   // rdm_start_browse_read was refused
extern int rdm_copy_count;

void rdm_proc_start(RdmProcedure procedure, int step);
void rdm_proc_go_to(int step);      // notes the tick for rdm_proc_waited
bool rdm_proc_waited(double ticks); // more than `ticks` since rdm_proc_go_to

// The devices that a step goes through, as they were when it began: the table may be sorted or grow
// meanwhile.
void rdm_proc_rewind();
RdmDevice *rdm_proc_device(); // the device that the step is at; null after the last
void rdm_proc_next_device();

// Everything that was asked is answered, but for devices that have been asking for more time for long.
bool rdm_proc_replies_in();

void rdm_begin_discovery(); // on rdm_proc_universe
void rdm_begin_get_info();
void rdm_begin_check_patch();
void rdm_discovery_step();
void rdm_get_info_step();
void rdm_personality_info_step();
void rdm_check_patch_step();
void rdm_check_status_step();
void rdm_browse_step();
void rdm_param_copy_step();
