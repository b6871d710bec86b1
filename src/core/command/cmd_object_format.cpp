/*
 * Swaps an object's style and text with the ones that the command keeps. The caller has already
 * applied the new look, so the first run changes nothing and only clears its flag. Each later run
 * exchanges the kept and the current values, which is why undo can simply call redo.
 */
#include "core/command/cmd_object_format.h"

#include "core/command/command.h"
#include "core/sheet/sheet_object.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdObjectFormat : QdlCommand {
    Ref<SheetObject> so;
    Ref<GObject> style; // the other one
    OwnedText text;     // the same; null for what can't hold one
    bool first_time = true;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

Outcome CmdObjectFormat::redo(WorkbookControl *)
{
    if (!std::exchange(first_time, false)) {
        GObject *current;
        g_object_get(so.get(), "style", &current, nullptr);
        g_object_set(so.get(), "style", style.get(), nullptr);
        // g_object_get hands out a reference of its own, which is taken over here. The object
        // holds another on the style just set.
        style = Ref(current);
        if (!text)
            return Outcome::DONE;
        char *current_text;
        g_object_get(so.get(), "text", &current_text, nullptr);
        g_object_set(so.get(), "text", text.get(), nullptr);
        text.reset(current_text);
    }
    return Outcome::DONE;
}

Outcome cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style, const char *orig_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectFormat>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->so = Ref<SheetObject>::share(so);
    cmd->style = Ref<GObject>::share(orig_style);
    // g_strdup gives null for null, and redo then leaves the text alone.
    cmd->text.reset(g_strdup(orig_text));
    cmd->descriptor = _("Format Object");
    return command_push_undo(wbc, std::move(cmd));
}
