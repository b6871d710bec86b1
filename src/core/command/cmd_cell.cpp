#include "core/command/cmd_cell.h"

#include "core/command/cell_region.h"
#include "core/formula/reference_text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"

struct CmdSetTextFields {
    CellPos pos;
    std::string text;
    OwnedRegion old_contents;
};

static bool cmd_set_text_undo(QdlCommand *, WorkbookControl *);
static bool cmd_set_text_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdSetText, cmd_set_text_undo, cmd_set_text_redo, nullptr)

static bool cmd_set_text_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdSetText *>(cmd);
    const PasteTarget pt = {me->sheet, {me->pos, me->pos}, PASTE_CONTENT | PASTE_RESTORE};
    return clipboard_paste_region(me->old_contents.get(), &pt, QDL_CMD_CONTEXT(wbc));
}

static bool cmd_set_text_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSetText *>(cmd);
    sheet_cell_set_text(sheet_cell_fetch(me->sheet, me->pos.col, me->pos.row), me->text.c_str(), nullptr);
    return false;
}

bool cmd_set_text(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text, PangoAttrList *)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(new_text != nullptr, true);
    auto *me = CmdSetText_new();
    me->sheet = sheet;
    me->pos = *pos;
    me->text = new_text;
    const Range range = {*pos, *pos};
    me->old_contents.reset(clipboard_copy_range(sheet, &range));
    me->descriptor = std::string("Typing \"") + new_text + "\" in " + cellpos_as_string(pos);
    return command_push_undo(wbc, me);
}
