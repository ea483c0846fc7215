// pack_library FOLDER [LIBRARY]: packs the personality files of a folder into "heads.all" (there, unless
// another file is named) and writes its index beside it.

#include "engine/personality/index/pack.h"

#include <cstdio>
#include <string>

int main(int argc, char **argv)
{
    if (argc < 2 || argc > 3) {
        fprintf(stderr, "pack_library FOLDER [LIBRARY]\n");
        return 2;
    }
    const std::string library = argc == 3 ? argv[2] : std::string(argv[1]) + "/heads.all";
    const int count = headlib_pack(argv[1], library.c_str());
    if (count < 0) {
        fprintf(stderr, "%s can't be written\n", library.c_str());
        return 1;
    }
    printf("%d fixtures in %s\n", count, library.c_str());
    return 0;
}
