// The syntax in which values and expressions are read and written: a default one for what a person types and sees, with
// the separators of the locale; one of its own for each file format. The formulas make these records.

#pragma once

#include "core/value/position.h"

#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

struct QdlExpr;
struct QdlExprConventions;

// Makes the node for a call from the function's name and its arguments; null when it can't. It takes the arguments out of
// the list: what stays there is released.
using QdlExprFunctionBuilder =
    std::function<QdlExpr *(const char *name, std::vector<QdlExpr *> &args, const QdlExprConventions *convs)>;

struct QdlExprConventions {
    // Reading
    bool range_sep_colon = false;
    bool range_sep_dotdot = false;
    bool sheet_sep_exclamation = false;
    bool sheet_sep_colon = false;
    bool dots_in_names = false;
    bool ignore_whitespace = false;  // otherwise a blank between two operands is the intersection
    bool dollar_sheet_names = false; // $Sheet1 may mean Sheet1
    bool decode_xml_entities = false;
    bool decimal_sep_dot = false; // these three: otherwise the locale's
    bool argument_sep_semicolon = false;
    bool array_col_sep_comma = false;
    bool logical_words = false; // #AND#, #OR#, #NOT#
    const char *(*ref_parser)(RangeRef *ref, const char *start, const ParsePos *pp) = nullptr;
    std::unordered_map<std::string, QdlExprFunctionBuilder> function_rename;
    QdlExprFunctionBuilder unknown_function; // for names that aren't registered; otherwise they are an error

    // Writing
    // Of a name node.
    void (*output_name)(std::string &out, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs);
    void (*output_cellref)(std::string &out, const QdlExprConventions *convs, const CellRef *ref, const ParsePos *pp,
                           bool no_sheetname);
    void (*output_rangeref)(std::string &out, const QdlExprConventions *convs, const RangeRef *ref, const ParsePos *pp);
    std::string output_sheet_sep = "!";
    std::string output_argument_sep; // empty: the locale's
    bool output_translated = true;   // the names of errors and booleans
    // Where the workbook that is written will lie; none: where it lies.
    std::optional<std::string> output_place;
};

extern QdlExprConventions *qdl_expr_conventions_default; // set at start
