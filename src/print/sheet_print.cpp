/*
 * Takes a request to print from the dialog or the preview to the printer or a file. A single
 * PrintRequest carries the state, and the handlers that print_operation_new connects all work on
 * it while print_operation_run waits. GTK first asks for the page with the choice of sheets and
 * has it applied; begin_print then lays out the job, and lay_paper and draw_page serve its pages.
 * A preview ends the operation, so print_with_dialog starts another with the same request. What is
 * chosen reaches the sheet through keep_with_sheet, which leaves out what was meant for one time.
 */
#include "print/sheet_print.h"

#include "core/io/cmd_context.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "print/print_preview.h"
#include "widgets/dialog.h"
#include "widgets/pop_up.h"
#include "widgets/screen_fit.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>

// The printer and its paper. All else is for one time: which pages, in which order, and into which file. A workbook that
// came by mail doesn't name one.
static void take_lasting(PrintInformation *pi, const PrintInformation &from)
{
    static constexpr const char *group = "Print Settings",
                                *lasting[] = {
                                    GTK_PRINT_SETTINGS_PRINTER,        GTK_PRINT_SETTINGS_ORIENTATION,
                                    GTK_PRINT_SETTINGS_PAPER_FORMAT,   GTK_PRINT_SETTINGS_PAPER_WIDTH,
                                    GTK_PRINT_SETTINGS_PAPER_HEIGHT,   GTK_PRINT_SETTINGS_MEDIA_TYPE,
                                    GTK_PRINT_SETTINGS_DEFAULT_SOURCE, GTK_PRINT_SETTINGS_OUTPUT_BIN,
                                    GTK_PRINT_SETTINGS_DUPLEX,         GTK_PRINT_SETTINGS_USE_COLOR,
                                    GTK_PRINT_SETTINGS_QUALITY,        GTK_PRINT_SETTINGS_RESOLUTION,
                                };
    // The key file is a copy made from `from`, and `pi` is written only at the end. So both may be
    // the same object, as in the constructor of PrintRequest.
    const PrinterConfig config = print_info_make_config(&from);
    const Owned<char *, g_strfreev> keys(g_key_file_get_keys(config.get(), group, nullptr, nullptr));
    // The names are a copy, so entries can be removed on the way; there are none when the group is
    // missing. Other groups pass whole, which is how paper and margins come along.
    for (char **key = keys.get(); key && *key; ++key)
        if (std::ranges::none_of(lasting, [&](const char *name) { return !strcmp(name, *key); }))
            g_key_file_remove_key(config.get(), group, *key, nullptr);
    print_info_load_config(pi, config.get());
}

// Those whose tabs are seen: what was hidden isn't meant for others.
static std::vector<Sheet *> seen_sheets(const Workbook *wb)
{
    // The fields start_sheet and end_sheet are positions in this list, from 0. A hidden sheet has
    // no number: if the second of three is hidden, the third has position 1.
    std::vector<Sheet *> seen;
    std::ranges::copy_if(wb->sheets, std::back_inserter(seen), &Sheet::visibility);
    return seen;
}

static Ref<GtkPageSetup> paper_of(const PrintInformation &pi)
{
    return printer_config_to_gtk(print_info_make_config(&pi).get()).page;
}

// Works on a copy of the sheet's settings, so a cancelled dialog doesn't change them. The paper in
// `offered` is made last, from the settled margins and settings, because paper_now later compares
// the choice with it.
PrintRequest::PrintRequest(WorkbookControl *wbc, Sheet *sheet, PrintRange range)
    : wbc(wbc), sheet(sheet), range(range), start_sheet(0), end_sheet(int(seen_sheets(sheet->workbook).size()) - 1),
      pi(*sheet->print_info)
{
    print_info_take_usual_margins(&pi);
    take_lasting(&pi, pi);
    offered = paper_of(pi);
}

