// A small show with something of most kinds, made of the fixtures that come with the programs.
#pragma once

#include <string>

#include "tests/support/patch.h"

class SampleShow
{
public:
    SampleShow();

    EmptyPatch patch{4};
    const DataDirectory &data = patch.data;
};

// What a show file holds beside its name, who wrote it and when.
std::string show_content(const QByteArray &file);
