/*
 * Lets charts draw what spreadsheet expressions yield, as single values, vectors and matrices.
 * Each data object holds a Dependent; when cells that it reads change, its callback drops the
 * cached result and signals the change, and the next reading evaluates again. AttachedGraph ties
 * the data of a graph to a sheet as long as it lives. Vectors also look at the graph's other data,
 * because hidden and empty rows may be left out just where all of it agrees. A graph can be cut
 * loose from its cells, too: then constants take the place of the expressions.
 */
#include "objects/chart_data.h"

#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/series.h"
#include "core/format/recognise.h"
#include "core/formula/eval.h"
#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/value_area.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/value/array.h"
#include "core/workbook/workbook.h"
#include "office/maths.h"

#include <cfloat>
#include <cmath>
#include <numeric>

// ---- What the three kinds have in common

static void read_places_again(const OvgGraph *graph);

namespace
{
// The callback of a dependent gets just its address and casts that to this type. So nothing may
// come before dep, and a virtual method, which would put a hidden pointer there, mustn't be added.
struct CellData {
    Dependent dep = {};                 // first: its address is the record's
    OwnedValue val;                     // the result; null until somebody asks
    std::optional<std::string> pending; // the expression's text, while there is no sheet
    CountedFormat suggested;            // lent to whoever asked for it
    Owned<Cell, cell_destroy> away;     // after it has left its sheet: follows what it reads in other workbooks
    const OvgGraph *graph = nullptr;    // whose data it is, while that is attached
};
template <class Data>
struct CellDataOf : CellData {
    // Gives dep the number of its kind, by which the recalculation finds the right callbacks.
    CellDataOf();
};

struct QdlOvDataScalar;
// Kept apart from the object type, as object_class_register wants the C++ fields as a type of
// their own beside the object.
struct QdlOvDataScalarFields : CellDataOf<QdlOvDataScalar> {
    std::optional<std::string> text; // of the result, once somebody has asked
};
struct QdlOvDataScalar : OvDataScalar, QdlOvDataScalarFields {
    static constexpr const char *kind = "Scalar";
};

struct QdlOvDataVector;
struct QdlOvDataVectorFields : CellDataOf<QdlOvDataVector> {
    std::vector<double> buffer;
    // Set by load_len, as is asks_others; it means nothing before the length was asked for.
    bool as_col = false;      // it runs down a column
    bool asks_others = false; // the graph's other data say whether hidden and empty rows are left out
};
struct QdlOvDataVector : OvDataVector, QdlOvDataVectorFields {
    static constexpr const char *kind = "Vector";
};

struct QdlOvDataMatrix;
struct QdlOvDataMatrixFields : CellDataOf<QdlOvDataMatrix> {
    // The element at row r and column c stands at r * columns + c.
    std::vector<double> buffer; // row by row
};
struct QdlOvDataMatrix : OvDataMatrix, QdlOvDataMatrixFields {
    static constexpr const char *kind = "Matrix";
};

// What a dependent of this kind does.
template <class Data>
const DependentClass dependent_operations = {
    [](Dependent *dep) {
        // Goes up one type at a time: the fields don't stand at the start of the object, and the
        // static casts move the address accordingly.
        auto *data = static_cast<Data *>(static_cast<CellDataOf<Data> *>(reinterpret_cast<CellData *>(dep)));
        // Before the signal, or whoever hears it would read the old result again.
        data->val.reset();
        ov_data_emit_changed(data);
        read_places_again(data->graph);
    },
    nullptr,
    [](const Dependent *dep, FILE *out) { fprintf(out, "Graph%s%p", Data::kind, static_cast<const void *>(dep)); }};

template <class Data>
CellDataOf<Data>::CellDataOf()
{
    // One registration for each kind, when its first object is made.
    static const int number = dependent_type_register(&dependent_operations<Data>);
    dep.flags = DependentFlags(number);
}
} // namespace

// Null for data that isn't one of the three kinds here. The casts go through the exact type, since
// its CellData stands behind a base of another size.
static CellData *cell_data(const OvData *data)
{
    auto *any = const_cast<OvData *>(data);
    if (object_is_a(data, qdl_ov_data_scalar_get_type()))
        return static_cast<QdlOvDataScalar *>(any);
    if (object_is_a(data, qdl_ov_data_vector_get_type()))
        return static_cast<QdlOvDataVector *>(any);
    return object_is_a(data, qdl_ov_data_matrix_get_type()) ? static_cast<QdlOvDataMatrix *>(any) : nullptr;
}

// The place from which relative references in the expression are reckoned.
static EvalPos place_of(const CellData &cells)
{
    EvalPos pos;
    eval_pos_init_dep(&pos, const_cast<Dependent *>(&cells.dep));
    return pos;
}

// Evaluates at most once until val is reset. The flags count just for the evaluation that fills
// the cache; later callers get the same value. Null without an expression or a sheet.
static const Value *result_of(CellData &cells, QdlExprEvalFlags flags)
{
    if (!cells.val && cells.dep.expression && IS_SHEET(cells.dep.sheet)) {
        const EvalPos pos = place_of(cells);
        cells.val.reset(qdl_expr_eval(cells.dep.expression, &pos, flags));
    }
    return cells.val.get();
}

// The result stays a range or an array where the expression gives one. The pointer belongs to the
// record and ends with val.
static const Value *area_of(CellData &cells)
{
    return result_of(cells, QDL_EXPR_EVAL_ALLOW_AREA | QDL_EXPR_EVAL_ALLOW_EMPTY);
}

static const QdlDateConventions *date_conv_of(const CellData &cells)
{
    return IS_SHEET(cells.dep.sheet) ? workbook_date_conv(cells.dep.sheet->workbook) : nullptr;
}

