#include "engine/startup/single_start.h"

#include <QFile>
#include <QMessageBox>
#include <QTimer>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>

#include "engine/show/settings/data_dir.h"

// The system frees the lock of a program that was killed. Where a disk knows no locks, everybody may start.
static bool is_taken(int file)
{
    constexpr int attempts = 30; // a program that was just closed needs a moment to end
    constexpr std::chrono::milliseconds pause(100);
    for (int i = 0; i < attempts; ++i) {
        if (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
            return false;
        std::this_thread::sleep_for(pause);
    }
    return true;
}

bool claim_data_directory(const QString &program)
{
    const QString name = datadir_file_path('.' + program.toLower() + ".lock");
    // The lock lasts as long as this file is open: until the program ends.
    int file = open(QFile::encodeName(name), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (file < 0) // the lock file is another user's, or its disk is read-only now
        file = open(QFile::encodeName(name), O_RDONLY | O_CLOEXEC);
    if (file < 0 || !is_taken(file))
        return true;
    close(file);
    constexpr std::chrono::seconds reading_time(10); // a message that nobody closes would cover the show
    QMessageBox box(
        QMessageBox::Information, program,
        QMessageBox::tr("%1 is running already, with the data directory %2.").arg(program, datadir_root()),
        QMessageBox::Ok);
    QTimer::singleShot(reading_time, &box, &QDialog::accept);
    box.exec();
    return false;
}
