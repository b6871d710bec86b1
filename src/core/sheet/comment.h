// Cell comments: notes that belong to one cell.
//
// A comment is anchored to the top right corner of its cell, and of all cells with which that is merged. Properties: "text"
// and "markup".

#pragma once

#include "base/own.h"
#include "core/sheet/sheet_object.h"

#include <pango/pango.h>

#include <optional>
#include <string>

struct QdlCommentFields {
    std::optional<std::string> author, text;
    Owned<PangoAttrList, pango_attr_list_unref> markup; // or null
};
struct QdlComment : SheetObject, QdlCommentFields {};
struct QdlCommentClass : SheetObjectClass {};

GType cell_comment_get_type();
inline bool IS_CELL_COMMENT(const void *object)
{
    return object_is_a(object, cell_comment_get_type());
}

// Makes the comment and puts it on the sheet, which owns it. The texts may be null.
QdlComment *cell_set_comment(Sheet *sheet, const CellPos *pos, const char *author, const char *text);
void cell_comment_set_cell(QdlComment *cc, const CellPos *pos);
const char *cell_comment_author_get(const QdlComment *cc); // or null
const char *cell_comment_text_get(const QdlComment *cc);   // or null
void cell_comment_author_set(QdlComment *cc, const char *author);
void cell_comment_text_set(QdlComment *cc, const char *text);
