// What is drawn on a sheet looks alike on the screen and on paper, and comes back from files.

#include "canvas/canvas.h"
#include "core/command/cmd_object_format.h"
#include "core/command/command.h"
#include "core/file/xml_object.h"
#include "core/sheet/sort.h"
#include "objects/drawing.h"
#include "objects/image_object.h"
#include "objects/object_view.h"
#include "objects/save_image.h"
#include "support/canvas_window.h"
#include "support/object_pane.h"
#include "support/paper.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <cairo-pdf.h>
#include <gmock/gmock.h>
#include <gsf/gsf-output-memory.h>

#include <fstream>

#include <sys/resource.h>
#include <unistd.h>

using testing::HasSubstr;

// The arguments are pairs of a property name and its value, and the closing null ends the list for
// g_object_new. They pass through C varargs, where nothing checks or converts them, so each value
// must already have the type its property expects.
template <class... Property>
static Ref<SheetObject> make(GType type, Property... property)
{
    return Ref(static_cast<SheetObject *>(g_object_new(type, property..., nullptr)));
}

// Puts an object over a range of cells and hands it back, so that calls can be nested. The
// direction says which way it runs from its start corner, which matters for lines and arrows.
static Ref<SheetObject> place(Sheet *sheet, Ref<SheetObject> so, const Range &cells, int direction = SO_DIR_DOWN_RIGHT)
{
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &cells, nullptr, nullptr, direction);
    // The last two entries belong to the end corner. Measured from the end, the object reaches
    // over the whole of its last cell, so {{0, 0}, {1, 4}} covers two columns and five rows.
    anchor.type[2] = anchor.type[3] = SO_ANCHOR_FROM_END;
    sheet_object_set_anchor(so.get(), &anchor);
    sheet_object_set_sheet(so.get(), sheet);
    return so;
}

// Gives the XML of one object as text, so that two objects can be compared by comparing strings.
// The element is never linked into the document and so has an owner of its own; declared last, it
// is freed before the context and the document.
static std::string written(const SheetObject *so)
{
    const Owned<xmlDoc, xmlFreeDoc> document(xmlNewDoc(nullptr));
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.get(), nullptr, nullptr));
    const Owned<xmlNode, xmlFreeNode> element(xml_write_sheet_object(ctxt.get(), so));
    const Owned<xmlBuffer, xmlBufferFree> text(xmlBufferCreate());
    // Level 0 and format 0 add no indentation, so the text holds nothing that the writer did not
    // put there.
    xmlNodeDump(text.get(), document.get(), element.get(), 0, 0);
    return reinterpret_cast<const char *>(xmlBufferContent(text.get()));
}

// The way back from written(): the root element of the text is taken as the object. The parsed
// document is freed on return, so the object must not point into it.
static Ref<SheetObject> read(const std::string &text)
{
    const Owned<xmlDoc, xmlFreeDoc> document(xmlReadMemory(text.c_str(), int(text.size()), nullptr, nullptr, 0));
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.get(), nullptr, nullptr));
    return Ref(xml_read_sheet_object(ctxt.get(), xmlDocGetRootElement(document.get())));
}

// Lends the live style and adds no reference. A change made through it reaches the object without
// its "style" property being set, which is enough before there is a view; later tests set the
// property instead. The cast is unchecked and fits only objects built on SODrawing.
static OvgStyle *style_of(const Ref<SheetObject> &so)
{
    return static_cast<SODrawing *>(so.get())->style.get();
}

