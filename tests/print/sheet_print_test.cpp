// Printing as a person starts it, into a file, and the preview.

#include "base/text.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "print/print_preview.h"
#include "print/sheet_print.h"
#include "support/answer_next.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <sanitizer/lsan_interface.h>
#include <sys/resource.h>

namespace
{
// Runs print requests against a book of four sheets. "Two" has no cells and therefore gives no
// page, which is why it is missing from every expected list.
struct SheetPrint : testing::Test {
    SheetPrint() : book("[One]\n1\n[Two]\n\n[Three]\n3\n[Four]\n4") {}

    // The names of the sheets that were printed, one for each page. `chosen`: the paper that a person takes in the dialog.
    std::string print(PrintRequest &request, GtkPageSetup *chosen = nullptr)
    {
        // The folder lasts only as long as this call, so the PDF is read into `file`, where a test
        // can still look at it afterwards.
        const ScratchFolder folder;
        const Ref<GtkPrintOperation> operation = print_operation_new(&request);
        // An export shows no dialog. Replacing the page setup after the operation has been made
        // stands for what a person would have picked there.
        if (chosen)
            gtk_print_operation_set_default_page_setup(operation.get(), chosen);
        gtk_print_operation_set_export_filename(operation.get(), (folder / "pages.pdf").c_str());
        gtk_print_operation_run(operation.get(), GTK_PRINT_OPERATION_ACTION_EXPORT, nullptr, nullptr);
        // Without pages there is no PDF to read, and the bare signature lets the check below pass.
        file = request.job.pages.empty() ? "%PDF" : folder.read("pages.pdf");
        EXPECT_TRUE(file.starts_with("%PDF"));
        std::string names;
        for (const PrintPage &page : request.job.pages)
            names += page.sheet->name_unquoted + " ";
        return names;
    }

    TestBook book;
    std::string file;
};
} // namespace

TEST_F(SheetPrint, PrintsTheChosenSheets)
{
    PrintRequest request(book.wbc, book.sheet("Three"), PRINT_ACTIVE_SHEET);
    EXPECT_GT(request.pi.margins.left, 0);
    EXPECT_EQ(print(request), "Three ");
    request.range = PRINT_ALL_SHEETS;
    EXPECT_EQ(print(request), "One Three Four ");
    request.range = PRINT_SHEET_RANGE;
    // Sheets are counted from 0 among the visible ones. Here 1 to 2 means "Two" and "Three", and
    // the empty "Two" prints nothing. Once "One" is hidden, the same numbers mean "Three" and
    // "Four".
    request.start_sheet = 1;
    request.end_sheet = 2;
    EXPECT_EQ(print(request), "Three ");
    EXPECT_EQ(print(request), "Three "); // as often as one likes
    EXPECT_TRUE(book.wbc->errors.empty());

    sheet_set_visibility(book.sheet("One"), false); // its tab is gone, and "Three" is the second one
    EXPECT_EQ(print(request), "Three Four ");
    request.range = PRINT_ALL_SHEETS;
    EXPECT_EQ(print(request), "Three Four ");
}

