// The spreadsheet program.

#include "core/base/places.h"
#include "core/io/open_save.h"
#include "core/plugin/plugin.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"
#include "objects/object_view.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

static struct {
    gboolean version, no_splash, quit;
    char *lib_dir, *data_dir, *dump_func_defs, *dump_func_state, *geometry;
    int debug, debug_deps, debug_share, debug_print;
    char **files;
} options;

static const GOptionEntry entries[] = {
    {"version", 'v', 0, G_OPTION_ARG_NONE, &options.version, N_("Display Quadrel's version"), nullptr},
    {"lib-dir", 'L', 0, G_OPTION_ARG_FILENAME, &options.lib_dir, N_("Set the root library directory"), nullptr},
    {"data-dir", 'D', 0, G_OPTION_ARG_FILENAME, &options.data_dir, N_("Adjust the root data directory"), nullptr},
    {"dump-func-defs", 0, 0, G_OPTION_ARG_FILENAME, &options.dump_func_defs, N_("Dumps the function definitions"),
     N_("FILE")},
    {"dump-func-state", 0, 0, G_OPTION_ARG_FILENAME, &options.dump_func_state, N_("Dumps the function definitions"),
     N_("FILE")},
    {"debug", 0, 0, G_OPTION_ARG_INT, &options.debug, N_("Enables some debugging functions"), N_("LEVEL")},
    {"debug-deps", 0, 0, G_OPTION_ARG_INT, &options.debug_deps,
     N_("Enables some dependency related debugging functions"), N_("LEVEL")},
    {"debug-share", 0, 0, G_OPTION_ARG_INT, &options.debug_share,
     N_("Enables some debugging functions for expression sharing"), N_("LEVEL")},
    {"debug-print", 0, 0, G_OPTION_ARG_INT, &options.debug_print, N_("Enables some print debugging behavior"),
     N_("LEVEL")},
    {"geometry", 'g', 0, G_OPTION_ARG_STRING, &options.geometry,
     N_("Specify the size and location of the initial window"), N_("WIDTHxHEIGHT+XOFF+YOFF")},
    {"no-splash", 0, 0, G_OPTION_ARG_NONE, &options.no_splash, N_("Don't show splash screen"), nullptr},
    {"quit", 0, 0, G_OPTION_ARG_NONE, &options.quit,
     N_("Exit immediately after loading the selected books (useful for testing)."), nullptr},
    {G_OPTION_REMAINING, 0, 0, G_OPTION_ARG_FILENAME_ARRAY, &options.files, nullptr, N_("[FILE …]")},
    {},
};

static bool parse_options(int *argc, char ***argv)
{
    GOptionContext *context = g_option_context_new(nullptr);
    g_option_context_add_main_entries(context, entries, GETTEXT_PACKAGE);
    GError *error = nullptr;
    const bool parsed = g_option_context_parse(context, argc, argv, &error);
    if (!parsed) {
        fprintf(stderr, "%s: %s\n", g_get_prgname(), error->message);
        g_error_free(error);
    }
    g_option_context_free(context);
    return parsed;
}

static WorkbookView *open_file(const char *name)
{
    const auto uri = ov_shell_arg_to_uri(name);
    if (!uri || !g_file_test(name, G_FILE_TEST_EXISTS))
        return nullptr;
    const Ref messages(reinterpret_cast<GObject *>(cmd_context_stderr_new()));
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(messages.get())));
    WorkbookView *view = wb_view_new_from_uri(uri->c_str(), nullptr, ioc.get(), nullptr);
    quadrel_io_error_display(ioc.get());
    return view;
}

int main(int argc, char **argv)
{
    setlocale(LC_ALL, "");
    if (!parse_options(&argc, &argv))
        return 1;
    if (options.data_dir)
        quadrel_data_dir = options.data_dir;
    if (options.lib_dir)
        quadrel_lib_dir = options.lib_dir;
    if (options.version) {
        g_print("quadrel version '%s'\ndatadir := '%s'\nlibdir := '%s'\n", QUADREL_VERSION, quadrel_data_dir.c_str(),
                quadrel_lib_dir.c_str());
        return 0;
    }
    if (!gtk_init_check(&argc, &argv)) {
        fprintf(stderr, "%s\n", _("quadrel needs a display. Without one, start it under a virtual one: xvfb-run ./run"));
        return 1;
    }
    qdl_core_stage_set(CORE_STAGE_SHEET_OBJECTS, object_views_init, nullptr);
    qdl_common_init(true);
    plugins_init(nullptr);
    const char *name = options.files ? options.files[0] : "Book1.quadrel";
    WorkbookView *view = open_file(name);
    if (!view)
        view = workbook_view_new(workbook_new_with_sheets(3));
    Workbook *wb = wb_view_workbook(view);
    if (!options.quit) {
        workbook_control_gui_new(view, name);
        gtk_main();
    }
    workbook_unref(wb);
    qdl_shutdown();
    return 0;
}
