// Patch lists in the shapes that spreadsheets and other programs write, and the lamps that a person reads
// from them.

#include <QTextCodec>

#include "engine/console/import/patch_import.h"
#include "engine/show/heads/addresses.h"
#include "tests/support/keypad_rig.h"

namespace
{

struct List {
    const char *shape;
    QByteArray text;
    const char *lamps; // number, address, channel count and name of each
    std::vector<std::string> left_out = {};
};

QByteArray encoded(const char *codec, const char *utf8)
{
    return QTextCodec::codecForName(codec)->fromUnicode(QString::fromUtf8(utf8));
}

class PatchLists : public KeypadRig
{
protected:
    static std::string lamps()
    {
        std::string text;
        for (int i = 0; i < head_start_count; ++i) {
            const HeadRecord &head = head_table[head_start_order[i]];
            if (head.state & STATE_VDIM_RECORD)
                continue;
            const int index = int(head.index);
            text += QString::asprintf("%s%u %i-%i %i %s", text.empty() ? "" : ", ", head.head_number,
                                      address_universe(index), address_channel(index),
                                      head.personality->channel_count, head.name)
                        .toStdString();
        }
        return text;
    }

    bool import(const QByteArray &text)
    {
        start_anew();
        data().write("show/list.csv", text);
        return patch_import(data().path("show/list.csv").toUtf8(), 0, 0);
    }
};

} // namespace

