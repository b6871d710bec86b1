/*
 * Runs the built beamctl, esdwrap and mailstatus as child processes and checks what they print,
 * return and publish; infrared_switch is called directly. run_tool forks, collects the child's
 * output through a pipe until it closes, then reaps the child. Scripts and links in a scratch
 * folder take the place of programs the tools would start, and PATH, set in the test process and
 * inherited across fork, leads the tools to them. The mailstatus tests leave the tool running and
 * wait for changes of a property on the root window of a private display.
 */
#include "support/folders.h"
#include "support/private_display.h"
#include "support/scratch_folder.h"
#include "systools/beamctl/infrared.h"

#include <gtest/gtest.h>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <chrono>
#include <fcntl.h>
#include <thread>

namespace
{
struct Ended {
    int status;
    std::string output; // standard output and standard error, as they came
};
} // namespace

// Runs a built tool. `prepare` runs in the child first, before the tool starts.
static Ended run_tool(const char *name, std::vector<std::string> arguments, void (*prepare)() = nullptr)
{
    int ends[2];
    // Close-on-exec applies to the two original descriptors but not to the copies that dup2 makes,
    // so the tool keeps the pipe only as its standard output and standard error.
    if (pipe2(ends, O_CLOEXEC) != 0)
        abort();
    const std::string program = build_path("bin/") + name;
    std::vector<char *> vector;
    for (std::string &argument : arguments)
        vector.push_back(argument.data());
    vector.push_back(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        dup2(ends[1], STDOUT_FILENO);
        dup2(ends[1], STDERR_FILENO);
        if (prepare)
            prepare();
        execv(program.c_str(), vector.data());
        // 99 marks a failed exec. _exit skips the exit handlers and the buffered output that the
        // child copied from the test process.
        _exit(99);
    }
    // While the parent held its own write end, read would never report the end of the output.
    close(ends[1]);
    Ended ended{0, {}};
    char text[4096];
    // Reading comes before waiting, since a tool that fills the pipe blocks until somebody empties
    // it and would never exit.
    for (ssize_t count; (count = read(ends[0], text, sizeof text)) > 0;)
        ended.output.append(text, count);
    close(ends[0]);
    waitpid(child, &ended.status, 0);
    ended.status = WEXITSTATUS(ended.status);
    return ended;
}

TEST(Beamctl, RefusesAnythingButOnAndOff)
{
    for (const std::vector<std::string> &arguments :
         {std::vector<std::string>{"beamctl"}, {"beamctl", "ON"}, {"beamctl", "on", "off"}, {"beamctl", ""}}) {
        const Ended ended = run_tool("beamctl", arguments);
        EXPECT_EQ(ended.status, 255);
        EXPECT_EQ(ended.output, "Usage: beamctl [on/off]\n\n");
    }
}

TEST(Beamctl, TakesItsStepsInOrderWithACleanEnvironment)
{
    ScratchFolder folder;
    const std::string log = folder / "log", discovery = folder.write("discovery", "?\n");
    const std::string step = "echo \"$(basename $0) $* discovery $(cat " + discovery + ") ${SECRET-clean}\" >>" + log;
    const std::string attach = folder.write_script("irattach", step);
    const std::string interfaces = folder.write_script("ifconfig", step + "\nexit 1");
    setenv("SECRET", "leaked", 1);

    infrared_switch(true, {attach.c_str(), interfaces.c_str(), discovery.c_str()});
    EXPECT_EQ(folder.read("discovery"), "1\n");
    infrared_switch(false, {attach.c_str(), interfaces.c_str(), discovery.c_str()});
    EXPECT_EQ(folder.read("discovery"), "0\n");
    // Switching on runs both programs before the file changes from ? to 1, even though ifconfig
    // fails here; switching off writes 0 before ifconfig runs.
    EXPECT_EQ(folder.read("log"), "irattach pxa_ir discovery ? clean\n"
                                  "ifconfig irda0 up discovery ? clean\n"
                                  "ifconfig irda0 down discovery 0 clean\n");

    infrared_switch(true, {attach.c_str(), interfaces.c_str(), (folder / "missing").c_str()});
    EXPECT_FALSE(std::filesystem::exists(folder / "missing"));
}

