/*
 * Writes the paperwork of a small show as PDF and CSV and has other programs read it back, so that
 * the files are judged by what a stranger finds in them. The fixture's constructor rearranges the
 * sample show and then polls the rooms, since the plots are drawn from a room while the tables are
 * built without one. Tests that change an item afterwards raise the refresh flag and poll again.
 * The dialog is worked through its buttons and the modal dialogs it opens. The programs pdftotext,
 * pdfimages and python3 have to be on the path.
 */
#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPrinter>
#include <QProcess>
#include <QPushButton>
#include <QRegularExpression>
#include <QTimer>

#include "engine/colour/gels.h"
#include "engine/display/units.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/placement.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/report/fixture_position_table_model.h"
#include "sceniva/plot/report/fixture_table_model.h"
#include "sceniva/plot/report/position_table_model.h"
#include "sceniva/plot/report/report_dialog.h"
#include "sceniva/plot/report/report_document.h"
#include "sceniva/plot/report/report_paths.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/full_disk.h"
#include "tests/support/sample_show.h"

namespace
{

const Vis::ReportOptions EVERYTHING(0xFFFF);

QString outputOf(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    // The exit code counts only once the process has ended, hence the order of the two checks.
    // ASSERT cannot be used in a function that returns a value, so a failed run still hands back
    // what it printed.
    EXPECT_TRUE(process.waitForFinished(100'000) && !process.exitCode())
        << process.readAllStandardError().data();
    return process.readAll();
}

QStringList pagesOf(const QString &pdf)
{
    // Each page ends in a form feed, so the part after the last one is empty and dropped. A page
    // without any text would be dropped as well and not be counted.
    return outputOf("pdftotext", {"-layout", pdf, "-"}).split('\f', Qt::SkipEmptyParts);
}

std::vector<std::string> titlesOf(const QStringList &pages)
{
    std::vector<std::string> titles;
    for (const QString &page : pages)
        titles.push_back((QRegularExpression("gala : (.*)").match(page).captured(1) + ' ' +
                          QRegularExpression("Page (\\d+)").match(page).captured(1))
                             .toStdString());
    return titles;
}

// The sample show: dimmers 1 and 2 and spots 101 to 106 hang on its truss, all else lies on the floor.
class ReportTest : public testing::Test, protected SampleShow
{
protected:
    ReportTest()
    {
        StageItem &truss = *stage_items;
        item_set_transform(&truss, 0, 6, 1.5f, 0, 0, 0);
        for (StageItem *item = truss.next; item; item = item->next) {
            const bool hangs = item->head_number <= 2 || item->head_number / 100 == 1;
            // The remainder becomes a float before 6 is taken off, as an unsigned 2 - 6 would
            // wrap. The places run from -6 to 5, within the truss of 12; id 17 lands at -1.
            item_set_transform(item, float(item->id % 12) - 6, hangs ? 5.5f : 0, 1.5f, 0, 90, 0);
            item->parent_id = hangs ? int32_t(truss.id) : 0;
        }
        // Heads of one type share a personality, so two weights do for the whole truss: 2 dimmers
        // at 2.5 and 6 spots at 20 make the 125.0 that the position table has to show.
        head_table[1].personality->body.weight = 2.5f;
        head_table[101].personality->body.weight = 20;
        head_table[101].layout_long = 0x104;
        strcpy(head_table[101].name, "T\xfcr"); // Latin-1, of an older show
        HeadRecord &dimmer = head_table[2];
        // A comma and quotes within one cell come back whole only if the CSV writer quotes the
        // cell and doubles the quotes.
        strcpy(dimmer.name, "Tür, \"照明\"");
        dimmer.gel = gel_code_parse("L201");
        dimmer.layout_word_1 = 36;
        // The last channel of a universe. It has to print as 03-512, which comes out right when 1
        // is taken off before the division: 1535 / 512 is 2 with 511 left, and both count from 1.
        dimmer.extra_address[1] = 3 * 512;
        // The room was fetched before this body began, so it learns of the new places only through
        // this flag and the poll.
        engine_refresh_flags |= REFRESH_ITEMS;
        vis_poll_rooms();
    }

    // As Python reads the file: each row with "|" between its cells.
    QStringList csvRows(const ReportTableModel &model) const
    {
        EXPECT_TRUE(model.writeCSV(data.path("table.csv")));
        const char *script = "import csv,sys\nfor row in csv.reader(open(sys.argv[1],encoding='utf8')):"
                             "print('|'.join(cell.strip() for cell in row))";
        return outputOf("python3", {"-Xutf8", "-c", script, data.path("table.csv")})
            .split('\n', Qt::SkipEmptyParts);
    }

    std::shared_ptr<Vis::Room> room = vis_room(0);
    ReportDocument document{"show/gala.shw"};
    const QString pdf = data.path("out/gala.pdf");
    const bool folderMade = QDir().mkpath(data.path("out"));
};

TEST_F(ReportTest, AnotherReaderFindsThePatchInAllFourFiles)
{
    const QStringList fixtures = csvRows(*FixtureTableModel::fixtureSheet(true));
    ASSERT_EQ(fixtures.size(), 1 + 6 + 8 + 2);
    EXPECT_EQ(fixtures[0].toStdString(), "Head No|DMX|Position|Hang|Manufacturer|Model|Mode");
    EXPECT_EQ(fixtures[1].toStdString(), "101|01-101|Front, 6\" up|Top Front|Generic|Moving Spot|31ch");
    EXPECT_THAT(fixtures[16].toStdString(), testing::StartsWith("302|03-027|||Generic|LED Bar|"));

    const QStringList dimmers = csvRows(*FixtureTableModel::dimmerSheet());
    ASSERT_EQ(dimmers.size(), 1 + 12);
    // After the empty hang come six address columns: the head's own, 01-002, and five extra ones,
    // of which the second is filled.
    EXPECT_EQ(dimmers[2].toStdString(), "2|Tür, \"照明\"|36°|" + gel_code_text(head_table[2].gel) +
                                            "|Front, 6\" up||01-002||03-512|||");

    EXPECT_EQ(csvRows(PositionTableModel()).value(1).toStdString(),
              "Front, 6\" up|(0.0, 1.5) Trim: 6.0|Length: 12.0 (0.3x0.3)|125.0|1");
    show_units = UNITS_IMPERIAL; // the plots' rulers are in feet
    // Imperial units convert nothing in this table; they make it spell out the metres, so that 6.0
    // turns into 6.0m.
    EXPECT_EQ(csvRows(PositionTableModel()).value(1).toStdString(),
              "Front, 6\" up|(0.0m, 1.5m) Trim: 6.0m|Length: 12.0m (0.3mx0.3m)|125.0|1");

    const QStringList positions = csvRows(FixturePositionTableModel());
    EXPECT_TRUE(data.read("table.csv").startsWith("Head ,Name ,Manufacturer"));
    EXPECT_THAT(
        positions.value(13).toStdString(),
        testing::MatchesRegex("101\\|Tür\\|.*\\|31ch\\|1\\|101\\|-?[0-9]m\\|5.5m\\|1.5m\\|0°\\|90°\\|0°"));
}

TEST_F(ReportTest, AnOrderStaysInForce)
{
    using Model = FixtureTableModel;
    // Channel 132 is where head 102 starts. Without its patch it comes before all others in the
    // order of addresses, ahead of 101.
    head_table[132].chan_type |= CHAN_UNPATCHED;
    Model model({Model::ColHeadNo, Model::ColDmx1, Model::ColModel, Model::ColHang}, Model::ShowFixtures);
    const auto firstHead = [&model] { return model.index(0, 0).data().toInt(); };
    model.sort(1);
    EXPECT_EQ(firstHead(), 102);
    // The six spots are of one model, so 106 in front shows that equal rows are turned round too
    // and do not keep the order of the sort before, which began with 102.
    model.sort(2, Qt::DescendingOrder);
    EXPECT_EQ(firstHead(), 106);
    model.sort(3);
    model.setOptions(Model::ShowDimmers);
    EXPECT_EQ(firstHead(), 12);
}

TEST_F(ReportTest, ThePagesComeInTheirOrderAndHoldNoPictures)
{
    head_table[2].extra_address[4] = 7; // its sixth address needs a second sheet
    ASSERT_TRUE(document.writePdf(pdf, room, EVERYTHING));
    const QStringList pages = pagesOf(pdf);
    // The second sheet of a wide table repeats the page number of the first, so these thirteen
    // pages end with number 12.
    EXPECT_THAT(titlesOf(pages),
                testing::ElementsAre("Flown Plot Heads 1", "Floor Plot Heads 2", "Front Plot Heads 3",
                                     "Flown Plot DMX 4", "Floor Plot DMX 5", "Front Plot DMX 6",
                                     "Rigging Plan 7", "Rigging Side Elevation 8", "Position Plots 9",
                                     "Fixture Patch 10", "Fixture Patch 11", "Fixture Patch 11",
                                     "Truss and Pipes 12"));
    EXPECT_TRUE(pages.value(0).contains("103"));
    EXPECT_TRUE(pages.last().contains("Weights include only fixtures"));
    EXPECT_EQ(outputOf("pdfimages", {"-list", pdf}).count('\n'), 2); // its heading alone
}

// As a PDF reader finds the words of each page that match, with their boxes in points.
using Words = std::vector<std::pair<QString, QRectF>>;
std::vector<Words> wordsOf(const QString &pdf, const QString &pattern)
{
    // The literal ends by opening the fifth group, which is closed after the pattern. So
    // alternatives in the pattern stay together and have to match the whole word between > and <.
    // Groups 1 to 4 are the edges of its box.
    const QRegularExpression word(R"re(xMin="(.*)" yMin="(.*)" xMax="(.*)" yMax="(.*)">()re" + pattern +
                                  ")<");
    std::vector<Words> pages;
    for (const QString &page : outputOf("pdftotext", {"-bbox", pdf, "-"}).split("<page ").mid(1)) {
        pages.emplace_back();
        for (auto found = word.globalMatch(page); found.hasNext();) {
            const QStringList parts = found.next().capturedTexts();
            pages.back().emplace_back(parts[5], QRectF(QPointF(parts[1].toDouble(), parts[2].toDouble()),
                                                       QPointF(parts[3].toDouble(), parts[4].toDouble())));
        }
    }
    return pages;
}

TEST_F(ReportTest, LabelsCanBeReadAndKeepClearOfOneAnother)
{
    stage_items->length = 40; // at this scale the labels would be 2 points high, and the rulers a blur
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    ASSERT_TRUE(document.writePdf(pdf, room, Vis::Plots | Vis::RiggingPlots | Vis::PositionPlots));
    const std::vector<Words> pages = wordsOf(pdf, "10[1-6]|Trim|-?[1-9]\\d*m");
    ASSERT_GE(pages.size(), 3u);
    for (size_t page = 0; page < 3; ++page) { // from the side, all six spots hang behind one another
        QStringList heads;
        for (const auto &[text, box] : pages[page]) {
            // The ruler's figures end in m, and so does "Trim"; what remains are the head numbers.
            if (!text.endsWith('m'))
                heads += text;
            EXPECT_GT(std::min(box.width(), box.height()), 5) << text.toStdString();
            // The box loses 0.3 of its short side all round: 20 by 6 points leaves 16.4 by 2.4.
            // The label's own box meets this rest too, so a count of 1 means that no other does.
            const QRectF ink =
                box - (QMarginsF() + std::min(box.width(), box.height()) * 0.3); // less its blanks
            EXPECT_EQ(
                std::ranges::count_if(pages[page], [&](auto &other) { return other.second.intersects(ink); }),
                1)
                << text.toStdString() << " on page " << page;
        }
        heads.sort();
        EXPECT_EQ(heads.join(' ').toStdString(), "101 102 103 104 105 106") << page;
    }
}

TEST_F(ReportTest, ASheetOfEmptyColumnsIsLeftOut)
{
    // No dimmer has a sixth address here, unlike in the test of the page order, so a second sheet
    // would be headings over nothing.
    ASSERT_TRUE(document.writePdf(pdf, room, Vis::PatchSheets | Vis::DimmerSheet));
    EXPECT_EQ(pagesOf(pdf).size(), 1);
}

TEST_F(ReportTest, WildPlacesAndSizesStillGiveAPdf)
{
    stage_items->length = 9e5f;
    item_find_for_head_number(101)->x = NAN;
    item_find_for_head_number(102)->z = -9e5f;
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    EXPECT_TRUE(document.writePdf(pdf, room, EVERYTHING));
}

TEST_F(ReportTest, FiveHundredHeadsBreakAcrossPagesWithTheirHeaders)
{
    Personality *par = head_table[513].personality;
    // Each head tries the channels from 300 upwards until one takes it. A head that finds no place
    // is passed over silently here, but its number is then missing from the count at the end.
    for (int i = 0; i < 500 - 16; ++i) // some in each universe
        for (int channel = 300;
             !patch_place_head(channel, i < 200 ? par : head_table[1].personality, 1000 + i) &&
             channel < 2048;)
            channel += 1;
    rebuildDmxMap();
    ASSERT_TRUE(document.writePdf(pdf, room, Vis::PatchSheets | Vis::FixtureSheet | Vis::DimmerSheet));
    const QStringList pages = pagesOf(pdf);
    EXPECT_GT(pages.size(), 8);
    for (const QString &page : pages)
        EXPECT_TRUE(page.contains("DMX") && page.contains("Page "));
    const QString text = pages.join('\n');
    // A number counts only as the first thing on a line, so an equal one in another column does no
    // harm. Two would mean a row repeated at a page break, none a row lost.
    for (int number = 1000; number < 1000 + 500 - 16; ++number)
        EXPECT_EQ(text.count(QRegularExpression(QString("\n *%1 ").arg(number))), 1) << number;
}

TEST_F(ReportTest, AFailureIsReportedAndTheOldFileStays)
{
    ASSERT_TRUE(document.writePdf(pdf, room, EVERYTHING));
    const int whole = data.read("out/gala.pdf").size();
    data.write("out/gala.pdf", "old");
    for (const int space : {9000, whole - 200}) { // QPrinter doesn't notice when only the end is lost
        const FullDisk disk(space);
        ReportDocument cut("show/gala.shw");
        EXPECT_FALSE(cut.writePdf(pdf, room, EVERYTHING)) << space;
        EXPECT_EQ(cut.error(), ReportDocument::CANNOT_FINISH);
    }
    {
        const FullDisk disk(100);
        EXPECT_FALSE(FixturePositionTableModel().writeCSV(pdf));
    }
    EXPECT_EQ(data.read("out/gala.pdf"), "old");
    // Hidden files are counted too, so a temporary file left behind by a failed run would make it
    // two.
    EXPECT_EQ(QDir(data.path("out")).entryList(QDir::Files | QDir::Hidden).size(), 1);
    EXPECT_FALSE(document.writePdf("/proc/gala.pdf", room, EVERYTHING)); // not even root may write there
    EXPECT_EQ(document.error(), ReportDocument::CANNOT_BEGIN);
}

TEST_F(ReportTest, AWideTableByItselfIsPrintedInLandscape)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(pdf);
    const FixtureTableModel::Columns wide(6, FixtureTableModel::ColPosition);
    ASSERT_TRUE(document.printTable(printer, FixtureTableModel(wide, FixtureTableModel::ShowFixtures)));
    EXPECT_EQ(printer.pageLayout().orientation(), QPageLayout::Landscape);
    EXPECT_TRUE(pagesOf(pdf).value(0).contains("Tolvane Ardova"));
}

TEST(Report, AnEmptyShowGivesOnlyTheNote)
{
    const EmptyPatch patch;
    const QString pdf = patch.data.path("empty.pdf");
    ASSERT_TRUE(ReportDocument("gala.shw").writePdf(pdf, vis_room(0), EVERYTHING));
    ASSERT_EQ(pagesOf(pdf).size(), 1);
    EXPECT_TRUE(pagesOf(pdf)[0].trimmed().startsWith("Weights include"));
}

TEST(Report, TheLastFolderIsOfferedWhileItExists)
{
    const DataDirectory data;
    EXPECT_FALSE(isValidSaveTarget(data.path("gone/a.pdf")));
    EXPECT_TRUE(isValidSaveTarget(data.path("show/a.pdf")));
    EXPECT_EQ(defaultSavePath("a b/c:d.csv"), data.path("show/a_b_c_d.csv"));
    QDir(data.path("show")).removeRecursively();
    EXPECT_FALSE(defaultSavePath("a.pdf").startsWith(data.path("show")));
}

TEST_F(ReportTest, IsTitledByTheShowThatIsOpenWhenItIsWritten)
{
    strcpy(show_file_name, "show/rehearsal.shw");
    ReportDialog dialog(room, nullptr);
    dialog.applyOptions(Vis::PatchSheets | Vis::FixtureSheet);
    const auto nameFile = [this] {
        auto &files = *qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        files.selectFile(pdf);
        strcpy(show_file_name, "show/gala.shw"); // the console opens another one
        files.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save)->click();
    };
    // The click below returns only when the file dialog has closed. This call is queued beforehand
    // and run by that dialog's own event loop, at which time it is the active modal widget.
    QMetaObject::invokeMethod(&dialog, nameFile, Qt::QueuedConnection);
    for (QAbstractButton *button : dialog.findChild<QDialogButtonBox *>()->buttons())
        if (button->text() == "Create PDF...")
            button->click();
    EXPECT_THAT(pagesOf(pdf).value(0).toStdString(), testing::HasSubstr("gala"));
}

TEST_F(ReportTest, ATypedNameGetsItsEndingBeforeItReplacesAFile)
{
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    const std::pair<QString, QString> cases[] = {{"plan", "plan.csv"}, {"plan.CSV", "plan.CSV"}};
    for (const auto &[typed, written] : cases) {
        for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
            data.write("out/" + written, "old");
            QString question;
            QTimer user;
            // Each tick deals with the dialog in front. A message box gets the answer; a file
            // dialog gets the name and a click on Save. If the question has been asked already,
            // the answer was No, and the file dialog is closed so that the test can end.
            QObject::connect(&user, &QTimer::timeout, [&, typed = typed] {
                QWidget *dialog = QApplication::activeModalWidget();
                if (auto *box = qobject_cast<QMessageBox *>(dialog)) {
                    question = box->text();
                    box->button(answer)->click();
                } else if (auto *files = qobject_cast<QFileDialog *>(dialog); files && !question.isEmpty()) {
                    files->reject();
                } else if (files) {
                    files->findChild<QLineEdit *>("fileNameEdit")->setText(data.path("out/" + typed));
                    QMetaObject::invokeMethod( // the timer waits for its slot, and the question comes in the
                                               // click
                        files->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save), "click",
                        Qt::QueuedConnection);
                }
            });
            user.start(10);
            ReportDialog(room, nullptr).fixtureCSV();
            EXPECT_TRUE(question.startsWith(written + " already exists")) << question.toStdString();
            EXPECT_EQ(data.read("out/" + written) == "old", answer == QMessageBox::No) << typed.toStdString();
        }
    }
    // The two names differ only in case, so the disk has to tell them apart; a bare "plan" or a
    // "plan.CSV.csv" would raise the count.
    EXPECT_EQ(QDir(data.path("out")).entryList(QDir::Files).size(), 2);
}

TEST(Report, TheDialogStoresItsOptionsOnlyWhenAccepted)
{
    setup_vis_settings.report_options = 0xFFFF;
    ReportDialog dialog(nullptr, nullptr);
    const auto button = [&dialog](const char *name) { return dialog.findChild<QAbstractButton *>(name); };
    button("fixtureDMXButton")->click();
    button("riggingBox")->click();
    // After the two clicks the value lacks 0x0802 of the 0x9F37 that Reset brings further down.
    // Rejecting leaves the stored 0xFFFF alone; only the accept stores what the controls show.
    EXPECT_EQ(uint32_t(dialog.currentOptions()), 0x9735u);
    dialog.reject();
    EXPECT_EQ(setup_vis_settings.report_options, 0xFFFFu);
    dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Reset)->click();
    dialog.accept();
    EXPECT_EQ(setup_vis_settings.report_options, 0x9F37u);
    dialog.applyOptions(Vis::Plots);
    EXPECT_EQ(dialog.currentOptions(), Vis::Plots);
    EXPECT_FALSE(button("dimmerCSVButton")->isEnabled());
}

} // namespace
