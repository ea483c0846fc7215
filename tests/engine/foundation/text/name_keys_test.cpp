/*
 * Checks changes made to names in place, keys that let differently written names match, and the
 * reading of separated text. The letter case comes from a function the host supplies, here one
 * that returns a variable of the tests. Single fields are read by handing the position on from
 * call to call, whereas csv_read takes a whole text and finds the rows itself.
 */
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/name_keys.h"

#include <gtest/gtest.h>

static int text_case_mode;
// The comma expression installs the function during static initialisation and yields true for the
// variable.
static const bool connected = (
    host_text_case_mode = [] { return text_case_mode; }, true);

TEST(NameKeys, ChangeTextsInPlace)
{
    const struct {
        int (*change)(char *);
        const char *before, *after;
    } cases[] = {{text_capitalise_words, "big red spot", "Big Red Spot"},
                 {text_remove_dashes_blanks, "a-b c", "abc"},
                 {text_remove_underscores, "_a_b", "ab"},
                 {text_remove_control_chars, "a\tb\xC3\xBC\x7F", "ab\x7F"},
                 {text_keep_number_chars, "Q1.5 x", "1.5"},
                 {text_quotes_to_apostrophes, "12\" disc", "12' disc"},
                 {text_to_file_name_chars, "a*b/c\\d_e", "a-b-c-d-e"}};
    for (const auto &c : cases) {
        // The functions write into their argument, so the literal is first copied to an array.
        char text[40];
        strcpy(text, c.before);
        EXPECT_EQ(c.change(text), 1);
        EXPECT_STREQ(text, c.after);
    }
}

TEST(NameKeys, MatchNamesOfDifferentLibraries)
{
    char key[40] = "old";
    name_match_key(key, "Mac-700 Profile");
    EXPECT_STREQ(key, "mac700profile");
    EXPECT_EQ(name_match_key(key, nullptr), 0);
    EXPECT_STREQ(key, "");
    const struct {
        const char *name, *key;
    } cases[] = {{"Mode 01", "mode1"}, {"RGB10", "rgb10"}, {"V0", "v"}, {"007", "7"}, {"A 100-05", "a10005"}};
    // Leading zeros go: 01 becomes 1 and a lone 0 vanishes. Without its dash 100-05 is one number,
    // which keeps its inner zeros.
    for (const auto &c : cases) {
        name_match_key_nozeros(key, c.name);
        EXPECT_STREQ(key, c.key);
    }
}

TEST(NameKeys, CaseStyleFollowsTheHost)
{
    const struct {
        int mode;
        const char *after;
    } cases[] = {
        {0, "front spot"}, {1, "FRONT SPOT"}, {2, "Front Spot"}, {5, "FRONT SPOT"}, {6, "front spot"}};
    for (const auto &c : cases) {
        char text[] = "front spot";
        text_case_mode = c.mode;
        text_apply_case_style(text);
        EXPECT_STREQ(text, c.after);
    }
}

TEST(Csv, ReadsFieldAfterField)
{
    // A quote closes the field when a comma follows, so the one before c is kept. The last quote
    // is not closed, so its field ends at the comma and keeps the quote.
    const char *line = "a,\"b,\"c\",,\"open,d";
    const char *fields[] = {"a", "b,\"c", "", "\"open", "d"};
    int position = 0;
    for (const char *expected : fields) {
        char field[20];
        position = csv_next_field(line, position, field, sizeof field);
        EXPECT_STREQ(field, expected);
    }
    EXPECT_EQ(position, int(strlen(line)));

    char small[4];
    // The position moves past all six letters and the comma, though three letters fit.
    EXPECT_EQ(csv_next_field("abcdef,g", 0, small, sizeof small), 7);
    EXPECT_STREQ(small, "abc");
    EXPECT_EQ(csv_next_field("ab", 2, small, sizeof small), 2);
    EXPECT_STREQ(small, "");
}

TEST(Csv, SplitsLines)
{
    EXPECT_EQ(csv_split_qstring("a,b,c", ','), QStringList({"a", "b", "c"}));
    // An empty field between commas is kept, the one after the last comma is not.
    EXPECT_EQ(csv_split_qstring("a,,b,", ','), QStringList({"a", "", "b"}));
    EXPECT_EQ(csv_split_qstring("\"a;b\";c", ';'), QStringList({"\"a;b\"", "c"}));
    EXPECT_EQ(csv_split_qstring("", ','), QStringList());
}

TEST(Csv, ReadsRowsWhoseCellsHoldAnything)
{
    const std::pair<const char *, QStringList> cases[] = {
        {"a, \"b,\"\"c\"\"\" ,d", {"1 a|b,\"c\"|d"}},
        {"\"a\nb\";1,5\n\n2;3;4", {"1 a b|1,5", "3 ", "4 2|3|4"}},
        {"\"5\" pipe, left\",1\n\"6,2\n\"7\",3", {"1 5\" pipe, left|1", "2 \"6|2", "3 7|3"}},
        {"a\tb,c\td\n,\n", {"1 a|b,c|d", "2 "}},
    };
    for (const auto &[text, expected] : cases) {
        QStringList rows;
        for (const CsvRecord &row : csv_read(text))
            rows += QString::number(row.line) + ' ' + row.cells.join('|');
        EXPECT_EQ(rows, expected) << text;
    }
}

TEST(Csv, JoinsNumbersToRuns)
{
    EXPECT_EQ(int_list_to_range_text({1, 2, 3, 5, 7, 8}), "1>3,5,7>8");
    EXPECT_EQ(int_list_to_range_text({5, 4, 3}), "5>3");
    EXPECT_EQ(int_list_to_range_text({1, 2, 1}), "1");
    EXPECT_EQ(int_list_to_range_text({7}), "7");
    EXPECT_EQ(int_list_to_range_text({}), "");
}
