/*
 * Checks a help viewer first through plain functions, for its history, the decoding of a page and
 * the choice of the first page, and then through a real GTK window. The window tests write small
 * pages into a scratch folder, open one or emit link-clicked, let the main loop come to rest, and
 * compare the colour painted at a pixel or the place of the vertical adjustment. What is asserted
 * is therefore mostly what a reader would see. Looking before the main loop has settled shows the
 * state in between, which one test about large pages does on purpose.
 */
#include "helpview/page.h"
#include "helpview/viewer.h"
#include "support/folders.h"
#include "support/fuzz.h"
#include "support/main_loop.h"
#include "support/processor_time.h"
#include "support/scratch_folder.h"

#include <gtest/gtest.h>

#include <sstream>

// Replays words on a history that starts with the one page S. Following a link drops the pages
// after the current one, so "A B back C" loses B and ends as S A [C]. Going home appends at the
// end instead: "A B back home" keeps B, and a step back from there leads to B, not to A where the
// reader was.
TEST(History, GoesWhereAReaderExpects)
{
    struct {
        const char *steps, *then; // the list with the current page in brackets
    } const cases[] = {
        {"back", "S"},
        {"forward", "S"},
        {"A", "S [A]"},
        {"A back", "[S] A"},
        {"A B back C", "S A [C]"},
        {"A A", "S A [A]"},
        {"A B back home", "S A B [home]"},
        {"A B back home back", "S A [B] home"},
        {"A home forward", "S A [home]"},
    };
    for (const auto &c : cases) {
        History history{{{"S"}}, {}};
        std::istringstream steps(c.steps);
        for (std::string step; steps >> step;) {
            if (step == "back")
                history_back(history);
            else if (step == "forward")
                history_forward(history);
            else
                step == "home" ? history_append(history, step) : history_follow(history, step);
        }
        // Writes the whole list and not just the current page, so that a page dropped or kept by
        // mistake shows up as well.
        std::string shown;
        for (size_t i = 0; i < history.pages.size(); i++)
            shown +=
                (i ? " " : "") + (i == history.current ? "[" + history.pages[i].page + "]" : history.pages[i].page);
        EXPECT_EQ(shown, c.then) << c.steps;
    }
}

