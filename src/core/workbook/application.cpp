#include "core/workbook/application.h"

#include "core/base/places.h"
#include "core/command/cell_region.h"
#include "core/command/cmd_object.h"
#include "core/file/text_format.h"
#include "core/file/xml_format.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/print.h"
#include "core/io/cmd_context.h"
#include "core/numeric/special.h"
#include "core/plugin/service.h"
#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "core/sheet/sheet_object.h"
#include "core/style/format.h"
#include "core/style/hyperlink.h"
#include "core/style/recognise.h"
#include "core/style/rendered_value.h"
#include "core/style/style.h"
#include "core/style/style_font.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"
#include "office/office.h"

#include <glib/gi18n-lib.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <clocale>
#include <memory>

namespace
{
struct QdlAppFields {
    SheetView *clipboard_sheet_view = nullptr; // weak; null when the clipboard is empty
    OwnedRegion clipboard_copied_contents;     // null for a cut
    std::optional<Range> clipboard_cut_range;
    std::vector<std::string> history_list; // URIs, the most recent first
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
static std::vector<std::unique_ptr<ExtraUI>> extra_uis; // the newest first
static std::vector<Sheet *> dead_sheets;

namespace
{
enum { WORKBOOK_ADDED, WORKBOOK_REMOVED, WINDOW_LIST_CHANGED, CUSTOM_UI_ADDED, CUSTOM_UI_REMOVED, CLIPBOARD_MODIFIED, SIGNAL_COUNT };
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
    signals[WORKBOOK_REMOVED] = make("workbook_removed", G_TYPE_POINTER);
    signals[WINDOW_LIST_CHANGED] = make("window-list-changed", G_TYPE_NONE);
    signals[CUSTOM_UI_ADDED] = make("custom-ui-added", G_TYPE_POINTER);
    signals[CUSTOM_UI_REMOVED] = make("custom-ui-removed", G_TYPE_POINTER);
    signals[CLIPBOARD_MODIFIED] = make("clipboard_modified", G_TYPE_NONE);

    // For its notices: the list itself is read with qdl_app_history_get_list.
    G_OBJECT_CLASS(klass)->get_property = [](GObject *object, guint, GValue *value, GParamSpec *) {
        g_value_set_pointer(value, &static_cast<QdlApp *>(object)->history_list);
    };
    g_object_class_install_property(
        klass, 1,
        g_param_spec_pointer("file-history-list", "File History List",
                             "A GSlist of filenames that have been read recently", G_PARAM_READABLE));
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
    app->workbook_list.insert(app->workbook_list.begin(), wb);
    g_signal_connect(wb, "filename_changed", G_CALLBACK(_qdl_app_flag_windows_changed), nullptr);
    _qdl_app_flag_windows_changed();
    g_signal_emit(app, signals[WORKBOOK_ADDED], 0, wb);
}

void qdl_app_workbook_list_remove(Workbook *wb)
{
    g_return_if_fail(wb != nullptr);
    g_return_if_fail(app != nullptr);
    std::erase(app->workbook_list, wb);
    g_signal_handlers_disconnect_by_func(wb, reinterpret_cast<gpointer>(_qdl_app_flag_windows_changed), nullptr);
    _qdl_app_flag_windows_changed();
    g_signal_emit(app, signals[WORKBOOK_REMOVED], 0, wb);
}

bool qdl_app_workbook_foreach(const std::function<bool(Workbook *)> &func)
{
    g_return_val_if_fail(app != nullptr, false);
    const std::vector<Workbook *> workbooks = app->workbook_list; // `func` may close one
    return std::all_of(workbooks.begin(), workbooks.end(), func);
}

Workbook *qdl_app_workbook_get_by_name(const char *uri)
{
    for (Workbook *wb : qdl_app_workbook_list())
        if (wb->uri && *wb->uri == uri)
            return wb;
    return nullptr;
}

Workbook *qdl_app_workbook_get_by_index(int i)
{
    const auto &workbooks = qdl_app_workbook_list();
    return i >= 1 && size_t(i) <= workbooks.size() ? workbooks[i - 1] : nullptr;
}

// ---- The clipboard

void qdl_app_clipboard_clear(bool drop_selection)
{
    g_return_if_fail(app != nullptr);
    app->clipboard_copied_contents.reset();
    if (!app->clipboard_sheet_view)
        return;
    sv_unant(app->clipboard_sheet_view);
    g_signal_emit(app, signals[CLIPBOARD_MODIFIED], 0);
    sv_weak_unref(&app->clipboard_sheet_view);
    if (drop_selection && gdk_display_get_default()) {
        gtk_selection_owner_set(nullptr, GDK_SELECTION_PRIMARY, GDK_CURRENT_TIME);
        gtk_selection_owner_set(nullptr, GDK_SELECTION_CLIPBOARD, GDK_CURRENT_TIME);
    }
}

void qdl_app_clipboard_unant()
{
    g_return_if_fail(app != nullptr);
    if (app->clipboard_sheet_view)
        sv_unant(app->clipboard_sheet_view);
}

// Empties the clipboard and takes the selections; false when another program keeps them.
static bool claim(WorkbookControl *wbc)
{
    qdl_app_clipboard_clear(false);
    if (wb_control_claim_selection(wbc))
        return true;
    g_warning("Unable to set selection ?");
    return false;
}

void qdl_app_clipboard_cut_copy(WorkbookControl *wbc, bool is_cut, SheetView *sv, const Range *area, bool animate_cursor)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(area != nullptr);
    g_return_if_fail(app != nullptr);
    if (!claim(wbc))
        return;
    const Range range = *area; // it may be the recorded one
    app->clipboard_cut_range = range;
    sv_weak_ref(sv, &app->clipboard_sheet_view);
    if (!is_cut)
        app->clipboard_copied_contents.reset(clipboard_copy_range(sv_sheet(sv), &range));
    g_signal_emit(app, signals[CLIPBOARD_MODIFIED], 0);
    if (animate_cursor)
        sv_ant(sv, {range});
}

void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!objects.empty());
    g_return_if_fail(app != nullptr);
    if (!claim(wbc))
        return;
    app->clipboard_cut_range.reset();
    sv_weak_ref(sv, &app->clipboard_sheet_view);
    app->clipboard_copied_contents.reset(cellregion_new(sv_sheet(sv)));
    std::vector<SheetObject *> copied; // some kinds can't be: they stay where they are
    for (SheetObject *so : objects)
        if (SheetObject *copy = sheet_object_dup(so)) {
            SheetObjectAnchor anchor = *sheet_object_get_anchor(copy);
            range_translate(&anchor.cell_bound, -anchor.cell_bound.start.col, -anchor.cell_bound.start.row);
            sheet_object_set_anchor(copy, &anchor);
            auto &copies = app->clipboard_copied_contents->objects;
            copies.insert(copies.begin(), copy);
            copied.push_back(so);
        }
    if (is_cut && !copied.empty())
        cmd_objects_delete(wbc, copied, _("Cut Object"));
    g_signal_emit(app, signals[CLIPBOARD_MODIFIED], 0);
}

