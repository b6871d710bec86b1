/*
 * Lets the user reorder, rename, colour, lock, hide, add and delete sheets in a list, and applies
 * it all as one command on OK. Edits go into `rows` first and are then shown in the GTK list,
 * whose row numbers are indexes into `rows`. On accept, sheet_rows_changes compares the rows with
 * the live sheets and yields the command's input. Changes made to the workbook meanwhile are
 * merged by follow_sheets, which tells them from the user's edits by the snapshots in `seen`.
 * While `updating` is set, handlers ignore the signals that the dialog's own redrawing causes.
 */
#include "dialogs/sheet_manager.h"

#include "base/text.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/cell_renderers.h"
#include "widgets/color_combo.h"
#include "widgets/dialog.h"
#include "widgets/tree_rows.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <numeric>
#include <unordered_map>

// ---- Rows

static std::optional<uint32_t> color_of(const StyleColor *color)
{
    return color ? std::optional(style_color_as_ov(color)) : std::nullopt;
}

// Takes a snapshot of the sheet. The empty new name means that no renaming is asked for, and a
// colour without a value stands for the default.
SheetRow sheet_row(Sheet *sheet)
{
    return {sheet,
            sheet->is_protected,
            sheet->visibility,
            false,
            sheet->name_unquoted,
            "",
            color_of(sheet->tab_color.get()),
            color_of(sheet->tab_text_color.get())};
}

// Tries numbers from 1 up against both current and pending names, rows marked as deleted included.
// With "Sheet1" present and another row about to become "Sheet2", the result is "Sheet3".
std::string sheet_rows_free_name(const std::vector<SheetRow> &rows)
{
    for (int n = 1;; ++n) {
        const std::string name = text_printf(_("Sheet%d"), n);
        if (std::ranges::none_of(rows, [&](const SheetRow &row) { return row.name == name || row.new_name == name; }))
            return name;
    }
}

static OwnedColor color_new(std::optional<uint32_t> color)
{
    return OwnedColor(color ? style_color_new_ov(*color) : nullptr);
}

// Returns the message to show when the rows can't be applied, or nothing on success. `change` is
// filled in either case, so it must start empty and is of use only when no message comes back.
std::optional<std::string> sheet_rows_changes(const std::vector<SheetRow> &rows, size_t sheets_in_workbook,
                                              SheetReorganisation &change)
{
    bool any_visible = false;
    size_t deleted = 0;
    for (const SheetRow &row : rows) {
        // The sheet's present index in the workbook, or -1 for a sheet that is yet to be made.
        const int place = row.sheet ? row.sheet->index_in_wb : -1;
        if (row.is_deleted) {
            change.sheets.push_back({.place = place, .is_deleted = true});
            ++deleted;
            // A deleted sheet gets no place in new_order, and its other edits are dropped.
            continue;
        }
        any_visible |= row.is_visible;
        change.new_order.push_back(place);
        // Compared with the live sheet, not with `seen`, so an edit that the sheet has meanwhile
        // caught up with is no change any more.
        const SheetRow before = row.sheet ? sheet_row(row.sheet) : SheetRow();
        SheetChange one = {.place = place};
        if (!row.new_name.empty() && row.new_name != row.name)
            one.name = row.new_name;
        // Both colours travel together: if just the tab colour differs, the text colour is sent
        // along as the row has it.
        if (!row.sheet || row.tab_color != before.tab_color || row.text_color != before.text_color)
            one.colors = {color_new(row.tab_color), color_new(row.text_color)};
        if (!row.sheet || row.is_locked != before.is_locked)
            one.is_protected = row.is_locked;
        if (!row.sheet || row.is_visible != before.is_visible)
            one.is_visible = row.is_visible;
        // An existing sheet that differs in nothing is left out here and appears in new_order
        // alone.
        if (!row.sheet || one.name || one.colors || one.is_protected || one.is_visible)
            change.sheets.push_back(std::move(one));
    }
    if (change.new_order.empty())
        return _("You may not delete all sheets in a workbook!");
    if (!any_visible)
        return _("At least one sheet must remain visible!");
    // Reached when only new rows are left: with two sheets, both deleted, and one visible new row,
    // new_order is {-1} and passes the first test, but deleted is 2.
    if (deleted >= sheets_in_workbook)
        return _("To replace all existing sheets, please delete the current workbook and create a new one!");
    // An order that counts up from 0 needs no reordering and is cleared. Of three sheets, deleting
    // the last leaves {0, 1}, which is cleared; deleting the middle one leaves {0, 2}, which
    // stays.
    std::vector<int> as_it_is(change.new_order.size());
    std::iota(as_it_is.begin(), as_it_is.end(), 0);
    if (change.new_order == as_it_is)
        change.new_order.clear();
    return {};
}

