/*
 * Finds fixtures for outside names in two independent ways. headidx_match_words goes through the
 * index in memory and keeps the file stem of the entry that shares the longest beginning and the
 * most words with the model. headmap_fuzzy_files reads the summaries of the files in the heads
 * folder and offers each suitable one to a NearestFile per record, which keeps the path with the
 * fewest typing errors. Both demand an equal channel count and leave a tie to the first candidate.
 */
#include "engine/personality/match/loose_match.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/text/name_keys.h"
#include "engine/foundation/text/text.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"

#include <QDir>
#include <strings.h>

// ---- By words ----

namespace
{

// Without ".ext" and " 16ch".
QByteArray bare_model(QByteArray model)
{
    // Needs at least four characters; headidx_match_words turns shorter models away before it
    // calls this.
    if (model[model.size() - 4] == '.')
        model.chop(4);
    // Four characters are " 8ch", five are " 16ch". "MovingSpot 31ch.xml" thus ends up as
    // "MovingSpot".
    for (const int length : {4, 5})
        if (model.endsWith("ch") && model.size() >= length && model[model.size() - length] == ' ')
            return model.chopped(length);
    return model;
}

// A word ends at a blank or before a capital that follows a small letter, so the last piece is none.
QList<QByteArray> model_words(const QByteArray &model)
{
    QList<QByteArray> words;
    int start = 0;
    for (int i = 0; i < model.size(); ++i) {
        const bool blank = model[i] == ' ';
        if (!blank && !(i && isupper(uchar(model[i])) && islower(uchar(model[i - 1]))))
            continue;
        // Two blanks in a row must not give an empty word, which would count as contained in every
        // name.
        if (i > start)
            words += model.mid(start, i - start);
        // A blank is skipped, while a capital is itself the start of the next word. "MovingSpot"
        // therefore gives "Moving" alone.
        start = blank ? i + 1 : i;
    }
    return words;
}

QByteArray joined(QByteArray text)
{
    // Shortens the text in place, but the array keeps its old size. Returning it as C text makes a
    // new array that ends at the terminating zero.
    text_remove_dashes_blanks(text.data());
    return text.constData();
}

int words_score(const QByteArray &name, const QByteArray &model, const QList<QByteArray> &words)
{
    constexpr int word_score = 100;
    const int common =
        int(std::mismatch(name.begin(), name.end(), model.begin(), model.end()).first - name.begin());
    // A common beginning counts from half of the library's name on: with ten characters, four give
    // 0 and five give 5. A shared word at 100 points normally outweighs it.
    int score = common < name.size() / 2 ? 0 : common;
    for (const QByteArray &word : words)
        score += name.contains(word) ? word_score : 0;
    return score;
}

} // namespace

int headidx_match_words(char *out, const char *manufacturer, const char *model, int channels)
{
    *out = 0;
    if (strlen(model) <= 3)
        return 0;
    const QByteArray bare = bare_model(model);
    const QList<QByteArray> words = model_words(bare);
    const QByteArray maker = joined(manufacturer), wanted = joined(bare);
    int best_score = 0;
    for (const HeadIndexEntry &entry : headidx_entries()) {
        // The count has to be equal even for 0 and 1, which headmap_match takes as unknown.
        if (entry.channel_count != channels || strcasecmp(joined(entry.manufacturer), maker))
            continue;
        const QByteArray name = joined(entry.name);
        // An equal name gets the highest possible value, so no later entry can replace it.
        const int score = strcasecmp(name, wanted) ? words_score(name, wanted, words) : INT_MAX;
        if (score > best_score) {
            best_score = score;
            headidx_set_text(out, HEADMAP_STEM_SIZE, entry.file_stem);
        }
    }
    return best_score > 0;
}

// ---- By edit distance ----

namespace
{

// The nearest manufacturer, within that the nearest name, and within that the nearest mode.
class NearestFile
{
public:
    // Goes down a level only while this file has the best text of the level above, so names are
    // compared within one manufacturer and modes within one name.
    void offer(const ExternalFixture &wanted, const PersonSummary &file, const QString &file_path)
    {
        const QString texts[levels] = {wanted.manufacturer, wanted.name, wanted.mode};
        const char *const offered[levels] = {file.manufacturer, file.short_name, file.mode};
        for (int level = 0; level < levels; ++level) {
            const QString text = QString::fromUtf8(offered[level]);
            const int distance = text_edit_distance(texts[level], text.toLower().simplified());
            if (distance < distances[level]) {
                distances[level] = distance;
                best[level] = text;
                path = file_path;
                // The best name and mode so far belonged to the text just replaced. Set to far,
                // they are taken over from this same file in the next rounds.
                for (int below = level + 1; below < levels; ++below) {
                    distances[below] = far;
                    best[below].clear();
                }
            }
            if (best[level] != text)
                return;
        }
    }

    // The sum is the real limit, because levels that were reset accept almost any distance.
    // Distances of 1, 12 and 17 make 30 and pass; one more error and the file is refused.
    bool near_enough() const { return !path.isEmpty() && distances[0] + distances[1] + distances[2] < 31; }

    QString path;

private:
    static constexpr int levels = 3;
    static constexpr int far = 9999;
    // Distances have to be smaller than these, so a manufacturer may differ by one edit at most.
    int distances[levels] = {2, 16, 16};
    QString best[levels];
};

} // namespace

std::vector<QStringList> headmap_fuzzy_files(const std::vector<ExternalFixture> &records)
{
    std::vector<NearestFile> nearest(records.size());
    // Each file is read once for all records together. The sorting by name makes the winner of a
    // tie the same on each run.
    for (const QString &name : QDir(headidx_folder_file("")).entryList({"*.hed"}, QDir::Files, QDir::Name)) {
        char path[PATH_FIELD_SIZE];
        PersonSummary file;
        if (!pers_hed_path(name.toUtf8(), path, sizeof path) || !pers_read_file_summary(path, &file) ||
            headmap_is_gdtf_mode(file.mode))
            continue;
        for (size_t i = 0; i < records.size(); ++i)
            if (records[i].channels == int(file.channel_count))
                nearest[i].offer(records[i], file, QString::fromUtf8(path));
    }
    std::vector<QStringList> files;
    // Skipped records leave no gap, so a position in the result is not the position of the record.
    for (const NearestFile &file : nearest)
        if (file.near_enough())
            files.push_back({file.path});
    return files;
}

QStringList headmap_fuzzy_file(const ExternalFixture &record)
{
    const std::vector<QStringList> files = headmap_fuzzy_files({record});
    return files.empty() ? QStringList() : files[0];
}
