/*
 * Lets the person cut lines of text into columns at fixed positions, by pointer, by keys or by
 * discovery. Presses on headers and rows are brought to the same column number and x, then go
 * through handle_press() to a split or the menu. merge(), move_end() and split_at() check their
 * own limits and hand over to change(), which alters the positions and shows the columns again.
 * The positions live in the parse options; nothing is cached here.
 */
#include "core/file/text_lined_up.h"
#include "dialogs/stf/import_wizard.h"
#include "widgets/dialog.h"
#include "widgets/popup_menu.h"

#include <gdk/gdkkeysyms.h>
#include <glib/gi18n-lib.h>

namespace
{
// Column c reaches up to the split c; the last one to the end of its line. A change answers whether it is possible, and is
// only tried when it `tests`.
struct FixedPage : StfPage {
    explicit FixedPage(StfDialogData &data);
    void prepare() override;
    // With columns already there the next step is to go on, without them it is to look for some.
    void take_focus() override { gtk_widget_grab_focus(data.widget(splits() > 0 ? "forward_button" : "fixed_auto")); }

    // The last position stands for the end of the line and is not a split: three positions make
    // two splits and the columns 0 to 2.
    int splits() const { return stf_parse_options_fixed_splitpositions_count(data.parseoptions.get()) - 1; }
    // Column c thus starts at split(c - 1), and the first one at 0 without a special case.
    int split(int c) const
    {
        return c < 0 ? 0 : stf_parse_options_fixed_splitpositions_nth(data.parseoptions.get(), c);
    }
    // removed and added are positions in the line, not indexes; a negative one means none.
    bool change(bool tests, int removed, int added);
    bool merge(int c, bool tests); // with the column on its right
    bool move_end(int c, int by, bool tests);
    bool split_at(int c, int x, bool tests);

    void show_columns();
    void open_menu(int c, int x, const GdkEvent *event);
    bool handle_press(int c, int x, const GdkEventButton *event);
    void clear();
    void discover();
};

// Separate bits, because open_menu() joins the impossible ones into one mask. The same values name
// the chosen action.
enum { MERGE_LEFT = 2, MERGE_RIGHT = 4, SPLIT = 8, WIDEN = 16, NARROW = 32 };
} // namespace

bool FixedPage::change(bool tests, int removed, int added)
{
    // The callers check the limits before they come here, so getting this far is already the
    // answer to a test.
    if (tests)
        return true;
    StfParseOptions *po = data.parseoptions.get();
    if (removed >= 0)
        stf_parse_options_fixed_splitpositions_remove(po, removed);
    if (added >= 0)
        stf_parse_options_fixed_splitpositions_add(po, added);
    show_columns();
    return true;
}

bool FixedPage::merge(int c, bool tests)
{
    // Removes the split between c and its right neighbour. Column -1, asked for by "merge left" on
    // the first column, and the last column are refused.
    return c >= 0 && c < splits() && change(tests, split(c), -1);
}

bool FixedPage::move_end(int c, int by, bool tests)
{
    if (c >= splits())
        return false;
    // With splits at 5 and 9, the end of column 0 can be anywhere from 1 to 8, so no column
    // becomes empty. The last split is held below the longest line instead.
    const int end = split(c), moved = end + by, next = c + 1 < splits() ? split(c + 1) : data.longest_line;
    // The upper limit counts only for widening; an end that already lies beyond it can still be
    // brought back.
    return moved > split(c - 1) && (by < 0 || moved < next) && change(tests, end, moved);
}

bool FixedPage::split_at(int c, int x, bool tests)
{
    if (c > splits()) // a title may have more texts than the table has columns
        return false;
    const int letter = preview->character_width(), start = split(c - 1);
    // Rounds to the nearest gap between letters: with letters 8 wide, a start at 5 and x 20 past
    // the text's offset, (20 + 4) / 8 is 3 and the split goes to 8.
    const int position = start + (std::max(x - preview->text_offset(c), 0) + letter / 2) / letter;
    // A split on either edge of the column would make an empty one and is refused. The last column
    // has no right edge to check.
    return position > start && (c >= splits() || position < split(c)) && change(tests, -1, position);
}

// ---- The pointer and keys, on the columns and their headers

void FixedPage::open_menu(int c, int x, const GdkEvent *event)
{
    static const std::vector<PopupMenuElement> rows = {
        {N_("Merge with column on _left"), "gtk-remove", 0, MERGE_LEFT, MERGE_LEFT},
        {N_("Merge with column on _right"), "gtk-remove", 0, MERGE_RIGHT, MERGE_RIGHT},
        {"", nullptr, 0, 0, 0},
        {N_("_Split this column"), nullptr, 0, SPLIT, SPLIT},
        {"", nullptr, 0, 0, 0},
        {N_("_Widen this column"), "gtk-go-forward", 0, WIDEN, WIDEN},
        {N_("_Narrow this column"), "gtk-go-back", 0, NARROW, NARROW}};
    // One function both tests and acts, so the menu can't offer what the action would refuse. It
    // copies c and x and does not depend on this call's variables.
    const auto run = [this, c, x](int action, bool tests) {
        return action == MERGE_LEFT    ? merge(c - 1, tests)
               : action == MERGE_RIGHT ? merge(c, tests)
               : action == SPLIT       ? split_at(c, x, tests)
                                       : move_end(c, action == WIDEN ? 1 : -1, tests);
    };
    int impossible = 0;
    // Tries the actions without changing anything and collects those that fail, to make their rows
    // insensitive.
    for (const int action : {MERGE_LEFT, MERGE_RIGHT, SPLIT, WIDEN, NARROW})
        if (!run(action, true))
            impossible |= action;
    // The keys work on the focused header, so they can carry on with the column the menu was
    // opened for.
    gtk_widget_grab_focus(gtk_tree_view_column_get_button(preview->column(c)));
    quadrel_create_popup_menu(
        rows, [run](const PopupMenuElement &row) { return run(row.index, false); }, 0, impossible, event);
}

