/*
 * Collects the errors and warnings of one file operation in a single tree and scales progress into
 * nested ranges before showing it. Display goes to the wrapped context if there is one, and
 * otherwise back to the object itself, where a subclass may have its own operations. Work counters
 * are started with a total and a step; their updates are thinned out by step, then mapped into the
 * current range, then limited again by time and distance.
 */
#include "core/io/io_context.h"

#include <algorithm>

static QdlCmdContext *context_of(IOContext *ioc)
{
    return QDL_CMD_CONTEXT(ioc);
}

// Where progress and errors are shown: the wrapped context, or a subclass that shows them itself.
static QdlCmdContext *shown_by(IOContext *ioc)
{
    return ioc->impl ? QDL_CMD_CONTEXT(ioc->impl.get()) : context_of(ioc);
}

static IOContext *io_context_of(QdlCmdContext *cc)
{
    return reinterpret_cast<IOContext *>(cc);
}

GType io_context_get_type()
{
    static const GType type = [] {
        const GType registered = object_class_register<IOContext, IOContextFields, IOContextClass>(
            "IOContext", G_TYPE_OBJECT, nullptr, [](IOContext *ioc) {
                // Without a wrapped context there is no other progress display to reset; with one,
                // its bar goes back to 0 and its message is blanked.
                if (!ioc->impl)
                    return;
                cmd_context_progress_set(shown_by(ioc), 0);
                cmd_context_progress_message_set(shown_by(ioc), nullptr);
            });
        object_class_implement<QdlCmdContextIface>(
            registered, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
                iface->get_password = [](QdlCmdContext *cc, const char *filename) -> char * {
                    const Ref<GObject> &impl = io_context_of(cc)->impl;
                    return impl ? qdl_cmd_context_get_password(QDL_CMD_CONTEXT(impl.get()), filename) : nullptr;
                };
                // An error reported to this context is collected, not shown; the domain and code
                // of the GError are dropped and only its text is kept.
                iface->error = [](QdlCmdContext *cc, const GError *err) {
                    quadrel_io_error_string(io_context_of(cc), err->message);
                };
                // This is where quadrel_io_error_display ends up when nothing is wrapped and no
                // subclass replaces the operation.
                iface->error_info = [](QdlCmdContext *, const ErrorInfo *error) { error_info_print(error); };
            });
        return registered;
    }();
    return type;
}

IOContext *quadrel_io_context_new(QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_QDL_CMD_CONTEXT(cc), nullptr);
    auto *ioc = static_cast<IOContext *>(g_object_new(io_context_get_type(), nullptr));
    ioc->impl = Ref<GObject>::share(reinterpret_cast<GObject *>(cc));
    return ioc;
}

void quadrel_io_error_info_set(IOContext *ioc, OwnedError error)
{
    g_return_if_fail(ioc != nullptr);
    g_return_if_fail(error != nullptr);
    ioc->error_occurred = true;
    // Warnings gathered so far become details of the error: W1 and W2 followed by E give E with W1
    // and W2 below it. If an error is already on top, the new one is freed, but the flag stays
    // set.
    if (!ioc->info || ioc->info->severity == QDL_WARNING)
        quadrel_io_error_push(ioc, std::move(error));
    // The first error is the one to show: later ones mostly follow from it.
}

void quadrel_io_error_string(IOContext *ioc, const char *str)
{
    g_return_if_fail(str != nullptr);
    quadrel_io_error_info_set(ioc, error_info_new_str(str));
}

void quadrel_io_error_push(IOContext *ioc, OwnedError error)
{
    g_return_if_fail(ioc != nullptr);
    g_return_if_fail(error != nullptr);
    // The old tree must move into the new node before `info` is overwritten, or it would be lost.
    // An empty `info` is null and adds nothing.
    error_info_add_details(error.get(), std::move(ioc->info));
    ioc->info = std::move(error);
}

