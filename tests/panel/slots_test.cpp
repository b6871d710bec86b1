/*
 * Checks without a display which slot a window or launcher gets. after() replays a line of steps
 * on an empty Slots and writes down the holders of the slots, "_" for a free one, then the
 * overflow; a table gives steps and expected texts. The second test adds windows one at a time and
 * looks at the slot number of their group.
 */
#include "panel/slots.h"

#include <gtest/gtest.h>

#include <sstream>

// Takes steps written as words and tells who holds which slot. "L5" makes five launchers of the classes l1 to l5, "+A"
// opens a window of class A, "-A" closes the oldest one of that class. "N5" is a screen with room for five slots.
static std::string after(const char *steps)
{
    Slots slots;
    gulong next = 1;
    std::istringstream words(steps);
    for (std::string word; words >> word;) {
        const std::string name = word.substr(1);
        if (word[0] == 'N') {
            slots.count = std::stoi(name);
        } else if (word[0] == 'L') {
            for (int i = 1; i <= std::stoi(name); i++) {
                ButtonGroup launcher;
                launcher.wm_class = "l" + std::to_string(i);
                slots_add_launcher(slots, std::move(launcher));
            }
        } else if (word[0] == '+') {
            WindowRecord window;
            // Each window is its own leader, so only the class can bring two together here.
            window.xid = window.leader = next++;
            window.wm_class = name;
            slots_add_window(slots, std::move(window));
        } else {
            for (const auto &window : slots.windows)
                if (window->wm_class == name) {
                    delete_window_record(slots, window->xid);
                    // Deleting changes the list that the loop runs over, so it has to stop here.
                    break;
                }
        }
    }
    std::string text;
    for (const ButtonGroup *group : slots.class_slot)
        text += group ? *group->wm_class + " " : "_ ";
    if (slots.other)
        text += "Other:";
    for (const ButtonGroup *group : slots.overflow)
        text += " " + *group->wm_class;
    return text;
}

TEST(Slots, FollowWindowsAsTheyComeAndGo)
{
    // Seven groups fit. The eighth turns the last slot into Other, and G moves from there into the
    // overflow behind H. When A closes, seven are left, H and G move up and Other goes. A launcher
    // keeps its place without windows, and of nine launchers the last two are dropped.
    struct {
        const char *steps, *slots;
    } const cases[] = {
        {"+A +B +A", "A B _ _ _ _ _ "},
        {"+A +B +C -A", "B C _ _ _ _ _ "},
        {"+A +B +A -A", "A B _ _ _ _ _ "},
        {"+A +B +C +D +E +F +G +H", "A B C D E F _ Other: H G"},
        {"+A +B +C +D +E +F +G +H +I", "A B C D E F _ Other: H G I"},
        {"+A +B +C +D +E +F +G +H -A", "B C D E F H G "},
        {"+A +B +C +D +E +F +G +H +I -C", "A B D E F H _ Other: G I"},
        {"+A +B +C +D +E +F +G +H -H", "A B C D E F G "},
        {"+A +B +C +D +E +F +G +H -G", "A B C D E F H "},
        {"L2 +A +l2 -l2 -A", "l1 l2 _ _ _ _ _ "},
        {"L9", "l1 l2 l3 l4 l5 l6 l7 "},
        {"L7 +X", "l1 l2 l3 l4 l5 l6 _ Other: X l7"},
        {"L7 +X +l7 -X", "l1 l2 l3 l4 l5 l6 l7 "},
        {"L7 +X +l7 -l7", "l1 l2 l3 l4 l5 l6 _ Other: X l7"},
        {"-A", "_ _ _ _ _ _ _ "},
        {"N5 L6", "l1 l2 l3 l4 _ _ _ Other: l6 l5"},
        {"N5 L6 +X -X", "l1 l2 l3 l4 _ _ _ Other: l6 l5"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(after(c.steps), c.slots) << c.steps;
}

TEST(Slots, AWindowJoinsItsClassThenItsProgramThenItsLeader)
{
    Slots slots;
    ButtonGroup launcher; // without a class
    launcher.exec = {"/usr/bin/edit"};
    slots_add_launcher(slots, std::move(launcher));
    const auto group_of = [&](gulong xid, gulong leader, const char *wm_class, std::vector<std::string> program) {
        WindowRecord window;
        window.xid = xid;
        window.leader = leader;
        window.wm_class = wm_class;
        window.program = std::move(program);
        slots_add_window(slots, std::move(window));
        return slots.windows.back()->group->slot;
    };
    EXPECT_EQ(group_of(1, 1, "Mail", {}), 1) << "an unknown program is not that of a launcher without a command";
    EXPECT_EQ(group_of(2, 2, "Edit", {"/usr/bin/edit", "notes.txt"}), 0);
    // The class Mail is known already and goes before the program, which is the launcher's.
    EXPECT_EQ(group_of(3, 3, "Mail", {"/usr/bin/edit"}), 1);
    // Class and program are new, so leader 1, the first Mail window, decides.
    EXPECT_EQ(group_of(4, 1, "Compose", {"/usr/bin/compose"}), 1);
    EXPECT_EQ(group_of(5, 5, "Clock", {}), 2);
    EXPECT_EQ(group_of(6, 6, "Calendar", {}), 3);
    // The same program as the launcher's, yet with these arguments it gets a slot of its own.
    EXPECT_EQ(group_of(7, 7, "Merge", {"/usr/bin/edit", "--merge"}), 4);
}
