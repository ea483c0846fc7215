#pragma once
// The files beside a show that it refers to, in one archive.

#include <QString>
#include <functional>

// Archives them next to the show. Returns the archive's path.
QString show_list_extra_files(const QString &show_path, const std::function<void()> &done);