void quadrel_io_error_unknown(IOContext *ioc)
{
    g_return_if_fail(ioc != nullptr);
    // Marks the operation as failed without a message, so displaying shows nothing for it.
    ioc->error_occurred = true;
}

void quadrel_io_error_display(IOContext *ioc)
{
    g_return_if_fail(ioc != nullptr);
    // Warnings alone are shown as well. The tree is kept, so a second call shows it again until it
    // is cleared.
    if (ioc->info)
        qdl_cmd_context_error_info(shown_by(ioc), ioc->info.get());
}

void quadrel_io_error_clear(IOContext *ioc)
{
    g_return_if_fail(ioc != nullptr);
    ioc->error_occurred = false;
    ioc->warning_occurred = false;
    ioc->info.reset();
}

bool quadrel_io_error_occurred(const IOContext *ioc)
{
    g_return_val_if_fail(ioc != nullptr, false);
    return ioc->error_occurred;
}

bool quadrel_io_warning_occurred(const IOContext *ioc)
{
    g_return_val_if_fail(ioc != nullptr, false);
    return ioc->warning_occurred;
}

void qdl_io_warning(IOContext *ioc, const char *fmt, ...)
{
    va_list args;
    va_start(args, fmt);
    qdl_io_warning_varargs(ioc, fmt, args);
    va_end(args);
}

void qdl_io_warning_varargs(IOContext *ioc, const char *fmt, va_list args)
{
    g_return_if_fail(ioc != nullptr);
    OwnedError warning = error_info_new_vprintf(QDL_WARNING, fmt, args);
    ioc->warning_occurred = true;
    if (!ioc->info) {
        ioc->info = std::move(warning);
        return;
    }
    // After two warnings the top is a bare node, so a third skips this step and simply joins them.
    // If the top is an error, the warning becomes one of its details.
    if (ioc->info->severity == QDL_WARNING && ioc->info->msg) { // the second one stands beside it, not below
        OwnedError first = std::exchange(ioc->info, error_info_new_str(nullptr));
        // A new node counts as an error by default. Left that way, it would make
        // quadrel_io_error_info_set discard the first real error.
        ioc->info->severity = QDL_WARNING;
        error_info_add_details(ioc->info.get(), std::move(first));
    }
    error_info_add_details(ioc->info.get(), std::move(warning));
}

void qdl_io_warning_unknown_font(IOContext *ioc, const char *)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
}

void qdl_io_warning_unknown_function(IOContext *ioc, const char *)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
}

void qdl_io_warning_unsupported_feature(IOContext *ioc, const char *feature)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    // This goes to the log only: it is neither collected nor does it set `warning_occurred`.
    g_warning("%s : are not supported yet", feature);
}

void io_progress_message(IOContext *ioc, const char *msg)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    cmd_context_progress_message_set(shown_by(ioc), msg);
}

void io_progress_update(IOContext *ioc, double f)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    // The caller's 0 to 1 is stretched over the current range: 0.5 within 0.2 to 0.6 becomes 0.4.
    f = ioc->progress_min + (ioc->progress_max - ioc->progress_min) * f;
    ioc->last_progress = std::min(ioc->last_progress, f); // the next file begins at the start again

    const double now = g_get_monotonic_time() / 1e6;
    const double step = f - ioc->last_progress;
    // Near the end a small step is enough and the clock is ignored, so that the bar gets close to
    // full: from 0.992 to 0.995 is shown at once. Elsewhere it takes both a hundredth of progress
    // and 0.2 seconds since the last display.
    const bool nearly_done = step > 0.0025 && f + 0.01 > 1;
    if (nearly_done || (step >= 0.01 && now - ioc->last_time >= 0.2)) {
        cmd_context_progress_set(shown_by(ioc), float(f));
        ioc->last_progress = f;
        ioc->last_time = now;
    }
    // Handles all pending events without waiting, even when nothing new was shown. Handlers
    // therefore run inside this call: the caller must hold its reference to `ioc` and have its own
    // data in a consistent state.
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
}

