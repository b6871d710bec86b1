/*
 * Opens delimited text as a sheet and writes sheets out as such, through two openers and two
 * savers that stf_init() registers. An opener reads the whole input into memory, settles encoding
 * and columns by a guess or through a wizard, and only then attaches a sheet, which fill_sheet()
 * parses into, recalculates and fits. The savers fill in StfExportOptions and leave the writing to
 * stf_export(), which passes its pieces to the output. The wizards are the state shared here:
 * without them the configurable opener does nothing and the configurable saver reports an error.
 */
#include "core/file/text_format.h"

#include "base/memory.h"
#include "base/text.h"
#include "core/file/file_format.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// The pointers start as null and are tested at each use, so the wizards can be set before or after
// stf_init().
static StfWizards wizards;

// Replaces all the pointers at once: one that is null in `w` switches that wizard off, even if it
// was set before.
void stf_set_wizards(const StfWizards &w)
{
    wizards = w;
}

const StfWizards &stf_get_wizards()
{
    return wizards;
}

std::optional<StfImport> stf_import(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                    const char *source, std::string_view data)
{
    // What the wizard gives is final: when the person gives up, nothing comes back and no guess is
    // made in its place.
    if (wizards.import)
        return wizards.import(window, encoding, fixed_encoding, nullptr, source, data);
    StfImport import;
    if (!qdl_guess_encoding(data, encoding ? encoding : "UTF-8", &import.text))
        return std::nullopt;
    import.parseoptions.reset(stf_parse_options_guess(import.text, STF_FROM_CLIPBOARD));
    return import;
}

static QdlCmdContext *window_of(const IOContext *ioc)
{
    // The wizards need the window behind the operation, which is `impl`, while errors and progress
    // go to `ioc` itself.
    return QDL_CMD_CONTEXT(ioc->impl.get());
}

static void import_failed(IOContext *ioc, const char *message)
{
    qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), message);
}

// ---- Reading

static constexpr int FEW_BYTES = 16 << 20; // for which there is always room

// Between steps that take a while for a large file, so that the window is painted after the chooser has gone.
static void show_reading(IOContext *ioc)
{
    io_progress_message(ioc, _("Reading file..."));
    io_progress_update(ioc, 0);
}

static std::optional<std::string> read_all(IOContext *ioc, GsfInput *input)
{
    const gsf_off_t size = gsf_input_size(input);
    // A file of 100 MiB has to find room for 300 MiB; one of up to 16 MiB is not checked.
    if (size > FEW_BYTES && !memory_suffices(3 * uint64_t(size))) { // as it is, in UTF-8 and in cells
        import_failed(ioc, _("There is not enough memory to open the file."));
        return std::nullopt;
    }
    std::string data;
    // The seek of libgsf returns true on failure, hence the negation. A negative size must not get
    // to resize(), where it would become a huge length.
    bool is_read = size >= 0 && !gsf_input_seek(input, 0, G_SEEK_SET);
    try {
        data.resize(is_read ? size_t(size) : 0);
    } catch (const std::exception &) { // more than memory can hold
        is_read = false;
    }
    // An empty file skips the read and still succeeds, with an empty string.
    if (is_read && size > 0 && !gsf_input_read(input, data.size(), reinterpret_cast<guint8 *>(data.data()))) {
        g_warning("gsf_input_read failed.");
        is_read = false;
    }
    if (is_read) {
        show_reading(ioc);
        return data;
    }
    import_failed(ioc, _("Error while trying to read file"));
    return std::nullopt;
}

static std::string name_of(GsfInput *input)
{
    // "/data/sales.csv" gives "sales.csv", with its extension; an input without a name gives the
    // translated "Sheet". The display name is valid UTF-8 even where the file name is not.
    const char *name = gsf_input_name(input);
    const OwnedText base(g_path_get_basename(name ? name : _("Sheet")));
    return OwnedText(g_filename_display_name(base.get())).get();
}

// Only when all is known: formulas of other workbooks may wait for it.
static Sheet *sheet_for(const WorkbookView *wbv, const std::string &name)
{
    Workbook *wb = wb_view_workbook(wbv);
    Sheet *sheet = sheet_new(wb, name.c_str());
    workbook_sheet_attach(wb, sheet, nullptr);
    return sheet;
}

void stf_warn_of_dropped(IOContext *ioc, const StfParseOptions *po)
{
    if (po->columns_dropped)
        qdl_io_warning(ioc, _("Some columns of data were dropped since they exceeded the available sheet size."));
    if (po->rows_dropped)
        qdl_io_warning(ioc, _("Some rows of data were dropped since they exceeded the available sheet size."));
}

