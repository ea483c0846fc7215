// Writes the fixtures that come with the programs, and has the library check them.
//
//   build/release/bin/make_fixtures .
//
// The files go to data/user/show/heads, and from there into each new data directory. They stay files: a
// packed library beside them would only hold them twice, and opening a fixture prefers its file.

#include "engine/foundation/files/files.h"
#include "engine/personality/edit/check.h"
#include "engine/personality/edit/error_names.h"
#include "engine/personality/index/index.h"
#include "tools/generate/engine/fixture_types/generic.h"
#include "tools/generate/engine/fixture_types/media_servers.h"
#include "tools/generate/engine/fixture_types/moving_lights.h"
#include "tools/generate/engine/fixture_types/pixel_lights.h"
#include "tools/generate/engine/fixture_types/static_lights.h"

#include <QCoreApplication>
#include <QDir>
#include <clocale>
#include <cstdio>

static const char folder[] = "show/heads";

static bool write_all(FixtureList &fixtures)
{
    pers_no_recent = true;
    for (FixtureMaker &fixture : fixtures) {
        fixture.finish();
        const QByteArray path = QByteArray(folder) + "/" + pers_hed_file_name(fixture.get());
        if (!pers_write_file(path, fixture.get())) {
            fprintf(stderr, "%s can't be written\n", path.constData());
            return false;
        }
    }
    return true;
}

// Some rules look at the files of other fixtures, so all have to be there.
static int count_faulty(const FixtureList &fixtures)
{
    headidx_generate_from_library(folder);
    int faulty = 0;
    for (const FixtureMaker &fixture : fixtures)
        if (pers_check(fixture.get()) && fixture->error_bits) {
            fprintf(stderr, "%s: %s\n", fixture->file_stem, pers_error_codes(fixture->error_bits));
            ++faulty;
        }
    return faulty;
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    setlocale(LC_ALL, "C"); // record files hold numbers with a point
    if (argc != 2 || !QDir::setCurrent(QString(argv[1]) + "/data/user") || !QDir().mkpath(folder)) {
        fprintf(stderr, "make_fixtures SOURCE_FOLDER\n");
        return 2;
    }
    FixtureList fixtures;
    for (const auto make : {generic_types, static_lights, moving_lights, pixel_lights, media_servers})
        for (FixtureMaker &fixture : make())
            fixtures.push_back(std::move(fixture));
    if (!write_all(fixtures))
        return 1;
    printf("%zu fixtures written\n", fixtures.size());
    return count_faulty(fixtures) ? 1 : 0;
}