// The dialog shows the paper of one sheet. Others have their own, but for what a person changed there: that holds for all.
static Ref<GtkPageSetup> paper_now(const PrintRequest *request, const Sheet *sheet)
{
    // Needs `chosen`, which lay_out sets before it adds a sheet. Suppose A4 upright was offered.
    // If a person turns it, a sheet on A3 becomes A3 on its side; if they take Letter, the A3
    // sheet goes onto Letter too. If they change nothing, it stays as it was.
    GtkPageSetup *offered = request->offered.get(), *chosen = request->chosen.get();
    if (sheet == request->sheet)
        return Ref<GtkPageSetup>::share(chosen);
    Ref<GtkPageSetup> page = paper_of(*sheet->print_info);
    if (gtk_page_setup_get_orientation(chosen) != gtk_page_setup_get_orientation(offered))
        gtk_page_setup_set_orientation(page.get(), gtk_page_setup_get_orientation(chosen));
    GtkPaperSize *paper = gtk_page_setup_get_paper_size(chosen), *old = gtk_page_setup_get_paper_size(offered);
    const auto differs = [&](double (*length)(GtkPaperSize *, GtkUnit)) { // printers have names of their own
        // A point of tolerance lets 595 and 595.28 pass for the same width. The lengths are those
        // of the paper itself, whichever way it lies, so turning it doesn't count as other paper.
        return std::abs(length(paper, GTK_UNIT_POINTS) - length(old, GTK_UNIT_POINTS)) > 1;
    };
    if (differs(gtk_paper_size_get_width) || differs(gtk_paper_size_get_height))
        gtk_page_setup_set_paper_size(page.get(), paper);
    return page;
}

static void add_sheet(PrintRequest *request, Sheet *sheet, const Range *range)
{
    // The dialog's sheet is printed with the request's settings, which may differ from those it
    // keeps. Others use a copy of their own, so the usual margins filled in below don't reach the
    // sheet.
    PrintInformation pi = sheet == request->sheet ? request->pi : *sheet->print_info;
    print_info_take_usual_margins(&pi);
    const Ref<GtkPageSetup> page = paper_now(request, sheet);
    // The pages share one form. Its width and height follow the orientation: A4 on its side is
    // about 842 by 595 points.
    print_job_add(&request->job, sheet, range,
                  std::make_shared<PrintForm>(pi, gtk_page_setup_get_paper_width(page.get(), GTK_UNIT_POINTS),
                                              gtk_page_setup_get_paper_height(page.get(), GTK_UNIT_POINTS)));
}

// False, after saying so, when there is nothing to print.
static bool lay_out(PrintRequest *request, GtkPageSetup *page)
{
    const Sheet *sheet = request->sheet;
    // The same request is laid out again after a preview, so the old pages have to go.
    request->job = {};
    // A copy, since the request keeps it longer than GTK's context may last. It must be there
    // before the first add_sheet, which reads it through paper_now.
    request->chosen = Ref(gtk_page_setup_copy(page));
    if (request->range == PRINT_SHEET_SELECTION) {
        const SheetView *sv = sheet_get_view(sheet, wb_control_view(request->wbc));
        const Range *selected =
            sv ? selection_first_range(sv, QDL_CMD_CONTEXT(request->wbc), _("Print Region")) : nullptr;
        if (!selected)
            return false;
        add_sheet(request, request->sheet, selected);
    } else if (request->range == PRINT_ALL_SHEETS || request->range == PRINT_SHEET_RANGE) {
        const std::vector<Sheet *> sheets = seen_sheets(sheet->workbook);
        // Without a range the whole sheet is added. If the first number is above the last, no
        // sheet matches and the message below appears.
        for (int i = 0; i < int(sheets.size()); ++i)
            if (request->range == PRINT_ALL_SHEETS || (request->start_sheet <= i && i <= request->end_sheet))
                add_sheet(request, sheets[size_t(i)], nullptr);
    } else
        add_sheet(request, request->sheet, nullptr);
    if (!request->job.pages.empty())
        return true;
    qdl_cmd_context_error_info(QDL_CMD_CONTEXT(request->wbc),
                               error_info_new_str(_("There is nothing to print.")).get());
    return false;
}

// ---- The choice of sheets, a page of GTK's dialog

namespace
{

// The buttons are indexed by PrintRange, whose last value gives the array its size. GTK owns the
// widgets; the struct itself is deleted with the signal connection in print_operation_new.
struct SheetChoice {
    PrintRequest *request;
    GtkWidget *ranges[PRINT_SHEET_SELECTION + 1], *first, *last;
};

} // namespace

