/*
 * Lets people define, change, move between scopes and remove the names that a sheet can use.
 * Choosing a row loads its name and expression into the fields, and typing decides which buttons
 * make sense. Storing checks the fields, runs a command and builds the list anew, which also
 * empties the fields for the next name. While the dialog fills its own fields, `updating` keeps
 * the signal handlers from answering. A name kept from earlier has to pass is_lost() before it is
 * used, because it may have been removed meanwhile.
 */
#include "core/command/cmd_workbook.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

struct NamesDialog : WindowDialog {
    ParsePos pp = {}; // where expressions are read and shown
    QdlExprEntry *expression = nullptr;
    // These, `texts` and the rows of the list share one order, so a row number fits all three.
    // Only fill() changes them, and it does so together.
    std::vector<QdlNamedExpr *> names; // as they are listed; not owned, and another window may remove them
    std::vector<std::string> texts;    // of these
    QdlNamedExpr *current = nullptr;   // the selected one, or null
    std::string shown_expression;      // of that
    bool updating = false;             // the dialog itself changes its fields

    ~NamesDialog() override;
    void fill();
    void select_row();
    void text_changed();
    void scope_changed();
    void store_and_stay();
    void accept();
    void remove();
    void enter_pressed();
    bool store();
    bool is_lost(const QdlNamedExpr *nexpr);

    GtkTreeSelection *selection() const { return gtk_tree_view_get_selection(GTK_TREE_VIEW(widget("name_list"))); }
};

} // namespace

static std::string shown_name(const QdlNamedExpr *nexpr)
{
    const std::string name = nexpr->name.c_str();
    // A name that belongs to a sheet is listed as "Sheet1!total", one of the workbook as plain
    // "total".
    return nexpr->pos.sheet ? nexpr->pos.sheet->name_unquoted + "!" + name : name;
}

// What can be done with the name as it is typed.
void NamesDialog::text_changed()
{
    if (updating)
        return;
    const std::string_view typed = text("name");
    // The typed text is compared with the bare names, without the sheet that the list may show in
    // front.
    const bool listed = std::ranges::find(texts, typed) != texts.end();
    // Once the text matches no listed name, the selected one is no longer meant. Unselecting sends
    // "changed", which `updating` silences.
    if (!listed && current) {
        updating = true;
        current = nullptr;
        gtk_tree_selection_unselect_all(selection());
        updating = false;
    }
    // Deleting needs a selected name, while updating works with one that was merely typed. Adding
    // and updating exclude each other, though both buttons end in store().
    gtk_widget_set_sensitive(widget("delete_button"), current && listed);
    gtk_widget_set_sensitive(widget("add_button"), !typed.empty() && !listed);
    gtk_widget_set_sensitive(widget("update_button"), !typed.empty() && listed);
}

void NamesDialog::fill()
{
    updating = true;
    // Pointers from the last filling may be stale by now, so the current one is dropped before
    // anything else.
    current = nullptr;
    names = sheet_names_get_available(sheet);
    std::erase_if(names, expr_name_is_placeholder);
    std::ranges::stable_sort(names, [](const auto *a, const auto *b) { return expr_name_cmp_by_name(a, b) < 0; });
    auto *store = GTK_LIST_STORE(gtk_tree_view_get_model(GTK_TREE_VIEW(widget("name_list"))));
    gtk_list_store_clear(store);
    texts.clear();
    for (const QdlNamedExpr *nexpr : names)
        texts.push_back(nexpr->name.c_str());
    for (const QdlNamedExpr *nexpr : names)
        gtk_list_store_insert_with_values(store, nullptr, -1, 0, shown_name(nexpr).c_str(), -1);
    gtk_tree_selection_unselect_all(selection());
    gtk_entry_set_text(GTK_ENTRY(widget("name")), "");
    qdl_expr_entry_load_from_text(expression, "");
    // New names belong to the workbook unless people choose otherwise.
    set_active("workbook_scope", true);
    updating = false;
    // The handler was silent during the filling, so the buttons are set once at the end.
    text_changed();
}

// The list is brought up to date then.
bool NamesDialog::is_lost(const QdlNamedExpr *nexpr)
{
    // Only the address is compared and nothing is read through it, so this also works for a name
    // that is already gone.
    const auto now = sheet_names_get_available(sheet);
    if (std::ranges::find(now, nexpr) != now.end())
        return false;
    fill();
    return true;
}

