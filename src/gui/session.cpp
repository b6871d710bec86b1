/*
 * Connects the program to the X session manager, which learns how to start it again with its
 * files, lets it ask about changes at logout, and can end it. Once qdl_session_init has opened the
 * connection, the main loop watches it, and read_messages has the library call the handlers.
 * `client` is null and `client_watch` 0 while there is no connection.
 */
#include "gui/session.h"

#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "gui/closing.h"

#include <glib-unix.h>

#include <X11/SM/SMlib.h>

#include <pwd.h>
#include <unistd.h>

static const char *program;
static std::string directory; // where the program was started
static SmcConn client;
static unsigned client_watch;

// ---- What the session manager keeps about the program

static void set_property(const char *name, const char *type, const std::vector<std::string> &texts)
{
    std::vector<SmPropValue> values;
    // The values point into `texts` without a copy, so the strings have to stay unchanged until
    // the property is set.
    for (const std::string &text : texts)
        values.push_back({int(text.size()), const_cast<char *>(text.data())});
    SmProp property = {const_cast<char *>(name), const_cast<char *>(type), int(values.size()), values.data()};
    SmProp *list = &property;
    SmcSetProperties(client, 1, &list);
}

static void set_restart()
{
    std::vector<std::string> command = {program};
    // Workbooks at another level are left out and don't come back with a restart.
    for (const Workbook *wb : qdl_app_workbook_list())
        if (wb->file_format_level == FILE_FL_AUTO)
            command.push_back(workbook_get_uri(wb));
    set_property(SmCloneCommand, SmLISTofARRAY8, command);
    set_property(SmRestartCommand, SmLISTofARRAY8, command);
}

// ---- Logout

static void interact(SmcConn connection, SmPointer)
{
    const bool log_out = !refused(wbcg_may_log_out());
    // Set once more, because saving during the questions can change which files the command names.
    set_restart();
    // The flag asks to cancel the logout, so it is the reverse of the answer. The dialog has to be
    // reported as done before the saving is.
    SmcInteractDone(connection, !log_out);
    SmcSaveYourselfDone(connection, true);
}

static void save_yourself(SmcConn connection, SmPointer, int, Bool shutdown, int interact_style, Bool)
{
    bool saved = true;
    // Without a shutdown nothing is asked, and success is reported at once.
    if (shutdown) {
        set_property(SmCurrentDirectory, SmARRAY8, {directory});
        // Without leave to ask, nothing can be said about the changes.
        saved = interact_style == SmInteractStyleAny;
        set_restart();
        if (saved && SmcInteractRequest(connection, SmDialogNormal, interact, nullptr))
            return; // it answers when it is done
        // The request to ask couldn't be made, so the changes remain unsaved and that is reported.
        saved = false;
    }
    SmcSaveYourselfDone(connection, saved);
}

static void die(SmcConn, SmPointer)
{
    qdl_session_shutdown();
    wbcg_close_all();
}

// ---- The connection, read by the main loop

static gboolean read_messages(int, GIOCondition, void *ice)
{
    if (IceProcessMessages(static_cast<IceConn>(ice), nullptr, nullptr) == IceProcessMessagesSuccess)
        return G_SOURCE_CONTINUE;
    // Returning G_SOURCE_REMOVE ends the watch. Its number is cleared so that qdl_session_shutdown
    // doesn't remove it again.
    client_watch = 0; // the session manager is gone
    client = nullptr;
    return G_SOURCE_REMOVE;
}

void qdl_session_init(const char *program_path)
{
    if (client || !g_getenv("SESSION_MANAGER"))
        return;
    // Only the pointer is kept: the text has to last as long as the program can set its restart
    // command.
    program = program_path;
    directory = OwnedText(g_get_current_dir()).get();
    // Otherwise the library ends the program when the connection breaks.
    IceSetIOErrorHandler([](IceConn) {});

    SmcCallbacks callbacks = {};
    callbacks.save_yourself.callback = save_yourself;
    callbacks.die.callback = die;
    callbacks.save_complete.callback = [](SmcConn, SmPointer) {};
    callbacks.shutdown_cancelled.callback = [](SmcConn, SmPointer) {};
    char *client_id = nullptr, error[256] = "";
    client = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor,
                               SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask |
                                   SmcShutdownCancelledProcMask,
                               &callbacks, nullptr, &client_id, sizeof error, error);
    // The library allocates the name, which isn't needed here; after a failure it may still be
    // null, which free accepts.
    free(client_id);
    if (!client) {
        g_message("%s", error);
        return;
    }
    const passwd *user = getpwuid(getuid());
    set_property(SmProgram, SmARRAY8, {program});
    // A user without an entry in the password database is given by number.
    set_property(SmUserID, SmARRAY8, {user ? user->pw_name : std::to_string(getuid())});
    set_restart();
    IceConn ice = SmcGetIceConnection(client);
    client_watch = g_unix_fd_add(IceConnectionNumber(ice), G_IO_IN, read_messages, ice);
}

void qdl_session_shutdown()
{
    // The watch goes first, as it holds the connection that is closed next.
    if (client_watch)
        g_source_remove(std::exchange(client_watch, 0));
    if (client)
        SmcCloseConnection(std::exchange(client, nullptr), 0, nullptr);
}