static void narrow(IOContext *ioc, const std::pair<float, float> &range)
{
    // Both values are read before `progress_min` changes, since the new maximum is also measured
    // from the old start. From 0 to 1, pushing (0.5, 1) and then (0, 0.5) gives 0.5 to 0.75.
    const float start = ioc->progress_min, width = ioc->progress_max - start;
    ioc->progress_min = start + range.first * width;
    ioc->progress_max = start + range.second * width;
}

void io_progress_range_push(IOContext *ioc, double min, double max)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    ioc->progress_ranges.emplace_back(min, max);
    narrow(ioc, ioc->progress_ranges.back());
}

void io_progress_range_pop(IOContext *ioc)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(!ioc->progress_ranges.empty());
    ioc->progress_ranges.pop_back();
    // The outer range is rebuilt from the whole stack, outermost first, because narrowing can't be
    // undone by division when a range has no width.
    ioc->progress_min = 0;
    ioc->progress_max = 1;
    for (const auto &range : ioc->progress_ranges)
        narrow(ioc, range);
}

void io_progress_unset(IOContext *ioc)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    // Only the type is reset, which is enough for the counter updates to be refused until the next
    // start.
    ioc->helper.type = QDL_PROGRESS_HELPER_NONE;
}

void io_progress_start(IOContext *ioc, QdlProgressHelper type, int total, int step)
{
    // A total of at least 1 avoids a division by zero. Starting `last` at -step lets an update at
    // 0 through at once.
    ioc->helper = {type, std::max(total, 1), -step, 0, step};
}

// Shows every `step`-th of the work done, and with `to_the_end` all of the last step.
static void advance_helper(IOContext *ioc, int current, bool to_the_end)
{
    auto &helper = ioc->helper;
    helper.current = current;
    // With total 100, step 30 and `to_the_end`, values rising by one from 0 pass at 0, 30 and 60,
    // then each one from 70 on. Without it, they pass at 0, 30, 60 and 90.
    if (current - helper.last < helper.step && !(to_the_end && current + helper.step >= helper.total))
        return;
    helper.last = current;
    io_progress_update(ioc, double(current) / helper.total);
}

void value_io_progress_set(IOContext *ioc, int total, int step)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(total >= 0);
    io_progress_start(ioc, QDL_PROGRESS_HELPER_VALUE, total, step);
}

void value_io_progress_update(IOContext *ioc, int value)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(ioc->helper.type == QDL_PROGRESS_HELPER_VALUE);
    // A value is the absolute position reached, whereas the counters below add an increment to the
    // position before.
    advance_helper(ioc, value, true);
}

void count_io_progress_set(IOContext *ioc, int total, int step)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(total >= 0);
    io_progress_start(ioc, QDL_PROGRESS_HELPER_COUNT, total, step);
}

void count_io_progress_update(IOContext *ioc, int inc)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(ioc->helper.type == QDL_PROGRESS_HELPER_COUNT);
    advance_helper(ioc, ioc->helper.current + inc, true);
}

void workbook_io_progress_update(IOContext *ioc, int inc)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(ioc->helper.type == QDL_PROGRESS_HELPER_WORKBOOK);
    // Unlike the other counters, this one keeps to whole steps up to the end, so the final update
    // may not be shown.
    advance_helper(ioc, ioc->helper.current + inc, false);
}

void qdl_io_context_set_num_files(IOContext *ioc, int count)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    // The hook is looked up in the object's own class and not passed on to the wrapped context; a
    // class that leaves it null ignores the count.
    if (const auto set = object_class<IOContextClass>(ioc)->set_num_files)
        set(ioc, count);
}

void qdl_io_context_processing_file(IOContext *ioc, const char *name)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    if (const auto show = object_class<IOContextClass>(ioc)->processing_file)
        show(ioc, name);
}
