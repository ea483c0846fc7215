#include "media/src/manager/converted_files.h"

#include "engine/foundation/files/files.h"
#include "media/src/library/media_names.h"

#include <algorithm>

namespace
{

constexpr qint64 SECOND = 1'000'000'000;

// The name of the line that tells when the record was written. In a copy without dates the record's file has
// another time. Older servers drop this line.
constexpr char OWN_NAME[] = "/";

// The coarsest step of file times: some disks count only every other second, and the record may have been
// written on one disk and be read on another.
constexpr qint64 COARSEST = 2 * SECOND;

bool is_same(const FileStamp &a, const FileStamp &b)
{
    return a.size == b.size && qAbs(a.time - b.time) <= COARSEST;
}

// True when two times differ by what time zones can differ: some disks know no zones, so their dates move
// with the computer's.
bool is_zones_apart(const FileStamp &a, const FileStamp &b)
{
    constexpr qint64 step = 15 * 60 * SECOND, most = 27 * 4 * step;
    const qint64 apart = qAbs(a.time - b.time), rest = apart % step;
    return a.size == b.size && apart <= most && qMin(rest, step - rest) <= COARSEST;
}

// The film that a file becomes. Files with the same number and name share one film, whatever their endings.
QString film_of(const QString &name)
{
    return threeDigitNumber(folderNumberOfFile(name)) + '/' + fs_strip_extension(name.section('/', -1));
}

struct Lines {
    FileStamp first, second;
    bool hasSecond = false;
};

FilmSource source_of(const Lines &lines, bool isOfOlderServer)
{
    if (!lines.first.exists() && lines.hasSecond)
        return {lines.second.exists() ? FilmSource::AWAY : FilmSource::WAITING, lines.second};
    if (!lines.first.exists() && isOfOlderServer) // an older server still had to convert the file
        return {FilmSource::WAITING, {}};
    if (!lines.hasSecond)
        return {FilmSource::MADE, lines.first};
    return {lines.second.exists() ? FilmSource::REPLACED : FilmSource::FAILED, lines.first};
}

QByteArray line(const FileStamp &version, const QString &name)
{
    return QStringLiteral("%1 %2 ").arg(version.time).arg(version.size).toUtf8() + name.toUtf8() + '\n';
}

} // namespace

// ---- The record ------------------------------------------------------------------------------------------

QByteArray ConvertedFiles::record(qint64 now) const
{
    QByteArray text = line({now, -1}, OWN_NAME);
    for (auto file = sources.begin(); file != sources.end(); ++file) {
        const auto &[state, version] = *file;
        if (state != FilmSource::AWAY && state != FilmSource::WAITING)
            text += line(version, file.key());
        if (state != FilmSource::MADE)
            text += line(state == FilmSource::AWAY || state == FilmSource::REPLACED ? version : FileStamp(),
                         file.key() + '/');
    }
    return text;
}

void ConvertedFiles::read(const QByteArray &record, qint64 written, const Versions &found)
{
    bool areDatesKept = false, isOfOlderServer = true;
    QHash<QString, Lines> files;
    for (const QByteArray &bytes : record.split('\n')) {
        const QString text = QString::fromUtf8(bytes), name = text.section(' ', 2);
        const FileStamp version = {text.section(' ', 0, 0).toLongLong(),
                                   text.section(' ', 1, 1).toLongLong()};
        if (name == OWN_NAME) {
            areDatesKept = qAbs(version.time - written) < 10 * SECOND;
            isOfOlderServer = false;
        } else if (name.endsWith('/')) {
            Lines &lines = files[name.chopped(1)];
            lines.second = version;
            lines.hasSecond = true;
        } else if (!name.isEmpty()) {
            files[name].first = version;
        }
    }
    sources.clear();
    for (auto file = files.begin(); file != files.end(); ++file)
        sources[file.key()] = source_of(*file, isOfOlderServer);
    takeDates(found, areDatesKept);
    findOut(found);
}

// Finds out what has happened to the files since the record was written.
void ConvertedFiles::findOut(const Versions &found)
{
    QHash<QString, QStringList> names; // for each film, the names of files that share it
    for (auto file = sources.begin(); file != sources.end(); ++file)
        names[film_of(file.key())] += file.key();
    const auto isOfAnother = [&](const QString &name, const FileStamp &version, bool isKnown) {
        const QStringList others = names.value(film_of(name));
        return std::any_of(others.begin(), others.end(), [&](const QString &other) {
            const auto &[state, last] = sources[other];
            return other != name && !is_same(last, version) &&
                   (!isKnown || (last.exists() && state != FilmSource::REPLACED));
        });
    };
    QStringList gone, withoutFilm;
    for (auto file = sources.begin(); file != sources.end(); ++file) {
        if (!found.contains(file.key()))
            gone += file.key();
        // When the files of two shows have gone, records of older servers don't tell whose film it is.
        if (file->state == FilmSource::AWAY && isOfAnother(file.key(), file->version, true))
            withoutFilm += file.key();
    }
    for (const QString &name : withoutFilm)
        sources[name] = {FilmSource::WAITING, {}};
    for (auto file = found.begin(); file != found.end(); ++file) {
        const FilmSource::State state = source(file.key()).state;
        const bool isNew = state == FilmSource::UNKNOWN;
        // Older servers had files that moved wait for another conversion.
        const bool mayHaveMoved = isNew || state == FilmSource::WAITING;
        if (mayHaveMoved && !follow(file.key(), *file, gone) && isNew &&
            isOfAnother(file.key(), *file, false))
            sources[file.key()] = {FilmSource::WAITING, {}};
    }
    for (const QString &name : gone)
        go(name);
}

