// padrow: the palmtop's button box.

#include "panel/panel.h"
#include "panel/tvl/application.h"

#include <glib-unix.h>
#include <libintl.h>

#include <clocale>
#include <csignal>
#include <unistd.h>

static char **command_line;

static void hold_back_hangup(bool hold)
{
    sigset_t hangup;
    sigemptyset(&hangup);
    sigaddset(&hangup, SIGHUP);
    sigprocmask(hold ? SIG_BLOCK : SIG_UNBLOCK, &hangup, nullptr);
}

// Starts over with the same command line, which reads the launcher list again. When that fails, the program goes on.
static gboolean restart(void *)
{
    hold_back_hangup(true); // until the new program is ready for it
    execvp(command_line[0], command_line);
    hold_back_hangup(false);
    return G_SOURCE_CONTINUE;
}

int main(int argc, char **argv)
{
    hold_back_hangup(true);
    const Owned<char *, g_strfreev> saved(g_strdupv(argv));
    command_line = saved.get();

    gboolean docked = false, tray = false;
    char *geometry = nullptr;
    const GOptionEntry entries[] = {
        {"panel", 'p', 0, G_OPTION_ARG_NONE, &docked, "Dock into the panel's system tray", nullptr},
        {"tray", 't', 0, G_OPTION_ARG_NONE, &tray, "Stand in for the system tray", nullptr},
        {"geometry", 'g', 0, G_OPTION_ARG_STRING, &geometry, "Where the window goes", "GEOMETRY"},
        {},
    };
    setlocale(LC_ALL, "");
    const Owned<GOptionContext, g_option_context_free> options(g_option_context_new(nullptr));
    g_option_context_add_main_entries(options.get(), entries, nullptr);
    g_option_context_add_group(options.get(), gtk_get_option_group(false));
    GError *error = nullptr;
    if (!g_option_context_parse(options.get(), &argc, &argv, &error)) {
        g_printerr("%s\n", error->message);
        return 1;
    }
    const OwnedText owned(geometry);
    if (docked && tray) {
        g_printerr("Can't mix -p and -t\n");
        return 1;
    }

    if (!tvl_application_init(&argc, &argv) || !panel_load_icons())
        return 1;
    bindtextdomain("padrow", "/usr/share/locale/padrow");
    bind_textdomain_codeset("padrow", "UTF-8");
    textdomain("padrow");

    Panel panel;
    panel_open(panel, docked ? PANEL_DOCKED : tray ? PANEL_TRAY : PANEL_WINDOW, geometry);
    if (docked) // the panel went away: a new start waits for the next one
        g_signal_connect(panel.window, "delete-event", G_CALLBACK(restart), nullptr);
    // A screen that was turned has another lower edge, and room for more buttons or fewer.
    g_signal_connect(gdk_screen_get_default(), "size-changed", G_CALLBACK(restart), nullptr);

    signal(SIGCHLD, SIG_IGN);
    g_unix_signal_add(SIGHUP, restart, nullptr);
    hold_back_hangup(false);
    gtk_main();
    return 0;
}