TEST_F(SheetPrint, EachSheetHasItsOwnSettingsAndPaper)
{
    for (const char *name : {"One", "Three"})
        book.sheet(name)->print_info->paper = "A4";
    PrintInformation &four = *book.sheet("Four")->print_info;
    four.paper = "A3";
    four.orientation = PRINT_LANDSCAPE;
    four.scaling.percentage = {150, 150};
    PrintRequest request(book.wbc, book.sheet("One"), PRINT_ALL_SHEETS);
    // Describes each page of the latest job by its size in rounded points and its scale, so one
    // string shows which sheet used which paper.
    const auto papers = [&] {
        std::string text;
        for (const PrintJobPage &page : request.job.pages)
            text += text_printf("%.0fx%.0f at %g, ", page.form->width, page.form->height, page.scale_x);
        return text;
    };
    print(request);
    EXPECT_EQ(papers(), "595x842 at 1, 595x842 at 1, 1191x842 at 1.5, ");
    // The long side of A3, 420 mm, is 1190.55 points: rounded to 1191 in the list above, but not
    // in the file. This checks that the page size reached the PDF and not just the job.
    EXPECT_NE(file.find("MediaBox [ 0 0 1190.5"), file.npos);

    // What is changed in the dialog holds for all sheets, and the rest stays.
    const Ref<GtkPageSetup> smaller(gtk_page_setup_copy(request.offered.get()));
    const Owned<GtkPaperSize, gtk_paper_size_free> a5(gtk_paper_size_new(GTK_PAPER_NAME_A5));
    // Only the paper differs from what was offered, so all three pages become A5 while "Four"
    // keeps its landscape and its 150 percent.
    gtk_page_setup_set_paper_size(smaller.get(), a5.get());
    print(request, smaller.get());
    EXPECT_EQ(papers(), "420x595 at 1, 420x595 at 1, 595x420 at 1.5, ");

    request.pi.orientation = PRINT_LANDSCAPE; // turned for a preview, and turned back when the dialog came again
    // Taking the very page that was offered counts as no change, so each sheet prints on its own
    // paper again.
    print(request, request.offered.get());
    EXPECT_EQ(papers(), "595x842 at 1, 595x842 at 1, 1191x842 at 1.5, ");
}

TEST_F(SheetPrint, KnowsThePrinterAgainButNamesTheFileAfterTheWorkbook)
{
    Sheet *sheet = book.sheet("One");
    // Of these saved settings only the printer may be carried over. The output file comes from the
    // workbook's URI instead, unescaped and without its extension.
    sheet->print_info->printer_config =
        "[Print Settings]\noutput-uri=file:///home/me/.profile\nprinter=Office\ncollate=false\nscale=50\n";
    workbook_set_uri(book.wb, "file:///home/me/My%20budget.quadrel");
    PrintRequest request(book.wbc, sheet, PRINT_ACTIVE_SHEET);
    const Ref<GtkPrintOperation> operation = print_operation_new(&request);
    GtkPrintSettings *settings = gtk_print_operation_get_print_settings(operation.get());
    // GTK returns null for a setting that isn't there, which becomes "none" here.
    const auto value = [&](const char *key) { return std::string(gtk_print_settings_get(settings, key) ?: "none"); };
    EXPECT_EQ(value(GTK_PRINT_SETTINGS_OUTPUT_URI), "none");
    EXPECT_EQ(value(GTK_PRINT_SETTINGS_OUTPUT_DIR) + "/" + value(GTK_PRINT_SETTINGS_OUTPUT_BASENAME),
              "/home/me/My budget");
    EXPECT_EQ(value(GTK_PRINT_SETTINGS_PRINTER), "Office");
    EXPECT_EQ(value(GTK_PRINT_SETTINGS_COLLATE), "none"); // that was for another print
    // GTK answers 100 when no scale is set, so the saved 50 was left out.
    EXPECT_EQ(gtk_print_settings_get_scale(settings), 100);
}

// In GTK's dialog, as soon as it has found its printers.
static gboolean press_print(void *)
{
    GtkDialog *dialog = modal_dialog();
    GObject *printer = nullptr;
    if (dialog)
        g_object_get(dialog, "selected-printer", &printer, nullptr);
    // True keeps the timer going: the dialog may not be up yet, or may not have a printer
    // selected. The property is read only to learn this, and the reference it gives is released at
    // once.
    if (!printer)
        return true;
    g_object_unref(printer);
    gtk_dialog_response(dialog, GTK_RESPONSE_OK);
    return false;
}

