/*
 * Shows the validation rule of the selected cells and builds a new one from the page whenever
 * something is chosen. The handlers form a chain: a new type leads to criteria_changed, which sets
 * labels and what can be used, then to error_action_changed, and that normally ends in
 * validation_rebuild. The rebuild reads the widgets afresh and writes a complete rule to the
 * result, or notes in the page's state which entry is wrong and why. Typing in the two expression
 * entries just marks them as unsaved. Both reading and showing expressions use the same cursor
 * position, so relative references keep their meaning.
 */
#include "core/format/format_parts.h"
#include "core/format/recognise.h"
#include "core/formula/eval_pos.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/formula/range_text.h"
#include "core/value/array.h"
#include "core/workbook/workbook.h"
#include "dialogs/cell_format.h"
#include "widgets/fields.h"
#include "widgets/stock_image.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

// ---- What goes with what

std::array<const char *, 2> validation_labels(ValidationType type, ValidationOp op)
{
    // An empty label also tells criteria_changed to make the entry beside it insensitive.
    if (type == VALIDATION_TYPE_ANY)
        return {"", ""};
    if (!validation_has_operator(type))
        return {type == VALIDATION_TYPE_IN_LIST ? N_("Source") : N_("Criteria"), ""};
    // The second label is filled for "between" and "not between" alone, the same two operators for
    // which validation_rebuild reads the second entry.
    switch (op) {
    case VALIDATION_OP_BETWEEN:
    case VALIDATION_OP_NOT_BETWEEN:
        return {N_("Min :"), N_("Max :")};
    case VALIDATION_OP_EQUAL:
    case VALIDATION_OP_NOT_EQUAL:
        return {N_("Value :"), ""};
    case VALIDATION_OP_GT:
    case VALIDATION_OP_GTE:
        return {N_("Min :"), ""};
    case VALIDATION_OP_LT:
    case VALIDATION_OP_LTE:
        return {N_("Max :"), ""};
    default:
        // A combo box without a chosen row gives -1, which ends here too; both entries then become
        // insensitive.
        g_warning("Unknown operator index");
        return {"", ""};
    }
}

// The row number doubles as the value of the enum it is cast to, so the rows must stay in the
// order of the enum. It is -1 where no row is chosen.
static int chosen(const CellFormatState *state, const char *id)
{
    return gtk_combo_box_get_active(GTK_COMBO_BOX(state->widget(id)));
}

// Where the cells have several rules none is marked, and the rest of the page is as it is without one.
static bool is_type_chosen(const CellFormatState *state)
{
    return chosen(state, "validation_constraint_type") >= 0;
}

static ValidationType type_of(const CellFormatState *state)
{
    // No chosen type is treated as "any", so that -1 is never cast to a type.
    return is_type_chosen(state) ? ValidationType(chosen(state, "validation_constraint_type")) : VALIDATION_TYPE_ANY;
}

static GtkTextView *message_view(const CellFormatState *state)
{
    return GTK_TEXT_VIEW(state->widget("validation_error_msg"));
}

// ---- The rule

// What typing it in a cell gives: the sum of a column of fees counts them. But "5/6" may be a class or a size.
static Value *listed_value(const std::string &entry, const Workbook *wb)
{
    // Text that matches no format gives null and stays a string, while "100" becomes a number. A
    // match whose format is a date without a year is dropped in favour of the text.
    OwnedValue value(format_match(entry.c_str(), nullptr, workbook_date_conv(wb)));
    if (!value || (value->fmt && style_format_lacks_year(value->fmt)))
        return value_new_string(entry.c_str());
    // The list is to hold the bare value, without the format found while reading it.
    value_set_fmt(value.get(), nullptr);
    return value.release();
}

// Cells that were pointed at, "$A$1", an area, a constant and a call of a function: whoever has that there meant what it stands for.
// But "A1" among others is a level.
static bool is_expression(const std::string &entry, Sheet *sheet)
{
    // A bracket counts as a call when a letter or digit stands right before it: "SUM(A1)" is an
    // expression, "Berlin (West)" is not. The signs $, : and ! are just a hint, and the text must
    // also parse as a range.
    const size_t bracket = entry.find('(');
    return strchr("={\"", entry[0]) || (bracket != entry.npos && bracket > 0 && g_ascii_isalnum(entry[bracket - 1])) ||
           (entry.find_first_of("$:!") != entry.npos && OwnedValue(global_range_parse(sheet, entry.c_str())));
}

