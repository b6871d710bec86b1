// The spreadsheet program.

#include "app/wbc_gtk.h"
#include "base/places.h"
#include "base/toolkit_start.h"
#include "charts/charts.h"
#include "charts/style_editor.h"
#include "core/file/open_save.h"
#include "core/file/text_format.h"
#include "core/plugin/plugin.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet_update.h"
#include "core/start.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/screen_resolution.h"
#include "gui/session.h"
#include "gui/splash.h"
#include "gui/workbook_control_gui.h"
#include "objects/object_view.h"
#include "office/uri.h"
#include "print/header_footer.h"
#include "tools/tools.h"
#include "widgets/pictures.h"
#include "widgets/stock_image.h"

#include <glib/gi18n-lib.h>
#include <sys/stat.h>

// Zeroed at the start, as statics are, so null or false means that an option wasn't given. The
// switches are gboolean because GOption writes an int through their addresses, which would overrun
// a bool.
static struct {
    gboolean version, no_splash, quit;
    char *lib_dir, *data_dir, *dump_func_defs, *dump_func_state, *geometry;
    char **files;
} options;

// clang-format off
static const GOptionEntry entries[] = {
    {"version", 'v', 0, G_OPTION_ARG_NONE, &options.version, N_("Display Quadrel's version"), nullptr},
    {"lib-dir", 'L', 0, G_OPTION_ARG_FILENAME, &options.lib_dir, N_("Set the root library directory"),
     N_("DIR")},
    {"data-dir", 'D', 0, G_OPTION_ARG_FILENAME, &options.data_dir, N_("Adjust the root data directory"),
     N_("DIR")},
    {"dump-func-defs", 0, 0, G_OPTION_ARG_FILENAME, &options.dump_func_defs, N_("Dumps the function definitions"),
     N_("FILE")},
    {"dump-func-state", 0, 0, G_OPTION_ARG_FILENAME, &options.dump_func_state, N_("Dumps which functions are built and tested"),
     N_("FILE")},
    {"debug", 0, 0, G_OPTION_ARG_INT, &quadrel_debugging, N_("Enables some debugging functions"), N_("LEVEL")},
    {"debug-deps", 0, 0, G_OPTION_ARG_INT, &dependency_debugging,
     N_("Enables some dependency related debugging functions"), N_("LEVEL")},
    {"debug-share", 0, 0, G_OPTION_ARG_INT, &expression_sharing_debugging,
     N_("Enables some debugging functions for expression sharing"), N_("LEVEL")},
    {"debug-print", 0, 0, G_OPTION_ARG_INT, &print_debugging, N_("Enables some print debugging behavior"),
     N_("LEVEL")},
    {"geometry", 'g', 0, G_OPTION_ARG_STRING, &options.geometry,
     N_("Specify the size and location of the initial window"), N_("WIDTHxHEIGHT+XOFF+YOFF")},
    {"no-splash", 0, 0, G_OPTION_ARG_NONE, &options.no_splash, N_("Don't show splash screen"), nullptr},
    {"quit", 0, 0, G_OPTION_ARG_NONE, &options.quit,
     N_("Exit immediately after loading the selected books (useful for testing)."), nullptr},
    {G_OPTION_REMAINING, 0, 0, G_OPTION_ARG_FILENAME_ARRAY, &options.files, nullptr, N_("[FILE …]")},
    {},
};
// clang-format on

static bool parse_options(int *argc, char ***argv)
{
    GOptionContext *context = g_option_context_new(nullptr);
    g_option_context_add_main_entries(context, entries, GETTEXT_PACKAGE);
    // False keeps GTK from opening the display while options are parsed, so that --version and the
    // dumps can do without one.
    g_option_context_add_group(context, gtk_get_option_group(false));
    GError *error = nullptr;
    // Takes the options it knows out of argc and argv. What is left over lands in options.files
    // through the G_OPTION_REMAINING entry.
    const bool parsed = g_option_context_parse(context, argc, argv, &error);
    if (!parsed) {
        fprintf(stderr, "%s: %s\n", g_get_prgname(), error->message);
        g_error_free(error);
    }
    g_option_context_free(context);
    return parsed;
}

// Lets windows paint and people interrupt while files are being opened.
static void pump_pending_events()
{
    // False means not to block, so this returns once the queue is empty, or sooner when somebody
    // quits.
    while (gtk_events_pending() && !quit_while_opening)
        gtk_main_iteration_do(false);
}

