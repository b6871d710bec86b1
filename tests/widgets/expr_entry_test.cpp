// Typing formulas and picking ranges for them, with a grid that is only pretended.

#include "core/formula/range_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "support/area.h"
#include "support/main_loop.h"
#include "support/test_book.h"
#include "widgets/expr_entry.h"

#include <gtest/gtest.h>

// The type is registered once per process, as GObject refuses a second registration of the same
// name, and the static keeps it for later tests. It adds neither fields nor a class initializer to
// the sheet control, so the fixture fills in the sheet and workbook control by hand.
static GType grid_type()
{
    static const GType type =
        g_type_register_static_simple(sheet_control_get_type(), "TestGrid", sizeof(SheetControlClass), nullptr,
                                      sizeof(SheetControl), nullptr, GTypeFlags(0));
    return type;
}

// Static because the hook that returns it is a lambda without captures, which cannot reach the
// fixture. Null means that no dialog is attached, and the constructor puts it back to null for the
// next test.
static GtkWidget *guru;           // a dialog that is attached to the edit line
static std::string window_events; // what the entry asked of the window

class ExprEntry : public testing::Test {
protected:
    // The grid gets its sheet and workbook control before the entry is created with it as "scg",
    // and the hooks are in place before either exists. Tests that need other flags than the ones
    // set last here call flags() themselves.
    ExprEntry()
    {
        gtk_init(nullptr, nullptr);
        guru = nullptr;
        window_events.clear();
        expr_entry_window.wbcg_edit_get_guru = [](WorkbookControl *) { return guru; };
        expr_entry_window.scg_rangesel_stop = [](SheetControl *, bool) { window_events += "stop "; };
        grid = Ref(static_cast<SheetControl *>(g_object_new(grid_type(), nullptr)));
        grid->sheet = book.sheet();
        grid->wbc = book.wbc;
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gee = QDL_EXPR_ENTRY(g_object_new(qdl_expr_entry_get_type(), "scg", grid.get(), nullptr));
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(gee));
        gtk_widget_show_all(window);
        flags(QDL_EE_SHEET_OPTIONAL | QDL_EE_FORMULA_ONLY);
    }
    // The window takes the entry with it, and this happens while the hooks are still set, so
    // teardown can call them. Clearing the whole struct afterwards also removes hooks that a
    // single test added.
    ~ExprEntry() override
    {
        gtk_widget_destroy(window);
        expr_entry_window = {};
    }

    // With the full mask, flags left out of the argument are cleared and not kept, so a call names
    // the entire set.
    void flags(QdlExprEntryFlags flags) { qdl_expr_entry_set_flags(gee, flags, QDL_EE_MASK); }

    // A text with "|" where the cursor stands.
    void type(std::string text)
    {
        // find() counts bytes but GtkEditable counts characters. In "=ä1+$A$1|" the bar is at byte
        // 9, and the eight characters before it give position 8. Without a bar the position is -1,
        // which GTK takes as the end.
        const size_t cursor = text.find('|');
        if (cursor != text.npos)
            text.erase(cursor, 1);
        qdl_expr_entry_load_from_text(gee, text.c_str());
        gtk_editable_set_position(GTK_EDITABLE(gee->entry),
                                  cursor == text.npos ? -1 : int(g_utf8_strlen(text.c_str(), gssize(cursor))));
    }
    // The reverse of type(), turning the character position back into a byte offset. A cursor at
    // the end gets no bar, so "=A1|" typed in is shown as "=A1".
    std::string shown() const
    {
        std::string text = qdl_expr_entry_get_text(gee);
        const int cursor = gtk_editable_get_position(GTK_EDITABLE(gee->entry));
        if (cursor < g_utf8_strlen(text.c_str(), -1))
            text.insert(size_t(g_utf8_offset_to_pointer(text.c_str(), cursor) - text.c_str()), "|");
        return text;
    }

    // As the grid does when a range is dragged.
    bool pick(const char *place, const char *sheet = nullptr)
    {
        const Range range = area(place);
        // A refusal leaves before the text is touched.
        if (!qdl_expr_entry_can_rangesel(gee))
            return false;
        // The range at the cursor has to be found first, because that is the part the load then
        // replaces. The load sits between freeze and thaw, so listeners hear of it after the new
        // text is complete.
        qdl_expr_expr_find_range(gee);
        qdl_expr_entry_freeze(gee);
        qdl_expr_entry_load_from_range(gee, book.sheet(sheet), &range);
        qdl_expr_entry_thaw(gee);
        return true;
    }
    // "refused" means that the entry would not take a range at this cursor; the result of the load
    // itself is not looked at.
    std::string picked(const char *text, const char *place = "B2", const char *sheet = nullptr)
    {
        type(text);
        return pick(place, sheet) ? shown() : "refused";
    }
    bool press(guint key, unsigned state = 0)
    {
        GdkEvent *event = gdk_event_new(GDK_KEY_PRESS);
        // gdk_event_free() drops a reference to the window, so the event must own one.
        event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(gee->entry)));
        event->key.keyval = key;
        event->key.state = state;
        gdk_event_set_device(event, gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
        gboolean handled;
        // Emitting the signal directly needs neither focus nor a running main loop, and gives back
        // whether the entry used the key.
        g_signal_emit_by_name(gee->entry, "key-press-event", event, &handled);
        gdk_event_free(event);
        return handled;
    }

    // Declared before the grid and therefore destroyed after it, so the sheet that the grid points
    // to outlives the grid reference held here.
    TestBook book{"[Sheet1]\n1 | 2\n[Sheet2]\n3"};
    Ref<SheetControl> grid;
    GtkWidget *window;
    QdlExprEntry *gee;
};

