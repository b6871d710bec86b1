// A small desktop for the panel's tests: an X server, a home, a system folder, and other programs' windows. There is no
// window manager; the test tells what one would.

#pragma once

#include "panel/tvl/desktop_file.h"
#include "support/folders.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/scratch_folder.h"

#include <gtk/gtkx.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <vector>

struct TestDesktop {
    ScratchFolder files; // home/ and, for everything else, the system's root
    PrivateDisplay server;
    Display *others; // the connection of the other programs
    std::vector<Window> clients;

    TestDesktop()
    {
        std::filesystem::create_directory(files / "home");
        setenv("HOME", (files / "home").c_str(), 1);
        setenv("PATH", ((files / "bin") + ":/usr/bin:/bin").c_str(), 1);
        setenv("QUADREL_DATA_DIR", source_path("data").c_str(), 1);
        tvl_root = files.path;
        gdk_set_allowed_backends("x11");
        gtk_init(nullptr, nullptr);
        others = XOpenDisplay(nullptr);
    }

    Window root() const { return DefaultRootWindow(others); }
    Atom atom(const char *name) const { return XInternAtom(others, name, False); }

    void set_property(Window window, const char *name, const std::vector<long> &items, Atom type = XA_CARDINAL) const
    {
        XChangeProperty(others, window, atom(name), type, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(items.data()), items.size());
        XSync(others, False);
    }

    Window make_window(const char *wm_class, const char *title = nullptr) const
    {
        const Window window = XCreateSimpleWindow(others, root(), 500, 500, 50, 50, 0, 0, 0);
        if (wm_class) {
            XClassHint hint{const_cast<char *>(wm_class), const_cast<char *>(wm_class)};
            XSetClassHint(others, window, &hint);
        }
        if (title)
            XStoreName(others, window, title);
        return window;
    }

    void announce(std::vector<Window> windows)
    {
        clients = std::move(windows);
        set_property(root(), "_NET_CLIENT_LIST", {clients.begin(), clients.end()}, XA_WINDOW);
    }

    // Lets the program under test run for a while.
    static void wait(int milliseconds) { run_for(milliseconds / 1000.0); }

    // Lets it run until something holds; not for ever.
    template <class Condition>
    static void wait_for(Condition holds)
    {
        run_until(holds);
    }

    void pointer(const std::string &steps) const { [[maybe_unused]] int status = system(("xdotool " + steps).c_str()); }

    // From now on the window manager's messages come here, and so does every request to show a window.
    void listen() const
    {
        XSelectInput(others, root(), SubstructureRedirectMask | PropertyChangeMask);
        XSync(others, True);
    }

    void leave_alone() const { XSelectInput(others, root(), NoEventMask); } // windows show at once again

    // What the program asks of the window manager next.
    std::string next_messages() const
    {
        std::string text;
        wait_for([&] { return !(text = messages()).empty(); });
        return text;
    }

    // What was asked of the window manager since the last call: "_NET_ACTIVE_WINDOW 2nd 0", the window by its number
    // among the clients.
    std::string messages() const
    {
        std::string text;
        XSync(others, False);
        while (XPending(others)) {
            XEvent event;
            XNextEvent(others, &event);
            if (event.type != ClientMessage)
                continue;
            char *name = XGetAtomName(others, event.xclient.message_type);
            const auto client = std::find(clients.begin(), clients.end(), event.xclient.window);
            text += (text.empty() ? "" : ", ") + std::string(name) + " " +
                    (event.xclient.window == root() ? "root"
                     : event.xclient.window         ? std::to_string(client - clients.begin() + 1)
                                                    : "none") +
                    " " + std::to_string(event.xclient.data.l[0]);
            XFree(name);
        }
        return text;
    }
};

// One for all tests of a program: the toolkit stays with the display and the home that it first saw.
inline TestDesktop &test_desktop()
{
    static TestDesktop desktop;
    return desktop;
}