static const QdlDateConventions *date_conv(const OvData *data)
{
    return date_conv_of(*cell_data(data));
}

// ---- Cells as numbers

namespace
{
// The cells that a result means: those on the used part of their sheet.
struct UsedCells {
    Sheet *sheet = nullptr; // null: none
    Range range = {};
    int width() const { return sheet ? range_width(&range) : 0; }
    int height() const { return sheet ? range_height(&range) : 0; }
};

struct Extremes {
    // The start values are the wrong way round on purpose: as long as minimum is above maximum, no
    // number was seen.
    double minimum = DBL_MAX, maximum = -DBL_MAX;
    // Returns x, so that a number can be counted and stored in one expression.
    double add(double x)
    {
        minimum = std::min(minimum, x);
        maximum = std::max(maximum, x);
        return x;
    }
};
} // namespace

// May be called just while val holds a cell range, as v_range is read unchecked.
static UsedCells used_cells(const CellData &cells)
{
    UsedCells used;
    // Where a reference spans several sheets, the first one counts.
    Sheet *last;
    const EvalPos pos = place_of(cells);
    rangeref_normalize(&cells.val->v_range, &pos, &used.sheet, &last, &used.range);
    if (!IS_SHEET(used.sheet))
        return {};
    // A reference to whole columns would otherwise mean every row of the sheet. If row index 9 is
    // the last in use, a whole column has 10 rows here.
    used.range.end.col = std::min(used.range.end.col, used.sheet->cols.max_used);
    used.range.end.row = std::min(used.range.end.row, used.sheet->rows.max_used);
    // A range that begins behind the used part now ends before its start: it counts as no cells.
    return range_valid(&used.range) ? used : UsedCells();
}

static bool is_missing(const Value *v)
{
    return !v || v->type == VALUE_EMPTY || v->type == VALUE_ERROR;
}

// A number, or a text that reads as one; otherwise `instead`. A cell's text such as "8-10" is hardly a day in October.
static double number_of(const Value *v, const QdlDateConventions *conv, double instead, Extremes &extremes,
                        bool takes_days = false)
{
    // A gap gives NaN whatever `instead` is; `instead` stands for a text that isn't a number. Just
    // real numbers get into the extremes.
    if (is_missing(v))
        return ov_nan;
    if (v->type != VALUE_STRING)
        return extremes.add(value_get_as_float(v));
    const OwnedValue read(format_match_number(value_peek_string(v), nullptr, conv));
    // With takes_days false "12.5" gives 12.5, while "8-10", if it is read as a date, gives
    // `instead`.
    const bool is_number = read && (takes_days || !(read->fmt && style_format_is_date_or_time(read->fmt)));
    return is_number ? extremes.add(value_get_as_float(read.get())) : instead;
}

// The elements of an array, or a single value, as numbers one after the other. An array has days as texts: see `value_seen`.
static void read_elements(const Value *v, bool whole_rows, int cols, int rows, std::vector<double> &buffer,
                          const QdlDateConventions *conv, Extremes &extremes)
{
    Value number;
    // For a matrix, row 1 and column 2 of 3 columns go to place 1 * 3 + 2 = 5. For a vector one of
    // cols and rows is 1, so one index is 0 and the larger one is the place. A value that is no
    // array fills each place.
    for (int row = 0; row < rows; ++row)
        for (int col = 0; col < cols; ++col)
            buffer[size_t(whole_rows ? row * cols + col : std::max(row, col))] = number_of(
                v->type == VALUE_ARRAY ? value_array_peek(v, col, row, &number) : v, conv, ov_nan, extremes, true);
}

// One element as a number: NaN for what isn't one.
static double element_number(CellData &cells, int col, int row)
{
    // Reads one element without loading the buffer. Other than number_of it leaves the conversion
    // of texts to the formula rules.
    const Value *area = area_of(cells);
    if (!area)
        return ov_nan;
    const EvalPos pos = place_of(cells);
    const Value *element = value_area_get_x_y(area, col, row, &pos);
    if (!element)
        return ov_nan;
    bool valid;
    const OwnedValue number(value_coerce_to_number(value_dup(element), &valid, &pos));
    return valid ? value_get_as_float(number.get()) : ov_nan;
}

// One element as its cell shows it.
static std::optional<std::string> element_text(CellData &cells, int col, int row)
{
    const Value *area = area_of(cells);
    g_return_val_if_fail(area != nullptr, std::nullopt);
    // A range goes to the cell itself, so that the cell's own format shows. Where no cell exists
    // there is no text, which differs from an empty one.
    if (area->type == VALUE_CELLRANGE) {
        Sheet *sheet, *last;
        Range range;
        const EvalPos pos = place_of(cells);
        rangeref_normalize(&area->v_range, &pos, &sheet, &last, &range);
        Cell *cell = IS_SHEET(sheet) ? sheet_cell_get(sheet, range.start.col + col, range.start.row + row) : nullptr;
        return cell ? std::optional(cell_get_label(cell)) : std::nullopt;
    }
    // A single value is the answer for each col and row.
    const Value *element = area->type == VALUE_ARRAY ? value_area_get_x_y(area, col, row, nullptr) : area;
    if (!element)
        return std::nullopt;
    if (element->type == VALUE_CELLRANGE || element->type == VALUE_ARRAY) {
        g_warning("nested non-scalar types ?");
        return std::nullopt;
    }
    return value_get_label(element, nullptr, date_conv_of(cells));
}

// ---- The operations that are alike

// What was read so far means something else now.
static void forget_result(OvData *data)
{
    // Without a result nobody can have read anything that is out of date, so there is no signal
    // either.
    if (cell_data(data)->val) {
        cell_data(data)->val.reset();
        ov_data_emit_changed(data);
    }
}

