/*
 * Checks the path helpers, many of which edit a char array in place, so the cases copy their text
 * into one first. Finding files whatever their case needs a real folder; the other tests work on
 * text alone.
 */
#include "engine/foundation/files/file_types.h"
#include "engine/foundation/files/paths.h"
#include "tests/support/data_directory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(Paths, TakeTheExtensionGiven)
{
    // 155 characters and .shw just fit; 157 do not, and lose two from the front so that the
    // extension survives.
    const std::string full(155, 'x');
    // An extension already there stays unless replace is set; the dot in a.b/ is none, and an
    // empty path stays empty.
    const struct {
        std::string path;
        const char *extension;
        bool replace;
        std::string result;
    } cases[] = {{"show/abc", "shw", false, "show/abc.shw"},
                 {"show/abc", ".shw", false, "show/abc.shw"},
                 {"show/abc.txt", "shw", false, "show/abc.txt"},
                 {"show/abc.txt", "shw", true, "show/abc.shw"},
                 {"a.b/name", "hed", false, "a.b/name.hed"},
                 {"", "shw", true, ""},
                 {full, "shw", false, full + ".shw"},
                 {full + "yz", "shw", false, full.substr(2) + ".shw"}};
    for (const auto &c : cases) {
        char path[PATH_FIELD_SIZE];
        strcpy(path, c.path.c_str());
        path_set_extension(path, c.extension, c.replace);
        EXPECT_EQ(path, c.result);
    }
}

TEST(Paths, ComeApart)
{
    char path[] = "C:\\shows\\My.Show.shw", name[] = "C:\\shows\\My.Show.shw";
    path_base_name(path);
    EXPECT_STREQ(path, "My.Show");
    path_file_name(name);
    EXPECT_STREQ(name, "My.Show.shw");
    EXPECT_EQ(path_base_name_bytes("/a.b/c.d.e"), "c.d");

    // Each pair is shortened once, so three slashes leave two. A pair at the very start stays.
    const char *slashes[][2] = {{"a//b", "a/b"}, {"//a", "//a"}, {"a///b", "a//b"}, {"", ""}, {"a//", "a/"}};
    for (const auto &c : slashes) {
        char text[10];
        strcpy(text, c[0]);
        path_collapse_slashes(text);
        EXPECT_STREQ(text, c[1]);
    }
    char bad[] = "a/b:c.d";
    name_fix_char(bad);
    EXPECT_STREQ(bad, "a_b_c_d");

    char backup[PATH_FIELD_SIZE];
    backup_file_name("show/my.shw", backup, sizeof backup);
    // The folder stays but the name is made anew, so the test can check just its form.
    EXPECT_THAT(backup, testing::MatchesRegex("show/[A-Z][a-z]+[A-Z][a-z]+[0-9]+backup.sbk"));
}

TEST(Paths, FindFilesWhateverTheirCase)
{
    DataDirectory data;
    data.write("show/heads/Generic_Dimmer.hed", "");
    const QByteArray typed = data.path("show/heads/generic_dimmer.HED").toUtf8();
    const QByteArray stored = data.path("show/heads/Generic_Dimmer.hed").toUtf8();
    EXPECT_EQ(path_resolve_case(typed), stored);
    // Without a folder in front there is no match, though the name differs only in case.
    EXPECT_EQ(path_resolve_case("generic_dimmer.hed"), "");
    EXPECT_EQ(path_resolve_case(data.path("show/heads/none").toUtf8()), "");

    char field[PATH_FIELD_SIZE];
    strcpy(field, typed);
    EXPECT_TRUE(path_fix_case_cstr(field, sizeof field));
    EXPECT_EQ(field, stored);
    QString missing = data.path("show/heads/none");
    EXPECT_FALSE(path_fix_case(missing));
    // Paths that begin with :/ belong to Qt's resources and not to the disk.
    EXPECT_TRUE(path_exists_or_resource(":/anything"));
}

TEST(FileTypes, FollowTheExtension)
{
    // An empty kind accepts plan, an unknown one refuses a.wav. What counts is the text after the
    // last dot of the file name, in upper or lower case.
    const struct {
        const char *path, *kind;
        int matches;
    } cases[] = {{"clip.MP4", "media", 1}, {"clip.mp4", "aud", 0}, {"plan.shw", "shw", 1},
                 {"plan", "mod", 0},       {"plan", "", 1},        {"a.obj/plan", "mod", 0},
                 {"hall.GLB", "mod", 1},   {"a.wav", "none", 0},   {"plan.", "tex", 0}};
    for (const auto &c : cases)
        EXPECT_EQ(file_type_matches(c.path, c.kind), c.matches) << c.path << " " << c.kind;
    EXPECT_EQ(is_image_file("a/b.JPeG"), 1);
    EXPECT_EQ(is_image_file("png"), 0);
}
