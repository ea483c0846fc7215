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

    void keepFolders(const Contents &before);        // one that isn't there may come back
    void nameFolders(const QList<QFileInfo> &found); // those of the media folder
    Entry parse(const QStringList &fields) const;
    void readLine(const QString &line);
    bool mayStore(const Entry &entry, bool replace) const; // tells the log why not
    void store(const Entry &entry);
    void remove(uint32_t key);
    // As they stand in the index, with those that wait for their files.
    std::map<uint32_t, QString> lines() const;
    QString filePath(uint32_t key) const;     // empty when its folder was never seen
    void keepNumbers(const Contents &before); // where younger films have left them
    void keepNames(const Contents &before);   // of files that are still there
    void keepMissing(const Contents &before); // the lines of files that may still come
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

// Whatever their serials are.
bool sameMedia(const MediaLibrary::Entry &a, const MediaLibrary::Entry &b);

// Of the fields of an element line. Names that would lead out of their folders don't.
QString mediaPathOf(const QStringList &fields, const QString &libraryFolder, const MediaFolders &folders);
MediaLibrary::Entry makeMediaEntry(const QStringList &fields, const QString &libraryFolder,
                                   const MediaFolders &folders = {});
