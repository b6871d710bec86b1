// For tests that need the functions of the statistics module: as it is built, without the plugin system.

#pragma once

#include "core/formula/function.h"
#include "support/folders.h"
#include "support/test_book.h"

#include <gmodule.h>
#include <gtest/gtest.h>

struct StatisticsTest : testing::Test {
    static void SetUpTestSuite()
    {
        core_start();
        GModule *module = g_module_open(build_path("lib/plugins/stat/plugin.so").c_str(), GModuleFlags(0));
        ASSERT_TRUE(module) << g_module_error();
        gpointer table;
        ASSERT_TRUE(g_module_symbol(module, "stat_functions", &table));
        for (auto *desc = static_cast<const QdlFuncDescriptor *>(table); desc->name; ++desc)
            functions.push_back(qdl_func_add(qdl_func_group_fetch("Statistics"), desc));
    }
    static void TearDownTestSuite()
    {
        for (QdlFunc *func : std::exchange(functions, {}))
            qdl_func_free(func);
    }
    static inline std::vector<QdlFunc *> functions;
};