// Before the next file is read, which may keep the program busy for seconds.
static void wait_for_first_picture(WorkbookControlGUI *wbcg)
{
    // Declared before the connection and the timer, and so destroyed after them: both hold its
    // address.
    bool is_over = false;
    // One function serves two callers: the swapped signal passes the data pointer first, just as a
    // timer does. Returning false lets the drawing go on to other handlers, and tells a timer not
    // to fire again.
    const auto over = +[](bool *is_over) -> gboolean {
        *is_over = true;
        return false;
    };
    const Connection drawn(wbcg_toplevel(wbcg), "draw", G_CALLBACK(over), &is_over,
                           GConnectFlags(G_CONNECT_SWAPPED | G_CONNECT_AFTER));
    const Timer too_late(1000, reinterpret_cast<GSourceFunc>(over), &is_over);
    // Blocks until there is an event. The timer supplies one after a second, so a window that is
    // never drawn, perhaps because it is hidden, can't hold up the next file.
    while (!is_over && !quit_while_opening)
        gtk_main_iteration();
}

static void show_errors(IOContext *ioc)
{
    const bool has_some = quadrel_io_error_occurred(ioc) || quadrel_io_warning_occurred(ioc);
    if (has_some && options.quit) // nobody is there to close a message
        error_info_print(ioc->info.get());
    else if (has_some)
        quadrel_io_error_display(ioc);
    // Emptied each time, or else the messages of one file would turn up again with the next.
    quadrel_io_error_clear(ioc);
}

// Opens a window for each file that can be read. True when there was one.
static bool open_files(IOContextGtk *ioc)
{
    bool opened = false;
    qdl_io_context_set_num_files(ioc, options.files ? int(g_strv_length(options.files)) : 0);
    // Quitting and interrupting are looked at before each file, and leave the remaining ones
    // unopened.
    for (char **file = options.files; file && *file && !quit_while_opening && !icg_get_interrupted(ioc); ++file) {
        const auto uri = ov_shell_arg_to_uri(*file);
        if (!uri) {
            g_warning("Ignoring invalid URI.");
            continue;
        }
        // Where this is true the file needs no loading, and `opened` stays as it was.
        if (gui_show_open_file(uri->c_str()))
            continue;
        qdl_io_context_processing_file(ioc, uri->c_str());
        WorkbookView *view = wb_view_new_from_uri(uri->c_str(), nullptr, ioc, nullptr);
        // Somebody may quit during the load and a view still come back. No window will take its
        // workbook then, so the reference is given up here.
        if (quit_while_opening) {
            if (view)
                workbook_unref(wb_view_workbook(view));
            break;
        }
        // Comes before the test of `view`, so that a file which couldn't be read is reported too.
        show_errors(ioc);
        if (view) {
            WorkbookControlGUI *wbcg = workbook_control_gui_new(view, nullptr);
            sheet_update(wb_view_cur_sheet(view));
            // Messages about the next file then stay above this window.
            icg_set_transient_for(ioc, wbcg_toplevel(wbcg));
            opened = true;
            // The list ends with a null, so this asks whether another file follows: of three that
            // open, the first two are waited for.
            if (file[1])
                wait_for_first_picture(wbcg);
        }
        pump_pending_events();
    }
    return opened;
}

// Packages keep the time at which the program was made.
static void tell_of_old_version(IOContext *ioc, const char *program)
{
    constexpr time_t old = 180 * 24 * 60 * 60; // seconds
    struct stat file;
    // A name without a slash was found through PATH, and stat would look for it in the current
    // directory instead. The age comes last, as `file` is filled in only when stat succeeds. A
    // program of exactly 180 days is passed over, one of 181 gets the message.
    if (!strchr(program, '/') || stat(program, &file) != 0 || file.st_mtime == -1 ||
        time(nullptr) - file.st_mtime <= old)
        return;
    const std::string thanks =
        _("Thank you for using Quadrel.\n\n"
          "This version is quite old by now. Many faults have probably been mended since, and new "
          "features added. Please think of upgrading before you report a fault.");
    qdl_cmd_context_error_system(QDL_CMD_CONTEXT(ioc), (thanks + "\n\n" QUADREL_WEB_ADDRESS).c_str());
    show_errors(ioc);
}

// The program ends with its last workbook.
static void workbook_removed()
{
    // The flag keeps a workbook that goes away during the start from ending the program, and the
    // level makes sure that there is a main loop to quit. If the last workbook goes before that
    // loop runs, the result of open_first_windows tells main instead.
    if (initial_workbook_open_complete && qdl_app_workbook_list().empty() && gtk_main_level() > 0)
        gtk_main_quit();
}

