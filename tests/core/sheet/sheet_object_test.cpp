// Objects on a sheet: where they stand, how they follow the cells, and the order in which they cover each other.

#include "base/text.h"
#include "core/command/cmd_comment.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_object_raise.h"
#include "core/command/cmd_paste.h"
#include "core/command/command.h"
#include "core/command/object_clipboard.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_edit.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_list.h"
#include "support/area.h"
#include "support/test_book.h"

#include <gsf/gsf-libxml.h>
#include <gsf/gsf-output-memory.h>
#include <gtest/gtest.h>

#include <functional>

namespace
{
// An object with a name, of a kind that can be copied, and one of a kind that can't.
struct BoxFields {
    std::string name;
};
struct Box : SheetObject, BoxFields {};
} // namespace

static GType box_get_type()
{
    // The static lets the first call register the type and later ones return it; GObject refuses a
    // second type with the same name.
    static const GType type = object_class_register<Box, BoxFields, SheetObjectClass>(
        "Box", sheet_object_get_type(), [](SheetObjectClass *klass) {
            klass->copy = [](SheetObject *dst, const SheetObject *src) {
                static_cast<Box *>(dst)->name = static_cast<const Box *>(src)->name;
            };
        });
    return type;
}

namespace
{
struct NoFields {};
struct FixedBox : Box, NoFields {};
} // namespace

static GType fixed_box_get_type()
{
    // GObject starts a derived class as a copy of its parent's, so the copy method of Box has to
    // be cleared by hand.
    static const GType type = object_class_register<FixedBox, NoFields, SheetObjectClass>(
        "FixedBox", box_get_type(), [](SheetObjectClass *klass) { klass->copy = nullptr; });
    return type;
}

// Puts a new box on top of the sheet's others. The reference held here ends on return, so the
// pointer given back is borrowed from the sheet and is good as long as the object stays there.
static SheetObject *add(Sheet *sheet, const char *name, const char *place, GType type = box_get_type())
{
    const Ref box(static_cast<Box *>(g_object_new(type, nullptr)));
    box->name = name;
    const Range r = area(place);
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &r, nullptr, nullptr, SO_DIR_UNTRACKED);
    sheet_object_set_anchor(box.get(), &anchor);
    EXPECT_FALSE(refused(sheet_object_set_sheet(box.get(), sheet)));
    return box.get();
}

// "x:B2:C3 y:A1", the topmost first
static std::string objects(const Sheet *sheet)
{
    std::string text;
    // Comments are told apart first, because the cast to Box would be wrong for them. Objects of
    // other kinds must be off the sheet before this is called.
    for (const SheetObject *so : sheet->sheet_objects)
        text += (text.empty() ? "" : " ") +
                (IS_CELL_COMMENT(so) ? std::string("note") : static_cast<const Box *>(so)->name) + ":" +
                range_name(sheet_object_get_range(so));
    return text;
}

TEST(SheetObject, FollowsColumnsAndRows)
{
    // The first cell decides. An insertion at or before it moves the object whole, one further in
    // leaves it alone. If a deletion takes the first cell but not the last, the object goes to the
    // first deleted line at full size: B2:F9 without rows 1 to 4 becomes B1:F8, still eight rows
    // high.
    const struct {
        const char *place;
        bool is_cols, is_insert;
        int at, count;
        const char *result;
        // clang-format off
    } cases[] = {
        {"B2:C3", true, true, 1, 1, "x:C2:D3"},
        {"B2:C3", true, true, 2, 1, "x:B2:C3"}, // inside it: it doesn't stretch
        {"B2:C3", true, false, 0, 1, "x:A2:B3"},
        {"B2:C3", false, true, 0, 2, "x:B4:C5"},
        {"IV1", true, true, 0, 1, ""},            // off the sheet
        {"B2:C3", true, false, 1, 2, ""},         // deleted with its cells
        {"B2:F3", true, false, 1, 1, "x:B2:F3"},  // only some of them
        {"B2:F9", false, false, 0, 4, "x:B1:F8"},
        {"IR1:IV1", true, false, 248, 5, "x:IO1:IS1"},
        {"A1:D4", true, false, 2, 2, "x:A1:D4"},
    };
    // clang-format on
    for (const auto &c : cases) {
        TestBook book;
        Sheet *sheet = book.sheet();
        add(sheet, "x", c.place);
        OwnedRelocationUndo undo;
        (c.is_insert ? (c.is_cols ? sheet_insert_cols : sheet_insert_rows)
                     : (c.is_cols ? sheet_delete_cols : sheet_delete_rows))(sheet, c.at, c.count, {}, &undo, nullptr);
        EXPECT_EQ(objects(sheet), c.result) << c.place << " at " << c.at;
    }
}