// "yes;no" and "Berlin, Hamburg" are the values themselves. Null for any other text.
static QdlExpr *listed_values(std::string_view text, const ParsePos &pp)
{
    // A semicolon wins over a comma, so "1,5;2,5" gives the two entries "1,5" and "2,5".
    const char mark = text.find(';') == text.npos ? ',' : ';';
    // One word without a separator is no list, so validation_rebuild reports it as wrong unless it
    // could be read as an expression.
    if (text.find(mark) == text.npos)
        return nullptr;
    std::vector<OwnedValue> entries;
    // The loop also runs with at equal to the size, so that a separator at the end yields an empty
    // entry. In "yes;no;" the third round starts at 7, the size, finds "" and the text is refused.
    for (size_t at = 0, end; at <= text.size(); at = end + 1) {
        end = std::min(text.find(mark, at), text.size());
        const std::string entry(without_spaces_around(text.substr(at, end - at)));
        const Value *value = entries.emplace_back(listed_value(entry, pp.wb)).get();
        // The type is tested before is_expression: "10:30" has become a time by then, and would
        // otherwise pass for the rows 10 to 30. One bad entry refuses the whole text, and the
        // values read so far are freed with the vector.
        if (entry.empty() || (value->type == VALUE_STRING && is_expression(entry, pp.sheet))) // "10:30" are no rows
            return nullptr;
    }
    // The array is one column wide with a row for each entry. Each release hands a value over to
    // the array, which goes on to the constant expression.
    Value *values = value_new_array_empty(1, int(entries.size()));
    for (size_t i = 0; i < entries.size(); ++i)
        value_array_put(values, 0, int(i), entries[i].release());
    return qdl_expr_new_constant(values);
}

void validation_rebuild(CellFormatState *state)
{
    // Without a chosen type the cells have different rules, and these must not be replaced by one.
    if (!state->enable_edit || !is_type_chosen(state))
        return;
    ValidationPage &page = state->validation;
    // Cleared before each attempt, since a run that succeeds, or one with the type "any", sets it
    // no more.
    page.wrong = nullptr;
    const ValidationType type = type_of(state);
    if (type == VALIDATION_TYPE_ANY) {
        // Null is set on purpose as an element of its own: the cells shall have no rule.
        mstyle_set_validation(state->result.get(), nullptr);
    } else {
        // The operator box keeps a row even while it is insensitive, so its value must not be used
        // for a type that has no operator.
        const ValidationOp op =
            validation_has_operator(type) ? ValidationOp(chosen(state, "validation_operator")) : VALIDATION_OP_NONE;
        const bool has_second = op == VALIDATION_OP_BETWEEN || op == VALIDATION_OP_NOT_BETWEEN;
        const ParsePos &pp = page.cursor;
        const auto parse = [&](QdlExprEntry *entry) {
            const char *text = qdl_expr_entry_get_text(entry);
            // What can be read as a limit of this type is taken first; the general parsers below
            // get just the rest.
            if (QdlExpr *limit = validation_limit_typed(type, text, &pp))
                return OwnedExpr(limit);
            ParseError error;
            OwnedExpr expr;
            if (type == VALIDATION_TYPE_IN_LIST) // the same one for all cells
                expr.reset(qdl_expr_entry_parse(entry, &pp, &error, false, QDL_EXPR_PARSE_DEFAULT));
            else if (*text) // "C2" moves along, as in a formula: each departure has an arrival beside it
                expr.reset(qdl_expr_parse_str(text + (*text == '='), &pp, QDL_EXPR_PARSE_DEFAULT,
                                              qdl_expr_conventions_default, &error));
            // "Berlin" reads as a name that nobody has defined.
            const QdlNamedExpr *name = expr_name_lookup(&pp, qdl_expr_entry_get_text(entry));
            // Dropping the undefined name gives listed_values its turn. "Berlin" alone has no
            // separator, so it ends as a wrong entry instead of a rule that points at nothing.
            if (type == VALIDATION_TYPE_IN_LIST && name && expr_name_is_placeholder(name))
                expr = nullptr;
            if (type == VALIDATION_TYPE_IN_LIST && !expr)
                expr.reset(listed_values(text, pp));
            // An empty entry for a type other than a list was never parsed, so its error has no
            // message and the general hint is shown.
            if (!expr) {
                page.wrong = entry;
                page.reason =
                    type == VALIDATION_TYPE_IN_LIST
                        ? _("Type the cells that hold the values, such as A1:A3, or the values, such as yes;no.")
                    : error.message.empty() ? _("Type a value, a range or a formula.")
                                            : error.shown_fault().text;
            }
            return expr;
        };
        // The second entry is read after the first and not at all if that failed, so page.wrong
        // names the first entry that needs attention. For operators with one limit the second
        // stays null, whatever its entry still holds.
        OwnedExpr first = parse(page.expressions[0]),
                  second = first && has_second ? parse(page.expressions[1]) : nullptr;
        // The rule is stored in one piece. Both expressions are released into validation_new, so
        // they must not be used afterwards.
        if (!page.wrong)
            mstyle_set_validation(state->result.get(),
                                  validation_new(ValidationStyle(chosen(state, "validation_error_action")), type, op,
                                                 state->text("validation_error_title"),
                                                 quadrel_textview_get_text(message_view(state)).c_str(),
                                                 first.release(), second.release(),
                                                 state->is_active("validation_ignore_blank"),
                                                 state->is_active("validation_in_dropdown")));
    }
    page.has_unsaved_edits = false; // the entries wrote what they read in their own way
    fmt_dialog_changed(state);
}

