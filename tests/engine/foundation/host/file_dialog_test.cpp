/*
 * Runs the file dialog over a made-up mount table and compares the sidebar while it is open with
 * the one left after it closes. Mounted disks are there just for the time of exec_with_disks,
 * while the places the user had or adds stay.
 */
#include "engine/foundation/host/file_dialog.h"

#include <QFileDialog>
#include <QTemporaryFile>
#include <QTimer>
#include <gmock/gmock.h>

namespace
{

std::vector<std::string> placesOf(const QFileDialog &dialog)
{
    std::vector<std::string> places;
    for (const QUrl &place : dialog.sidebarUrls())
        places.push_back(place.toLocalFile().toStdString());
    return places;
}

TEST(FileDialog, ListsMountedDisksAndKeepsOnlyTheUsersPlaces)
{
    QTemporaryFile mounts;
    ASSERT_TRUE(mounts.open());
    // The table writes a space as octal 040. Disks from /dev on /mnt or below a media folder get
    // listed; root, /mntold, the network share and autofs do not, and a repeated mount or place
    // appears once.
    mounts.write("/dev/sda2 / ext4 rw 0 0\n"
                 "/dev/sda3 /mntold ext4 rw 0 0\n"
                 "/dev/sdb1 /media/anna/TOUR\\0402026 vfat rw 0 0\n"
                 "/dev/sdc1 /media/anna/OWN vfat rw 0 0\n"
                 "/dev/sdd1 /run/media/anna/Grün exfat rw 0 0\n"
                 "nas:/shows /mnt/nas nfs4 rw 0 0\n"
                 "systemd-1 /mnt autofs rw 0 0\n"
                 "/dev/sde1 /mnt ext4 rw 0 0\n"
                 "/dev/sde1 /mnt ext4 rw 0 0\n");
    mounts.close();

    QFileDialog dialog;
    const auto place = [](const char *folder) { return QUrl::fromLocalFile(folder); };
    dialog.setSidebarUrls({place("/media/anna/OWN"), place("/media/anna/GONE")});
    std::vector<std::string> seen;
    // The timer fires inside the dialog's own event loop, the one chance to look while
    // exec_with_disks blocks.
    QTimer::singleShot(0, &dialog, [&] {
        seen = placesOf(dialog);
        EXPECT_EQ(dialog.supportedSchemes(), QStringList("file"))
            << "a place without a path is written nowhere";
        dialog.setSidebarUrls(dialog.sidebarUrls() << place("/srv"));
        dialog.reject();
    });
    exec_with_disks(dialog, mounts.fileName().toUtf8());
    EXPECT_THAT(seen, testing::ElementsAre("/media/anna/OWN", "/media/anna/GONE", "/media/anna/TOUR 2026",
                                           "/run/media/anna/Grün", "/mnt"));
    EXPECT_THAT(placesOf(dialog), testing::ElementsAre("/media/anna/OWN", "/media/anna/GONE", "/srv"));
}

} // namespace
