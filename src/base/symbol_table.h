// Tables of named things in which a name is found in any ASCII letter case. The function registry keeps one.
//
// A symbol belongs to whoever installed it, and leaves its table when its last reference goes.

#pragma once

#include "base/text.h"

#include <string>
#include <string_view>
#include <unordered_map>

struct SymbolTable;

struct Symbol {
    int ref_count;
    int type; // what `data` is; the table's users agree on the numbers
    std::string str;
    SymbolTable *st; // null once the table is gone or another symbol has taken the name
    void *data;      // not owned
};

struct SymbolTable {
    // The keys are the symbols' own names.
    std::unordered_map<std::string_view, Symbol *, AsciiCaseHash, AsciiCaseEqual> symbols;
};

SymbolTable *symbol_table_new();
// Frees the table alone: symbols still in it live on with their holders.
void symbol_table_destroy(SymbolTable *st);

// The symbol of that name, or null. The caller gets no reference.
Symbol *symbol_lookup(const SymbolTable *st, const char *str);

// A new symbol with one reference for the caller. One of the same name is replaced in the table, with a warning.
Symbol *symbol_install(SymbolTable *st, const char *str, int type, void *data);

void symbol_ref(Symbol *sym);
void symbol_unref(Symbol *sym);
