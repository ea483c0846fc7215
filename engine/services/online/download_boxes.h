// What the user sees of a download, whoever has ordered it.
#pragma once

#include <QString>

class QMessageBox;
class QProgressDialog;
class QWidget;
class UrlDownloader;

void download_show_box(QWidget *box); // in front, with the keyboard
void download_show_progress(const UrlDownloader *download, QProgressDialog *dialog); // from 0 to 100

// Tells why a download failed, without blocking. The box deletes itself when it is closed.
QMessageBox *download_show_failure(const QString &text, QWidget *parent);