void NamesDialog::select_row()
{
    const int row = tree_selection_get_row(selection());
    if (updating || row < 0)
        return;
    QdlNamedExpr *chosen = names[size_t(row)];
    if (is_lost(chosen))
        return;
    current = chosen;
    updating = true;
    gtk_entry_set_text(GTK_ENTRY(widget("name")), current->name.c_str());
    qdl_expr_entry_load_from_text(expression, expr_name_as_string(current, &pp, qdl_expr_conventions_default).c_str());
    // Read back from the entry, not taken from the name, so that later comparisons are with the
    // text in the very form in which the entry gives it.
    shown_expression = qdl_expr_entry_get_text(expression);
    set_active(current->pos.sheet ? "sheet_scope" : "workbook_scope", true);
    updating = false;
    text_changed();
}

void NamesDialog::scope_changed()
{
    if (updating || !current || is_lost(current))
        return;
    // Copied first: fill() empties the fields, and the command may change the name.
    const std::string name = current->name.c_str(), typed = qdl_expr_entry_get_text(expression);
    const bool is_changed = typed != shown_expression;
    Sheet *scope = is_active("sheet_scope") ? sheet : nullptr;
    // The button has already been toggled, so after a refusal it goes back to the scope that the
    // name really has.
    if (refused(cmd_rescope_name(wbcg, current, scope))) { // it said why
        updating = true;
        set_active(current->pos.sheet ? "sheet_scope" : "workbook_scope", true);
        updating = false;
        return;
    }
    fill();
    if (!is_changed)
        return;
    // The list is new, so the name is looked for again by its text and scope. This matters only
    // when an edited expression has to be put back.
    const auto moved = std::ranges::find_if(
        names, [&](const QdlNamedExpr *nexpr) { return nexpr->pos.sheet == scope && name == nexpr->name.c_str(); });
    if (moved == names.end())
        return;
    // Selecting the row loads the stored expression, so the typed one has to follow it. It then
    // differs from `shown_expression` and still counts as a change.
    tree_view_select_row(GTK_TREE_VIEW(widget("name_list")), int(moved - names.begin()));
    qdl_expr_entry_load_from_text(expression, typed.c_str()); // nobody has stored it yet
}

// A number as a person types it, such as "1.250,50"; null when the text is something else. An expression keeps no format, so
// `loses_format` says of a day, a time or money that only the bare number would be left.
static QdlExpr *typed_number(const char *text, const Workbook *wb, bool *loses_format)
{
    const OwnedValue value(format_match_number(text, nullptr, workbook_date_conv(wb)));
    if (!value || value->type == VALUE_BOOLEAN)
        return nullptr;
    switch (quantity_of(value->fmt, value.get()).kind) {
    case QuantityKind::DAY:
    case QuantityKind::MOMENT:
    case QuantityKind::TIME:
    case QuantityKind::CLOCK:
    case QuantityKind::DURATION:
    case QuantityKind::AMOUNT:
        *loses_format = true;
        return nullptr;
    case QuantityKind::NUMBER:
        // A plain number keeps only its value. The constant gets a duplicate, since `value` frees
        // its own.
        value_set_fmt(value.get(), nullptr);
        return qdl_expr_new_constant(value_dup(value.get()));
    default: // "19%" and "1/2" are expressions
        return nullptr;
    }
}

// False when the fields hold something that can't be a name.
bool NamesDialog::store()
{
    const std::string name = text("name");
    const bool is_blank = qdl_expr_entry_is_blank(expression);
    // Nothing typed is no mistake: accept() may close the dialog then.
    if (name.empty() && is_blank)
        return true;
    if (name.empty()) {
        field_complain(widget("name"), _("Type a name for it."));
        return false;
    }
    // A name that is already listed isn't checked again, as storing it only changes its
    // expression.
    if (const auto complaint =
            std::ranges::count(texts, name) ? std::nullopt : expr_name_complaint(&pp, name.c_str())) {
        field_complain(widget("name"), complaint->c_str());
        return false;
    }
    if (is_blank) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(expression)),
                       _("Choose the cells that the name stands for, or type a value."));
        return false;
    }
    const char *typed = qdl_expr_entry_get_text(expression);
    bool loses_format = false;
    // A loaded expression that nobody touched isn't tried as a typed number but goes straight to
    // the parser. The parser also gets whatever typed_number() turns down without complaint.
    OwnedExpr expr(current && typed == shown_expression ? nullptr : typed_number(typed, pp.wb, &loses_format));
    if (loses_format) {
        field_complain(
            GTK_WIDGET(qdl_expr_entry_get_entry(expression)),
            _("Type a day, a time or money into a cell, and choose that cell. A formula begins with \"=\"."));
        return false;
    }
    ParseError error;
    if (!expr)
        expr.reset(qdl_expr_entry_parse(expression, &pp, &error, false, QDL_EXPR_PARSE_DEFAULT));
    if (!expr) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(expression)), error.shown_fault().text.c_str());
        return false;
    }
    if (const Value *constant = qdl_expr_get_constant(expr.get());
        constant && value_error_classify(constant) == ERROR_NAME) {
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(expression)),
                       _("Why would you want to define a name to be #NAME?"));
        return false;
    }
    // Without a sheet the name belongs to the whole workbook. A copy is changed, since `pp` stays
    // the place where expressions are read and shown.
    ParsePos scope = pp;
    if (is_active("workbook_scope"))
        scope.sheet = nullptr;
    // The command takes over the expression. After a refusal the fields keep what was typed.
    if (refused(cmd_define_name(wbcg, name.c_str(), &scope, expr.release())))
        return false;
    fill();
    gtk_widget_grab_focus(widget("name"));
    return true;
}

