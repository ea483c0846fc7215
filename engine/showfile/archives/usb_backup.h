#pragma once
// Copies of the show, with its extra files, to take away.

#include <QString>

class FileOperator;

struct ShowBackup {
    QString show; // both are empty when one of them couldn't be written
    QString extras;
};

ShowBackup show_backup_save(const QString &path);
ShowBackup show_save_to_folder(const QString &folder); // under the show's own name

// Saves the show on the local disk. `files` then copies it to the stick, which is slow, and tells how that
// ended.
void show_backup_to_usb(const QString &destination, FileOperator *files);

// Marks the present user in the show. When the show is loaded, this user is logged in.
void users_mark_auto_login();
int show_save_auto_login(const char *path, int write_status);
