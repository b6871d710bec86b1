/*
 * Checks that a row hidden by a filter is left alone by commands and keys that act on a selection
 * reaching across it. A small list is filtered so that its third row disappears, and that row is
 * described in one string by its height, flags, texts and styles. Each action is followed by a
 * comparison with the string taken at the start, then everything is undone and compared again. A
 * timer answers dialogs meanwhile, so that none of them stops the run. The undoing also gives the
 * next action the same workbook to begin with.
 */
#include "app/app_window.h"
#include "base/text.h"
#include "core/command/command.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"

// Presses away whatever refuses or asks.
static gboolean answer_dialogs(void *)
{
    // The list belongs to the caller but the windows in it don't, so g_list_free() is all it
    // needs.
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList *l = windows.get(); l; l = l->next)
        if (GTK_IS_DIALOG(l->data) && gtk_widget_get_visible(GTK_WIDGET(l->data))) {
            gtk_dialog_response(GTK_DIALOG(l->data), GTK_RESPONSE_YES);
            // A response may destroy windows that are still in the list, so it isn't followed any
            // further. Another dialog is answered at the next tick.
            break;
        }
    // A true result keeps the timer alive, since one command may ask several times.
    return true;
}

// Every command of the menus and toolbars that changes cells without a dialog. Those that move the row have no place here.
TEST(HiddenRows, StayAsTheyAreWhateverIsChosen)
{
    static constexpr const char *commands[] = {"EditClearAll",
                                               "EditClearFormats",
                                               "EditClearContent",
                                               "EditFillAutofill",
                                               "CopyDown",
                                               "CopyRight",
                                               "RowAutoSize",
                                               "RowHide",
                                               "RowUnhide",
                                               "FormatMergeCells",
                                               "MergeAndCenter",
                                               "FormatAsNumber",
                                               "FormatAsCurrency",
                                               "FormatAsPercentage",
                                               "FormatAsDate",
                                               "FormatWithThousands",
                                               "FormatIncreasePrecision",
                                               "FormatAddBorders",
                                               "FormatClearBorders",
                                               "FormatIncreaseIndent",
                                               "AlignCenter",
                                               "CenterAcrossSelection",
                                               "AlignTop",
                                               "FontBold",
                                               "FontUnderline",
                                               "InsertCurrentDate",
                                               "AutoSum",
                                               "SortAscending",
                                               "SortDescending",
                                               "DataOutlineGroup",
                                               "EditCopy",
                                               "EditPaste"};
    // The first line becomes row 1, so "fig" is in row 3 and the sum in C5. The sum stands below
    // the filtered list.
    AppWindow window("Item | Qty | Price | Stock\npear | 1 | 10 | 1000\nfig | 2 | 20 | 1000\npear | 3 | 30 | 1000\n | "
                     "| =sum(C2:C4)");
    Sheet *sheet = window.book.sheet();
    // Rows and columns count from zero: this is A1:D4, with the headings in its first row.
    const Range list = {{0, 0}, {3, 3}};
    qdl_filter_set_condition(qdl_filter_new(sheet, &list), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("pear")), true);
    sheet_update(sheet);
    // Row index 2 is row 3. Five columns take in E, one beyond the list. Styles are compared by
    // address, so a style replaced by another object shows even if the two look alike.
    const auto hidden_row = [&] {
        const ColRowInfo *info = sheet_row_get_info(sheet, 2);
        std::string row = text_printf("%g %d %d", info->size_pts, info->hidden, info->filtered);
        for (int col = 0; col < 5; ++col)
            row += text_printf(" %s %p", window.book.entered((col_name(col) + std::string("3")).c_str()).c_str(),
                               static_cast<const void *>(sheet_style_get(sheet, col, 2)));
        return row;
    };
    const std::string before = hidden_row();
    const guint timer = g_timeout_add(20, answer_dialogs, nullptr);
    // A text left in the edit line is stored first, so that its effect is part of the comparison.
    // Emptying the whole undo list then covers actions that leave more than one command.
    const auto check = [&](const char *what, const char *selection) {
        (void)wbcg_edit_finish(window.wbcg, WBC_EDIT_ACCEPT);
        EXPECT_EQ(hidden_row(), before) << what << " in " << selection;
        while (!window.book.wb->undo_commands.empty())
            command_undo(window.wbcg);
        EXPECT_EQ(hidden_row(), before) << what << " in " << selection << ", undone";
    };
    // The first selection lies within the list and surrounds the hidden row; the second runs
    // through column C from the headings to far below the data.
    for (const char *selection : {"A2:D4", "C1:C65536"}) {
        for (const char *name : commands) {
            window.select(selection);
            window.choose(name);
            check(name, selection);
        }
        for (const guint key : {GDK_KEY_Delete, GDK_KEY_Return}) {
            window.select(selection);
            // Return needs a text to store and is pressed with Control, while Delete works on the
            // selection as it is.
            if (key == GDK_KEY_Return)
                window.type("7");
            window.key(key, key == GDK_KEY_Return ? GDK_CONTROL_MASK : 0);
            check("a key", selection);
        }
    }
    // The callback doesn't end by itself, and would go on answering the dialogs of later tests.
    g_source_remove(timer);
}
