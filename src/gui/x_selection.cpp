/*
 * Offers copied cells to other programs and turns what they offer into cells, through GTK's
 * clipboard. Serving is lazy: x_claim_clipboard registers callbacks for both selections, and the
 * cells are written out when somebody asks for a target. Pasting is a chain of answers that come
 * later: x_request_clipboard asks for the targets, targets_arrived chooses one, contents_arrived
 * has region_of read it and then pastes. A PasteRequest on the heap goes through that chain;
 * between two steps GTK or a timer carries it as a raw pointer, and each step takes ownership
 * again at its start.
 */
#include "gui/x_selection.h"

#include "base/text.h"
#include "core/command/cmd_cell.h"
#include "core/command/cmd_paste.h"
#include "core/command/question.h"
#include "core/file/open_save.h"
#include "core/file/text_format.h"
#include "core/file/xml_format.h"
#include "core/io/cmd_context.h"
#include "core/io/display.h"
#include "core/io/refusal.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"
#include "widgets/keys_ahead.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Who has pasted what was cut asks for the last one: then it may go.
static constexpr char NATIVE[] = "application/x-quadrel", HTML[] = "text/html", TAKEN[] = "DELETE";

static GtkClipboard *clipboard_of(WorkbookControlGUI *wbcg, GdkAtom selection)
{
    return gtk_clipboard_get_for_display(gtk_widget_get_display(wbcg->toplevel), selection);
}

// The one from which people paste.
static GdkAtom preferred_selection()
{
    // Both selections are claimed for a copy, but just this one is read for a paste, and just its
    // loss makes the application forget what was copied.
    return qdl_app_prefs->cut_and_paste_prefer_clipboard ? GDK_SELECTION_CLIPBOARD : GDK_SELECTION_PRIMARY;
}

// ---- Serving

static void set_data(GtkSelectionData *selection_data, const std::string &bytes)
{
    // The answer bears the target that was asked for; 8 is the size of a unit in bits, so the
    // length counts bytes.
    gtk_selection_data_set(selection_data, gtk_selection_data_get_target(selection_data), 8,
                           reinterpret_cast<const guchar *>(bytes.data()), int(bytes.size()));
}

static QdlFileSaver *html_saver() // or null
{
    return qdl_file_saver_for_id("Quadrel_html:xhtml_range");
}

// As a web page, where a plugin knows how. The cells are put into a workbook of their own for it.
static std::string as_html(const CellRegion *region)
{
    // Gives an empty text when there is no saver, when the paste into the scratch workbook is
    // refused or when saving fails.
    QdlFileSaver *saver = html_saver();
    if (!saver)
        return "";
    const Ref output(gsf_output_memory_new());
    const Ref log(reinterpret_cast<GObject *>(cmd_context_stderr_new())); // who copied may have closed the window
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(log.get())));
    Workbook *wb = workbook_new_with_sheets(1);
    WorkbookView *wbv = workbook_view_new(wb);
    // Ranges include their end, hence the - 1: a region of 3 columns and 2 rows goes to columns 0
    // to 2 and rows 0 to 1.
    const PasteTarget pt = {wb->sheets.front(), {{0, 0}, {region->cols - 1, region->rows - 1}}, PASTE_ALL};
    std::string html;
    if (!refused(clipboard_paste_region(region, &pt, QDL_CMD_CONTEXT(ioc.get())))) {
        qdl_file_saver_save(saver, ioc.get(), wbv, output.get());
        if (!quadrel_io_error_occurred(ioc.get()))
            html.assign(reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(output.get()))),
                        size_t(gsf_output_size(output.get())));
    }
    // The bytes belong to the output, so they were copied into html before this. The scratch
    // workbook is given back whether or not the paste worked.
    gsf_output_close(output.get());
    workbook_unref(wb);
    return html;
}

// The cells that were cut here now stand in another program. They go by a command, so that they can come back.
static void complete_cut()
{
    // View and area are read before the clipboard is cleared, as they are what it holds; the area
    // is copied by value, not kept as a pointer.
    SheetView *sv = qdl_app_clipboard_sheet_view_get();
    const Range cells = *qdl_app_clipboard_area_get();
    qdl_app_clipboard_clear(true); // first: a refusal waits until somebody has read why
    // The command needs a window to run in. Without one the cells stay where they are. Formats
    // stay in any case, since the flags name just values and comments.
    if (!sv_wbv(sv)->controls.empty())
        (void)cmd_clear(sv_wbv(sv)->controls.front(), sv_sheet(sv), {cells}, CLEAR_VALUES | CLEAR_COMMENTS);
}