bool FixedPage::handle_press(int c, int x, const GdkEventButton *event)
{
    if (event->type == GDK_2BUTTON_PRESS && event->button == 1)
        split_at(c, x, false);
    else if (event->type == GDK_BUTTON_PRESS && event->button == 3)
        open_menu(c, x, reinterpret_cast<const GdkEvent *>(event));
    else
        return false;
    // Only a double click on the left or a press of the right button is used up; a single left
    // press is left to GTK.
    return true;
}

static int index_of(GtkWidget *button)
{
    return GPOINTER_TO_INT(g_object_get_data(G_OBJECT(button), "column"));
}

static gboolean header_pressed(GtkWidget *button, const GdkEventButton *event, FixedPage *page)
{
    return page->handle_press(index_of(button), int(event->x), event);
}

static gboolean header_key(GtkWidget *button, const GdkEventKey *event, FixedPage *page)
{
    // The keys for widening and narrowing use the header's own column; the arrows change c, and
    // the focus follows below.
    int c = index_of(button);
    switch (event->keyval) {
    case GDK_KEY_Left:
    case GDK_KEY_Up:
        --c;
        break;
    case GDK_KEY_Right:
    case GDK_KEY_Down:
        ++c;
        break;
    case GDK_KEY_plus:
    case GDK_KEY_greater:
    case GDK_KEY_KP_Add:
        page->move_end(c, 1, false);
        return true;
    case GDK_KEY_minus:
    case GDK_KEY_less:
    case GDK_KEY_KP_Subtract:
        page->move_end(c, -1, false);
        return true;
    default:
        return false;
    }
    // At either end the focus stays, but the key is still used up and does not move it elsewhere.
    if (c >= 0 && c < page->preview->column_count())
        gtk_widget_grab_focus(gtk_tree_view_column_get_button(page->preview->column(c)));
    return true;
}

static gboolean rows_pressed(GtkTreeView *view, const GdkEventButton *event, FixedPage *page)
{
    int x = int(event->x);
    // Presses in another window of the view have other coordinates and can't be compared with the
    // column widths.
    if (event->window != gtk_tree_view_get_bin_window(view))
        return false;
    // With widths of 40 and 60, x = 70 is column 1 at 30. A press to the right of the last column
    // belongs to none.
    for (int c = 0; c < page->preview->column_count(); ++c) {
        const int width = gtk_tree_view_column_get_width(page->preview->column(c));
        if (x < width)
            return page->handle_press(c, x, event);
        x -= width;
    }
    return false;
}

// ---- The page

void FixedPage::show_columns()
{
    show_rows(false);
    for (int c = 0; c < preview->column_count(); ++c) {
        gtk_tree_view_column_set_clickable(preview->column(c), true);
        GtkWidget *button = gtk_tree_view_column_get_button(preview->column(c));
        // Marks a header that has its handlers. Columns are shown again after each change, and a
        // second connection would carry out one key twice.
        if (g_object_get_data(G_OBJECT(button), "fixed-data"))
            continue;
        g_object_set_data(G_OBJECT(button), "fixed-data", &data);
        g_object_set_data(G_OBJECT(button), "column", GINT_TO_POINTER(c));
        g_signal_connect(button, "button-press-event", G_CALLBACK(header_pressed), this);
        g_signal_connect(button, "key-press-event", G_CALLBACK(header_key), this);
    }
}

void FixedPage::prepare()
{
    // Blanks have to keep their places, or x in the preview would no longer tell the position in
    // the line. The format page sets the trimming anew when it is prepared.
    data.parseoptions->trim_spaces = STF_TRIM_NEVER;
    show_columns();
}

void FixedPage::clear()
{
    stf_parse_options_fixed_splitpositions_clear(data.parseoptions.get());
    show_columns();
}

void FixedPage::discover()
{
    // Of two ways to look the one that finds more: lines around the table, or single blanks between its columns.
    StfParseOptions *po = data.parseoptions.get();
    StfParseOptions agreed;
    stf_parse_options_fixed_autodiscover(&agreed, data.imported());
    // The first way writes into the options, the second into a copy. When the first fails or finds
    // fewer positions, the second replaces it; on a tie the first stays.
    if (!stf_parse_options_line_up(po, data.imported()) || agreed.splitpositions.size() > po->splitpositions.size()) {
        po->splitpositions = std::move(agreed.splitpositions);
        // Leaves no gap behind from the result that was dropped.
        po->gap = 0;
    }
    if (splits() == 0)
        quadrel_notice(data.dialog, GTK_MESSAGE_INFO,
                       _("Autodiscovery did not find any columns in the text. Try manually"));
    show_columns();
}

FixedPage::FixedPage(StfDialogData &data) : StfPage(data)
{
    preview = std::make_unique<TextPreview>(GTK_CONTAINER(data.widget("fixed_data_container")));
    data.on<&FixedPage::clear>(this, data.widget("fixed_clear"), "clicked");
    data.on<&FixedPage::discover>(this, data.widget("fixed_auto"), "clicked");
    g_signal_connect(preview->view, "button-press-event", G_CALLBACK(rows_pressed), this);
}

std::unique_ptr<StfPage> stf_dialog_fixed_page_new(StfDialogData &data)
{
    return std::make_unique<FixedPage>(data);
}
