/*
 * Writes, changes or removes a cell's comment as one undoable step. The entry function records the
 * text now in place and the wanted one, and the first redo makes the change while noting the
 * sheet's objects before and after it. Later undo and redo calls first switch between these two
 * object states and then write the text.
 */
#include "core/command/cmd_comment.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/object_changes.h"
#include "core/sheet/cell.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdSetComment : QdlCommand {
    CellPos pos;
    std::optional<std::string> new_text, old_text; // none: no comment
    bool has_run = false;
    ObjectChanges objects; // a comment that goes comes back with its author

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void set_text(const std::optional<std::string> &text) const;
};
} // namespace

void CmdSetComment::set_text(const std::optional<std::string> &text) const
{
    // What is there decides the case: text over a comment rewrites it, text without one makes a
    // new one, and no text removes it. With neither, nothing happens.
    SheetObject *comment = cell_has_comment_pos(sheet, &pos);
    if (text && comment)
        cell_comment_text_set(static_cast<QdlComment *>(comment), text->c_str());
    else if (text)
        cell_set_comment(sheet, &pos, nullptr, text->c_str());
    else if (comment)
        (void)sheet_object_clear_sheet(comment);
}

Outcome CmdSetComment::undo(WorkbookControl *)
{
    // Objects go first: a removed comment has to be back before its text is written, or set_text
    // would make a fresh one instead.
    object_places_change(sheet, objects.after, objects.before);
    if (old_text)
        set_text(old_text);
    return Outcome::DONE;
}

Outcome CmdSetComment::redo(WorkbookControl *)
{
    if (!has_run) {
        objects.before = object_places(sheet);
        set_text(new_text);
        objects.after = object_places(sheet);
        has_run = true;
        return Outcome::DONE;
    }
    object_places_change(sheet, objects.before, objects.after);
    if (new_text)
        set_text(new_text);
    return Outcome::DONE;
}

Outcome cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(new_text != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdSetComment>();
    cmd->sheet = sheet;
    cmd->pos = *pos;
    if (*new_text)
        cmd->new_text = new_text;
    if (const SheetObject *comment = cell_has_comment_pos(sheet, pos)) {
        const char *text = cell_comment_text_get(static_cast<const QdlComment *>(comment));
        // An empty old text still counts as a comment, unlike none, so undo brings an empty
        // comment back.
        cmd->old_text = text ? text : "";
    }
    cmd->descriptor = text_printf(*new_text ? _("Setting comment of %s") : _("Clearing comment of %s"),
                                  cmd_cell_pos_name_utility(sheet, pos).c_str());
    return command_push_undo(wbc, std::move(cmd));
}