// GTK's dialog is made for desktops: its list asks for more than the palmtop's screen has, and groups stand side by side.
static void fit_palmtop(GtkWidget *widget, gpointer screen_width)
{
    if (GTK_IS_SCROLLED_WINDOW(widget) && GTK_IS_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget)))) {
        gtk_widget_set_size_request(widget, -1, 100);
        return;
    }
    // Children come first, so a box is measured after the boxes in it have been turned, and turns
    // only if it is still too wide. On a screen of 640 pixels, a box that needs 600 is turned,
    // because 648 is more than there is, and one that needs 590 stays.
    if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), fit_palmtop, screen_width);
    constexpr int borders = 48;
    int width;
    gtk_widget_get_preferred_width(widget, &width, nullptr);
    if (GTK_IS_BOX(widget) && !GTK_IS_BUTTON_BOX(widget) && width + borders > GPOINTER_TO_INT(screen_width))
        gtk_orientable_set_orientation(GTK_ORIENTABLE(widget), GTK_ORIENTATION_VERTICAL);
}

// GTK's own scale would shrink whole pages into a corner: its field only shows that of the sheet.
static void leave_scale_to_sheet(GtkWidget *dialog)
{
    const char *const name = "manual-capabilities";
    GParamSpec *property = g_object_class_find_property(G_OBJECT_GET_CLASS(dialog), name);
    if (!G_IS_PARAM_SPEC_FLAGS(property)) // another system's dialog
        return;
    // The flag is looked up by its nick in the property's own type. Only its bit is cleared, so
    // what else the dialog lets people set stays possible.
    const GFlagsValue *scale = g_flags_get_value_by_nick(G_PARAM_SPEC_FLAGS(property)->flags_class, "scale");
    unsigned possible;
    g_object_get(dialog, name, &possible, nullptr);
    g_object_set(dialog, name, scale ? possible & ~scale->value : possible, nullptr);
}

static GtkWidget *choice_new(GtkPrintOperation *, SheetChoice *choice)
{
    const PrintRequest *request = choice->request;
    const int count = int(seen_sheets(request->sheet->workbook).size());
    GtkWidget *grid = gtk_grid_new(), *group = nullptr;
    gtk_container_set_border_width(GTK_CONTAINER(grid), 12);
    gtk_grid_set_row_spacing(GTK_GRID(grid), 6);
    gtk_grid_set_column_spacing(GTK_GRID(grid), 12);
    // In the order of PrintRange, since the index serves as the row, as the place in `ranges` and
    // as the value of the choice.
    static const char *const labels[] = {N_("Act_ive sheet"), N_("A_ll sheets"), N_("S_heets"), N_("S_election")};
    for (int i = 0; i < int(std::size(labels)); ++i) {
        // Each button joins the group of the one before; the null at the first starts a new group.
        choice->ranges[i] = gtk_radio_button_new_with_mnemonic_from_widget(GTK_RADIO_BUTTON(group), _(labels[i]));
        group = choice->ranges[i];
        gtk_grid_attach(GTK_GRID(grid), group, 0, i, 1, 1);
    }
    GtkWidget *from_to = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6), *by_number = choice->ranges[PRINT_SHEET_RANGE];
    choice->first = gtk_spin_button_new_with_range(1, count, 1);
    choice->last = gtk_spin_button_new_with_range(1, count, 1);
    // People count sheets from 1 and the request from 0; choice_apply takes the 1 off again.
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(choice->first), request->start_sheet + 1);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(choice->last), request->end_sheet + 1);
    gtk_container_add(GTK_CONTAINER(from_to), choice->first);
    gtk_container_add(GTK_CONTAINER(from_to), gtk_label_new(_("to")));
    gtk_container_add(GTK_CONTAINER(from_to), choice->last);
    gtk_grid_attach(GTK_GRID(grid), from_to, 1, PRINT_SHEET_RANGE, 1, 1);
    // The fields for the numbers can be used only while their button is on. SYNC_CREATE sets this
    // at once, and the binding follows when the request's range is selected next.
    g_object_bind_property(by_number, "active", from_to, "sensitive", G_BINDING_SYNC_CREATE);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(choice->ranges[request->range]), true);
    // The dialog can be reached only once the grid has been put into it. The signal also comes
    // when the grid is taken out, and then the top of its tree is no window.
    g_signal_connect(grid, "hierarchy-changed", G_CALLBACK(+[](GtkWidget *widget) {
                         GtkWidget *dialog = gtk_widget_get_toplevel(widget);
                         if (!GTK_IS_WINDOW(dialog))
                             return;
                         gtk_window_set_title(GTK_WINDOW(dialog), _("Print Sheets"));
                         leave_scale_to_sheet(dialog);
                         if (screen_is_small(dialog)) {
                             // The width travels inside the pointer, so there is nothing to
                             // allocate or to free for the second handler.
                             void *width = GINT_TO_POINTER(monitor_of(dialog).width);
                             fit_palmtop(dialog, width);
                             // A printer that is chosen brings along what can be said about it.
                             g_signal_connect(dialog, "check-resize", G_CALLBACK(fit_palmtop), width);
                         }
                         dialog_fit_screen(GTK_WINDOW(dialog));
                     }),
                     nullptr);
    gtk_widget_show_all(grid);
    return grid;
}