TEST(Drawing, ComesBackFromFiles)
{
    core_start();
    object_views_init();
    // The label holds characters that XML must escape, so a writer or reader that forgets one side
    // of this fails here.
    const Ref wide = make(qdl_so_filled_get_type(), "text", "R&D <1>");
    style_of(wide)->outline.width = 0.5;
    // Colours are RGBA with eight bits each, and the file has sixteen bits for each part and no
    // alpha: 0xff0000ff is written as FFFF:0:0.
    style_of(wide)->outline.color = 0xff0000ff;
    const struct {
        Ref<SheetObject> so;
        const char *expected;
    } cases[] = {
        {make(qdl_so_filled_get_type()), "<SheetObjectFilled Type=\"101\" Width=\"0.000000\" OutlineColor=\"0:0:0\" "
                                         "FillColor=\"FFFF:FFFF:FFFF\" ObjectBound="},
        {wide, "Width=\"0.5\" OutlineColor=\"FFFF:0:0\" FillColor=\"FFFF:FFFF:FFFF\" Label=\"R&amp;D &lt;1&gt;\""},
        {make(qdl_so_filled_get_type(), "is-oval", true), "Type=\"102\""},
        {make(qdl_so_polygon_get_type()), "<Point x=\"1\" y=\"0.000000\"/>"},
        {make(qdl_so_line_get_type()), "Type=\"1\" ObjectBound="},
        {make(qdl_so_line_get_type(), "is-arrow", true),
         "Type=\"2\" ArrowShapeA=\"8\" ArrowShapeB=\"10\" ArrowShapeC=\"3\" ObjectBound="},
    };
    // Each case names only the part of the text that matters to it, but reading back and
    // duplicating must both reproduce the whole text. What the writer leaves out would go
    // unnoticed here.
    for (const auto &[so, expected] : cases) {
        const std::string text = written(so.get());
        EXPECT_THAT(text, HasSubstr(expected));
        EXPECT_EQ(written(read(text).get()), text);
        EXPECT_EQ(written(Ref(sheet_object_dup(so.get())).get()), text);
    }
    // As old files have them: without a style, and with lines and arrows exchanged.
    EXPECT_THAT(written(read("<Ellipse Width='2' FillColor='0:FFFF:0'/>").get()),
                HasSubstr("Type=\"102\" Width=\"2\""));
    EXPECT_THAT(written(read("<Line Width='2' FillColor='0:FFFF:0'/>").get()),
                HasSubstr("FillColor=\"0:FFFF:0\" Width=\"2\" Type=\"2\""));
    EXPECT_THAT(written(read("<Arrow/>").get()), HasSubstr("Type=\"1\""));
    // Anchor types 0 and 33 both come back as 16, while 17 is kept.
    EXPECT_THAT(written(read("<Line ObjectAnchorType='0 17 33 17'/>").get()),
                HasSubstr("ObjectAnchorType=\"16 17 16 17\""));
}

