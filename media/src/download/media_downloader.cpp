/*
 * Asks whether to fetch the missing clips, then handles them one after another. next() finds a
 * missing clip and starts its download, fileDownloaded() unpacks it on another thread, and
 * fileUnpacked() comes back through the event loop, moves `index` on and calls next() again. The
 * run ends through finished() when no clip is left, or through abandon() after a cancel or a
 * failed download. `ended` keeps these two from both reaching end(), which emits done().
 */
#include "media/src/download/media_downloader.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "engine/services/online/download_boxes.h"
#include "engine/services/online/service_settings.h"
#include "engine/services/online/url_downloader.h"
#include "media/src/download/zip.h"
#include "media/src/library/media_names.h"

#include <QMessageBox>
#include <QProgressDialog>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <array>

namespace
{

struct BasicClip {
    const char *serverFile;
    const char *temporaryFile;
    uint32_t library;
    const char *name;

    QString path() const { return libraryFolderPath(library) + '/' + name; }
    bool isMissing() const { return !QFile::exists(path()); }
};

constexpr std::array<BasicClip, 5> BASIC_CLIPS = {{
    {"Vendrel_1_1a.zip", "download1.tmp", 1, "001_train.mp4"},
    {"Vendrel_2_3a.zip", "download5.tmp", 2, "003_cow.mp4"},
    {"Vendrel_2_1a.zip", "download3.tmp", 2, "001_flower.mp4"},
    {"Vendrel_2_2a.zip", "download4.tmp", 2, "002_berries.mp4"},
    {"Vendrel_1_2a.zip", "download2.tmp", 1, "002_water.mp4"},
}};

constexpr int64_t LARGEST_CLIP = 512 * 1024 * 1024; // all five together are 170 MiB

int missing_clips()
{
    return int(std::count_if(BASIC_CLIPS.begin(), BASIC_CLIPS.end(), std::mem_fn(&BasicClip::isMissing)));
}

void log_step(const char *name)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "MediaDownloader::%s()", name);
}

} // namespace

MediaDownloader::MediaDownloader(Decorate decorate)
    : decorate(decorate), basicMediaCount(basicMediaFiles().size()), missingCount(missing_clips()),
      testPictureSource(libraryFolderPath(3) + "/036_Philips_PM5544.png")
{
}

MediaDownloader::~MediaDownloader()
{
    // Empty between downloads, and also when the downloader has been deleted elsewhere, since a
    // QPointer then turns null.
    if (download)
        download->release(this);
}

bool MediaDownloader::isWorthOffering()
{
    if (service_setting(SETTING_DOWNLOAD_SERVER).isEmpty())
        return false;
    const int missing = missing_clips();
    // The files present must be as many as the clips present: with two clips missing, exactly
    // three. A film of the user's own would make it four, and then nothing is offered.
    return missing > 0 && basicMediaFiles().size() == int(BASIC_CLIPS.size()) - missing;
}

bool MediaDownloader::offerDownload()
{
    QMessageBox box;
    decorate(&box);
    box.setWindowFlag(Qt::Dialog);
    box.setIcon(QMessageBox::Warning);
    box.setTextFormat(Qt::RichText);
    if (basicMediaCount > 0) {
        box.setText(tr("<center><b>You have %1 basic media file(s) missing</b></center>").arg(missingCount));
        box.setInformativeText(tr("Would you like to download the Tolvane basic media package?<br><br>"
                                  "The download will be up to 170MiB and contains %1 video clip(s).")
                                   .arg(missingCount));
    } else {
        box.setText(tr("<center><b>You do not have any media installed</b></center>"));
        box.setInformativeText(
            tr("Would you like to download the Tolvane basic media package?<br><br>"
               "The download is about 170MiB and contains 5 video clips. If you choose not "
               "to, a simple test picture will be installed for you. Or you can skip this "
               "installation."));
    }
    // Enter and Escape both mean Skip. It is no standard button, so the answer becomes NoButton
    // and neither branch below runs.
    box.setDefaultButton(box.addButton(tr("Skip"), QMessageBox::RejectRole));
    box.setEscapeButton(box.defaultButton());
    box.addButton(QMessageBox::No);
    box.addButton(QMessageBox::Yes);
    box.exec();

    const QMessageBox::StandardButton answer = box.standardButton(box.clickedButton());
    if (answer == QMessageBox::Yes) {
        // Comes before the download, so that there is something to show if that fails. A failed
        // copy isn't reported yet, since an unpacked clip can still make up for it.
        simpleInstall();
        startDownload();
    } else if (answer == QMessageBox::No) {
        simpleInstall();
        reportInstallFailure();
    }
    return answer != QMessageBox::Yes;
}

void MediaDownloader::simpleInstall()
{
    // Stays true when media or the test picture are there already, because then nothing has to be
    // copied.
    installed = true;
    if (basicMediaCount > 0 || QFile::exists(testPicturePath()))
        return;
    log_printf(LEVEL_INFO, "No basic media present - performing simple install");
    installed = fs_copy_file(testPictureSource, testPicturePath());
    if (installed)
        emit mediaChanged();
}

void MediaDownloader::reportInstallFailure()
{
    if (installed)
        return;
    log_printf(LEVEL_ERROR, "Simple install failed: can't find %s", qUtf8Printable(testPictureSource));
    QMessageBox box(QMessageBox::Critical, {},
                    tr("The installation appears to be broken because there is a file missing (%1).\n\n"
                       "You will need to convert your own media before you can use Vendrel. Refer to the "
                       "manual for instructions.")
                        .arg(testPictureSource),
                    QMessageBox::Ok);
    decorate(&box);
    box.exec();
}