bool qdl_app_clipboard_is_empty()
{
    g_return_val_if_fail(app != nullptr, true);
    return !app->clipboard_sheet_view;
}

bool qdl_app_clipboard_is_cut()
{
    g_return_val_if_fail(app != nullptr, false);
    return app->clipboard_sheet_view && !app->clipboard_copied_contents;
}

Sheet *qdl_app_clipboard_sheet_get()
{
    g_return_val_if_fail(app != nullptr, nullptr);
    return app->clipboard_sheet_view ? sv_sheet(app->clipboard_sheet_view) : nullptr;
}

SheetView *qdl_app_clipboard_sheet_view_get()
{
    g_return_val_if_fail(app != nullptr, nullptr);
    return app->clipboard_sheet_view;
}

CellRegion *qdl_app_clipboard_contents_get()
{
    g_return_val_if_fail(app != nullptr, nullptr);
    return app->clipboard_copied_contents.get();
}

const Range *qdl_app_clipboard_area_get()
{
    g_return_val_if_fail(app != nullptr, nullptr);
    return app->clipboard_sheet_view && app->clipboard_cut_range ? &*app->clipboard_cut_range : nullptr;
}

// ---- Recent files

const std::vector<std::string> &qdl_app_history_get_list(bool force_reload)
{
    static const std::vector<std::string> none;
    g_return_val_if_fail(app != nullptr, none);
    if (force_reload || app->history_list.empty()) {
        app->history_list = qdl_app_prefs->file_history_files;
        app->history_list.resize(std::min(app->history_list.size(), size_t(std::max(qdl_app_prefs->file_history_n, 0))));
    }
    return app->history_list;
}

void qdl_app_history_add(const char *uri)
{
    g_return_if_fail(uri != nullptr);
    g_return_if_fail(app != nullptr);
    qdl_app_history_get_list(true);
    std::vector<std::string> &history = app->history_list;
    const std::string added = uri; // it may be an entry of the list
    if (!history.empty() && history.front() == added)
        return;
    std::erase(history, added);
    history.insert(history.begin(), added);
    history.resize(std::min(history.size(), size_t(std::max(qdl_app_prefs->file_history_n, 0))));
    g_object_notify(app, "file-history-list");
    qdl_gconf_set_file_history_files(history);
    ov_conf_sync();
}

// ---- Preferences that other modules ask for

static bool transition_keys_set, transition_keys;

bool qdl_app_use_auto_complete()
{
    return qdl_app_prefs->gui_editing_autocomplete;
}

bool qdl_app_live_scrolling()
{
    return qdl_app_prefs->gui_editing_livescrolling;
}

int qdl_app_auto_expr_recalc_lag()
{
    return qdl_app_prefs->gui_editing_recalclag;
}

bool qdl_app_use_transition_keys()
{
    return transition_keys_set ? transition_keys : qdl_app_prefs->gui_editing_transitionkeys;
}

// For this run alone: the preference stays as it is.
void qdl_app_set_transition_keys(bool state)
{
    transition_keys_set = true;
    transition_keys = state;
}

