// The one way to write a file, so that a full disk or a crash leaves the old one as it was:
//
//   ReplaceFile file(path);
//   if (!file.stream())
//       return 0;
//   fprintf(file.stream(), ...);
//   return file.finish();
//
// Don't use QSaveFile: it misses a write that fails at the very end, and then puts an empty file in place.
#pragma once

#include "engine/foundation/files/unfinished_file.h"

#include <QString>
#include <cstdio>
#include <functional>

class QImage;

class ReplaceFile
{
public:
    explicit ReplaceFile(const QString &target); // makes its folder
    ~ReplaceFile();                              // drops what wasn't finished

    // Null when no file can be made beside the target.
    FILE *stream() const { return file; }

    // Waits until all of it is on the disk, which can take seconds: another thread may do that first. Nothing
    // more can be written. False when a write failed.
    bool sync();
    // Puts the new file in place. False when a write failed; then the target is untouched.
    bool finish();

private:
    QString target;
    UnfinishedFile temporary;
    FILE *file;
    bool synced = false;
};

// Replaces a file by content that is in memory already, such as what a QDataStream or QTextStream wrote into
// a QByteArray.
bool replace_file(const QString &target, const QByteArray &content);
// The content that `write` would put into a file, so that another thread can wait for the disk.
QByteArray written_text(const std::function<void(FILE *)> &write);
// Without a format the target's extension tells it.
bool replace_file_with_image(const QString &target, const QImage &image, const char *format = nullptr);
