/*
 * Compares pictures by 64-bit hashes kept in one map by icon id. Hashes enter the map through
 * hashFor, or from a saved file through load; findMatches hashes a picture and ranks the stored
 * icons by the share of equal bits. One mutex guards the map. It is not recursive, so code that
 * holds it may call computeHash and similarity, which don't lock, but not count or hashFor.
 */
#include "engine/personality/icons/phash_cache.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/files/text_lines.h"

#include <QDebug>
#include <algorithm>
#include <bit>
#include <cinttypes>
#include <numeric>

QMutex pHashCache::mutex;
std::map<uint32_t, uint64_t> pHashCache::hashes;

constexpr int hash_side = 8;
constexpr int hash_bits = hash_side * hash_side;

uint64_t pHashCache::computeHash(const QImage &image)
{
    if (image.isNull())
        return 0;
    // The picture is stretched to the square whatever its proportions, so that each hash has the
    // same 64 places.
    const QImage small = image.scaled(hash_side, hash_side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                             .convertToFormat(QImage::Format_Grayscale8);
    int grey[hash_bits];
    for (int i = 0; i < hash_bits; ++i)
        grey[i] = qGray(small.pixel(i % hash_side, i / hash_side));
    const double mean = std::accumulate(grey, grey + hash_bits, 0.0) / hash_bits;
    uint64_t hash = 0;
    // Bit i stands for column i % 8 of row i / 8: the pixel at column 3 of row 2 is bit 19. A
    // picture of one even grey has no pixel above its mean and gets 0, the same as a null image.
    for (int i = 0; i < hash_bits; ++i)
        hash |= uint64_t(grey[i] > mean) << i;
    return hash;
}

double pHashCache::similarity(uint64_t a, uint64_t b)
{
    // The XOR leaves a 1 for each bit that differs: 16 of 64 give 75 percent.
    return (1 - double(std::popcount(a ^ b)) / hash_bits) * 100;
}

uint64_t pHashCache::hashFor(const QImage &image, uint32_t icon, bool force)
{
    const QMutexLocker lock(&mutex);
    // A known icon gets its stored hash and `image` isn't looked at. After a picture has changed,
    // `force` is needed to replace the hash.
    const auto [entry, is_new] = hashes.try_emplace(icon);
    if (is_new || force)
        entry->second = computeHash(image);
    return entry->second;
}

uint64_t pHashCache::hashForFile(const QString &path, uint32_t icon)
{
    const QImage image(path);
    // A file that can't be read must not reach hashFor, which would store 0 for the icon.
    return image.isNull() ? 0 : hashFor(image, icon);
}

std::vector<pHashCache::Match> pHashCache::findMatches(const QString &path, uint32_t excluded, int maximum,
                                                       double minimum)
{
    // count() locks the mutex itself, so it has to be called before the lock below.
    if (!count()) {
        qWarning("No stock icon data in the pHashCache");
        return {};
    }
    const QImage image(path);
    if (image.isNull()) {
        qWarning() << "Failed to load target image:" << path;
        return {};
    }
    const uint64_t target = computeHash(image);
    std::vector<Match> matches;
    const QMutexLocker lock(&mutex);
    // With a minimum of 90, up to 6 differing bits pass (90.6 percent) and 7 don't (89.1).
    for (const auto &[icon, hash] : hashes)
        if (icon != excluded && similarity(target, hash) >= minimum)
            matches.push_back({icon, similarity(target, hash)});
    // Equal matches keep the order of the map, the lower icon id first.
    std::stable_sort(matches.begin(), matches.end(),
                     [](const Match &a, const Match &b) { return a.similarity > b.similarity; });
    if (maximum > 0 && size_t(maximum) < matches.size())
        matches.resize(size_t(maximum));
    return matches;
}

void pHashCache::setLimit(int)
{
    qDebug("Cache is unlimited - size parameter ignored");
}

int pHashCache::count()
{
    const QMutexLocker lock(&mutex);
    return int(hashes.size());
}

void pHashCache::clear()
{
    const QMutexLocker lock(&mutex);
    hashes.clear();
}

void pHashCache::save(const QString &path)
{
    ReplaceFile file(path);
    if (!file.stream())
        return;
    QMutexLocker lock(&mutex);
    for (const auto &[icon, hash] : hashes)
        fprintf(file.stream(), "%" PRIu32 "%s%" PRIu64 "\n", icon, qPrintable(separator()), hash);
    // The map is no longer needed, so other threads needn't wait for the file to be finished.
    lock.unlock();
    if (file.finish())
        printf("Saved Perceptual Hash values to %s\n", qUtf8Printable(path));
}

void pHashCache::load(const QString &path)
{
    const TextLines file = text_lines_read(path);
    if (!file)
        return;
    const QMutexLocker lock(&mutex);
    // Only reached when the file could be read; otherwise the old hashes stay.
    hashes.clear();
    for (const QByteArray &line : file.lines) {
        const QStringList parts = QString::fromUtf8(line).split(separator());
        bool has_icon, has_hash;
        const uint32_t icon = uint32_t(parts[0].toULongLong(&has_icon));
        // value(1) gives an empty string when the separator is missing. That is no number, so the
        // line is skipped. If an id comes twice, the later line counts.
        const uint64_t hash = parts.value(1).toULongLong(&has_hash);
        if (has_icon && has_hash)
            hashes[icon] = hash;
    }
}
