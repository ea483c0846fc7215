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

// Saves on the local disk and leaves the slow copying to the operator, which tells how it ended.
void show_backup_to_usb(const QString &destination, FileOperator *files);

// Whoever is logged in now will be when the show is loaded.
void users_mark_auto_login();
int show_save_auto_login(const char *path, int write_status);