TEST(Drawing, WearsItsStyleOnTheScreen)
{
    CanvasWindow seen;
    TestPane pane(seen.root);
    TestBook book;
    object_views_init();
    const Ref box = place(book.sheet(), make(qdl_so_filled_get_type()), {{0, 0}, {1, 4}});
    sheet_object_new_view(box.get(), &pane);
    // The comma operator lets the canvas finish drawing before the pixel is read; without that an
    // old picture could be judged.
    const auto colour = [&](int x, int y) { return seen.settle(), seen.colour(x, y); };
    // The default outline has width 0 and is still seen as a black edge. The pixel at 60,40 lies
    // well inside the box and shows the white fill.
    EXPECT_EQ(colour(0, 40), 0u);
    EXPECT_EQ(colour(60, 40), 0xFFFFFFu);

    // The first reference shares the style that the box wears now, the second is a copy. Changing
    // the copy therefore leaves intact what undo must bring back.
    const Ref before = Ref<OvgStyle>::share(style_of(box)), red(ovg_style_dup(before.get()));
    ov_pattern_set_solid(&red->fill.pattern, 0xff0000ff);
    red->outline.width = 6;
    g_object_set(box.get(), "style", red.get(), nullptr);
    // The new style is already on the box at this point. The command gets the old one, which is
    // what command_undo() puts back below.
    cmd_object_format(book.wbc, box.get(), reinterpret_cast<GObject *>(before.get()));
    EXPECT_EQ(colour(60, 40), 0xFF0000u);
    // Two pixels from the edge is inside the outline only because it is now 6 wide; were the width
    // ignored, this pixel would show the red fill.
    EXPECT_EQ(colour(2, 40), 0u);
    command_undo(book.wbc);
    EXPECT_EQ(colour(60, 40), 0xFFFFFFu);

    red->fill.type = OVG_FILL_STYLE_GRADIENT; // from red to black, within dashes
    red->fill.pattern.back = 0xff0000ff;
    red->fill.pattern.fore = 0x000000ff;
    red->outline.color = 0x0000ffff;
    red->outline.dash = OV_LINE_DOT;
    g_object_set(box.get(), "style", red.get(), nullptr);
    // Red is the highest byte of the number, so a difference above 0x400000 means that red fades
    // by about a quarter of its range or more between y = 15 and y = 60.
    EXPECT_GT(colour(60, 15), colour(60, 60) + 0x400000u);
    // Counts pixels with full blue among 100 along the upper edge. An unbroken blue line would
    // give 100, so a count between 20 and 80 shows that there are gaps.
    int blue = 0;
    for (int x = 10; x < 110; ++x)
        blue += (colour(x, 0) & 0xff) == 0xff;
    EXPECT_TRUE(20 < blue && blue < 80) << blue;
    EXPECT_THAT(script_of([&](cairo_t *cr) { sheet_object_print(box.get(), cr, 100, 50); }),
                testing::AllOf(HasSubstr("linear"), HasSubstr("set-dash")));
    // The box gets its white fill back because it lies behind the line that follows, and that line
    // is judged against white.
    g_object_set(box.get(), "style", before.get(), nullptr);

    const Ref line = place(book.sheet(), make(qdl_so_line_get_type()), {{0, 0}, {1, 4}});
    sheet_object_new_view(line.get(), &pane);
    // The line joins opposite corners of the cells and passes here near its middle. Smoothing may
    // lighten the pixel, so it need only be dark and not quite black.
    EXPECT_LT(colour(64, 42), 0x808080u);
    const Ref none(ovg_style_dup(style_of(line)));
    // A colour of 0 has no alpha either, so the line vanishes and the white box shows through.
    none->line.color = 0;
    g_object_set(line.get(), "style", none.get(), nullptr);
    EXPECT_EQ(colour(64, 42), 0xFFFFFFu);
}

TEST(Drawing, ATextGrowsWithItsBox)
{
    CanvasWindow seen;
    TestPane pane(seen.root);
    TestBook book;
    object_views_init();
    const Ref box = place(book.sheet(), make(qdl_so_filled_get_type(), "text", "some words"), {{0, 0}, {1, 4}});
    sheet_object_new_view(box.get(), &pane);
    // The view is itself a canvas group. Its last child is the text as long as there is one, and
    // the shape comes before it.
    const auto *group = reinterpret_cast<OvCanvasGroup *>(box->views.front());
    // The corners are given in reverse, from 100,50 to 0,0, and the text must still get a box with
    // its smaller coordinates first.
    const double coords[] = {100, 50, 0, 0};
    const auto text_width = [&] {
        sheet_object_view_set_bounds(box->views.front(), coords, true);
        seen.settle();
        double width;
        g_object_get(group->last_child, "text_width", &width, nullptr);
        return width;
    };
    const double once = text_width();
    // The text keeps 5 units free at the left and right and 3 above and below: 100 by 50 becomes
    // 5,3,95,47.
    EXPECT_EQ(box_of(group->last_child), "5,3,95,47");
    ov_canvas_set_pixels_per_unit(seen.canvas, 4);
    // Measured in canvas units the text should stay as wide as before, give or take the rounding
    // of its letters. The call also lays the view out anew at the new scale, which the next check
    // depends on.
    EXPECT_NEAR(text_width(), once, 3);
    // The same margins at four pixels per unit: 5, 3, 95 and 47 become 20, 12, 380 and 188.
    EXPECT_EQ(box_of(group->last_child), "20,12,380,188");
    g_object_set(box.get(), "text", nullptr, nullptr);
    // Without a text its item must be gone, which leaves the shape as first and last child at
    // once.
    EXPECT_EQ(group->first_child, group->last_child);
}

