/*
 * Builds the gel catalogue, reads user lists from a temporary folder, and checks codes, names and
 * texts against each other. A 16-bit code holds both maker and number, and gel_code_decode() takes
 * it apart; gel_code_parse() leads from text to a code, and gel_find() from a code to its record.
 * The fixture builds the catalogue before each of its tests. The spectra of the light sources are
 * tested at the end without it.
 */
#include "engine/colour/gels.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include "engine/colour/rgb_space.h"

class Gels : public testing::Test
{
protected:
    void SetUp() override { gel_catalogue_build(); }

    int readList(const char *text, int kind = GEL_USER1)
    {
        // Opening for writing empties the file, so each call replaces the text on disk. It is
        // closed before the read so that everything is written out.
        QFile file(folder.filePath("gels.csv"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        return user_gels_read(file.fileName().toUtf8(), kind);
    }

    QTemporaryDir folder;
};

TEST_F(Gels, PublishedRowsAreExact)
{
    const GelRecord &pink = gel_find(1002);
    EXPECT_STREQ(pink.name, "L2 Rose Pink");
    EXPECT_EQ(pink.colourSource0, 0x693EFFu);
    EXPECT_EQ(pink.colourSource1, 0xEC5FFFu);
    EXPECT_EQ(pink.xy[0].x, 0.5080f);
    EXPECT_EQ(pink.xy[0].y, 0.2945f);
    EXPECT_EQ(pink.xy[1].x, 0.3360f);
    EXPECT_EQ(pink.xy[1].y, 0.2022f);
    EXPECT_EQ(pink.flags, 3u);

    // Numbers above 999 don't fit behind a maker's thousands and have a range of their own: 51100
    // is 50000 + 1100.
    const GelRecord &clear = gel_find(2000), &diffusion = gel_find(51100);
    EXPECT_STREQ(clear.name, "R0 Clear");
    // The AND keeps all 24 bits only if both colours are white.
    EXPECT_EQ(clear.colourSource0 & clear.colourSource1, 0xFFFFFFu);
    EXPECT_EQ(clear.flags, 1u);
    EXPECT_STREQ(diffusion.name, "A1100 Hard Diffusion");
    EXPECT_EQ(diffusion.colourSource0, diffusion.colourSource1);
    EXPECT_EQ(diffusion.flags, 1u);
    EXPECT_STREQ(gel_find(3100).name, "G100 Dizzy Pink");
    EXPECT_STREQ(gel_find(31002).name, "P1002 Bastard Amber");
}

TEST_F(Gels, EveryRecordIsSound)
{
    for (int kind = GEL_STANDARD; kind <= GEL_ECOLOR; ++kind) {
        std::span<const GelRecord> table = gel_catalogue_table(kind);
        ASSERT_FALSE(table.empty());
        for (size_t i = 0; i < table.size(); ++i) {
            const GelRecord &gel = table[i];
            SCOPED_TRACE(gel.name);
            if (i > 0) {
                // Strictly rising numbers also rule out one that is there twice.
                EXPECT_LT(table[i - 1].number, gel.number);
            }
            if (kind != GEL_STANDARD) {
                EXPECT_EQ(std::string(gel.name).find(gel_code_format({kind, gel.number}) + " "), 0u);
            }
            if (!(gel.flags & GEL_HAS_XY))
                continue;
            for (XyPair xy : gel.xy)
                EXPECT_TRUE(colour_xy_visible({xy.x, xy.y, 1}));
            // Every tungsten lamp is redder than daylight, the hotter ones less so.
            EXPECT_GT(gel.xy[0].x, gel.xy[1].x);
            EXPECT_GE(gel.xy[0].x, gel.xy[4].x);
        }
    }
}

// Whatever names a gel in a file or a list has to lead back to it.
TEST_F(Gels, EveryWrittenTextReadsBackAsTheSameGel)
{
    readList("Steel,7,ff0000\nZero,0,00ff00\n");
    // An int, since a uint16_t would wrap from 0xFFFF to 0 and the loop would never end.
    for (int code = 0; code <= 0xFFFF; ++code) {
        GelCodeParts parts = gel_code_decode(code);
        std::string text = gel_code_text(code), name = gel_find(code).name;
        // Codes 0 to 2 are special texts and not gels, but they have to read back too.
        bool known = gel_code_exists(code) || code < 3;
        // Numbers that no maker has: 0, and Apollo's short ones.
        if (!known && (parts.number == 0 || parts.kind == GEL_STANDARD ||
                       (parts.kind == GEL_APOLLO && parts.number < 1000)))
            continue;
        GelCodeParts back = gel_code_decode(gel_code_parse(text.c_str()));
        // The parts are compared and not the codes, since a number can have two: 4123 decodes to
        // 1230, which encodes as 51230.
        ASSERT_EQ(back.kind, parts.kind) << text;
        ASSERT_EQ(back.number, parts.number) << text;
        // The patch export writes the name, or the code where there is none.
        back = gel_code_decode(gel_code_parse(name.empty() ? std::to_string(code).c_str() : name.c_str()));
        ASSERT_EQ(back.kind, parts.kind) << name << " " << code;
        ASSERT_EQ(back.number, parts.number) << name << " " << code;
    }
    for (uint16_t code : {0, 1, 2})
        EXPECT_EQ(gel_code_parse(gel_special_text(code).c_str()), code);
}

TEST_F(Gels, ReadsWhatPeopleType)
{
    // A bare number is taken as Lee's and a leading dot as Rosco's; R3202 is long and becomes
    // 20000 + 3202. 0 is the code for no colour and also the answer to text that names nothing, so
    // "L0" gives 0, while "Rosco 0" is a gel and gives 2000.
    const std::pair<const char *, uint16_t> cases[] = {
        {"Lee 201", 1201},   {"L201", 1201},
        {"lee201", 1201},    {"201", 1201},
        {"r80", 2080},       {".80", 2080},
        {"Rosco 80", 2080},  {"wheel", 1},
        {"G480", 3480},      {"L0", 0},
        {"A483", 4483},      {"A4830", 54830},
        {"red", 10},         {"Pink", 96},
        {"white", 0},        {"wh", 0},
        {"uv", 81},          {"teal", 50},
        {"Rose Pink", 1002}, {"u1-5", 5005},
        {"E201", 40201},     {"P1002", 31002},
        {"R3202", 23202},    {"", 0},
        {"L99999", 0},       {"no such colour", 0},
        {"Rosco 0", 2000},   {"Rosco Pink", 0},
    };
    for (const auto &[text, code] : cases)
        EXPECT_EQ(gel_code_parse(text), code) << text;
}

TEST_F(Gels, CodesAndTexts)
{
    EXPECT_EQ(gel_code_text(3), "Maroon");
    EXPECT_EQ(gel_code_text(0), "No col");
    EXPECT_EQ(gel_code_text(110), "");
    EXPECT_EQ(gel_code_text(5007), "U1-7");
    EXPECT_EQ(gel_special_text(57), "57");
    EXPECT_EQ(gel_code_encode(GEL_APOLLO, 1230), 51230);
    EXPECT_EQ(gel_code_encode(GEL_GAM, 6000), 0);
    EXPECT_EQ(gel_code_decode(4123).number, 1230);
    EXPECT_FALSE(gel_code_exists(2));
    EXPECT_FALSE(gel_code_is_filter(1));
    // The code is cut off the front; a standard colour has none, so its name stays whole.
    EXPECT_EQ(gel_name_after_code(gel_find(1002)), "Rose Pink");
    EXPECT_EQ(gel_name_after_code(gel_find(22)), "DarkGoldenrod");
    EXPECT_EQ(gel_code_parts_parse("e201").kind, GEL_ECOLOR);
    EXPECT_EQ(gel_code_parts_parse("L2x").kind, GEL_NO_KIND);
    // The answer is the gel's colourSource1, whatever the case of the letters, and white for a
    // name that isn't found.
    EXPECT_EQ(gel_find_by_name("rose pink"), 0xEC5FFFu);
    EXPECT_EQ(gel_find_by_name("nothing"), 0xFFFFFFu);
}

TEST_F(Gels, UserFilesAreReadLineByLine)
{
    EXPECT_EQ(user_gels_read("/no/such/file", GEL_USER1), 0);
    // A maker's table can't be filled from a file.
    EXPECT_EQ(readList("x,1,0", GEL_LEE), 0);
    // 1 tells that the list was read, not how many gels it has. The row with 1000 is out of range
    // and "No number" lacks one, so four rows stay.
    ASSERT_EQ(
        readList("Late,20,0000ff\r\nPlain,5\nToo high,1000,ff\nNo number\n\nDeep blue,7,0,0.15,0.06,0.5\n"
                 "Second seven,7,ff0000"),
        1);
    ASSERT_EQ(gel_catalogue_size(GEL_USER1), 4);
    EXPECT_STREQ(gel_find(5005).name, "Plain");
    EXPECT_EQ(gel_find(5005).colourSource0, 0u);
    // Both sevens are kept in the order of the file, which gives 5, 7, 7, 20, and the search finds
    // the later one.
    EXPECT_EQ(gel_find(5007).colourSource0, 0xFF0000u); // red in the low byte
    EXPECT_STREQ(gel_record_at(GEL_USER1, 2).name, "Second seven");
    // This row has no xy, so it is worked out from the colour: 0000ff is pure red here, and 0.64
    // is the x of sRGB's red.
    EXPECT_NEAR(gel_find(5020).xy[0].x, 0.64, 1e-4);
    // A new read replaces the list, so the gels of the last one are gone.
    ASSERT_EQ(readList("Only,1,0"), 1);
    EXPECT_EQ(gel_catalogue_size(GEL_USER1), 1);
    EXPECT_FALSE(gel_code_exists(5005));
}

TEST(LightSources, GoThroughTheirKnownPoints)
{
    const struct {
        const char *name;
        size_t count;
        float largestAt, at400, at500, at600, at700, last;
    } sources[] = {
        {"Source4", 401, 722, 21.62f, 86.82f, 170.6f, 244.0f, 167.2f},
        {"D65", 79, 455, 178.9f, 235.9f, 194.2f, 154.0f, 137.8f},
        {"Par64", 401, 777, 20.98f, 77.89f, 155.1f, 213.9f, 254.9f},
        {"FTM", 401, 773, 0.1041f, 0.3531f, 0.6713f, 0.9244f, 0.99f},
        {"FWP", 401, 769, 0.1243f, 0.3842f, 0.6846f, 0.8933f, 0.9874f},
    };
    for (int i = 0; i < 5; ++i) {
        const Spectrum &s = gel_light_source(i);
        EXPECT_EQ(s.name, sources[i].name);
        ASSERT_EQ(s.samples.size(), sources[i].count);
        auto largest = std::max_element(s.samples.begin(), s.samples.end());
        // Turns the index of the largest sample into its wavelength, which pins startNm and stepNm
        // along with the peak.
        EXPECT_EQ(s.startNm + s.stepNm * (largest - s.samples.begin()), sources[i].largestAt);
        EXPECT_FLOAT_EQ(spectrum_sample(s, 400), sources[i].at400);
        EXPECT_FLOAT_EQ(spectrum_sample(s, 500), sources[i].at500);
        EXPECT_FLOAT_EQ(spectrum_sample(s, 600), sources[i].at600);
        EXPECT_FLOAT_EQ(spectrum_sample(s, 700), sources[i].at700);
        EXPECT_FLOAT_EQ(s.samples.back(), sources[i].last);
    }
    // An index outside 0 to 4 gives an empty spectrum instead of failing.
    EXPECT_TRUE(gel_light_source(5).samples.empty());
    EXPECT_TRUE(gel_light_source(-1).name.isEmpty());
}