void NamesDialog::store_and_stay()
{
    wbcg_set_entry(wbcg, nullptr);
    store();
}

void NamesDialog::accept()
{
    wbcg_set_entry(wbcg, nullptr);
    if (store())
        close();
}

void NamesDialog::remove()
{
    wbcg_set_entry(wbcg, nullptr);
    // The order matters: is_lost() must clear the name before the command gets it, and has already
    // refilled the list when it says yes.
    if (current && !is_lost(current) && !refused(cmd_remove_name(wbcg, current)))
        fill();
}

void NamesDialog::enter_pressed()
{
    // After a name is stored both fields are empty, so pressing Enter a second time closes the
    // dialog.
    if (!*text("name") && qdl_expr_entry_is_blank(expression))
        close();
    else
        store();
}

NamesDialog::~NamesDialog()
{
    if (dialog)
        wb_view_selection_desc(wbcg->wb_view, true, nullptr);
}

void dialog_define_names(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<NamesDialog>(wbcg, {"define-names-dialog", "names.ui", "NameGuru", "sect-workbooks-names"});
    if (!dialog)
        return;
    dialog->ends_with(wbcg_cur_sheet(wbcg));
    parse_pos_init_editpos(&dialog->pp, wb_control_cur_sheet_view(wbcg));

    auto *view = GTK_TREE_VIEW(dialog->widget("name_list"));
    tree_view_set_texts(view, {}, _("Name"));
    GtkWidget *entry = qdl_expr_entry_new(wbcg, true);
    dialog->expression = QDL_EXPR_ENTRY(entry);
    // A name with relative references would mean other cells depending on where it is used.
    qdl_expr_entry_set_absolute(dialog->expression);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget("definition_table")), entry, 1, 1, 1, 1);
    gtk_button_set_label(GTK_BUTTON(dialog->widget("sheet_scope")), dialog->sheet->name_unquoted.c_str());
    // With underlines on, GTK would take the "_" in a sheet called "my_data" for the mark of a
    // shortcut key.
    gtk_button_set_use_underline(GTK_BUTTON(dialog->widget("sheet_scope")), false);
    // The list can be filled only now, as fill() also empties the expression entry made above.
    dialog->fill();

    dialog->on<&NamesDialog::select_row>(dialog->selection(), "changed");
    dialog->on<&NamesDialog::text_changed>(dialog->widget("name"), "changed");
    dialog->on<&NamesDialog::text_changed>(dialog->expression, "changed");
    dialog->on<&NamesDialog::scope_changed>(dialog->widget("sheet_scope"), "toggled");
    // Enter in this field belongs to enter_pressed(). It must not press the default button as
    // well.
    gtk_entry_set_activates_default(GTK_ENTRY(dialog->widget("name")), false);
    dialog->on<&NamesDialog::enter_pressed>(dialog->widget("name"), "activate");
    dialog->on<&NamesDialog::enter_pressed>(dialog->expression, "activate");
    dialog->clicked<&NamesDialog::store_and_stay>("add_button");
    dialog->clicked<&NamesDialog::store_and_stay>("update_button");
    dialog->clicked<&NamesDialog::remove>("delete_button");
    dialog->clicked<&NamesDialog::accept>("ok_button");
    gtk_widget_grab_focus(dialog->widget("name")); // first: the list would take it, and select a name
    // With both, a name can be made or changed.
    dialog_guard(dialog->window(), [dialog] {
        // A name that was only selected and looked at is no pending change, because its text still
        // equals what was loaded.
        return *dialog->text("name") && !qdl_expr_entry_is_blank(dialog->expression) &&
               (!dialog->current || qdl_expr_entry_get_text(dialog->expression) != dialog->shown_expression);
    });
    dialog->show();
}