TEST(Drawing, PrintsAsItIsSeen)
{
    TestBook book;
    (void)qdl_so_polygon_get_type(); // files name it
    const auto printed = [&](const Ref<SheetObject> &so) {
        return script_of([&](cairo_t *cr) { sheet_object_print(so.get(), cr, 100, 50); });
    };
    // Bit 0x01 makes the line run rightwards and bit 0x10 downwards, as the paths in a box of 100
    // by 50 show. An untracked direction is drawn as if both were set.
    const struct {
        int direction;
        const char *path;
    } lines[] = {{0x00, "100 50 m 0 0 l"},
                 {0x01, "0 50 m 100 0 l"},
                 {0x10, "100 0 m 0 50 l"},
                 {0x11, "0 0 m 100 50 l"},
                 {SO_DIR_UNTRACKED, "0 0 m 100 50 l"}};
    for (const auto &[direction, path] : lines)
        EXPECT_THAT(printed(place(book.sheet(), make(qdl_so_line_get_type()), {}, direction)), HasSubstr(path))
            << direction;
    // Points are fractions of the box: 0.5,0 lands at 50,0 and 0,0.5 at 0,25. The path is closed
    // though the first point is not repeated.
    const std::string kite = printed(place(book.sheet(),
                                           read("<SheetObjectPolygon><Point x='0.5' y='0'/><Point x='1' y='1'/>"
                                                "<Point x='0' y='0.5'/></SheetObjectPolygon>"),
                                           {}));
    EXPECT_THAT(kite, HasSubstr("50 0 m 100 50 l 0 25 l h"));

    const Ref arrow = place(book.sheet(), make(qdl_so_line_get_type(), "is-arrow", true), {});
    const std::string level = script_of([&](cairo_t *cr) { sheet_object_print(arrow.get(), cr, 100, 0); });
    // The default shape 8, 10, 3 on a level arrow with its tip at x = 100: the barbs lie 10 back
    // and 3 to each side, at 90,3 and 90,-3, and the notch 8 back, at 92.
    EXPECT_THAT(level, HasSubstr("100 0 m 90 3 l 92 0 l 90 -3 l h"));
    // The shaft ends in the notch at 92 and not at the tip, so its width cannot show beyond the
    // point.
    EXPECT_THAT(level, HasSubstr("0 0 m 92 0 l"));

    EXPECT_EQ(texts(printed(place(book.sheet(), make(qdl_so_filled_get_type(), "text", "words"), {}))), "words@3,11");
    EXPECT_EQ(texts(printed(place(book.sheet(), make(qdl_so_filled_get_type(), "text", "words", "is-oval", true), {}))),
              "");
    const Ref figures = place(book.sheet(), make(qdl_so_filled_get_type(), "text", "11111 11111"), {});
    const std::string in_one_line =
        texts(script_of([&](cairo_t *cr) { sheet_object_print(figures.get(), cr, 64, 30); }));
    EXPECT_THAT(in_one_line, HasSubstr("11111 11111")) << "as on the screen";
}

// ---- Pictures

static std::string picture_file(int width, int height, const char *type = "png")
{
    const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, width, height));
    // The colour is plain and opaque; the tests here care about size and bytes, not about what is
    // seen.
    gdk_pixbuf_fill(picture.get(), 0x336699ff);
    char *bytes = nullptr;
    gsize size = 0;
    EXPECT_TRUE(gdk_pixbuf_save_to_buffer(picture.get(), &bytes, &size, type, nullptr, nullptr));
    // The length is passed along because picture data contains zero bytes. The string copies the
    // data before the temporary owner frees the buffer.
    return std::string(OwnedText(bytes).get(), size);
}

static Ref<SheetObject> image(const char *type, const std::string &file)
{
    // g_bytes_new copies the data, so the caller's string may go away afterwards.
    const Owned<GBytes, g_bytes_unref> bytes(g_bytes_new(file.data(), file.size()));
    return Ref(sheet_object_image_new(type, bytes.get()));
}