// ---- What can be chosen

static void allow(const CellFormatState *state, std::initializer_list<const char *> ids, bool allowed)
{
    for (const char *id : ids)
        gtk_widget_set_sensitive(state->widget(id), allowed);
}

static void error_action_changed(CellFormatState *state)
{
    // Indexed by the validation style. Style 0 shows no message and has no picture, and
    // has_message keeps it from being looked up.
    static constexpr const char *icons[] = {nullptr, "gtk-dialog-error", "gtk-dialog-warning", "gtk-dialog-info"};
    const int action = chosen(state, "validation_error_action");
    // Both an action and a type are needed, as a message without a rule would have nothing to
    // report.
    const bool has_message = action > 0 && type_of(state) != VALIDATION_TYPE_ANY;
    allow(state,
          {"validation_error_title_label", "validation_error_msg_label", "validation_error_title",
           "validation_error_msg"},
          has_message);
    if (has_message) {
        // A style beyond the table, 4 or more, is logged and ends here, before the picture or the
        // result is touched.
        if (size_t(action) >= std::size(icons)) {
            g_warning("Unknown validation style");
            return;
        }
        gtk_image_set_from_icon_name(GTK_IMAGE(state->widget("validation_error_image")), stock_icon_name(icons[action]),
                                     GTK_ICON_SIZE_MENU);
    }
    state->set_shown("validation_error_image", has_message);
    validation_rebuild(state);
}

// Brings labels, entries and options in line with the type and operator. It is safe to repeat, as
// it derives each state from the current choice, and init uses it for the first display as well.
static void criteria_changed(CellFormatState *state)
{
    const ValidationType type = type_of(state);
    const auto labels = validation_labels(type, ValidationOp(chosen(state, "validation_operator")));
    static constexpr const char *ids[] = {"validation_expr0_name", "validation_expr1_name"};
    for (size_t i = 0; i < labels.size(); ++i) {
        // The test for an empty label keeps "" away from gettext, which would answer it with the
        // header of the catalogue.
        gtk_label_set_text(GTK_LABEL(state->widget(ids[i])), *labels[i] ? _(labels[i]) : "");
        allow(state, {ids[i]}, *labels[i]);
        gtk_widget_set_sensitive(GTK_WIDGET(state->validation.expressions[i]), *labels[i]);
    }
    allow(state, {"validation_operator", "validation_operator_label"}, validation_has_operator(type));
    allow(state, {"validation_error_action", "validation_error_action_label", "validation_ignore_blank"},
          type != VALIDATION_TYPE_ANY);
    allow(state, {"validation_in_dropdown"}, type == VALIDATION_TYPE_IN_LIST);
    error_action_changed(state); // a rule without criteria has no message, and both bring the result up to date
}

// Whoever begins a rule wants it to hold: without an action everything would still be accepted.
static void type_changed(CellFormatState *state)
{
    // The former type is needed to tell a new rule from a changed one. Going from "any" to a list
    // turns the action "none" into "stop", while going from a list to another type keeps "none".
    // Cells with different rules count as "any" here, so their new rule gets the action too.
    const ValidationType before = std::exchange(state->validation.type, type_of(state));
    if (before == VALIDATION_TYPE_ANY && chosen(state, "validation_error_action") == VALIDATION_STYLE_NONE)
        gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("validation_error_action")), VALIDATION_STYLE_STOP);
    criteria_changed(state);
}

// ---- The page

static void fill_actions(GtkComboBox *combo)
{
    // The order of the rows must follow ValidationStyle, because row numbers are cast to it and
    // also index the icons in error_action_changed.
    static constexpr struct {
        const char *icon, *text;
    } actions[] = {{nullptr, N_("None          (silently accept invalid input)")},
                   {"gtk-stop", N_("Stop            (never allow invalid input)")},
                   {"gtk-dialog-warning", N_("Warning     (accept/discard invalid input)")},
                   {"gtk-dialog-info", N_("Information (allow invalid input)")}};
    std::vector<ComboRow> rows;
    for (const auto &[icon, text] : actions)
        rows.push_back({icon ? stock_icon_name(icon) : nullptr, _(text)});
    combo_fill(combo, rows);
    gtk_combo_box_set_active(combo, 0);
}

