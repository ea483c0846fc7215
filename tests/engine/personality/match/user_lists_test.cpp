// User tags, and the list of fixtures used last.

#include "engine/personality/index/pack.h"
#include "engine/personality/match/used_heads.h"
#include "engine/personality/match/user_tags.h"
#include "tests/support/shipped_library.h"

// Both lists are global, so the helpers look at the index and the list directly instead of keeping
// a copy.
class UserLists : public ShippedLibrary
{
protected:
    static int tagged()
    {
        return int(std::count_if(head_index, head_index + head_index_count,
                                 [](const HeadIndexEntry &e) { return e.library_flags & HEADIDX_USER_TAG; }));
    }

    // Empties the list first, so that the result comes from the given content alone, in the order
    // of the list.
    QStringList loaded_from(const QByteArray &content)
    {
        used_heads_clear();
        data().write("show/used_heads.csv", content);
        used_heads_load(data().path("show"));
        QStringList names;
        for (const UsedHead &entry : used_heads)
            names += entry.file_name;
        return names;
    }
};

TEST_F(UserLists, TagsOutliveARebuild)
{
    EXPECT_EQ(headidx_user_tags("generic", "led par", ""), 5);
    // All five modes were tagged, so the toggle takes one tag away and leaves four.
    EXPECT_TRUE(headidx_toggle_user_tag("Generic_LED Par_RGB 5ch.hed"));
    headidx_refresh_file(path_of("Generic_LED Par_RGB 3ch.hed")); // it was saved
    EXPECT_EQ(tagged(), 4);
    headidx_generate(1);
    EXPECT_EQ(tagged(), 4);
    EXPECT_EQ(headidx_user_tags("", "LED Par", "") + headidx_user_tags("Nobody", "", ""), 0);
    // The first match decides for all: as it is tagged, the tags are removed. The 5 counts the
    // matching entries, including the one that had no tag.
    EXPECT_EQ(headidx_user_tags("Generic", "LED Par", nullptr), 5); // the first one is tagged
    headidx_generate(1);
    EXPECT_EQ(tagged(), 0);

    // The first row is valid, but the control bytes after it make the whole file be refused.
    data().write("show/heads/userheads.csv", "Generic,Par64,\n\x01\x02");
    EXPECT_FALSE(headidx_read_user_tags(path_of("userheads.csv")));
    EXPECT_EQ(tagged(), 0);
}

TEST_F(UserLists, ReadsTheVersionsItKnows)
{
    // The fourth column is hexadecimal and the highest comes first: ff before a. Of the two with
    // a, the later line leads. Dimmer has 100, one more than ff, and is left out. Scanner is found
    // by maker, name and mode, although the file it names is gone.
    const QByteArray entries =
        "# note\n Generic , Par64 ,, a \nGeneric,Scanner,11ch,ff,gone.hed,x\nshort,line\n"
        "Generic,Dimmer,,100\nNobody,Nothing,,100\nGeneric,Fresnel,,a\n";
    const QStringList all = {"Generic_Scanner_11ch.hed", "Generic_Fresnel.hed", "Generic_Par64.hed"};
    for (const char *version : {"V1\n", "V1.1\n", "text\nV0\nV1.7\n"})
        EXPECT_EQ(loaded_from(version + entries), all) << version;
    // Without a version line nothing is read, and V1.0 is refused although V1 and V1.7 are
    // accepted.
    for (const char *version : {"", "V1.0\n", "V2.1\n"})
        EXPECT_EQ(loaded_from(version + entries), QStringList()) << version;
}

TEST_F(UserLists, KeepsEachUsedFixtureOnceAndOnlyThoseOfTheLibrary)
{
    int changes = 0;
    used_heads_set_callback([&] { ++changes; });
    loaded_from("V1.1\nGeneric,Par64,,1\nGeneric,Fresnel,,2\n");
    used_heads_add(load("Generic_Par64"));
    EXPECT_EQ(changes, 2);
    const QStringList both = {"Generic_Par64.hed", "Generic_Fresnel.hed"};
    // Par64 stood behind Fresnel; using it again moves it to the front instead of adding a second
    // row.
    EXPECT_EQ(loaded_from(data().read("show/used_heads.csv")), both);

    // Beside a packed library, the user's own fixtures come into the index last.
    QFile::rename(path_of("Generic_Fresnel.hed"), data().path("own"));
    // Fresnel is moved away while packing, so it is absent from the pack and returns as a loose
    // file. Its row must survive the rebuild.
    headlib_pack(path_of(""), path_of("heads.all"));
    QFile::rename(data().path("own"), path_of("Generic_Fresnel.hed"));
    headidx_generate(1);
    EXPECT_EQ(data().read("show/used_heads.csv").count(".hed"), 2);

    // With pack and stored index gone, the rebuild sees only loose files, and the row of the
    // deleted Par64 is dropped.
    QFile::remove(path_of("heads.all"));
    QFile::remove(path_of("libheadindex.csv"));
    QFile::remove(path_of("Generic_Par64.hed"));
    headidx_generate(1);
    EXPECT_EQ(data().read("show/used_heads.csv"), "V1.1\nGeneric,Fresnel,,2,Generic_Fresnel.hed\n");

    for (const QString &file : files())
        pers_load_file(path_of(file));
    used_heads_add_list(personalities);
    EXPECT_EQ(used_heads_count(), 25);
    EXPECT_STREQ(used_heads_at(0).short_name, "Blinder 4");
    // One past the last position gives an empty entry that can still be read.
    EXPECT_STREQ(used_heads_at(25).short_name, "");
}
