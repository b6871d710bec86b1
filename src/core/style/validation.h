// Rules for what may be typed into a cell.

#pragma once

#include "base/shared_text.h"
#include "core/formula/owned_expr.h"
#include "core/value/position.h"

#include <string>

struct ParsePos;
struct QdlStyle;
struct WorkbookControl;

// How strict the message is.
enum ValidationStyle {
    VALIDATION_STYLE_NONE,
    VALIDATION_STYLE_STOP,
    VALIDATION_STYLE_WARNING,
    VALIDATION_STYLE_INFO,
    VALIDATION_STYLE_PARSE_ERROR
};
// What the person answered.
enum ValidationStatus { VALIDATION_STATUS_VALID, VALIDATION_STATUS_INVALID_DISCARD, VALIDATION_STATUS_INVALID_EDIT };

enum ValidationType {
    VALIDATION_TYPE_ANY,
    VALIDATION_TYPE_AS_INT,
    VALIDATION_TYPE_AS_NUMBER,
    VALIDATION_TYPE_IN_LIST,
    VALIDATION_TYPE_AS_DATE,
    VALIDATION_TYPE_AS_TIME,
    VALIDATION_TYPE_TEXT_LENGTH,
    VALIDATION_TYPE_CUSTOM
};
inline bool validation_has_operator(ValidationType type)
{
    return type != VALIDATION_TYPE_ANY && type != VALIDATION_TYPE_IN_LIST && type != VALIDATION_TYPE_CUSTOM;
}
enum ValidationOp {
    VALIDATION_OP_NONE = -1,
    VALIDATION_OP_BETWEEN,
    VALIDATION_OP_NOT_BETWEEN,
    VALIDATION_OP_EQUAL,
    VALIDATION_OP_NOT_EQUAL,
    VALIDATION_OP_GT,
    VALIDATION_OP_LT,
    VALIDATION_OP_GTE,
    VALIDATION_OP_LTE
};

struct Validation {
    int ref_count = 1;
    SharedText title, msg; // of the message on invalid input; may be null
    OwnedExpr expr[2];
    ValidationStyle style;
    ValidationType type;
    ValidationOp op;
    bool allow_blank, use_dropdown;
};

// The texts and expressions may be null; the expressions are taken over.
Validation *validation_new(ValidationStyle style, ValidationType type, ValidationOp op, const char *title,
                           const char *msg, QdlExpr *expr0, QdlExpr *expr1, bool allow_blank, bool use_dropdown);
Validation *validation_ref(Validation *v);
void validation_unref(Validation *v);
// Whether they say the same: one rule may have been read twice.
bool validation_equal(const Validation *a, const Validation *b);

// A limit as a person types it: "01.01.2026", "08:00", "1.000,5". Null when the text is none, but an expression.
QdlExpr *validation_limit_typed(ValidationType type, const char *text, const ParsePos *pp);
// And as it is shown to one: also what a file has as a number is a day or a time there.
std::string validation_limit_as_text(ValidationType type, const QdlExpr *limit, const ParsePos *pp);

// A typed text that is in the cell's list, as the list has it: "cod" is "Cod", and "14/2" is no day where that is a text.
std::string validation_listed_text(Sheet *sheet, const CellPos &pos, const std::string &typed);

// Checks the cell at `pos`, and asks the person when it breaks the rule.
ValidationStatus validation_eval(WorkbookControl *wbc, const QdlStyle *style, Sheet *sheet, const CellPos *pos,
                                 bool *showed_dialog);
