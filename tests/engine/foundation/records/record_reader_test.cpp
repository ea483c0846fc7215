/*
 * Feeds the reader small texts from memory and checks how it splits them into tokens and fields,
 * turns these into numbers and texts, counts lines and reports problems. open_text() points the
 * reader at a string, token() goes on to the next record, and field() and text_field() take its
 * fields in order. The reader keeps its place between the calls, so the order of the expectations
 * is part of each test.
 */
#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "engine/foundation/records/record_file.h"
#include "tests/support/log_capture.h"

namespace
{

// The input must outlive the reading.
void open_text(const std::string &text)
{
    rf_open_memory_read(text.data(), text.size(), rf_format_version, 0);
    rf_begin_read(nullptr, nullptr);
}

std::string token()
{
    char text[rf_field_size];
    return rf_read_token(nullptr, text) ? text : "(end)";
}

std::string field()
{
    char text[rf_field_size];
    rf_read_string(nullptr, text);
    return text;
}

// The size includes the ending zero byte.
std::string text_field(size_t size = rf_field_size)
{
    std::vector<char> text(size);
    rf_read_text(nullptr, text.data(), size);
    return text.data();
}

TEST(RecordReader, TokensAndFieldsFollowTheBlankAndQuoteRules)
{
    // Blanks around a field go and those inside it stay. Quotes keep the blanks and commas of a
    // field, but in a token these are dropped, and so is a quoted semicolon. Tabs go even from
    // quotes. A backslash outside quotes starts a comment up to the end of the line, whatever
    // separators it holds.
    const struct {
        const char *text;
        const char *token;
        std::vector<std::string> fields;
    } cases[] = {
        {"A, b c ,\"x, y\" ;", "A", {"b c", "x, y"}},
        {"\"a b\"c;", "abc", {}},
        {"\"a,b;c\";", "abc", {}},
        {"A,ab\"cd\";", "A", {"abcd"}},
        {"A,\" b \" ,\"\"c;", "A", {" b ", "c"}},
        {"A,\t1\r\n2,\"x\ty\";", "A", {"12", "xy"}},
        {"A,1, \\ comment; with, all\n2\n,3;", "A", {"1", "2", "3"}},
        {"A,\"back\\slash\",;", "A", {"back\\slash", ""}},
        {"\\ A,1;\n\n  B  ,\xc3\xa9;", "B", {"\xc3\xa9"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        const std::string text = c.text;
        open_text(text);
        EXPECT_EQ(token(), c.token);
        for (const std::string &expected : c.fields)
            EXPECT_EQ(field(), expected);
        EXPECT_TRUE(rf_record_ended);
        EXPECT_EQ(field(), "");
        EXPECT_EQ(token(), "(end)");
    }
}

TEST(RecordReader, NumbersReadLikeTheirTextForms)
{
    const std::string text = "N,ff,1ff,12345,00012345678,\"-1\",0x1F,zz,fedcba9876543210;"
                             "N,-12,08,1234.567890,12.3456789,-0.5,,x;";
    open_text(text);
    token();
    EXPECT_EQ(rf_read_hex8(nullptr), 255);
    // Digits beyond the width leave the low bits: 1ff gives ff, and 12345 gives 2345 as 16 bits.
    EXPECT_EQ(rf_read_hex8(nullptr), 255);
    EXPECT_EQ(rf_read_hex16(nullptr), 0x2345);
    // 00012345678 is cut to 00012345, so leading zeros use up digits.
    EXPECT_EQ(rf_read_hex32(nullptr), 0x12345u) << "at most 8 digits";
    EXPECT_EQ(rf_read_hex16(nullptr), 0xffff);
    EXPECT_EQ(rf_read_hex32(nullptr), 0x1fu);
    EXPECT_EQ(rf_read_hex32(nullptr), 0u);
    EXPECT_EQ(rf_read_hex64(nullptr), 0xfedcba9876543210u);
    EXPECT_EQ(rf_read_hex32(nullptr), 0u) << "the record has ended";

    EXPECT_EQ(token(), "N");
    EXPECT_EQ(rf_read_int(nullptr), -12);
    // Read as decimal: with C's rule for a leading 0, 08 would be a broken octal number and give
    // 0.
    EXPECT_EQ(rf_read_int(nullptr), 8);
    EXPECT_FLOAT_EQ(rf_read_float(nullptr), 1234.567f) << "at most 8 characters";
    EXPECT_FLOAT_EQ(rf_read_float(nullptr), 12.34567f);
    EXPECT_FLOAT_EQ(rf_read_float(nullptr), -0.5f);
    EXPECT_EQ(rf_read_float(nullptr), 0);
    EXPECT_EQ(rf_read_float(nullptr), 0);
}

TEST(RecordReader, UnreadFieldsAreSkippedAndAFieldCanBeReadAgain)
{
    const std::string text = "A,1,\"2;3\",4\n,5;B,7,8;";
    open_text(text);
    EXPECT_EQ(token(), "A");
    // Going to the next token skips the four unread fields of A. The semicolon in quotes doesn't
    // end the record, nor does the line break.
    EXPECT_EQ(token(), "B");
    EXPECT_EQ(field(), "7");
    rf_unread_field();
    EXPECT_EQ(field(), "7");
    EXPECT_EQ(field(), "8");
    // Works for the last field too, though reading it has ended the record.
    rf_unread_field();
    EXPECT_EQ(field(), "8");
    EXPECT_EQ(token(), "(end)");
}

TEST(RecordReader, CountsLinesAndSeesTheExpandedPersonalityComment)
{
    const std::string text = "A,1, \\ first\n2,\n3;\nB,\"\\ Expanded personality from heads.all\";\n"
                             "\\ Expanded personality from heads.all\nC;";
    open_text(text);
    token();
    while (!rf_record_ended)
        field();
    EXPECT_EQ(rf_line_number, 3);
    // The same words come twice. Quoted in B they are a field and must leave the flag alone; as a
    // comment before C they must set it.
    rf_expanded_personality = false;
    EXPECT_EQ(token(), "B");
    EXPECT_FALSE(rf_expanded_personality);
    EXPECT_EQ(token(), "C");
    EXPECT_TRUE(rf_expanded_personality);
}

TEST(RecordReader, RawRecordsReadAgainFromMemory)
{
    const std::string text = "\nu,1,\"a;\\b\", \\ comment\n22,\n3;\nB;";
    open_text(text);
    token();
    EXPECT_EQ(field(), "1");
    char raw[100];
    // Gives the whole record from its token on, although the first field has been read already.
    // The comment goes with its line break, while the other line break stays. A second call finds
    // nothing and mustn't touch B.
    EXPECT_EQ(rf_read_record_raw(nullptr, raw, sizeof raw), ';');
    EXPECT_STREQ(raw, "u,1,\"a;\\b\", 22,\n3;");
    EXPECT_NE(rf_read_record_raw(nullptr, raw, sizeof raw), 0);
    EXPECT_STREQ(raw, "");
    EXPECT_EQ(token(), "B");

    open_text(text);
    token();
    char small[18]; // one byte short
    // The record has 18 characters and needs a 19th byte for the zero. Its last line, "3;", is
    // left out whole, and the reader still finds B afterwards.
    rf_read_record_raw(nullptr, small, sizeof small);
    EXPECT_STREQ(small, "u,1,\"a;\\b\", 22,\n");
    EXPECT_EQ(token(), "B");
}

TEST(RecordReader, PayloadsWithoutATokenStartWithTheirFields)
{
    const std::string text = "12,\"x\"";
    open_text(text);
    // No record has been begun yet, so there is no field to read.
    EXPECT_EQ(rf_read_hex8(nullptr), 0);
    // A null text begins a record without taking a token, which leaves 12 as the first field.
    rf_read_token(nullptr, nullptr);
    EXPECT_EQ(rf_read_hex8(nullptr), 0x12);
    EXPECT_EQ(text_field(), "x") << "the last field may end with the data";
    EXPECT_TRUE(rf_eof);
}

TEST(RecordReader, TextsAreDecodedAndCutBetweenCharacters)
{
    const std::string text = "T,Caf~E9,\"~E9;5\",~~,~G1,~41,~D83D,~1F600,\"~E9;;\",~E9~E8;";
    open_text(text);
    token();
    // A ~ with hexadecimal digits is a code point, and a semicolon ends it where another digit or
    // semicolon follows. What is no escape stays as it is: ~G1 has no digit after the ~, ~41 is
    // plain ASCII, and ~D83D is half of a surrogate pair.
    for (const char *expected : {"Caf\u00e9", "\u00e95", "~", "~G1", "~41", "~D83D", "\U0001f600", "\u00e9;"})
        EXPECT_EQ(text_field(), expected);
    // Three bytes fit. The first letter takes two and the next would need two more, so it is left
    // out whole.
    EXPECT_EQ(text_field(4), "\u00e9");

    const std::string letters(157, 'x'); // and room for two more bytes
    const std::string overlong = "T," + letters + "~E9A;";
    open_text(overlong);
    token();
    // ~E9A is one character of three bytes and doesn't fit. Cut down to ~E9 it would be another
    // character, which would fit.
    EXPECT_EQ(text_field(), letters);
}

TEST(RecordReader, AnOverlongLineComesInPiecesWithoutAnotherMeaning)
{
    // The second piece starts inside "é", whose second byte has its high bit set.
    std::string text = "A,";
    // 2 + 9995 blanks + 1 make 9998 bytes, so the letter's two bytes lie at 9998 and 9999, and a
    // piece of 9999 bytes ends between them.
    text += std::string(9999 - text.size() - 2, ' ') + "x\u00e9" + "y;\nB,1;\n";
    ASSERT_EQ(text[9999] & 0xc0, 0x80);
    open_text(text);
    EXPECT_EQ(token(), "A");
    EXPECT_EQ(field(), "x\u00e9y");
    EXPECT_EQ(token(), "B");
    // Scrambled text has the high bit set, so the start of the second piece could be taken for it.
    EXPECT_FALSE(rf_scrambled_in);
}

TEST(RecordReader, ReportsTheSameProblemOnce)
{
    const LogCapture log;
    rf_clear_errors();
    rf_line_number = 5;
    // The message is no format: its %s must come out as it stands.
    rf_report_error("Bad %s head");
    rf_line_number = 9;
    rf_report_error("Bad %s head");
    rf_report_error("Bad cue");
    EXPECT_EQ(log.lines(), QStringList({"Line 5 : Bad %s head", "Line 9 : Bad cue"}));
    EXPECT_STREQ(rf_first_error, "Line 5 : Bad %s head");
}

} // namespace