TEST_F(PatchLists, GiveTheLampsThatAPersonReads)
{
    const List lists[] = {
        {"semicolons, slashes, no channel counts",
         "User ID;Type;Address\r\n101;Moving Wash;1/1\r\n102;Moving Wash;1/21\r\n103;Par64;1/400\r\n"
         "104;Par64;1/401\r\n105;Moving Wash;2/496\r\n",
         "101 1-1 17 Moving Wash, 102 1-21 17 Moving Wash, 103 1-400 1 Par64, 104 1-401 1 Par64, "
         "105 2-496 17 Moving Wash"},
        {"channel indices behind a line that names the separator",
         "sep=;\nHead no;Head type;DMX\n1;Moving Wash;1\n2;Moving Wash;513\n",
         "1 1-1 17 Moving Wash, 2 2-1 17 Moving Wash"},
        {"a title, and universes and modes in words",
         "Summer Tour, patch of 12 May;;;;\n;;;;\nFixture ID;Fixture;Universe;DMX Address;Mode\n"
         "1;LED Par;Universe 3;17;RGB 3ch\n2;LED Par;Universe 2;17;HSI 4ch\n",
         "1 3-17 3 LED Par, 2 2-17 4 LED Par"},
        {"letters for universes, and words",
         "Channel,Type,Address\n1,Fresnel,A1\n2,Fresnel,B.101\n3,Fresnel,C/201\n4,Fresnel,A 301\n"
         "5,Fresnel,U2 A401\n",
         "1 1-1 1 Fresnel, 2 2-101 1 Fresnel, 3 3-201 1 Fresnel, 4 1-301 1 Fresnel, "
         "5 2-401 1 Fresnel"},
        {"makers that the library lacks",
         "Channel,Manufacturer,Type,Channel Count,Address\n1,Brightworks,Cyc Light,1,1\n"
         "2,Brightworks,Kestrel 700,24,1.25\n3,,Zoomspot 22,1,30\n4,,Xq,31,1.101\n",
         "1 1-1 1 Cyc Light, 3 1-30 1 Zoomspot 22",
         {"2 Unknown head type Brightworks_Kestrel 700.hed", "4 Unknown head type Xq.hed"}},
        {"quoted cells with commas, quotes, inches and line ends",
         "Channel,Purpose,Type,Address,Notes\n1,\"Wash, left\",\"Fresnel\",1.1,\"Clamp 2\"\", safety\nhangs, "
         "see Bob\"\n"
         "2,\"He said \"\"no\"\"\",Fresnel,\"1.2\",\"5\" lens, "
         "new\"\n3,\"12,Fresnel,1.3\n4,\"Spot\",Fresnel,1.4,\n",
         "1 1-1 1 Wash, left, 2 1-2 1 He said \"no\", 3 1-3 1 \"12, 4 1-4 1 Spot"},
        {"umlauts from a western Windows",
         encoded("windows-1252", "Head no;Name;Type;DMX\n1;Bühne – Ü;Fresnel;1.1\n2;;Fresnel;–\n"),
         "1 1-1 1 Bühne – Ü, 2 2-1 1 Fresnel"},
        {"tabs in UTF-16",
         encoded("UTF-16", "Head no\tHead name\tHead type\tDMX\n1\tBühne Ü\tFresnel\t1:7\n"),
         "1 1-7 1 Bühne Ü"},
        {"sections, a total and missing last cells",
         "Channel,Type,Address,Universe,Purpose\n,,,,\nFront truss,,,,\n1,Fresnel,1,2,Key\n2,Fresnel,2,2\n\n"
         "3,Moving Wash\nTotal,3,,,\n",
         "1 2-1 1 Key, 2 2-2 1 Fresnel, 3 3-2 17 Moving Wash",
         {"Row 2 skipped: no fixture type", "7 Unknown head type 3.hed"}},
        {"addresses that can't be",
         "Head no,Head type,DMX\n1,Moving Wash,1.1\n2,Moving Wash,1.10\n3,Moving Wash,TBC\n4,Moving "
         "Wash,1.600\n"
         "5,Moving Wash,401.1\n6,Fresnel,1.101\n",
         "1 1-1 17 Moving Wash, 6 1-101 1 Fresnel",
         {"Row 2 skipped: head 1 is at 1-10", "Row 3 skipped: no DMX address: TBC",
          "Row 4 skipped: no DMX address: 1.600", "Row 5 skipped: no DMX address: 401.1"}},
        {"channels that a spreadsheet took for numbers, and a mode in the type's name",
         "Channel,Type,Address\n1,LED-Par HSI,1.001\n2,Moving Wash,1.01\n\"3,000\",Moving Wash,1.2\n",
         "1 1-1 4 LED Par, 2 1-10 17 Moving Wash, 3000 1-200 17 Moving Wash"},
        {"several lamps in a channel, some without an address",
         "Channel,Type,Address\n1,Fresnel,1.1\n1,Fresnel,\n1,Fresnel,\n",
         "1 1-1 1 Fresnel, 1 2-1 1 Fresnel, 1 2-2 1 Fresnel"},
        {"a drawing's universes beside the address",
         "\"Channel\",\"Instrument Type\",\"Universe\",\"DMX Address\",\"# of Data Channels\",\"Fixture "
         "Options\"\n"
         "\"1\",\"Moving Wash\",\"A\",\"1\",\"17\",\"\"\n\"2\",\"Moving Wash\",\"B\",\"1\",\"17\",\"\"\n",
         "1 1-1 17 Moving Wash, 2 2-1 17 Moving Wash"},
    };
    for (const List &list : lists) {
        SCOPED_TRACE(list.shape);
        EXPECT_TRUE(import(list.text));
        EXPECT_EQ(lamps(), list.lamps);
        EXPECT_EQ(patch_import_answer.left_out, list.left_out);
    }
}

TEST_F(PatchLists, WithoutAKnownHeaderAreRefused)
{
    for (const char *text :
         {"Kanal;Ger\xE4t;Adresse\n1;Fresnel;1.1\n", "1,Fresnel,1.1\n2,Fresnel,1.2\n", ""}) {
        EXPECT_FALSE(import(text)) << text;
        EXPECT_THAT(take_messages(), ElementsAre("No line of this file names the columns of a patch list"));
        EXPECT_EQ(lamps(), "");
    }
}

TEST_F(PatchLists, SayWhatWasTakenForAnother)
{
    ASSERT_TRUE(
        import("Head no,Head type,DMX\n1,Kestrel Wash,1.1\n2,Kestrel Wash,1.18\n3,MOVING-WASH 575,1.101\n"));
    EXPECT_EQ(patch_import_answer.text(), "Patched 3: Kestrel Wash taken for Moving LED Wash");
}

