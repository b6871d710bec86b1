/*
 * Runs the real panel on a private X server, where the test plays both the other programs and the
 * window manager. Windows are made and announced over a second connection, xdotool moves the
 * pointer, and the tests compare the labels on the slots or the messages that the panel sends. The
 * desktop is shared and outlives each test, while the panel is new each time. The panel works at
 * its own pace, so results are waited for; where nothing should happen, a test waits a fixed time
 * and then looks.
 */
#include "panel/panel.h"
#include "support/folders.h"
#include "tests/panel/desktop.h"

#include <gtest/gtest.h>

namespace
{
class PanelTest : public testing::Test {
protected:
    // Runs before the panel member is destroyed. Left as it is, the redirection set by listen()
    // would keep the next test's panel from being shown.
    void TearDown() override
    {
        test_desktop().announce({});
        test_desktop().leave_alone();
    }

    void open()
    {
        ASSERT_TRUE(panel_load_icons());
        panel_open(panel, PANEL_WINDOW, "+0+0");
        // Has to come before listen(): from then on the server hands requests to show a window to
        // the test instead of obeying them.
        TestDesktop::wait_for([&] { return is_shown(); });
        test_desktop().listen();
    }

    bool is_shown() const
    {
        // Asks the server over the other programs' connection, so it counts what is on the screen,
        // not what the toolkit believes.
        XWindowAttributes attributes;
        return XGetWindowAttributes(test_desktop().others, GDK_WINDOW_XID(gtk_widget_get_window(panel.window)),
                                    &attributes) &&
               attributes.map_state == IsViewable;
    }

    void expect_labels(const char *expected) const
    {
        TestDesktop::wait_for([&] { return labels() == expected; });
        EXPECT_EQ(labels(), expected);
    }

    // What a person reads on the class slots.
    std::string labels() const
    {
        // Empty slots add nothing, so the text shows the order of the groups but not their
        // positions.
        std::string text;
        for (const ButtonGroup *group : panel.slots.class_slot)
            if (group)
                text += (text.empty() ? "" : " ") + reinterpret_cast<PanelButton *>(group->button.get())->label;
        return text;
    }

    // Points at a place of the box: 0 is Desk, 1 Docs, 2 the first slot.
    static std::string at(int place) { return "mousemove " + std::to_string(place * 64 + 30) + " 20 "; }

    Panel panel;
};
} // namespace

TEST_F(PanelTest, ShowsOnlyWindowsOfPrograms)
{
    TestDesktop &d = test_desktop();
    const Window plain = d.make_window("Plain", "plain"), dock = d.make_window("Dock"),
                 below = d.make_window("Desktop"), hidden = d.make_window("Hidden"),
                 unlisted = d.make_window("Unlisted"), transient = d.make_window("Dialog"),
                 nameless = d.make_window(nullptr), docs = d.make_window("Tvl-filemanager-docs"),
                 late = d.make_window("Late", "late"), short_lived = d.make_window("Short");
    d.set_property(dock, "_NET_WM_WINDOW_TYPE", {long(d.atom("_NET_WM_WINDOW_TYPE_DOCK"))}, XA_ATOM);
    d.set_property(below, "_NET_WM_WINDOW_TYPE", {long(d.atom("_NET_WM_WINDOW_TYPE_DESKTOP"))}, XA_ATOM);
    // A property of this very name keeps the window out, unlike the state of the same name that
    // plain gets below.
    d.set_property(hidden, "_NET_WM_STATE_HIDDEN", {1});
    d.set_property(unlisted, "_NET_WM_SKIP_PAGER", {1});
    d.set_property(plain, "_NET_WM_STATE", {long(d.atom("_NET_WM_STATE_HIDDEN"))}, XA_ATOM); // minimised: it stays
    XSetTransientForHint(d.others, transient, plain);
    // The last number belongs to no window, as when one closes just after the list was sent.
    const std::vector<Window> first = {plain, dock, below, hidden, unlisted, transient, nameless, docs, None + 12345};
    d.announce(first);
    open();
    EXPECT_EQ(labels(), "plain");

    d.announce({plain, short_lived, late});
    TestDesktop::wait(50); // less than new windows are given to settle
    d.announce({plain, late});
    expect_labels("plain late");
    TestDesktop::wait(100);
    expect_labels("plain late");
    d.announce({late});
    expect_labels("late");
}

TEST_F(PanelTest, AButtonSaysWhatItsFirstWindowShowsNow)
{
    TestDesktop &d = test_desktop();
    const Window letter = d.make_window("Edit", "untitled"), invoice = d.make_window("Edit", "invoice");
    d.announce({letter, invoice});
    open();
    expect_labels("untitled");
    XStoreName(d.others, letter, "letter");
    // Xlib keeps the request in its buffer until it is flushed, and nothing else here would do
    // that.
    XFlush(d.others);
    expect_labels("letter");
    d.announce({invoice});
    expect_labels("invoice");
}