TEST(SheetObject, StandsWhereItStoodWhenItsFirstRowsComeBack)
{
    TestBook book("1\n2\n3\n4");
    add(book.sheet(), "x", "B2:F9");
    add(book.sheet(), "y", "B3:F9");
    // It reaches into row 4, which stays, and leaves all the same, because its flags tie it to its
    // row.
    add(book.sheet(), "done", "B3:B4")->flags |= SO_FLAG_FORM_CONTROL | SO_FLAG_OF_ROW; // though it is a little higher
    cmd_delete_rows(book.wbc, book.sheet(), 1, 2);
    EXPECT_EQ(objects(book.sheet()), "y:B2:F8 x:B2:F9");
    // Both objects that stayed now start in row 2, though y came from row 3. Their places alone
    // don't tell that, so the undo needs to know where each one stood.
    command_undo(book.wbc);
    EXPECT_EQ(objects(book.sheet()), "done:B3:B4 y:B3:F9 x:B2:F9");
}

// Moves the objects alone; the cells of the block stay where they are.
static void move_cells(Sheet *from, const char *block, Sheet *to, int cols, int rows)
{
    const QdlExprRelocateInfo move = {
        .origin = area(block), .origin_sheet = from, .target_sheet = to, .col_offset = cols, .row_offset = rows};
    sheet_objects_relocate(&move, true);
}

TEST(SheetObject, MovesWithItsCells)
{
    TestBook book("[One]\n1\n[Two]\n2");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    add(one, "c", "C1");
    add(one, "b", "B1");
    add(one, "a", "A1");
    move_cells(one, "A1:B2", one, 1, 0);
    EXPECT_EQ(objects(one), "a:B1 b:C1 c:C1");

    add(two, "old", "C1");
    add(two, "button", "B1")->flags &= ~SO_FLAG_MOVES_WITH_CELLS;
    // b and c share C1, so all three leave, and they arrive above what the other sheet has, in
    // their old order.
    move_cells(one, "B1:C1", two, 0, 0);
    EXPECT_EQ(objects(one), "");
    EXPECT_EQ(objects(two), "a:B1 b:C1 c:C1 button:B1 old:C1");
    EXPECT_EQ(one->max_object_extent, (CellPos{0, 0}));
    EXPECT_EQ(two->max_object_extent, (CellPos{2, 0}));

    // Together the two reach to D9, the last column of one and the last row of the other. Without
    // high the extent must shrink to D1.
    SheetObject *high = add(one, "high", "A1:A9");
    add(one, "wide", "A1:D1");
    sheet_object_clear_sheet(high);
    EXPECT_EQ(one->max_object_extent, (CellPos{3, 0}));
}

TEST(SheetObject, StaysWhereCellsAreMovedBelowItAndBack)
{
    for (const char *target : {"One", "Two"}) {
        TestBook book("[One]\n1 | 2\n[Two]\n3");
        Sheet *one = book.sheet("One"), *there = book.sheet(target);
        add(one, "own", "A1:C4");
        add(there, "chart", "D1:F9");
        const CellPos d1 = {3, 0};
        // The cut cells replace this comment with the cell D1, while chart, which starts there
        // too, stays. Undo has to bring the comment back.
        cmd_set_comment(book.wbc, there, &d1, "replaced with its cell");
        const std::string before = objects(one) + "; " + objects(there);
        const QdlExprRelocateInfo move = {
            .origin = area("A1:B1"), .origin_sheet = one, .target_sheet = there, .col_offset = 3};
        ASSERT_FALSE(refused(cmd_paste_cut(book.wbc, &move, false, nullptr)));
        const std::string after = objects(one) + "; " + objects(there);
        // own starts in A1 and moves three columns with it. Within a sheet it stays below chart;
        // on another it arrives on top.
        EXPECT_EQ(after, one == there ? "chart:D1:F9 own:D1:F4; chart:D1:F9 own:D1:F4" : "; own:D1:F4 chart:D1:F9");
        command_undo(book.wbc);
        EXPECT_EQ(objects(one) + "; " + objects(there), before);
        command_redo(book.wbc);
        EXPECT_EQ(objects(one) + "; " + objects(there), after);
    }
}

