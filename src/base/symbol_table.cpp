/*
 * Finds symbols by name and keeps them alive by counted references. Table and symbol point at each
 * other without owning: a dying symbol removes its entry, and a dying or overwritten entry clears
 * the symbol's `st`, so neither side is left with a dangling pointer.
 */
#include "base/symbol_table.h"

#include <glib.h>

SymbolTable *symbol_table_new()
{
    return new SymbolTable;
}

void symbol_table_destroy(SymbolTable *st)
{
    g_return_if_fail(st != nullptr);
    for (auto &[name, symbol] : st->symbols)
        symbol->st = nullptr;
    delete st;
}

Symbol *symbol_lookup(const SymbolTable *st, const char *str)
{
    g_return_val_if_fail(str != nullptr, nullptr);
    g_return_val_if_fail(st != nullptr, nullptr);
    auto found = st->symbols.find(str);
    return found == st->symbols.end() ? nullptr : found->second;
}

Symbol *symbol_install(SymbolTable *st, const char *str, int type, void *data)
{
    g_return_val_if_fail(str != nullptr, nullptr);
    g_return_val_if_fail(st != nullptr, nullptr);
    if (Symbol *old = symbol_lookup(st, str)) {
        g_warning("(leak) Symbol [%s] redefined.\n", str);
        // The entry must go entirely, because emplace would leave an existing one as it is and its
        // key would still view the old name.
        st->symbols.erase(str); // with its key, which is the old symbol's name
        old->st = nullptr;      // its holders may outlive the table
    }
    auto *symbol = new Symbol{1, type, str, st, data};
    st->symbols.emplace(symbol->str, symbol);
    return symbol;
}

void symbol_ref(Symbol *sym)
{
    g_return_if_fail(sym != nullptr);
    ++sym->ref_count;
}

void symbol_unref(Symbol *sym)
{
    g_return_if_fail(sym != nullptr);
    g_return_if_fail(sym->ref_count > 0);
    if (--sym->ref_count > 0)
        return;
    // A replaced symbol has no table here, so it can't remove its successor's entry.
    if (sym->st)
        sym->st->symbols.erase(sym->str);
    delete sym;
}
