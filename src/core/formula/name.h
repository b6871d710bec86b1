// Named expressions, each at home in one sheet or in the whole workbook.
//
// Its scope's collection holds a reference while the name is active, and every expression node that mentions it holds
// another. A name that a formula uses and nobody defined is a placeholder: it gives #NAME? until it is defined. A name
// knows the dependents that use it, and links and queues them again when its expression changes.
//
// Whenever a name is defined, goes, or moves to another scope, the formulas that could mean it are looked at again: they
// always mean what they would mean if they were typed now. The references of a sheet's own name lie on that sheet.

#pragma once

#include "core/formula/eval.h"
#include "core/formula/print.h"

#include <functional>
#include <optional>
#include <unordered_set>

struct QdlNamedExpr {
    int ref_count = 1;
    SharedText name;
    ParsePos pos = {}; // the scope, and the cell from which the expression's references are seen
    std::unordered_set<Dependent *> dependents;
    QdlExpr *expr = nullptr; // null once the name is removed
    bool active = false;     // it is in its scope's collection
    bool is_placeholder = false;
    bool hidden = false; // not offered to the user
    bool unread = false; // a file's text that isn't understood; the expression is an error with that text
};

struct QdlNamedExprCollection {
    // By exact text; one reference for each.
    std::unordered_map<std::string, QdlNamedExpr *> names, placeholders;
};
void qdl_named_expr_collection_free(QdlNamedExprCollection *collection); // removes every name

// Defines a name in the scope of `pp`, taking over `expr`; without one it makes a placeholder. On failure null, with
// the reason in `error_text`, which may be null. A linked name belongs to its scope: the result is borrowed.
QdlNamedExpr *expr_name_add(const ParsePos *pp, const char *name, QdlExpr *expr, std::string *error_text,
                            bool link_to_container);
// What a formula at `pp` means by a name: the sheet's before the workbook's, and any that is defined before a placeholder.
QdlNamedExpr *expr_name_lookup(const ParsePos *pp, const char *name); // or null
QdlNamedExpr *expr_name_fetch(const ParsePos *pp, const char *name);  // the same; a new placeholder when there is none
QdlNamedExpr *expr_name_defined(const ParsePos *scope, const char *name); // defined in exactly that scope; or null
// Why formulas at `pp` can't use such a name, for the person; none when they can. They read "A1", "5x" and "my rate" as
// something else.
std::optional<std::string> expr_name_complaint(const ParsePos *pp, const char *name);

// Defines the names of a file, which may use each other in any order. What can't be read is kept as it is, as an error of that
// text; `tell` hears of it, and of names that aren't taken.
struct NameText {
    ParsePos pos;
    std::string name, text;
};
void expr_names_read(const std::vector<NameText> &names, const QdlExprConventions *convs,
                     const std::function<void(const std::string &problem)> &tell);

// Visits all names that are defined in a workbook, its sheets' own ones among them, or in all open workbooks and on the sheets
// that an undo may bring back. The function may give them other expressions.
void each_name(const Workbook *wb, const std::function<void(QdlNamedExpr *)> &function);
void each_name(const std::function<void(QdlNamedExpr *)> &function);

// Gives a new sheet the names that `source` has for itself, and those of the workbook that stand for its cells alone. What they
// say of `source` they say of the new sheet: a copied month adds up its own figures.
void sheet_names_copy(Sheet *source, Sheet *target);
// What a name in a formula becomes when this goes from one sheet to another: what is called so there, such as another month's
// total. But where only the workbook's name is left, which stands for a third sheet's, it goes on to mean the same, as one does
// that is written with its place. `written`: the sheet that is written before a name found there, or null. Null: it stays.
QdlExpr *expr_name_on_sheet(const QdlExpr *name, const Sheet *from, Sheet *to, Sheet *written);

// The cells for which a name stands in a formula at `pos`. Where this wants a single value, it reads its own row of a column.
struct NamedCells {
    const Sheet *sheet;
    Range all, read;
    bool by_col, by_row; // other cells from elsewhere
};
std::optional<NamedCells> expr_name_cells(const QdlExpr *name, const EvalPos &pos, bool is_single);
// A reference to cells, which says where they are from `pos` or, without `by_col` and `by_row`, on the sheet.
QdlExpr *qdl_expr_new_reference(const Range &cells, const CellPos &pos, bool by_col, bool by_row);

QdlNamedExpr *expr_name_ref(QdlNamedExpr *nexpr);
void expr_name_unref(QdlNamedExpr *nexpr);
void expr_name_remove(QdlNamedExpr *nexpr);

void expr_name_set_expr(QdlNamedExpr *nexpr, QdlExpr *expr); // takes over `expr`, which may be null
// While its sheet is away, whoever uses the name gets #REF!.
void expr_name_set_active(QdlNamedExpr *nexpr, bool is_active);
// Null sheet: the workbook. The result is the reason why it failed, if it did.
std::optional<std::string> expr_name_set_scope(QdlNamedExpr *nexpr, Sheet *sheet);
void expr_name_downgrade_to_placeholder(QdlNamedExpr *nexpr);
// Makes it a placeholder of this scope that gives #REF!: its workbook isn't open, or comes back. Null sheet: the workbook.
void expr_name_wait(QdlNamedExpr *nexpr, Sheet *sheet, Workbook *wb);
// Whatever uses the one in an open workbook uses the other from now on.
void expr_name_replace(QdlNamedExpr *nexpr, QdlNamedExpr *by);

void expr_name_add_dep(QdlNamedExpr *nexpr, Dependent *dep);
void expr_name_remove_dep(QdlNamedExpr *nexpr, Dependent *dep);

Value *expr_name_eval(const QdlNamedExpr *nexpr, const EvalPos *pos, QdlExprEvalFlags flags);
std::string expr_name_as_string(const QdlNamedExpr *nexpr, const ParsePos *pp, const QdlExprConventions *convs);
bool expr_name_is_placeholder(const QdlNamedExpr *nexpr);
// Of names that nobody has defined an expression may have none, some, or nothing else: "-B2B".
enum UnknownNames { UNKNOWN_NONE, UNKNOWN_SOME, UNKNOWN_ALL };
UnknownNames expr_unknown_names(const QdlExpr *expr);
bool expr_name_check_for_loop(const char *name, const QdlExpr *expr);
int expr_name_cmp_by_name(const QdlNamedExpr *a, const QdlNamedExpr *b);

std::vector<QdlNamedExpr *> sheet_names_get_available(const Sheet *sheet);
const char *sheet_names_check(const Sheet *sheet, const Range *range); // the name of exactly that range, or null
