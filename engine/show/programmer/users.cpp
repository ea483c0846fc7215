/*
 * Decides what the selected console user may control, edit and record, and changes the user table.
 * user_select stores the number first and marks the patched channels after that, because the
 * marking asks user_current_may_control, which reads current_user. With user 0 selected, no user's
 * limits apply. user_set and user_delete check for an administrator before they touch a slot, and
 * tell the host afterwards.
 */
#include "engine/show/programmer/users.h"

#include <QCryptographicHash>
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"

User user_table[USER_SLOTS];
uint16_t current_user;
uint16_t console_lock_state;
QByteArray user_settings[USER_SLOTS];

namespace
{

// Slot 0 stands for nobody and keeps no settings, so calls for it do nothing.
bool has_settings(int user)
{
    return user >= 1 && user < USER_SLOTS;
}

// The group whose heads the current user may control, 0 = all heads.
int current_user_group()
{
    return current_user && current_user < USER_SLOTS ? user_table[current_user].group : 0;
}

// A virtual dimmer belongs to no group; a user who controls a head may dim it.
bool dims_head_of_group(const HeadRecord &dimmer, const Group &group)
{
    // The group lists channels, the dimmer has a head number: a channel counts when it is patched
    // under the same head number and one of its head's records has the dimmer's index as
    // vdim_channel.
    return std::any_of(group.heads, group.heads + group.head_count, [&dimmer](uint32_t head) {
        if (!head_patched_record(head) || head_table[head].head_number != dimmer.head_number)
            return false;
        const auto records = head_records(int(head));
        return std::any_of(records.begin(), records.end(), [&dimmer](const HeadRecord &record) {
            return record.vdim_channel == dimmer.index;
        });
    });
}

bool may_edit_users()
{
    if (!current_user || current_user >= USER_SLOTS || (user_table[current_user].flags & USER_ADMINISTRATOR))
        return true;
    cmd_report("Not allowed by current User", 1);
    return false;
}

} // namespace

void user_set_password(int user, const char *text)
{
    if (user < 0 || user >= USER_SLOTS)
        return;
    User &record = user_table[user];
    const QByteArray digest = QCryptographicHash::hash(QByteArray(text), QCryptographicHash::Sha3_256);
    memcpy(record.digest, digest.constData(), sizeof record.digest);
    // The flag tells whether there is a password, since empty text is hashed like any other.
    record.flags = *text ? record.flags | USER_HAS_PASSWORD : record.flags & ~USER_HAS_PASSWORD;
}

void user_settings_free(int user)
{
    if (has_settings(user))
        user_settings[user].clear();
}

void user_settings_set(int user, const char *text, int length)
{
    if (has_settings(user))
        user_settings[user] = QByteArray(text, length);
}

int user_current_may_control(int channel)
{
    const int id = current_user_group();
    if (!id)
        return 1;
    // USER_GROUP_GONE lies above GROUP_MAX, so it finds no group and the user gets no head.
    const Group *group = id <= GROUP_MAX ? group_table[id] : nullptr;
    const HeadRecord *record = head_patched_record(channel);
    if (!group || !record)
        return 0;
    return group_head_lookup(id, channel) ||
           ((record->state & STATE_VDIM_RECORD) && dims_head_of_group(*record, *group));
}

int user_may_edit_group(int group)
{
    if (!current_user_group())
        return 1;
    const Group *edited = group >= 1 && group <= GROUP_MAX ? group_table[group] : nullptr;
    // Entries of 0 are passed over, and a group without heads may be edited, as all_of is true for
    // an empty range.
    return edited && std::all_of(edited->heads, edited->heads + edited->head_count,
                                 [](uint32_t head) { return !head || user_current_may_control(int(head)); });
}

void user_group_gone(int group)
{
    // Users with group 0 are left alone. The others must not get 0 here, as that would open all
    // heads to them.
    for (User &user : user_table)
        if (user.group && user.group == group)
            user.group = USER_GROUP_GONE;
}

void user_mark_allowed_channels()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        const bool allowed = user_current_may_control(int(record->index));
        record->chan_type =
            allowed ? record->chan_type & ~CHAN_USER_BLOCKED : record->chan_type | CHAN_USER_BLOCKED;
    }
}

int user_select(int user)
{
    if (user < 0 || user >= USER_SLOTS)
        return 0;
    current_user = uint16_t(user);
    user_mark_allowed_channels();
    host_user_logged_in();
    return 1;
}

void user_select_default()
{
    // The lowest number with USER_AUTO_LOGIN wins. When there is none, the current selection
    // stays.
    for (int user = 1; user < USER_SLOTS; ++user) {
        if (user_table[user].flags & USER_AUTO_LOGIN) {
            user_select(user);
            return;
        }
    }
}

int user_may_record()
{
    const bool refused =
        current_user && current_user < USER_SLOTS && (user_table[current_user].flags & USER_NO_RECORD);
    return option_programming == 0 && !refused;
}

int user_set(int user, const char *name, const char *password, uint32_t flags)
{
    if (user < 0 || user >= USER_SLOTS || !may_edit_users())
        return 0;
    snprintf(user_table[user].name, sizeof user_table[user].name, "%s", name);
    // The flags go in before the password, which then sets or clears USER_HAS_PASSWORD: flags 0x10
    // end as 0x4010 with a password and as 0x10 without one.
    user_table[user].flags = flags;
    user_set_password(user, password);
    host_users_changed();
    return 1;
}

int user_delete(int user)
{
    if (user < 0 || user >= USER_SLOTS || !may_edit_users())
        return 0;
    user_table[user].name[0] = 0;
    user_set_password(user, "");
    host_users_changed();
    return 1;
}
