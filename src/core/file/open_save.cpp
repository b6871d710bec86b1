/*
 * Opens workbooks from a URI or an input, writes them back or elsewhere, and hands copies to a
 * mail program. Opening picks an opener, lets it fill a new workbook, recalculates and clears the
 * mark of changes. All three ways of writing go through `save_to_uri`, which leaves any failure in
 * the IOContext; the callers then update the workbook's state, and `finish` shows what was
 * collected. The file stamp ties a workbook to its file, and an empty one is taken to mean that it
 * has none.
 */
#include "core/file/open_save.h"

#include "base/text.h"
#include "core/file/lost_contents.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/recent_files.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>
#include <glib/gstdio.h>

#include <climits>

static constexpr unsigned SENT_FILE_LIFE = 10000; // milliseconds that a mail program has to read the file

// ---- Opening

// What there is to say is said of the file: people open several at once.
static void name_file(IOContext *ioc, const std::string &name)
{
    if (!ioc->info)
        return;
    OwnedError named = error_info_new_str(name.c_str());
    // The name takes over the severity that is there, so that a mere warning isn't turned into an
    // error by naming its file.
    named->severity = ioc->info->severity;
    quadrel_io_error_push(ioc, std::move(named));
}

WorkbookView *wb_view_new_from_uri(const char *uri, QdlFileOpener *fmt, IOContext *ioc, const char *enc)
{
    g_return_val_if_fail(uri != nullptr, nullptr);
    GError *err = nullptr;
    const Ref<GsfInput> input(ov_file_open(uri, &err));
    const OwnedGError error(err);
    if (input) {
        g_print("Reading %s\n", uri);
        // Taken before the contents are read: if the file is replaced meanwhile, the workbook
        // holds the older stamp and not that of contents it never saw.
        const std::string stamp = ov_file_stamp(uri);
        WorkbookView *wbv = wb_view_new_from_input(input.get(), fmt, ioc, enc);
        // Comes before the test of `wbv`, so that failures are named as well.
        name_file(ioc, ov_uri_shown(uri));
        if (wbv) {
            wbv->wb->file_stamp = stamp;
            workbook_links_follow(wbv->wb);
            past_moves_follow(wbv->wb);
            workbooks_recalc();
            qdl_app_history_add_workbook(wbv->wb); // who was cut off by a crash finds it there
        }
        return wbv;
    }
    const std::string shown = ov_uri_shown(uri), named = shown + ": ";
    const char *reason = error ? error->message : nullptr;
    // With "book.qdl: Permission denied" for book.qdl, the first 10 characters are skipped, and
    // the name doesn't appear twice in the message. `reason` points into `error`, which must
    // outlive it.
    if (reason && g_str_has_prefix(reason, named.c_str())) // some name the file themselves
        reason += named.size();
    const std::string message = reason
                                    ? text_printf(_("%s can't be opened: %s"), shown.c_str(), reason)
                                    : text_printf(_("An unexplained error happened while opening %s"), shown.c_str());
    qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), message.c_str());
    return nullptr;
}

static bool probe(QdlFileOpener *fo, GsfInput *input, ProbeLevel level)
{
    // Passing at the level asked for is necessary, but a match by name is checked once more
    // against the content if the opener is able to.
    if (!qdl_file_opener_probe(fo, input, level))
        return false;
    // A name can deceive: where the opener knows the format by its content, the content decides.
    return level == FILE_PROBE_CONTENT || !qdl_file_opener_can_probe(fo, FILE_PROBE_CONTENT) ||
           qdl_file_opener_probe(fo, input, FILE_PROBE_CONTENT);
}

static QdlFileOpener *find_opener(GsfInput *input)
{
    guint references = G_OBJECT(input)->ref_count;
    // All openers are asked by name before any is asked by content alone. Within a level the first
    // that agrees wins, so the order of the list matters.
    for (const ProbeLevel level : {FILE_PROBE_FILE_NAME, FILE_PROBE_CONTENT}) {
        for (QdlFileOpener *fo : get_file_openers()) {
            const bool chosen = probe(fo, input, level);
            if (const guint now = G_OBJECT(input)->ref_count; now != references) {
                g_warning("Format %s's probe changed input ref_count from %d to %d.", qdl_file_opener_get_id(fo),
                          references, now);
                // The new count becomes the measure, so that the openers after this one aren't
                // blamed for its change.
                references = now;
            }
            if (chosen)
                return fo;
        }
    }
    return nullptr;
}

