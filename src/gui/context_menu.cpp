#include "gui/context_menu.h"

#include "base/seen_text.h"
#include "core/command/cmd_cell.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_paste.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet_copy.h"
#include "core/style/style.h"
#include "core/style/style_row.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"
#include "widgets/pop_up.h"
#include "widgets/popup_menu.h"
#include "widgets/tooltip.h"

#include <glib/gi18n-lib.h>

// ---- The menu

namespace
{

enum MenuAction {
    MENU_CUT = 1,
    MENU_COPY,
    MENU_PASTE,
    MENU_PASTE_SPECIAL,
    MENU_INSERT,
    MENU_DELETE,
    MENU_CLEAR_CONTENTS,
    MENU_FORMAT_CELL,
    MENU_COLUMN_WIDTH,
    MENU_COLUMN_HIDE,
    MENU_COLUMN_UNHIDE,
    MENU_ROW_HEIGHT,
    MENU_ROW_HIDE,
    MENU_ROW_UNHIDE,
    MENU_COMMENT_EDIT,
    MENU_HYPERLINK_EDIT,
    MENU_HYPERLINK_ADD,
    MENU_HYPERLINK_REMOVE
};

enum DisplayFilter {
    FOR_CELLS = 1,
    FOR_ROWS = 2,
    FOR_COLUMNS = 4,
    FOR_CELLS_WITH_LINK = 8,
    FOR_CELLS_WITHOUT_LINK = 16
};
enum SensitiveFilter { NO_PASTE_SPECIAL = 1, NO_ROWS = 2, NO_COLUMNS = 4, NO_DIALOG = 8 };

} // namespace

static const PopupMenuElement elements[] = {
    {N_("Cu_t"), "gtk-cut", 0, 0, MENU_CUT},
    {N_("_Copy"), "gtk-copy", 0, 0, MENU_COPY},
    {N_("_Paste"), "gtk-paste", 0, 0, MENU_PASTE},
    {N_("Paste _Special"), nullptr, 0, NO_PASTE_SPECIAL, MENU_PASTE_SPECIAL},
    {"", nullptr, 0, 0, 0},
    {N_("_Insert Cells..."), nullptr, FOR_CELLS, 0, MENU_INSERT},
    {N_("_Delete Cells..."), "gtk-delete", FOR_CELLS, 0, MENU_DELETE},
    {N_("_Insert Column(s)"), "Quadrel_ColumnAdd", FOR_COLUMNS, NO_COLUMNS, MENU_INSERT},
    {N_("_Delete Column(s)"), "Quadrel_ColumnDelete", FOR_COLUMNS, NO_COLUMNS, MENU_DELETE},
    {N_("_Insert Row(s)"), "Quadrel_RowAdd", FOR_ROWS, NO_ROWS, MENU_INSERT},
    {N_("_Delete Row(s)"), "Quadrel_RowDelete", FOR_ROWS, NO_ROWS, MENU_DELETE},
    {N_("Clear Co_ntents"), "gtk-clear", 0, 0, MENU_CLEAR_CONTENTS},
    {N_("Edit Co_mment..."), "Quadrel_CommentEdit", 0, 0, MENU_COMMENT_EDIT},
    {"", nullptr, 0, 0, 0},
    {N_("_Format Cells..."), "gtk-properties", 0, 0, MENU_FORMAT_CELL},
    {N_("Column _Width..."), "Quadrel_ColumnSize", FOR_COLUMNS, 0, MENU_COLUMN_WIDTH},
    {N_("_Hide"), "Quadrel_ColumnHide", FOR_COLUMNS, 0, MENU_COLUMN_HIDE},
    {N_("_Unhide"), "Quadrel_ColumnUnhide", FOR_COLUMNS, 0, MENU_COLUMN_UNHIDE},
    {N_("_Row Height..."), "Quadrel_RowSize", FOR_ROWS, 0, MENU_ROW_HEIGHT},
    {N_("_Hide"), "Quadrel_RowHide", FOR_ROWS, 0, MENU_ROW_HIDE},
    {N_("_Unhide"), "Quadrel_RowUnhide", FOR_ROWS, 0, MENU_ROW_UNHIDE},
    {N_("_Hyperlink"), "Quadrel_Link_Add", FOR_CELLS_WITHOUT_LINK, 0, MENU_HYPERLINK_ADD},
    {N_("Edit _Hyperlink"), "Quadrel_Link_Edit", FOR_CELLS_WITH_LINK, 0, MENU_HYPERLINK_EDIT},
    {N_("_Remove Hyperlink"), "Quadrel_Link_Delete", FOR_CELLS_WITH_LINK, 0, MENU_HYPERLINK_REMOVE},
};

