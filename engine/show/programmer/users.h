#pragma once
// Users of the console and the speed masters.

#include <QByteArray>
#include <cstdint>

constexpr int USER_SLOTS = 11; // users 0 to 10
constexpr int SPEED_MASTERS = 100;

enum UserFlag : uint32_t {
    USER_ADMINISTRATOR = 0x4,
    USER_PROGRAMMER = 0x8,
    USER_NO_RECORD = 0x10,
    USER_AUTO_LOGIN = 0x800,
    USER_HAS_PASSWORD = 0x4000,
};

constexpr uint16_t USER_GROUP_GONE = 0xFFFF; // no group ever has this number

struct User {
    uint16_t group; // the group whose heads the user may control, 0 = all, USER_GROUP_GONE = none
    uint32_t flags;
    uint32_t colour;
    uint32_t value;
    char name[16];
    uint8_t digest[32]; // SHA3-256 of the password
};

struct SpeedMaster {
    uint32_t flags; // 0x1 in use, 0x2 half level, 0x8000 locked
    uint32_t word;
    float period;
    float current_period;
    uint16_t tap_time;
    uint16_t level;
    char name[16];
};

extern User user_table[USER_SLOTS];
extern uint16_t current_user;                // 0 = nobody
extern uint16_t console_lock_state;          // 0 = unlocked
extern QByteArray user_settings[USER_SLOTS]; // of users 1 to 10: a settings record as text
extern SpeedMaster speed_masters[SPEED_MASTERS];
extern char speed_master_names_shown[SPEED_MASTERS][16];

void user_set_password(int user, const char *text);
void user_settings_free(int user);
void user_settings_set(int user, const char *text, int length);
int user_current_may_control(int channel);
int user_may_edit_group(int group);
// Call this when a new group takes a deleted group's number: users of the deleted one don't get its heads.
void user_group_gone(int group);
void user_mark_allowed_channels();
int user_select(int user);
void user_select_default();
int user_may_record();
int user_set(int user, const char *name, const char *password, uint32_t flags);
int user_delete(int user);

int speed_master_level(int master);
void speed_master_names();
