// The media by number. Layers, MSEX server and dialogs ask here which file a pair of numbers means, from any
// thread. Changes of the library may read files; look-ups never wait for that.
//
// The library is kept in a text file, "index.csv" in the media folder. Its lines hold fields between commas,
// without quotes:
//
//   12,0,none,none,4                                                        library 12 with its serial
//   12,7,thumb_012_007.jpg,Sunset,1920,1080,250,25,007_sunset.mp4,1         element 7 of it
//
// which are number and number, thumbnail, name, width, height, frames, frame rate, file and serial. A last
// field may follow: when the number was kept (Entry::kept).
#pragma once

#include <QFileInfo>
#include <QList>
#include <QMetaType>
#include <QMutex>
#include <QString>
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>

class MediaLibrary
{
public:
    struct ElementId {
        uint32_t library = 0;
        uint32_t element = 0;
        bool operator==(const ElementId &other) const
        {
            return library == other.library && element == other.element;
        }
    };

    struct Entry {
        ElementId elementId() const { return {library, element}; }
        QString indexLine() const; // with its line end
        // Whether the index may hold this entry: numbers, sizes and names are right, and the file is there.
        bool check(bool log) const;

        uint32_t library = 0;
        uint32_t element = 0;
        QString thumbPath;
        int32_t thumbWidth = 0; // 0 without a readable thumbnail
        int32_t thumbHeight = 0;
        QString name;
        int32_t width = 0;
        int32_t height = 0;
        int32_t length = 0; // in frames
        float frameRate = 0;
        QString mediaPath;
        uint32_t serial = 1; // rises with each change, so that consoles ask for the thumbnail again
        int64_t kept = 0;    // when keepNumber was called last, in ms since 1970; 0: never
    };
    using EntryPointer = std::shared_ptr<const Entry>;

    // Called on the thread that changes the library, in the midst of that: only take note.
    std::function<void()> onChange;

    // With `verbose` 1 the log tells what is wrong with the lines.
    explicit MediaLibrary(const QString &indexFile, int verbose = 0);
    ~MediaLibrary();

    bool reload();
    // Reads an index that was built from the files alone. Media keep their names and the numbers that were
    // kept for them, and a library whose disk was away keeps its lines.
    bool reloadRebuilt(const QString &rebuiltIndex);
    // Follows the folders of libraries that were renamed or have just come. False when nothing has changed.
    bool followFolders(const QList<QFileInfo> &found);
    // Writes the index. False when the disk refuses it, or when `mayReplace` says no once the new file is
    // complete. Then the old file is still there.
    bool write(const QString &path, const std::function<bool()> &mayReplace = {}) const;

    // Adding replaces an element that has the same numbers. False when the entry isn't right.
    bool add(const Entry &entry);
    bool add(uint32_t library, uint32_t element, const QString &thumbnail, const QString &name, int width,
             int height, int length, uint32_t frameRate, const QString &mediaFile);
    void merge(const MediaLibrary &other);
    // Takes the line of a file that has been looked into. The file keeps the name that it has here. False
    // when the line isn't right, or its numbers are those of another file that is there.
    bool update(const QString &line);
    void increaseSerial(uint32_t library, uint32_t element); // the element's thumbnail or file has changed
    // The element keeps its film even if the folder has a younger film with the same number.
    void keepNumber(uint32_t library, uint32_t element);

    // An element whose file is gone keeps its line in the index, but consoles don't see it: while a library
    // is being copied, its files come one by one.
    void await(const ElementId &id);
    bool isAwaited(const ElementId &id) const;
    bool takeArrived(); // takes back awaited elements whose files are there now
    // Forgets the awaited elements of these libraries, and all lines of the index that aren't right. False
    // when there was nothing to forget.
    bool forgetAwaited(const std::set<uint32_t> &libraries);

    // The entry with these numbers. Without one: an entry with empty texts and zeros, never null.
    EntryPointer entry(uint32_t library, uint32_t element) const;
    EntryPointer entry(const ElementId &id) const { return entry(id.library, id.element); }
    // The path of an element's file, also while the file is missing: a layer tries until the disk is back.
    QString filePath(uint32_t library, uint32_t element) const;
    QString thumbPath(uint32_t library, uint32_t element) const { return entry(library, element)->thumbPath; }
    QList<ElementId> elementIds() const; // by library, then by element

    // A library without a folder has an empty name and path, and 0 elements.
    QString libraryName(uint32_t library) const; // the name of its folder
    QString libraryPath(uint32_t library) const;
    uint32_t elementCount(uint32_t library) const;
    uint32_t librarySerial(uint32_t library) const;
    uint32_t userLibraryCount() const;

    bool isValid() const;         // the index had elements, and no line was refused
    bool hasRefusedLines() const; // some element of the index isn't right
    static bool isValidIndex(uint32_t library, uint32_t element);

    // Whether a reader would take this line for a file in that library folder. Leave others out of an index.
    static bool isReadableLine(const QString &line, const QString &libraryFolder);

private:
    struct Contents;

    std::unique_ptr<Contents> read(const QString &path, const Contents *before) const;
    bool replaceContents(const QString &path, bool isRebuilt);
    void take(std::unique_ptr<Contents> fresh);
    bool addChanging(const Entry &entry);
    QString findFolder(uint32_t library);
    void tellOfChange() const;

    const QString indexPath;
    const QString mediaFolder;
    const bool verbose;
    // Held by whatever changes the library, from its first look to its end. Nobody else changes `contents`
    // meanwhile, so it reads them freely.
    mutable QMutex changes;
    mutable QMutex
        mutex; // held for each change of `contents`, and by all others who read them. Never for long
    std::unique_ptr<Contents> contents;
};
Q_DECLARE_METATYPE(MediaLibrary::Entry)