// A charset named in the page decides, in whatever case or attribute it stands. Without one, or
// with an unknown one, bytes that are valid UTF-8 stay as they are, and a lone \xfc is read as ü.
TEST(Page, IsReadInItsOwnEncoding)
{
    ScratchFolder folder;
    struct {
        const char *raw, *text;
    } const cases[] = {
        {"größer", "größer"},
        {"<meta charset=iso-8859-1>\xfc", "<meta charset=iso-8859-1>ü"},
        {"<META content='text/html; CHARSET=koi8-r'>\xc1", "<META content='text/html; CHARSET=koi8-r'>а"},
        {"\xfc without a word about it", "ü without a word about it"},
        {"<meta charset=nonsense>ü", "<meta charset=nonsense>ü"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(page_read(folder.write("page", c.raw)), c.text);
    // The length is given because the text holds null bytes, at which a plain literal would end.
    // The six bytes are a little-endian UTF-16 mark and two characters; the mark itself doesn't
    // appear in the result.
    EXPECT_EQ(page_read(folder.write("page", std::string("\xff\xfe\xfc\0<\0", 6))), "ü<");
    EXPECT_EQ(page_read(folder / "missing"), std::nullopt);
    // A folder can often be opened like a file, but it has to count as unreadable, just as a
    // missing file does.
    EXPECT_EQ(page_read(folder.path), std::nullopt);
}

TEST(CommandLine, NamesTheFirstPage)
{
    setenv("QUADREL_DATA_DIR", "/data", 1);
    const auto page = [](std::vector<const char *> arguments) {
        // first_page gets its arguments as main does, so the program's own name has to come first.
        arguments.insert(arguments.begin(), "helpview");
        // Unlike main's argv, this list has no null pointer at its end, so first_page has to go by
        // the count.
        return first_page(arguments.size(), const_cast<char **>(arguments.data()));
    };
    EXPECT_EQ(page({"file:///a/b.html"}), "/a/b.html");
    EXPECT_EQ(page({"b.html"}), "b.html");
    EXPECT_EQ(page({"x:"}), "");
    EXPECT_EQ(page({"x:ab"}), "");
    EXPECT_EQ(page({}), "/data/help/help-index.html");
    // Two arguments are treated like none: the index page is shown, not the first of them.
    EXPECT_EQ(page({"a", "b"}), "/data/help/help-index.html");
    // Without the variable the system's folder is used. Unsetting it also keeps /data out of the
    // tests that run later in this process.
    unsetenv("QUADREL_DATA_DIR");
    EXPECT_EQ(page({}), "/usr/share/help/help-index.html");
}

namespace
{
// A viewer on pages that the test writes. Pages are recognised by their colour.
class ViewerTest : public testing::Test {
protected:
    ViewerTest()
    {
        // Runs for each test, as each has a fixture of its own; GTK allows itself to be
        // initialised again.
        gtk_init(nullptr, nullptr);
        // The index and the page shown for missing ones are looked up below this folder, so both
        // have to be written here and not taken from an installed copy.
        setenv("QUADREL_DATA_DIR", folder.path.c_str(), 1);
        write_page("help/help-index.html", "blue");
        write_page("help/doc-not-installed.html", "red");
    }
    ~ViewerTest() override
    {
        // A test that opens no page, such as the one about decoding pictures, has no window to
        // destroy.
        if (viewer.window)
            gtk_widget_destroy(viewer.window);
    }

    // Returns the path, so that a page can be written and opened in one expression. Without a
    // margin the content begins at pixel 0, 0, on which the places in the tests rely. The body
    // stays open, as HTML allows.
    std::string write_page(const std::string &name, const std::string &colour, const std::string &text = "")
    {
        return folder.write(name, "<body style='margin: 0; background: " + colour + "'>" + text + "</body>");
    }

    void open(const std::string &page)
    {
        viewer_open(viewer, page);
        settle();
    }

    static void settle() { run_until_quiet(); }

    // The colour that the reader sees at a place of the page.
    std::string colour(int x = 300, int y = 300)
    {
        // The picture is as large as the visible part of the view, so x and y count from its top
        // left corner, however far the page is scrolled. They aren't checked and have to lie
        // within the view.
        GtkWidget *view = GTK_WIDGET(viewer.view);
        const Owned<cairo_surface_t, cairo_surface_destroy> picture(cairo_image_surface_create(
            CAIRO_FORMAT_RGB24, gtk_widget_get_allocated_width(view), gtk_widget_get_allocated_height(view)));
        const Owned<cairo_t, cairo_destroy> cr(cairo_create(picture.get()));
        gtk_widget_draw(view, cr.get());
        cairo_surface_flush(picture.get());
        // A row of the picture may be longer than its pixels need, so the stride and not the width
        // leads from one row to the next.
        const unsigned char *row =
            cairo_image_surface_get_data(picture.get()) + y * cairo_image_surface_get_stride(picture.get());
        // Each pixel is a 32-bit number in the machine's own byte order, whose upper eight bits
        // are undefined in this format and are masked off. Yellow, for instance, is full red and
        // green: 0xffff00.
        switch (reinterpret_cast<const uint32_t *>(row)[x] & 0xffffff) {
        case 0xff0000:
            return "red";
        case 0x00ff00:
            return "lime";
        case 0x0000ff:
            return "blue";
        case 0xffff00:
            return "yellow";
        case 0xffffff:
            return "white";
        default:
            return "another";
        }
    }

    void click(int x, int y)
    {
        GtkWidget *view = GTK_WIDGET(viewer.view);
        // The events come in the order of a real click: the pointer reaches the place before the
        // button goes down and up.
        for (GdkEventType type : {GDK_MOTION_NOTIFY, GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE}) {
            const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(type));
            // Freeing the event also drops a reference to its window, so it gets one of its own.
            // The bin window moves with the scrolled content, so x and y count from the top of the
            // page here, unlike in colour().
            event->any.window = GDK_WINDOW(g_object_ref(gtk_layout_get_bin_window(GTK_LAYOUT(view))));
            if (type == GDK_MOTION_NOTIFY) {
                event->motion.x = x;
                event->motion.y = y;
            } else {
                event->button.button = GDK_BUTTON_PRIMARY;
                event->button.x = x;
                event->button.y = y;
            }
            gtk_widget_event(view, event.get());
        }
        settle();
    }

    // Members are made in this order, before the constructor's body writes pages, and destroyed
    // after the destructor's body has closed the window.
    ScratchFolder folder;
    Viewer viewer = {};
};
} // namespace

TEST_F(ViewerTest, FollowsLinksFromTheFolderOfThePage)
{
    // Ends within the href attribute: each use adds the target and the closing quote. The block is
    // 100 pixels high, so a click at 50, 50 hits it when it stands at the top.
    const std::string link = "<a style='display: block; height: 100px' href='";
    write_page("deep/a.html", "lime", link + "b.html#down'>b</a>");
    // White fills the first 2000 pixels, so yellow at 300, 300 proves that the page was scrolled
    // to the part. The block after the link leaves enough page below for the part to reach the
    // top.
    write_page("deep/b.html", "yellow",
               "<div style='height: 2000px; background: white'></div><a name=down></a>" + link + "#top'>top</a>" +
                   "<div style='height: 2000px'></div>");
    open(folder / "deep/a.html");
    EXPECT_EQ(colour(), "lime");
    click(50, 50);
    EXPECT_EQ(colour(), "yellow") << "the page begins with the part that the link names";
    EXPECT_EQ(viewer.history.pages.back().page, (folder / "deep/b.html") + "#down");

    // Names of parts may hold anything.
    const std::string far_down = "<div style='height: 2000px; background: white'></div>";
    // The first target is percent-encoded in the link but not in the name, and the colon in the
    // second must not be taken for the end of a scheme.
    write_page("deep/parts.html", "lime",
               link + "#with%20blank'>1</a>" + far_down + "<a name='with blank'></a>" + link + "#sec:last'>2</a>" +
                   far_down + "<a name='sec:last'></a>" + far_down);
    g_signal_emit_by_name(viewer.view, "link-clicked", "parts.html");
    settle();
    for (const char *part : {"#with%20blank", "#sec:last"}) {
        // click() counts from the top of the page, so the scrolled distance is added. The first
        // link is at the top to begin with, and the second is there once the first has been
        // followed.
        click(50, 50 + int(gtk_adjustment_get_value(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewer.view)))));
        EXPECT_EQ(viewer.history.pages.back().page, (folder / "deep/parts.html") + part);
        EXPECT_GT(gtk_adjustment_get_value(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewer.view))), 1900);
    }
}

