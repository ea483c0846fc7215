/*
 * Operates the conversion dialog through its widgets, found by object name, and checks the
 * requests, labels and buttons that result. A test names the source files, picks a folder and file
 * numbers as a user would, and compares the destination paths. The lists have one row for each
 * number, starting at 1, which the helpers turn into row indices.
 */
#include "media/src/shell/convert_media_dialog.h"

#include "tests/support/data_directory.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <gtest/gtest.h>

namespace
{

class ConvertDialogTest : public testing::Test
{
protected:
    template <class Widget> Widget *find(const char *name) { return dialog.findChild<Widget *>(name); }
    void chooseFolder(int number) { find<QListWidget>("directoryList")->setCurrentRow(number - 1); }
    // Adds to the selection and leaves the current row where it is.
    void select(int number) { find<QListWidget>("fileList")->item(number - 1)->setSelected(true); }
    QString text(const char *name) { return find<QLabel>(name)->text(); }

    // Declared before the dialog, whose paths lie within this directory, and destroyed after it.
    const DataDirectory data;
    ConvertMediaDialog dialog{nullptr};
};

} // namespace

TEST_F(ConvertDialogTest, MakesOneRequestForEachFileAndNumber)
{
    dialog.setMediaList({"/films/3_a b,c.mp4", "/films/-y.mp4"});
    dialog.setFolderName(12, "012_Concert");
    EXPECT_EQ(text("convertLabel"), "Convert /films/3_a b,c.mp4 (and 1 other)  to:");
    EXPECT_EQ(text("selectionStatus"), "0 selected\n(need 2)");

    // The slash and the blank become underscores, so the entry stays a single folder name:
    // 020_.._Two_words.
    find<QPlainTextEdit>("directoryNameText")->setPlainText("../Two words");
    chooseFolder(20);
    // Numbers are handed out in ascending order, not in the order of the clicks: the two files get
    // 7 and 8, and 9 is left over. The old number 3_ of the first file gives way to 007_.
    for (int number : {9, 7, 8})
        select(number);
    EXPECT_EQ(text("selectionStatus"), "3 selected\n(need 2)");
    ASSERT_EQ(dialog.requests.size(), 2);
    EXPECT_EQ(dialog.requests[0].destinationPath(), data.path("show/media/020_.._Two_words/007_a_b_c.mp4"));
    EXPECT_EQ(dialog.requests[1].destinationPath(), data.path("show/media/020_.._Two_words/008_-y.mp4"));
    EXPECT_EQ(find<QPlainTextEdit>("outputFileText")->toPlainText(),
              data.path("show/media/020_.._Two_words/\n007_a_b_c.mp4 & 008_-y.mp4"));

    chooseFolder(12);
    // The name typed above applies to a folder without a name; this one has its own, and the field
    // is locked.
    EXPECT_EQ(dialog.requests[0].libraryFolder, "012_Concert") << "a folder that exists keeps its name";
    EXPECT_FALSE(find<QPlainTextEdit>("directoryNameText")->isEnabled());
}

TEST_F(ConvertDialogTest, ConvertsOnlyWithANumberForEachFile)
{
    dialog.setMediaList({"a", "b"});
    EXPECT_EQ(dialog.folders.currentNumber(), 10) << "those before it take none";
    const QPushButton *convert = find<QDialogButtonBox>("buttonBox")->button(QDialogButtonBox::Ok);
    for (const int selected : {0, 1, 2, 3}) {
        // Checked before the next number is selected, so the button is seen with 0, 1, 2 and 3 of
        // them. One too many blocks it just as one too few does.
        EXPECT_EQ(convert->isEnabled(), selected == 2) << selected;
        select(selected + 1);
    }
}

TEST_F(ConvertDialogTest, KeepsFilesTogetherAmongTheFreeNumbers)
{
    dialog.setMediaList({"a", "b", "c"});
    dialog.files.setName(11, "011_taken.mp4");
    find<QRadioButton>("showUnusedFilesButton")->click();
    find<QCheckBox>("keepTogether")->setChecked(true);
    const auto click = [this](int number) { // makes the row current, then selects it
        // NoUpdate moves the current row without selecting it, so that select() is the step that
        // changes the selection.
        find<QListWidget>("fileList")->setCurrentRow(number - 1, QItemSelectionModel::NoUpdate);
        select(number);
    };
    click(10);
    // Three files need three numbers, and 11 is taken, so the run skips it.
    EXPECT_EQ(dialog.files.selectedNumbers(), QList<int>({10, 12, 13}));
    click(254);
    // The list ends at 255, so the third file gets no number. The earlier selection is replaced.
    EXPECT_EQ(dialog.files.selectedNumbers(), QList<int>({254, 255}));
}

TEST_F(ConvertDialogTest, FollowsTheFilter)
{
    QList<int> folders;
    QObject::connect(&dialog, &ConvertMediaDialog::directoryChanged, [&](int folder) { folders += folder; });
    dialog.setFolderName(12, "012_Concert");
    find<QRadioButton>("showUsedDirsButton")->click();
    EXPECT_EQ(folders, QList<int>({12})) << "the first folder that is still shown";
    // Rows are hidden and not removed, so number - 1 remains the right row under a filter.
    EXPECT_TRUE(find<QListWidget>("directoryList")->item(0)->isHidden());
}