static bool has_dialog(int action)
{
    switch (action) {
    case MENU_PASTE_SPECIAL:
        return window_dialogs.paste_special;
    case MENU_INSERT:
        return window_dialogs.insert_cells;
    case MENU_DELETE:
        return window_dialogs.delete_cells;
    case MENU_FORMAT_CELL:
        return window_dialogs.cell_format;
    case MENU_COLUMN_WIDTH:
        return window_dialogs.col_width;
    case MENU_ROW_HEIGHT:
        return window_dialogs.row_height;
    case MENU_COMMENT_EDIT:
        return window_dialogs.cell_comment;
    case MENU_HYPERLINK_ADD:
    case MENU_HYPERLINK_EDIT:
        return window_dialogs.hyperlink;
    default:
        return true;
    }
}

static void remove_links(WorkbookControlGUI *wbcg)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_hlink(style, nullptr);
    (void)cmd_selection_format(wbcg, style, nullptr, _("Remove Hyperlink"));
}

static void run_action(SheetControlGUI *scg, int action)
{
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (!wbcg || !scg->view)
        return;
    switch (action) {
    case MENU_CUT:
        sv_selection_cut(scg->view, wbcg);
        break;
    case MENU_COPY:
        sv_selection_copy(scg->view, wbcg);
        break;
    case MENU_PASTE:
        cmd_paste_to_selection(wbcg, scg->view, PASTE_ALL);
        break;
    case MENU_PASTE_SPECIAL:
        window_dialogs.paste_special(wbcg);
        break;
    case MENU_INSERT:
        window_dialogs.insert_cells(wbcg);
        break;
    case MENU_DELETE:
        window_dialogs.delete_cells(wbcg);
        break;
    case MENU_CLEAR_CONTENTS:
        (void)cmd_selection_clear(wbcg, CLEAR_VALUES);
        break;
    case MENU_FORMAT_CELL:
        window_dialogs.cell_format(wbcg, -1);
        break;
    case MENU_COLUMN_WIDTH:
        window_dialogs.col_width(wbcg, false);
        break;
    case MENU_COLUMN_HIDE:
    case MENU_COLUMN_UNHIDE:
        (void)cmd_selection_colrow_hide(wbcg, true, action == MENU_COLUMN_UNHIDE);
        break;
    case MENU_ROW_HEIGHT:
        window_dialogs.row_height(wbcg, false);
        break;
    case MENU_ROW_HIDE:
    case MENU_ROW_UNHIDE:
        (void)cmd_selection_colrow_hide(wbcg, false, action == MENU_ROW_UNHIDE);
        break;
    case MENU_COMMENT_EDIT:
        window_dialogs.cell_comment(wbcg, scg->sheet, &scg->view->edit_pos);
        break;
    case MENU_HYPERLINK_ADD:
    case MENU_HYPERLINK_EDIT:
        window_dialogs.hyperlink(wbcg, scg);
        break;
    case MENU_HYPERLINK_REMOVE:
        remove_links(wbcg);
        break;
    }
}

void scg_context_menu(SheetControlGUI *scg, const GdkEvent *event, bool is_col, bool is_row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    int display = is_col ? FOR_COLUMNS : is_row ? FOR_ROWS : FOR_CELLS;
    int insensitive = NO_DIALOG;
    if (qdl_app_clipboard_is_empty() || qdl_app_clipboard_is_cut())
        insensitive |= NO_PASTE_SPECIAL;
    bool has_link = false;
    for (const Range &r : scg->view->selections) {
        if (r.start.row == 0 && r.end.row == SHEET_MAX_ROWS - 1)
            insensitive |= NO_ROWS;
        if (r.start.col == 0 && r.end.col == SHEET_MAX_COLS - 1)
            insensitive |= NO_COLUMNS;
        has_link = has_link || sheet_style_region_contains_link(scg->sheet, &r);
    }
    if (display == FOR_CELLS)
        display |= has_link ? FOR_CELLS_WITH_LINK : FOR_CELLS_WITHOUT_LINK;

    std::vector<PopupMenuElement> rows(std::begin(elements), std::end(elements));
    for (PopupMenuElement &row : rows)
        if (!has_dialog(row.index))
            row.sensitive_filter |= NO_DIALOG;
    quadrel_create_popup_menu(
        rows,
        [scg = Ref<SheetControlGUI>::share(scg)](const PopupMenuElement &element) {
            run_action(scg.get(), element.index);
            return true;
        },
        display, insensitive, event);
}