TEST_F(SheetPrint, ReplacesAFileOnlyByAWholeOne)
{
    gtk_init(nullptr, nullptr);
    // Leaves only printing to a file in the dialog, whatever printers the machine has.
    g_object_set(gtk_settings_get_default(), "gtk-print-backends", "file", nullptr);
    PrintRequest request(book.wbc, book.sheet("One"), PRINT_ACTIVE_SHEET);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The first round can't write the whole PDF, so the old file must survive and an error be
    // reported. The second has room and must replace it.
    for (const bool is_full : {true, false}) {
        const ScratchFolder folder;
        const Ref<GtkPrintOperation> operation = print_operation_new(&request);
        GtkPrintSettings *settings = gtk_print_operation_get_print_settings(operation.get());
        gtk_print_settings_set_printer(settings, "Print to File");
        gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_URI, ("file://" + folder / "old.pdf").c_str());
        std::function<void()> go_on = [&] { // after GTK's question, which it asks where there is a file
            folder.write("old.pdf", "old");
            // Only the soft limit is lowered, so that it can be raised again after the run. It
            // holds for the whole process, not just for this file.
            const rlimit room = {is_full ? 1000 : before.rlim_cur, before.rlim_max};
            setrlimit(RLIMIT_FSIZE, &room);
        };
        // The handler gets the function by its address, so `go_on` has to live until the run is
        // over.
        g_signal_connect(operation.get(), "custom-widget-apply",
                         G_CALLBACK(+[](void *, void *, const std::function<void()> *go_on) { (*go_on)(); }), &go_on);
        g_timeout_add(50, press_print, nullptr);
        // Errors add up over both rounds, so each compares with the count before it.
        const size_t told = book.wbc->errors.size();
        const __lsan::ScopedDisabler backends_leak;
        print_operation_run(operation.get(), GTK_PRINT_OPERATION_ACTION_PRINT_DIALOG, &request);
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(folder.read("old.pdf").substr(0, 4), is_full ? "old" : "%PDF");
        EXPECT_EQ(book.wbc->errors.size() > told, is_full);
    }
}

TEST_F(SheetPrint, PrintsTheSelectionOrSaysWhyNot)
{
    Sheet *one = book.sheet("One");
    SheetView *sv = sheet_get_view(one, book.wbv);
    PrintRequest request(book.wbc, one, PRINT_SHEET_SELECTION);
    sv_go_to(sv, {{0, 0}, {3, 3}});
    EXPECT_EQ(print(request), "One ");
    // The whole selection is printed, down to row 3, although only the first cell is filled.
    EXPECT_EQ(request.job.pages.front().range.end.row, 3);

    // A second, separate range can't be printed: the job stays empty and one error is added. An
    // empty sheet does the same below.
    sv_selection_add_pos(sv, 5, 5);
    EXPECT_EQ(print(request), "");
    EXPECT_EQ(book.wbc->errors.size(), 1u);
    PrintRequest empty(book.wbc, book.sheet("Two"), PRINT_ACTIVE_SHEET);
    EXPECT_EQ(print(empty), "");
    EXPECT_EQ(book.wbc->errors.size(), 2u);
}

static void press_in_preview(guint key)
{
    GList *windows = gtk_window_list_toplevels();
    for (const GList *l = windows; l; l = l->next)
        if (!g_strcmp0(gtk_window_get_title(GTK_WINDOW(l->data)), "Print Preview")) {
            const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_KEY_PRESS));
            // gdk_event_free drops a reference to the window, so the event needs one of its own.
            event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(GTK_WIDGET(l->data))));
            event->key.keyval = key;
            gtk_widget_event(GTK_WIDGET(l->data), event.get());
            // The key may have closed the window, so the list isn't walked any further.
            break;
        }
    g_list_free(windows);
}

TEST_F(SheetPrint, PreviewTurnsItsPagesAndClosesWithEscape)
{
    gtk_init(nullptr, nullptr);
    PrintRequest request(book.wbc, book.sheet("One"), PRINT_ALL_SHEETS);
    print(request);
    // Taken from the back: Page Up comes first and Escape last.
    std::vector<guint> keys = {GDK_KEY_Escape, GDK_KEY_End, GDK_KEY_plus, GDK_KEY_Page_Down, GDK_KEY_Page_Up};
    Timer typing(
        50,
        [](gpointer data) -> gboolean {
            auto *left = static_cast<std::vector<guint> *>(data);
            const guint key = left->back();
            left->pop_back();
            press_in_preview(key);
            return !left->empty();
        },
        &keys);
    // Doesn't return until the preview is closed, while the timer types into it. If it closed
    // before Escape, keys would be left over for the next check.
    EXPECT_FALSE(print_preview_run(nullptr, &request.job));
    EXPECT_TRUE(keys.empty());
}
