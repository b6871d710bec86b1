/*
 * Builds the table of help actions, in which the handbook and the three addresses are opened
 * outside the program and tell of a failure through complain, while the about dialog is called
 * directly.
 */
#include "app/actions.h"

#include "base/own.h"
#include "base/text.h"
#include "core/io/cmd_context.h"
#include "dialogs/dialogs.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

// `error` must hold an error, as its message is read without a check; both callers come here only
// after a call has failed.
static void complain(WorkbookControlGUI *wbcg, const char *what, const OwnedGError &error)
{
    qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbcg),
                                 text_printf(_("%s can't be opened: %s"), what, error->message).c_str());
}

static void open_handbook(WorkbookControlGUI *wbcg)
{
    // GLib wants this to be null before the call. After a failure the error belongs to the
    // OwnedGError made for complain.
    GError *error = nullptr;
    if (!quadrel_help_display("", &error))
        complain(wbcg, _("The help viewer"), OwnedGError(error));
}

// The desktop knows which program shows it.
static ActionFunction open_address(const char *uri)
{
    // Only the pointer is captured, so the text must live as long as the action does; a temporary
    // string would be gone by the time of the click.
    return [uri](WorkbookControlGUI *wbcg) {
        GError *error = nullptr;
        if (!g_app_info_launch_default_for_uri(uri, nullptr, &error)) // GTK's own way hides failures
            complain(wbcg, uri, OwnedGError(error));
    };
}

ActionTable help_actions()
{
    return {
        {
            {"HelpDocs", "help-browser", N_("_Contents"), "F1", N_("Open a viewer for Quadrel's documentation"),
             open_handbook, ACTIONS_PERMANENT},
            {"HelpWeb", nullptr, N_("Quadrel on the _Web"), nullptr, N_("Browse to Quadrel's website"),
             open_address(QUADREL_WEB_ADDRESS), ACTIONS_PERMANENT},
            {"HelpIRC", nullptr, N_("_Live Assistance"), nullptr, N_("See if anyone is available to answer questions"),
             open_address(QUADREL_CHAT_ADDRESS), ACTIONS_PERMANENT},
            {"HelpBug", nullptr, N_("Report a _Problem"), nullptr, N_("Report problem "),
             open_address(QUADREL_REPORT_ADDRESS), ACTIONS_PERMANENT},
            {"HelpAbout", "help-about", N_("_About"), nullptr, N_("About this application"), dialog_about,
             ACTIONS_PERMANENT},
        },
        {}};
}