bool sheet_reorganisation_is_empty(const SheetReorganisation &change)
{
    return change.new_order.empty() && change.sheets.empty();
}

// ---- The dialog

namespace
{

// The list's rows are shown from `rows`, which moves with them.
struct SheetManager : WindowDialog {
    std::vector<SheetRow> rows;
    // The base for telling an outside change from an edit: a row's field that still equals its
    // entry here hasn't been edited.
    std::unordered_map<const Sheet *, SheetRow> seen; // how each sheet was when it was last looked at
    std::vector<Sheet *> order;                       // of the workbook, at that time
    OvComboColor *tab_color = nullptr, *text_color = nullptr;
    bool colors_loaded = false;
    bool updating = false; // the dialog itself changes its fields
    // Kept as members so that accept can block them while its own command changes the workbook.
    Connection order_changed, sheet_added, sheet_deleted;
    Timer following; // of a command that is still at work

    void selection_changed();
    void move_up() { move(-1); }
    void move_down() { move(1); }
    void add();
    void remove();
    void accept();
    // Renews the snapshot, so whoever needs the earlier one must copy it before the call.
    SheetRow look_at(Sheet *sheet) { return seen[sheet] = sheet_row(sheet); }
    bool look_again();
    void follow_sheets();
    void rows_were_dragged();

    void move(int by);
    void show_row(int row);
    void show_rows(int selected);
    int selected() const { return tree_selection_get_row(gtk_tree_view_get_selection(view())); }
    GtkTreeView *view() const { return GTK_TREE_VIEW(widget("sheets")); }
    GtkListStore *store() const { return GTK_LIST_STORE(gtk_tree_view_get_model(view())); }
};

// The types in build_list stand in this same order. PLACE holds the row's index in `rows` at the
// time it was shown, which is how a dragged row is recognised.
enum Column {
    LOCKED,
    LOCK_IMAGE,
    VISIBLE,
    EYE_IMAGE,
    NAME,
    NEW_NAME,
    EDITABLE,
    DELETED,
    BACK,
    FORE,
    PLACE,
    COLUMN_COUNT
};

} // namespace

// A symbolic icon in the colour of the dialog's text.
static Ref<GdkPixbuf> icon(GtkWidget *widget, const char *name)
{
    const Ref info(gtk_icon_theme_lookup_icon(gtk_icon_theme_get_default(), name, 16, GtkIconLookupFlags(0)));
    return Ref(info ? gtk_icon_info_load_symbolic_for_context(info.get(), gtk_widget_get_style_context(widget), nullptr,
                                                              nullptr)
                    : nullptr);
}

static std::optional<GdkRGBA> rgba(std::optional<uint32_t> color)
{
    if (!color)
        return {};
    // Red is in the top byte, then green and blue; the lowest byte is ignored and the result is
    // opaque. 0xff800000 gives 1.0, about 0.5 and 0.
    return GdkRGBA{(*color >> 24) / 255.0, (*color >> 16 & 0xff) / 255.0, (*color >> 8 & 0xff) / 255.0, 1};
}

