/*
 * Registers the abstract grid class and carries the model's calls to whatever concrete grid stands
 * behind it. The accessors read the instance's fields; the DISPATCH lines each generate one sc_
 * function, which checks the object's type, looks up the slot of the same name in its class and
 * calls it if it is filled.
 */
#include "core/workbook/sheet_control.h"

GType sheet_control_get_type()
{
    // The static is initialised on the first call, so the type is registered once and later calls
    // return the same id.
    static const GType type = object_class_register<SheetControl, SheetControlFields, SheetControlClass>(
        "SheetControl", G_TYPE_OBJECT, nullptr);
    return type;
}

WorkbookControl *sc_wbc(const SheetControl *sc)
{
    g_return_val_if_fail(IS_SHEET_CONTROL(sc), nullptr);
    return sc->wbc;
}

Sheet *sc_sheet(const SheetControl *sc)
{
    g_return_val_if_fail(IS_SHEET_CONTROL(sc), nullptr);
    return sc->sheet;
}

SheetView *sc_view(const SheetControl *sc)
{
    g_return_val_if_fail(IS_SHEET_CONTROL(sc), nullptr);
    return sc->view;
}

// Each dispatcher calls the operation of the grid's class, where there is one.
#define DISPATCH(name, parameters, arguments)                            \
    void sc_##name parameters                                            \
    {                                                                    \
        g_return_if_fail(IS_SHEET_CONTROL(sc));                          \
        if (auto *operation = object_class<SheetControlClass>(sc)->name) \
            operation arguments;                                         \
    }

// Both lists carry their own parentheses, so that their commas don't split the macro's arguments.
// Function and slot share a name: sc_resize(sc, true) calls the class's resize(sc, true), and a
// new operation needs the slot, the declaration and a line here.
DISPATCH(resize, (SheetControl * sc, bool force_scroll), (sc, force_scroll))
DISPATCH(set_zoom_factor, (SheetControl * sc), (sc))
DISPATCH(redraw_all, (SheetControl * sc, bool headers), (sc, headers))
DISPATCH(redraw_range, (SheetControl * sc, const Range *r), (sc, r))
DISPATCH(redraw_headers, (SheetControl * sc, bool col, bool row, const Range *r), (sc, col, row, r))
DISPATCH(ant, (SheetControl * sc), (sc))
DISPATCH(unant, (SheetControl * sc), (sc))
DISPATCH(adjust_preferences, (SheetControl * sc), (sc))
DISPATCH(scrollbar_config, (SheetControl * sc), (sc))
DISPATCH(mode_edit, (SheetControl * sc), (sc))
DISPATCH(set_top_left, (SheetControl * sc, int col, int row), (sc, col, row))
DISPATCH(compute_visible_region, (SheetControl * sc, bool full_recompute), (sc, full_recompute))
DISPATCH(make_cell_visible, (SheetControl * sc, int col, int row, bool couple_panes), (sc, col, row, couple_panes))
DISPATCH(fill_page, (SheetControl * sc), (sc))
DISPATCH(cursor_bound, (SheetControl * sc, const Range *r), (sc, r))
DISPATCH(set_panes, (SheetControl * sc), (sc))
DISPATCH(object_create_view, (SheetControl * sc, SheetObject *so), (sc, so))