TEST_F(ExprEntry, PickedRangesReplaceWhatStandsAtTheCursor)
{
    // A reference is replaced as a whole wherever the cursor is in it, along with its sheet name,
    // and its dollar signs pass to the new one: $A$1 becomes $B$2. A name or number gives way if
    // the cursor is before it, while a cursor behind "foo" or "19%" is refused, as are places
    // inside a string and texts without "=".
    static const struct {
        const char *text, *result;
    } cases[] = {
        {"=|", "=B2"},
        {"=A1|", "=B2"},
        {"=A1+|", "=A1+B2"},
        {"=SUM(A|1:C3)", "=SUM(B2|)"},
        {"=LOG10(A1|", "=LOG10(B2"},
        {"=SUM(|foo)", "=SUM(B2|)"},
        {"=|foo*2", "=B2|*2"},
        {"=|5+3", "=B2|+3"},
        {"|=A1", "=B2"},
        {"=ä1+$A$1|", "=ä1+$B$2"},
        {"=Sheet2!A1|", "=B2"},
        {"=SUM(C:C|)", "=SUM(B2|)"},
        {"=foo|", "refused"},
        {"=A1*19%|", "refused"},
        {"=A1+\n|", "=A1+\nB2"},
        {"=\"A1|\"", "refused"},
        {"=\"A (|", "refused"},
        {"A1|", "refused"},
        {"|", "refused"},
    };
    for (const auto &[text, result] : cases)
        EXPECT_EQ(picked(text), result) << text;
    // The sheet name may be left out for the entry's own sheet only, so a range from Sheet2
    // carries it.
    EXPECT_EQ(picked("=|", "B2:C3", "Sheet2"), "=Sheet2!B2:C3");
}