// Copies one entry of `rows` into the list row of the same index; an index the list doesn't have
// is ignored. The store takes its own references to the icons and copies the colours, so the
// temporaries may go afterwards.
void SheetManager::show_row(int index)
{
    GtkTreeIter iter;
    if (!gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(store()), &iter, nullptr, index))
        return;
    const SheetRow &row = rows[size_t(index)];
    const auto back = rgba(row.tab_color), fore = rgba(row.text_color);
    gtk_list_store_set(store(), &iter, LOCKED, row.is_locked, LOCK_IMAGE,
                       icon(dialog, row.is_locked ? "changes-prevent-symbolic" : "changes-allow-symbolic").get(),
                       VISIBLE, row.is_visible, EYE_IMAGE,
                       row.is_visible ? icon(dialog, "view-reveal-symbolic").get() : nullptr, NAME, row.name.c_str(),
                       NEW_NAME, row.new_name.c_str(), EDITABLE, !row.is_deleted, DELETED, row.is_deleted, BACK,
                       back ? &*back : nullptr, FORE, fore ? &*fore : nullptr, PLACE, index, -1);
}

// Rebuilds the whole list and selects the given row; an index out of range requests no selection.
void SheetManager::show_rows(int selected)
{
    // Clearing emits "row-deleted" for the rows, which must not be taken for a drag while the list
    // is half filled.
    updating = true;
    gtk_list_store_clear(store());
    for (size_t i = 0; i < rows.size(); ++i) {
        gtk_list_store_insert_with_values(store(), nullptr, -1, -1);
        show_row(int(i));
    }
    updating = false;
    if (selected >= 0 && selected < int(rows.size()))
        tree_view_select_row(view(), selected);
    // Called by hand because the handler did nothing while `updating` was set, and the index may
    // be the same although the row there is another.
    selection_changed();
}

static void load_color(OvComboColor *combo, std::optional<uint32_t> color)
{
    color ? ov_combo_color_set_color(combo, *color) : ov_combo_color_set_color_to_default(combo);
}

void SheetManager::selection_changed()
{
    if (updating)
        return;
    const int at = selected(), last = int(rows.size()) - 1;
    gtk_widget_set_sensitive(widget("up_button"), at > 0);
    gtk_widget_set_sensitive(widget("down_button"), at >= 0 && at < last);
    gtk_widget_set_sensitive(widget("delete_button"), at >= 0);
    gtk_widget_set_sensitive(GTK_WIDGET(tab_color), at >= 0);
    gtk_widget_set_sensitive(GTK_WIDGET(text_color), at >= 0);
    if (at < 0)
        return;
    const SheetRow &row = rows[size_t(at)];
    // The combos take their colours from the first row that is selected; later selections leave
    // them as they are. `updating` keeps this loading from being written back into the row as a
    // choice.
    if (!std::exchange(colors_loaded, true)) {
        updating = true;
        load_color(tab_color, row.tab_color);
        load_color(text_color, row.text_color);
        updating = false;
    }
    gtk_button_set_label(GTK_BUTTON(widget("delete_button")), row.is_deleted ? _("_Keep") : _("_Remove"));
    // Shows the selected sheet in the workbook window. The sheet's own visibility decides, since a
    // tick in the row has no effect on it before accept.
    if (row.sheet && IS_SHEET(row.sheet) && row.sheet->visibility && row.sheet != wbcg_cur_sheet(wbcg))
        wb_view_sheet_focus(wbcg->wb_view, row.sheet);
}

// Swaps the selected row with its neighbour. There is no range check here: it relies on
// selection_changed having disabled the button at either end of the list and both when nothing is
// selected.
void SheetManager::move(int by)
{
    const int at = selected();
    std::swap(rows[size_t(at)], rows[size_t(at + by)]);
    show_rows(at + by);
}