static void choice_apply(GtkPrintOperation *operation, GtkWidget *, SheetChoice *choice)
{
    PrintRequest *request = choice->request;
    // Input is held from the moment the dialog is accepted, before the layout begins. begin_print
    // puts this one away and starts its own.
    request->progress = std::make_unique<PrintProgress>(request->parent, operation);
    for (const PrintRange range : {PRINT_ACTIVE_SHEET, PRINT_ALL_SHEETS, PRINT_SHEET_RANGE, PRINT_SHEET_SELECTION})
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(choice->ranges[range])))
            request->range = range;
    request->start_sheet = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(choice->first)) - 1;
    request->end_sheet = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(choice->last)) - 1;
}

// ---- The operation

static void say_failed(const PrintRequest *request, const GError *error)
{
    qdl_cmd_context_error_info(
        QDL_CMD_CONTEXT(request->wbc),
        error_info_new_str_with_details(_("Printing failed"), error_info_new_str(error->message)).get());
}

// A hook is added and removed by the signal's number, so begin_output and print_operation_run both
// ask here.
static guint job_signal()
{
    return g_signal_lookup("status-changed", g_type_from_name("GtkPrintJob"));
}

// GTK would write over the file that people chose, and leave it empty on a full disk. So it writes to a successor, by a name that
// leads to the open file itself. Its job has settings of its own, and is known only by its signal, before anything is written.
static gboolean write_to_successor(GSignalInvocationHint *, guint, const GValue *job, gpointer data)
{
    const auto *request = static_cast<PrintRequest *>(data);
    GtkPrintSettings *settings;
    // g_object_get hands out a reference, which `owned` gives back at the end.
    g_object_get(g_value_get_object(job), "settings", &settings, nullptr);
    const Ref owned(settings);
    const std::string successor = "file:///proc/self/fd/" + std::to_string(request->output->file());
    gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_URI, successor.c_str());
    // True keeps the hook in place. A job's status changes several times, and writing the same
    // address again does no harm.
    return true;
}

// False, after saying so, when the file that people chose can't be written.
static bool begin_output(PrintRequest *request, GtkPrintSettings *settings)
{
    const char *uri = gtk_print_settings_get(settings, GTK_PRINT_SETTINGS_OUTPUT_URI);
    // A preview writes nothing, so it must not begin a file either. An address that isn't a local
    // file gives null here.
    const OwnedText path(uri && !request->was_previewed ? g_filename_from_uri(uri, nullptr, nullptr) : nullptr);
    if (!path) // a printer, or another computer's file
        return true;
    GError *error = nullptr;
    request->output = FileSuccessor::begin(path.get(), &error);
    if (const OwnedGError owned(error); !request->output) {
        say_failed(request, error);
        return false;
    }
    // The hook holds a plain pointer to the request and sees the jobs of the whole program, so
    // print_operation_run removes it as soon as GTK is done.
    request->output_hook = g_signal_add_emission_hook(job_signal(), 0, write_to_successor, request, nullptr);
    return true;
}