// A list of tasks, each with its check box.
TEST(SheetObject, ControlsLeaveWithTheirTask)
{
    TestBook book("a\nb\nc\nd");
    Sheet *sheet = book.sheet();
    // The name keeps the first place, so B3:B1 is the third task's box, now beside the first.
    for (const char *place : {"B1", "B2", "B3"})
        add(sheet, place, place)->flags |= SO_FLAG_FORM_CONTROL;
    const std::string before = objects(sheet);
    const QdlExprRelocateInfo onto_first = {
        .origin = area("A3:B3"), .origin_sheet = sheet, .target_sheet = sheet, .row_offset = -2};
    const Range last = area("A3:B3");
    const OwnedRegion copied(clipboard_copy_range(sheet, &last));
    const PasteTarget first = {sheet, area("A1:B1"), PASTE_ALL};
    // The functions refer to locals and run in the loop below, each on the state that the last
    // undo restored. A copy leaves the third box in place, a cut takes it along. The shifts move
    // columns A and B up by one from row 3 or row 4, over the row above.
    const std::pair<std::function<Outcome()>, const char *> cases[] = {
        {[&] { return cmd_paste_copy(book.wbc, &first, copied.get()); }, "B3:B1 B3:B3 B2:B2"},
        {[&] { return cmd_paste_cut(book.wbc, &onto_first, false, nullptr); }, "B3:B1 B2:B2"},
        {[&] { return cmd_shift_cols(book.wbc, sheet, 0, 1, 2, -1); }, "B3:B2 B1:B1"}, // deletes the second
        {[&] { return cmd_shift_cols(book.wbc, sheet, 0, 1, 3, -1); }, "B2:B2 B1:B1"}, // and the last one
    };
    for (const auto &[change, after] : cases) {
        ASSERT_FALSE(refused(change()));
        EXPECT_EQ(objects(sheet), after);
        command_undo(book.wbc);
        EXPECT_EQ(objects(sheet), before);
    }
}

// An empty cell is pasted like any other, whatever floats over it.
TEST(SheetObject, ControlsOfEmptyCellsArriveWithThem)
{
    TestBook book(" |  | old\n |  | old\n |  | old");
    Sheet *sheet = book.sheet();
    add(sheet, "box", "A1")->flags |= SO_FLAG_FORM_CONTROL;
    const Range first = area("A1");
    QdlStyle *wrapped = mstyle_new();
    mstyle_set_wrap_text(wrapped, true);
    sheet_style_apply_range(sheet, &first, wrapped);
    const std::string before = snapshot(book.wb);
    const OwnedRegion copied(clipboard_copy_range(sheet, &first));
    const PasteTarget target = {sheet, area("C1:C2"), PASTE_ALL};
    ASSERT_FALSE(refused(cmd_paste_copy(book.wbc, &target, copied.get())));
    EXPECT_EQ(objects(sheet), "box:C2 box:C1 box:A1");
    EXPECT_EQ(book.value("C1") + book.value("C2") + book.value("C3"), "old");
    EXPECT_TRUE(mstyle_get_wrap_text(sheet_style_get(sheet, 2, 1)));
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    // Repeated for each cell, the box would come 65536 times; it stops at row 3, the last with
    // data in the list.
    const PasteTarget column = {sheet, area("D1:D65536"), PASTE_ALL};
    ASSERT_FALSE(refused(cmd_paste_copy(book.wbc, &column, copied.get())));
    EXPECT_EQ(objects(sheet), "box:D3 box:D2 box:D1 box:A1"); // beside the list alone
}

