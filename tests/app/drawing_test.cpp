// A person draws, changes their mind, and finds everything again the next day.

#include "app/app_window.h"
#include "core/command/command.h"
#include "core/file/open_save.h"
#include "core/formula/range_text.h"
#include "core/io/io_context.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/workbook.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "objects/drawing.h"
#include "objects/image_object.h"
#include "support/private_display.h"
#include "support/scratch_folder.h"

// Where an object lies and to where it leads: "B3:D8 up left".
static std::string course(const Sheet *sheet)
{
    // Any count but one is returned as text, so an undone creation reads "0 objects" and a stray
    // copy shows up in the failure message.
    if (sheet->sheet_objects.size() != 1)
        return std::to_string(sheet->sheet_objects.size()) + " objects";
    const SheetObjectAnchor &anchor = sheet->sheet_objects.front()->anchor;
    // The range runs from the top left to the bottom right whichever way the arrow was drawn, so
    // the two direction bits alone tell where it leads. Dragging from D8 to B3 sets neither and
    // gives "B3:D8 up left".
    return std::string(range_name(&anchor.cell_bound)) + (anchor.direction & SO_DIR_DOWN ? " down" : " up") +
           (anchor.direction & SO_DIR_RIGHT ? " right" : " left");
}

TEST(Drawing, AnArrowKeepsItsDirection)
{
    AppWindow window;
    const Sheet *sheet = window.book.sheet();
    window.choose("CreateArrow");
    window.drag("D8", "B3");
    EXPECT_EQ(course(sheet), "B3:D8 up left");
    // The drag takes hold of one end in B3 while the other stays in D8. The box turns over to
    // D8:F10, and both direction bits have to change with it.
    window.drag("B3", "F10"); // its head
    EXPECT_EQ(course(sheet), "D8:F10 down right");
    window.choose("Undo"); // while the arrow is still selected
    EXPECT_EQ(course(sheet), "B3:D8 up left");

    const ScratchFolder folder;
    const std::string uri = "file://" + (folder / "drawn.quadrel");
    ASSERT_TRUE(wb_view_save_as(wb_control_view(window.wbcg), qdl_file_saver_get_default(), uri.c_str(),
                                QDL_CMD_CONTEXT(window.wbcg)));
    // The resize was undone before, so what is undone now is the creation itself. The redo then
    // has to bring back the direction along with the place.
    command_undo(window.wbcg);
    EXPECT_EQ(course(sheet), "0 objects");
    command_redo(window.wbcg);
    EXPECT_EQ(course(sheet), "B3:D8 up left");

    const Ref context(quadrel_io_context_new(QDL_CMD_CONTEXT(window.wbcg)));
    // The file was written while the arrow was B3:D8 up left. Reading it into a second workbook
    // shows that the direction is stored too.
    const WorkbookView *opened = wb_view_new_from_uri(uri.c_str(), nullptr, context.get(), nullptr);
    ASSERT_TRUE(opened);
    EXPECT_EQ(course(wb_view_cur_sheet(opened)), "B3:D8 up left");
    workbook_unref(wb_view_workbook(opened));
}

TEST(Drawing, TheKeysDoItAlone)
{
    AppWindow window;
    // It is static because the lambda below captures nothing. Setting it to zero on the next line
    // lets the test run repeatedly in one process.
    static int dialogs;
    dialogs = 0;
    // The replacement counts calls in place of opening the style dialog. The former function is
    // kept in before and has to be put back at the end, as the pointer is shared by the whole
    // process.
    const auto before = std::exchange(
        so_drawing_edit_style, [](SheetObject *, SheetControl *, OvgStyle *, OvgStyle *default_style, const char *) {
            const Ref owner(default_style);
            ++dialogs;
        });
    window.select("C4");
    // With the rectangle chosen, the first Return places it at the cursor in C4 and the second
    // asks for its style, hence one dialog.
    window.choose("CreateRectangle");
    window.key(GDK_KEY_Return);
    EXPECT_TRUE(course(window.book.sheet()).starts_with("C4:")) << course(window.book.sheet());
    window.key(GDK_KEY_Return);
    EXPECT_EQ(dialogs, 1);
    window.choose("Undo");
    EXPECT_EQ(course(window.book.sheet()), "0 objects");
    so_drawing_edit_style = before;
}