static bool from_str(OvData *data, const char *text)
{
    CellData &cells = *cell_data(data);
    // Without a sheet, references can't be resolved: the text waits, unchecked, and true is
    // returned. qdl_ov_data_set_sheet parses it later.
    if (!cells.dep.sheet) {
        cells.pending = text;
        return true;
    }
    ParsePos pos;
    const OwnedExpr expr(qdl_expr_parse_str_simple(text, parse_pos_init_dep(&pos, &cells.dep)));
    // A text that can't be parsed leaves the expression and its result as they were.
    if (!expr)
        return false;
    // Noted before the expression is exchanged. Data that was linked gets linked again, now to the
    // cells that the new expression reads; other data waits for its sheet.
    const bool was_linked = dependent_is_linked(&cells.dep);
    dependent_set_expr(&cells.dep, expr.get());
    if (was_linked)
        dependent_link(&cells.dep);
    forget_result(data);
    return true;
}

static std::string as_str(const OvData *data)
{
    const CellData &cells = *cell_data(data);
    if (!cells.dep.sheet)
        return cells.pending.value_or("No sheet for QdlOvData");
    ParsePos pos;
    // References are written as seen from the dependent's own place. Without an expression the
    // text that couldn't be parsed is given back.
    parse_pos_init_dep(&pos, &cells.dep);
    return cells.dep.expression ? qdl_expr_as_string(cells.dep.expression, &pos, qdl_expr_conventions_default)
                                : cells.pending.value_or("");
}

static bool is_equal(const OvData *a, const OvData *b)
{
    const CellData &first = *cell_data(a), &second = *cell_data(b);
    // Two without expressions are equal if both have the same waiting text; two that have nothing
    // at all aren't. One with an expression doesn't equal one with just a text.
    if (!first.dep.expression && !second.dep.expression)
        return first.pending && first.pending == second.pending;
    return first.dep.expression && second.dep.expression && qdl_expr_equal(first.dep.expression, second.dep.expression);
}

// Sets the fields without linking to any cell, and takes over the reference to expr that the
// caller had.
static void hold_expr(CellData &cells, Sheet *sheet, QdlExpr *expr)
{
    cells.dep.sheet = sheet;
    cells.dep.expression = expr;
}

// The copy shares the expression and knows the sheet, but isn't linked and has no graph and no
// result: it follows changes once it is attached itself.
static OvData *dup(const OvData *src)
{
    auto *copy = static_cast<OvData *>(g_object_new(G_OBJECT_TYPE(src), nullptr));
    const CellData &from = *cell_data(src);
    CellData &to = *cell_data(copy);
    hold_expr(to, from.dep.sheet, from.dep.expression ? qdl_expr_ref(from.dep.expression) : nullptr);
    if (!from.dep.expression)
        to.pending = from.pending;
    return copy;
}

// The format is lent: it belongs to the record and may go when the next call puts another in its
// place.
static OvFormat *preferred_fmt(const OvData *data)
{
    CellData &cells = *cell_data(data);
    if (!cells.dep.expression || !IS_SHEET(cells.dep.sheet))
        return nullptr;
    const EvalPos pos = place_of(cells);
    CountedFormat suggested(auto_style_format_suggest(cells.dep.expression, &pos));
    const QdlExpr *expr = cells.dep.expression;
    // In such arrays days are texts. If the first element is one that reads as a day, the format
    // recognised in it replaces the suggestion, so an axis shows days and not bare numbers.
    if (expr->oper == QDL_EXPR_OP_CONSTANT &&
        expr->constant->type == VALUE_ARRAY) { // days and shares, as they were typed
        const Value *first = value_area_get_x_y(expr->constant, 0, 0, &pos);
        const OwnedValue read(first && first->type == VALUE_STRING
                                  ? format_match_number(value_peek_string(first), nullptr, date_conv_of(cells))
                                  : nullptr);
        if (read && read->fmt)
            suggested = CountedFormat(style_format_ref(read->fmt));
    }
    cells.suggested = std::move(suggested); // series that share their places ask again: the same format stays
    return cells.suggested.get();
}

static void fill_common(OvDataClass *klass)
{
    klass->dup = dup;
    klass->eq = is_equal;
    klass->preferred_fmt = preferred_fmt;
    klass->date_conv = date_conv;
    klass->as_str = as_str;
    klass->from_str = from_str;
}

template <class Data>
static void end(Data *data)
{
    // Runs as the object ends and gives back the expression.
    dependent_set_expr(&data->dep, nullptr);
}

template <class Data>
static OvData *new_expr(GType type, Sheet *sheet, QdlExpr *expr)
{
    // The caller's reference to expr goes over to the new object. It has the sheet, but follows no
    // cells until qdl_ov_data_set_sheet links it.
    auto *data = static_cast<Data *>(g_object_new(type, nullptr));
    hold_expr(*data, sheet, expr);
    return data;
}

// ---- Single values

// They are evaluated for each reading: nobody keeps them.
static const Value *fresh_value(QdlOvDataScalar *data)
{
    // Value and text go together, so that a text can't outlive the value it was made from. Areas
    // aren't allowed here: a scalar wants one value.
    data->val.reset();
    data->text.reset();
    return result_of(*data, QDL_EXPR_EVAL_ALLOW_EMPTY);
}

