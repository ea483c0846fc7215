// Two further ways to find a fixture for an outside name: by its words, and by counting typing errors.
#pragma once

#include "engine/personality/match/fixture_match.h"

#include <QStringList>
#include <vector>

// `model` may be a file name such as "MovingSpot 31ch.xml". Manufacturer and channel count have to agree.
int headidx_match_words(char *out, const char *manufacturer, const char *model, int channels);

// Searches the files of the heads folder, not the index. The records' texts have to be in lower case. Each
// record that has a file near enough adds a list with that path; the others add nothing.
std::vector<QStringList> headmap_fuzzy_files(const std::vector<ExternalFixture> &records);
QStringList headmap_fuzzy_file(const ExternalFixture &record);