static void begin_print(GtkPrintOperation *operation, GtkPrintContext *context, PrintRequest *request)
{
    const bool has_progress = std::exchange(request->progress, nullptr) != nullptr; // it would cover what is wrong
    // The layout comes first: if there is nothing to print, no file is begun. Either failure has
    // been told by then, and cancelling ends the operation without a second message.
    if (!lay_out(request, gtk_print_context_get_page_setup(context)) ||
        !begin_output(request, gtk_print_operation_get_print_settings(operation)))
        return gtk_print_operation_cancel(operation);
    gtk_print_operation_set_n_pages(operation, int(request->job.pages.size()));
    // Only when there was one before. The preview handler has dropped its own, so no grab stands
    // in the way of the preview window.
    if (has_progress)
        request->progress = std::make_unique<PrintProgress>(request->parent, operation);
}

static Ref<GtkPageSetup> paper_of_page(const PrintRequest *request, int page)
{
    return paper_now(request, request->job.pages[size_t(page)].sheet);
}

// GTK lays all of them out as the first one is.
static bool share_sides(GtkPrintOperation *operation)
{
    return gtk_print_settings_get_number_up(gtk_print_operation_get_print_settings(operation)) > 1;
}

static void lay_paper(GtkPrintOperation *operation, GtkPrintContext *, int index, GtkPageSetup *setup,
                      PrintRequest *request)
{
    // With several pages on a side, the first page's paper holds for all, and draw_page fits the
    // others into it. Otherwise each page gets the paper of its own sheet.
    const Ref<GtkPageSetup> page = paper_of_page(request, share_sides(operation) ? 0 : index);
    gtk_page_setup_set_orientation(setup, gtk_page_setup_get_orientation(page.get()));
    gtk_page_setup_set_paper_size(setup, gtk_page_setup_get_paper_size(page.get()));
}

static void fit_into_first_page(const PrintRequest *request, int page, cairo_t *cr)
{
    const Ref<GtkPageSetup> first = paper_of_page(request, 0), own = paper_of_page(request, page);
    const auto size = [](const Ref<GtkPageSetup> &paper) {
        return std::pair(gtk_page_setup_get_paper_width(paper.get(), GTK_UNIT_POINTS),
                         gtk_page_setup_get_paper_height(paper.get(), GTK_UNIT_POINTS));
    };
    const auto [room_width, room_height] = size(first);
    const auto [width, height] = size(own);
    // Pages shrink but never grow. For an A3 page on its side, 1191 by 842 points, on upright A4,
    // 595 by 842, the scale is about 0.5. The page is then 421 high and moves down by (842 - 421)
    // / 2, about 210 points, to the middle.
    const double scale = std::min({1.0, room_width / width, room_height / height});
    // Moved before it is scaled, because the distance is in points of the first page's paper.
    cairo_translate(cr, (room_width - width * scale) / 2, (room_height - height * scale) / 2);
    cairo_scale(cr, scale, scale);
}

static void draw_page(GtkPrintOperation *operation, GtkPrintContext *context, int page, PrintRequest *request)
{
    if (request->progress)
        request->progress->show_page(page + 1, int(request->job.pages.size()));
    cairo_t *cr = gtk_print_context_get_cairo_context(context);
    // The surface is kept beyond GTK's own use of it: is_whole asks it afterwards whether drawing
    // failed.
    request->paper.reset(cairo_surface_reference(cairo_get_target(cr)));
    if (share_sides(operation))
        fit_into_first_page(request, page, cr);
    print_one_page(&request->job, cr, size_t(page));
}

// GTK has the pages laid out, and then says that the preview is ready.
static gboolean preview(GtkPrintOperation *, GtkPrintOperationPreview *preview, GtkPrintContext *context,
                        GtkWindow *parent, PrintRequest *request)
{
    const Owned<cairo_surface_t, cairo_surface_destroy> nowhere(
        cairo_recording_surface_create(CAIRO_CONTENT_COLOR, nullptr));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(nowhere.get())); // GTK insists on one
    // With 72 dots in an inch, a unit is a point, as everywhere in the layout.
    gtk_print_context_set_cairo_context(context, cr.get(), 72, 72);
    // Must be set before GTK begins to lay out the pages, since begin_output reads it then.
    // print_with_dialog later sees by it that the dialog has to come back.
    request->was_previewed = true;
    request->progress.reset();
    // The "ready" handler has room for one pointer, which the request takes, so the parent travels
    // with the preview object.
    g_object_set_data(G_OBJECT(preview), "parent", parent);
    g_signal_connect(
        preview, "ready", G_CALLBACK(+[](GtkPrintOperationPreview *ready, GtkPrintContext *, PrintRequest *shown) {
            // Returns when the window is closed. Its answer isn't needed, since the dialog opens
            // again in either case.
            print_preview_run(static_cast<GtkWindow *>(g_object_get_data(G_OBJECT(ready), "parent")), &shown->job);
            // GTK keeps the operation waiting until it is told that the preview is over.
            gtk_print_operation_preview_end_preview(ready);
        }),
        request);
    // True says that the preview is taken care of, so GTK doesn't start a viewer of its own.
    return true;
}

