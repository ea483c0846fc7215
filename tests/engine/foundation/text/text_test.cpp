/*
 * Checks the helpers that shorten, compare, read and write texts for display and storage. Several
 * cases lie on both sides of a limit, because that is where a terminator, a character of several
 * bytes or the three dots of a shortened text must still fit.
 */
#include "engine/foundation/text/text.h"

#include <gtest/gtest.h>

// The conversion gives UTF-8, which compares directly with the literals.
static std::string str(const QString &text)
{
    return text.toStdString();
}

TEST(Text, ElidesToTheMaximum)
{
    // The dots count towards the maximum: five letters and three dots make 8. With a maximum of 2
    // there is no room for them, so the text is just cut.
    EXPECT_EQ(str(text_elide("abcdefghij", 8)), "abcde...");
    EXPECT_EQ(str(text_elide("abcdefghij", 10)), "abcdefghij");
    EXPECT_EQ(str(text_elide("abcdefghij", 2)), "ab");
    EXPECT_EQ(str(text_elide("abcdefghij", -1)), "");
}

TEST(Text, AddressesReadTheLowestByteFirst)
{
    const uint32_t address = 192 | 168 << 8 | 0 << 16 | 1u << 24;
    EXPECT_EQ(str(ip_to_qstring(address)), "192.168.0.1");
    EXPECT_EQ(ip_to_bytes(address), "192.168.0.1");
    // The mask has a bit in its lowest and in its highest byte, so the first and last numbers are
    // bold.
    EXPECT_EQ(str(ip_to_bold_qstring(address, 0x01000080)), "<b>192</b>.168.0.<b>1</b>");
}

TEST(Text, ReadsLengths)
{
    // A number without a unit is in millimetres, so 250 is 0.25 m.
    const struct {
        const char *text;
        float metres;
        bool ok;
    } cases[] = {{"2m", 2, true},       {" 250mm ", 0.25f, true}, {"250", 0.25f, true},  {"3cm", 0.03f, true},
                 {"10'", 3.048f, true}, {"12\"", 0.3048f, true},  {"1.5 m", 1.5f, true}, {"abc", 0, false},
                 {"", 0, false},        {"nan", 0, false},        {"1,5m", 0, false}};
    for (const auto &c : cases) {
        // Starting at 9 shows that the function writes its answer for good and bad texts alike.
        uint8_t ok = 9;
        EXPECT_FLOAT_EQ(parse_length(c.text, &ok), c.metres) << c.text;
        EXPECT_EQ(ok, c.ok) << c.text;
    }
}

TEST(Text, WritesByteSizes)
{
    EXPECT_EQ(str(format_byte_size(0)), "0.00 bytes");
    EXPECT_EQ(str(format_byte_size(1023)), "1023.00 bytes");
    EXPECT_EQ(str(format_byte_size(1536)), "1.50 KB");
    // One byte short of 4 GB rounds up to 4.00.
    EXPECT_EQ(str(format_byte_size(4294967295u)), "4.00 GB");
}

TEST(Text, MeasuresHowNearNamesAre)
{
    // Swapping two neighbours counts as one step, but no letter may then be put between them: "ca"
    // to "abc" takes 3.
    const struct {
        const char *a, *b;
        int distance;
    } cases[] = {{"flaw", "lawn", 2}, {"ab", "ba", 1},  {"", "abc", 3},
                 {"abc", "", 3},      {"ca", "abc", 3}, {"x", "x", 0}};
    for (const auto &c : cases)
        EXPECT_EQ(text_edit_distance(c.a, c.b), c.distance) << c.a << " " << c.b;
    EXPECT_EQ(str(text_longest_common_substring("MAC Aura XB", "Aura XIP")), "Aura X");
    // Of two equally long matches, the one that comes first in the first text wins.
    EXPECT_EQ(str(text_longest_common_substring("ab cd", "cd ab")), "ab");
    EXPECT_EQ(str(text_longest_common_substring("", "abc")), "");
}

TEST(Text, FieldsAreCutBetweenCharacters)
{
    // The size includes the terminator. "Bü" takes three bytes, so it needs a size of 4; with 3
    // the half character is dropped.
    const struct {
        const char *text;
        size_t size;
        const char *stored;
    } cases[] = {{"Colour", 4, "Col"},
                 {"Bühne", 3, "B"},
                 {"Bühne", 4, "Bü"},
                 {"a\U0001F3AD", 5, "a"},
                 {"a\U0001F3AD", 6, "a\U0001F3AD"},
                 {"abc", 1, ""}};
    for (const auto &c : cases) {
        char field[8];
        memset(field, 'x', sizeof field);
        QString text = QString::fromUtf8(c.text);
        qstr_to_utf8_buf(text, field, c.size);
        EXPECT_STREQ(field, c.stored);
        EXPECT_EQ(str(text), c.stored);
        EXPECT_EQ(field[c.size - 1], 0);
        // The x behind the given size must survive, which shows that nothing is written past it.
        EXPECT_EQ(field[c.size], 'x');
    }
}

TEST(Text, FileNames)
{
    EXPECT_EQ(name_allowed_chars("Spot 575/2 (rev.B)", 99), "Spot5752revB");
    // A maximum of 6 leaves five characters and room for a terminator.
    EXPECT_EQ(name_allowed_chars("Spot 575", 6), "Spot5");
    EXPECT_TRUE(text_ext_equals("show.shw", ".shw"));
    // The extension begins at the first dot, here ".show.shw".
    EXPECT_FALSE(text_ext_equals("my.show.shw", ".shw"));
    EXPECT_FALSE(text_ext_equals("show", ".shw"));
    EXPECT_EQ(text_random(0).size(), 0);
    EXPECT_TRUE(text_regex_has_match(text_random(200), "^[0-9A-Za-z_]{200}$"));
}