TEST(SheetObject, StandsWhereItsAnchorSays)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const Range r = area("B2:C3");
    // The entries are for the left, top, right and bottom side, as fractions of the cell in which
    // the side stands.
    const float half[] = {0.5, 0.5, 0.5, 0.5}, quarter[] = {0.25, 0, 0.25, 0};
    const int types[] = {SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_END, SO_ANCHOR_FROM_START};
    SheetObjectAnchor anchor;
    const auto place = [&] {
        double coords[4];
        sheet_object_anchor_to_pts(&anchor, sheet, coords);
        return text_printf("%g %g %g %g", coords[0], coords[1], coords[2], coords[3]);
    };
    sheet_object_anchor_init(&anchor, &r, half, nullptr, SO_DIR_UNTRACKED);
    // A column is 48 points wide and a row 12.75 high, so the left side is at 48 + 24, the right
    // at 96 + 24 and the top at 12.75 + 6.375.
    EXPECT_EQ(place(), "72 19.125 120 31.875");
    colrow_set_visibility(sheet, true, false, 1, 1);
    // B now adds nothing to what follows it: C starts at 48, so the right side is at 48 + 24 = 72.
    EXPECT_EQ(place(), "72 19.125 72 31.875"); // a hidden column keeps its size for what is anchored in it
    sheet_object_anchor_init(&anchor, &r, quarter, types, SO_DIR_UNTRACKED);
    // The right side counts back from the end of C, 96 - 12 = 84, with B still hidden.
    EXPECT_EQ(place(), "60 12.75 84 25.5");
}

TEST(SheetObject, IsHiddenWithItsCellsAndToldOfChangesThatReachIt)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    SheetObject *so = add(sheet, "x", "A1:D10");
    int told = 0;
    // The plus makes the lambda a plain function pointer, which the cast needs. Without captures
    // it gets the counter as user data.
    g_signal_connect(so, "bounds-changed", G_CALLBACK(+[](SheetObject *, int *count) { ++*count; }), &told);
    // Column 256 and row 65536 lie past the sheet, so such a change concerns just the other
    // direction. The object ends in column 3 and row 9: a change from there reaches it, one from
    // row 10 doesn't.
    const struct {
        CellPos from;
        bool reaches;
    } cases[] = {{{5, 65536}, false}, {{3, 65536}, true}, {{256, 9}, true}, {{256, 10}, false}};
    for (const auto &c : cases) {
        told = 0;
        sheet_object_update_bounds(so, &c.from);
        EXPECT_EQ(told, c.reaches) << c.from.col << " " << c.from.row;
    }
    colrow_set_visibility(sheet, true, false, 0, 3);
    sheet_update(sheet);
    EXPECT_FALSE(so->flags & SO_FLAG_VISIBLE);
    // One visible column of the four is enough. The flag follows in sheet_update.
    colrow_set_visibility(sheet, true, true, 2, 2);
    sheet_update(sheet);
    EXPECT_TRUE(so->flags & SO_FLAG_VISIBLE);
}

TEST(SheetObject, IsRaisedAboveOthersNotAboveTheButtonsOfFilters)
{
    TestBook book("a | b\n1 | 2");
    Sheet *sheet = book.sheet();
    add(sheet, "green", "A1");
    SheetObject *blue = add(sheet, "blue", "A1");
    const Range table = area("A1:B2");
    QdlFilter *filter = qdl_filter_new(sheet, &table);
    add(sheet, "red", "A1");

    cmd_object_raise(book.wbc, {blue}, CMD_OBJECT_PULL_FORWARD);
    EXPECT_EQ(sheet->sheet_objects.front(), blue);
    // The filter goes before the undo, which must still put blue back between red and green.
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    command_undo(book.wbc);
    EXPECT_EQ(objects(sheet), "red:A1 blue:A1 green:A1");
}

