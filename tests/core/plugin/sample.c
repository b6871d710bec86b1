// A module as somebody else writes one: plain C, from the headers for modules alone. The test hears what it is asked.

#include "core/plugin/module.h"

// These stand in the test program.
void sample_note(const char *what);
GType sample_loader_type(void);

QDL_MODULE_HEADER;

void plugin_init(void)
{
    sample_note("init");
}

void plugin_cleanup(void)
{
    sample_note("cleanup");
}

void plugin_init_general(ErrorInfo **ret_error)
{
    if (!quadrel_fopen_error_info("/no/such/file", "r", ret_error))
        *ret_error = module_error_new("no settings", *ret_error);
}

void plugin_cleanup_general(ErrorInfo **ret_error)
{
    *ret_error = NULL;
}

static Value *twice(FunctionEvalInfo *ei, const Value *const *args)
{
    return value_new_float(2 * value_get_as_float(args[0]));
}

const QdlFuncDescriptor calc_functions[] = {
    {.name = "twice", .arg_spec = "f", .arg_names = "number", .fn_args = twice},
    {0},
};

gboolean table_file_probe(QdlFileOpener *opener, struct _GsfInput *input, int level)
{
    sample_note("probe");
    return TRUE;
}

void table_file_open(QdlFileOpener *opener, IOContext *ioc, WorkbookView *wbv, struct _GsfInput *input)
{
    sample_note("open");
}

void table_file_save(QdlFileSaver *saver, IOContext *ioc, const WorkbookView *wbv, struct _GsfOutput *output)
{
    sample_note("save");
}

static void greet(const QdlAction *action, WorkbookControl *wbc)
{
    sample_note("greet");
}

const ModuleAction menu_ui_actions[] = {{"greet", greet}, {0}};

GType script_get_loader_type(ErrorInfo **ret_error)
{
    return sample_loader_type();
}