double qdl_app_display_dpi_get(bool horizontal)
{
    return horizontal ? qdl_app_prefs->gui_screen_horizontaldpi : qdl_app_prefs->gui_screen_verticaldpi;
}

double qdl_app_dpi_to_pixels()
{
    return std::min(qdl_app_display_dpi_get(true), qdl_app_display_dpi_get(false)) / 72;
}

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
        gtk_widget_destroy(app->pref_dialog);
}

// ---- What plugins add to every window

ExtraUI *qdl_app_add_extra_ui(std::vector<QdlAction> actions, const char *layout, void *user_data)
{
    g_return_val_if_fail(app != nullptr, nullptr);
    auto ui = std::make_unique<ExtraUI>(ExtraUI{std::move(actions), layout, user_data});
    ExtraUI *added = extra_uis.insert(extra_uis.begin(), std::move(ui))->get();
    g_signal_emit(app, signals[CUSTOM_UI_ADDED], 0, added);
    return added;
}

void qdl_app_remove_extra_ui(ExtraUI *extra_ui)
{
    g_return_if_fail(app != nullptr);
    auto place = std::find_if(extra_uis.begin(), extra_uis.end(), [&](const auto &ui) { return ui.get() == extra_ui; });
    g_return_if_fail(place != extra_uis.end());
    const std::unique_ptr<ExtraUI> removed = std::move(*place);
    extra_uis.erase(place);
    g_signal_emit(app, signals[CUSTOM_UI_REMOVED], 0, removed.get());
}

void qdl_app_foreach_extra_ui(const std::function<void(ExtraUI *)> &func)
{
    for (const auto &ui : extra_uis)
        func(ui.get());
}

// ---- Start and end

static bool defer_preferences;

// The modules of the core in the order in which they start; they stop in the reverse order.
static const struct {
    void (*start)();
    void (*stop)();
} modules[] = {
    {plugin_services_init, plugin_services_shutdown},
    {libovessa_init, libovessa_shutdown},
    {[] { app = static_cast<QdlApp *>(g_object_new(qdl_app_get_type(), nullptr)); }, nullptr},
    {mathfunc_init, nullptr},
    {qdl_string_init, qdl_string_shutdown},
    {mstyle_init, mstyle_shutdown},
    {[] { qdl_conf_init(defer_preferences); }, qdl_conf_shutdown},
    {value_init, value_shutdown},
    {parse_util_init, parse_util_shutdown},
    {expr_init, expr_shutdown},
    {cell_init, cell_shutdown},
    {dependent_types_init, dependent_types_shutdown},
    {sheet_objects_init, nullptr},
    {rendered_value_init, rendered_value_shutdown},
    {nullptr, quadrel_color_shutdown},
    {number_format_init, number_format_shutdown},
    {style_init, style_shutdown},
    {format_color_init, format_color_shutdown},
    {format_match_init, format_match_finish},
    {functions_init, functions_shutdown},
    {qdl_hlink_init, nullptr},
    {xml_init, nullptr},
    {stf_init, nullptr},
};

// What the floors above the core have entered, in the order of the stages; they start last and stop first.
static struct {
    void (*start)();
    void (*stop)();
} stages[CORE_STAGE_COUNT];

void qdl_core_stage_set(CoreStage stage, void (*init)(), void (*shutdown)())
{
    stages[stage] = {init, shutdown};
}

void qdl_pre_parse_init(const char *program_name)
{
    g_set_prgname(program_name);
    setvbuf(stdout, nullptr, _IOLBF, 0);
    setlocale(LC_ALL, "");
    bindtextdomain(GETTEXT_PACKAGE, quadrel_locale_dir);
    bind_textdomain_codeset(GETTEXT_PACKAGE, "UTF-8");
    textdomain(GETTEXT_PACKAGE);
}

void qdl_common_init(bool fast)
{
    defer_preferences = fast;
    for (const auto &module : modules)
        if (module.start)
            module.start();
    for (const auto &stage : stages)
        if (stage.start)
            stage.start();
}

int qdl_dump_func_defs(const char *filename, int dump_type)
{
    Ref<GObject> cc(reinterpret_cast<GObject *>(cmd_context_stderr_new()));
    plugins_init(QDL_CMD_CONTEXT(cc.get()));
    const int status = cmd_context_stderr_get_status(reinterpret_cast<CmdContextStderr *>(cc.get()));
    if (status == 0)
        function_dump_defs(filename, dump_type);
    return status;
}

void qdl_app_keep_dead_sheet(Sheet *sheet)
{
    dead_sheets.push_back(sheet);
}

void qdl_shutdown()
{
    qdl_app_release_pref_dialog();
    qdl_app_clipboard_clear(true);
    plugins_shutdown();
    for (size_t i = std::size(stages); i-- > 0;)
        if (stages[i].stop)
            stages[i].stop();
    for (size_t i = std::size(modules); i-- > 0;)
        if (modules[i].stop)
            modules[i].stop();
    for (Sheet *sheet : dead_sheets)
        g_object_unref(sheet);
    dead_sheets.clear();
    g_object_unref(app);
    app = nullptr;
}
