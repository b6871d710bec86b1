// What a loadable module is to the program.
//
// A module is a shared object that exports `plugin_file_struct`, made by QDL_MODULE_HEADER, optionally plugin_init and
// plugin_cleanup, and for each service a symbol that begins with the service's identifier: ID_functions is a table of
// QdlFuncDescriptor that ends with a null name; the others stand in the plugin documentation.
//
// Included by modules: plain C. With it come the headers of values, functions and numbers, whose functions the program
// exports.

#pragma once

#include "core/formula/call.h"
#include "core/formula/collect.h"
#include "core/formula/descriptor.h"
#include "core/numeric/complex.h"
#include "core/numeric/date.h"
#include "core/numeric/distribution.h"
#include "core/numeric/random.h"
#include "core/numeric/range_stat.h"
#include "core/numeric/regression.h"
#include "core/numeric/special.h"

#include <gmodule.h>

G_BEGIN_DECLS

#define QDL_MODULE_MAGIC 0x5164726c // "Qdrl"
#define QDL_MODULE_VERSION "1.3.93-ketran"

typedef struct ModulePluginFileStruct {
    guint32 qdl_plugin_file_magic;
    char version[64];
} ModulePluginFileStruct;

#define QDL_MODULE_HEADER                                                                                              \
    G_MODULE_EXPORT extern const ModulePluginFileStruct plugin_file_struct;                                            \
    const ModulePluginFileStruct plugin_file_struct = {QDL_MODULE_MAGIC, QDL_MODULE_VERSION}

G_END_DECLS
