// References between workbooks, also while one of them isn't open.
//
// A reference to a workbook that isn't open gives #REF!, but keeps what it refers to. It holds the record of a sheet like every
// reference: one that the workbook left behind when it closed, or one that was made when the reference was read. Such a
// record is no sheet (IS_SHEET), yet it knows its name, the place of its workbook, and who reads it. When a file is opened
// from that place, its sheets take their records over. So every reference lives again, whoever holds it: a cell, a name, a
// rule for what may be typed, a list of what can be undone.
//
// Files that lie beside one another belong together: moved or copied with their folder, they mean each other.
//
// A record without a name stands for the workbook itself: the names of the whole workbook wait there.

#pragma once

#include "base/own.h"
#include "core/formula/name.h"
#include "core/value/value.h"

#include <string>
#include <vector>

const char *absent_sheet_uri(const Sheet *sheet); // the place of its workbook; null for every other sheet
// The URI for what a formula of `reader` names in brackets: a person may write the name that an open workbook's window shows,
// also without its ending. Of several, the one in the reader's own folder is meant.
std::string linked_workbook_uri(const std::string &name, const Workbook *reader);
// What "[uri]name!" means in a formula of `reader`, open or not; null when it can't mean anything. While the reader comes from a
// file, it may refer to whatever it likes. Who types must name a workbook that is open or its URI, and a sheet that is
// there if the workbook is open.
Sheet *linked_sheet_fetch(const char *uri, const char *name, const Workbook *reader);
// The same for "[uri]name", which is a name of the whole workbook.
QdlNamedExpr *linked_name_fetch(const char *uri, const char *name, const Workbook *reader);
bool workbook_is_being_read(const Workbook *wb);
QdlNamedExpr *absent_sheet_name_fetch(Sheet *absent, const char *name); // one that waits for its sheet

// While a workbook closes: whoever refers to it from outside lets go of it, and afterwards of what it leaves behind. What has
// changed there since it was saved never happened for them.
class ClosingWorkbook {
public:
    explicit ClosingWorkbook(Workbook *wb);
    ~ClosingWorkbook();
    ClosingWorkbook(const ClosingWorkbook &) = delete;

private:
    Workbook *wb;
    std::vector<Sheet *> sheets;
    std::vector<std::pair<Sheet *, std::string>> saved_names;
    std::vector<Dependent *> readers;
    std::vector<std::pair<Sheet *, QdlNamedExpr *>> outside_names; // which refer to the sheet
    std::vector<Owned<QdlNamedExpr, expr_name_unref>> own_names;
};

// For the sheets of a workbook that is being read: the record that waits for one of this name, or null.
Sheet *absent_sheet_take(Workbook *wb, const char *name);
Sheet *absent_sheet_new(const char *name); // a new record, which isn't entered anywhere
void absent_sheet_rename(Sheet *sheet, const char *name);

// After a workbook was read or saved, or a sheet of it got another name: what refers to it finds it.
void workbook_links_follow(Workbook *wb);
std::vector<const Workbook *> workbook_readers(const Workbook *wb); // the others whose formulas read it
// After it got another place, or a sheet another name: other workbooks now name it so, and have something to save.
void workbook_links_renamed(Workbook *wb);

void absent_sheets_shutdown();
