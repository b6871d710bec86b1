// The selectors of dialogs: what they offer, and that looking at a format or a font changes nothing.

#include "base/places.h"
#include "support/comma_locale.h"
#include "support/folders.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/test_book.h"
#include "widgets/dialog_layout.h"
#include "widgets/font_selector.h"
#include "widgets/format_selector.h"
#include "widgets/text_combo.h"

#include <gtest/gtest.h>

// Base of the tests of both selectors. Its constructor has finished before a derived fixture's
// members are set up, so those may already create widgets.
class Selector : public testing::Test {
protected:
    Selector()
    {
        use_private_display();
        core_start();
        gtk_init(nullptr, nullptr);
        quadrel_data_dir = source_path("data");
    }
    // Takes over the floating reference, so the widget survives being put into a window and taken
    // out again. T must be its real type, as the cast is not checked.
    template <class T>
    T *keep(GtkWidget *widget)
    {
        kept = Ref<GtkWidget>::sink(widget);
        return reinterpret_cast<T *>(widget);
    }

    Ref<GtkWidget> kept;
};

// Fits signals with one argument besides the sender. The counter comes in as user data and must
// outlive the connection.
template <class T>
static void count(T *, const void *, int *changes)
{
    ++*changes;
}

// As a person who only looks at the page.
static void tab_through(GtkWidget *widget)
{
    // The widget must have no parent yet, and the caller must hold a reference to it.
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), widget);
    gtk_widget_show_all(window);
    for (int i = 0; i < 20; ++i) {
        // Moves the focus on by one widget as the Tab key does, then lets the handlers that wait
        // in the main loop run.
        gtk_widget_child_focus(window, GTK_DIR_TAB_FORWARD);
        run_pending();
    }
    // Taken out first, or destroying the window would destroy the widget with it.
    gtk_container_remove(GTK_CONTAINER(window), widget);
    gtk_widget_destroy(window);
}

// ---- Formats

static std::string column(GtkTreeView *list)
{
    // Joins the first column of the top rows, each text followed by a bar, so two rows "a" and "b"
    // give "a|b|".
    std::string texts;
    GtkTreeModel *model = gtk_tree_view_get_model(list);
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(model, &iter); more; more = gtk_tree_model_iter_next(model, &iter)) {
        char *text;
        gtk_tree_model_get(model, &iter, 0, &text, -1);
        // The model hands out a copy of the string, which OwnedText frees.
        texts += OwnedText(text).get() + std::string("|");
    }
    return texts;
}

namespace
{
// Drives the format selector through its widgets and listens to its signal. The variable last
// holds the code told most recently and is empty until the first signal.
class FormatSelector : public Selector {
protected:
    FormatSelector() : nfs(keep<NumberFormatSelector>(number_format_selector_new()))
    {
        g_signal_connect(nfs, "number_format_changed",
                         G_CALLBACK(+[](void *, const char *code, std::string *last) { *last = code; }), &last);
    }
    void show(const char *code)
    {
        const OwnedFormat format(style_format_new_XL(code, false));
        number_format_selector_set_style_format(nfs, format.get());
    }
    GtkWidget *widget(const char *id) { return layout_widget(nfs->gui.get(), id); }
    // Rows count from 0. The FMT_ constants are passed as rows of format_menu, so its order has to
    // match theirs.
    void choose(const char *id, int row)
    {
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(widget(id))), path.get());
    }
    std::string code() { return gtk_entry_get_text(GTK_ENTRY(widget("format_entry"))); }

    NumberFormatSelector *nfs;
    std::string last;
};
} // namespace

TEST_F(FormatSelector, LookingChangesNothing)
{
    for (const char *format :
         {"\"USD \"0", "# ?/16", "##0.0E+0", "General", "yyyy\\.mm", "_(* #,##0_);_(* (#,##0);_(* \"-\"_);_(@_)"}) {
        show(format);
        EXPECT_EQ(code(), format);
        tab_through(kept.get());
        // Since last is never reset, it staying empty means that neither show() nor tabbing has
        // sent a signal for this format or those before it.
        EXPECT_EQ(last, "") << format;
    }
}

TEST_F(FormatSelector, BuildsFormatsFromItsControls)
{
    choose("format_menu", FMT_NUMBER);
    EXPECT_EQ(last, "0.00");
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget("format_separator")), true);
    // Only the texts are compared, so the last two rows read alike.
    EXPECT_EQ(column(GTK_TREE_VIEW(widget("format_negatives"))), "-3,210.21|3,210.21|(3,210.21)|(3,210.21)|");

    show("#,##0.00");
    choose("format_menu", FMT_CURRENCY);
    auto *symbol = reinterpret_cast<OvComboText *>(widget("format_symbol_select"));
    gtk_entry_set_text(GTK_ENTRY(symbol->entry), "€ Euro (100 €)");
    // Activating the entry, as the Enter key does, follows the typing so that the symbol is taken
    // over.
    gtk_widget_activate(symbol->entry);
    EXPECT_EQ(column(GTK_TREE_VIEW(widget("format_negatives"))), "-3,210.21 €|3,210.21 €|(3,210.21 €)|(3,210.21 €)|");
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(widget("format_number_decimals")), 0);
    choose("format_negatives", 2);
    // Row 2 is the first one in brackets. The "_)" after the positive part leaves a gap as wide as
    // a bracket, so that the digits of both kinds line up.
    EXPECT_EQ(last, "#,##0 [$€-1]_);(#,##0 [$€-1])");

    choose("format_menu", FMT_FRACTION);
    EXPECT_EQ(last, "# ?/?") << "the first, since none fits";
    choose("format_list", 6);
    EXPECT_EQ(last, "# ?/16");
}