void SheetManager::add()
{
    // The new row takes the selected one's index and pushes it down: with row 1 selected, the new
    // row becomes 1 and the old one 2. Without a selection it goes to the end.
    const int at = selected() < 0 ? int(rows.size()) : selected();
    SheetRow row;
    row.new_name = sheet_rows_free_name(rows);
    rows.insert(rows.begin() + at, row);
    show_rows(at);
}

// A row that has no sheet yet vanishes at once. One with a sheet is only marked, so a second click
// on the same button, then labelled as keeping, takes the mark back.
void SheetManager::remove()
{
    const int at = selected();
    SheetRow &row = rows[size_t(at)];
    if (!row.sheet) {
        rows.erase(rows.begin() + at);
        // Selects the row that moved up, or the new last one: after erasing index 3 of four rows,
        // min(3, 2) gives 2.
        show_rows(std::min(at, int(rows.size()) - 1));
        return;
    }
    row.is_deleted = !row.is_deleted;
    show_row(at);
    // The selection hasn't moved, so no signal would renew the button's label.
    selection_changed();
}

// The rows were put in another order in the list itself: each knows its old place.
void SheetManager::rows_were_dragged()
{
    if (updating)
        return;
    std::vector<SheetRow> moved;
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(store()), &iter); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(store()), &iter)) {
        int place;
        gtk_tree_model_get(GTK_TREE_MODEL(store()), &iter, PLACE, &place, -1);
        // PLACE still holds the index from before the drag. With A, B, C and C dragged to the top,
        // the places read 2, 0, 1, and `moved` becomes C, A, B.
        moved.push_back(rows[size_t(place)]);
    }
    if (moved.size() != rows.size()) // the moved row stands in both places for a moment
        return;
    rows = std::move(moved);
    // Showing the rows again renumbers PLACE, without which the next drag would pick the wrong
    // entries.
    updating = true;
    for (size_t i = 0; i < rows.size(); ++i)
        show_row(int(i));
    updating = false;
    selection_changed();
}

void SheetManager::accept()
{
    // Takes in workbook changes that are still waiting for the idle call, or that no signal told
    // of, before the rows are compared.
    follow_sheets();
    SheetReorganisation change;
    if (const auto reason = sheet_rows_changes(rows, wb_control_workbook(wbcg)->sheets.size(), change)) {
        quadrel_notice(window(), GTK_MESSAGE_ERROR, reason->c_str());
        return;
    }
    // The command reorders, adds and deletes sheets itself, and its signals would otherwise start
    // merging in the midst of it. If it is refused, the dialog stays open, so the connections and
    // the attachment to the window are restored.
    order_changed.block();
    sheet_added.block();
    sheet_deleted.block();
    wbcg_edit_detach_guru(wbcg);
    if (!sheet_reorganisation_is_empty(change) && refused(cmd_reorganize_sheets(wbcg, std::move(change)))) {
        wbcg_edit_attach_guru(wbcg, dialog);
        order_changed.unblock();
        sheet_added.unblock();
        sheet_deleted.unblock();
        return;
    }
    close();
}

// ---- What happens to the sheets meanwhile

// Those that are new come behind the one that stands before them in the workbook.
template <class Entry, class SheetOf>
static void come_and_go(std::vector<Entry> &list, const std::vector<Sheet *> &now, SheetOf sheet_of, auto &&entry_of)
{
    // Entries whose sheet has left the workbook go; those without a sheet, the user's new rows,
    // stay.
    std::erase_if(list, [&](const Entry &entry) {
        const Sheet *sheet = std::invoke(sheet_of, entry);
        return sheet && std::ranges::find(now, sheet) == now.end();
    });
    for (size_t i = 0; i < now.size(); ++i)
        if (std::ranges::find(list, now[i], sheet_of) == list.end()) {
            // Going from left to right ensures that the sheet before is already listed, so only
            // the first sheet can go to the front. With A, B listed and A, X, Y, B in the
            // workbook, X is put behind A and then Y behind X.
            const auto before = i == 0 ? list.end() : std::ranges::find(list, now[i - 1], sheet_of);
            list.insert(before == list.end() ? list.begin() : before + 1, entry_of(now[i]));
        }
}