// Runs each time somebody asks for one target. Whoever returns without setting data leaves the
// asker with a negative length, which region_of takes for "nothing".
static void x_clipboard_get_cb(GtkClipboard *clipboard, GtkSelectionData *selection_data, guint, gpointer)
{
    const GdkAtom target = gtk_selection_data_get_target(selection_data);
    if (target == gdk_atom_intern_static_string(TAKEN)) {
        if (qdl_app_clipboard_is_cut())
            complete_cut();
        // By the convention for selections, a target with a side effect is answered with an empty
        // property of type NULL. The answer is given even if nothing is cut.
        gtk_selection_data_set(selection_data, gdk_atom_intern_static_string("NULL"), 32, nullptr, 0);
        return;
    }
    const CellRegion *region = qdl_app_clipboard_contents_get();
    OwnedRegion of_cut; // a cut keeps no contents
    if (!region && qdl_app_clipboard_is_cut()) {
        // The cells of a cut are read from the sheet at each request, so the asker gets what
        // stands there now. The temporary region lives until this function returns.
        of_cut.reset(clipboard_copy_range(qdl_app_clipboard_sheet_get(), qdl_app_clipboard_area_get()));
        of_cut->leaves = true;
        region = of_cut.get();
    }
    if (!region)
        return;

    if (target == gdk_atom_intern_static_string(NATIVE)) {
        if (const auto xml = xml_cellregion_write(nullptr, region))
            set_data(selection_data, *xml);
    } else if (target == gdk_atom_intern_static_string(HTML)) {
        set_data(selection_data, as_html(region));
    } else {
        const bool has_cells = region->cols >= 0; // not just objects
        std::string text = has_cells ? *cellregion_to_string(region) : "";
        // Example: "a\tb\n\t\n" becomes "a\tb". If there is nothing but tabs and line ends,
        // find_last_not_of gives npos, npos + 1 is 0, and the whole text goes.
        if (gtk_clipboard_get_selection(clipboard) !=
            preferred_selection()) // pasted into texts: without empty rows after it
            text.erase(text.find_last_not_of("\t\n") + 1);
        // GTK converts from UTF-8 to the encoding of the target, so one branch serves all three
        // text targets.
        gtk_selection_data_set_text(selection_data, text.c_str(), int(text.size()));
    }
}

// Something was copied or selected elsewhere. Only what would be pasted counts: mostly, selecting a text leaves what was copied.
static void x_clipboard_clear_cb(GtkClipboard *clipboard, gpointer)
{
    if (gtk_clipboard_get_selection(clipboard) == preferred_selection())
        qdl_app_clipboard_clear(false);
}

static void give_up_selections()
{
    // At the key's own time: a later one would refuse the copy that was typed ahead.
    const guint32 time = gtk_get_current_event_time();
    // A null widget leaves the selection without an owner. Both go, as both were claimed together.
    gtk_selection_owner_set(nullptr, GDK_SELECTION_PRIMARY, time);
    gtk_selection_owner_set(nullptr, GDK_SELECTION_CLIPBOARD, time);
}

void x_display_init()
{
    // Filled by position: first the source of the Pango context, then the function that gives up
    // the selections.
    core_display = {gdk_pango_context_get, give_up_selections};
}

// False as soon as one of the two selections can't be had. CLIPBOARD is claimed first, so it may
// be ours even then.
bool x_claim_clipboard(WorkbookControlGUI *wbcg)
{
    std::vector<GtkTargetEntry> targets = {{const_cast<char *>(NATIVE), GTK_TARGET_SAME_WIDGET, 2001}};
    if (html_saver()) // others would take it before the texts, and get nothing
        targets.push_back({const_cast<char *>(HTML), 0, 0});
    for (const char *text : {"UTF8_STRING", "COMPOUND_TEXT", "STRING"})
        targets.push_back({const_cast<char *>(text), 0, 0});
    // Counted before "DELETE" is added, so that a clipboard manager isn't asked to store that one:
    // it is a request and has no contents. With an HTML saver the count is 5, without one 4.
    const int kept_at_quitting = int(targets.size());
    targets.push_back({const_cast<char *>(TAKEN), 0, 0});
    for (const GdkAtom selection : {GDK_SELECTION_CLIPBOARD, GDK_SELECTION_PRIMARY})
        // Not the window's: a copy stays when that is closed.
        if (!gtk_clipboard_set_with_owner(clipboard_of(wbcg, selection), targets.data(), guint(targets.size()),
                                          x_clipboard_get_cb, x_clipboard_clear_cb, G_OBJECT(qdl_app_get_app())))
            return false;
    gtk_clipboard_set_can_store(clipboard_of(wbcg, GDK_SELECTION_CLIPBOARD), targets.data(), kept_at_quitting);
    return true;
}

