// The ffmpeg program that stands beside ours. Start it with a list of arguments, never by a command line.
#pragma once

#include <QString>
#include <QStringList>

QString ffmpeg_path(); // the path is given even if no such file exists
QStringList ffmpeg_default_args();
