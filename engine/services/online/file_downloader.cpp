#include "engine/services/online/file_downloader.h"

#include <QTemporaryFile>
#include <QTimer>
#include <algorithm>
#include <utility>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"
#include "engine/services/online/download_boxes.h"
#include "engine/services/online/rk_message_box.h"
#include "engine/services/online/rk_progress_box.h"
#include "engine/services/online/url_downloader.h"

static constexpr int MD5_DIGITS = 32;

FileDownloader::FileDownloader() = default;

FileDownloader::~FileDownloader()
{
    dropCurrent();
    delete messageBox;
}

void FileDownloader::addFile(const QString &url, const QString &targetPath, const QString &title, int size,
                             const QString &md5, bool useTemporaryFile, Check check)
{
    const QString digest = md5.size() < MD5_DIGITS ? QString() : md5;
    pending += Entry{url, targetPath, targetPath, title, size, digest, useTemporaryFile, check};
}

bool FileDownloader::start(bool retry)
{
    QString titles;
    uint32_t bytes = 0;
    for (const Entry &entry : qAsConst(pending)) {
        titles += entry.title.toHtmlEscaped() + "<br/>";
        bytes += uint32_t(std::max(entry.size, 0));
    }
    const QString question = retry ? tr("Would you like to redownload the following files?<br/>%1<br/>The "
                                        "download is approximately %2")
                                   : tr("Would you like to download the following files?<br/>%1<br/>The "
                                        "download is approximately %2");
    ended = false;
    messageBox = new RKMessageBox;
    messageBox->setText(retry ? tr("Some files failed to download") : tr("There are new files available"));
    messageBox->setInformativeText(question.arg(titles, format_byte_size(bytes)));
    messageBox->setOkText(tr("Download"));
    connect(messageBox, &RKMessageBox::dismissed, this, &FileDownloader::msgboxClosed);
    // QDialog::finished comes when the user closes the box's window.
    connect(messageBox, &QDialog::finished, this, &FileDownloader::msgboxFinished);
    download_show_box(messageBox);
    return true;
}

void FileDownloader::msgboxFinished(int result)
{
    host_log_debug("FileDownloader::msgboxFinished(%d)", result);
    msgboxClosed(result == QMessageBox::Ok);
}

void FileDownloader::msgboxClosed(bool ok)
{
    if (RKMessageBox *box = std::exchange(messageBox, nullptr)) {
        box->disconnect(this);
        box->deleteLater();
    }
    if (ok) {
        startDownloads();
    } else {
        pending.clear();
        end();
    }
}

void FileDownloader::startDownloads()
{
    progressBox = std::make_unique<RKProgressBox>(tr("Downloading..."), 0, 100);
    progressBox->setAutoClose(false);
    progressBox->setValue(0);
    connect(progressBox.get(), &QProgressDialog::canceled, this, &FileDownloader::end);
    download_show_box(progressBox.get());
    QTimer::singleShot(1, this, &FileDownloader::next);
}

void FileDownloader::next()
{
    if (ended)
        return;
    while (!pending.isEmpty()) {
        currentEntry = pending.takeFirst();
        if (!chooseDownloadPath()) {
            failed += currentEntry;
            continue;
        }
        progressBox->setLabelText(tr("Downloading %1").arg(currentEntry.title));
        current = new UrlDownloader(currentEntry.url, currentEntry.downloadPath);
        connect(current, &UrlDownloader::downloaded, this, &FileDownloader::onDownloaded);
        connect(current, &UrlDownloader::error, this, &FileDownloader::onError);
        download_show_progress(current, progressBox.get());
        return;
    }
    finishBatch();
}

bool FileDownloader::chooseDownloadPath()
{
    Entry &entry = currentEntry;
    if (!entry.useTemporaryFile) {
        // A download that may still fail its check must not replace the good file.
        const bool isChecked = !entry.md5.isEmpty() || entry.check;
        entry.downloadPath = isChecked ? entry.targetPath + ".download" : entry.targetPath;
        return true;
    }
    QTemporaryFile file;
    file.setAutoRemove(false);
    if (!file.open())
        return false;
    entry.downloadPath = file.fileName();
    return true;
}

bool FileDownloader::isGood() const
{
    const Entry &entry = currentEntry;
    const bool isRight = entry.md5.isEmpty() || !entry.md5.compare(current->md5(), Qt::CaseInsensitive);
    if (isRight && (!entry.check || entry.check(entry.downloadPath)))
        return true;
    log_printf(LEVEL_ERROR, "%s: the server sent something else (%s)", qUtf8Printable(entry.title),
               isRight ? "it can't be read" : "its digest differs");
    return false;
}

void FileDownloader::onDownloaded()
{
    const Entry entry = currentEntry;
    const bool stored = isGood() && fs_move_file_overwrite(entry.downloadPath, entry.targetPath, true);
    dropCurrent();
    if (stored)
        emit downloadedfile(entry.targetPath);
    else
        failed += entry;
    next();
}

void FileDownloader::onError()
{
    progressBox->hide();
    connect(download_show_failure(current->errorText(), nullptr), &QDialog::finished, this,
            &FileDownloader::end);
    dropCurrent();
}

void FileDownloader::dropCurrent()
{
    UrlDownloader *download = std::exchange(current, nullptr);
    if (!download)
        return;
    download->release(this);
    if (currentEntry.downloadPath != currentEntry.targetPath)
        fs_remove_file(currentEntry.downloadPath);
}

void FileDownloader::finishBatch()
{
    if (failed.isEmpty())
        return end();
    progressBox->hide();
    pending += std::exchange(failed, {});
    start(true);
}

void FileDownloader::end()
{
    if (std::exchange(ended, true))
        return;
    dropCurrent();
    if (progressBox)
        progressBox->hide();
    emit done();
}
