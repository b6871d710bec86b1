#include "app/actions.h"

#include "core/io/cmd_context.h"
#include "dialogs/dialogs.h"

#include <glib/gi18n-lib.h>

// The desktop knows which program shows it.
static ActionFunction open_address(const char *uri)
{
    return [uri](WorkbookControlGUI *wbcg) {
        GError *error = nullptr;
        if (g_app_info_launch_default_for_uri(uri, nullptr, &error)) // GTK's own way hides failures
            return;
        qdl_cmd_context_error(QDL_CMD_CONTEXT(wbcg), error);
        g_error_free(error);
    };
}

ActionTable help_actions()
{
    return {{
        {"HelpDocs", "help-browser", N_("_Contents"), "F1", N_("Open a viewer for Quadrel's documentation"),
         open_address("help:quadrel"), ACTIONS_PERMANENT},
        {"HelpWeb", nullptr, N_("Quadrel on the _Web"), nullptr, N_("Browse to Quadrel's website"),
         open_address("https://quadrel.example/"), ACTIONS_PERMANENT},
        {"HelpIRC", nullptr, N_("_Live Assistance"), nullptr, N_("See if anyone is available to answer questions"),
         open_address("irc://irc.quadrel.example/quadrel"), ACTIONS_PERMANENT},
        {"HelpBug", nullptr, N_("Report a _Problem"), nullptr, N_("Report problem "), open_address(QUADREL_REPORT_ADDRESS),
         ACTIONS_PERMANENT},
        {"HelpAbout", "help-about", N_("_About"), nullptr, N_("About this application"), dialog_about, ACTIONS_PERMANENT},
    }, {}};
}