// ---- Pasting

static CellRegion *parse_region(WorkbookControlGUI *wbcg, const PasteTarget &pt, StfParseOptions *po,
                                const std::string &text)
{
    // The flag is set while parsing, so it is looked at afterwards. The refusal tells the person;
    // the region is returned all the same.
    CellRegion *region = stf_parse_region(po, text, pt.sheet, pt.range.start);
    if (po->has_too_long_text)
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg), _("The text is too long for a cell."));
    return region;
}

// One cell or several with tabs between them, read like a file: "01067" keeps its zero. Quotes are letters there: other programs
// put them only around texts of several lines.
static CellRegion *row_to_cell_region(WorkbookControlGUI *wbcg, const PasteTarget &pt, const std::string &row)
{
    // Expects UTF-8 without a line end. A formula is recognised just where the row is one cell:
    // "=A1+1" becomes one, while "=A1\t5" goes through the parser as two fields. So does an "="
    // text that is too long for a cell, and there its length is noticed.
    const bool is_one = row.find('\t') == std::string::npos;
    if (is_one && row.starts_with('=') && row.size() <= VALUE_LONGEST_TEXT) { // as if it were typed: a formula
        CellRegion *region = cellregion_new(nullptr);
        region->cols = region->rows = 1;
        region->content.push_back({0, 0, nullptr, row});
        return region;
    }
    StfParseOptions po;
    po.parsetype = is_one ? PARSE_TYPE_FIXED : PARSE_TYPE_CSV;
    po.separator_chars = "\t";
    // With a quote mark that can't occur, a row such as 5" and 7" in two columns stays two cells
    // with their marks.
    po.stringindicator = '\n'; // which the row hasn't
    // A single cell keeps the spaces around its text.
    if (is_one)
        po.trim_spaces = 0;
    return parse_region(wbcg, pt, &po, row);
}

CellRegion *text_to_cell_region(WorkbookControlGUI *wbcg, const PasteTarget &pt, std::string_view data,
                                const char *encoding, bool fixed_encoding)
{
    // The caller owns the region. One line goes straight to row_to_cell_region; several go through
    // stf_import, which may ask the person.
    if (data.empty())
        return nullptr;
    // "12\r\n" and "12\n" both become the line "12". In "a\nb\n" a line end remains within, so
    // that counts as several lines. What is imported further down is `data`, with its last line
    // end.
    std::string_view line = data; // who copies one may have its end with it
    if (line.ends_with('\n'))
        line.remove_suffix(line.ends_with("\r\n") ? 2 : 1);
    if (line.find('\n') == std::string_view::npos) {
        gsize length = 0;
        const OwnedText text(g_convert(line.data(), gssize(line.size()), "UTF-8", encoding ? encoding : "ASCII",
                                       nullptr, &length, nullptr));
        // Checked even after a conversion that worked, as the parser is to get valid UTF-8.
        if (text && g_utf8_validate(text.get(), gssize(length), nullptr))
            return row_to_cell_region(wbcg, pt, {text.get(), length});
        // The line couldn't be read in the encoding that was given, so that one no longer counts
        // as certain, and the import is told so.
        fixed_encoding = false;
    }
    const std::optional<StfImport> import =
        stf_import(QDL_CMD_CONTEXT(wbcg), encoding, fixed_encoding, _("clipboard"), data);
    if (!import)
        return nullptr;
    CellRegion *region = parse_region(wbcg, pt, import->parseoptions.get(), import->text);
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(wbcg)));
    // Comes after the parsing, which leaves its findings in the options. It is a warning: the
    // region is still returned.
    stf_warn_of_dropped(ioc.get(), import->parseoptions.get());
    if (quadrel_io_warning_occurred(ioc.get()))
        quadrel_io_error_display(ioc.get());
    if (region)
        stf_dialog_result_attach_formats_to_cr(*import, region);
    return region;
}