static void put_on_path(const ScratchFolder &folder)
{
    setenv("PATH", (folder.path.string() + ":/usr/bin:/bin").c_str(), 1);
}

TEST(Esdwrap, HandsItsWholeArgumentVectorToTheDaemon)
{
    ScratchFolder folder;
    put_on_path(folder);
    // `cat` names itself and each argument in its complaints.
    std::filesystem::create_symlink("/bin/cat", folder / "esd");
    const Ended ended = run_tool("esdwrap", {"foo", "/-x", "/a b"});
    EXPECT_EQ(ended.output, "foo: /-x: No such file or directory\nfoo: '/a b': No such file or directory\n");
}

TEST(Esdwrap, RaisesThePriorityWhereItMay)
{
    ScratchFolder folder;
    put_on_path(folder);
    std::filesystem::create_symlink("/usr/bin/nice", folder / "esd");
    std::string allowed;
    // The shell tries the same raise and its nice prints what came of it, so the expected number
    // is right with or without the privilege.
    FILE *nice = popen("renice -n -19 $$ >/dev/null 2>&1; nice", "r");
    for (int c; (c = fgetc(nice)) != EOF;)
        allowed += char(c);
    pclose(nice);
    EXPECT_EQ(run_tool("esdwrap", {"esdwrap"}).output, allowed);
}

TEST(Esdwrap, ReportsAMissingDaemon)
{
    ScratchFolder folder;
    setenv("PATH", folder.path.c_str(), 1);
    const Ended ended = run_tool("esdwrap", {"esdwrap"});
    EXPECT_EQ(ended.status, 1);
    EXPECT_EQ(ended.output, "esd: No such file or directory\n");
}

TEST(Esdwrap, RaisesNoProgramOfTheCallers)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can start a program as the set-user-id bit does";
    ScratchFolder folder;
    std::filesystem::permissions(folder.path, std::filesystem::perms(0755));
    put_on_path(folder);
    folder.write_script("esd", "echo mine");
    // Real user 65534 with effective and saved user 0 is the state in which a set-user-id root
    // program starts. It is set after the fork, so the test process stays root.
    const Ended ended = run_tool("esdwrap", {"esdwrap"}, [] {
        if (setresuid(65534, 0, 0) != 0)
            _exit(98);
    });
    EXPECT_EQ(ended.output, "esd: No such file or directory\n");
}

namespace
{
// `mailstatus` on a display of its own, with a mail client whose answer the test writes.
class Mailstatus : public testing::Test {
protected:
    Mailstatus()
    {
        put_on_path(folder);
        display = XOpenDisplay(nullptr);
        XSelectInput(display, DefaultRootWindow(display), PropertyChangeMask);
        XSync(display, False); // before the tool can publish anything
    }
    ~Mailstatus() override
    {
        kill(tool, SIGTERM);
        waitpid(tool, nullptr, 0);
        XCloseDisplay(display);
    }

    void start()
    {
        tool = fork();
        if (tool == 0) {
            execl(build_path("bin/mailstatus").c_str(), "mailstatus", nullptr);
            _exit(99);
        }
    }

    // The property's items once it is written again; nothing when that takes too long.
    std::string next_counts()
    {
        const Atom property = XInternAtom(display, "_TVL_MAIL_STATUS", False);
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (std::chrono::steady_clock::now() < end) {
            if (XPending(display) == 0) {
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
                continue;
            }
            XEvent event;
            XNextEvent(display, &event);
            if (event.type == PropertyNotify && event.xproperty.atom == property)
                return counts(property);
        }
        return "";
    }

