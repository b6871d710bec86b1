#include "systools/beamctl/infrared.h"

#include <fcntl.h>
#include <initializer_list>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

// The programs run as root for any user, so nothing of that user's environment reaches them.
static void run(std::initializer_list<const char *> command)
{
    char *arguments[4] = {};
    char **next = arguments;
    for (const char *argument : command)
        *next++ = const_cast<char *>(argument);
    char path[] = "PATH=/usr/sbin:/usr/bin:/sbin:/bin";
    char *const environment[] = {path, nullptr};

    pid_t child;
    if (posix_spawn(&child, arguments[0], nullptr, nullptr, arguments, environment) == 0)
        waitpid(child, nullptr, 0);
}

static void set_discovery(const char *file, bool on)
{
    const int discovery = open(file, O_WRONLY | O_TRUNC | O_CLOEXEC);
    if (discovery < 0)
        return;
    [[maybe_unused]] const ssize_t written = write(discovery, on ? "1\n" : "0\n", 2);
    close(discovery);
}

void infrared_switch(bool on, const InfraredPlaces &places)
{
    if (on) {
        run({places.attach, "pxa_ir"});
        run({places.interfaces, "irda0", "up"});
        set_discovery(places.discovery, true);
    } else {
        set_discovery(places.discovery, false);
        run({places.interfaces, "irda0", "down"});
    }
}
