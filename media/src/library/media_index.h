// The lines of a media index, and what is read from them.
#pragma once

#include "media/src/library/media_library.h"

#include <QFileInfo>
#include <QStringList>

// Where thumbnails and media lie now, with a "/" at the end.
struct MediaFolders {
    MediaFolders();
    QString thumbnails;
    QString media;
};

struct MediaLibrary::Contents {
    struct Folder {
        uint32_t elementCount = 0;
        QString folderName; // in the media folder; empty without one
        uint32_t serial = 1;
    };

    // Libraries keep their folders' names while a disk is away.
    void keepFolders(const Contents &before);
    void nameFolders(const QList<QFileInfo> &found); // `found` are the libraries' folders
    Entry parse(const QStringList &fields) const;
    void readLine(const QString &line);
    bool mayStore(const Entry &entry, bool replace) const; // tells the log why not
    void store(const Entry &entry);
    void remove(uint32_t key);
    // The lines of the index by mediaKey, also those of elements whose files are missing.
    std::map<uint32_t, QString> lines() const;
    QString filePath(uint32_t key) const; // empty when the library's folder was never seen
    // Where two films have one number, the older film keeps it if MediaLibrary::keepNumber was called for it.
    void keepNumbers(const Contents &before);
    void keepNames(const Contents &before);   // elements keep their names while their files are the same
    void keepMissing(const Contents &before); // lines of missing files stay: they may still come
    // Consoles compare serials, so none may fall when the same library is read anew.
    void continueSerials(const Contents &before);

    const MediaFolders dataFolders;
    QString mediaFolder;
    std::map<uint32_t, EntryPointer> entries; // by mediaKey
    std::map<uint32_t, QString> awaited;      // lines whose files aren't there
    std::array<Folder, 256> folders;          // by number, from 0
    bool valid = true;
    bool refusedLines = false;
    bool verbose = false;
};

constexpr uint32_t mediaKey(uint32_t library, uint32_t element)
{
    return library * 65536 + (element & 0xFFFF);
}

constexpr uint32_t libraryOfKey(uint32_t key)
{
    return key / 65536;
}

// Whether two entries describe the same media, whatever their serials are.
bool sameMedia(const MediaLibrary::Entry &a, const MediaLibrary::Entry &b);

// The media file that an element line names, made of the line's fields. Names such as "../film.mp4" can't
// lead out of the library's folder.
QString mediaPathOf(const QStringList &fields, const QString &libraryFolder, const MediaFolders &folders);
MediaLibrary::Entry makeMediaEntry(const QStringList &fields, const QString &libraryFolder,
                                   const MediaFolders &folders = {});