static void fill_sheet(IOContext *ioc, StfParseOptions *po, std::string_view text, Sheet *sheet)
{
    Workbook *wb = sheet->workbook;
    show_reading(ioc);
    // The total is the number of line feeds, capped at the rows of a sheet, so that a longer file
    // is not measured against rows that have no place.
    count_io_progress_set(ioc, int(std::min<ptrdiff_t>(std::ranges::count(text, '\n'), SHEET_MAX_ROWS)), 256);
    const bool is_parsed = stf_parse_sheet(po, text, sheet, 0, 0, [ioc] { count_io_progress_update(ioc, 1); });
    io_progress_unset(ioc);
    // A text that is too long for a cell fails the import even if the parser reports success, and
    // its message goes ahead of the general one. Nothing below runs then.
    if (!is_parsed || po->has_too_long_text) // the workbook goes with its sheet
        return import_failed(ioc, po->has_too_long_text ? _("The file has a text that is too long for a cell.")
                                                        : _("Parse error while trying to parse data into sheet"));
    // The order matters: formulas get their results first, then the extent is taken and the
    // columns are fitted to what the cells show.
    sheet_region_queue_recalc(sheet, nullptr);
    workbook_recalc(wb);
    const Range extent = sheet_get_extent(sheet, false);
    sheet_autofit(sheet, &extent);
    sheet_queue_respan(sheet, 0, SHEET_MAX_ROWS - 1);
    stf_warn_of_dropped(ioc, po);
}

static bool is_named(GsfInput *input, const char *extension)
{
    const char *name = gsf_input_name(input), *own = name ? strrchr(name, '.') : nullptr;
    return own && !g_ascii_strcasecmp(own, extension);
}

static bool probe_csvtab(QdlFileOpener *, GsfInput *input, ProbeLevel level)
{
    // At this level the name alone decides and the input is not touched. Case is ignored, so
    // "DATA.CSV" passes.
    if (level == FILE_PROBE_FILE_NAME)
        return is_named(input, ".csv") || is_named(input, ".tsv") || is_named(input, ".txt");
    if (gsf_input_seek(input, 0, G_SEEK_SET))
        return false;
    // At most 80 bytes decide, and an empty file is accepted. UTF-16 has to be recognised by its
    // mark ahead of the search for zero bytes, since its Latin letters contain them. When the read
    // fails, `text` is empty and the result is false.
    const size_t length = size_t(std::min<gsf_off_t>(gsf_input_remaining(input), 80));
    const guint8 *start = length ? gsf_input_read(input, length, nullptr) : nullptr;
    const std::string_view text(reinterpret_cast<const char *>(start), start ? length : 0);
    return length == 0 || text.starts_with("\xff\xfe") || text.starts_with("\xfe\xff") || // in UTF-16, with its mark
           (start && text.find('\0') == std::string_view::npos && !text.starts_with("%PDF-")); // which begins as a text
}

// The rows of each imported column, and the format that was chosen for it.
static void each_column_format(const StfImport &import, int rows,
                               const std::function<void(const Range &column, StyleFormat *format)> &handler)
{
    // `col` counts in the sheet, not in the text: if the first and third of three columns are
    // imported, they become sheet columns 0 and 1. A column in General calls no handler but still
    // takes its place. Ten rows end at row 9; with none, last_row is -1 and the handler is not
    // called.
    const int last_row = std::min(rows, SHEET_MAX_ROWS) - 1;
    int col = 0;
    for (const auto &[is_imported, format] : import.parseoptions->columns)
        if (is_imported && col < SHEET_MAX_COLS && last_row >= 0) {
            if (format && !style_format_is_general(format.get()))
                handler({{col, 0}, {col, last_row}}, format.get());
            ++col;
        }
}

void stf_dialog_result_attach_formats_to_cr(const StfImport &import, CellRegion *cr)
{
    g_return_if_fail(cr != nullptr);
    // The rows are those of the region, not `import.rowcount`, so the styles end where the region
    // does.
    each_column_format(import, cr->rows, [&](const Range &column, StyleFormat *format) {
        cr->partial_styles.push_back({column, OwnedStyle(mstyle_new_with_format(format))});
    });
}

static void fill_as_chosen(IOContext *context, const StfImport &import, Sheet *sheet)
{
    // The formats go on first, so that they are in place when the text is parsed and when the
    // columns are fitted.
    each_column_format(import, import.rowcount, [&](const Range &column, StyleFormat *format) {
        sheet_style_apply_range(sheet, &column, mstyle_new_with_format(format));
    });
    fill_sheet(context, import.parseoptions.get(), import.text, sheet);
}