WorkbookView *wb_view_new_from_input(GsfInput *input, QdlFileOpener *optional_fmt, IOContext *ioc, const char *enc)
{
    g_return_val_if_fail(GSF_IS_INPUT(input), nullptr);
    g_return_val_if_fail(optional_fmt == nullptr || IS_QDL_FILE_OPENER(optional_fmt), nullptr);
    // An opener that the caller names is used without probing.
    QdlFileOpener *opener = optional_fmt ? optional_fmt : find_opener(input);
    if (!opener) {
        qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), _("Unsupported file format."));
        return nullptr;
    }

    WorkbookView *wbv = workbook_view_new(nullptr);
    Workbook *wb = wb_view_workbook(wbv);
    // Switched off only while the opener fills the workbook. The former state is put back before
    // the errors are looked at, so both ways out have it.
    const bool was_enabled = workbook_enable_recursive_dirty(wb, false);
    qdl_file_opener_open(opener, enc, ioc, wbv, input);
    workbook_enable_recursive_dirty(wb, was_enabled);
    // An opener can fail by reporting an error or by leaving no sheets. Either way the partly
    // filled workbook is released and the caller gets null.
    if (quadrel_io_error_occurred(ioc) || wb->sheets.empty()) {
        workbook_unref(wb);
        return nullptr;
    }
    workbook_recalc(wb);
    // Has to follow the filling and the recalculation, so that a workbook just opened doesn't
    // count as changed.
    workbook_set_dirty(wb, false);
    return wbv;
}

// ---- Saving

// `place` is where the file belongs, as far as it says so itself: a copy that is sent belongs beside the others of its folder.
static void save_to_uri(WorkbookView *wbv, QdlFileSaver *fs, const char *uri, IOContext *ioc,
                        const char *place = nullptr)
{
    GError *err = nullptr;
    const Ref<GsfOutput> output(ov_file_create(uri, &err));
    const OwnedGError error(err);
    if (!output) {
        const std::string message =
            text_printf(_("Can't open '%s' for writing: %s"), ov_uri_shown(uri).c_str(), error ? error->message : "");
        qdl_cmd_context_error_export(QDL_CMD_CONTEXT(ioc), message.c_str());
        return;
    }
    g_print("Writing %s\n", uri);
    if (place)
        gsf_output_set_name(output.get(), place);
    qdl_file_saver_save(fs, ioc, wbv, output.get());

    // Only the close tells whether everything is on the disk.
    const bool closed = gsf_output_is_closed(output.get()) || gsf_output_close(output.get());
    const GError *failure = gsf_output_error(output.get());
    // A saver that couldn't write says that much. The output knows why.
    const bool is_explained = failure && *failure->message && !(ioc->info && ioc->info->msg == failure->message);
    // Two cases end here: the saver failed and the output has nothing to add, or all went well.
    // Otherwise the output's reason replaces the saver's message. A failed close without a reason
    // is reported as unexplained, even if the saver was content.
    if ((quadrel_io_error_occurred(ioc) && !is_explained) || (closed && !failure))
        return;
    quadrel_io_error_clear(ioc);
    const std::string shown = ov_uri_shown(uri);
    const std::string message = failure && *failure->message
                                    ? text_printf(_("%s wasn't saved: %s"), shown.c_str(), failure->message)
                                    : text_printf(_("An unexplained error happened while saving %s"), shown.c_str());
    qdl_cmd_context_error_export(QDL_CMD_CONTEXT(ioc), message.c_str());
}

// Shows what was collected. True when nothing failed.
static bool finish(IOContext *ioc)
{
    if (quadrel_io_error_occurred(ioc) || quadrel_io_warning_occurred(ioc))
        quadrel_io_error_display(ioc);
    // Warnings are shown, but they don't make the result false.
    return !quadrel_io_error_occurred(ioc);
}