// ---- The pop-up of a comment

static GtkWidget *comment_popup_new(const QdlComment *cc, GtkWidget *grid)
{
    std::string markup;
    if (const char *author = cell_comment_author_get(cc))
        markup = OwnedText(g_markup_printf_escaped("<b>%s</b>\n", author)).get();
    if (const char *contents = cell_comment_text_get(cc))
        if (const std::string_view seen = text_that_can_be_seen(contents); !seen.empty())
            markup += OwnedText(g_markup_escape_text(seen.data(), gssize(seen.size()))).get();

    GtkWidget *popup = gtk_window_new(GTK_WINDOW_POPUP), *text = gtk_label_new(nullptr);
    gtk_style_context_add_class(gtk_widget_get_style_context(popup), "quadrel-comment");
    gtk_label_set_markup(GTK_LABEL(text), markup.c_str());
    g_object_set(text, "margin", 6, "xalign", 0.0, nullptr);
    gtk_container_add(GTK_CONTAINER(popup), text);
    gtk_widget_show(text);

    int width, text_width;
    gtk_widget_get_preferred_width(popup, nullptr, &width);
    gtk_widget_get_preferred_width(text, nullptr, &text_width);
    if (const int excess = width - monitor_of(grid).width; excess > 0) {
        // Lines break only where the screen ends. Texts that may wrap keep room for being as narrow as one letter.
        g_object_set(text, "wrap", true, "wrap-mode", PANGO_WRAP_WORD_CHAR, nullptr);
        gtk_label_set_max_width_chars(GTK_LABEL(text), 1);
        gtk_widget_set_size_request(text, text_width - excess, -1);
    }
    position_below_pointer(popup);
    return popup;
}

static void comment_popup_show(SheetControlGUI *scg)
{
    scg->comment.timer.stop();
    if (!scg->comment.current || scg->comment.popup)
        return;
    scg->comment.popup = comment_popup_new(scg->comment.current, scg->outer_table);
    gtk_widget_show_all(scg->comment.popup);
}

void scg_comment_select(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    g_return_if_fail(!scg->comment.timer);
    if (scg->comment.current)
        scg_comment_unselect(scg, scg->comment.current);
    scg->comment.current = cc;
    static constexpr auto rested = +[](void *data) -> gboolean {
        comment_popup_show(static_cast<SheetControlGUI *>(data));
        return false;
    };
    scg->comment.timer = Timer(1000, rested, scg);
}

void scg_comment_display(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!scg->comment.current)
        return;
    if (cc && cc != scg->comment.current) {
        scg_comment_unselect(scg, scg->comment.current);
        scg->comment.current = cc;
    }
    comment_popup_show(scg);
}

void scg_comment_unselect(SheetControlGUI *scg, QdlComment *cc)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (cc != scg->comment.current)
        return;
    scg->comment.current = nullptr;
    scg->comment.timer.stop();
    if (GtkWidget *popup = std::exchange(scg->comment.popup, nullptr))
        gtk_widget_destroy(popup);
}

// ---- Sizes

void scg_colrow_size_set(SheetControlGUI *scg, bool is_cols, int index, int new_size_pixels)
{
    if (sv_is_full_colrow_selected(scg->view, is_cols, index))
        (void)workbook_cmd_resize_selected_colrow(scg->wbc, scg->sheet, is_cols, new_size_pixels);
    else
        (void)cmd_resize_colrow(scg->wbc, scg->sheet, is_cols, {{index, index}}, new_size_pixels);
}
