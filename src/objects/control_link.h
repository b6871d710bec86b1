// The link of a form control to a cell, or to a range: the control follows the cell, and writes into it.
//
// A link is a dependent of the sheet on which its control lies. Before that, as it was read from a file or the clipboard, it
// is a text, which waits for a sheet.

#pragma once

#include "base/own.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet_object.h"
#include "core/value/value.h"

#include <optional>
#include <string>

struct ControlLinkKind {
    const char *attribute; // its name in files
    const char *name;      // of such dependents, where they are listed
    // What it reads has changed, or must be shown again. A reference is given as a range of one cell or more if the control
    // wants ranges; otherwise the value is that of the first cell. It is never null.
    void (*follow)(SheetObject *so, const Value *value);
    bool wants_range = false;
    Value *(*chosen)(const SheetObject *so) = nullptr; // what people have set by hand, new
};

struct ControlLink {
    Dependent dep = {}; // first: its address is the link's
    const ControlLinkKind *kind = nullptr;
    SheetObject *so = nullptr;
    std::string text;               // while there is no sheet
    Owned<Cell, cell_destroy> away; // after it has left its sheet: follows what the link reads in other workbooks

    ControlLink() = default;
    ControlLink(const ControlLink &) = delete;
    ~ControlLink();
};

void control_link_init(ControlLink *link, SheetObject *so, const ControlLinkKind *kind);
void control_link_set_sheet(ControlLink *link, Sheet *sheet); // null: the control leaves its sheet
// The control follows it at once. Null: none; the control keeps what was chosen, but offers no cells any more.
void control_link_set_expr(ControlLink *link, QdlExpr *expr);
// The same by a person. What was chosen while there was no cell goes into an empty one.
void control_link_choose(ControlLink *link, QdlExpr *expr);
// Of a range that the control writes into, its first cell.
void control_link_copy(ControlLink *link, const ControlLink *from);
std::optional<std::string> control_link_as_text(const ControlLink *link);

// The first cell that the link names. `resolve_sheet`: a reference without a sheet gets that of the control.
std::optional<CellRef> control_link_get_ref(const ControlLink *link, bool resolve_sheet);

// The value of that cell, brought up to date; null when there is no such cell.
const Value *control_link_get_value(const ControlLink *link);

// Puts a value into the linked cell, whatever it held, and recalculates. A locked cell of a protected sheet stays as it is,
// and so does a part of an array formula: the control then shows again what stands there. False: there is no such cell.
bool control_link_write(ControlLink *link, OwnedValue value);