// Who prints into a file gets one beside the workbook, with its name.
static void name_output(GtkPrintSettings *settings, const Workbook *wb)
{
    const OwnedText path(g_filename_from_uri(workbook_get_uri(wb), nullptr, nullptr));
    // A workbook that isn't a local file has no folder to offer, and the settings stay as they
    // are.
    if (!path)
        return;
    const OwnedText folder(g_path_get_dirname(path.get()));
    std::string name = OwnedText(g_path_get_basename(path.get())).get();
    // Only the last ending goes: "plan.old.ods" becomes "plan.old". A name whose only dot comes
    // first, such as ".plan", stays whole.
    if (const size_t dot = name.rfind('.'); dot != name.npos && dot > 0)
        name.resize(dot);
    gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_DIR, folder.get());
    gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_BASENAME, name.c_str());
}

static std::string last_printer; // for sheets that were never printed

Ref<GtkPrintOperation> print_operation_new(PrintRequest *request)
{
    Ref operation(gtk_print_operation_new());
    GtkPrintOperation *op = operation.get();
    const PrinterSetup setup = printer_config_to_gtk(print_info_make_config(&request->pi).get());
    name_output(setup.settings.get(), request->sheet->workbook);
    // The sheet's own printer goes before the one that was used last.
    if (!gtk_print_settings_get_printer(setup.settings.get()) && !last_printer.empty())
        gtk_print_settings_set_printer(setup.settings.get(), last_printer.c_str());
    // Only for the dialog to show: leave_scale_to_sheet keeps people from changing it there.
    if (request->pi.scaling.type == PRINT_SCALE_PERCENTAGE)
        gtk_print_settings_set_scale(setup.settings.get(), request->pi.scaling.percentage.x);
    gtk_print_operation_set_print_settings(op, setup.settings.get());
    gtk_print_operation_set_default_page_setup(op, setup.page.get());
    gtk_print_operation_set_embed_page_setup(op, true);
    gtk_print_operation_set_unit(op, GTK_UNIT_POINTS);
    // The origin is then the corner of the paper and not that of the printable area, which is what
    // print_one_page counts from.
    gtk_print_operation_set_use_full_page(op, true); // the margins are ours
    if (const char *name = workbook_get_basename(request->sheet->workbook))
        gtk_print_operation_set_job_name(op, name);
    gtk_print_operation_set_custom_tab_label(op, _("Sheets"));
    // Shared by both signals about the custom page, and owned by the first connection: it is
    // deleted when that goes, at the latest with the operation. The request is only borrowed and
    // must outlive both.
    auto *choice = new SheetChoice{request};
    g_signal_connect_data(
        op, "create-custom-widget", G_CALLBACK(choice_new), choice,
        [](void *data, GClosure *) { delete static_cast<SheetChoice *>(data); }, GConnectFlags(0));
    g_signal_connect(op, "custom-widget-apply", G_CALLBACK(choice_apply), choice);
    g_signal_connect(op, "begin-print", G_CALLBACK(begin_print), request);
    g_signal_connect(op, "request-page-setup", G_CALLBACK(lay_paper), request);
    g_signal_connect(op, "draw-page", G_CALLBACK(draw_page), request);
    g_signal_connect(op, "preview", G_CALLBACK(preview), request);
    return operation;
}

static void keep_with_sheet(const PrintRequest *request)
{
    if (IS_SHEET(request->sheet))
        take_lasting(request->sheet->print_info.get(), request->pi);
}

