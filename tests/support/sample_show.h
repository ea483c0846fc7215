// A small show with something of most kinds, made of the fixtures that come with the programs.
#pragma once

#include "tests/support/patch.h"

class SampleShow
{
public:
    SampleShow();

    EmptyPatch patch{4};
    const DataDirectory &data = patch.data;
};

// What a show file says beside who wrote it when.
QByteArrayList show_lines(const QByteArray &file);