TEST_F(PatchLists, ReadASecondTimeChangeNothing)
{
    const QByteArray text = "Head no,Head type,DMX\n1,Fresnel,1.1\n2,Moving Wash,\n";
    ASSERT_TRUE(import(text));
    EXPECT_EQ(patch_import_answer.text(), "Patched 2, without an address in the list 1");
    const std::string before = lamps();
    ASSERT_TRUE(patch_import(data().path("show/list.csv").toUtf8(), 0, 0));
    EXPECT_EQ(patch_import_answer.text(), "Patched 0, already there 2");
    EXPECT_EQ(lamps(), before);
}

TEST_F(PatchLists, UpdateTheHeadsThatTheyName)
{
    const char *const rig = "Channel,Type,Address\n1,Fresnel,1.1\n1,Par64,1.2\n13,Pixel Batten,1.11\n"
                            "14,Moving Wash,1.101\n15,Fresnel,1.118\n16,Fresnel,1.119\n";
    const struct {
        const char *change;
        QByteArray rows;
        int options;
        const char *heads, *answer;
    } updates[] = {
        {"one that the list doesn't name is in the way", "14,Moving Wash,1.102\n", IMPORT_UPDATE,
         "1@1 1@2 15@3 13@11 14@102 16@119", "Patched 0, moved 1: Head 15 made way, and is at 1-3 now"},
        {"two rows want one place", "15,Fresnel,2.1\n16,Fresnel,2.1\n", IMPORT_UPDATE,
         "1@1 1@2 15@3 13@11 14@101 16@513",
         "Patched 0, moved 1, left out 1: Row 1 skipped: head 16 is at 2-1"},
        {"none", rig, IMPORT_UPDATE | IMPORT_MORPH, "1@1 1@2 13@11 14@101 15@118 16@119",
         "Patched 0, already there 6"},
        {"heads of one number move up", "1,Par64,1.3\n1,Fresnel,1.2\n", IMPORT_UPDATE,
         "1@2 1@3 13@11 14@101 15@118 16@119", "Patched 0, moved 2"},
        {"two change places", "15,Fresnel,1.119\n16,Fresnel,1.118\n", IMPORT_UPDATE,
         "1@1 1@2 13@11 14@101 16@118 15@119", "Patched 0, moved 2"},
        {"a larger type before its neighbour has moved", "15,Moving Wash,1.118\n16,Fresnel,1.135\n",
         IMPORT_UPDATE | IMPORT_MORPH, "1@1 1@2 13@11 14@101 15@118 16@135", "Patched 0, moved 2"},
        {"a smaller type beside neighbours that have moved",
         "15,Fresnel,1.120\n16,Fresnel,1.121\n14,Fresnel,1.119\n", IMPORT_UPDATE | IMPORT_MORPH,
         "1@1 1@2 13@11 14@119 15@120 16@121", "Patched 0, moved 3"},
        {"a batten would become ten lamps", "13,Fresnel,2.1\n", IMPORT_UPDATE | IMPORT_MORPH,
         "1@1 1@2 13@11 14@101 15@118 16@119",
         "Patched 0, left out 1: Row 1 skipped: the head has elements, and the new type has none"},
        {"cells of the batten have numbers, too", "17,Fresnel,2.1\n", IMPORT_UPDATE,
         "1@1 1@2 13@11 14@101 15@118 16@119", "Patched 0, left out 1: Row 1 skipped: no such head"},
    };
    for (const auto &update : updates) {
        SCOPED_TRACE(update.change);
        ASSERT_TRUE(import(rig));
        data().write("show/update.csv",
                     update.rows.startsWith("Ch") ? update.rows : "Channel,Type,Address\n" + update.rows);
        ASSERT_TRUE(patch_import(data().path("show/update.csv").toUtf8(), uint32_t(update.options), 0));
        EXPECT_EQ(heads(), update.heads);
        EXPECT_EQ(patch_import_answer.text(), update.answer);
        EXPECT_TRUE(checkPatch());
    }
}
