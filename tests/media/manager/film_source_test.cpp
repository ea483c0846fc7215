/*
 * Checks two decisions about a source film against a table: whether it is due for conversion, and
 * whether its result may take over the number in the library. Each row gives what is on record
 * about the source and what is found on disk, and the loop turns the row into a FoundSource before
 * it asks isDue and claimToNumber. A row's text is printed when its expectation fails, so it has
 * to tell the case by itself.
 */
#include "media/src/manager/film_source.h"

#include <gtest/gtest.h>

// Each line is a thing that happens to users' films.
TEST(FilmSource, TellsWhatIsConvertedAndWhichFilmTakesTheNumber)
{
    using S = FilmSource;
    using F = FoundSource;
    // cut is the version that the source has in each row. before differs from it in its first
    // value alone, 90 against 100, so {S::MADE, before} is a record of another version.
    const FileStamp cut = {100, 5}, before = {90, 5}, unknown;
    // The order counts: the loop takes OLDER_CALLED and what follows it as called by the number,
    // so a new value has to go on the right side of it.
    enum Films { NONE, OLDER, FILM, OLDER_CALLED, CALLED };
    enum Wish { FOUND, ALL, ALL_WHILE_REPLACED };
    const struct {
        const char *what;
        S source;
        Films films;
        Wish wish;
        bool isDue, takesNumber;
    } cases[] = {
        {"came while no server ran", {}, NONE, FOUND, true, true},
        {"an older server has converted it", {}, FILM, FOUND, false, false},
        {"a new cut, on a computer without a record", {}, OLDER_CALLED, FOUND, true, true},
        {"a copy with other dates, whose number calls another film", {}, OLDER, FOUND, true, false},
        {"the same, and the server was killed meanwhile", {S::MADE, unknown}, OLDER, FOUND, true, false},
        {"waits since an older server was killed", {S::MADE, unknown}, NONE, FOUND, true, true},
        {"waits since this one was killed", {S::WAITING, unknown}, FILM, FOUND, true, true},
        {"a new cut came while the one before was converted", {S::WAITING, cut}, CALLED, FOUND, true, true},
        {"nothing new", {S::MADE, cut}, CALLED, FOUND, false, true},
        {"the user took it out of the library", {S::MADE, cut}, NONE, FOUND, false, false},
        {"a new cut", {S::MADE, before}, CALLED, FOUND, true, true},
        {"a new cut of a film that no number called", {S::MADE, before}, FILM, FOUND, true, true},
        {"all are made anew", {S::MADE, cut}, CALLED, ALL, true, true},
        {"all are made anew, also those that no number calls", {S::MADE, cut}, FILM, ALL, true, false},
        {"stopped, and the server starts again", {S::FAILED, cut}, NONE, FOUND, false, true},
        {"stopped, and all are wanted", {S::FAILED, cut}, NONE, ALL, true, true},
        {"a new cut failed, and all are wanted", {S::FAILED, cut}, FILM, ALL, true, true},
        {"what failed comes in another version", {S::FAILED, before}, NONE, FOUND, true, true},
        {"another show's film plays", {S::REPLACED, cut}, CALLED, ALL_WHILE_REPLACED, false, true},
        {"the other show has gone, and all are wanted", {S::REPLACED, cut}, CALLED, ALL, true, true},
        {"put away and back", {S::AWAY, cut}, FILM, FOUND, false, true},
        {"put away and back, and its film has gone", {S::AWAY, cut}, NONE, FOUND, true, true},
        {"put away and back as another cut", {S::AWAY, before}, FILM, FOUND, true, true},
    };
    for (const auto &c : cases) {
        F file;
        file.version = cut;
        file.film = c.films == NONE                               ? F::NO_FILM
                    : c.films == OLDER || c.films == OLDER_CALLED ? F::OLDER_FILM
                                                                  : F::FILM;
        file.isCalled = c.films >= OLDER_CALLED;
        file.isWanted = c.wish != FOUND;
        file.isReplaced = c.wish == ALL_WHILE_REPLACED;
        EXPECT_EQ(isDue(c.source, file), c.isDue) << c.what;
        // The claim matters only for a film that gets converted, so takesNumber isn't looked at in
        // rows with isDue false.
        if (c.isDue) {
            EXPECT_EQ(claimToNumber(c.source, file) > 0, c.takesNumber) << c.what;
        }
    }
}