TEST(SheetObject, KeepsItsOrderWhenRaisedCopiedAndCut)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    SheetObject *blue = add(sheet, "blue", "A1");
    const CellPos b1 = {1, 0};
    cell_set_comment(sheet, &b1, nullptr, "text");
    add(sheet, "red", "A1:B2");
    SheetObject *button = add(sheet, "button", "C1", fixed_box_get_type());

    // One step takes blue over the note and red together, and leaves it below the button.
    cmd_object_raise(book.wbc, {blue}, CMD_OBJECT_PULL_FORWARD);
    EXPECT_EQ(objects(sheet), "button:C1 blue:A1 red:A1:B2 note:B1");
    command_undo(book.wbc);
    EXPECT_EQ(objects(sheet), "button:C1 red:A1:B2 note:B1 blue:A1");
    cmd_object_raise(book.wbc, {blue}, CMD_OBJECT_PULL_TO_FRONT);
    EXPECT_EQ(objects(sheet), "blue:A1 button:C1 red:A1:B2 note:B1");
    colrow_set_visibility(sheet, true, false, 2, 2); // the button's
    sheet_update(sheet);
    cmd_object_raise(book.wbc, {blue}, CMD_OBJECT_PUSH_BACKWARD);
    EXPECT_EQ(objects(sheet), "button:C1 red:A1:B2 blue:A1 note:B1") << "beyond the next that is seen";
    command_undo(book.wbc);

    Sheet *copy = sheet_dup(sheet);
    workbook_sheet_attach(book.wb, copy, nullptr);
    EXPECT_EQ(objects(copy), "blue:A1 red:A1:B2 note:B1"); // what can't be copied is left out

    SheetView *sv = sheet_get_view(sheet, book.wbv);
    // The button has no copy to put on the clipboard, so cutting it would lose it; blue alone
    // leaves.
    qdl_app_clipboard_cut_copy_obj(book.wbc, true, sv, {button, blue});
    EXPECT_EQ(objects(sheet), "button:C1 red:A1:B2 note:B1"); // and isn't lost in a cut
}

TEST(SheetObject, KeepTheirOrderWhenSeveralAreRaised)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    std::map<char, SheetObject *> so;
    // The last one added is on top, so this gives abcde.
    for (const char *name : {"e", "d", "c", "b", "a"})
        so[*name] = add(sheet, name, "A1");
    const auto order = [&] {
        std::string names;
        for (const SheetObject *object : sheet->sheet_objects)
            names += std::ranges::find(so, object, [](const auto &known) { return known.second; })->first;
        return names;
    };
    // The order in raised doesn't count: ceb comes to the front as bce. In a single step dc passes
    // b together, ab is on top already and doesn't swap, and of ade just a moves, since d and e
    // are at the bottom.
    const struct {
        const char *raised;
        CmdObjectRaiseSelector dir;
        const char *order;
    } cases[] = {{"ceb", CMD_OBJECT_PULL_TO_FRONT, "bcead"}, {"acb", CMD_OBJECT_PUSH_TO_BACK, "deabc"},
                 {"dc", CMD_OBJECT_PULL_FORWARD, "acdbe"},   {"ab", CMD_OBJECT_PULL_FORWARD, "abcde"},
                 {"bc", CMD_OBJECT_PUSH_BACKWARD, "adbce"},  {"ade", CMD_OBJECT_PUSH_BACKWARD, "bacde"}};
    for (const auto &[raised, dir, expected] : cases) {
        // Hides the function objects() in this loop, so the order is read with order().
        std::vector<SheetObject *> objects;
        for (const char *name = raised; *name; ++name)
            objects.push_back(so[*name]);
        cmd_object_raise(book.wbc, objects, dir);
        EXPECT_EQ(order(), expected) << raised << dir;
        command_undo(book.wbc);
        EXPECT_EQ(order(), "abcde") << raised << dir;
    }
}

