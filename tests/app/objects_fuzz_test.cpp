// Whatever people do with objects, in whatever order: the program lives, and undo leads back to where they began.

#include "app/app_window.h"
#include "core/command/cmd_object_raise.h"
#include "core/command/command.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/workbook.h"

#include <array>
#include <random>

// Fifty random steps are played, then every command left on the undo list is undone and the
// workbook must read as it did before the first step. The choices come from one generator, seeded
// with 1 unless the environment names another number.
TEST(Objects, SurviveWhateverPeopleDo)
{
    static const char *const kinds[] = {"CreateSlider",    "CreateCheckbox", "CreateLine", "CreateArrow",
                                        "CreateRectangle", "CreateEllipse",  "CreateLabel"};
    static const char *const actions[] = {
        "Undo",        "Redo",          "EditCopy",       "EditCut",           "EditPaste",
        "InsertRows",  "InsertColumns", "EditDeleteRows", "EditDeleteColumns", "ViewZoomIn",
        "ViewZoomOut", "RowHide",       "ColumnHide",     "EditDuplicateSheet"};
    static const guint keys[] = {GDK_KEY_Escape, GDK_KEY_Delete, GDK_KEY_Tab, GDK_KEY_Left, GDK_KEY_Down};
    const char *seed = g_getenv("QUADREL_FUZZ_SEED"); // another one: another order
    std::mt19937 random(seed ? unsigned(atoi(seed)) : 1);
    // Works for arrays, vectors and strings alike. The remainder is taken by the size, so an empty
    // collection would divide by zero; that is why the objects are checked before one is picked.
    const auto pick = [&](const auto &choices) { return choices[random() % std::size(choices)]; };
    const auto cell = [&] { return std::string(1, pick(std::string("ABCDE"))) + pick(std::string("123456789")); };

    AppWindow window("1 | 2\n3 | =A1\ntext");
    // A dialog that waits in a main loop of its own holds up the step that opened it. The timer
    // still fires in that inner loop and answers the dialog, so the step can go on.
    static constexpr auto close_messages = +[](void *) -> gboolean { // about what can't be done
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *window = windows.get(); window; window = window->next)
            if (GTK_IS_DIALOG(window->data) && gtk_widget_get_visible(GTK_WIDGET(window->data)))
                gtk_dialog_response(GTK_DIALOG(window->data), GTK_RESPONSE_CLOSE);
        return G_SOURCE_CONTINUE;
    };
    // Lives until the test ends, so dialogs that come up during the final undoing are answered as
    // well.
    const Timer timer(20, close_messages, nullptr);
    const std::string before = snapshot(window.book.wb);
    for (int i = 0; i < 50; ++i) {
        // No modifier is listed twice, so half of the draws have none, and Control and Shift get a
        // quarter each.
        const unsigned state = pick(std::array{0u, 0u, unsigned(GDK_CONTROL_MASK), unsigned(GDK_SHIFT_MASK)});
        // Asked for anew in each step, because a step such as duplicating the sheet may change
        // which one is current.
        const std::vector<SheetObject *> &objects = wb_control_cur_sheet(window.wbcg)->sheet_objects;
        // 0 creates an object, 1 runs an action, 2 and 3 drag between two cells, 4 presses a key
        // and 5 restacks an object, if there is one.
        const unsigned what = random() % 6;
        if (what < 2) {
            if (const char *name = what ? pick(actions) : pick(kinds); gtk_action_is_sensitive(window.action(name)))
                window.choose(name);
        } else if (what < 4) {
            const std::string from = cell(), to = cell();
            window.drag(from.c_str(), to.c_str(), state);
        } else if (what == 4) {
            window.key(pick(keys), state);
            window.settle();
        } else if (!objects.empty()) {
            cmd_object_raise(window.wbcg, {pick(objects)}, CmdObjectRaiseSelector(random() % 4));
        }
    }
    // Ends only because each undo takes a command off this list.
    while (!window.book.wb->undo_commands.empty())
        command_undo(window.wbcg);
    window.settle();
    EXPECT_EQ(snapshot(window.book.wb), before);
}