static QdlExprEntry *add_expression(CellFormatState *state, int row)
{
    GtkWidget *widget = qdl_expr_entry_new(state->wbcg, true);
    QdlExprEntry *entry = QDL_EXPR_ENTRY(widget);
    gtk_widget_set_hexpand(widget, true);
    // The entries take column 1 of the grid: the first goes to row 2, the second to row 3.
    gtk_grid_attach(GTK_GRID(state->widget("validation_criteria_table")), widget, 1, 2 + row, 1, 1);
    quadrel_editable_enters(state->window(), GTK_WIDGET(qdl_expr_entry_get_entry(entry)));
    // The last argument names the flags to be changed. QDL_EE_SINGLE_RANGE stands there but not
    // among the flags to set, so it is switched off.
    qdl_expr_entry_set_flags(entry, QDL_EE_ABS_COL | QDL_EE_ABS_ROW | QDL_EE_SHEET_OPTIONAL,
                             QDL_EE_ABS_COL | QDL_EE_ABS_ROW | QDL_EE_SHEET_OPTIONAL | QDL_EE_SINGLE_RANGE);
    // No rebuild on each key, since half a formula would be reported as wrong. The mark copies
    // enable_edit, so text loaded while editing is off does not count as an edit.
    g_signal_connect_swapped(
        entry, "changed",
        G_CALLBACK(+[](CellFormatState *state) { state->validation.has_unsaved_edits = state->enable_edit; }), state);
    return entry;
}

// Has to run before init connects the handlers; otherwise the first choice would start a rebuild
// from a page that is half filled.
static void show_validation(CellFormatState *state, const Validation *v)
{
    const auto choose = [&](const char *id, int row) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget(id)), row);
    };
    choose("validation_error_action", v->style);
    choose("validation_constraint_type", v->type);
    choose("validation_operator", std::max(v->op, VALIDATION_OP_BETWEEN)); // of one that has none, for when it gets one
    gtk_entry_set_text(GTK_ENTRY(state->widget("validation_error_title")), v->title ? v->title.c_str() : "");
    if (v->msg)
        quadrel_textview_set_text(message_view(state), v->msg.c_str());
    state->set_active("validation_ignore_blank", v->allow_blank);
    state->set_active("validation_in_dropdown", v->use_dropdown);
    const ParsePos &pp = state->validation.cursor;
    for (size_t i = 0; i < 2; ++i) {
        const QdlExpr *expr = v->expr[i].get();
        // A constant is written in the manner of the rule's type. Anything else, including a
        // missing expression, is loaded relative to the cursor.
        if (expr && qdl_expr_get_constant(expr))
            qdl_expr_entry_load_from_text(state->validation.expressions[i],
                                          validation_limit_as_text(v->type, expr, &pp).c_str());
        else
            qdl_expr_entry_load_from_expr(state->validation.expressions[i], expr, &pp);
    }
}

void fmt_dialog_init_validation_page(CellFormatState *state)
{
    g_return_if_fail(state != nullptr);
    // Set first, because show_validation writes references relative to it and validation_rebuild
    // reads them back from the same cell.
    parse_pos_init_editpos(&state->validation.cursor, state->sv);
    fill_actions(GTK_COMBO_BOX(state->widget("validation_error_action")));
    const bool is_mixed = state->is_mixed(MSTYLE_VALIDATION);
    // For mixed rules -1 leaves no row chosen, which is what is_type_chosen looks for.
    gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("validation_constraint_type")), is_mixed ? -1 : 0);
    gtk_combo_box_set_active(GTK_COMBO_BOX(state->widget("validation_operator")), 0);
    // Both entries must exist before show_validation fills them and criteria_changed sets their
    // sensitivity.
    for (int row = 0; row < 2; ++row)
        state->validation.expressions[size_t(row)] = add_expression(state, row);
    const Validation *shown = is_mixed ? nullptr : mstyle_get_validation(state->style.get());
    if (shown)
        show_validation(state, shown);

    // Taken after the rule is shown, so that the first change of type is compared with what the
    // page displays.
    state->validation.type = type_of(state);
    const auto connect = [&](void *object, const char *signal, void (*handler)(CellFormatState *)) {
        g_signal_connect_swapped(object, signal, G_CALLBACK(handler), state);
    };
    connect(state->widget("validation_constraint_type"), "changed", type_changed);
    connect(state->widget("validation_operator"), "changed", criteria_changed);
    connect(state->widget("validation_error_action"), "changed", error_action_changed);
    connect(state->widget("validation_ignore_blank"), "toggled", validation_rebuild);
    connect(state->widget("validation_in_dropdown"), "toggled", validation_rebuild);
    connect(state->widget("validation_error_title"), "changed", validation_rebuild);
    connect(gtk_text_view_get_buffer(message_view(state)), "changed", validation_rebuild);
    // No handler ran while the page was filled, so labels and sensitivity are set here once. The
    // chain ends in validation_rebuild, which does nothing while enable_edit is off.
    criteria_changed(state);
}