    // Tells every program on the display that the pointer's buttons have changed.
    void wake()
    {
        unsigned char buttons[16];
        const int count = XGetPointerMapping(display, buttons, sizeof buttons);
        // Each call swaps the first two buttons again, and the server tells all clients of the new
        // mapping. The count must be the one that was read, or the server rejects the request.
        std::swap(buttons[0], buttons[1]);
        XSetPointerMapping(display, buttons, count);
        XFlush(display);
    }

    PrivateDisplay server;
    ScratchFolder folder;

private:
    std::string counts(Atom property)
    {
        Atom type;
        int format;
        unsigned long items, left;
        unsigned char *data = nullptr;
        // The length is counted in 32-bit units, yet Xlib delivers items of format 32 as an array
        // of long, hence the cast below.
        XGetWindowProperty(display, DefaultRootWindow(display), property, 0, 10, False, AnyPropertyType, &type, &format,
                           &items, &left, &data);
        std::string text = type == XA_INTEGER ? "INTEGER" : "another type";
        for (unsigned long i = 0; i < items; i++)
            text += " " + std::to_string(reinterpret_cast<long *>(data)[i]);
        XFree(data);
        return text;
    }

    Display *display;
    pid_t tool = 0;
};
} // namespace

TEST_F(Mailstatus, EndsAllOfAClientThatHangs)
{
    // The script and its sleep both ignore TERM, since an ignored signal stays ignored across
    // exec. The script then dies of ALRM while the sleep lives on, so ending the script alone
    // isn't enough.
    folder.write_script("balsa", "trap '' TERM\nsleep 300 &\necho $! >" + (folder / "real") +
                                     "\nkill -ALRM $$"); // as its time is over
    start();
    EXPECT_EQ(next_counts(), "INTEGER -1 -1");
    const pid_t real = atoi(folder.read("real").c_str());
    ASSERT_GT(real, 0);
    const auto is_there = [&] { // nobody may have reaped it
        std::string state;
        // The third field of stat is the state, and Z is a dead process not yet reaped. If the
        // file is gone, state stays empty.
        std::ifstream("/proc/" + std::to_string(real) + "/stat") >> state >> state >> state;
        return !state.empty() && state != "Z";
    };
    for (int i = 0; i < 400 && is_there(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_FALSE(is_there());
}

TEST_F(Mailstatus, PublishesWhatTheMailClientAnswers)
{
    // A missing number becomes -1, and a failing exit discards both. The 300000 bytes exceed what
    // a pipe usually holds, and the background sleep keeps the output open for 30 seconds, longer
    // than next_counts waits. In the last case alarm(0) returns the seconds left on an alarm that
    // survived exec.
    struct {
        const char *client, *counts;
    } const cases[] = {
        {"echo Unread: 3 Unsent: 0", "INTEGER 3 0"},
        {"echo Unread: 3", "INTEGER 3 -1"},
        {"echo Unread: 3 Unsent: 4; exit 1", "INTEGER -1 -1"},
        {"echo no mail here", "INTEGER -1 -1"},
        {"test \"$*\" = -s && echo Unread: 5 Unsent: 6 && head -c 300000 /dev/zero", "INTEGER 5 6"},
        {"echo Unread: 7 Unsent: 8; sleep 30 &", "INTEGER 7 8"},
        {"exec >&-; sleep 0.1", "INTEGER -1 -1"},
        {"exec perl -e 'print \"Unread: \", alarm(0), \" Unsent: 0\"'",
         "INTEGER 180 0"}, // the time after which it ends
    };
    // Each poll adds one byte to the file, so its size at the end is the number of polls.
    const std::string count_polls = "echo >>" + (folder / "polls") + "\n";
    for (const auto &c : cases) {
        SCOPED_TRACE(c.client);
        folder.write_script("balsa", count_polls + c.client);
        if (&c == cases)
            start();
        else
            wake();
        EXPECT_EQ(next_counts(), c.counts);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_EQ(folder.read("polls").size(), std::size(cases)) << "it woke itself";
}
