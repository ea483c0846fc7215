#pragma once

#include "engine/personality/library/library.h"

// A personality outside the list: `channels` channels of the given attributes.
Personality *make_person(const char *manufacturer, const char *short_name, const char *mode,
                         std::initializer_list<int> attributes);

// One that has something in every field that a record holds, with no two fields alike.
Personality *make_full_person();

// The record as text, written without scrambling.
QByteArray record_text(const Personality *personality);

// Reads a record of a format version as a show, a file or another console would hold it.
Personality *read_record(const QByteArray &record, int version, const PersonReadOptions &options = {});
