/*
 * A workbook control without a window, which writes each call it gets as one line of text into
 * calls. The class functions set in fill pass their arguments to record, which turns them into
 * words with the text overloads. Errors that arrive through the command context interface go into
 * a separate list, errors. Where a call needs an answer, it comes from a field that the test can
 * set beforehand.
 */
#include "support/recording_control.h"

#include "core/io/cmd_context.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"

#include <algorithm>

bool RecordingControlFields::was_told(const std::string &call) const
{
    // Compares whole lines, arguments included: "sheet_move" alone doesn't find "sheet_move Sheet1
    // 2".
    return std::find(calls.begin(), calls.end(), call) != calls.end();
}

static RecordingControl *me(void *wbc)
{
    // Takes void so that it serves both WorkbookControl and QdlCmdContext pointers, which are the
    // address of the same instance. The step over GObject lets the compiler work out the way from
    // there to the derived type.
    return static_cast<RecordingControl *>(static_cast<GObject *>(wbc));
}

static std::string text(const char *s)
{
    // The quotes tell a null, which is none, from an empty text, which is "", and from the word
    // "none" itself.
    return s ? std::string("\"") + s + "\"" : "none";
}
static std::string text(bool b)
{
    return b ? "yes" : "no";
}
static std::string text(int i)
{
    return std::to_string(i);
}
static std::string text(const Sheet *sheet)
{
    // Pointers need overloads of their own: a sheet would otherwise turn into a bool without a
    // warning and be written as "yes". The name stands without quotes.
    return sheet ? sheet->name_unquoted : "none";
}
static std::string text(const SheetView *sv)
{
    return text(sv->sheet);
}

template <class... Arguments>
static void record(WorkbookControl *wbc, const char *name, Arguments... arguments)
{
    std::string call = name;
    ((call += " " + text(arguments)), ...);
    me(wbc)->calls.push_back(call);
}

static void fill(WorkbookControlClass *klass)
{
    klass->init_state = [](WorkbookControl *w) { record(w, "init_state"); };
    klass->update_title = [](WorkbookControl *w, const char *title) { record(w, "update_title", title); };
    klass->prefs_update = [](WorkbookControl *w) { record(w, "prefs_update"); };
    // The style is left out, so a test can tell that the call came but not with what; the same
    // goes for the target of paste_from_selection.
    klass->style_feedback = [](WorkbookControl *w, const QdlStyle *) { record(w, "style_feedback"); };
    klass->zoom_feedback = [](WorkbookControl *w) { record(w, "zoom_feedback"); };
    klass->edit_line_set = [](WorkbookControl *w, const char *s) { record(w, "edit_line_set", s); };
    klass->selection_descr_set = [](WorkbookControl *w, const char *s) { record(w, "selection_descr_set", s); };
    klass->auto_expr_value = [](WorkbookControl *w) { record(w, "auto_expr_value"); };
    klass->update_action_sensitivity = [](WorkbookControl *w) { record(w, "update_action_sensitivity"); };
    klass->sheet_add = [](WorkbookControl *w, SheetView *sv) { record(w, "sheet_add", sv); };
    klass->sheet_remove = [](WorkbookControl *w, Sheet *s) { record(w, "sheet_remove", s); };
    klass->sheet_rename = [](WorkbookControl *w, Sheet *s) { record(w, "sheet_rename", s); };
    klass->sheet_focus = [](WorkbookControl *w, Sheet *s) { record(w, "sheet_focus", s); };
    klass->sheet_move = [](WorkbookControl *w, Sheet *s, int to) { record(w, "sheet_move", s, to); };
    klass->sheet_remove_all = [](WorkbookControl *w) { record(w, "sheet_remove_all"); };
    klass->undo_redo_truncate = [](WorkbookControl *w, int n, bool undo) { record(w, "undo_redo_truncate", n, undo); };
    klass->undo_redo_pop = [](WorkbookControl *w, bool undo) { record(w, "undo_redo_pop", undo); };
    // The last pointer isn't written down, as its address would differ from run to run.
    klass->undo_redo_push = [](WorkbookControl *w, bool undo, const char *s, void *) {
        record(w, "undo_redo_push", undo, s);
    };
    klass->undo_redo_labels = [](WorkbookControl *w, const char *undo, const char *redo) {
        record(w, "undo_redo_labels", undo, redo);
    };
    // Enumerations are written as their numbers, here and in validation_msg.
    klass->menu_state_update = [](WorkbookControl *w, WbcMenuState f) { record(w, "menu_state_update", int(f)); };
    klass->menu_state_sheet_prefs = [](WorkbookControl *w, const Sheet *s) { record(w, "menu_state_sheet_prefs", s); };
    klass->menu_state_sheet_count = [](WorkbookControl *w) { record(w, "menu_state_sheet_count"); };
    klass->claim_selection = [](WorkbookControl *w) {
        record(w, "claim_selection");
        // The call is recorded whatever the answer is, so a refused claim shows up in calls too.
        return me(w)->claims_selection;
    };
    klass->paste_from_selection = [](WorkbookControl *w, const PasteTarget *) { record(w, "paste_from_selection"); };
    klass->validation_msg = [](WorkbookControl *w, ValidationStyle style, const char *title, const char *msg) {
        record(w, "validation_msg", int(style), title, msg);
        return me(w)->validation_answer;
    };
}

static void collect(const ErrorInfo *error, std::vector<std::string> &messages)
{
    // An error may have no message and only hold details. Each message comes before those of its
    // details, and the levels are lost: "Load" with "a" and "b" gives three entries in a row.
    if (error->msg)
        messages.push_back(*error->msg);
    for (const OwnedError &detail : error->details)
        collect(detail.get(), messages);
}

static GType recording_control_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<RecordingControl, RecordingControlFields, WorkbookControlClass>(
            "RecordingControl", workbook_control_get_type(), fill);
        // The interface is added before the type is handed out, so no instance can be made without
        // it.
        object_class_implement<QdlCmdContextIface>(made, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
            iface->error = [](QdlCmdContext *cc, const GError *err) { me(cc)->errors.push_back(err->message); };
            iface->error_info = [](QdlCmdContext *cc, const ErrorInfo *error) { collect(error, me(cc)->errors); };
        });
        return made;
    }();
    return type;
}

RecordingControl *recording_control_new()
{
    // This is a bare pointer, not a Ref: nothing here gives back the reference that g_object_new
    // made.
    return static_cast<RecordingControl *>(g_object_new(recording_control_get_type(), nullptr));
}