// As the cell shows it that is referred to, or as a cell with that formula would.
static std::string fresh_text(QdlOvDataScalar *data)
{
    const Value *value = fresh_value(data);
    const QdlExpr *expr = data->dep.expression;
    if (!value || !expr)
        return "";
    const EvalPos pos = place_of(*data);
    // A plain reference shows what its cell shows, with the cell's format. A reference without a
    // sheet means the sheet of the data.
    if (expr->oper == QDL_EXPR_OP_CELLREF) {
        const Sheet *sheet = expr->ref.sheet ? expr->ref.sheet : pos.sheet;
        CellPos place;
        cellref_get_abs_pos(&expr->ref, &pos.eval, &place);
        return IS_SHEET(sheet) ? cell_get_label(sheet_cell_get(sheet, place.col, place.row))
                               : value_get_label(value, nullptr, nullptr);
    }
    // A constant gets no format; a formula gets the one that suits its operands.
    const CountedFormat format(expr->oper == QDL_EXPR_OP_CONSTANT ? nullptr : auto_style_format_suggest(expr, &pos));
    return value_get_label(value, format.get(), date_conv(data));
}

GType qdl_ov_data_scalar_get_type()
{
    static const GType type = object_class_register<QdlOvDataScalar, QdlOvDataScalarFields, OvDataScalarClass>(
        "QdlOvDataScalar", ov_data_scalar_get_type(),
        [](OvDataScalarClass *klass) {
            fill_common(klass);
            // Without a value the number is 0.
            klass->get_value = [](OvDataScalar *data) {
                const Value *v = fresh_value(static_cast<QdlOvDataScalar *>(data));
                return v ? value_get_as_float(v) : 0;
            };
            klass->get_str = [](OvDataScalar *base) {
                auto *data = static_cast<QdlOvDataScalar *>(base);
                // A changed cell drops the value, and get_value drops the text; after either the
                // text is made anew. The pointer returned points into data->text and holds until
                // then.
                if (!data->val || !data->text) // without a value, that of the text is gone, too
                    data->text = fresh_text(data);
                return data->text->c_str();
            };
        },
        end<QdlOvDataScalar>);
    return type;
}

OvData *qdl_ov_data_scalar_new_expr(Sheet *sheet, QdlExpr *expr)
{
    return new_expr<QdlOvDataScalar>(qdl_ov_data_scalar_get_type(), sheet, expr);
}

// ---- Vectors

// What a filter hides isn't meant. It can only be left out where it is left out of all that the graph shows, or names would
// stand beside the numbers of others. The same goes for empty rows and columns.
static bool all_beside(const UsedCells &used, const OvgGraph *graph)
{
    // True if each of the graph's data could leave out the same places. Single values and data
    // without a result don't matter; a matrix, an array or a single text prevents it. Ranges have
    // to be on the same sheet, run the same way and start level: B2:B10 fits beside A2:A10, B3:B10
    // doesn't.
    const bool is_down = used.width() < used.height();
    return !graph || std::ranges::all_of(ovg_graph_get_data(graph), [&](OvData *other) {
        if (IS_OV_DATA_SCALAR(other))
            return true;
        if (!object_is_a(other, qdl_ov_data_vector_get_type()))
            return false;
        const Value *area = area_of(*cell_data(other));
        if (!area || area->type != VALUE_CELLRANGE)
            return !area || value_is_numeric(area); // one error for all points
        const UsedCells cells = used_cells(*cell_data(other));
        return !cells.sheet || (cells.sheet == used.sheet && is_down == (cells.width() < cells.height()) &&
                                (is_down ? cells.range.start.row == used.range.start.row
                                         : cells.range.start.col == used.range.start.col));
    });
}

// The first cell that isn't missing decides, as the search stops there. If all are missing the
// answer is false.
static bool begins_with_text(const UsedCells &cells)
{
    bool is_text = false;
    sheet_has_cell(cells.sheet, cells.range, [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        is_text = cell->value && cell->value->type == VALUE_STRING;
        return !is_missing(cell->value);
    });
    return is_text;
}

// The cells with the names of the graph's points. Beside numbers on an X axis an empty row breaks the line on purpose.
static UsedCells names_of(const OvgGraph *graph)
{
    // Looks through the series until one has a cell range as labels or index, and that one
    // decides: if it is an index that begins with a number, the graph has no names, and no further
    // series is tried.
    for (const OvgChart *chart : graph ? graph->charts : std::vector<OvgChart *>())
        for (const OvgPlot *plot : chart->plots)
            for (const OvgSeries *series : plot->series)
                for (unsigned dim = 0; dim < plot->desc.num_dim; ++dim) {
                    const OvgDimKind kind = plot->desc.dim[dim].val_type;
                    // The data of dimension dim stands at dim + 1.
                    OvData *data = series->values[dim + 1].data.get();
                    const bool may_be_names = kind == OVG_DIM_LABEL || kind == OVG_DIM_INDEX;
                    const Value *area = may_be_names && object_is_a(data, qdl_ov_data_vector_get_type())
                                            ? area_of(*cell_data(data))
                                            : nullptr;
                    if (!area || area->type != VALUE_CELLRANGE)
                        continue;
                    const UsedCells cells = used_cells(*cell_data(data));
                    return cells.sheet && (kind == OVG_DIM_LABEL || begins_with_text(cells)) ? cells : UsedCells();
                }
    return {};
}