static std::string size_of(const Ref<SheetObject> &so)
{
    double width, height;
    sheet_object_default_size(so.get(), &width, &height);
    // Fractions are cut off, not rounded.
    return std::to_string(int(width)) + "x" + std::to_string(int(height));
}

TEST(Image, ThatBeginsAboveItsRowGoesToTheFirstOneAndBack)
{
    TestBook book("b\nc\na");
    const Ref photo = image("", picture_file(4, 4));
    SheetObjectAnchor anchor;
    // Only the last tenth of row 1 is covered but most of row 2, so the picture belongs to row 2,
    // the one with "a".
    anchor.cell_bound = {{1, 1}, {1, 2}};
    anchor.offset[1] = 0.9F;
    anchor.offset[3] = 0.8F;
    sheet_object_set_anchor(photo.get(), &anchor);
    sheet_object_set_sheet(photo.get(), book.sheet());
    SortData data = {book.sheet(), {{0, 0}, {1, 2}}, {{0, false, false}}, true, false};
    // Sorting moves "a" from row 2 to row 0. The picture would then begin a tenth of a row above
    // the sheet, so its start is held at row 0.
    const SortPermutation order = sort_contents(&data);
    EXPECT_EQ(sheet_object_cells(photo.get()).start.row, 0);
    // The inverse order moves things back. The picture returns to row 2 and now begins there,
    // since the part above was given up.
    sort_position(&data, sort_permute_invert(order));
    EXPECT_EQ(sheet_object_cells(photo.get()).start.row, 2);
}

TEST(Image, GoesWithItsRowWhenThatIsSorted)
{
    TestBook book("b\na\nd\nc");
    const Ref photo = image("", picture_file(4, 4)), wide = image("", picture_file(4, 4)),
              high = image("", picture_file(4, 4)), broad = image("", picture_file(4, 4));
    // The order b, a, d, c sorts to a, b, c, d, so rows 0 and 1 change places, and so do 2 and 3.
    // The first picture hardly touches row 1 and follows row 0; the second spans two and a half
    // rows and stays; the third lies mostly in row 3.
    for (const auto &[so, first_row, start, last_row, end] :
         {std::tuple(photo.get(), 0, 0.F, 1, 0.1F), {wide.get(), 0, 0.F, 2, 0.5F}, {high.get(), 2, 0.9F, 3, 0.8F}}) {
        SheetObjectAnchor anchor;
        anchor.cell_bound = {{1, first_row}, {1, last_row}};
        anchor.offset[1] = start;
        anchor.offset[3] = end;
        sheet_object_set_anchor(so, &anchor);
        sheet_object_set_sheet(so, book.sheet());
    }
    SheetObjectAnchor anchor;
    // This one reaches into column 2, outside the sorted columns 0 and 1, but it begins in column
    // 1 and so moves along.
    anchor.cell_bound = {{1, 0}, {2, 0}};
    anchor.offset[0] = 0.6F;
    anchor.offset[2] = anchor.offset[3] = 0.8F;
    sheet_object_set_anchor(broad.get(), &anchor);
    sheet_object_set_sheet(broad.get(), book.sheet());
    SortData data = {book.sheet(), {{0, 0}, {1, 3}}, {{0, false, false}}, true, false};
    sort_contents(&data);
    EXPECT_EQ(photo->anchor.cell_bound.start.row, 1);
    EXPECT_EQ(broad->anchor.cell_bound.start.row, 1) << "it begins in the list";
    EXPECT_EQ(high->anchor.cell_bound.end.row, 2) << "nearly all of it was in the last row";
    EXPECT_EQ(wide->anchor.cell_bound.start.row, 0) << "it belongs to no row";
}

