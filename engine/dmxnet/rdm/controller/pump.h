// Sends the queued requests, one at a time: the next goes out only when the last was answered or given up.
#pragma once

#include <cstdint>

// Ticks are engine ticks; 0 = none.
extern uint64_t rdm_wait_uid; // whose reply is awaited
extern uint64_t rdm_wait_deadline;
extern uint64_t rdm_ack_timer_due; // when a device that asked for time will have its answer
extern int rdm_queued_msg_pending; // the request in flight fetches a queued message

void rdm_request_pump(); // once a tick
bool rdm_pump_idle();    // nothing is queued or awaited

void rdm_await_reply(uint64_t uid, int ticks); // UID 0 ends the wait
void rdm_await_ack_timer(uint64_t uid, int tenths_of_seconds);
void rdm_fetch_queued_message(uint64_t uid); // at once
