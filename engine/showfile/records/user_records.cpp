/*
 * Reads and writes the users and the settings each of them stored. The users' record has two
 * passes, first the fields of every user and then all digests, and both are matched by position in
 * user_table. Stored settings are kept as text in user_settings: capturing writes a settings
 * record into memory, applying reads that text back, and the file's records carry the same text.
 * Its first line holds the versions it was written with, so it can be read whatever version is set
 * at that time.
 */
#include "engine/showfile/records/user_records.h"

#include <cstring>
#include <vector>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/showfile/records/settings_record.h"

// ---- Users -----------------------------------------------------------------------------------------------

// Letters for the password field, which older consoles show. They are derived from the digest.
static const char *password_form(const User &user)
{
    // The one buffer is shared by all calls, so a result lasts only until the next one. Its last
    // byte stays 0 and ends the text.
    static char form[15];
    memset(form, 0, sizeof form);
    if (user.flags & USER_HAS_PASSWORD)
        for (size_t i = 0; i < sizeof form - 1; ++i)
            form[i] = char('A' + user.digest[i] % 26);
    return form;
}

int show_write_users(FILE *file)
{
    rf_scrambled_out = false;
    FieldWriter fields(file);
    fields.put("u,");
    // The last index, not the number of users, which is why the reader's loops run up to and
    // including it.
    fields.hex(uint16_t(USER_SLOTS - 1));
    fields.line_end();
    for (const User &user : user_table) {
        fields.hex(user.flags);
        fields.text(user.name);
        fields.text_block(password_form(user));
        fields.hex(user.group);
        fields.hex(user.colour);
        fields.hex(user.value);
        fields.line_end();
    }
    for (const User &user : user_table) {
        for (uint8_t byte : user.digest)
            fields.hex(byte);
        fields.line_end();
    }
    fields.end_record();
    return 1;
}

static void read_user(FieldReader &fields, int number)
{
    User user = {};
    char password[rf_field_size] = "";
    fields.hex(user.flags);
    fields.text(user.name);
    fields.text(password);
    fields.hex(user.group);
    fields.hex(user.colour);
    fields.hex(user.value);
    // Tested only after all fields are read, so that a user beyond the table is passed over and
    // the next one starts at the right field.
    if (number >= USER_SLOTS)
        return;
    user_table[number] = user;
    // Older files hold the password itself. It has to be set after the assignment above, which
    // replaces the whole user. In newer files the digests follow behind the last user.
    if (!fields.since(FV_KESTO_PASSWORD_HASH))
        user_set_password(number, password);
}

int show_read_users(FILE *file, int)
{
    FieldReader fields(file);
    uint16_t last = 0;
    fields.hex(last);
    for (int i = 0; i <= last && fields.more(); ++i)
        read_user(fields, i);
    if (!fields.since(FV_KESTO_PASSWORD_HASH))
        return 1;
    for (int i = 0; i <= last && fields.more(); ++i) {
        uint8_t digest[sizeof User::digest];
        for (uint8_t &byte : digest)
            fields.hex(byte);
        if (i < USER_SLOTS)
            memcpy(user_table[i].digest, digest, sizeof digest);
    }
    return 1;
}

// ---- The settings that each user stored: a line with the versions, then a settings record ----------------

constexpr int longest_settings = 100000;

static bool has_settings(int user)
{
    // User 0 cannot store settings.
    return user >= 1 && user < USER_SLOTS;
}

int user_capture_settings(int user)
{
    if (!has_settings(user))
        return 0;
    std::vector<char> text(longest_settings);
    rf_open_memory_write(text.data(), text.size());
    rf_printf(nullptr, "%x,%x,\n", unsigned(rf_format_version), unsigned(option_show_format));
    show_write_settings(nullptr);
    size_t length = rf_memory_length();
    // Takes the output off the buffer, which ends with this function. The length has to be fetched
    // before.
    rf_open_memory_write(nullptr, 0);
    if (!length) // too long: the user's stored settings stay
        return 0;
    // show_write_user_settings adds one line end of its own.
    while (length && text[length - 1] == '\n')
        --length;
    user_settings_set(user, text.data(), int(length));
    return 1;
}

int user_apply_settings(int user, int keep, int value)
{
    if (user < 0 || user >= USER_SLOTS || user_settings[user].isEmpty())
        return 0;
    // Holds the text for the whole read, even if the user's entry changes meanwhile.
    const QByteArray text = user_settings[user];
    // Reading the stored text sets its own version, so the current one is kept here and put back
    // at the end.
    const int version = show_file_version, minor = show_file_minor;
    rf_open_memory_read(text.constData(), size_t(text.size()), version, minor);
    rf_begin_read(nullptr, "user settings");
    rf_read_token(nullptr, nullptr);
    // Read in a statement of its own because C++ does not fix the order in which arguments are
    // evaluated, and this number comes first in the text.
    const uint16_t stored_version = rf_read_hex16(nullptr);
    rf_set_version(stored_version, rf_read_hex16(nullptr));
    rf_read_text(nullptr, nullptr, 0); // the record's letter
    show_read_settings(/*file=*/nullptr, keep, value, /*no_images=*/1);
    rf_set_version(version, minor);
    return 1;
}

int show_write_user_settings(FILE *file, int user)
{
    if (!has_settings(user) || user_settings[user].isEmpty())
        return 0;
    rf_scrambled_out = false;
    rf_printf(file, "y,%04x,\n", unsigned(user));
    rf_write_text(file, user_settings[user].constData());
    rf_write_text(file, "\n");
    return 1;
}

int show_write_all_user_settings(FILE *file)
{
    for (int user = 1; user < USER_SLOTS; ++user)
        show_write_user_settings(file, user);
    return 1;
}

int show_read_user_settings(FILE *file, int replace)
{
    const int user = rf_read_hex16(file);
    // Without `replace`, settings that the user already has are kept and the result is 0.
    if (!has_settings(user) || (!replace && !user_settings[user].isEmpty()))
        return 0;
    rf_read_text(file, nullptr, 0); // the two versions: the user's text begins with their line
    rf_read_text(file, nullptr, 0);
    std::vector<char> text(longest_settings);
    if (!rf_read_record_raw(file, text.data(), text.size()))
        return 0;
    user_settings_free(user);
    // Bounded by the buffer in case the text has no closing zero.
    user_settings_set(user, text.data(), int(strnlen(text.data(), text.size())));
    return 1;
}