TEST_F(ExprEntry, DialogsGetRangesAsTheyWantThem)
{
    guru = window;
    // The flags are replaced on each call, so the four cases do not build on one another.
    const auto filled = [&](int flag) {
        flags(QdlExprEntryFlags(flag));
        return picked("|", "B2:C3");
    };
    EXPECT_EQ(filled(0x01), "Sheet1!B2:C3");
    EXPECT_EQ(filled(0x27), "$B$2:$C$3");
    EXPECT_EQ(filled(0x08), "Sheet1!B:C");
    EXPECT_EQ(filled(0x30), "2:3");

    // What the entry makes of a range can be asked for.
    Range range;
    Sheet *sheet;
    EXPECT_TRUE(qdl_expr_entry_get_rangesel(gee, &range, &sheet));
    // The last pick was written as whole rows, so B2:C3 has grown to all 256 columns, A to IV.
    EXPECT_STREQ(range_name(&range), "A2:IV3");
    EXPECT_EQ(sheet, book.sheet());
    EXPECT_TRUE(parse_range("B2:C3", &range));
    // The result says whether the entry's range differs from the one given: B2:C3 is widened to
    // A2:IV3, which gives true, while A2:IV3 stays as it is and gives false.
    EXPECT_TRUE(qdl_expr_entry_load_from_range(gee, sheet, &range));
    EXPECT_TRUE(parse_range("A2:IV3", &range));
    EXPECT_FALSE(qdl_expr_entry_load_from_range(gee, sheet, &range));

    flags(QDL_EE_SINGLE_RANGE | QDL_EE_SHEET_OPTIONAL);
    // With a single range the whole text is replaced, though the cursor stands in its middle, and
    // no "=" is needed.
    EXPECT_EQ(picked("A1:B|7"), "B2");
}

TEST_F(ExprEntry, AMergedRegionIsWrittenAsItsCorner)
{
    Range region;
    parse_range("A1:B2", &region);
    sheet_merge_add(book.sheet(), &region, false, nullptr);
    EXPECT_EQ(picked("=|", "A1:B2"), "=A1");
    EXPECT_EQ(picked("=SUM(|", "A1:B2", "Sheet2"), "=SUM(Sheet2!A1:B2"); // merged on the other sheet alone
    // A range larger than the merged region keeps both its corners.
    EXPECT_EQ(picked("=|", "A1:B3"), "=A1:B3");
}

TEST_F(ExprEntry, F4ChangesTheReferenceAtTheCursor)
{
    type("=A1+b2|*3");
    std::string forms;
    // There are four forms, so the fifth press arrives at the first one again. The cursor stays
    // behind the reference and A1 is left alone.
    for (int i = 0; i < 5; ++i) {
        EXPECT_TRUE(press(GDK_KEY_F4));
        forms += shown() + " ";
    }
    EXPECT_EQ(forms, "=A1+$B$2|*3 =A1+B$2|*3 =A1+$B2|*3 =A1+B2|*3 =A1+$B$2|*3 ");
    type("=ä1+A1");
    press(GDK_KEY_F4);
    EXPECT_EQ(shown(), "=ä1+$A$1");
    // Behind the operator there is no reference to change, so the text stays.
    type("=A1+|");
    press(GDK_KEY_F4);
    EXPECT_EQ(shown(), "=A1+");
    // In the ordinary cycle $A1 would be followed by A1. With this flag the column keeps its
    // dollar sign and only the row changes.
    flags(QDL_EE_ABS_COL | QDL_EE_SHEET_OPTIONAL);
    type("=$A1");
    press(GDK_KEY_F4);
    EXPECT_EQ(shown(), "=$A$1");
}

TEST_F(ExprEntry, BeginsALineWithAltAndLeavesOtherEntersToTheWindow)
{
    type("5");
    EXPECT_FALSE(press(GDK_KEY_Return));
    EXPECT_FALSE(press(GDK_KEY_Return, GDK_CONTROL_MASK | GDK_SHIFT_MASK));
    EXPECT_EQ(shown(), "5");
    // The second modifier, commonly Num Lock, must not keep Alt+Enter from being recognized.
    EXPECT_TRUE(press(GDK_KEY_Return, GDK_MOD1_MASK | GDK_MOD2_MASK));
    EXPECT_EQ(shown(), "5\n");
}

