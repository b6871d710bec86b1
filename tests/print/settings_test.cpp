// Headers and footers, printer configurations, and print settings as defaults.

#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "core/workbook/workbook.h"
#include "print/header_footer.h"
#include "print/printer_config.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// Gives each test a started print module and a render info fixed at page 2 of 5 and at one moment,
// so that the expected texts can be constants. No sheet is put into the info here; a test that
// wants real names sets it.
class HeaderFooter : public testing::Test {
protected:
    HeaderFooter()
    {
        print_init();
        info.page = 2;
        info.pages = 5;
        // The whole part is the day and the fraction the time: 0.5868056 of 24 hours is about
        // 14.083 hours, or 14:05.
        info.date_time.reset(value_new_float(38721.5868056)); // 2006-01-04 14:05
    }
    ~HeaderFooter()
    {
        print_shutdown();
        // The formats that a user registers outlast print_shutdown, so the lists are emptied after
        // it; otherwise the next test would begin with more than the built-in ones.
        qdl_gconf_set_print_header_formats({}, {}, {});
    }
    std::string render(const char *format) { return hf_format_render(format, &info); }

    TestBook book;
    HFRenderInfo info = hf_render_info_new();
};
} // namespace

TEST_F(HeaderFooter, ExpandsCodes)
{
    // The rows fix the rules of the codes: case doesn't matter, text after a colon is a format for
    // dates and times and is ignored for a page number, an unknown code gives nothing, and one
    // that is never closed swallows the rest. Ampersands and brackets that form no code stay. The
    // last row has no sheet, so sample names appear.
    const struct {
        const char *format, *text;
    } cases[] = {
        {"Page &[PAGE] of &[Pages]", "Page 2 of 5"},
        {"&[DATE]|&[date:yyyy-mm-dd]", "04-Jan-2006|2006-01-04"},
        {"&[TIME]|&[TIME:hh:mm]|&[time:h AM/PM]", "14:05|14:05|2 PM"},
        {"R&D [x] &[nothing]&[PAGE:7]!", "R&D [x] 2!"},
        {"before &[PAGE and after", "before "},
        {"&[TAB], &[FILE] in &[PATH]", "Sheet, File Name in Path "},
    };
    for (const auto &[format, text] : cases)
        EXPECT_EQ(render(format), text) << format;

    // With a sheet the names come from its workbook. The URI is unescaped, so %20 becomes a space
    // and %25 a percent sign, and the path has no slash at its end.
    info.sheet = book.sheet();
    workbook_set_uri(book.wb, "file:///home/me/my%20papers/June%25.qdl");
    EXPECT_EQ(render("&[TAB], &[FILE] in &[PATH]"), "Sheet1, June%.qdl in /home/me/my papers");
}

TEST_F(HeaderFooter, KeepsTheLatestOfTheUsersOwn)
{
    ASSERT_EQ(hf_formats().size(), 8u);
    // A format that is there already isn't added again: the pointer returned is that of the
    // existing entry, and the count of 20 below includes no second copy.
    EXPECT_EQ(print_hf_register({"", "Page &[PAGE]", ""}), &hf_formats()[1]);
    for (int i = 1; i <= 12; ++i)
        print_hf_register({"", std::to_string(i), "me"});
    EXPECT_EQ(hf_formats().size(), 20u);
    print_shutdown();
    print_init();
    // Of the twelve formats only the last nine survive a restart: 8 built-in and 9 make 17. "1" to
    // "3" are dropped, so index 8 holds "4" and index 16 holds "12".
    ASSERT_EQ(hf_formats().size(), 17u);
    EXPECT_EQ(hf_formats()[8], (PrintHF{"", "4", "me"}));
    EXPECT_EQ(hf_formats()[16], (PrintHF{"", "12", "me"}));
}

static std::string key(GKeyFile *config, const char *name)
{
    // The name has to exist, because GLib returns null for a missing one and a std::string can't
    // be made from null. The text is copied before its owner frees it.
    return OwnedText(g_key_file_get_string(config, "Settings", name, nullptr)).get();
}

