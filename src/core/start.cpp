/*
 * Brings the engine up and down by two tables of function pairs. qdl_pre_parse_init sets up output
 * and language; qdl_common_init then runs the modules from top to bottom and after them the stages
 * that qdl_core_stage_set has entered. qdl_shutdown goes the other way, with the plugins before
 * both tables and the application after them. Either half of a pair may be null and is then passed
 * over.
 */
#include "core/start.h"

#include "base/places.h"
#include "core/command/object_actions.h"
#include "core/file/text_format.h"
#include "core/file/xml_format.h"
#include "core/format/format.h"
#include "core/format/recognise.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/print.h"
#include "core/io/cmd_context.h"
#include "core/numeric/special.h"
#include "core/plugin/service.h"
#include "core/prefs/prefs.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_object.h"
#include "core/style/border.h"
#include "core/style/hyperlink.h"
#include "core/style/style.h"
#include "core/style/style_font.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/recent_files.h"
#include "office/office.h"

#include <glib/gi18n-lib.h>

#include <clocale>

// The functions in the table take no arguments, so the entry for the preferences reads this
// instead. It has to be set before the modules start.
static bool defer_preferences;

// The modules of the core in the order in which they start; they stop in the reverse order.
static const struct {
    // An entry with only a stop has its place for the way down: going backwards, the border's
    // colour is given up before quadrel_color_shutdown runs.
    void (*start)();
    void (*stop)();
} modules[] = {
    {plugin_services_init, plugin_services_shutdown},
    {libovessa_init, libovessa_shutdown},
    {qdl_app_init, nullptr}, // it ends after all others
    {mathfunc_init, nullptr},
    {qdl_string_init, qdl_string_shutdown},
    {mstyle_init, mstyle_shutdown},
    {[] { qdl_conf_init(defer_preferences); }, qdl_conf_shutdown},
    {recent_files_init, nullptr},
    {value_init, value_shutdown},
    {parse_util_init, parse_util_shutdown},
    {expr_init, expr_shutdown},
    {cell_init, cell_shutdown},
    {dependent_types_init, dependent_types_shutdown},
    {sheet_objects_init, nullptr},
    {object_actions_init, nullptr},
    {rendered_value_init, rendered_value_shutdown},
    {nullptr, quadrel_color_shutdown},
    {nullptr, [] { style_border_none_set_color(nullptr); }},
    {number_format_init, number_format_shutdown},
    {style_init, style_shutdown},
    {format_color_init, format_color_shutdown},
    {format_match_init, format_match_finish},
    {functions_init, functions_shutdown},
    {qdl_hlink_init, nullptr},
    {xml_init, nullptr},
    {stf_init, nullptr},
    {nullptr, absent_sheets_shutdown},
};

// What the floors above the core have entered, in the order of the stages; they start last and stop first.
static struct {
    // Static storage begins as null pointers, so a stage that nobody enters is skipped.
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
    // This has to come before the first output to stdout. With line buffering each line goes out
    // when it ends, even into a pipe.
    setvbuf(stdout, nullptr, _IOLBF, 0);
    setlocale(LC_ALL, "");
    bindtextdomain(GETTEXT_PACKAGE, quadrel_locale_dir);
    // GLib works with UTF-8, whatever character set the locale has.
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
    // If starting the plugins has left an error in the context, nothing is dumped and the caller
    // gets that status.
    if (status == 0)
        function_dump_defs(filename, dump_type);
    return status;
}

void qdl_shutdown()
{
    qdl_app_release_pref_dialog();
    qdl_app_clipboard_clear(true);
    plugins_shutdown();
    // The index is lowered within the test, because a size_t can't fall below 0: three stages give
    // 2, 1, 0.
    for (size_t i = std::size(stages); i-- > 0;)
        if (stages[i].stop)
            stages[i].stop();
    for (size_t i = std::size(modules); i-- > 0;)
        if (modules[i].stop)
            modules[i].stop();
    qdl_app_shutdown();
}
