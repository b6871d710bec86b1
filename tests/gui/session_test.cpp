/*
 * Forks a child that plays the session manager and checks what happens when it announces a logout
 * while a changed workbook is open. The child reports through a pipe, one line per event: first
 * its network address, then the outcome of the question to the user, then the restart command. The
 * parent takes the address from the pipe before the client connects and compares the later lines
 * in the order in which the protocol produces them. Both answers end with the client being told to
 * go, so each round starts without workbooks.
 */
#include "gui/session.h"

#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"
#include "support/answer_next.h"
#include "support/main_loop.h"
#include "support/test_book.h"

#include <X11/SM/SMlib.h>

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

namespace
{
// A session manager that asks its first client to save itself before a logout, and writes down what it is told.
class SessionManager {
public:
    SessionManager()
    {
        int ends[2];
        if (pipe(ends))
            abort();
        process = fork();
        if (process == 0) {
            out = fdopen(ends[1], "w");
            // A pipe is fully buffered by default, so the parent would wait for a line that still
            // sits in the child.
            setvbuf(out, nullptr, _IOLBF, 0);
            run();
            _exit(0);
        }
        // With the child as the sole writer, fgets meets the end of the file if the child dies,
        // instead of waiting forever.
        close(ends[1]);
        in = fdopen(ends[0], "r");
        // Reading blocks until the child listens, so the client can't try to connect too early.
        setenv("SESSION_MANAGER", line().c_str(), 1);
    }
    ~SessionManager()
    {
        unsetenv("SESSION_MANAGER");
        // The child may still be waiting for messages; it is stopped first so that waitpid
        // returns.
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
        fclose(in);
    }
    std::string line()
    {
        char text[1000] = "";
        return fgets(text, sizeof text, in) ? std::string(text, strlen(text) - 1) : "";
    }

private:
    // Static, as the callbacks are lambdas without captures; set in the child alone.
    static inline FILE *out;
    pid_t process;
    FILE *in;

    static void run()
    {
        char error[256];
        SmsInitialize(
            "test", "1", accept, nullptr, [](char *) { return 1; }, sizeof error, error);
        int count;
        IceListenObj *listeners;
        if (!IceListenForConnections(&count, &listeners, sizeof error, error))
            abort();
        for (int i = 0; i < count; ++i)
            IceSetHostBasedAuthProc(listeners[i], [](char *) { return 1; });
        // The address must belong to the listener that accepts below.
        fprintf(out, "%s\n", IceComposeNetworkIdList(1, &listeners[count - 1]));
        IceAcceptStatus status;
        IceConn ice = IceAcceptConnection(listeners[count - 1], &status);
        while (IceProcessMessages(ice, nullptr, nullptr) == IceProcessMessagesSuccess) {
        }
    }

    static Status accept(SmsConn, SmPointer, unsigned long *mask, SmsCallbacks *calls, char **)
    {
        *mask = SmsRegisterClientProcMask | SmsInteractRequestProcMask | SmsInteractDoneProcMask |
                SmsSaveYourselfRequestProcMask | SmsSaveYourselfP2RequestProcMask | SmsSaveYourselfDoneProcMask |
                SmsCloseConnectionProcMask | SmsSetPropertiesProcMask | SmsDeletePropertiesProcMask |
                SmsGetPropertiesProcMask;
        calls->register_client.callback = [](SmsConn sms, SmPointer, char *) -> Status {
            SmsRegisterClientReply(sms, SmsGenerateClientID(sms));
            // Announces a shutdown and lets the client talk to the user.
            SmsSaveYourself(sms, SmSaveBoth, true, SmInteractStyleAny, false);
            return 1;
        };
        calls->interact_request.callback = [](SmsConn sms, SmPointer, int) { SmsInteract(sms); };
        calls->interact_done.callback = [](SmsConn, SmPointer, Bool cancel) {
            fprintf(out, "%s\n", cancel ? "stay" : "log out");
        };
        calls->save_yourself_done.callback = [](SmsConn sms, SmPointer, Bool) {
            fprintf(out, "restart %s\n", restart.c_str());
            SmsDie(sms);
        };
        // Puts a '|' behind each argument, so "quadrel" and a uri become "quadrel|uri|". The
        // values come with a length, and a command that is set again replaces the earlier one.
        calls->set_properties.callback = [](SmsConn, SmPointer, int count, SmProp **properties) {
            for (int i = 0; i < count; ++i)
                if (!strcmp(properties[i]->name, SmRestartCommand)) {
                    restart.clear();
                    for (int v = 0; v < properties[i]->num_vals; ++v)
                        restart.append(static_cast<char *>(properties[i]->vals[v].value),
                                       size_t(properties[i]->vals[v].length)) += '|';
                }
        };
        calls->save_yourself_request.callback = [](SmsConn, SmPointer, int, Bool, int, Bool, Bool) {};
        calls->save_yourself_phase2_request.callback = [](SmsConn, SmPointer) {};
        calls->close_connection.callback = [](SmsConn, SmPointer, int, char **) {};
        calls->delete_properties.callback = [](SmsConn, SmPointer, int, char **) {};
        calls->get_properties.callback = [](SmsConn, SmPointer) {};
        return 1;
    }
    static inline std::string restart;
};
} // namespace

static Workbook *open_window()
{
    Workbook *wb = workbook_new_with_sheets(1);
    workbook_control_gui_new(nullptr, wb);
    return wb;
}

// One workbook has a file and no changes, the other has changes and no file. The second causes the
// question; the restart command names just the first.
TEST(Session, AsksBeforeALogoutAndEndsWithIt)
{
    core_start();
    ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
    for (const bool leaves : {true, false}) {
        Workbook *saved = open_window();
        workbook_set_uri(saved, "file:///c.quadrel");
        saved->file_format_level = FILE_FL_AUTO;
        workbook_set_dirty(open_window(), true);
        answer_next(leaves ? GTK_RESPONSE_NO : GTK_RESPONSE_CANCEL);
        SessionManager manager; // it ends its client in any case
        qdl_session_init("quadrel");
        run_until([] { return qdl_app_workbook_list().empty(); });
        EXPECT_EQ(manager.line(), leaves ? "log out" : "stay");
        EXPECT_EQ(manager.line(), "restart quadrel|file:///c.quadrel|");
        EXPECT_TRUE(qdl_app_workbook_list().empty());
    }
}
