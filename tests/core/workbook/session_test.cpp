/*
 * Plays a logout against a small session manager that runs in a forked child. The child listens
 * for a client, asks it to save itself, and writes what it learns as lines into a pipe; the parent
 * reads the address from the first line and the outcome from the next two. Meanwhile the test runs
 * the main loop, answers the questions about unsaved workbooks through its own callbacks, and
 * waits until the workbooks are gone.
 */
#include "core/workbook/application.h"
#include "core/workbook/session.h"
#include "support/recording_control.h"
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
            // Each line has to leave the buffer at once: the parent waits for it, and neither
            // SIGTERM nor _exit would write out what is left.
            setvbuf(out, nullptr, _IOLBF, 0);
            run();
            // _exit skips the exit handlers that the child inherited from the test program.
            _exit(0);
        }
        // With its own copy of the writing end closed, the parent gets an end of file when the
        // child dies, instead of waiting for ever.
        close(ends[1]);
        in = fdopen(ends[0], "r");
        // Reading the address waits until the child is listening, so a client that finds the
        // variable can connect.
        setenv("SESSION_MANAGER", line().c_str(), 1);
    }
    ~SessionManager()
    {
        unsetenv("SESSION_MANAGER");
        // The child may still be waiting for a client or a message, so it is stopped before it is
        // waited for.
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
        fclose(in);
    }
    std::string line()
    {
        char text[1000] = "";
        // The last character, the line break, is cut off. At the end of the pipe the result is
        // empty.
        return fgets(text, sizeof text, in) ? std::string(text, strlen(text) - 1) : "";
    }

private:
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
        // Any host is let in, so the client needs no authority file.
        for (int i = 0; i < count; ++i)
            IceSetHostBasedAuthProc(listeners[i], [](char *) { return 1; });
        // The address of the last listener is given out, and the connection is accepted on that
        // same one.
        fprintf(out, "%s\n", IceComposeNetworkIdList(1, &listeners[count - 1]));
        IceAcceptStatus status;
        IceConn ice = IceAcceptConnection(listeners[count - 1], &status);
        // Messages reach the callbacks from in here. The loop ends, and the child with it, when
        // the connection closes or fails.
        while (IceProcessMessages(ice, nullptr, nullptr) == IceProcessMessagesSuccess) {
        }
    }

    // The mask tells the library which callbacks are filled in, so the two have to match. Those
    // the test doesn't need get empty bodies.
    static Status accept(SmsConn, SmPointer, unsigned long *mask, SmsCallbacks *calls, char **)
    {
        *mask = SmsRegisterClientProcMask | SmsInteractRequestProcMask | SmsInteractDoneProcMask |
                SmsSaveYourselfRequestProcMask | SmsSaveYourselfP2RequestProcMask | SmsSaveYourselfDoneProcMask |
                SmsCloseConnectionProcMask | SmsSetPropertiesProcMask | SmsDeletePropertiesProcMask |
                SmsGetPropertiesProcMask;
        calls->register_client.callback = [](SmsConn sms, SmPointer, char *) -> Status {
            SmsRegisterClientReply(sms, SmsGenerateClientID(sms));
            // The first true announces a shutdown, and any interaction is allowed, so the client
            // may ask its questions.
            SmsSaveYourself(sms, SmSaveBoth, true, SmInteractStyleAny, false);
            return 1;
        };
        // There is one client, so its turn to ask comes at once.
        calls->interact_request.callback = [](SmsConn sms, SmPointer, int) { SmsInteract(sms); };
        calls->interact_done.callback = [](SmsConn, SmPointer, Bool cancel) {
            fprintf(out, "%s\n", cancel ? "stay" : "log out");
        };
        // The client is told to end even if the logout was cancelled, so the workbooks go away in
        // the "stay" case too.
        calls->save_yourself_done.callback = [](SmsConn sms, SmPointer, Bool) {
            fprintf(out, "restart %s\n", restart.c_str());
            SmsDie(sms);
        };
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

// The callbacks capture nothing, so questions and answers pass through these two.
static std::vector<std::string> questions;
static std::vector<SessionAnswer> answers;

TEST(Session, AsksAboutUnsavedWorkbooksAtLogout)
{
    core_start();
    qdl_session_set_windows({
        [](const WorkbookControl *) { return true; },
        [](WorkbookControl *) {},
        [](WorkbookControl *, const char *question, const char *, bool offer_none) {
            questions.push_back(question + std::string(offer_none ? " or none" : ""));
            // Each question uses up one answer, so a case must bring at least as many as are
            // asked.
            const SessionAnswer answer = answers.front();
            answers.erase(answers.begin());
            return answer;
        },
        [](WorkbookControl *wbc) {
            workbook_set_dirty(wb_control_workbook(wbc), false);
            return true;
        },
    });
    // Workbooks a and b are changed and c is not. Saving a leads on to b, which makes two
    // questions, while the other answers settle everything with the first.
    const struct {
        std::vector<SessionAnswer> answers;
        size_t asked;
        const char *result;
    } cases[] = {
        {{SESSION_DO_NOT_SAVE_ANY}, 1, "log out"},
        {{SESSION_SAVE, SESSION_DO_NOT_SAVE}, 2, "log out"},
        {{SESSION_DO_NOT_LOG_OUT}, 1, "stay"},
    };
    for (const auto &c : cases) {
        // The newest workbook comes first.
        Workbook *books[3];
        for (const char *name : {"file:///c.quadrel", "file:///b.quadrel", "file:///a.quadrel"}) {
            Workbook *wb = books[*(name + 8) - 'a'] = workbook_new_with_sheets(1);
            wb_view_attach_control(workbook_view_new(wb), recording_control_new());
            workbook_set_uri(wb, name);
            workbook_set_dirty(wb, *(name + 8) != 'c');
        }
        // Of the three workbooks c alone gets this level, and it is the one that the restart
        // command names.
        books[2]->file_format_level = FILE_FL_AUTO;
        questions.clear();
        answers = c.answers;

        // The manager sets SESSION_MANAGER, so it must exist before the session is started.
        SessionManager manager;
        qdl_session_init("quadrel");
        const size_t others = qdl_app_workbook_list().size();
        // The connection is served by the main loop. Ten seconds are the limit if the workbooks
        // never go.
        for (gint64 end = g_get_monotonic_time() + 10 * G_USEC_PER_SEC;
             qdl_app_workbook_list().size() == others && g_get_monotonic_time() < end;)
            if (!g_main_context_iteration(nullptr, false))
                g_usleep(1000);
        EXPECT_EQ(manager.line(), c.result);
        EXPECT_EQ(manager.line(), "restart quadrel|file:///c.quadrel|");
        EXPECT_TRUE(qdl_app_workbook_list().empty());
        // A wrong count ends the test here, before the first question is read.
        ASSERT_EQ(questions.size(), c.asked);
        EXPECT_EQ(questions[0], "Save changes to workbook 'a.quadrel' before logging out? or none");
    }
    qdl_session_set_windows({});
}
