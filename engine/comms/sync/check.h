#pragma once
// The check pass: a follower reports its change counts in runs of ids, and the master sends whatever differs.
// It covers what a visualiser draws: personalities, stage items, curves and heads.

#include <cstdint>

struct CommsMessage;

// The follower's side. comms_send_patch_change reports the change counts of `count` ids from `start` on.
int comms_send_patch_change(int count, int flags, int kind, uint32_t start);
void sync_check_restart();
// Sends the next run. Between passes it waits a minute or so. 0 while no pass is under way.
int sync_slave_check_step();

// The master's side.
int comms_on_change_counts(int link, const CommsMessage &message);
bool sync_run_begins_pass(const CommsMessage &message);
bool sync_run_ends_pass(const CommsMessage &message);

// Whether the check pass covers this kind. The pass compares nothing but change counts.
bool sync_is_compared(int kind);