// The palmtop's screen is narrower than the window would like to be: what stands before the part then takes more lines.
TEST_F(ViewerTest, KeepsWhatIsReadInSightWhenThePageGetsNarrower)
{
    std::string words, rows;
    // Enough words to fill many lines, whose number and thus the height above the part depend on
    // the width.
    for (int i = 0; i < 2000; ++i)
        words += "word ";
    // Twenty rows of 50 pixels, of which the tenth is yellow: it lies 450 to 500 pixels below the
    // end of the blue part.
    for (int i = 0; i < 20; ++i)
        rows += "<div style='height: 50px; background: " + std::string(i == 9 ? "yellow" : "white") + "'></div>";
    write_page("a.html", "lime",
               words + "<div id=part style='height: 50px; background: blue'></div>" + rows + words + words);
    open((folder / "a.html") + "#part");
    const auto resize = [&](int width) {
        gtk_window_resize(GTK_WINDOW(viewer.window), width, 600);
        settle();
        // The window may be given another width than it asked for, and the colours below would
        // then prove nothing.
        ASSERT_EQ(gtk_widget_get_allocated_width(gtk_widget_get_parent(GTK_WIDGET(viewer.view))), width);
    };
    for (const int width : {400, 700}) {
        resize(width);
        // The blue part is 50 pixels high, so it fills 5 and 45, and 55 is in the first white row.
        // Any shift of more than a few pixels changes one of the three.
        EXPECT_EQ(colour(300, 5) + colour(300, 45) + colour(300, 55), "bluebluewhite") << width;
    }
    GtkAdjustment *place = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewer.view));
    // Blue takes 50 pixels and nine white rows 450, so 520 lies 20 pixels into the yellow row. Its
    // remaining 30 pixels are at the top: yellow at 25, white at 35. Here what has to stay is a
    // place within a block, not the part named in the address.
    gtk_adjustment_set_value(place, gtk_adjustment_get_value(place) + 500 + 20);
    resize(400);
    EXPECT_EQ(colour(300, 25) + colour(300, 35), "yellowwhite");
}