TEST(SheetObject, CopiesStayBesideEachOtherAndKeepTheirSize)
{
    TestBook book("[One]\n1\n[Two]\n2");
    Sheet *from = book.sheet("One"), *to = book.sheet("Two");
    const std::vector<SheetObject *> both = {add(from, "left", "B2:D6"), add(from, "right", "E3:F7")};
    // Rows twice as high and a column four times as wide would change the size of a copy that kept
    // its cells.
    for (int row = 0; row < 3; ++row)
        sheet_row_set_size_pts(to, row, 2 * 12.75, true);
    sheet_col_set_size_pts(to, 1, 4 * 48, true);
    qdl_app_clipboard_cut_copy_obj(book.wbc, false, sheet_get_view(from, book.wbv), both);
    const PasteTarget target = {to, area("B1"), PASTE_ALL};
    ASSERT_FALSE(refused(clipboard_paste_region(qdl_app_clipboard_contents_get(), &target, nullptr)));
    // In points from B1, left is 96 by 51, or two rows of 25.5. right spans 144 to 192 across and
    // 12.75 to 63.75 down, so it stays in B and reaches the third row.
    EXPECT_EQ(objects(to), "left:B1:B2 right:B1:B3");
    double coords[4];
    sheet_object_position_pts_get(to->sheet_objects.front(), coords);
    EXPECT_NEAR(coords[2] - coords[0], 2 * 48, 0.1);
    EXPECT_NEAR(coords[3] - coords[1], 4 * 12.75, 0.1);
}

TEST(CellComment, IsFoundWhateverItsCellIsMergedWith)
{
    TestBook book("1 | 2\n3 | 4");
    Sheet *sheet = book.sheet();
    const CellPos b2 = {1, 1};
    const Range region = area("B2:D4");
    cmd_set_comment(book.wbc, sheet, &b2, "first");
    sheet_merge_add(sheet, &region, true, nullptr);
    EXPECT_EQ(objects(sheet), "note:B2:D2"); // at the right edge of the region
    // A second text changes the comment that is there and adds none.
    cmd_set_comment(book.wbc, sheet, &b2, "second");
    sheet_merge_remove(sheet, &region);
    EXPECT_EQ(objects(sheet), "note:B2");
    const SheetObject *comment = cell_has_comment_pos(sheet, &b2);
    ASSERT_TRUE(comment);
    EXPECT_STREQ(cell_comment_text_get(static_cast<const QdlComment *>(comment)), "second");
    cmd_set_comment(book.wbc, sheet, &b2, "");
    EXPECT_EQ(objects(sheet), "");
    command_undo(book.wbc);
    EXPECT_EQ(objects(sheet), "note:B2");
}

TEST(CellComment, IsWrittenByStreamingModules)
{
    TestBook book;
    const CellPos pos = {1, 1};
    const QdlComment *cc = cell_set_comment(book.sheet(), &pos, nullptr, "5 < 6");
    const Ref output(gsf_output_memory_new());
    const Ref xml(gsf_xml_out_new(output.get()));
    gsf_xml_out_start_element(xml.get(), "CellComment");
    // The method writes attributes into the element that its caller opens and closes.
    object_class<SheetObjectClass>(cc)->write_xml_sax(cc, xml.get());
    gsf_xml_out_end_element(xml.get());
    const std::string text(reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(output.get()))),
                           size_t(gsf_output_size(output.get())));
    EXPECT_NE(text.find("<CellComment Text=\"5 &lt; 6\"/>"), std::string::npos) << text;
}

TEST(CellComment, ManyAreSetFoundAndRemovedInTime)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    // Each row is looked up before it is set. Walking the whole list for that would take about 200
    // million steps.
    for (CellPos pos = {0, 0}; pos.row < 20000; ++pos.row)
        if (!cell_has_comment_pos(sheet, &pos))
            cell_set_comment(sheet, &pos, "me", "text");
    const Range first = area("A1:A10000");
    sheet_objects_clear(sheet, &first, cell_comment_get_type());
    EXPECT_EQ(sheet->sheet_objects.size(), 10000u);
    // A1:A10000 is rows 0 to 9999, so these are the two rows on either side of its end.
    const CellPos kept = {0, 10000}, gone = {0, 9999};
    EXPECT_TRUE(cell_has_comment_pos(sheet, &kept));
    EXPECT_FALSE(cell_has_comment_pos(sheet, &gone));
}
