/*
 * Starts the built padrow in a child process with a home and display of its own, and rewrites its
 * launcher list before each SIGHUP. Its standard error goes to a file, where the name of a
 * launcher that isn't installed proves that the new list was read.
 */
#include "support/folders.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/scratch_folder.h"

#include <gtest/gtest.h>

// Each start of the program complains of the one launcher that isn't installed.
TEST(Padrow, ReadsTheLauncherListAgainOnAHangup)
{
    PrivateDisplay server;
    ScratchFolder home;
    home.write(".tvl/button-box.apps", "first\n");
    const pid_t padrow = fork();
    if (padrow == 0) {
        setenv("HOME", home.path.c_str(), 1);
        setenv("QUADREL_DATA_DIR", "/nowhere", 1); // it has pictures of its own
        dup2(open((home / "errors").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600), STDERR_FILENO);
        const std::string program = build_path("bin/padrow");
        execl(program.c_str(), program.c_str(), "-g", "+0+0", nullptr);
        // Reached only if execl() fails; it leaves without running the test program's own
        // clean-up.
        _exit(99);
    }
    const auto wait_for = [&](const char *launcher) {
        return run_until([&] { return home.read("errors").find(launcher) != std::string::npos; });
    };
    EXPECT_TRUE(wait_for("/first.desktop"));
    home.write(".tvl/button-box.apps", "second\n");
    kill(padrow, SIGHUP); // it may still be starting
    EXPECT_TRUE(wait_for("/second.desktop"));
    home.write(".tvl/button-box.apps", "third\n");
    kill(padrow, SIGHUP);
    EXPECT_TRUE(wait_for("/third.desktop"));
    // 0 means that the child is still running.
    EXPECT_EQ(waitpid(padrow, nullptr, WNOHANG), 0) << "it ended";
    kill(padrow, SIGTERM);
    waitpid(padrow, nullptr, 0);
}