TEST_F(ViewerTest, GoesBackToWhereAPageWasLeft)
{
    const std::string text = "<div style='height: 3000px'></div><a name=part></a><div style='height: 3000px'></div>";
    const std::string first = write_page("a.html", "lime", text);
    write_page("b.html", "yellow", text);
    open(first);
    GtkAdjustment *place = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewer.view));
    // The toolbar is the first child of the window's box; its button 0 goes back and button 1
    // forward. The list of children is ours to free, the children are not.
    const auto press = [&](int button) {
        const Owned<GList, g_list_free> rows(
            gtk_container_get_children(GTK_CONTAINER(gtk_bin_get_child(GTK_BIN(viewer.window)))));
        g_signal_emit_by_name(gtk_toolbar_get_nth_item(GTK_TOOLBAR(rows->data), button), "clicked");
        settle();
        return colour() + " " + std::to_string(int(gtk_adjustment_get_value(place)));
    };
    gtk_adjustment_set_value(place, 1234);
    g_signal_emit_by_name(viewer.view, "link-clicked", "b.html#part");
    settle();
    EXPECT_EQ(gtk_adjustment_get_value(place), 3000);
    // Leaves the second page at its top. Going forward again has to restore 0, not jump to the
    // part at 3000 that its address names.
    gtk_adjustment_set_value(place, 0);
    EXPECT_EQ(press(0), "lime 1234");
    EXPECT_EQ(press(1), "yellow 0");
}

TEST_F(ViewerTest, AKeyLeadsAWholePageOn)
{
    g_object_set(gtk_settings_get_default(), "gtk-enable-animations", true, nullptr); // it glides there
    open(write_page("long.html", "lime", "<div style='height: 5000px'></div>"));
    write_page("wide.html", "lime", "<div style='height: 5000px; width: 5000px'></div>"); // with a scroll bar below
    GtkAdjustment *place = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewer.view));
    for (const char *page : {"long.html", "wide.html"}) {
        g_signal_emit_by_name(viewer.view, "link-clicked", page);
        settle();
        gboolean done;
        // The signal returns a value, so emitting it needs a place for that, though the test
        // doesn't use it.
        g_signal_emit_by_name(gtk_widget_get_parent(GTK_WIDGET(viewer.view)), "scroll-child", GTK_SCROLL_PAGE_DOWN,
                              false, &done);
        // Asked anew for each page, because the horizontal scroll bar of the wide one leaves less
        // height to show, and a step has to be shorter there.
        const double there = gtk_adjustment_get_page_increment(place);
        // Gliding takes many frames. The limit of 100 rounds makes a movement that stops short
        // fail below and not hang.
        for (int i = 0; i < 100 && gtk_adjustment_get_value(place) < there; ++i)
            settle();
        EXPECT_EQ(gtk_adjustment_get_value(place), there) << page;
    }
    g_object_set(gtk_settings_get_default(), "gtk-enable-animations", false, nullptr);
}

TEST_F(ViewerTest, HasLettersAsLargeAsThePersonWantsThem)
{
    g_object_set(gtk_settings_get_default(), "gtk-font-name", "Sans 30", nullptr);
    // The block is two em high, so the place where yellow ends tells how large the letters are.
    open(write_page("a.html", "lime", "<div style='height: 2em; background: yellow'></div>"));
    EXPECT_EQ(colour(300, 80) + colour(300, 100), "yellowlime");
    // The settings belong to the whole process, and later tests would otherwise inherit the large
    // letters.
    gtk_settings_reset_property(gtk_settings_get_default(), "gtk-font-name");
}

