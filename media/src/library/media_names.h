// Where media lie in the data directory, and how their library and element numbers stand in the names:
// element 7 of library 12 is "show/media/012_Concert/007_sunset.mp4".
#pragma once

#include <QFileInfo>
#include <QList>
#include <QString>
#include <cstdint>

constexpr char MEDIA_FOLDER[] = "show/media";
constexpr char THUMBNAIL_FOLDER[] = "thumbs/local";
constexpr char CONVERT_FOLDER[] = "convert"; // media that are put here are converted
constexpr char CONVERSION_LOG_FOLDER[] = "log/conversion";
constexpr char MEDIA_INDEX[] = "index.csv";
constexpr char TEXT_THUMBNAIL[] = "thumb_txt.jpg"; // shared by all texts
constexpr char AUDIO_THUMBNAIL[] = "thumb_audio.jpg";
constexpr char UNFINISHED_PREFIX[] =
    ".converting_"; // hidden folders in a library's, where its new media grow. The name of the run follows

constexpr uint32_t LAST_LIBRARY = 255;
constexpr uint32_t LAST_ELEMENT = 255;
constexpr uint32_t FIRST_USER_LIBRARY = 10; // lower numbers belong to the system

QString threeDigitNumber(uint32_t number);

// The number that a name starts with, 0 without one. 0 is never a library or an element.
uint32_t folderNumber(const QString &folder);
uint32_t folderNumberOfFile(const QString &path);
bool splitNumberedName(const QString &name, uint32_t &number, QString &rest); // "7_a" -> 7, "a"
uint32_t numberOfName(const QString &name);
QString nameWithoutNumber(const QString &name);
QString shownNameOfFile(const QString &name); // what consoles show, unless the index gives another

QString mediaRelativePath(const QString &path); // folder and file, to show
QString thumbnailFileName(uint32_t library, uint32_t element);
bool isPlaceholderThumbnail(const QString &path);

// Absolute names stay as they are, so a name from outside goes through fs_safe_name first.
QString dataFilePath(const QString &folder, const QString &name);
QString mediaFilePath(const QString &name);

QString libraryFolderPath(uint32_t library); // the folder that the library has, or else would get
QString unfinishedFolderName();              // this run's folder. Others are left from runs that were killed
QString testPicturePath();
QList<QFileInfo> mediaFiles();
QList<QFileInfo> basicMediaFiles(); // without the test picture