void MediaDownloader::startDownload()
{
    // A folder of its own: in the shared one, others could put a file or a link under these names.
    temporaryFolder = std::make_unique<QTemporaryDir>();
    progressDialog = std::make_unique<QProgressDialog>(tr("Downloading ..."), tr("Cancel"), 0, 100);
    decorate(progressDialog.get());
    // The bar serves several clips. By default the dialog would reset and hide itself as soon as
    // the bar reached its maximum.
    progressDialog->setAutoClose(false);
    progressDialog->setAutoReset(false);
    progressDialog->setMinimumDuration(0);
    progressDialog->setValue(0);
    progressDialog->show();
    connect(progressDialog.get(), &QProgressDialog::canceled, this, &MediaDownloader::canceled);
    // Runs from the event loop, so offerDownload() can return before done() is emitted.
    QTimer::singleShot(1, this, &MediaDownloader::next);
}

QString MediaDownloader::temporaryPath() const
{
    return temporaryFolder->filePath(BASIC_CLIPS[index].temporaryFile);
}

void MediaDownloader::next()
{
    // The timer of startDownload() may fire after the user has cancelled.
    if (ended || !progressDialog)
        return;
    dropDownload();
    while (index < BASIC_CLIPS.size() && !BASIC_CLIPS[index].isMissing())
        ++index;
    if (index == BASIC_CLIPS.size())
        return finished();
    // Counts the clips that are tried, not their places in the package: when the first and third
    // are present, the second shows 1/3 and the fourth 2/3.
    progressDialog->setLabelText(tr("Downloading media file %1/%2").arg(fileCounter).arg(missingCount));
    const QString folder = "http://" + service_setting(SETTING_DOWNLOAD_SERVER) + "/files/";
    download = new UrlDownloader(folder + BASIC_CLIPS[index].serverFile, temporaryPath());
    connect(download, &UrlDownloader::downloaded, this, &MediaDownloader::fileDownloaded);
    connect(download, &UrlDownloader::error, this, &MediaDownloader::error);
    download_show_progress(download, progressDialog.get());
}

void MediaDownloader::fileDownloaded()
{
    const QString path = BASIC_CLIPS[index].path();
    log_printf(LEVEL_INFO, "Unzipping %s", qUtf8Printable(path));
    // From here until fileUnpacked() the thread needs the temporary folder, so abandon() must not
    // end the run meanwhile.
    unpacking = true;
    // The thread works on copies of both paths, as `index` belongs to the GUI thread. The queued
    // call brings the result back there.
    unpacker = std::async(std::launch::async, [this, path, packed = temporaryPath()] {
        QString problem;
        zip_unpack_file(packed, path, LARGEST_CLIP, &problem);
        QMetaObject::invokeMethod(
            this, [this, problem] { fileUnpacked(problem); }, Qt::QueuedConnection);
    });
}

void MediaDownloader::fileUnpacked(const QString &problem)
{
    unpacking = false;
    if (problem.isEmpty()) {
        fs_remove_file(testPicturePath()); // the test picture has the number of the first clip
        installed = true;
    } else {
        // A clip that can't be unpacked doesn't stop the run: its problem is kept for finished(),
        // and the next clip follows.
        problems += tr("%1 couldn't be installed: %2").arg(BASIC_CLIPS[index].name, problem);
    }
    if (ended) // cancelled meanwhile
        return leave();
    ++fileCounter;
    ++index;
    next();
}

void MediaDownloader::finished()
{
    log_step("finished");
    // A cancel that comes later finds this set, so done() isn't emitted a second time.
    ended = true;
    progressDialog->hide();
    if (!problems.isEmpty())
        download_show_failure(problems.join('\n'), nullptr);
    end();
}

void MediaDownloader::canceled()
{
    log_step("canceled");
    abandon();
}

// Unlike a failed unpacking, a failed download ends the whole run, once the user has closed the
// box. Earlier problems are shown with it.
void MediaDownloader::error()
{
    log_step("error");
    // Queued: abandoning may show a box of its own.
    const QString text = (problems << download->errorText()).join('\n');
    connect(download_show_failure(text, progressDialog.get()), &QDialog::finished, this,
            &MediaDownloader::abandon, Qt::QueuedConnection);
}

void MediaDownloader::abandon()
{
    // A cancel and the closed error box can both lead here, and only the first may go on.
    if (std::exchange(ended, true))
        return;
    log_step("abandon");
    dropDownload();
    progressDialog->hide();
    // During an unpacking, fileUnpacked() calls leave() later instead.
    if (!unpacking)
        leave();
}

void MediaDownloader::leave()
{
    // Shows something only if the test picture couldn't be copied and no clip has been unpacked
    // since.
    reportInstallFailure();
    end();
}

void MediaDownloader::dropDownload()
{
    // The member is cleared before the release, so a second call finds nothing to do.
    if (UrlDownloader *old = std::exchange(download, nullptr))
        old->release(this);
}

void MediaDownloader::end()
{
    // Deletes the folder with what is left in it, so no unpacking may still be running.
    temporaryFolder.reset();
    // Also true after a cancel, if some clips had arrived by then. The signal goes out before
    // done().
    if (missing_clips() != missingCount)
        emit mediaChanged();
    emit done();
}