// Three Edit windows share the first slot, the fourth window is of another class. With 2 active
// the click raises 3, with 3 it goes round to 1, and with Mail active it begins at 1.
TEST_F(PanelTest, AClickRaisesTheWindowBehindTheActiveOne)
{
    TestDesktop &d = test_desktop();
    d.announce({d.make_window("Edit"), d.make_window("Edit"), d.make_window("Edit"), d.make_window("Mail")});
    open();
    struct {
        int active;
        const char *message;
    } const cases[] = {{2, "_NET_ACTIVE_WINDOW 3 0"}, {3, "_NET_ACTIVE_WINDOW 1 0"}, {4, "_NET_ACTIVE_WINDOW 1 0"}};
    for (const auto &c : cases) {
        d.set_property(d.root(), "_NET_ACTIVE_WINDOW", {long(d.clients[c.active - 1])}, XA_WINDOW);
        d.pointer(at(2) + "click 1");
        EXPECT_EQ(d.next_messages(), c.message) << "with window " << c.active << " active";
    }
    d.pointer(at(2) + "click 3");
    TestDesktop::wait(50);
    EXPECT_EQ(d.messages(), "") << "only the first button counts";
    for (int place : {0, 2})
        d.pointer(at(place) + "mousedown 1 mousemove 600 400 mouseup 1");
    TestDesktop::wait(50);
    EXPECT_EQ(d.messages(), "") << "who slides off a button doesn't mean it";
}

TEST_F(PanelTest, HoldingAButtonListsItsWindows)
{
    TestDesktop &d = test_desktop();
    d.announce({d.make_window("Edit", "one"), d.make_window("Edit", "two")});
    open();
    d.pointer(at(2) + "mousedown 1");
    TestDesktop::wait_for([&] { return panel.menu && gtk_widget_get_mapped(panel.menu.get()); });
    TestDesktop::wait(100);
    d.messages();                            // the menu's own
    d.pointer("mousemove 150 90 mouseup 1"); // the second row
    EXPECT_EQ(d.next_messages(), "_NET_ACTIVE_WINDOW 2 0");
    EXPECT_FALSE(gtk_widget_get_mapped(panel.menu.get()));

    // A pen is lifted before it chooses.
    d.pointer(at(2) + "mousedown 1");
    // Long enough for the menu to open under the unmoved pointer; letting go there leaves it open,
    // and a click then chooses.
    TestDesktop::wait(700);
    d.pointer("mouseup 1");
    TestDesktop::wait(100);
    EXPECT_TRUE(gtk_widget_get_mapped(panel.menu.get()));
    d.messages();
    d.pointer("mousemove 150 90 click 1");
    EXPECT_EQ(d.next_messages(), "_NET_ACTIVE_WINDOW 2 0");
}

TEST_F(PanelTest, SurvivesTheEndOfAWindowWhoseButtonIsHeld)
{
    TestDesktop &d = test_desktop();
    open();
    for (int closed_after : {100, 500}) { // before the menu comes, and while it is there
        d.announce({d.make_window("Edit", "edit")});
        expect_labels("edit");
        d.pointer(at(2) + "mousedown 1");
        TestDesktop::wait(closed_after);
        d.announce({});
        expect_labels("");
        // Together with the 100 above this passes the moment when the menu would have come.
        TestDesktop::wait(400);
        d.pointer("mouseup 1");
        TestDesktop::wait(50);
        d.pointer("mousemove 800 600 click 1");
        TestDesktop::wait(50);
    }
    d.messages();
    d.pointer(at(0) + "click 1");
    EXPECT_EQ(d.next_messages(), "_NET_SHOWING_DESKTOP root 1") << "the box still answers";
}

TEST_F(PanelTest, DeskSwapsADesktopThatIsShownAlready)
{
    TestDesktop &d = test_desktop();
    open();
    d.set_property(d.root(), "_NET_SHOWING_DESKTOP", {1});
    d.pointer(at(0) + "click 1");
    const std::string messages = d.next_messages();
    // TearDown() doesn't reset this property, and the next test shares the root window.
    d.set_property(d.root(), "_NET_SHOWING_DESKTOP", {0});
    EXPECT_EQ(messages, "_KETRAN_DESKTOP_SWIZZLE none 1, _NET_SHOWING_DESKTOP root 1");
}