TEST(Image, IsCroppedAndComesBackFromFiles)
{
    core_start();
    const struct {
        int width;
        double left, right;
        const char *seen;
    } cases[] = {{7, 0.5, 0, "3x40"}, {200, 0.25, 0.25, "100x40"}, {200, 0, 0, "200x40"}, {200, 0.75, 0.75, "200x40"}};
    for (const auto &[width, left, right, seen] : cases) {
        const Ref picture = image("", picture_file(width, 40));
        sheet_object_image_set_crop(picture.get(), left, 0, right, 0);
        EXPECT_EQ(size_of(picture), seen);
        const std::string text = written(picture.get());
        EXPECT_THAT(text, HasSubstr("image-type=\"png\"")) << "found out from the bytes";
        const Ref again = read(text);
        EXPECT_EQ(size_of(again), seen);
        EXPECT_EQ(written(again.get()), text);
    }
    const Ref broken = image("", "no picture");
    EXPECT_EQ(size_of(broken), "72x72");
    // Bytes that cannot be shown are still kept, so saving a file does not lose them.
    EXPECT_EQ(written(read(written(broken.get())).get()), written(broken.get()));
    EXPECT_EQ(size_of(read("<SheetObjectImage/>")), "72x72");
}

TEST(Image, StandsUprightAsTheCameraWasHeld)
{
    core_start();
    std::string photograph = picture_file(400, 200, "jpeg");
    // The literal is split because a hex escape takes in every hex digit after it, and the E of
    // "Exif" is one.
    constexpr char turned[] = "\xff\xe1\0\x22"
                              "Exif\0\0II*\0\x08\0\0\0\1\0\x12\1\3\0\1\0\0\0\6\0\0\0\0\0\0";
    // The block goes in right after the two bytes that open a JPEG file. Its size comes from
    // sizeof, since it holds zero bytes at which a C string would end.
    photograph.insert(2, turned, sizeof turned);
    EXPECT_EQ(size_of(image("jpeg", photograph)), "200x400");
}

TEST(Image, TakesNoMoreMemoryThanItNeeds)
{
    core_start();
    // Without a write function the PDF goes nowhere; only the drawing matters here.
    const Owned<cairo_surface_t, cairo_surface_destroy> paper(
        cairo_pdf_surface_create_for_stream(nullptr, nullptr, 600, 800));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(paper.get()));
    const Ref wide = image("png", picture_file(40000, 2)); // cairo draws none that is so wide
    sheet_object_print(wide.get(), cr.get(), 400, 20);
    // A cairo context keeps its first error, so one look at the end covers the whole drawing.
    EXPECT_EQ(cairo_status(cr.get()), CAIRO_STATUS_SUCCESS);

    gsize size; // of a file that claims to be a picture of 30,000 by 30,000 pixels
    const OwnedText bytes(reinterpret_cast<char *>(g_base64_decode(
        "iVBORw0KGgoAAAANSUhEUgAAdTAAAHUwCAIAAADpRW/tAAAACElEQVR4nAMAAAAAAUgGidIAAAAASUVORK5CYII=", &size)));
    const Ref huge = image("png", std::string(bytes.get(), size));
    // A picture that is refused takes the same default size as a broken one.
    EXPECT_EQ(size_of(huge), "72x72");
    EXPECT_EQ(sheet_object_image_refusal(huge.get(), "It"),
              "It has 900 million pixels, and no more than 100 million can be shown.");
    // The wide picture has only 80,000 pixels. The limit concerns their number, not the length of
    // one side.
    EXPECT_EQ(sheet_object_image_refusal(wide.get(), "It"), std::nullopt);
}

// Whether all its pixels can be had, when the program may only grow by so many bytes.
static bool comes_whole(const Ref<SheetObject> &picture, rlim_t room)
{
    // The first number in statm is the size of the address space in pages, the same thing that
    // RLIMIT_AS limits.
    std::ifstream status("/proc/self/statm");
    rlim_t pages;
    status >> pages;
    rlimit before;
    getrlimit(RLIMIT_AS, &before);
    // Only the soft limit is lowered. The hard one stays, since a process without privileges could
    // not raise it again afterwards.
    const rlimit little = {pages * rlim_t(sysconf(_SC_PAGESIZE)) + room, before.rlim_max};
    setrlimit(RLIMIT_AS, &little);
    GdkPixbuf *whole = nullptr;
    g_object_get(picture.get(), "pixbuf", &whole, nullptr);
    // The limit is lifted before anything else is done, so that the rest of the test can allocate.
    // The pixbuf stays null when it could not be had.
    setrlimit(RLIMIT_AS, &before);
    return Ref(whole).get();
}