// What nobody has changed in a row follows its sheet. False when there was nothing to follow.
bool SheetManager::look_again()
{
    bool any = false;
    for (SheetRow &row : rows) {
        if (!row.sheet || !IS_SHEET(row.sheet))
            continue;
        // The order matters: `before` is copied out of `seen` before look_at overwrites that
        // entry.
        const SheetRow before = seen[row.sheet], now = look_at(row.sheet);
        // If a sheet's name went from "A" to "B" and the row still says "A", the row becomes "B".
        // If the row holds something else, the user's edit stays. Either way the caller learns
        // that the sheet has changed.
        const auto follow = [&](auto member) {
            if (before.*member == now.*member)
                return;
            any = true;
            if (row.*member == before.*member)
                row.*member = now.*member;
        };
        follow(&SheetRow::name);
        follow(&SheetRow::is_locked);
        follow(&SheetRow::is_visible);
        follow(&SheetRow::tab_color);
        follow(&SheetRow::text_color);
    }
    return any;
}

// Merges the workbook's present state into the rows: first the fields, then sheets that came or
// went, then the order. It may run at any time and returns early if nothing is new.
void SheetManager::follow_sheets()
{
    // This run does the work that a waiting idle call was meant for.
    following.stop();
    const std::vector<Sheet *> &now = wb_control_workbook(wbcg)->sheets;
    // look_again has to stand first, or a changed order would keep it from running and renewing
    // the snapshots.
    if (!look_again() && order == now)
        return;
    const int row = selected();
    // A new row has no sheet to be found by after the merge, so its name is remembered. In other
    // cases the workbook's current sheet gets selected.
    const bool is_new = row >= 0 && !rows[size_t(row)].sheet;
    const std::string new_name = is_new ? rows[size_t(row)].new_name : "";
    // Brings the old order up to date with added and removed sheets, so that what still differs
    // from `now` is a real reordering.
    come_and_go(order, now, std::identity(), std::identity());
    come_and_go(rows, now, &SheetRow::sheet, [this](Sheet *sheet) { return look_at(sheet); });

    std::vector<Sheet *> shown;
    for (const SheetRow &row : rows)
        if (row.sheet)
            shown.push_back(row.sheet);
    // If the list still shows the old order, the user hasn't moved anything and the new one is
    // adopted without asking; otherwise the user decides. Rows without a sheet aren't found in
    // `now`, so they sort behind the others and keep their order among themselves.
    if (order != now && shown != now &&
        (shown == order || quadrel_dialog_question_yes_no(
                               window(), _("The sheet order has changed. Do you want to update the list?"), true)))
        std::ranges::stable_sort(rows, {},
                                 [&](const SheetRow &row) { return std::ranges::find(now, row.sheet) - now.begin(); });
    // Stored even if the user declined, so the same reordering isn't asked about again.
    order = now;
    const auto found = std::ranges::find_if(rows, [&](const SheetRow &row) {
        return is_new ? !row.sheet && row.new_name == new_name : row.sheet == wbcg_cur_sheet(wbcg);
    });
    show_rows(found == rows.end() ? 0 : int(found - rows.begin()));
}

// ---- Opening

static void toggled(SheetManager *manager, const char *path, bool SheetRow::*flag)
{
    // The list is flat, so a tree path is simply the row number.
    const int row = atoi(path);
    manager->rows[size_t(row)].*flag ^= true;
    manager->show_row(row);
}