// Whether windows are left for people to work with.
static bool open_first_windows(const char *program)
{
    const Ref ioc(io_context_gtk_new());
    pump_pending_events();
    plugins_init(QDL_CMD_CONTEXT(ioc.get()));
    if (options.quit) // nobody is there to answer
        stf_set_wizards({});
    const bool opened = open_files(ioc.get());
    // False takes main past gtk_main to the shutdown, even if files were opened.
    if (options.quit || quit_while_opening)
        return false;
    // Set only after the files are dealt with; from here on workbook_removed may end the program.
    initial_workbook_open_complete = true;
    // With no file named, or none that opened, people get an empty workbook to start from.
    if (!opened)
        workbook_control_gui_new(nullptr, workbook_new_with_sheets(qdl_app_prefs->workbook_n_sheet));
    tell_of_old_version(ioc.get(), program);
    return !qdl_app_workbook_list().empty(); // people may have closed what was opened
}

// What the floors below are handed before they start. `has_windows`: nobody asked for a list alone.
static void connect_floors(bool has_windows, const char *program)
{
    if (options.geometry)
        x_geometry = options.geometry;
    quadrel_no_splash = options.no_splash;
    // A dump runs without the toolkit having been started, so what needs a display belongs in this
    // block and not below it.
    if (has_windows) {
        stock_icons_init();
        screen_resolution_init();
        workbook_control_gui_init();
        dialogs_init();
        tools_init();
        wbcg_window_type = wbc_gtk_get_type;
        qdl_session_init(program);
    }
    qdl_core_stage_set(CORE_STAGE_PRINTING, print_init, print_shutdown);
    charts_enter();
    style_image_chooser = gui_image_file_select;
    // The hook is given a SheetControl, but the dialog needs a window above which to open, so the
    // cast expects a graphical control behind it.
    image_save_ask = [](SheetControl *sc, const std::vector<ImageFormat> &formats, int *format) {
        return gui_get_image_save_info(wbcg_toplevel(WORKBOOK_CONTROL_GUI(sc_wbc(sc))), formats, format);
    };
    qdl_core_stage_set(CORE_STAGE_SHEET_OBJECTS, object_views_init, nullptr);
}

// The order matters. Options come first, as they decide on directories, display and dumps. The
// toolkit follows, then connect_floors, whose hooks must be in place for qdl_common_init, and last
// the files, the main loop and the shutdown. --version leaves before the toolkit starts, a dump
// before the first window opens.
int main(int argc, char **argv)
{
    qdl_pre_parse_init(argv[0]);
    // Nothing is drawn with OpenGL, and only looking for it takes as long as all the rest of the start.
    const bool without_gl = !g_getenv("GDK_GL") && g_setenv("GDK_GL", "disable", false);
    if (!parse_options(&argc, &argv))
        return 1;
    // Both directories are replaced before the version is printed, so --version names the ones in
    // force.
    if (options.data_dir)
        quadrel_data_dir = options.data_dir;
    if (options.lib_dir)
        quadrel_lib_dir = options.lib_dir;
    if (options.version) {
        g_print("quadrel version '%s'\ndatadir := '%s'\nlibdir := '%s'\n", QUADREL_VERSION, quadrel_data_dir.c_str(),
                quadrel_lib_dir.c_str());
        return 0;
    }
    // If both dumps are asked for, the definitions win. The number passed to qdl_dump_func_defs
    // further down makes the same choice: 1 for definitions, 0 for the state.
    const char *dump = options.dump_func_defs ? options.dump_func_defs : options.dump_func_state;
    // Has an effect only before the display is opened, so it must stay ahead of start_toolkit.
    gdk_set_allowed_backends("x11"); // tips, drags and the panel need places on the whole screen
    if (!dump && !start_toolkit(&argc, &argv)) {
        fprintf(stderr, "%s\n", _("quadrel needs a display. Without one, xvfb-run can give it a virtual one."));
        return 1;
    }
    // Has to wait until start_toolkit is done, so that GDK still finds the setting. A value that
    // came from the environment is kept, as `without_gl` is false then.
    if (without_gl)
        g_unsetenv("GDK_GL"); // other programs that are started from here may need it
    connect_floors(!dump, argv[0]);
    qdl_common_init(true);
    if (dump)
        return qdl_dump_func_defs(dump, options.dump_func_defs ? 1 : 0);

    g_set_application_name(_("Quadrel Spreadsheet"));
    g_signal_connect(qdl_app_get_app(), "workbook_removed", G_CALLBACK(workbook_removed), nullptr);
    if (open_first_windows(argv[0]))
        gtk_main();
    // Windows can still be open here, for instance with --quit, which skips the main loop. They
    // are closed while the session, the pictures and the core are still there.
    wbcg_close_all();
    qdl_session_shutdown();
    pictures_shutdown();
    qdl_shutdown();
    return 0;
}