// A foreign document, through the opener of its format: the used area of its first sheet.
static CellRegion *document_to_cell_region(WorkbookControlGUI *wbcg, std::string_view data, const char *opener_id)
{
    // Opens the bytes as a workbook in memory, copies from its first sheet and drops the workbook.
    // Null when there is no opener or the document can't be read; in the second case the person
    // sees the error.
    QdlFileOpener *opener = qdl_file_opener_for_id(opener_id);
    if (!opener) {
        g_warning("No file opener for %s", opener_id);
        return nullptr;
    }
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(wbcg)));
    // With false the input neither copies nor frees the bytes, so `data` has to outlive it.
    const Ref input(gsf_input_memory_new(reinterpret_cast<const guint8 *>(data.data()), gsf_off_t(data.size()), false));
    WorkbookView *wbv = wb_view_new_from_input(input.get(), opener, ioc.get(), nullptr);
    if (quadrel_io_error_occurred(ioc.get()) || !wbv) {
        quadrel_io_error_display(ioc.get());
        return nullptr;
    }
    Sheet *sheet = wb_view_workbook(wbv)->sheets.front();
    // Starts at the first cell of the sheet, not of the used area, so empty rows and columns
    // before the contents are kept: with contents in C3:D5 the region is A1:D5, 4 columns by 5
    // rows.
    const Range all = {{0, 0}, sheet_get_extent(sheet, false).end};
    CellRegion *region = clipboard_copy_range(sheet, &all);
    region->origin_sheet = nullptr; // it goes with its workbook
    workbook_unref(wb_view_workbook(wbv));
    return region;
}

// What can be pasted, the best first.
static constexpr char OFFICE_ID[] = "Quadrel_OpenCalc:openoffice", HTML_ID[] = "Quadrel_html:html";
// targets_arrived takes the first entry that is offered, so the order decides. The native format
// has no opener because region_of reads it before it gets to this table.
static const struct {
    const char *target, *opener_id;
} rich_targets[] = {
    {NATIVE, nullptr},
    {"application/x-openoffice;windows_formatname=\"Star Embed Source (XML)\"", OFFICE_ID},
    {"application/x-openoffice-embed-source-xml;windows_formatname=\"Star Embed Source (XML)\"", OFFICE_ID},
    {HTML, HTML_ID},
};
// Also in order of preference.
static const char *const text_targets[] = {"UTF8_STRING", "STRING", "COMPOUND_TEXT"};

namespace
{
// Until the owner of the selection has answered, the window and the sheet may go.
struct PasteRequest {
    // A weak reference: g_weak_ref_get gives null once the window's control has gone.
    GWeakRef control;
    PasteTarget pt;
    const char *fallback = nullptr; // a text target
    bool tells_owner = false;       // that the cells have arrived
    HeldInput typed_ahead;
    // Weak, so that the request doesn't keep a command alive that the undo list has dropped. Empty
    // if there was nothing to undo.
    std::weak_ptr<QdlCommand> last_change;                     // of the workbook, when the paste was asked for
    Owned<GtkSelectionData, gtk_selection_data_free> contents; // that came late, while somebody types

    PasteRequest(WorkbookControlGUI *wbcg, const PasteTarget &target) : pt(target), typed_ahead(wbcg_toplevel(wbcg))
    {
        g_weak_ref_init(&control, wbcg);
        if (const CommandList &commands = pt.sheet->workbook->undo_commands; !commands.empty())
            last_change = commands.front();
    }
    // GLib remembers the address of a GWeakRef, so a request stays where it was made: it can't be
    // copied and is handed on by pointer.
    ~PasteRequest() { g_weak_ref_clear(&control); }
    PasteRequest(const PasteRequest &) = delete;
};
} // namespace

using OwnedRequest = std::unique_ptr<PasteRequest>;