static void add_toggle(SheetManager *manager, int active, int image, GCallback handler)
{
    GtkCellRenderer *renderer = quadrel_cell_renderer_toggle_new();
    g_signal_connect(renderer, "toggled", handler, manager);
    gtk_tree_view_append_column(manager->view(), gtk_tree_view_column_new_with_attributes(
                                                     "", renderer, "active", active, "pixbuf", image, nullptr));
}

static GtkCellRenderer *add_name(SheetManager *manager, const char *title, int text)
{
    GtkCellRenderer *renderer = quadrel_cell_renderer_text_new();
    g_object_set(renderer, "ellipsize", PANGO_ELLIPSIZE_MIDDLE, nullptr); // or long names hide the new ones
    GtkTreeViewColumn *column =
        gtk_tree_view_column_new_with_attributes(title, renderer, "text", text, "strikethrough", DELETED,
                                                 "background-rgba", BACK, "foreground-rgba", FORE, nullptr);
    gtk_tree_view_column_set_expand(column, true);
    gtk_tree_view_append_column(manager->view(), column);
    return renderer;
}

static void build_list(SheetManager *manager)
{
    const GType types[COLUMN_COUNT] = {G_TYPE_BOOLEAN, GDK_TYPE_PIXBUF, G_TYPE_BOOLEAN, GDK_TYPE_PIXBUF,
                                       G_TYPE_STRING,  G_TYPE_STRING,   G_TYPE_BOOLEAN, G_TYPE_BOOLEAN,
                                       GDK_TYPE_RGBA,  GDK_TYPE_RGBA,   G_TYPE_INT};
    // The view holds its own reference to the model, so this one may be released when the function
    // ends.
    const Ref store(gtk_list_store_newv(COLUMN_COUNT, const_cast<GType *>(types)));
    gtk_tree_view_set_model(manager->view(), GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_reorderable(manager->view(), true);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(manager->view()), GTK_SELECTION_BROWSE);
    add_toggle(manager, LOCKED, LOCK_IMAGE, G_CALLBACK(+[](void *, const char *path, SheetManager *manager) {
                   toggled(manager, path, &SheetRow::is_locked);
               }));
    add_toggle(manager, VISIBLE, EYE_IMAGE, G_CALLBACK(+[](void *, const char *path, SheetManager *manager) {
                   toggled(manager, path, &SheetRow::is_visible);
               }));
    add_name(manager, _("Current Name"), NAME);
    GtkCellRenderer *new_name = add_name(manager, _("New Name"), NEW_NAME);
    // Column 3 is the new name, after lock, eye and current name. A column put in before it
    // changes this number, here and below.
    gtk_tree_view_column_add_attribute(gtk_tree_view_get_column(manager->view(), 3), new_name, "editable", EDITABLE);
    static constexpr auto edited = +[](void *, const char *path, const char *text, SheetManager *manager) {
        // An emptied name, or one equal to the current name, is stored too; sheet_rows_changes
        // then sees no renaming.
        manager->rows[size_t(atoi(path))].new_name = text;
        manager->show_row(atoi(path));
    };
    g_signal_connect(new_name, "edited", G_CALLBACK(edited), manager);
    tree_view_edit_at_click(gtk_tree_view_get_column(manager->view(), 3));
    // GTK carries out a drag as an insertion followed by a deletion, so at this signal the list
    // has its final order.
    manager->on<&SheetManager::rows_were_dragged>(store.get(), "row-deleted");
}