// Where somebody left a row or column within the table empty, to part others. There are none where names are missing beside
// numbers: then a number may be missing, too.
static std::vector<int> empty_places(const UsedCells &names, const OvgGraph *graph)
{
    // Gives places counted from the start of the names, in rising order; load_len relies on the
    // order for its binary search.
    const bool is_down = names.width() < names.height();
    std::vector<bool> has_name(size_t(std::max(names.width(), names.height())));
    // Cells that don't exist aren't visited, so their places stay false like those of blank ones.
    sheet_look_at_cells(names.sheet, names.range, [&](const Cell *cell) {
        if (!cell_is_blank(cell))
            has_name[size_t(is_down ? cell->pos.row - names.range.start.row : cell->pos.col - names.range.start.col)] =
                true;
    });
    // What is empty after the last name is the end of the table, not a gap. With Jan, Feb, empty,
    // Mar, empty the list is cut to four places, and just place 2 is a gap.
    while (!has_name.empty() && !has_name.back())
        has_name.pop_back();
    std::vector<int> empty;
    for (size_t place = 0; place < has_name.size(); ++place)
        if (!has_name[place])
            empty.push_back(int(place));
    // Whether this vector has a cell that isn't blank at one of the gaps. One such cell is enough
    // to give up all gaps.
    const auto stands_there = [&](OvData *data) {
        const bool is_vector = object_is_a(data, qdl_ov_data_vector_get_type());
        const Value *area = is_vector ? area_of(*cell_data(data)) : nullptr;
        const UsedCells cells = area && area->type == VALUE_CELLRANGE ? used_cells(*cell_data(data)) : UsedCells();
        return cells.sheet && std::ranges::any_of(empty, [&](int place) {
                   Range line = cells.range;
                   // References into the copy `line`, so that one piece of code narrows it to a
                   // single row or a single column. A vector that ends before the gap has nothing
                   // there.
                   int &start = is_down ? line.start.row : line.start.col, &end = is_down ? line.end.row : line.end.col;
                   start += place;
                   if (start > end)
                       return false;
                   end = start;
                   return sheet_has_cell(cells.sheet, line, [](const Cell *cell) { return !cell_is_blank(cell); });
               });
    };
    return !empty.empty() && std::ranges::any_of(ovg_graph_get_data(graph), stands_there) ? std::vector<int>() : empty;
}

// Whether hidden and empty rows are left out may be another matter now.
static void read_places_again(const OvgGraph *graph)
{
    // Called when a change in one of the data may alter the places of the others.
    if (!graph)
        return;
    for (OvData *data : ovg_graph_get_data(graph))
        if (object_is_a(data, qdl_ov_data_vector_get_type()) &&
            std::exchange(static_cast<QdlOvDataVector *>(data)->asks_others, false))
            ov_data_emit_changed(data);
}

// Nothing when all rows are visible, so that the usual case needs no list. Otherwise offsets from
// the first row: of rows 4 to 8 with 6 hidden, they are 0, 1, 3 and 4.
static std::optional<std::vector<int>> rows_seen(const UsedCells &used)
{
    const int start = used.range.start.row;
    const ColRowIndexList runs = sheet_rows_seen(used.sheet, start, used.range.end.row);
    if (rows_count(runs) == used.height())
        return {};
    std::vector<int> seen;
    for (const auto &[first, last] : runs)
        for (int row = first; row <= last; ++row)
            seen.push_back(row - start);
    return seen;
}

// Finds length and direction, and which places count. It reads the cells of names, but doesn't
// load numbers.
static void load_len(OvDataVector *vec)
{
    auto *data = static_cast<QdlOvDataVector *>(vec);
    const Value *area = area_of(*data);
    // 1 by 1 for any single value, 0 by 0 for none; areas replace this below.
    int width = area ? 1 : 0, height = width;
    data->places.reset();
    if (area && area->type == VALUE_CELLRANGE) {
        const UsedCells used = used_cells(*data);
        width = used.width();
        height = used.height();
        // Just ranges that are taller than wide leave out hidden rows; in a row of cells a filter
        // has nothing to part.
        if (width < height)
            data->places = rows_seen(used);
        const UsedCells names = names_of(data->graph);
        const std::vector<int> empty = names.sheet ? empty_places(names, data->graph) : std::vector<int>();
        // From here on the result may depend on the graph's other data, so read_places_again has
        // to know this vector.
        data->asks_others = data->places || names.sheet;
        // If the others can't leave out the same places, this one leaves out none.
        if ((data->places || !empty.empty()) && !all_beside(used, data->graph)) {
            data->places.reset();
        } else if (!empty.empty()) {
            // A full list is needed to take the gaps from. With 5 rows and a gap at place 2 it
            // goes from 0, 1, 2, 3, 4 to 0, 1, 3, 4, and the length is 4.
            if (!data->places) {
                data->places.emplace(size_t(std::max(width, height)));
                std::iota(data->places->begin(), data->places->end(), 0);
            }
            std::erase_if(*data->places, [&](int place) { return std::ranges::binary_search(empty, place); });
        }
    } else if (area && area->type == VALUE_ARRAY) {
        width = area->v_array.x;
        height = area->v_array.y;
    }
    // A single value counts as a column, a range of one cell as a row.
    data->as_col = width < height || (area && area->type != VALUE_CELLRANGE && area->type != VALUE_ARRAY);
    vec->len = data->places ? int(data->places->size()) : std::max(width, height);
    vec->flags |= OV_DATA_VECTOR_LEN_CACHED;
}

// Its length, which tells the direction, was asked for.
static CellPos place_in_area(QdlOvDataVector *data, unsigned i)
{
    // Goes through the places that were left in: if they are 0, 1 and 3, then i = 2 means the
    // fourth cell.
    const int distance = ov_data_vector_get_place(data, int(i));
    return data->as_col ? CellPos{0, distance} : CellPos{distance, 0};
}