static QdlFileSaver *saver_of(const Workbook *wb, IOContext *ioc)
{
    // The workbook's own saver goes before the default one. When null is returned, the error is
    // already in the context, so callers need only look there.
    QdlFileSaver *fs = workbook_get_file_saver(wb);
    if (!fs)
        fs = qdl_file_saver_get_default();
    if (!fs)
        qdl_cmd_context_error_export(QDL_CMD_CONTEXT(ioc), _("Default file saver is not available."));
    return fs;
}

static void note_file(Workbook *wb, const char *uri)
{
    // To be called after a successful write only, as the stamp must be that of the file just
    // written.
    wb->file_stamp = ov_file_stamp(uri);
    past_moves_file_written(wb);
}

// Last year's bills would have next year's prices.
static void tell_of_readers(const Workbook *wb, IOContext *ioc)
{
    // Readers without a stamp have no file of their own and are passed over.
    for (const Workbook *reader : workbook_readers(wb))
        if (!reader->file_stamp.empty())
            qdl_io_warning(ioc, _("%s goes on to read this workbook, which is %s now."),
                           workbook_shown_name(reader).c_str(), workbook_shown_name(wb).c_str());
}

bool wb_view_save_as(WorkbookView *wbv, QdlFileSaver *fs, const char *uri, QdlCmdContext *context)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), false);
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), false);
    g_return_val_if_fail(uri != nullptr, false);
    g_return_val_if_fail(IS_QDL_CMD_CONTEXT(context), false);
    const Ref<IOContext> ioc(quadrel_io_context_new(context));
    qdl_cmd_context_set_sensitive(context, false);
    save_to_uri(wbv, fs, uri, ioc.get());
    // Made usable again before `finish` has anything to show. `save_to_uri` reports failures
    // through the context and returns, so this line is reached after them, too.
    qdl_cmd_context_set_sensitive(context, true);

    Workbook *wb = wb_view_workbook(wbv);
    // Both are read now, because `note_file` and `workbook_set_uri` below change what they are
    // read from.
    const bool had_file = !wb->file_stamp.empty(), is_moved = !wb->uri || *wb->uri != uri;
    const bool is_written = !quadrel_io_error_occurred(ioc.get());
    if (is_written && !is_moved) // a text file, too, which doesn't become the workbook's own
        note_file(wb, uri);
    // If the saver can't become the workbook's own, `workbook_set_saveinfo` fails, the URI stays
    // as it was, and the file is treated as an export below.
    if (is_written && workbook_set_saveinfo(wb, qdl_file_saver_get_format_level(fs), fs) && workbook_set_uri(wb, uri)) {
        // A file in the old place was noted above; one in a new place is noted once the workbook
        // has its new URI.
        if (is_moved)
            note_file(wb, uri);
        workbook_set_dirty(wb, false);
        if (is_moved)
            workbook_links_renamed(wb);
        workbook_links_follow(wb);
        qdl_app_history_add_workbook(wb);
        // After the change of URI, since the message gives the workbook's new name.
        if (is_moved && had_file)
            tell_of_readers(wb, ioc.get());
    } else if (is_written && !(is_moved && wb->file_format_level > FILE_FL_NEW)) {
        // There is no better file beside that one, which may just have taken the place of a workbook's own.
        const bool lacks_something = contents_lost_in_file(wbv, fs);
        // An export that holds everything clears the mark. If something is missing, a workbook
        // with a file of its own is marked as changed: by the condition above, that file is the
        // one just overwritten. A workbook that never had a full file keeps whatever mark it has.
        if (!lacks_something || wb->file_format_level > FILE_FL_NEW)
            workbook_set_dirty(wb, lacks_something);
    }
    return finish(ioc.get());
}

bool wb_view_save(WorkbookView *wbv, QdlCmdContext *context)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), false);
    g_return_val_if_fail(IS_QDL_CMD_CONTEXT(context), false);
    const Ref<IOContext> ioc(quadrel_io_context_new(context));
    Workbook *wb = wb_view_workbook(wbv);
    if (QdlFileSaver *fs = saver_of(wb, ioc.get()))
        save_to_uri(wbv, fs, workbook_get_uri(wb), ioc.get());
    // Covers a missing saver as well as a failed write, since both leave an error in the context.
    if (!quadrel_io_error_occurred(ioc.get())) {
        note_file(wb, workbook_get_uri(wb));
        workbook_set_dirty(wb, false);
    } else if (ioc->info) { // the disk may be full, or locked
        error_info_add_details(ioc->info.get(),
                               error_info_new_str(_("To save it in another place, choose File, Save As.")));
    }
    return finish(ioc.get());
}

