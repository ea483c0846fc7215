#include "engine/services/online/download_boxes.h"

#include <QMessageBox>
#include <QProgressDialog>

#include "engine/services/online/url_downloader.h"

void download_show_box(QWidget *box)
{
    box->show();
    box->setFocus();
    box->activateWindow();
    box->raise();
}

void download_show_progress(const UrlDownloader *download, QProgressDialog *dialog)
{
    dialog->setValue(0);
    QObject::connect(download, &UrlDownloader::progress, dialog,
                     [dialog](float fraction) { dialog->setValue(qRound(fraction * 100)); });
}

QMessageBox *download_show_failure(const QString &text, QWidget *parent)
{
    auto *box =
        new QMessageBox(QMessageBox::Critical, QObject::tr("Download failed"), text, QMessageBox::Ok, parent);
    box->setTextFormat(Qt::PlainText); // part of the text comes from the server
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->show();
    return box;
}