TEST(PrinterConfig, GoesToAPrinterAndBack)
{
    const char *const orientation = "Settings.Document.Page.LogicalOrientation";
    // Indexed by the value of a PrintOrientation, so the entries must keep the order of that enum.
    const char *const names[] = {"R90", "R0", "R270", "R180"};
    PrintInformation pi;
    pi.margins.header = 36;
    pi.margins.left = 20;
    pi.n_copies = 2;
    for (const PrintOrientation o :
         {PRINT_LANDSCAPE, PRINT_PORTRAIT, PRINT_LANDSCAPE_REVERSED, PRINT_PORTRAIT_REVERSED}) {
        pi.orientation = o;
        // Letter is tried under two names, as each must come back spelled as it went in.
        for (const char *paper : {"A4", "USLetter", "Letter", "B5"}) {
            pi.paper = paper;
            const PrinterConfig config = print_info_make_config(&pi);
            EXPECT_EQ(key(config.get(), orientation), names[o]);
            EXPECT_EQ(key(config.get(), "Settings.Output.Job.NumCopies"), "2");
            // The header's margin is what the configuration and GTK call the top margin of the
            // page.
            EXPECT_EQ(key(config.get(), "Settings.Document.Page.Margins.Top"), "36");

            const PrinterSetup setup = printer_config_to_gtk(config.get());
            EXPECT_EQ(gtk_page_setup_get_top_margin(setup.page.get(), GTK_UNIT_POINTS), 36);
            EXPECT_EQ(gtk_print_settings_get_n_copies(setup.settings.get()), 2);
            // Nothing in PrintInformation is set to this name directly. It has to travel from
            // GTK's settings into the configuration, through the loaded information and out again.
            gtk_print_settings_set_printer(setup.settings.get(), "the one upstairs");
            printer_config_from_gtk(config.get(), setup.settings.get(), setup.page.get());
            PrintInformation read;
            print_info_load_config(&read, config.get());
            EXPECT_EQ(read.orientation, o);
            EXPECT_EQ(read.paper, paper);
            EXPECT_NEAR(read.margins.header, 36, 1e-9);
            EXPECT_NEAR(read.margins.left, 20, 1e-9);
            EXPECT_EQ(read.margins.right, 0);
            const PrinterSetup again = printer_config_to_gtk(print_info_make_config(&read).get());
            EXPECT_STREQ(gtk_print_settings_get_printer(again.settings.get()), "the one upstairs");
        }
    }
}

TEST(PrinterConfig, OfAnotherProgramChangesNothing)
{
    PrintInformation pi;
    pi.printer_config = "<?xml version=\"1.0\"?><config/>";
    pi.paper = "Napkin";
    pi.orientation = PRINT_LANDSCAPE;
    const PrinterConfig config = print_info_make_config(&pi);
    // Even for a paper name that means nothing, GTK must get a page with a real width.
    EXPECT_GT(gtk_page_setup_get_paper_width(printer_config_to_gtk(config.get()).page.get(), GTK_UNIT_POINTS), 0);
    // An orientation that isn't known leaves the one that was set before.
    g_key_file_set_string(config.get(), "Settings", "Settings.Document.Page.LogicalOrientation", "R45");
    print_info_load_config(&pi, config.get());
    EXPECT_EQ(pi.orientation, PRINT_LANDSCAPE);
    EXPECT_EQ(pi.paper, "Napkin");
}

TEST(PrintSettings, BecomeThoseOfNewSheets)
{
    TestBook book;
    PrintInformation pi = *book.sheet()->print_info;
    // The defaults are shared by the whole process, so they are kept here and put back at the end.
    const PrintInformation usual = pi;
    pi.scaling = {PRINT_SCALE_FIT_PAGES, {80, 80}, {2, 3}};
    // Columns come before rows, counted from 0: all columns of rows 0 and 1, hence the end row of
    // 1 below.
    pi.repeat_top = {true, {{0, 0}, {SHEET_MAX_COLS - 1, 1}}};
    pi.print_order = PRINT_RIGHT_THEN_DOWN;
    pi.center_vertically = pi.print_titles = true;
    pi.header = {"left", "", "right"};
    pi.orientation = PRINT_LANDSCAPE;
    print_info_load_config(&pi, print_info_make_config(&pi).get()); // as the dialog does
    print_info_save(&pi);
    const Owned<PrintInformation, print_info_free> made(print_info_new());
    EXPECT_EQ(made->scaling.type, PRINT_SCALE_FIT_PAGES);
    EXPECT_EQ(made->scaling.dim.rows, 3);
    EXPECT_TRUE(made->repeat_top.use && !made->repeat_left.use);
    EXPECT_EQ(made->repeat_top.range.end.row, 1);
    EXPECT_EQ(made->print_order, PRINT_RIGHT_THEN_DOWN);
    EXPECT_TRUE(made->center_vertically && made->print_titles && !made->center_horizontally);
    EXPECT_EQ(made->header, pi.header);
    EXPECT_EQ(made->orientation, PRINT_LANDSCAPE);
    print_info_save(&usual);
    qdl_gconf_set_printer_config("");
}

TEST(PrintSettings, GetMarginsWhenThereAreNone)
{
    PrintInformation pi;
    print_info_take_usual_margins(&pi);
    EXPECT_GT(pi.margins.left, 0);
    EXPECT_GT(pi.margins.footer, 0);
    // One margin that isn't zero is enough for the zeros beside it to count as wanted.
    pi.margins.left = pi.margins.right = pi.margins.footer = 0;
    pi.margins.header = 10;
    print_info_take_usual_margins(&pi); // a person chose these
    EXPECT_EQ(pi.margins.left, 0);
}
