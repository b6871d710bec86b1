// Starts the sound daemon `esd` at a raised priority, with this program's own arguments. Installed set-user-id root,
// which the priority needs; the daemon runs as the calling user.

#include <cerrno>
#include <cstdio>
#include <string>
#include <sys/resource.h>
#include <unistd.h>

// Only installed daemons get a priority that the caller could not have given: his search path doesn't count.
static void execute_installed(const char *program, char **arguments)
{
    for (const char *folder : {"/usr/local/bin/", "/usr/bin/", "/bin/"}) {
        execv((std::string(folder) + program).c_str(), arguments);
        if (errno != ENOENT)
            return;
    }
}

int main(int, char **argv)
{
    const uid_t user = getuid();
    const bool raised = geteuid() != user;

    setpriority(PRIO_PROCESS, 0, -19);
    if (setresuid(user, user, user) != 0) { // the saved id too, or the daemon could become root again
        perror("seteuid");
        return 1;
    }
    if (raised)
        execute_installed("esd", argv);
    else
        execvp("esd", argv);
    perror("esd");
    return 1;
}