// ---- Sending

namespace
{
// A file in a folder of its own, to be removed when the mail program had time to read it.
struct SentFile {
    std::string folder, file;
};
} // namespace

static gboolean remove_sent_file(void *data)
{
    // Takes over the object that `wb_view_sendto` allocated and frees it on return. The file goes
    // first, because only an empty folder can be removed.
    const std::unique_ptr<SentFile> sent(static_cast<SentFile *>(data));
    g_unlink(sent->file.c_str());
    g_rmdir(sent->folder.c_str());
    return G_SOURCE_REMOVE;
}

// The workbook's own name, with the extension of the format in which it is sent.
static std::string sent_name(const Workbook *wb, const QdlFileSaver *fs)
{
    const char *uri = workbook_get_uri(wb);
    // Where the URI yields no base name, the URI itself serves, cut down to what follows its last
    // slash.
    std::string name = OwnedText(g_path_get_basename(ov_basename_from_uri(uri).value_or(uri).c_str())).get();
    const char *extension = qdl_file_saver_get_extension(fs);
    if (std::string complete; qdl_vrfy_uri_ext(extension, name.c_str(), &complete))
        return complete;
    // If a saver claims .csv, "bills.csv" sent as qdl becomes "bills.qdl". In "prices 1.2" nothing
    // claims the ending, so it stays and the extension is added behind it.
    if (qdl_file_saver_for_file_name(name.c_str())) // else what stands behind the dot may belong to the name
        name.erase(name.rfind('.'));
    return name + "." + extension;
}

bool wb_view_sendto(WorkbookView *wbv, QdlCmdContext *context)
{
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), false);
    g_return_val_if_fail(IS_QDL_CMD_CONTEXT(context), false);
    const Ref<IOContext> ioc(quadrel_io_context_new(context));
    Workbook *wb = wb_view_workbook(wbv);
    QdlFileSaver *fs = saver_of(wb, ioc.get());
    // `g_mkdtemp` replaces the X's in place, so this text is the folder's real name afterwards. A
    // fresh folder lets the copy bear the workbook's name without meeting another file.
    const OwnedText folder(g_build_filename(g_get_tmp_dir(), ".qdl-sendto-XXXXXX", nullptr));
    if (fs && !g_mkdtemp(folder.get()))
        qdl_cmd_context_error_export(QDL_CMD_CONTEXT(ioc.get()), g_strerror(errno));
    // Either there is no saver or the folder couldn't be made. Nothing is on the disk yet, so no
    // removal is scheduled.
    if (quadrel_io_error_occurred(ioc.get())) {
        finish(ioc.get());
        return false;
    }

    const OwnedText file(g_build_filename(folder.get(), sent_name(wb, fs).c_str(), nullptr));
    save_to_uri(wbv, fs, ov_filename_to_uri(file.get())->c_str(), ioc.get(), workbook_get_uri(wb));
    // The mail program is started only if the copy was written; errors and warnings of the saving
    // are shown first.
    if (finish(ioc.get())) {
        const std::string url = text_printf("mailto:someone?attach=%s", ov_url_encode(file.get())->c_str());
        GError *err = nullptr;
        if (!g_app_info_launch_default_for_uri(url.c_str(), nullptr, &err)) {
            if (g_error_matches(err, G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED)) {
                g_clear_error(&err);
                err = g_error_new_literal(G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED,
                                          _("No mail program is set up. Save the workbook and attach it yourself."));
            } else {
                g_prefix_error_literal(&err, _("The mail program can't be opened: "));
            }
            // Takes ownership only now, because the branches above may replace `err`.
            const OwnedGError error(err);
            qdl_cmd_context_error(QDL_CMD_CONTEXT(ioc.get()), error.get());
            finish(ioc.get());
        }
    }
    // Reached after a failed save or launch, too, so that the folder is removed in those cases as
    // well. The timer owns the new object from here on.
    g_timeout_add(SENT_FILE_LIFE, remove_sent_file, new SentFile{folder.get(), file.get()});
    return false;
}