static void stf_read_workbook_auto_csvtab(QdlFileOpener *, const char *enc, IOContext *context, WorkbookView *wbv,
                                          GsfInput *input)
{
    g_return_if_fail(context != nullptr);
    g_return_if_fail(wbv != nullptr);
    const std::optional<std::string> data = read_all(context, input);
    if (!data)
        return;
    std::string text;
    // The saver writes UTF-8 in any locale, and hardly another text is valid as such.
    if (!qdl_guess_encoding(*data, enc ? enc : "UTF-8", &text))
        return import_failed(context, _("That file is not in the given encoding."));
    show_reading(context);
    // ".csv" is taken as a table, and ".tsv", ".txt" or any other name as a text. Both the guess
    // and the test for lined-up columns get this origin, and they must get the same one.
    const StfOrigin origin = is_named(input, ".csv") ? STF_FROM_TABLE : STF_FROM_TEXT;
    const OwnedParseOptions po(stf_parse_options_guess(text, origin));
    const std::string name = name_of(input);
    // Without a `look` wizard, or where columns are not lined up, the guess is used at once, from
    // the offset that stf_separator_line() gives. Otherwise the wizard gets the raw bytes with
    // `enc`, not the decoded text. If it gives nothing, no sheet has been attached and no error is
    // reported.
    if (!wizards.look || !stf_is_lined_up(po.get(), text, origin))
        fill_sheet(context, po.get(), std::string_view(text).substr(stf_separator_line(text)), sheet_for(wbv, name));
    else if (const auto import = wizards.look(window_of(context), enc, name.c_str(), *data))
        fill_as_chosen(context, *import, sheet_for(wbv, name));
}

static void stf_read_workbook(QdlFileOpener *, const char *enc, IOContext *context, WorkbookView *wbv, GsfInput *input)
{
    if (!wizards.import)
        return;
    const std::optional<std::string> data = read_all(context, input);
    if (!data)
        return;
    const std::string name = name_of(input);
    if (const auto import = wizards.import(window_of(context), enc, false, nullptr, name.c_str(), *data))
        fill_as_chosen(context, *import, sheet_for(wbv, name));
}

// ---- Writing

static StfExportWriteFunc write_to(GsfOutput *output)
{
    // Holds the bare pointer, so the function must not outlive `output`; both savers keep it in
    // options that end with their call. A failed write gives false, which ends the export.
    return [output](std::string_view text) {
        return bool(gsf_output_write(output, text.size(), reinterpret_cast<const guint8 *>(text.data())));
    };
}

static void stf_write_workbook(QdlFileSaver *, IOContext *context, const WorkbookView *wbv, GsfOutput *output)
{
    std::optional<StfExportOptions> options;
    if (wizards.export_sheets)
        options = wizards.export_sheets(window_of(context), wb_view_workbook(wbv));
    // Empty both without a wizard and when the person gives up.
    if (!options)
        return quadrel_io_error_unknown(context); // so that what was there stays
    // Set here because the wizard is not given the output.
    options->write_func = write_to(output);
    int lossy_cells = 0;
    if (!stf_export(*options, &lossy_cells))
        return import_failed(context, _("Error while trying to export file as text"));
    // Lost letters are a warning and no error, since all of the text has been written by then.
    if (lossy_cells)
        qdl_io_warning(context,
                       ngettext("%d cell has letters that %s doesn't have; they were lost. UTF-8 keeps all letters.",
                                "%d cells have letters that %s doesn't have; they were lost. UTF-8 keeps all letters.",
                                gulong(lossy_cells)),
                       lossy_cells, options->charset->c_str());
}

static void stf_write_csv(QdlFileSaver *, IOContext *context, const WorkbookView *wbv, GsfOutput *output)
{
    // What is not set here keeps its default: UTF-8, and bare values instead of displayed ones.
    // The current sheet alone is written, which matches the save scope that stf_init() gives this
    // saver.
    StfExportOptions options;
    options.terminator_type = TERMINATOR_LF;
    options.cell_separator = ',';
    options.quoting_mode = QUOTING_WHEN_NEEDED;
    options.quoting_char = '"';
    options.sheet_list = {wb_view_cur_sheet(wbv)};
    options.write_func = write_to(output);
    if (!stf_export(options))
        import_failed(context, _("Error while trying to write CSV file"));
}

void stf_init()
{
    const Ref csv(qdl_file_opener_new_with_enc("Quadrel_stf:stf_csvtab", _("Comma or tab separated values (CSV/TSV)"),
                                               probe_csvtab, stf_read_workbook_auto_csvtab));
    qdl_file_opener_register(csv.get(), 0);
    // Has no probe, so neither the name nor the first bytes of a file speak for this opener.
    const Ref any(qdl_file_opener_new_with_enc("Quadrel_stf:stf_assistant", _("Text import (configurable)"), nullptr,
                                               stf_read_workbook));
    qdl_file_opener_register(any.get(), 0);
    // Gets no save scope, unlike the CSV saver below, as the wizard's `sheet_list` can hold
    // several sheets.
    const Ref any_saver(qdl_file_saver_new("Quadrel_stf:stf_assistant", "txt", _("Text export (configurable)"),
                                           FILE_FL_WRITE_ONLY, stf_write_workbook));
    qdl_file_saver_set_keeps_values(any_saver.get(), true);
    qdl_file_saver_register(any_saver.get());
    const Ref csv_saver(qdl_file_saver_new("Quadrel_stf:stf_csv", "csv", _("Comma separated values (CSV)"),
                                           FILE_FL_WRITE_ONLY, stf_write_csv));
    qdl_file_saver_set_save_scope(csv_saver.get(), FILE_SAVE_SHEET);
    qdl_file_saver_set_keeps_values(csv_saver.get(), true);
    qdl_file_saver_register(csv_saver.get());
}
