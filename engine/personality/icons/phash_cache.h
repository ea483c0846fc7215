// Finds the icons that look like a picture. Each icon is known by a perceptual hash: its picture at 8 x 8, a
// bit for each pixel that is brighter than the mean. One cache serves the process, from any thread.
#pragma once

#include <QImage>
#include <QMutex>
#include <map>
#include <vector>

class pHashCache
{
public:
    struct Match {
        uint32_t icon;
        double similarity;
    };

    static uint64_t computeHash(const QImage &image);
    static double similarity(uint64_t a, uint64_t b); // in percent

    static uint64_t hashFor(const QImage &image, uint32_t icon, bool force = false);
    static uint64_t hashForFile(const QString &path, uint32_t icon); // 0 when it is no picture
    // The best first. A maximum of 0 means all.
    static std::vector<Match> findMatches(const QString &path, uint32_t excluded, int maximum,
                                          double minimum);

    static void setLimit(int size); // does nothing: the cache has no limit
    static int limit() { return -1; }
    static int count();
    static void clear();

    // A line for each icon: its id, the separator, its hash.
    static QString separator() { return ":==:"; }
    static void save(const QString &path);
    static void load(const QString &path); // replaces the cache, if the file can be read

private:
    static QMutex mutex;
    static std::map<uint32_t, uint64_t> hashes;
};
