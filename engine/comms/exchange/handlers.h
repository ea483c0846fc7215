#pragma once
// The messages that carry no show object, a file for each subject with its senders and handlers. A program's
// dispatcher picks the handlers that concern it, and sees to the least length of each message.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/comms/message_fields.h"

// Selection and stage
int comms_on_head_select(int link, const CommsMessage &message);
int comms_on_selection_list(int link, const CommsMessage &message);
// Sends the selection; `heads` holds the first channels of the heads.
int comms_send_selection_list(int link, std::span<const uint32_t> heads);
// The first channels of the selected heads, in the order of selection.
std::vector<uint32_t> comms_selected_heads();
int comms_on_item_move(int link, const CommsMessage &message);
void comms_ask_about_moves(); // call this every tick: see comms_moves_are_answered
int comms_send_view_state_to(int link);
int comms_send_snapshot_request(int link, uint32_t icon_id, int options);

// Levels
int comms_send_channel_data(int link, int count, int first);
int comms_on_channel_request(int link, const CommsMessage &message);
int comms_on_channel_data(int link, const CommsMessage &message);
int comms_on_channels_taken_back(int link, const CommsMessage &message);
int comms_on_type59(int link, const CommsMessage &message); // channels whose values are wanted
// The sender asks for the values of an owner's channels.
int comms_on_type61(int link, const CommsMessage &message);
int comms_on_channel_values(int link, const CommsMessage &message);
int comms_on_type36(int link, const CommsMessage &message); // tells where the console sends its universes

// The programmer
int comms_on_head_list(int link, const CommsMessage &message);
int comms_on_programmer_data(int link, const CommsMessage &message);
int comms_send_programmer(int link);
// Sends changes to the master or the slaves, if "Programmer sync mode" is on.
void comms_send_changed_programmer();

// Between a master and its slaves
int comms_run_remote_command(int link, const CommsMessage &message);
int comms_receive_undo_step(int link, const CommsMessage &message);
int comms_send_undo_step_to_master(int flags, uint32_t kind, uint32_t number, const char *text);
int comms_send_save_request(int flags, uint32_t excluded_ip);
int comms_on_user_settings_request(int link, const CommsMessage &message);
int comms_on_type63(int link, const CommsMessage &message); // a user's flags have changed
int comms_on_test_message(int link, const CommsMessage &message);
