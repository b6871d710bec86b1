// A pane with columns of 64 pixels and rows of 17, at any zoom. It writes down what becomes of the comments' pop-up.

#pragma once

#include "canvas/canvas.h"
#include "objects/object_view.h"

#include <string>

struct TestPane : ObjectPane {
    explicit TestPane(OvCanvasGroup *root)
    {
        const GType group = ov_canvas_group_get_type();
        grid_group = static_cast<OvCanvasGroup *>(ov_canvas_item_new(root, group, "x", 0.0, nullptr));
        object_group = static_cast<OvCanvasGroup *>(ov_canvas_item_new(root, group, "x", 0.0, nullptr));
    }
    void place(SheetObjectView *view) override
    {
        const SheetObject *so = sheet_object_view_get_so(view);
        const Range &r = *sheet_object_get_range(so);
        // The range includes its last cell, so the far edges lie one column and one row past that
        // cell's start: B2:C3, columns and rows 1 to 2, gives left 64, top 17, right 192, bottom
        // 51.
        const double coords[] = {r.start.col * 64.0, r.start.row * 17.0, r.end.col * 64.0 + 64, r.end.row * 17.0 + 17};
        sheet_object_view_set_bounds(view, coords, so->flags & SO_FLAG_VISIBLE);
    }
    // The result has a sign: columns 2 to 5 give 192, and 5 to 2 give -192.
    int distance(bool is_cols, int from, int to) const override { return (to - from) * (is_cols ? 64 : 17); }
    // The calls add up in their order, with a space after each: "select display ". Nothing here
    // empties the text between two checks.
    void comment_select(QdlComment *) override { pop_up += "select "; }
    void comment_display(QdlComment *) override { pop_up += "display "; }
    void comment_unselect(QdlComment *) override { pop_up += "unselect "; }

    std::string pop_up;
};