// The member is a template argument because the handler goes to GTK as a plain function pointer
// and can't capture which of the two colours it sets.
template <std::optional<uint32_t> SheetRow::*color>
static OvComboColor *add_color(SheetManager *manager, const char *icon_name, const char *group, const char *tip)
{
    GtkWidget *combo =
        ov_combo_color_new(icon_name, _("Default"), 0, ov_color_group_fetch(group, manager->wbcg->wb_view));
    ov_combo_color_set_instant_apply(reinterpret_cast<OvComboColor *>(combo), true);
    ov_combo_box_set_tooltip(reinterpret_cast<OvComboBox *>(combo), tip);
    gtk_box_pack_start(GTK_BOX(manager->widget("sheet_order_buttons_vbox")), combo, false, false, 0);
    static constexpr auto chosen =
        +[](void *, guint value, gboolean, gboolean, gboolean is_default, SheetManager *manager) {
            const int at = manager->selected();
            // Colours loaded by selection_changed are no choice of the user's, and without a
            // selected row there is nothing to colour.
            if (manager->updating || at < 0)
                return;
            manager->rows[size_t(at)].*color = is_default ? std::nullopt : std::optional(value);
            manager->show_row(at);
        };
    g_signal_connect(combo, "color_changed", G_CALLBACK(chosen), manager);
    return reinterpret_cast<OvComboColor *>(combo);
}

void dialog_sheet_order(WorkbookControlGUI *wbcg)
{
    auto *manager = window_dialog_new<SheetManager>(
        wbcg, {"sheet-order-dialog", "sheet-order.ui", "sheet-order-dialog", "sect-worksheets-managing"});
    if (!manager)
        return;
    Workbook *wb = wb_control_workbook(wbcg);
    manager->order = wb->sheets;
    // Row and snapshot start out equal, so any later difference is either an edit or an outside
    // change.
    for (Sheet *sheet : wb->sheets)
        manager->rows.push_back(manager->look_at(sheet));
    // Both combos must exist before show_rows below, which ends in selection_changed and uses
    // them.
    manager->tab_color = add_color<&SheetRow::tab_color>(manager, "quadrel-fill-color-symbolic", "back_color_group",
                                                         _("Color of the tab"));
    manager->text_color = add_color<&SheetRow::text_color>(manager, "quadrel-font-color-symbolic", "fore_color_group",
                                                           _("Color of its text"));
    build_list(manager);
    // The rows are still in workbook order here, so the sheet's index is also its row.
    manager->show_rows(wbcg_cur_sheet(wbcg)->index_in_wb);

    manager->on<&SheetManager::selection_changed>(gtk_tree_view_get_selection(manager->view()), "changed");
    manager->clicked<&SheetManager::move_up>("up_button");
    manager->clicked<&SheetManager::move_down>("down_button");
    manager->clicked<&SheetManager::add>("add_button");
    manager->clicked<&SheetManager::remove>("delete_button");
    manager->clicked<&SheetManager::accept>("ok_button");
    static constexpr auto changed = +[](void *, SheetManager *manager) { manager->follow_sheets(); };
    // A reordering is merged only when the main loop is idle, once for several signals in a row;
    // sheets that come or go are merged at once, as rows hold plain pointers to them.
    static constexpr auto changing = +[](void *, SheetManager *manager) {
        manager->following = Timer::idle(
            +[](void *manager) -> gboolean {
                static_cast<SheetManager *>(manager)->follow_sheets();
                return G_SOURCE_REMOVE;
            },
            manager);
    };
    manager->order_changed = Connection(wb, "sheet_order_changed", G_CALLBACK(changing), manager);
    manager->sheet_added = Connection(wb, "sheet_added", G_CALLBACK(changed), manager);
    manager->sheet_deleted = Connection(wb, "sheet_deleted", G_CALLBACK(changed), manager);
    // Nobody tells of a sheet that is renamed, hidden, locked or coloured.
    manager->on<&SheetManager::follow_sheets>(manager->dialog, "notify::is-active");
    manager->set_shown("duplicate_button", false); // there is nothing that it could do
    // Tells the guard whether there are edits to lose. Rows that couldn't be applied, such as all
    // sheets hidden, count as edits too.
    dialog_guard(manager->window(), [manager] {
        SheetReorganisation change;
        return sheet_rows_changes(manager->rows, manager->order.size(), change) ||
               !sheet_reorganisation_is_empty(change);
    });
    manager->show();
}