TEST(Drawing, APhotoIsNoLargerThanTheWindow)
{
    AppWindow window;
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    const Ref photo(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 3000, 2000));
    char *bytes;
    gsize size;
    ASSERT_TRUE(gdk_pixbuf_save_to_buffer(photo.get(), &bytes, &size, "png", nullptr, nullptr));
    // g_bytes_new_take() takes over the buffer, so bytes needs no g_free() of its own.
    const Owned<GBytes, g_bytes_unref> file(g_bytes_new_take(bytes, size));
    scg_mode_create_object(scg, sheet_object_image_new("png", file.get()));
    window.click("B2");
    ASSERT_EQ(scg->selected_objects.size(), 1u);
    // The coordinates are left, top, right and bottom. The width may exceed the pane by one pixel
    // of rounding, and 3000 by 2000 pixels must keep their ratio of 1.5.
    const ObjectCoords c = scg->selected_objects.begin()->second.coords;
    EXPECT_LE(c[2] - c[0], gtk_widget_get_allocated_width(GTK_WIDGET(scg_pane(scg, 0))) + 1);
    EXPECT_NEAR((c[2] - c[0]) / (c[3] - c[1]), 1.5, 0.02);
}

TEST(Drawing, APressMeansWhatIsSeenThere)
{
    AppWindow window;
    const SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    // The ranges are joined without a separator, so a second selected object would lengthen the
    // text and fail the comparison.
    const auto selected = [&] {
        std::string places;
        for (const auto &[so, data] : scg->selected_objects)
            places += range_name(&so->anchor.cell_bound);
        return places;
    };
    window.choose("CreateEllipse");
    window.drag("E3", "G5");
    window.select("A1");
    window.choose("CreateArrow");
    window.drag("B2", "G12"); // which leads past the ellipse, though this lies in its box
    EXPECT_EQ(selected(), "B2:G12");
    // F4 is in the boxes of both objects. In column F the line from B2 to G12 has come down to
    // about row 10, so the click belongs to the ellipse.
    window.click("F4");
    EXPECT_EQ(selected(), "E3:G5");
    // Two rows down turns E3:G5 into E5:G7.
    window.drag("F4", "F6");
    EXPECT_EQ(selected(), "E5:G7");
    // C11 is inside the arrow's box but far from its line, which passes column C near row 4. The
    // click therefore reaches the cell, and no object stays selected.
    window.click("C11");
    EXPECT_EQ(selected() + window.selection(), "$C$11");
}

TEST(Drawing, TheMenuOfOneIsAboutAllThatAreSelected)
{
    AppWindow window;
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    for (const char *corner : {"B2", "D2", "F2"}) {
        window.choose("CreateRectangle");
        window.click(corner);
    }
    // This is a copy, since the deletion below changes the sheet's own list while the pointers are
    // still needed for comparison.
    const std::vector<SheetObject *> objects = window.book.sheet()->sheet_objects;
    ASSERT_EQ(objects.size(), 3u);
    scg_object_unselect(scg, nullptr);
    scg_object_select(scg, objects[0]);
    scg_object_select(scg, objects[2]);
    // The action is called for the first object alone, yet the third has to go with it because it
    // is selected too. Delete must stay the last of the common actions for back() to find it.
    sheet_object_common_actions.back().func(objects[0], scg); // Delete
    EXPECT_EQ(window.book.sheet()->sheet_objects, std::vector{objects[1]});
}

TEST(Drawing, TheCopyIsMeantOnceItIsPasted)
{
    use_private_display(); // there is one clipboard
    AppWindow window;
    const Sheet *sheet = window.book.sheet();
    window.choose("CreateRectangle");
    window.drag("B3", "D8");
    const SheetObject *first = sheet->sheet_objects.front();
    window.choose("EditCopy");
    for (int i = 0; i < 2; ++i) // one upon the other
        window.choose("EditPaste");
    // Delete meets the copy pasted last, which is selected, so one original and two copies leave
    // two objects. The original is still at the back of the list.
    window.key(GDK_KEY_Delete);
    EXPECT_EQ(course(sheet), "2 objects");
    EXPECT_EQ(sheet->sheet_objects.back(), first);

    window.select("H9");
    window.choose("EditPaste");
    EXPECT_TRUE(wbcg_cur_scg(window.wbcg)->selected_objects.empty()) << "who was among the cells types on there";

    // The back of the list is the original. An object is selected when it is cut, unlike the cell
    // H9 before, so its copy is selected after pasting.
    scg_object_select(wbcg_cur_scg(window.wbcg), sheet->sheet_objects.back());
    window.choose("EditCut");
    window.choose("EditPaste");
    EXPECT_EQ(wbcg_cur_scg(window.wbcg)->selected_objects.size(), 1u);
    wbcg_edit_start(window.wbcg, true, true);
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
    EXPECT_TRUE(wbcg_cur_scg(window.wbcg)->selected_objects.empty()) << "a text in the edit line is followed by others";
    window.choose("CreateRectangle");
    wbcg_edit_start(window.wbcg, true, true);
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
    EXPECT_TRUE(wbcg_cur_scg(window.wbcg)->new_object) << "it still waits for its place, as a new chart does";
}