TEST_F(FormatSelector, AnAmountBeginsWithTheCountrysCurrency)
{
    const SessionIn session("de_DE");
    // None of these has a currency of its own, so the sign must come from the session's country.
    for (const char *before : {"General", "0.00", "0%"}) {
        show(before);
        choose("format_menu", FMT_CURRENCY);
        EXPECT_NE(last.find("€"), last.npos) << before << ": " << last;
    }
    // A format that already has a currency keeps it: the dollar outlasts the change to accounting
    // in a German session.
    show("$#,##0.00");
    choose("format_menu", FMT_ACCOUNTING);
    EXPECT_NE(last.find("$"), last.npos) << last;
}

TEST_F(FormatSelector, KnowsTheCountrysCurrencyByItsSignAndItsCode)
{
    const SessionIn session("pl_PL");
    auto *symbol = reinterpret_cast<OvComboText *>(widget("format_symbol_select"));
    for (const char *typed : {"zł", "PLN", "pln"}) {
        // Starting from euros each time makes every entry a change of currency. The sign, the code
        // and the code in small letters all end as the same quoted sign behind the number.
        show("[$EUR] 0");
        gtk_entry_set_text(GTK_ENTRY(symbol->entry), typed);
        gtk_widget_activate(symbol->entry);
        EXPECT_EQ(last, "0 \"zł\"") << typed;
    }
}

TEST_F(FormatSelector, LeavesFractionsOfManyDigits)
{
    show(("# " + std::string(40, '?') + "/" + std::string(40, '?')).c_str());
    choose("format_menu", FMT_NUMBER);
    // Of the 40 digits only 30 are carried over as decimals.
    EXPECT_EQ(last, "0." + std::string(30, '0'));
}

TEST_F(FormatSelector, WritesCodesInItsLocale)
{
    // In this locale the comma is the decimal sign and the point groups thousands, so "#,##0.00"
    // is shown as "#.##0,00".
    const CommaLocale user;
    show("#,##0.00");
    EXPECT_EQ(code(), "#.##0,00");
    number_format_selector_set_locale(nfs, "C");
    EXPECT_EQ(code(), "#,##0.00");
    // Setting the text is enough to send the signal. The point is read as the decimal sign because
    // the selector is now in the C locale.
    gtk_entry_set_text(GTK_ENTRY(widget("format_entry")), "0.000");
    EXPECT_EQ(last, "0.000");
    EXPECT_EQ(format_get_decimal(), ",") << "the user's own locale is back";
}

TEST_F(FormatSelector, PreviewsAValue)
{
    const OwnedValue value(value_new_float(-1234.5));
    number_format_selector_set_value(nfs, value.get());
    // Negative values use the second section, which has no minus sign of its own, so -1234.5 shows
    // as 1234.50.
    show("0.00;[Red]0.00");
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(widget("preview"))), "1234.50");
    show("0.00000000000000000000");
    // A result too long for the preview is cut and ends in " ...".
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(widget("preview"))), "-1234.50000000000000 ...");
}

// ---- Fonts

TEST_F(Selector, OfFontsTellsEachChange)
{
    auto *fs = keep<FontSelector>(font_selector_new());
    // Set before the handler is connected, so it does not count as a change.
    font_selector_set_points(fs, 13);
    int changes = 0;
    g_signal_connect(fs, "font_changed", G_CALLBACK(count<FontSelector>), &changes);
    tab_through(kept.get());
    EXPECT_EQ(changes, 0);

    const auto list = [&](const char *id) { return GTK_TREE_VIEW(layout_widget(fs->gui.get(), id)); };
    const Owned<GtkTreePath, gtk_tree_path_free> third(gtk_tree_path_new_from_indices(2, -1));
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(list("font-style-list")), third.get());
    auto *size = GTK_ENTRY(layout_widget(fs->gui.get(), "font-size-entry"));
    for (const char *text : {"0.5", "200", "x", "10.5"})
        gtk_entry_set_text(size, text);
    // One change for the style and one for 10.5. The texts "0.5", "200" and "x" are refused
    // without a signal.
    EXPECT_EQ(changes, 2);
    const Owned<PangoFontDescription, pango_font_description_free> font(pango_font_description_new());
    font_selector_get_pango(fs, font.get());
    // Setting the selector to its own answer and asking again must lose nothing, neither weight,
    // slant nor the half point.
    font_selector_set_from_pango(fs, font.get());
    font_selector_get_pango(fs, font.get());
    EXPECT_EQ(pango_font_description_get_weight(font.get()), PANGO_WEIGHT_BOLD);
    EXPECT_EQ(pango_font_description_get_style(font.get()), PANGO_STYLE_ITALIC);
    // Pango counts in 1024ths of a point, so 10.5 points are 10752.
    EXPECT_EQ(pango_font_description_get_size(font.get()), 10.5 * PANGO_SCALE);
    for (const char *text : {"2", "20", "200"}) // as it is typed
        gtk_entry_set_text(size, text);
    font_selector_get_pango(fs, font.get());
    // 2 and 20 are only stages on the way to 200. As that is refused, the size is again the 10.5
    // set before, not the 20 passed through.
    EXPECT_EQ(pango_font_description_get_size(font.get()), 10.5 * PANGO_SCALE);
}