TEST_F(ViewerTest, ShowsThePicturesOfThePage)
{
    const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 20, 20));
    gdk_pixbuf_fill(picture.get(), 0x0000ffff);
    gdk_pixbuf_save(picture.get(), (folder / "blue.png").c_str(), "png", nullptr, nullptr);
    write_page("a.html", "lime", "<img src='blue.png' width=50 height=40><img src='missing.png'>");
    open(folder / "a.html");
    // This place lies outside the 20 by 20 pixels of the file but within the 50 by 40 that the
    // page asks for, so the picture must have been scaled.
    EXPECT_EQ(colour(25, 20), "blue");
    EXPECT_EQ(colour(60, 20), "lime");
}

TEST_F(ViewerTest, DecodesPicturesNoLargerThanTheyAreShown)
{
    Ref photograph(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 3200, 1600));
    gdk_pixbuf_fill(photograph.get(), 0x0000ffff);
    gdk_pixbuf_save(photograph.get(), (folder / "large.jpg").c_str(), "jpeg", nullptr, "quality", "100", nullptr);
    Picture picture(folder / "large.jpg");
    EXPECT_EQ(picture.width, 3200);
    const auto decoded_width = [&](int width) { return gdk_pixbuf_get_width(picture.decoded(width, width / 2)); };
    // JPEG can be decoded at a half, a quarter or an eighth of its size. For 300 an eighth is
    // enough, 3200 / 8 = 400; for 1000 a quarter would be too small with 800, so it is a half;
    // nothing is decoded larger than the file has it.
    EXPECT_EQ(decoded_width(300), 400);
    EXPECT_EQ(decoded_width(1000), 1600);
    EXPECT_EQ(decoded_width(9000), 3200);

    // The head of a picture that would fill the memory.
    folder.write("bomb.ppm", "P6 60000 60000 255\n" + std::string(100, '\0'));
    // At three bytes a pixel it would need about 10.8 GB. A width of 0 tells that the picture
    // isn't taken, and it has to be decided from the head, as the data is missing.
    EXPECT_EQ(Picture(folder / "bomb.ppm").width, 0);
}

// Pages older than style sheets.
TEST_F(ViewerTest, FollowsTheAttributesOfThePage)
{
    folder.write("old page.html", "<body bgcolor=yellow></body>");
    // The picture is missing, so its alternative text is the only thing to click on in the link.
    // The page's name has a blank, which the link writes as %20.
    folder.write(
        "a.html",
        "<body bgcolor='lime'><a href='old%20page.html'><img src=missing.png alt='&lt;Next&gt; page, please'></a>");
    open(folder / "a.html");
    EXPECT_EQ(colour(100, 100), "lime");
    click(60, 20);
    EXPECT_EQ(colour(100, 100), "yellow");
}

// Newer than the renderer, which would take what it can't read for black.
TEST_F(ViewerTest, LeavesOutStylesThatCantBeRead)
{
    // Each declaration that can't be read is dropped by itself and the one before it stays in
    // force: lime for the body, yellow for the paragraph. The semicolon within url(a;b) must not
    // end the declaration, or the height after it could be lost.
    folder.write("a.html",
                 "<style>:root { --x: red } body { background: lime; background: var(--x); color: nocolour } "
                 "@media screen { p { background: yellow; background: linear-gradient(red, url(a;b)); height: "
                 "200px } }</style><body style='margin: 0; background-color: hsl(1 2 3)'><p></p></body>");
    open(folder / "a.html");
    EXPECT_EQ(colour(), "lime");
    EXPECT_EQ(colour(300, 100), "yellow");
}

TEST_F(ViewerTest, ShowsInTimeWhatHasNoEnd)
{
    // Neither kind of tag is ever closed, so the count is also the depth of nesting. A layout that
    // measured each level twice would double its time with every level.
    for (const std::string tags : {"<table><tr><td>", "<div>"})
        EXPECT_TRUE(time_grows_with_size(15, [&](int count) {
            std::string text;
            for (int i = 0; i < count; ++i)
                text += tags + std::to_string(i);
            write_page("a.html", "lime", text);
            open(folder / "a.html");
            EXPECT_EQ(colour(700, 300), "lime");
        })) << tags;
}

