// Views of sheet objects: the canvas items that show them, one for each object in each pane of a grid.
//
// A pane is the container that sheet_object_new_view is given. The grid derives its panes from ObjectPane, which is all
// that objects know of them. A pane lives longer than its views.

#pragma once

#include "canvas/item.h"
#include "core/sheet/sheet_object.h"

struct QdlComment;

struct ObjectPane {
    OvCanvasGroup *object_group = nullptr; // where objects lie
    OvCanvasGroup *grid_group = nullptr; // with the grid and its cursors, below the objects: for the marks of comments
    SheetControl *control = nullptr;     // the grid to which the pane belongs

    // Places a view where its object's anchor is, with sheet_object_view_set_bounds.
    virtual void place(SheetObjectView *view) = 0;
    // In pixels, from the start of one column or row to the start of the other.
    virtual int distance(bool is_cols, int from, int to) const = 0;

    // Lets the mouse select and move the object through its view, and open its menu. Of a form control, `widget` takes the
    // other presses itself; otherwise it is null.
    virtual void make_selectable(SheetObject *, OvCanvasItem *, GtkWidget *) {}

    // The pop-up that shows a comment: after a delay, at once, or no longer, if it is this one's.
    virtual void comment_select(QdlComment *cc) = 0;
    virtual void comment_display(QdlComment *cc) = 0;
    virtual void comment_unselect(QdlComment *cc) = 0;

protected:
    ~ObjectPane() = default;
};

inline ObjectPane *object_view_pane(const SheetObjectView *view)
{
    return static_cast<ObjectPane *>(sheet_object_view_get_container(view));
}

// Fills in what all views have alike: ending, and their place among the others.
void object_view_fill(SheetObjectViewIface *operations);

// Makes views of a class of canvas items: `set_bounds` places one, and `destroy`, where it is given, ends it.
template <auto set_bounds, auto destroy = nullptr>
GType object_view_class(GType item)
{
    object_class_implement<SheetObjectViewIface>(item, sheet_object_view_get_type(),
                                                 [](SheetObjectViewIface *operations) {
                                                     object_view_fill(operations);
                                                     operations->set_bounds = set_bounds;
                                                     if constexpr (!std::is_null_pointer_v<decltype(destroy)>)
                                                         operations->destroy = destroy;
                                                 });
    return item;
}

// Has the pane place a new item whenever the object's bounds change; gives the item as a view.
SheetObjectView *object_view_follow(OvCanvasItem *item, SheetObject *so);

// Gives the objects of the core their views. The program enters it for CORE_STAGE_SHEET_OBJECTS.
void object_views_init();
