/*
 * Holds the single application object, created by qdl_app_init and dropped by qdl_app_shutdown,
 * together with the list of open workbooks. Adding or removing a workbook changes the list first
 * and emits the matching signal afterwards, so handlers already see the new state. Both also start
 * a shared timer that joins quick changes into one window-list signal. Destroyed sheets handed
 * over for keeping wait in a set of their own until shutdown. Functions that need the object log a
 * GLib complaint and return when it doesn't exist.
 */
#include "core/workbook/application.h"

#include "core/workbook/recent_files.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <unordered_set>

namespace
{
struct QdlAppFields {
    std::vector<Workbook *> workbook_list; // no references held
    GtkWidget *pref_dialog = nullptr;      // not owned
};
} // namespace

struct QdlApp : GObject, QdlAppFields {};

namespace
{
struct QdlAppClass : GObjectClass {};
} // namespace

static QdlApp *app;
// A set, so that a sheet entered twice is still released only once: shutdown drops one reference
// for each entry.
static std::unordered_set<Sheet *> dead_sheets; // some have come back to life since

namespace
{
enum { WORKBOOK_ADDED, WORKBOOK_REMOVED, WINDOW_LIST_CHANGED, SIGNAL_COUNT };
} // namespace

static guint signals[SIGNAL_COUNT];

static void make_signals(QdlAppClass *klass)
{
    const GType type = G_TYPE_FROM_CLASS(klass);
    const auto make = [&](const char *name, GType argument) {
        return g_signal_new(name, type, G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr, G_TYPE_NONE,
                            argument == G_TYPE_NONE ? 0 : 1, argument);
    };
    signals[WORKBOOK_ADDED] = make("workbook_added", workbook_get_type());
    // Passed as a bare pointer, so the emission takes no reference on a workbook that is leaving.
    signals[WORKBOOK_REMOVED] = make("workbook_removed", G_TYPE_POINTER);
    signals[WINDOW_LIST_CHANGED] = make("window-list-changed", G_TYPE_NONE);
    make("custom-ui-added", G_TYPE_POINTER);
    make("custom-ui-removed", G_TYPE_POINTER);
    make("clipboard_modified", G_TYPE_NONE);

    // For its notices: the list itself is read with qdl_app_history_get_list.
    G_OBJECT_CLASS(klass)->get_property = [](GObject *, guint, GValue *value, GParamSpec *) {
        g_value_set_pointer(value, const_cast<std::vector<std::string> *>(&qdl_app_history_get_list(false)));
    };
    g_object_class_install_property(klass, 1,
                                    g_param_spec_pointer("file-history-list", "File History List",
                                                         "A GSlist of filenames that have been read recently",
                                                         G_PARAM_READABLE));
}

static GType qdl_app_get_type()
{
    static const GType type =
        object_class_register<QdlApp, QdlAppFields, QdlAppClass>("QdlApp", G_TYPE_OBJECT, make_signals);
    return type;
}

QdlApp *qdl_app_get_app()
{
    return app;
}

void qdl_app_init()
{
    app = static_cast<QdlApp *>(g_object_new(qdl_app_get_type(), nullptr));
}

void qdl_app_shutdown()
{
    for (Sheet *sheet : dead_sheets)
        g_object_unref(sheet);
    dead_sheets.clear();
    g_object_unref(app);
    app = nullptr;
}

void qdl_app_keep_dead_sheet(Sheet *sheet)
{
    dead_sheets.insert(sheet);
}

// ---- Workbooks

const std::vector<Workbook *> &qdl_app_workbook_list()
{
    static const std::vector<Workbook *> none;
    g_return_val_if_fail(app != nullptr, none);
    return app->workbook_list;
}

// Tells once of all changes within 100 ms.
void _qdl_app_flag_windows_changed()
{
    static guint timer = 0;
    if (timer)
        return;
    timer = g_timeout_add(
        100,
        [](gpointer) -> gboolean {
            // Cleared before the signal goes out, so that a handler which changes the list again
            // starts a new timer and its change is told as well. The application may have been
            // shut down during the wait, hence the test of app.
            timer = 0;
            if (app)
                g_signal_emit(app, signals[WINDOW_LIST_CHANGED], 0);
            return G_SOURCE_REMOVE;
        },
        nullptr);
}

void qdl_app_workbook_list_add(Workbook *wb)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    g_return_if_fail(app != nullptr);
    // Entering at the front makes the newest workbook number 1 for qdl_app_workbook_get_by_index
    // and moves the others up by one.
    app->workbook_list.insert(app->workbook_list.begin(), wb);
    g_signal_connect(wb, "filename_changed", G_CALLBACK(_qdl_app_flag_windows_changed), nullptr);
    _qdl_app_flag_windows_changed();
    g_signal_emit(app, signals[WORKBOOK_ADDED], 0, wb);
}

void qdl_app_workbook_list_remove(Workbook *wb)
{
    g_return_if_fail(wb != nullptr);
    g_return_if_fail(app != nullptr);
    // The list holds bare pointers, so a workbook has to be taken out before it is freed;
    // disconnecting the handler needs it alive too.
    std::erase(app->workbook_list, wb);
    g_signal_handlers_disconnect_by_func(wb, reinterpret_cast<gpointer>(_qdl_app_flag_windows_changed), nullptr);
    _qdl_app_flag_windows_changed();
    g_signal_emit(app, signals[WORKBOOK_REMOVED], 0, wb);
}

// The answer is true also when no workbook is open. `func` may close the workbook it is given, but
// not one whose turn is still to come, since the copy holds no references either.
bool qdl_app_workbook_foreach(const std::function<bool(Workbook *)> &func)
{
    g_return_val_if_fail(app != nullptr, false);
    const std::vector<Workbook *> workbooks = app->workbook_list; // `func` may close one
    return std::all_of(workbooks.begin(), workbooks.end(), func);
}

Workbook *qdl_app_workbook_get_by_name(const char *uri)
{
    // Workbooks without a URI are skipped. The text must match exactly, and of several with the
    // same URI the newest wins.
    for (Workbook *wb : qdl_app_workbook_list())
        if (wb->uri && *wb->uri == uri)
            return wb;
    return nullptr;
}

Workbook *qdl_app_workbook_get_by_index(int i)
{
    const auto &workbooks = qdl_app_workbook_list();
    // With three workbooks open, 1 gives the first entry and 3 the last, while 0, 4 and negative
    // numbers give null.
    return i >= 1 && size_t(i) <= workbooks.size() ? workbooks[i - 1] : nullptr;
}

// ---- The preferences dialog

GtkWidget *qdl_app_get_pref_dialog()
{
    g_return_val_if_fail(app != nullptr, nullptr);
    return app->pref_dialog;
}

void qdl_app_set_pref_dialog(GtkWidget *dialog)
{
    g_return_if_fail(app != nullptr);
    app->pref_dialog = dialog;
}

void qdl_app_release_pref_dialog()
{
    g_return_if_fail(app != nullptr);
    if (app->pref_dialog)
        g_object_run_dispose(reinterpret_cast<GObject *>(app->pref_dialog)); // which closes any widget
}
