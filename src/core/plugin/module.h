// What a loadable module is to the program.
//
// A module is a shared object beside a description file, plugin.xml, which names it in the attribute "module_file" of
// the loader "Quadrel_Builtin:module". It is opened when one of its services is first used, and closed when the last of
// them is given back. It exports, with plain C names:
//
//     plugin_file_struct       made by QDL_MODULE_HEADER: says for which version of the program it was built
//     plugin_init, plugin_cleanup              void (void), both optional: after it is opened, before it is closed
//
// and for each service of the description, where ID stands for the service's identifier:
//
//     function_group   ID_functions            a table of QdlFuncDescriptor that ends with a null name
//     file_opener      ID_file_open            ModuleFileOpen
//                      ID_file_probe           ModuleFileProbe, optional
//     file_saver       ID_file_save            ModuleFileSave
//     ui               ID_ui_actions           a table of ModuleAction that ends with a null name
//     plugin_loader    ID_get_loader_type      ModuleLoaderType
//     general          plugin_init_general, plugin_cleanup_general             ModuleGeneral
//
// Such a module is built from the installed headers, with no library of the program's:
//
//     gcc -shared -fPIC -I/usr/include/quadrel/VERSION $(pkg-config --cflags glib-2.0 gmodule-2.0) mine.c -o mine.so
//
// and goes with its description into a folder of its own below ~/.quadrel/VERSION/plugins. Modules with kinds of plots are
// written in C++: see charts/plot.h and charts/plot_registry.h.
//
// Included by modules: plain C. With it come the headers of values, functions and numbers, whose functions the program
// exports.

#pragma once

#include "core/formula/call.h"
#include "core/formula/collect.h"
#include "core/formula/descriptor.h"
#include "core/numeric/complex.h"
#include "core/numeric/distribution.h"
#include "core/numeric/random.h"
#include "core/numeric/range_stat.h"
#include "core/numeric/regression.h"
#include "core/numeric/special.h"
#include "core/value/date.h"

#include <glib-object.h>
#include <gmodule.h>
#include <stdio.h>

G_BEGIN_DECLS

#define QDL_MODULE_MAGIC 0x5164726c // "Qdrl"
#define QDL_MODULE_VERSION "1.3.93-ketran"

typedef struct ModulePluginFileStruct {
    guint32 qdl_plugin_file_magic;
    char version[64];
} ModulePluginFileStruct;

#define QDL_MODULE_HEADER                                                   \
    G_MODULE_EXPORT extern const ModulePluginFileStruct plugin_file_struct; \
    const ModulePluginFileStruct plugin_file_struct = {QDL_MODULE_MAGIC, QDL_MODULE_VERSION}

typedef struct ErrorInfo ErrorInfo;
typedef struct IOContext IOContext;
typedef struct QdlAction QdlAction;
typedef struct QdlFileOpener QdlFileOpener;
typedef struct QdlFileSaver QdlFileSaver;
typedef struct WorkbookControl WorkbookControl;
typedef struct WorkbookView WorkbookView;
struct _GsfInput;
struct _GsfOutput;

// `level`: 0 for the file's name, 1 for its content. True when the file is of the format.
typedef gboolean (*ModuleFileProbe)(QdlFileOpener *opener, struct _GsfInput *input, int level);
typedef void (*ModuleFileOpen)(QdlFileOpener *opener, IOContext *ioc, WorkbookView *wbv, struct _GsfInput *input);
typedef void (*ModuleFileSave)(QdlFileSaver *saver, IOContext *ioc, const WorkbookView *wbv, struct _GsfOutput *output);

typedef struct ModuleAction {
    const char *name; // as in the description
    void (*handler)(const QdlAction *action, WorkbookControl *wbc);
} ModuleAction;

// These two fail by leaving an error at `ret_error`, which is null before and belongs to the program then.
typedef void (*ModuleGeneral)(ErrorInfo **ret_error);
typedef GType (*ModuleLoaderType)(ErrorInfo **ret_error); // derived from QdlPluginLoader

// An error with what led to it, which may be null and is taken over.
ErrorInfo *module_error_new(const char *message, ErrorInfo *details);

// fopen that says what went wrong. All three arguments are needed.
FILE *quadrel_fopen_error_info(const char *file_name, const char *mode, ErrorInfo **ret_error);

G_END_DECLS