TEST(Image, StaysWhenThereIsNoMemoryForAllOfIt)
{
    core_start();
    const Ref photograph = image("jpeg", picture_file(4000, 4000, "jpeg"));
    EXPECT_EQ(size_of(photograph), "4000x4000");
    // 4000 by 4000 pixels of three bytes take 48 million bytes, and 32 << 20 allows about 33.5
    // million. The picture must report failure and still know its size afterwards.
    EXPECT_FALSE(comes_whole(photograph, 32 << 20));
    EXPECT_EQ(size_of(photograph), "4000x4000");
}

// These stand outside the test because the lambda that fills one and reads the other captures
// nothing.
static std::vector<ImageFormat> offered;
static std::string saved_to;

TEST(Image, IsSavedAsItWas)
{
    core_start();
    const ScratchFolder folder;
    saved_to = "file://" + (folder / "saved");
    // Takes the place of the question to the user: it notes the formats on offer, picks the first
    // and names the file.
    image_save_ask = [](SheetControl *, const std::vector<ImageFormat> &formats, int *format) {
        offered = formats;
        *format = 0;
        return std::optional(saved_to);
    };
    const std::string file = picture_file(20, 10);
    const struct {
        const char *type, *extension;
        size_t count;
    } cases[] = {
        {"png", "png", 2}, {"jpeg", "jpg", 1}, {"tiff", "tiff", 1}, {"abc", "abc", 3}, {"x/../.bashrc", "", 3}};
    // The bytes are the same PNG in each case and only the stated type differs, so the type alone
    // decides which formats are offered.
    for (const auto &[type, extension, count] : cases) {
        const Ref picture = image(type, file);
        std::vector<SheetObjectAction> menu;
        object_class<SheetObjectClass>(picture.get())->populate_menu(picture.get(), menu);
        // The action is found by its position, so the label is checked before it is called.
        EXPECT_STREQ(menu[1].label, "_Save as image");
        menu[1].func(picture.get(), nullptr);
        EXPECT_EQ(offered.front().extension, extension);
        EXPECT_EQ(offered.size(), count) << type;
        // The first format must write the bytes as they came, without converting them, even for a
        // type that is unknown or does not match them.
        EXPECT_EQ(folder.read("saved"), file);
    }
    // The hook is global, so it is cleared lest a later test save to this folder.
    image_save_ask = nullptr;
}

TEST(Image, TransparentPartsOfAPhotographAreWhite)
{
    const Ref clear(gdk_pixbuf_new(GDK_COLORSPACE_RGB, true, 8, 8, 8));
    // Every pixel is black and fully transparent. JPEG has no transparency, so merely dropping the
    // alpha would leave black.
    gdk_pixbuf_fill(clear.get(), 0);
    const Ref output(gsf_output_memory_new());
    ASSERT_TRUE(image_save_pixbuf(clear.get(), *image_format_find("jpeg"), output.get(), nullptr));
    auto *memory = GSF_OUTPUT_MEMORY(output.get());
    const Ref loader(gdk_pixbuf_loader_new());
    gdk_pixbuf_loader_write(loader.get(), gsf_output_memory_get_bytes(memory), size_t(gsf_output_size(output.get())),
                            nullptr);
    // Closing tells the loader that the data is complete; the picture is read only after that.
    gdk_pixbuf_loader_close(loader.get(), nullptr);
    // The first byte is the red of the first pixel. JPEG is lossy, so nearly white is enough.
    EXPECT_GT(gdk_pixbuf_get_pixels(gdk_pixbuf_loader_get_pixbuf(loader.get()))[0], 250);
}