// What stands behind the last value doesn't count.
static void read_cells(QdlOvDataVector *data, Extremes &extremes)
{
    // Fills the buffer, which load_vector has made as long as the vector, and then shortens len.
    UsedCells used = used_cells(*data);
    int last = -1;
    if (used.sheet) {
        Range &r = used.range;
        // With places the range has to go to its full end: len counts what was left in, and the
        // last of it may lie further down than len rows. Across, the range is narrowed to its
        // first column, or to its first row.
        if (data->as_col)
            r.end = {r.start.col, data->places ? r.end.row : std::min(r.end.row, r.start.row + data->len - 1)};
        else
            r.end = {data->places ? r.end.col : std::min(r.end.col, r.start.col + data->len - 1), r.start.row};
        const QdlDateConventions *conv = workbook_date_conv(used.sheet->workbook);
        sheet_look_at_cells(used.sheet, r, [&](Cell *cell) {
            const CellPos &pos = cell->pos;
            const int i = ov_data_vector_find_place(data, data->as_col ? pos.row - r.start.row : pos.col - r.start.col);
            // A cell in a place that is left out.
            if (i < 0)
                return;
            cell_bring_up_to_date(cell);
            // A text counts as a value here, an error or an empty cell doesn't.
            if (!is_missing(cell->value))
                last = std::max(last, i);
            // HUGE_VAL marks a text that is no number, which keeps it apart from the NaN of a gap.
            // Neither touches the extremes.
            data->buffer[size_t(i)] = number_of(cell->value, conv, HUGE_VAL, extremes);
        });
    }
    // Of 10 cells whose last value is at index 6, 7 remain; with no value at all, 0. The buffer
    // keeps its size.
    data->len = last + 1;
}

static void load_vector(OvDataVector *vec)
{
    auto *data = static_cast<QdlOvDataVector *>(vec);
    // Asking for the length runs load_len if need be, and that evaluates the expression: where len
    // is above 0, val isn't null.
    const int len = ov_data_vector_get_len(vec);
    // Cells that don't exist aren't visited, so NaN has to be there beforehand.
    data->buffer.assign(size_t(len), ov_nan);
    Extremes extremes;
    if (len > 0 && data->val->type == VALUE_CELLRANGE)
        read_cells(data, extremes);
    else if (len > 0)
        read_elements(data->val.get(), false, data->as_col ? 1 : len, data->as_col ? len : 1, data->buffer,
                      date_conv(vec), extremes);
    // An area without numbers hands on the untouched extremes, with the minimum above the maximum.
    // A single value that is no number gives NaN for both.
    const bool is_area = len > 0 && (data->val->type == VALUE_CELLRANGE || data->val->type == VALUE_ARRAY);
    const bool has_number = extremes.minimum <= extremes.maximum;
    // Points into the buffer and holds until the next loading.
    vec->values = len > 0 ? data->buffer.data() : nullptr;
    vec->minimum = is_area || has_number ? extremes.minimum : ov_nan;
    vec->maximum = is_area || has_number ? extremes.maximum : ov_nan;
    vec->flags |= OV_DATA_CACHE_IS_VALID;
}

GType qdl_ov_data_vector_get_type()
{
    static const GType type = object_class_register<QdlOvDataVector, QdlOvDataVectorFields, OvDataVectorClass>(
        "QdlOvDataVector", ov_data_vector_get_type(),
        [](OvDataVectorClass *klass) {
            fill_common(klass);
            klass->load_len = load_len;
            klass->load_values = load_vector;
            klass->get_value = [](OvDataVector *vec, unsigned i) {
                auto *data = static_cast<QdlOvDataVector *>(vec);
                // Asked for its effect: it makes sure that direction and places are known before
                // place_in_area uses them.
                ov_data_vector_get_len(vec);
                const CellPos place = place_in_area(data, i);
                return element_number(*data, place.col, place.row);
            };
            klass->get_str = [](OvDataVector *vec, unsigned i) {
                auto *data = static_cast<QdlOvDataVector *>(vec);
                ov_data_vector_get_len(vec);
                const CellPos place = place_in_area(data, i);
                return element_text(*data, place.col, place.row);
            };
        },
        end<QdlOvDataVector>);
    return type;
}

OvData *qdl_ov_data_vector_new_expr(Sheet *sheet, QdlExpr *expr)
{
    return new_expr<QdlOvDataVector>(qdl_ov_data_vector_get_type(), sheet, expr);
}

// ---- Matrices

static void load_size(OvDataMatrix *mat)
{
    // Rows come first in the size, so a range or array gives its height before its width.
    auto *data = static_cast<QdlOvDataMatrix *>(mat);
    const Value *area = area_of(*data);
    if (!area) {
        mat->size = {0, 0};
    } else if (area->type == VALUE_CELLRANGE) {
        const UsedCells used = used_cells(*data);
        mat->size = {used.height(), used.width()};
    } else if (area->type == VALUE_ARRAY) {
        mat->size = {area->v_array.y, area->v_array.x};
    } else {
        mat->size = {1, 1};
    }
    mat->flags |= OV_DATA_MATRIX_SIZE_CACHED;
}

static void load_matrix(OvDataMatrix *mat)
{
    auto *data = static_cast<QdlOvDataMatrix *>(mat);
    // Loads the size and with it the result, so val isn't null where count is above 0.
    const OvDataMatrixSize size = ov_data_matrix_get_size(mat);
    const size_t count = size_t(size.rows) * size_t(size.columns);
    data->buffer.assign(count, ov_nan);
    Extremes extremes;
    if (count && data->val->type == VALUE_CELLRANGE) {
        UsedCells used = used_cells(*data);
        if (used.sheet) {
            Range &r = used.range;
            // Not beyond the size that the buffer was made for, as the index below isn't checked.
            r.end = {std::min(r.end.col, r.start.col + size.columns - 1),
                     std::min(r.end.row, r.start.row + size.rows - 1)};
            const QdlDateConventions *conv = workbook_date_conv(used.sheet->workbook);
            sheet_look_at_cells(used.sheet, r, [&](Cell *cell) {
                cell_bring_up_to_date(cell);
                // Row 1 and column 2 of 4 columns go to place 6. A text that is no number is NaN
                // here, like a gap, not HUGE_VAL as in a vector.
                data->buffer[size_t(cell->pos.row - r.start.row) * size_t(size.columns) +
                             size_t(cell->pos.col - r.start.col)] = number_of(cell->value, conv, ov_nan, extremes);
            });
        }
    } else if (count) {
        read_elements(data->val.get(), true, size.columns, size.rows, data->buffer, date_conv(mat), extremes);
    }
    const bool is_area = count && (data->val->type == VALUE_CELLRANGE || data->val->type == VALUE_ARRAY);
    // Other than in a vector, the extremes of an area without numbers are NaN, and so are those of
    // a single value, even if it is a number.
    const bool has_number = is_area && extremes.minimum <= extremes.maximum;
    mat->values = count ? data->buffer.data() : nullptr;
    mat->minimum = has_number ? extremes.minimum : ov_nan;
    mat->maximum = has_number ? extremes.maximum : ov_nan;
    mat->flags |= OV_DATA_CACHE_IS_VALID;
}