// What was chosen in the dialog. Its papers come with margins of their own, which aren't wanted.
static void take_choices(PrintRequest *request, GtkPrintOperation *operation)
{
    // Set aside, because loading the configuration below replaces the fields with the margins of
    // GTK's page.
    const auto margins = request->pi.margins;
    const PrinterConfig config = print_info_make_config(&request->pi);
    GtkPrintSettings *settings = gtk_print_operation_get_print_settings(operation);
    // Without a name, the printer that was used before is still remembered.
    if (const char *printer = gtk_print_settings_get_printer(settings))
        last_printer = printer;
    printer_config_from_gtk(config.get(), settings, gtk_print_operation_get_default_page_setup(operation));
    print_info_load_config(&request->pi, config.get());
    request->pi.margins = margins;
    // Last, so that the sheet gets the restored margins and not those of the paper.
    keep_with_sheet(request);
}

// GTK draws into a file of its own first, and doesn't look whether there was room for it.
static bool is_whole(const PrintRequest *request)
{
    struct stat written;
    // A cairo surface keeps its first error, so one look at the end covers all that was drawn on
    // it. An empty file means that nothing arrived. What wasn't used, the surface or the file,
    // isn't held against the job.
    return (!request->paper || cairo_surface_status(request->paper.get()) == CAIRO_STATUS_SUCCESS) &&
           (!request->output || (fstat(request->output->file(), &written) == 0 && written.st_size > 0));
}

GtkPrintOperationResult print_operation_run(GtkPrintOperation *operation, GtkPrintOperationAction action,
                                            PrintRequest *request)
{
    GError *error = nullptr;
    const GtkPrintOperationResult result = gtk_print_operation_run(operation, action, request->parent, &error);
    // The grab has to go before a message can be answered, and the keys that were typed meanwhile
    // are given back.
    request->progress.reset();
    if (const gulong hook = std::exchange(request->output_hook, 0))
        g_signal_remove_emission_hook(job_signal(), hook);
    // The chosen file is replaced only when GTK reports success and the output is whole. After a
    // cancelled or failed run take_place isn't called. If the output isn't whole, the person is
    // told that the disk is full.
    if (result == GTK_PRINT_OPERATION_RESULT_APPLY && !is_whole(request))
        g_set_error_literal(&error, G_FILE_ERROR, G_FILE_ERROR_NOSPC, g_strerror(ENOSPC));
    else if (result == GTK_PRINT_OPERATION_RESULT_APPLY && request->output)
        (void)request->output->take_place(&error);
    request->paper.reset();
    request->output.reset();
    if (const OwnedGError owned(error); error)
        say_failed(request, error);
    return result;
}

static void print_with_dialog(PrintRequest *request)
{
    do { // GTK closes its dialog for a preview: it comes back after that
        // Cleared in each round: otherwise begin_output would never begin a file after a preview,
        // and the loop would not end.
        request->was_previewed = false;
        const Ref<GtkPrintOperation> operation = print_operation_new(request);
        const GtkPrintOperationResult result =
            print_operation_run(operation.get(), GTK_PRINT_OPERATION_ACTION_PRINT_DIALOG, request);
        // Choices are taken over after a failure too, and after a preview that wasn't cancelled,
        // so the next dialog opens with them.
        if (result != GTK_PRINT_OPERATION_RESULT_CANCEL)
            take_choices(request, operation.get());
    } while (request->was_previewed);
}

void sheet_print(GtkWindow *parent, WorkbookControl *wbc, Sheet *sheet, bool preview, PrintRange range)
{
    g_return_if_fail(IS_SHEET(sheet));
    PrintRequest request(wbc, sheet, range);
    request.parent = parent;
    if (preview) {
        // No dialog has been shown yet, so the offered paper counts as the chosen one. paper_now
        // then finds no difference, and other sheets keep their own paper. The window opens only
        // if there are pages.
        const bool wants_print = lay_out(&request, request.offered.get()) && print_preview_run(parent, &request.job);
        // Done even if the person doesn't go on to print, so the margins that were filled in stay
        // with the sheet.
        keep_with_sheet(&request);
        if (!wants_print)
            return;
    }
    // The request lives on this stack frame. That is enough for the handlers that point to it,
    // because each operation is run to its end before this returns.
    print_with_dialog(&request);
}