TEST_F(ViewerTest, LimitsTheColumnsThatACellSpans)
{
    // Both cells ask for two thousand million columns; the second writes the first digit as &#50;,
    // so the limit has to work on the decoded value too.
    write_page(
        "a.html", "lime",
        "<table style='width: 100px' cellspacing=0><tr><td style='background: red; color: var(--x); height: 50px' "
        "colspan=2000000000 style></td></tr><tr><td colspan='&#50;000000000' style></td></tr></table>");
    open(folder / "a.html");
    EXPECT_EQ(colour(50, 40), "red");
}

TEST_F(ViewerTest, AnswersWhileALargePageIsMade)
{
    std::string text;
    while (text.size() < 100'000)
        text += "<p>words</p>";
    write_page("large.html", "lime", text);
    write_page("larger.html", "blue", text + "<p>more</p>");
    open(write_page("a.html", "yellow"));
    g_signal_emit_by_name(viewer.view, "link-clicked", "large.html");
    // Looked at without settling: the old page stays in sight while the new one is being made.
    EXPECT_EQ(colour(), "yellow");
    while (viewer.view->waiting)
        settle();
    EXPECT_EQ(colour(), "lime");

    g_signal_emit_by_name(viewer.view, "link-clicked", "larger.html"); // and another one, before that has come
    g_signal_emit_by_name(viewer.view, "link-clicked", "a.html");
    while (viewer.view->waiting)
        settle();
    // The last link wins. If the larger page still arrived after it, the place would be blue.
    EXPECT_EQ(colour(), "yellow");
}

TEST_F(ViewerTest, ShowsAnyPage)
{
    std::vector<std::string> pages = {
        "<body bgcolor=lime><table border=1><caption>c<tr><th rowspan=2>a<td "
        "colspan=3>b<table><tr><td>c</table></table>"
        "<div style='float: left; width: 50%; position: absolute; margin: -5px auto; border: 1px dashed red'>x</div>"
        "<ol type=A start=-3><li value=9>1<ul><li>2</ol><pre>\t a\n</pre><img src=a.png width=10% align=left "
        "alt='&amp;'>"
        "<style>p:nth-child(2n+1)::before, a > b { content: attr(id) 'x'; display: inline-block; line-height: 0 "
        "}</style>"
        "<p id=a>&#x1F642;&nbsp;<a href='#a'>b<br clear=all><hr size=3 width=1></p><!-- c "
        "--><select><option>d</select>"};
    for (const char *page : {"mokar.html", "panel.html"})
        pages.push_back(*page_read(source_path(std::string("data/help/") + page)));
    // Makes the window and the view, which the pages below are then given directly, without
    // growing the history.
    open(write_page("a.html", "lime"));
    fuzz(pages, [&](const std::string &page) {
        page_view_show(viewer.view, page_read(folder.write("fuzz.html", page)).value(), folder / "fuzz.html", "a", {});
        // The colour doesn't matter here; asking for it paints the page, so that drawing is tried
        // as well as layout.
        colour();
    });
}

TEST_F(ViewerTest, ReadsAStyleSheetThatImportsItselfOnce)
{
    // The rules after the import still have to count: the paragraph is 400 pixels high and so
    // covers the place that is looked at.
    folder.write("circle.css", "@import url(circle.css); p { background: yellow; height: 400px; margin: 0 }");
    write_page("a.html", "lime", "<link rel=stylesheet href=circle.css><p></p>");
    open(folder / "a.html");
    EXPECT_EQ(colour(), "yellow");
}

TEST_F(ViewerTest, SaysWhenAPageIsMissing)
{
    testing::internal::CaptureStderr();
    open("");
    EXPECT_EQ(colour(), "red");
    // Now even the page that tells of missing ones is missing, and an empty white one takes its
    // place. The message still names the page that was asked for.
    std::filesystem::remove(folder / "help/doc-not-installed.html");
    g_signal_emit_by_name(viewer.view, "link-clicked", "http://example.org/");
    settle();
    EXPECT_EQ(colour(), "white");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Could not open \nCould not open //example.org/\n");
}