GType qdl_ov_data_matrix_get_type()
{
    static const GType type = object_class_register<QdlOvDataMatrix, QdlOvDataMatrixFields, OvDataMatrixClass>(
        "QdlOvDataMatrix", ov_data_matrix_get_type(),
        [](OvDataMatrixClass *klass) {
            fill_common(klass);
            klass->load_size = load_size;
            klass->load_values = load_matrix;
            klass->get_value = [](OvDataMatrix *mat, unsigned i, unsigned j) {
                // The chart gives the row first, element_number takes the column first.
                return element_number(*static_cast<QdlOvDataMatrix *>(mat), int(j), int(i));
            };
            klass->get_str = [](OvDataMatrix *mat, unsigned i, unsigned j) {
                return element_text(*static_cast<QdlOvDataMatrix *>(mat), int(j), int(i));
            };
        },
        end<QdlOvDataMatrix>);
    return type;
}

OvData *qdl_ov_data_matrix_new_expr(Sheet *sheet, QdlExpr *expr)
{
    return new_expr<QdlOvDataMatrix>(qdl_ov_data_matrix_get_type(), sheet, expr);
}

// ---- Sheets

void qdl_ov_data_set_sheet(OvData *data, Sheet *sheet)
{
    // With a sheet it links the data to the cells there; with null it takes it off its sheet. Data
    // of other kinds is left alone.
    CellData *cells = cell_data(data);
    if (!cells)
        return;
    Dependent &dep = cells->dep;
    if (!sheet) {
        // The cell that comes back keeps the expression while the data has no sheet, so that
        // references into other workbooks still follow changes there.
        if (dependent_is_linked(&dep))
            cells->away.reset(dependent_leave_sheet(&dep));
        return;
    }
    // Data has to leave one sheet before it goes to another.
    g_return_if_fail(!dependent_is_linked(&dep));
    // The expression comes back as it has become meanwhile. Moving out of `away` empties it, and
    // the cell goes at the end of this statement.
    if (const auto followed = std::move(cells->away))
        dependent_set_expr(&dep, followed->base.expression);
    if (!dep.expression && cells->pending) {
        // Set for the time of the parsing, or from_str would just store the text again. If it
        // can't be parsed it stays in pending, from where as_str gives it back.
        dep.sheet = sheet;
        if (from_str(data, std::string(*cells->pending).c_str())) {
            cells->pending.reset();
            ov_data_emit_changed(data);
        }
    }
    // Back to null, so that dependent_set_sheet starts from a dependent without a sheet, whichever
    // way was taken above.
    dep.sheet = nullptr;
    dependent_set_sheet(&dep, sheet);
    forget_result(data);
}

static void attach(OvData *data, const OvgGraph *graph, Sheet *sheet)
{
    if (CellData *cells = cell_data(data))
        cells->graph = graph;
    qdl_ov_data_set_sheet(data, sheet);
}

// Whether a chart takes this for numbers, not for names.
static bool counts_as_number(const OvgGraph *graph, const OvData *data)
{
    // Sources of axes count as numbers, and so does each dimension of a series but labels. One use
    // as a number is enough, even if the same data also serves as labels elsewhere.
    const auto holds_it = [data](const OvgDatasetElement &element) { return element.data.get() == data; };
    return std::ranges::any_of(graph->charts, [&](const OvgChart *chart) {
        return std::ranges::any_of(chart->axes,
                                   [&](const OvgAxis *axis) { return std::ranges::any_of(axis->source, holds_it); }) ||
               std::ranges::any_of(chart->plots, [&](const OvgPlot *plot) {
                   return std::ranges::any_of(plot->series, [&](const OvgSeries *series) {
                       for (unsigned dim = 0; dim < plot->desc.num_dim; ++dim)
                           if (plot->desc.dim[dim].val_type != OVG_DIM_LABEL && holds_it(series->values[dim + 1]))
                               return true;
                       return false;
                   });
               });
    });
}

// What counts as a number says all of it: "24 Dec" alone is a day of this year.
static Value *day_in_full(const Value *value, StyleFormat *format, const QdlDateConventions *conv)
{
    // Works on a copy, as the value belongs to a cell or to the data. The format says how the day
    // is to be written out.
    const OwnedValue day(value_dup(value));
    value_set_fmt(day.get(), format);
    return value_new_string(number_get_entered_text(day.get(), format, conv).c_str());
}

