/*
 * Passes the screen's resolution from GDK to the application and lays out the sheets of the open
 * workbooks anew whenever the screen or the preferences change it. Fonts come first, then each
 * sheet's text context, then its sizes at the zoom already in use.
 */
#include "gui/screen_resolution.h"

#include "core/prefs/prefs_store.h"
#include "core/prefs/screen_dpi.h"
#include "core/sheet/sheet.h"
#include "core/style/style_font.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <gtk/gtk.h>

static void read_screen()
{
    gtk_settings_get_default(); // which tells the screen what the desktop has chosen
    const double dpi = gdk_screen_get_resolution(gdk_screen_get_default());
    // GDK answers -1 where no resolution is set.
    qdl_app_set_screen_dpi(dpi > 0 ? dpi : 96);
}

static void lay_out_all_sheets()
{
    style_fonts_follow_resolution();
    for (const Workbook *wb : qdl_app_workbook_list())
        for (Sheet *sheet : wb->sheets) {
            pango_context_follow_resolution(sheet->context.get());
            sheet_set_zoom_factor(sheet, sheet->last_zoom_factor_used, true, true);
        }
}

void screen_resolution_init()
{
    read_screen();
    g_signal_connect(gdk_screen_get_default(), "notify::resolution", G_CALLBACK(+[] {
                         read_screen();
                         lay_out_all_sheets();
                     }),
                     nullptr);
    // A changed preference leaves the screen's own value as it was read, so only the layout is
    // repeated.
    ov_conf_add_monitor("/apps/quadrel/core/gui/screen", [](const char *) { lay_out_all_sheets(); });
}
