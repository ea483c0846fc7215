#pragma once
// The fixture types that the rows of a patch list mean.

#include <map>
#include <tuple>

#include "engine/console/import/csv_rows.h"

struct Personality;

class RowTypes
{
public:
    explicit RowTypes(const PatchList &list);

    // Loads the row's fixture type; null when there is none. A lamp of one channel that the library lacks
    // becomes a plain dimmer, and is named after its type when the list has no name for it.
    Personality *find(PatchImportRow &row);

    QByteArray lookup_name;           // the file that was looked for last
    std::vector<std::string> likened; // "Old Wash taken for Moving Wash", which only resembles it

private:
    // As the list tells it: type, manufacturer, mode and channel count. Rows that say the same get the same.
    using Wanted = std::tuple<QByteArray, QByteArray, QByteArray, int>;
    struct Found {
        Personality *type = nullptr;
        bool stands_in = false; // a dimmer for a lamp that the library lacks
        QByteArray lookup_name;
    };

    static Wanted wanted_by(const PatchImportRow &row);
    Found search(const PatchImportRow &row, int room) const;

    PatchLayout layout;
    std::map<Wanted, int> rooms; // the fewest channels from such a head to the next one
    std::map<Wanted, Found> known;
};