TEST_F(PanelTest, ALauncherStartsItsProgramOnce)
{
    TestDesktop &d = test_desktop();
    // Notes its arguments, its process number and the signals it was started with as ignored, then
    // becomes sleep under the same number.
    d.files.write_script("bin/jot", "echo \"$* $$ $(grep SigIgn /proc/self/status)\" >>" + (d.files / "started") +
                                        "\nexec sleep 20");
    // "missing" has no description and "unpictured" no icon file, so neither gets a slot. Both
    // descriptions below say Jot, so a second slot would read "Jot Jot".
    d.files.write("home/.tvl/button-box.apps", "missing\n\nunpictured\njot");
    const std::string entry = "[Desktop Entry]\nType=Application\nName=Jot\nExec=jot --new %U \"two words\"\nIcon=";
    d.files.write("usr/share/applications/jot.desktop", entry + "jot\n");
    d.files.write("usr/share/applications/unpictured.desktop", entry + "no-such-picture\n");
    std::filesystem::create_directories(d.files / "usr/share/pixmaps");
    std::filesystem::copy_file(source_path("data/icons/padrow/docs.png"), d.files / "usr/share/pixmaps/jot.png");
    // Ignored signals are inherited by started programs, so the panel has to undo this for its
    // children.
    signal(SIGCHLD, SIG_IGN);
    open();
    EXPECT_EQ(labels(), "Jot");

    // Held without windows: the menu is empty, and letting go starts the program.
    d.pointer(at(2) + "mousedown 1");
    TestDesktop::wait(600);
    EXPECT_FALSE(std::filesystem::exists(d.files / "started"));
    d.pointer("mouseup 1");
    // Waits for the whole line, as the file exists before the text is in it.
    TestDesktop::wait_for([&] { return d.files.read("started").ends_with('\n'); });
    d.pointer(at(2) + "click 1"); // it is starting already
    TestDesktop::wait(200);
    const std::string started = d.files.read("started");
    // The %U is gone and so are the quotes. These 16 characters come before the process number,
    // which is read below from there.
    EXPECT_EQ(started.substr(0, 16), "--new two words ");
    EXPECT_EQ(std::count(started.begin(), started.end(), '\n'), 1) << started;
    // After the tab comes a hexadecimal mask in which bit n - 1 stands for signal n: SIGCHLD,
    // commonly 17 on Linux, is 0x10000.
    const unsigned long ignored = std::stoul(started.substr(started.find('\t') + 1), nullptr, 16);
    EXPECT_FALSE(ignored & 1ul << (SIGCHLD - 1)) << "it couldn't wait for its own programs";
    signal(SIGCHLD, SIG_DFL);

    // Its window belongs to the launcher, although the process has become another program since.
    const int process = std::stoi(started.substr(16));
    const Window window = d.make_window("Jotter", "note");
    d.set_property(window, "_NET_WM_PID", {process});
    d.announce({window});
    // The label is "Jot" before and after, so the wait goes by the windows.
    TestDesktop::wait_for([&] { return !panel.slots.windows.empty(); });
    EXPECT_EQ(labels(), "Jot");
    d.messages();
    d.pointer(at(2) + "click 1");
    EXPECT_EQ(d.next_messages(), "_NET_ACTIVE_WINDOW 1 0");
    kill(process, SIGTERM);
}

TEST_F(PanelTest, ALauncherHoldsWindowsOfTheClassThatItsDescriptionNames)
{
    TestDesktop &d = test_desktop();
    d.files.write("home/.tvl/button-box.apps", "office");
    d.files.write("usr/share/applications/office.desktop",
                  "[Desktop Entry]\nType=Application\nName=Office\nExec=office\nStartupWMClass=office-calc\nIcon=" +
                      source_path("data/icons/padrow/docs.png") + "\n");
    const Window window = d.make_window("office", "sheet"); // its script started the program that shows it
    d.announce({window});
    open();
    // Class "office" isn't the one described, though the command has that name, so the window
    // first gets a slot of its own.
    EXPECT_EQ(labels(), "Office sheet");
    char calc[] = "office-calc";
    XClassHint hint{calc, calc};
    XSetClassHint(d.others, window, &hint); // now that it has loaded a document
    XFlush(d.others);
    expect_labels("Office");
}

// A tray shows a window as it is at the moment of the request.
TEST_F(PanelTest, AsksToBeDockedOnceItHasItsSize)
{
    TestDesktop &d = test_desktop();
    const Window tray = d.make_window("Tray");
    XSetSelectionOwner(d.others, d.atom("_NET_SYSTEM_TRAY_S0"), tray, CurrentTime);
    XSelectInput(d.others, d.root(), SubstructureNotifyMask);
    d.messages();
    ASSERT_TRUE(panel_load_icons());
    panel_open(panel, PANEL_DOCKED, nullptr);

    std::map<Window, int> widths;
    Window docked = None;
    TestDesktop::wait_for([&] {
        // Stops at the request: events come in the order in which they happened, so a later change
        // of size isn't counted.
        while (!docked && XPending(d.others)) {
            XEvent event;
            XNextEvent(d.others, &event);
            if (event.type == CreateNotify)
                widths[event.xcreatewindow.window] = event.xcreatewindow.width;
            else if (event.type == ConfigureNotify)
                widths[event.xconfigure.window] = event.xconfigure.width;
            else if (event.type == ClientMessage && event.xclient.window == tray)
                docked = event.xclient.data.l[2];
        }
        return docked != None;
    });
    // Nine places of 64 pixels: Desk, Docs and seven slots.
    EXPECT_EQ(widths[docked], 576);
    // Gives the selection up, so that later panels find no tray.
    XSetSelectionOwner(d.others, d.atom("_NET_SYSTEM_TRAY_S0"), None, CurrentTime);
}