// Reads the answer by the name of its target. Null when there is none or it can't be read;
// otherwise the caller owns the region.
static CellRegion *region_of(WorkbookControlGUI *wbcg, const PasteTarget &pt, GtkSelectionData *selection_data)
{
    const int length = gtk_selection_data_get_length(selection_data);
    if (length < 0)
        return nullptr;
    const OwnedText target(gdk_atom_name(gtk_selection_data_get_target(selection_data)));
    const std::string_view data(reinterpret_cast<const char *>(gtk_selection_data_get_data(selection_data)),
                                size_t(length));
    const std::string_view name = target.get();
    if (name == NATIVE)
        return xml_cellregion_read(QDL_CMD_CONTEXT(wbcg), pt.sheet, data);
    for (const auto &rich : rich_targets)
        if (name == rich.target)
            return document_to_cell_region(wbcg, data, rich.opener_id);
    if (name == "UTF8_STRING")
        return text_to_cell_region(wbcg, pt, data, "UTF-8", true);
    // This target doesn't tell its encoding reliably, so the locale's is given as a guess that the
    // import may change.
    if (name == "STRING") {
        const char *charset;
        g_get_charset(&charset);
        return text_to_cell_region(wbcg, pt, data, charset, false);
    }
    // What is left, such as COMPOUND_TEXT, GTK itself turns into UTF-8, or into null if it can't.
    const OwnedText text(reinterpret_cast<char *>(gtk_selection_data_get_text(selection_data)));
    return text ? text_to_cell_region(wbcg, pt, text.get(), "UTF-8", true) : nullptr;
}

// Declared ahead, as contents_arrived may ask a second time, for the fallback.
static void request(GtkClipboard *clipboard, const char *target, OwnedRequest request);

// Whether somebody has changed these cells since the paste was asked for.
static bool has_changed(const PasteRequest &request, const Range &cells)
{
    // The newest command stands first, so the walk goes back in time and ends at the one that was
    // newest when the paste was asked for. If that has left the list, or there was none, the whole
    // list is looked through.
    const auto last = request.last_change.lock();
    for (const auto &cmd : request.pt.sheet->workbook->undo_commands) {
        if (cmd == last)
            return false;
        for (const ChangedCells &changed : cmd->changed_cells)
            if (changed.sheet == request.pt.sheet &&
                std::ranges::any_of(changed.ranges, [&](const Range &range) { return range_overlap(&range, &cells); }))
                return true;
    }
    return false;
}

// What was typed meanwhile isn't replaced unasked.
static bool may_replace(WorkbookControlGUI *wbcg, const PasteRequest &request, const CellRegion *region)
{
    const PasteTarget &pt = request.pt;
    Range target = pt.range;
    // The area is as large as the region, but at least the chosen range and at most up to the
    // sheet's edge. From column 2, a region of 3 columns ends at 4; if the range reached to column
    // 9, it stays 9.
    target.end.col = std::clamp(target.start.col + region->cols - 1, target.end.col, SHEET_MAX_COLS - 1);
    target.end.row = std::clamp(target.start.row + region->rows - 1, target.end.row, SHEET_MAX_ROWS - 1);
    if (sheet_is_region_empty(pt.sheet, &target) || !has_changed(request, target))
        return true;
    // Keys pressed while the question is open are gathered here and brought to the window
    // afterwards, unless that was closed meanwhile.
    std::vector<OwnedEvent> typed_on;
    const KeptKeys kept(typed_on);
    const bool may =
        command_may(wbcg, text_printf(_("Something stands in %s already. Replace it?"), range_name(&target)));
    if (wbcg->toplevel)
        bring_kept_keys(wbcg_toplevel(wbcg), typed_on);
    return may;
}

// Whoever has gone on meanwhile stays where that was.
static Outcome paste(WorkbookControlGUI *wbcg, const PasteRequest &request, CellRegion *region)
{
    if (request.typed_ahead.has_ended() && !may_replace(wbcg, request, region))
        return Outcome::REFUSED;
    // View, selection and cursor are noted before the command, which moves them to what was
    // pasted.
    SheetView *sv = sheet_get_view(request.pt.sheet, wb_control_view(wbcg));
    const std::vector<Range> selected = sv->selections;
    const CellPos cursor = sv->edit_pos;
    const Outcome outcome = cmd_paste_copy(wbcg, &request.pt, region);
    // Asked anew, since the held input may have ended during the command.
    if (request.typed_ahead.has_ended()) {
        sv_selection_restore(sv, selected, cursor);
        sheet_update(sv->sheet);
    }
    return outcome;
}

static void contents_arrived(GtkClipboard *clipboard, GtkSelectionData *selection_data, gpointer data);

// To ask how a text of several lines is meant.
static bool opens_dialog(const GtkSelectionData *contents)
{
    const OwnedText target(gdk_atom_name(gtk_selection_data_get_target(contents)));
    const int length = gtk_selection_data_get_length(contents);
    // The length is tested first: a failed answer has -1, which as size_t would make memchr run
    // far beyond the data.
    return length > 0 && std::ranges::find(text_targets, std::string_view(target.get())) != std::end(text_targets) &&
           memchr(gtk_selection_data_get_data(contents), '\n', size_t(length));
}

