/*
 * Opens the autoformat dialog on a folder of seven small templates and follows a user through it:
 * the first template is chosen, the samples are scrolled, another one is picked and applied
 * without its alignment. Labels, tooltips and focus show which template each sample stands for,
 * and the styles of the cells show what was applied.
 */
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "dialogs/dialogs.h"
#include "support/open_dialog.h"
#include "support/scratch_folder.h"

static std::string label(const OpenDialog &dialog, const char *id)
{
    return gtk_label_get_text(GTK_LABEL(dialog[id]));
}

static GtkWidget *canvas(const OpenDialog &dialog, int number)
{
    // The frames are numbered from 1.
    return gtk_bin_get_child(GTK_BIN(dialog[("format_frame" + std::to_string(number)).c_str()]));
}

// Seven templates that make their first row bold and give it a line, in a category of their own.
TEST_F(DialogTest, AutoformatShowsSixTemplatesAndAppliesTheChosenOne)
{
    const ScratchFolder folder;
    folder.write("mine/.category", "<FormatTemplateCategory xmlns='http://quadrel.example/autoformat-category/v1'>"
                                   "<Information name='General' description='Mine'/></FormatTemplateCategory>");
    // Seven is one more than the dialog has samples for, so it needs its scroll bar. The row size
    // of 1 keeps the format to the first row, while the column size of 0 lets it reach B1 as well.
    for (const char name : std::string("ABCDEFG"))
        folder.write(
            std::string("mine/") + name + ".xml",
            std::string(
                "<FormatTemplate xmlns='http://quadrel.example/autoformat-template/v1'><Information author='me' "
                "name='") +
                name +
                "' description=''/><Members><Member><Row><Placement offset='0' "
                "offset_gravity='1'/><Dimensions size='1'/></Row><Col><Placement offset='0' "
                "offset_gravity='1'/><Dimensions "
                "size='0'/></Col><Frequency direction='0'/><Style HAlign='8'><Font "
                "Bold='1'/></Style></Member></Members>"
                "</FormatTemplate>");
    RealWindow window("a | b\n1 | 2");
    auto *prefs = const_cast<QdlAppPrefs *>(qdl_app_prefs);
    // The dialog looks for templates in this folder while it opens. The old path is put back
    // before the first check, so that a failure can't leave it changed.
    const std::string sys_dir = std::exchange(prefs->autoformat_sys_dir, folder.path);
    sv_go_to(window.view(), {{0, 0}, {1, 1}});
    dialog_autoformat(window.wbcg);
    const OpenDialog dialog(window, "autoformat-dialog");
    prefs->autoformat_sys_dir = sys_dir;
    EXPECT_EQ(label(dialog, "format_info_name"), "A");
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(dialog.dialog)), canvas(dialog, 1));
    EXPECT_TRUE(gtk_widget_get_visible(dialog["format_scroll"]));
    // One step of the bar moves on by a row of two samples. A and B go, C to G fill the first five
    // places, and the sixth is empty.
    gtk_range_set_value(GTK_RANGE(dialog["format_scroll"]), 1);
    EXPECT_STREQ(OwnedText(gtk_widget_get_tooltip_text(canvas(dialog, 1))).get(), "C");
    EXPECT_TRUE(gtk_widget_get_visible(canvas(dialog, 5)));
    EXPECT_FALSE(gtk_widget_get_visible(canvas(dialog, 6)));

    gboolean taken;
    // Moving the focus to a sample also chooses it. The second one now stands for D.
    g_signal_emit_by_name(canvas(dialog, 2), "focus", GTK_DIR_TAB_FORWARD, &taken);
    EXPECT_EQ(label(dialog, "format_info_name"), "D");
    GtkWidget *menu = GTK_WIDGET(gtk_menu_button_get_popup(GTK_MENU_BUTTON(dialog["parts_button"])));
    // The template centres its row, so switching this part off has to keep the alignment out and
    // still let the bold font in.
    gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(widget_by_id(menu, "format_alignment")), false);
    dialog.press("format_ok");
    const QdlStyle *style = sheet_style_get(window.book.sheet(), 1, 0);
    EXPECT_TRUE(mstyle_get_font_bold(style));
    EXPECT_NE(mstyle_get_align_h(style), HALIGN_CENTER);
    EXPECT_FALSE(mstyle_get_font_bold(sheet_style_get(window.book.sheet(), 1, 1)));
    // A closed dialog no longer claims the window.
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}
