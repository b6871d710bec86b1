// Asks the mail client for the numbers of unread and unsent messages and publishes them on the X root window, in the
// property _TVL_MAIL_STATUS: two integers, each -1 when it is not known.

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

static constexpr int seconds_between_polls = 180;

namespace
{
struct MailCounts {
    int unread = -1;
    int unsent = -1;
};
} // namespace

[[noreturn]] static void become_mail_client(int answer, int null)
{
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    dup2(answer, STDOUT_FILENO);
    dup2(null, STDERR_FILENO);
    dup2(null, STDIN_FILENO);
    setpgid(0, 0);
    alarm(seconds_between_polls); // ends a client that hangs, also when this program is gone
    execlp("balsa", "balsa", "-s", nullptr);
    perror("exec");
    _exit(1);
}

// Fills `text` with the first `size` bytes that come and drops the rest, so that the writer never has to wait. Returns
// when nothing more stands in the pipe.
static void drain(int pipe, char *text, size_t size, size_t &length)
{
    char rest[4096];
    for (;;) {
        const bool full = length == size;
        const ssize_t count = full ? read(pipe, rest, sizeof rest) : read(pipe, text + length, size - length);
        if (count > 0)
            length += full ? 0 : count;
        else if (count == 0 || errno != EINTR)
            return;
    }
}

// The client's end counts, not the end of its output: what it leaves running may hold the pipe open. SIGCHLD is
// blocked here except while ppoll sleeps, so that the client can't end unnoticed.
static int wait_for_client(pid_t client, int pipe, char *text, size_t size)
{
    sigset_t awake;
    sigprocmask(SIG_BLOCK, nullptr, &awake);
    sigdelset(&awake, SIGCHLD);

    size_t length = 0;
    int status = 0;
    pollfd output{pipe, POLLIN, 0};
    while (waitpid(client, &status, WNOHANG) == 0) {
        if (ppoll(&output, 1, nullptr, &awake) <= 0)
            continue;
        drain(pipe, text, size, length);
        if (output.revents & POLLHUP)
            output.fd = -1; // closed by the client, which may still run: only its end can wake us now
    }
    drain(pipe, text, size, length);
    if (WIFSIGNALED(status)) // a script leaves the real client behind, which hangs on and hears no other signal
        kill(-client, SIGKILL);
    text[length] = '\0';
    return status;
}

static MailCounts ask_mail_client(int null)
{
    MailCounts counts;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        perror("pipe");
        return counts;
    }
    const pid_t client = fork();
    if (client == 0)
        become_mail_client(ends[1], null);
    close(ends[1]);
    if (client < 0) {
        perror("fork");
    } else {
        fcntl(ends[0], F_SETFL, O_NONBLOCK);
        char answer[256];
        const int status = wait_for_client(client, ends[0], answer, sizeof answer - 1);
        if (status != 0)
            fprintf(stderr, "child exited status %d\n", status);
        else
            sscanf(answer, "Unread: %d Unsent: %d", &counts.unread, &counts.unsent);
    }
    close(ends[0]);
    return counts;
}

int main()
{
    Display *display = XOpenDisplay(nullptr);
    if (!display) {
        fprintf(stderr, "Unable to connect to X display\n");
        return 1;
    }
    const int null = open("/dev/null", O_RDWR | O_CLOEXEC);
    const Atom property = XInternAtom(display, "_TVL_MAIL_STATUS", False);

    struct sigaction noticed = {};
    noticed.sa_handler = [](int) {};
    sigaction(SIGCHLD, &noticed, nullptr);
    sigset_t child;
    sigemptyset(&child);
    sigaddset(&child, SIGCHLD);
    sigprocmask(SIG_BLOCK, &child, nullptr);

    for (;;) {
        const MailCounts counts = ask_mail_client(null);
        const long items[] = {counts.unread, counts.unsent}; // format 32 is passed as longs
        XChangeProperty(display, DefaultRootWindow(display), property, XA_INTEGER, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(items), 2);
        XFlush(display);

        // No event is asked for: those that come all the same, such as a changed pointer mapping, start the next poll.
        // XFlush may have read one already, and the connection then stays silent.
        pollfd connection{ConnectionNumber(display), POLLIN, 0};
        if (XEventsQueued(display, QueuedAlready) || poll(&connection, 1, seconds_between_polls * 1000) != 0)
            while (XPending(display)) {
                XEvent event;
                XNextEvent(display, &event);
            }
    }
}
