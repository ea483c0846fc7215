#include "media/src/manager/film_source.h"

bool isDue(const FilmSource &source, const FoundSource &file)
{
    const bool isNewVersion = !source.tellsOf(file.version);
    switch (source.state) {
    // Without a record: an older server may have made the film, or this is a copy on a new computer.
    case FilmSource::UNKNOWN:
        return file.film != FoundSource::FILM || file.isWanted;
    case FilmSource::WAITING:
        return true;
    case FilmSource::MADE:
    case FilmSource::FAILED:
        return isNewVersion || file.isWanted;
    case FilmSource::REPLACED:
        return isNewVersion || (file.isWanted && !file.isReplaced);
    // The library's film may be older than the file, when an earlier version was in the folder meanwhile.
    case FilmSource::AWAY:
        return isNewVersion || file.film != FoundSource::FILM || file.isWanted;
    }
    return false;
}

int claimToNumber(const FilmSource &source, const FoundSource &file)
{
    enum { NONE, MADE_ANEW, NEW_VERSION, NEW_VERSION_OF_CALLED, NEW_FILM };
    const bool isKnown = source.state == FilmSource::MADE || source.state == FilmSource::REPLACED;
    // True when the file's version can't be trusted: copies may have other dates, and look like new versions.
    const bool isVague = source.state == FilmSource::UNKNOWN || (isKnown && !source.version.exists());
    const bool isMadeAnew = isKnown && source.tellsOf(file.version);
    if (isMadeAnew || (isVague && file.film != FoundSource::NO_FILM))
        return file.isCalled ? MADE_ANEW : NONE;
    if (file.film == FoundSource::NO_FILM)
        return NEW_FILM;
    return file.isCalled ? NEW_VERSION_OF_CALLED : NEW_VERSION;
}
