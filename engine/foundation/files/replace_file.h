// Writing a file so that a full disk or a crash leaves the old one as it was:
//
//   ReplaceFile file(path);
//   if (!file.stream())
//       return 0;
//   fprintf(file.stream(), ...);
//   return file.finish();
#pragma once

#include <QString>
#include <cstdio>

class ReplaceFile
{
public:
    explicit ReplaceFile(const QString &target); // makes its folder
    ~ReplaceFile();                              // drops what wasn't finished
    ReplaceFile(const ReplaceFile &) = delete;
    ReplaceFile &operator=(const ReplaceFile &) = delete;

    // Null when no file can be made beside the target.
    FILE *stream() const { return file; }

    // Puts the new file in place. False when a write failed; then the target is untouched.
    bool finish();

private:
    QString target;
    QString temporary;
    FILE *file;
};
