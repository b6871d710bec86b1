// An X server of the test's own, for tests that change what all programs on a display share: the root window's
// properties, its selections, its pointer.

#pragma once

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// Starts the server and points DISPLAY at it; make it before anything opens a display.
class PrivateDisplay {
public:
    PrivateDisplay()
    {
        int number[2];
        if (pipe(number) != 0)
            abort();
        server = fork();
        if (server == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            dup2(number[1], 3);
            dup2(open("/dev/null", O_WRONLY), STDERR_FILENO); // it complains of every number that is taken
            execlp("Xvfb", "Xvfb", "-displayfd", "3", "-screen", "0", "1024x768x24", "-nolisten", "tcp", nullptr);
            _exit(1);
        }
        close(number[1]);
        std::string name = ":";
        for (char digit; read(number[0], &digit, 1) == 1 && digit != '\n';)
            name += digit;
        close(number[0]);
        setenv("DISPLAY", name.c_str(), 1);
    }
    ~PrivateDisplay()
    {
        kill(server, SIGTERM);
        waitpid(server, nullptr, 0);
    }
    PrivateDisplay(const PrivateDisplay &) = delete;

private:
    pid_t server;
};

// The same for the whole program: for tests whose workbooks, which outlive them, still speak to the display.
inline void use_private_display()
{
    static const PrivateDisplay display;
}