static gboolean paste_when_quiet(void *data)
{
    const auto *paste = static_cast<PasteRequest *>(data);
    if (somebody_types())
        return G_SOURCE_CONTINUE;
    // contents_arrived takes over the request and frees it or hands it on. So `paste` mustn't be
    // touched after this call, and the timer has to end.
    contents_arrived(gtk_clipboard_get(gtk_selection_data_get_selection(paste->contents.get())), paste->contents.get(),
                     data);
    return G_SOURCE_REMOVE;
}

static void contents_arrived(GtkClipboard *clipboard, GtkSelectionData *selection_data, gpointer data)
{
    // From here each return frees the request, unless it was released or moved on.
    OwnedRequest paste(static_cast<PasteRequest *>(data));
    const Ref wbcg(static_cast<WorkbookControlGUI *>(g_weak_ref_get(&paste->control)));
    if (!wbcg || !IS_SHEET(paste->pt.sheet))
        return;
    if (opens_dialog(selection_data) && paste->typed_ahead.has_keys()) // which isn't for them
        paste->typed_ahead.end();
    if (paste->typed_ahead.has_ended() && somebody_types()) {
        // GTK's data last just as long as this callback, so a copy waits in the request. When that
        // copy itself comes back here, it is copied before the old one is freed.
        paste->contents.reset(gtk_selection_data_copy(selection_data));
        g_timeout_add(500, paste_when_quiet, paste.release());
        return;
    }
    paste->typed_ahead.begin_work();
    const OwnedRegion region(region_of(wbcg.get(), paste->pt, selection_data));
    if (region && ((region->cols > 0 && region->rows > 0) || !region->objects.empty())) {
        // The owner is told to drop its cut cells only after the paste went through; a refusal
        // leaves them there. Nothing is done with the answer, but GTK wants a callback.
        if (!refused(::paste(wbcg.get(), *paste, region.get())) && paste->tells_owner)
            gtk_clipboard_request_contents(
                clipboard, gdk_atom_intern_static_string(TAKEN), [](GtkClipboard *, GtkSelectionData *, gpointer) {},
                nullptr);
    } else if (const char *fallback = std::exchange(paste->fallback, nullptr); !region && fallback) {
        // Reached when the region is null; one that was read but is empty ends the paste. The
        // fallback was taken out of the request, so a second failure ends it, too. Text doesn't
        // carry a cut, hence no message to the owner.
        paste->tells_owner = false;
        request(clipboard, fallback, std::move(paste));
    }
}

static void request(GtkClipboard *clipboard, const char *target, OwnedRequest request)
{
    // Ownership goes to GTK as a raw pointer and comes back in contents_arrived.
    gtk_clipboard_request_contents(clipboard, gdk_atom_intern(target, false), contents_arrived, request.release());
}

static void targets_arrived(GtkClipboard *clipboard, GdkAtom *atoms, int count, gpointer data)
{
    OwnedRequest paste(static_cast<PasteRequest *>(data));
    const auto is_offered = [&](const char *target) {
        // The count isn't positive when the owner gave no list.
        return count > 0 && std::find(atoms, atoms + count, gdk_atom_intern(target, false)) != atoms + count;
    };
    const auto text = std::ranges::find_if(text_targets, is_offered);
    const auto rich = std::ranges::find_if(rich_targets, [&](const auto &r) { return is_offered(r.target); });
    const char *text_target = text == std::end(text_targets) ? nullptr : *text;
    if (rich != std::end(rich_targets)) {
        paste->fallback = text_target;
        // Comparing addresses is enough, as the table holds NATIVE itself.
        paste->tells_owner = rich->target == NATIVE && is_offered(TAKEN);
        request(clipboard, rich->target, std::move(paste));
    } else if (text_target) {
        // If neither kind is offered, the request is freed on return and nothing is pasted.
        request(clipboard, text_target, std::move(paste));
    }
}

void x_request_clipboard(WorkbookControlGUI *wbcg, const PasteTarget *pt)
{
    // The target is copied into the request, so the caller's may go at once.
    gtk_clipboard_request_targets(clipboard_of(wbcg, preferred_selection()), targets_arrived,
                                  new PasteRequest(wbcg, *pt));
}
