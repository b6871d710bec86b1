// Hyperlinks of cells. Files know the kinds by the names of their classes.

#pragma once

#include "base/object.h"
#include "base/own.h"
#include "core/value/range.h"

#include <optional>
#include <string>
#include <vector>

struct Cell;
struct QdlExprRelocateInfo;
struct WorkbookControl;

struct QdlHLinkFields {
    std::optional<std::string> tip, target;
};
struct QdlHLink : GObject, QdlHLinkFields {};
struct QdlHLinkClass : GObjectClass {
    bool (*activate)(QdlHLink *lnk, WorkbookControl *wbc);
};

GType qdl_hlink_get_type();        // abstract
GType qdl_hlink_cur_wb_get_type(); // a place in this workbook
GType qdl_hlink_url_get_type();
GType qdl_hlink_email_get_type();
GType qdl_hlink_external_get_type();

void qdl_hlink_init(); // registers the kinds, so that files find them

bool qdl_hlink_activate(QdlHLink *lnk, WorkbookControl *wbc);
const char *qdl_hlink_get_target(const QdlHLink *lnk); // or null
void qdl_hlink_set_target(QdlHLink *lnk, const char *target);
const char *qdl_hlink_get_tip(const QdlHLink *lnk); // or null
void qdl_hlink_set_tip(QdlHLink *lnk, const char *tip);

QdlHLink *sheet_hlink_find(const Sheet *sheet, const CellPos *pos);     // or null
void sheet_hlink_set(Sheet *sheet, const Range &range, QdlHLink *link); // null: none
// A link belongs to a text: it goes when that is deleted, and doesn't come with the look of other cells. False: there was none.
bool sheet_links_remove(Sheet *sheet, const Range &range);

// A cell is about to get another text. Where the present one is the address to which its link leads, or there is none, and the
// other one is such an address, the link leads there. Without a text it goes.
void hlink_follow_text(const Cell *cell, const std::string &new_text);

// Links on a copy of a sheet that lead to the copied cells lead to the copy's.
void hlinks_follow_copy(const Sheet *source, Sheet *copy);

// The links of a workbook to its own cells, each with where it leads now. Afterwards cells move, or sheets get other names, and
// their targets are written anew.
class CellLinks {
public:
    explicit CellLinks(const Workbook *wb);
    void follow(const QdlExprRelocateInfo &move); // before the cells move; leaves those that change
    void write() const;
    void restore() const; // the targets of before
    bool empty() const { return links.empty(); }

private:
    struct Link {
        Ref<QdlHLink> link; // cells share it, also those that undo and the clipboard keep
        std::string target;
        Sheet *sheet;
        bool is_named; // the sheet, in the target
        Range range;
        bool is_gone;
    };
    std::vector<Link> links;
};
