// The ffmpeg program that stands beside ours. Start it with a list of arguments, never by a command line.
#pragma once

#include <QString>
#include <QStringList>

QString ffmpeg_path(); // also when there is none
QStringList ffmpeg_default_args();
