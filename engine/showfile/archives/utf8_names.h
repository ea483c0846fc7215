#pragma once

#include <clocale>

// libarchive takes names in the encoding of the locale, and the programs run in "C", which has only ASCII.
// While a Utf8Names object exists, this thread's names are UTF-8.
class Utf8Names
{
public:
    Utf8Names() : own(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), before(uselocale(own)) {}
    ~Utf8Names()
    {
        uselocale(before);
        if (own)
            freelocale(own);
    }
    Utf8Names(const Utf8Names &) = delete;

private:
    locale_t own;
    locale_t before;
};