// An array can't say how its numbers are shown: days and times become texts, which charts read as numbers, too.
static Value *value_seen(Cell *cell, bool is_name)
{
    if (cell)
        cell_bring_up_to_date(cell);
    // An empty text keeps the place in the array, so that later values don't move up.
    if (!cell || is_missing(cell->value))
        return value_new_string("");
    StyleFormat *format = cell_get_format(cell);
    // Other formats are lost here: a cell that shows 12% becomes 0.12.
    if (value_is_numeric(cell->value) && !style_format_is_date_or_time(format))
        return value_new_float(value_get_as_float(cell->value));
    // Names are kept as they are shown, and so are texts. What is left is a day or time that
    // serves as a number.
    return is_name || !value_is_numeric(cell->value) ? value_new_string(cell_get_label(cell).c_str())
                                                     : day_in_full(cell->value, format, cell_date_conv(cell));
}

static Value *values_seen(OvData *data, const Value *area, bool is_name)
{
    const CellData &cells = *cell_data(data);
    if (IS_OV_DATA_SCALAR(data)) {
        // This may evaluate the scalar anew and free what `area` points to. So the value is
        // fetched from the record afterwards, and `area` isn't used in this branch.
        const std::string text = ov_data_scalar_get_str(static_cast<OvDataScalar *>(data));
        const Value *value = cells.val.get(); // read again for the text
        StyleFormat *format = is_name ? nullptr : ov_data_preferred_fmt(data);
        if (format && style_format_is_date_or_time(format) && value_is_numeric(value))
            return day_in_full(value, format, date_conv(data));
        // Stays a number just where nothing is lost by it: 5 shown as "5" does, while 3.14159
        // shown as "3.14" becomes that text.
        return value_is_numeric(value) && value_get_label(value, nullptr, nullptr) == text
                   ? value_new_float(value_get_as_float(value))
                   : value_new_string(text.c_str());
    }
    // Arrays and single values depend on no cell's format and are copied as they are.
    if (area->type != VALUE_CELLRANGE)
        return value_dup(area);
    const UsedCells used = used_cells(cells);
    const auto seen = [&](int x, int y) {
        return value_seen(sheet_cell_get(used.sheet, used.range.start.col + x, used.range.start.row + y), is_name);
    };
    Value *values = nullptr;
    if (object_is_a(data, qdl_ov_data_vector_get_type())) {
        auto *vec = static_cast<QdlOvDataVector *>(data);
        // Goes by the vector's places, so rows that were left out aren't in the array, which is
        // one row of len columns whichever way the cells ran.
        const int len = ov_data_vector_get_len(vec);
        values = len > 0 ? value_new_array_empty(len, 1) : nullptr;
        for (int i = 0; i < len; ++i) {
            const CellPos place = place_in_area(vec, unsigned(i));
            value_array_set(values, i, 0, seen(place.col, place.row));
        }
    } else if (used.sheet) {
        values = value_new_array_empty(used.width(), used.height());
        for (int y = 0; y < used.height(); ++y)
            for (int x = 0; x < used.width(); ++x)
                value_array_set(values, x, y, seen(x, y));
    }
    // An array can't be empty, so an empty text stands for no cells.
    return values ? values : value_new_string("");
}

// Replaces the expression by a constant with what is seen now. Data without an expression or a
// result stays as it is.
void qdl_ov_data_keep_values(const OvgGraph *graph, OvData *data)
{
    CellData *cells = cell_data(data);
    const Value *area = cells && cells->dep.expression ? area_of(*cells) : nullptr;
    if (!area)
        return;
    const OwnedExpr values(qdl_expr_new_constant(values_seen(data, area, !counts_as_number(graph, data))));
    // Not linked again, as from_str does, since a constant reads no cells. The old result goes
    // afterwards, so that the next reading gives the constant.
    dependent_set_expr(&cells->dep, values.get());
    forget_result(data);
}

// Holds a reference to the graph, so it can still reach all data when it ends. What the graph has
// already is attached here; what comes later is attached by the signals.
AttachedGraph::AttachedGraph(OvgGraph *graph, Sheet *sheet) : graph(Ref<OvgGraph>::share(graph))
{
    for (OvData *data : ovg_graph_get_data(graph))
        attach(data, graph, sheet);
    // The + makes a plain function pointer of the lambda, which G_CALLBACK needs. New data may run
    // differently from the rest, so the vectors that left out places are told to look again.
    static constexpr auto added = +[](OvgGraph *graph, OvData *data, Sheet *sheet) {
        attach(data, graph, sheet);
        read_places_again(graph);
    };
    static constexpr auto removed = +[](OvgGraph *graph, OvData *data, Sheet *) {
        // Detached before the others look again. Without this it would keep a pointer to a graph
        // that it no longer belongs to.
        attach(data, nullptr, nullptr);
        read_places_again(graph);
    };
    add_data = Connection(graph, "add-data", G_CALLBACK(added), sheet);
    remove_data = Connection(graph, "remove-data", G_CALLBACK(removed), sheet);
}

AttachedGraph::~AttachedGraph()
{
    // Data may be shared and live longer than the graph, so its pointers to graph and sheet are
    // taken away.
    for (OvData *data : ovg_graph_get_data(graph.get()))
        attach(data, nullptr, nullptr);
}

Sheet *qdl_ov_data_get_sheet(const OvData *data)
{
    const CellData *cells = cell_data(data);
    g_return_val_if_fail(cells != nullptr, nullptr);
    return cells->dep.sheet;
}

Dependent *qdl_ov_data_get_dependent(OvData *data)
{
    // Null for data of another kind, without a warning; the two functions around this one do warn.
    CellData *cells = cell_data(data);
    return cells ? &cells->dep : nullptr;
}

const QdlExpr *qdl_ov_data_get_expr(const OvData *data)
{
    const CellData *cells = cell_data(data);
    g_return_val_if_fail(cells != nullptr, nullptr);
    // Lent, and null as long as there is just a text waiting for a sheet.
    return cells->dep.expression;
}
