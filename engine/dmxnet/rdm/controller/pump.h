// Sends the queued requests, one at a time: the next goes out only when the last was answered or given up.
#pragma once

#include <cstdint>

// Ticks are engine ticks; 0 = none.
extern uint64_t rdm_wait_uid; // the device whose reply is awaited
extern uint64_t rdm_wait_deadline;
extern int rdm_queued_msg_pending; // the request in flight fetches a queued message

void rdm_request_pump();              // once a tick
bool rdm_has_ack_timer(uint64_t uid); // the device will be asked for its answer
bool rdm_pump_idle();                 // nothing is queued or awaited
// True when no reply is awaited, and whatever is queued must wait: for devices that asked for time, or lines
// that are searched.
bool rdm_pump_resting();

void rdm_await_reply(uint64_t uid, int ticks); // UID 0 ends the wait
void rdm_fetch_queued_message(uint64_t uid);   // at once

// A device that asked for time is sent nothing until that time is over, and then asked for its answer. A
// device that goes on asking for time counts as silent for a minute.
void rdm_await_ack_timer(uint64_t uid, int tenths_of_seconds);
void rdm_end_ack_timer(uint64_t uid);
bool rdm_ack_timer_runs();