// Takes over the files' present dates when the data directory was copied: some ways to copy give every file
// another date.
void ConvertedFiles::takeDates(const Versions &found, bool areKept)
{
    int asLong = 0, same = 0;
    for (auto file = found.begin(); file != found.end(); ++file) {
        const FileStamp version = sources.value(file.key()).version;
        asLong += version.size == file->size;
        same += is_same(version, *file);
    }
    // A single file with another date may be a new cut that is as long as the one before.
    const bool haveOthers = same == 0, mayBeCopied = asLong > 1 || !areKept;
    for (auto file = found.begin(); file != found.end(); ++file) {
        const auto source = sources.find(file.key());
        if (source == sources.end() || source->version.size != file->size)
            continue;
        if (is_same(source->version, *file) ||
            (haveOthers && (mayBeCopied || is_zones_apart(source->version, *file))))
            source->version = *file;
    }
}

// ---- What happens in the folder --------------------------------------------------------------------------

void ConvertedFiles::come(const QString &name, const FileStamp &version, const QStringList &gone)
{
    if (!sources.contains(name) && !follow(name, version, gone))
        sources[name] = {FilmSource::WAITING, {}};
}

bool ConvertedFiles::follow(const QString &name, const FileStamp &version, const QStringList &gone)
{
    for (auto other = sources.begin(); other != sources.end(); ++other) {
        if (!is_same(other->version, version) || film_of(other.key()) != film_of(name) ||
            (other->state != FilmSource::AWAY && !gone.contains(other.key())))
            continue;
        const FilmSource::State state = other->state;
        sources.erase(other);
        sources[name] = {state, version};
        return true;
    }
    return false;
}

void ConvertedFiles::go(const QString &name)
{
    const auto source = sources.find(name);
    if (source == sources.end() || source->state == FilmSource::AWAY)
        return;
    const bool hasFilm = source->state == FilmSource::MADE && source->version.exists();
    *source = hasFilm ? FilmSource{FilmSource::AWAY, source->version} : FilmSource{FilmSource::WAITING, {}};
}

// ---- What becomes of the files in the folder -------------------------------------------------------------

bool ConvertedFiles::isReplaced(const QString &name) const
{
    const QString film = film_of(name);
    return source(name).state == FilmSource::REPLACED &&
           std::any_of(sources.keyValueBegin(), sources.keyValueEnd(), [&film](const auto &other) {
               const auto &[state, version] = other.second;
               const bool hasFilm = state == FilmSource::MADE || state == FilmSource::WAITING;
               return hasFilm && version.exists() && film_of(other.first) == film;
           });
}

void ConvertedFiles::keep(const QString &name, const FileStamp &version)
{
    if (const FilmSource::State state = source(name).state;
        state == FilmSource::UNKNOWN || state == FilmSource::AWAY)
        sources[name] = {FilmSource::MADE, version};
}

// Notes that the file's conversion was asked for. A file whose film is only made anew keeps its state until
// the conversion ends. A file counts as MADE at once when the library has a film of it, nobody knows of which
// version, and the file's number calls another film.
void ConvertedFiles::ask(const QString &name, const FoundSource &file)
{
    FilmSource &source = sources[name];
    const bool isMadeAnew = source.tellsOf(file.version) && source.state != FilmSource::WAITING &&
                            source.state != FilmSource::AWAY;
    if (isMadeAnew) {
        if (source.state == FilmSource::FAILED) // there is no film yet
            source = {FilmSource::WAITING, {}};
        return;
    }
    source = claimToNumber(source, file) > 0 ? FilmSource{FilmSource::WAITING, file.version}
                                             : FilmSource{FilmSource::MADE, {}};
    replaceOthers(name);
}

void ConvertedFiles::finish(const QString &name, const FileStamp &version, bool succeeded)
{
    FilmSource &source = sources[name];
    if (source.version.exists() && source.version != version)
        return; // a newer version of the file waits
    const bool hadFilm =
        source.tellsOf(version) && (source.state == FilmSource::MADE || source.state == FilmSource::REPLACED);
    if (!succeeded && hadFilm)
        return;
    source = {succeeded ? FilmSource::MADE : FilmSource::FAILED, version};
    replaceOthers(name);
}

// Other files that share the film lose it: the library has only one.
void ConvertedFiles::replaceOthers(const QString &name)
{
    const QString film = film_of(name);
    for (auto other = sources.begin(); other != sources.end(); ++other) {
        if (other.key() == name || !other->version.exists() || film_of(other.key()) != film)
            continue;
        if (other->state == FilmSource::AWAY)
            *other = {FilmSource::WAITING, {}};
        else if (other->state != FilmSource::WAITING)
            other->state = FilmSource::REPLACED;
    }
}