TEST_F(ExprEntry, UpdatesAreGathered)
{
    // Static so that the handler, a lambda without captures, can reach it.
    static std::string updates;
    updates.clear();
    g_signal_connect(gee, "update",
                     G_CALLBACK(+[](QdlExprEntry *, gboolean by_user) { updates += by_user ? "user " : "program "; }),
                     nullptr);
    // Two requests 0.05 seconds apart become one signal, and the later one decides what it says:
    // "program", not "user".
    qdl_expr_entry_signal_update(gee, true);
    run_for(0.05);
    qdl_expr_entry_signal_update(gee, false);
    EXPECT_EQ(updates, "");
    run_for(0.4);
    EXPECT_EQ(updates, "program ");

    type("=A1");
    qdl_expr_entry_thaw(gee); // without a freeze
    EXPECT_EQ(updates, "program ");
    // Under this policy a pick is silent as long as the range selection is active. Once it is
    // over, the next pick is reported at once, without the main loop running.
    qdl_expr_entry_set_update_policy(gee, QDL_UPDATE_DISCONTINUOUS);
    expr_entry_window.scg_rangesel_active = [](const SheetControl *) { return true; };
    pick("B2");
    EXPECT_EQ(updates, "program ");
    expr_entry_window.scg_rangesel_active = [](const SheetControl *) { return false; };
    pick("B3");
    EXPECT_EQ(updates, "program program ");
    qdl_expr_entry_signal_update(gee, true); // the entry ends before that
}

TEST_F(ExprEntry, ParsingShowsWhatWasUnderstood)
{
    ParsePos pp;
    parse_pos_init_sheet(&pp, book.sheet());
    ParseError error;
    // Gives the entry's text after parsing, with "no " before it if no expression came back. The
    // error is reset for each text so that an earlier failure cannot show in a later check.
    const auto parse = [&](const char *text) {
        error = {};
        qdl_expr_entry_load_from_text(gee, text);
        const OwnedExpr expr(qdl_expr_entry_parse(gee, &pp, &error, false, QDL_EXPR_PARSE_DEFAULT));
        return std::string(expr ? "" : "no ") + qdl_expr_entry_get_text(gee);
    };
    flags(QDL_EE_SINGLE_RANGE | QDL_EE_ABS_COL | QDL_EE_ABS_ROW);
    EXPECT_EQ(parse("=a1:b2"), "Sheet1!$A$1:$B$2");
    EXPECT_EQ(parse("a1+1"), "no a1+1");
    EXPECT_EQ(error.code, PERR_SINGLE_RANGE);
    EXPECT_EQ(error.message, "Expecting a single range");
    // An empty text yields no expression, yet it is not an error.
    EXPECT_EQ(parse(""), "no ");
    EXPECT_EQ(error.code, PERR_NONE);
    flags(QDL_EE_SHEET_OPTIONAL);
    // References are rewritten in capitals, while the function name stays as typed.
    EXPECT_EQ(parse("a1+sum(b2)"), "A1+sum(B2)");

    qdl_expr_entry_load_from_text(gee, "A1:B1");
    // A1:B1 covers two cells, so it counts as a reference only if the last argument allows more
    // than one.
    EXPECT_TRUE(qdl_expr_entry_is_cell_ref(gee, book.sheet(), true));
    EXPECT_FALSE(qdl_expr_entry_is_cell_ref(gee, book.sheet(), false));
    qdl_expr_entry_load_from_text(gee, " \t");
    EXPECT_TRUE(qdl_expr_entry_is_blank(gee));
}

TEST_F(ExprEntry, TabGoesOnToTheNextField)
{
    GtkWidget *fields = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    GtkWidget *cell = qdl_expr_entry_new(nullptr, true), *next = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(fields), box);
    gtk_container_add(GTK_CONTAINER(box), cell);
    gtk_container_add(GTK_CONTAINER(box), next);
    gtk_widget_show_all(fields);
    qdl_expr_entry_grab_focus(QDL_EXPR_ENTRY(cell), true);
    // Moves the focus as the Tab key would, without sending a key event.
    gtk_widget_child_focus(fields, GTK_DIR_TAB_FORWARD);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(fields)), next); // past the button that rolls the dialog up
    gtk_widget_destroy(fields);
}

TEST_F(ExprEntry, OutlivesItsGrid)
{
    type("=A1");
    EXPECT_TRUE(qdl_expr_entry_can_rangesel(gee));
    // Drops the fixture's reference. The checks below hold only if the entry has not kept the grid
    // alive and notices that it is gone.
    grid = {};
    EXPECT_FALSE(qdl_expr_entry_can_rangesel(gee));
    EXPECT_FALSE(qdl_expr_entry_get_rangesel(gee, nullptr, nullptr));
    press(GDK_KEY_F4);
    EXPECT_EQ(shown(), "=A1");
}
