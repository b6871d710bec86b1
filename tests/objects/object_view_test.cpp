// What a person sees of objects and comments in a pane, and the order in which they cover each other.

#include "canvas/canvas.h"
#include "canvas/shape.h"
#include "core/command/cmd_object_raise.h"
#include "core/command/command.h"
#include "core/formula/reference_text.h"
#include "core/sheet/colrow.h"
#include "core/sheet/comment.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_control.h"
#include "objects/comment_view.h"
#include "objects/object_view.h"
#include "support/canvas_window.h"
#include "support/object_pane.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// An object that is a rectangle of one colour.
struct BoxFields {
    // Not a copy: the text must outlive the box, as the literals in the tests do.
    const char *colour = nullptr;
};
struct Box : SheetObject, BoxFields {};

struct BoxViewFields {};
struct BoxView : OvCanvasRect, BoxViewFields {};
} // namespace

// The edges come in the order x1, y1, x2, y2. They are set for a hidden box as well, so that it is
// in place when it is shown.
static void set_box_bounds(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    ov_canvas_item_set(item, "x1", coords[0], "y1", coords[1], "x2", coords[2], "y2", coords[3], nullptr);
    (visible ? ov_canvas_item_show : ov_canvas_item_hide)(item);
}

static SheetObjectView *new_box_view(SheetObject *so, void *container)
{
    // Made on the first call only, because GObject accepts a type name once in a process.
    static const GType type = [] {
        const GType made = object_class_register<BoxView, BoxViewFields, OvCanvasRectClass>(
            "BoxView", ov_canvas_rect_get_type(), nullptr);
        object_class_implement<SheetObjectViewIface>(made, sheet_object_view_get_type(),
                                                     [](SheetObjectViewIface *operations) {
                                                         // The shared operations go in first; the other way
                                                         // round, they could replace the set_bounds given
                                                         // here.
                                                         object_view_fill(operations);
                                                         operations->set_bounds = set_box_bounds;
                                                     });
        return made;
    }();
    return object_view_follow(ov_canvas_item_new(static_cast<ObjectPane *>(container)->object_group, type, "fill_color",
                                                 static_cast<Box *>(so)->colour, nullptr),
                              so);
}

// Ref lets go of the box on return, so the pointer handed back is good only while the sheet holds
// the object.
static SheetObject *add_box(Sheet *sheet, const char *colour, const Range &place)
{
    static const GType type = object_class_register<Box, BoxFields, SheetObjectClass>(
        "ColouredBox", sheet_object_get_type(), [](SheetObjectClass *klass) { klass->new_view = new_box_view; });
    const Ref box(static_cast<Box *>(g_object_new(type, nullptr)));
    box->colour = colour;
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &place, nullptr, nullptr, SO_DIR_UNTRACKED);
    sheet_object_set_anchor(box.get(), &anchor);
    sheet_object_set_sheet(box.get(), sheet);
    return box.get();
}

TEST(ObjectView, CoversOthersAsTheSheetsListSays)
{
    CanvasWindow seen;
    TestPane pane(seen.root);
    TestBook book;
    object_views_init();
    SheetObject *blue = add_box(book.sheet(), "blue", {{0, 0}, {0, 1}});
    const CellPos a1 = {0, 0};
    SheetObject *note = cell_set_comment(book.sheet(), &a1, nullptr, "text");
    SheetObject *red = add_box(book.sheet(), "red", {{0, 1}, {0, 2}});
    // red comes twice on purpose: asking again for a view in the same pane must not add a second
    // one.
    for (SheetObject *so : {blue, note, red, red})
        sheet_object_new_view(so, &pane);
    EXPECT_EQ(red->views.size(), 1u);
    // The point lies in A2, the one cell that both boxes cover, so its colour tells which is in
    // front.
    const auto both = [&] { return seen.settle(), seen.colour(20, 25); };
    EXPECT_EQ(both(), 0xFF0000u);
    // The comment was added between the two boxes, and still one step forward takes blue over red.
    cmd_object_raise(book.wbc, {blue}, CMD_OBJECT_PULL_FORWARD);
    EXPECT_EQ(both(), 0x0000FFu);
    command_undo(book.wbc);
    EXPECT_EQ(both(), 0xFF0000u);

    // Rows 2 and 3 are all that red covers, while blue also has row 1 and stays in sight.
    colrow_set_visibility(book.sheet(), false, false, 1, 2);
    sheet_update(book.sheet());
    EXPECT_EQ(both(), 0x0000FFu) << "all cells of the red one are hidden";
    sheet_object_clear_sheet(blue);
    EXPECT_EQ(both(), 0xFFFFFFu);
    sheet_objects_clear(book.sheet(), nullptr, G_TYPE_NONE);
}

TEST(CommentView, MarksTheCornerOfItsCellAtEveryZoom)
{
    CanvasWindow seen(400, 200);
    TestPane pane(seen.root);
    TestBook book("1 | 2");
    object_views_init();
    const CellPos a1 = {0, 0};
    QdlComment *cc = cell_set_comment(book.sheet(), &a1, "me", "text");
    sheet_object_new_view(cc, &pane);
    const auto mark_ends_at = [&](int x) {
        seen.settle();
        return seen.colour(x - 2, 2) == 0xFF0000 && seen.colour(x + 2, 2) == 0xFFFFFF;
    };
    EXPECT_TRUE(mark_ends_at(64));
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    ov_canvas_scroll_to(seen.canvas, 0, 0);
    // The cell still ends at pixel 64, which is now 64 / 2 = 32 canvas units, so the bounds must
    // be worked out again.
    sheet_object_update_bounds(cc, nullptr);
    EXPECT_TRUE(mark_ends_at(64));
    // A1:C2 is three columns of 64 pixels, so the mark moves to the corner of the merged area at 3
    // * 64 = 192.
    const Range region = {{0, 0}, {2, 1}};
    sheet_merge_add(book.sheet(), &region, false, nullptr);
    EXPECT_TRUE(mark_ends_at(192));
}

static std::string edited;

TEST(CommentView, ShowsTheCommentToThePointer)
{
    CanvasWindow seen;
    TestPane pane(seen.root);
    TestBook book;
    object_views_init();
    comment_view_edit = [](SheetControl *, const CellPos *pos) { edited = cellpos_as_string(pos); };
    const CellPos b1 = {1, 0};
    QdlComment *cc = cell_set_comment(book.sheet(), &b1, nullptr, "text");
    sheet_object_new_view(cc, &pane);
    seen.settle();
    // B1 reaches from 64 to 128, so 126 is just inside the mark in its right corner.
    seen.motion(126, 2);
    seen.press(126, 2);
    seen.release(126, 2);
    seen.motion(50, 50);
    EXPECT_EQ(pane.pop_up, "select display unselect ");
    GdkEvent event = {};
    event.type = GDK_2BUTTON_PRESS;
    gboolean handled = false;
    g_signal_emit_by_name(cc->views.front(), "event", &event, &handled);
    EXPECT_EQ(edited, "B1");
    pane.pop_up.clear();
    // The pointer has already left the mark, and taking the comment away must still make the pane
    // drop the pop-up.
    sheet_object_clear_sheet(cc);
    EXPECT_EQ(pane.pop_up, "unselect ") << "it must not outlive the comment";
}
