/*
 * Builds small sets of items with chosen parents and checks how the tree model arranges them,
 * including parents that are missing or form a ring, and what it signals after a rename. The model
 * reads the global item list only in pollItems(), so a test changes the items first and polls
 * afterwards.
 */
#include "tests/sceniva/shell/design/design_test.h"
#include "tests/support/patch.h"

namespace
{

// Objects "1", "2" and so on, with these parents.
void make_objects(const std::vector<int> &parents)
{
    while (stage_items)
        item_delete(stage_items);
    // With the list emptied first, ids count from 1 and match the names. A parent is stored as a
    // bare number, so it may name an item that comes later or not at all.
    for (size_t i = 0; i < parents.size(); ++i)
        item_find(item_add_object(ITEM_PIPE, 0, std::to_string(i + 1).c_str()))->parent_id = parents[i];
}

// Writes children in brackets after their parent, as in "1(2(3)4)5", and checks on the way that
// each index leads back to its parent.
std::string outline(const ItemsTreeModel &model, const QModelIndex &parent = {})
{
    std::string text;
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        EXPECT_EQ(index.parent(), parent);
        text += index.data().toString().toStdString();
        if (model.rowCount(index))
            text += "(" + outline(model, index) + ")";
    }
    return text;
}

} // namespace

TEST(ItemsTreeModel, ShowsEveryItemWhateverItsParentIs)
{
    const EmptyPatch patch;
    // In the fourth row 2 and 3 are each other's parent: 3 is shown at the top with 2 below it,
    // and 1 and 4 follow as their children. belowFirst lists item 1, then its children, then
    // theirs.
    const struct {
        std::vector<int> parents;
        const char *tree;
        SelectedItems belowFirst;
    } cases[] = {
        {{}, "", {1}},
        {{0, 1, 2, 1, 0}, "1(2(3)4)5", {1, 2, 4, 3}},
        {{9, 1, -1}, "1(2)3", {1, 2}},   // gone
        {{1, 1}, "1(2)", {1, 2}},        // itself
        {{2, 3, 2, 3}, "3(2(1)4)", {1}}, // a ring with tails
        {{2, 1, 4, 3}, "2(1)4(3)", {1}}, // two rings
    };
    ItemsTreeModel model;
    for (const auto &[parents, tree, belowFirst] : cases) {
        make_objects(parents);
        model.pollItems();
        EXPECT_EQ(outline(model), tree);
        EXPECT_EQ(model.withDescendants(1), belowFirst) << tree;
    }
}

TEST(ItemsTreeModel, ANewNameChangesOneRowAndResetsNothing)
{
    const EmptyPatch patch;
    make_objects({0, 1, 1});
    ItemsTreeModel model;
    std::vector<std::string> told;
    QObject::connect(&model, &ItemsTreeModel::modelReset, [&] { told.push_back("reset"); });
    QObject::connect(&model, &ItemsTreeModel::dataChanged, [&](const QModelIndex &index) {
        told.push_back(index.data().toString().toStdString());
    });
    strcpy(item_find(3)->name, "0");
    model.pollItems();
    // A single entry proves both that one row was reported and that no reset came.
    EXPECT_THAT(told, ElementsAre("0"));
    told.clear();
    for (const ItemRow &row : model.attachTargets())
        told.push_back(row.name.toStdString());
    // Item 3, now called "0", comes before 1 and 2: the targets are sorted by name, after the
    // entry for none.
    EXPECT_THAT(told, ElementsAre("Unattached", "0", "1", "2"));
}
