#include "objects/plot_series.h"

#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/workbook/selection.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

static Range line_of(const Range &r, bool is_column, int i)
{
    return is_column ? Range{{i, r.start.row}, {i, r.end.row}} : Range{{r.start.col, i}, {r.end.col, i}};
}

static bool is_blank(const Sheet *sheet, Range cells)
{
    return range_trim(sheet, &cells, true);
}

namespace
{

class SeriesBuilder {
public:
    SeriesBuilder(Sheet *sheet, const std::vector<PlotDimension> &dimensions, size_t most_series)
        : sheet(sheet), dimensions(dimensions), most_series(most_series)
    {
        begin_series();
    }

    void add_matrix(const Range &r);
    void add_range(const Range &r, bool by_columns, int headings, bool is_last);

    std::vector<PlotSeries> series;

private:
    void begin_series()
    {
        series.push_back({{}, std::vector<std::optional<Range>>(dimensions.size())});
        next = 0;
        pass_over();
    }
    void pass_over();
    bool has_room();
    bool is_complete() const;
    bool holds_text(Range piece, bool by_columns) const;
    bool only_numbers_names(const Range &line, const Range &next, bool by_columns) const;
    bool is_text(int col, int row) const;
    void take_in_labels(Range &piece, bool by_columns) const;
    void add_piece(Range &piece, bool by_columns, std::optional<CellPos> header, bool is_last);

    Sheet *sheet;
    const std::vector<PlotDimension> &dimensions;
    size_t most_series;
    size_t next = 0; // the dimension that gets the next piece
};

// Dimensions that are never filled from a selection, and those that the first series has filled for all.
void SeriesBuilder::pass_over()
{
    while (next < dimensions.size() &&
           (dimensions[next].priority == PLOT_DIMENSION_ERRORS || (series.size() > 1 && dimensions[next].is_shared)))
        ++next;
}

bool SeriesBuilder::has_room()
{
    if (next < dimensions.size())
        return true;
    if (series.size() >= most_series)
        return false;
    begin_series();
    if (next < dimensions.size())
        return true;
    series.pop_back(); // the later ones would have no data of their own
    return false;
}

// Whether the series could do without the dimensions that follow.
bool SeriesBuilder::is_complete() const
{
    return std::none_of(dimensions.begin() + ptrdiff_t(next) + 1, dimensions.end(),
                        [](const PlotDimension &dimension) { return dimension.priority == PLOT_DIMENSION_REQUIRED; });
}

bool SeriesBuilder::is_text(int col, int row) const
{
    Cell *cell = sheet_cell_get(sheet, col, row);
    if (!cell)
        return false;
    cell_bring_up_to_date(cell);
    return cell->value && cell->value->type == VALUE_STRING;
}

// The last cell decides: what stands above may be a heading.
bool SeriesBuilder::holds_text(Range piece, bool by_columns) const
{
    return !range_trim(sheet, &piece, !by_columns) && is_text(piece.end.col, piece.end.row);
}

// Labels may have several levels, side by side.
void SeriesBuilder::take_in_labels(Range &piece, bool by_columns) const
{
    Range used = piece;
    range_trim(sheet, &used, !by_columns);
    int &end = by_columns ? piece.end.col : piece.end.row;
    const int last = (by_columns ? SHEET_MAX_COLS : SHEET_MAX_ROWS) - 1;
    while (end < last && (by_columns ? is_text(end + 1, used.end.row) : is_text(used.end.col, end + 1)))
        ++end;
}

// 1, 2, 3 and so on below a heading: weeks, samples, tries.
static bool is_numbering(const Sheet *sheet, const Range &line)
{
    int count = 0;
    double last = 0;
    const bool has_others = sheet_has_cell(sheet, line, [&](Cell *cell) {
        if (cell_is_blank(cell))
            return false;
        cell_bring_up_to_date(cell);
        const double before =
            std::exchange(last, value_is_numeric(cell->value) ? value_get_as_float(cell->value) : 0.5);
        return last != std::floor(last) || (count++ > 0 && last != before + 1);
    });
    return !has_others && count >= 3;
}

static size_t filled_cells(const Sheet *sheet, const Range &line)
{
    size_t count = 0;
    sheet_look_at_cells(sheet, line, [&](const Cell *cell) { count += !cell_is_blank(cell); });
    return count;
}

static size_t different_texts(Sheet *sheet, const Range &line)
{
    std::unordered_set<std::string> texts;
    sheet_each_cell(sheet, line, [&](Cell *cell) {
        if (!cell_is_blank(cell))
            texts.insert(cell_get_label(cell));
    });
    return texts.size();
}

// Who numbers a list of names doesn't want to see the numbers. Days and years are no such numbers, and what comes again and again,
// such as the weather of each week, is no name. But two people may have the same one.
bool SeriesBuilder::only_numbers_names(const Range &line, const Range &next, bool by_columns) const
{
    const size_t count = filled_cells(sheet, next);
    return holds_text(next, by_columns) && is_numbering(sheet, line) && !range_names_times(sheet, line) &&
           filled_cells(sheet, line) == count && 4 * different_texts(sheet, next) > 3 * count;
}

void SeriesBuilder::add_piece(Range &piece, bool by_columns, std::optional<CellPos> header, bool is_last)
{
    const bool text = holds_text(piece, by_columns);
    const bool labels =
        text || (!is_last && (range_names_times(sheet, piece) || (header && is_numbering(sheet, piece))));
    const size_t first = next;
    for (; next < dimensions.size(); ++next, pass_over()) {
        const PlotDimension &dimension = dimensions[next];
        // What is selected last goes where it is needed rather than where it may.
        const bool fits = dimension.kind == PLOT_DIMENSION_LABEL ? labels
                          : dimension.kind == PLOT_DIMENSION_VALUE
                              ? !text
                              : dimension.priority == PLOT_DIMENSION_REQUIRED || !is_last || is_complete();
        if (fits) {
            if (dimension.kind == PLOT_DIMENSION_LABEL && text)
                take_in_labels(piece, by_columns);
            PlotSeries &current = series.back();
            current.data[next] = piece;
            if (dimension.kind == PLOT_DIMENSION_VALUE && !current.name)
                current.name = header;
            ++next;
            pass_over();
            return;
        }
        if (dimension.priority == PLOT_DIMENSION_REQUIRED)
            return;
    }
    next = first; // nothing can take the piece: it is left out
}

void SeriesBuilder::add_range(const Range &r, bool by_columns, int headings, bool is_last)
{
    Range data = r;
    (by_columns ? data.start.row : data.start.col) += headings;
    const bool has_cells = !is_blank(sheet, r);
    // Names may run over into empty columns.
    int &first = by_columns ? data.start.row : data.start.col;
    const int last = by_columns ? data.end.row : data.end.col;
    while (headings && has_cells && first < last && is_blank(sheet, line_of(r, !by_columns, first)))
        ++first;
    const int end = by_columns ? data.end.col : data.end.row;
    for (int i = by_columns ? data.start.col : data.start.row; i <= end && has_room();) {
        if (has_cells && is_blank(sheet, line_of(r, by_columns, i))) { // it only keeps others apart
            ++i;
            continue;
        }
        Range piece = line_of(data, by_columns, i);
        const bool is_first = i == (by_columns ? r.start.col : r.start.row);
        if (headings && is_first && i + 1 < end &&
            only_numbers_names(piece, line_of(data, by_columns, i + 1), by_columns)) {
            ++i;
            continue;
        }
        std::optional<CellPos> header;
        if (headings)
            header = by_columns ? CellPos{i, r.start.row} : CellPos{r.start.col, i};
        add_piece(piece, by_columns, header, is_last && i == end);
        i = (by_columns ? piece.end.col : piece.end.row) + 1;
    }
}

// A table with its headings: those on the left are the last dimension but one.
void SeriesBuilder::add_matrix(const Range &r)
{
    std::vector<std::optional<Range>> &data = series.back().data;
    const size_t count = data.size();
    Range matrix = r;
    if (count >= 2)
        ++matrix.start.row;
    if (count >= 3) {
        ++matrix.start.col;
        data[count - 2] = Range{{r.start.col, matrix.start.row}, {r.start.col, r.end.row}};
    }
    if (count >= 2)
        data[0] = Range{{matrix.start.col, r.start.row}, {r.end.col, r.start.row}};
    data[count - 1] = matrix;
    for (std::optional<Range> &part : data) // a single row or column has no table beside its headings
        if (part && (part->start.col > part->end.col || part->start.row > part->end.row))
            part.reset();
}

} // namespace

static bool holds_texts_alone(const Sheet *sheet, const Range &line)
{
    bool found = false, others = false;
    sheet_each_cell(sheet, line, [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        const bool is_text = cell->value && cell->value->type == VALUE_STRING;
        found |= is_text;
        others |= !is_text && !cell_is_blank(cell);
    });
    return found && !others;
}

// Whether each column is a series, rather than each row. What is empty doesn't count.
static bool goes_by_columns(Sheet *sheet, const Range &table)
{
    int cols = range_width(&table), rows = range_height(&table);
    if (table.end.col < SHEET_MAX_COLS - 1 && table.end.row < SHEET_MAX_ROWS - 1 && !is_blank(sheet, table)) {
        std::vector<bool> has_col(size_t(cols), false), has_row(size_t(rows), false);
        sheet_each_cell(sheet, table, [&](const Cell *cell) {
            if (!cell_is_blank(cell))
                has_col[size_t(cell->pos.col - table.start.col)] = has_row[size_t(cell->pos.row - table.start.row)] =
                    true;
        });
        cols = int(std::ranges::count(has_col, true));
        rows = int(std::ranges::count(has_row, true));
    }
    if (cols != rows || cols < 2)
        return rows > cols;
    // Of a square one only names tell: on the left, and without a row of headings above.
    return holds_texts_alone(sheet, line_of(table, true, table.start.col)) &&
           !is_blank(sheet, {table.start, table.start}) && !range_has_header(sheet, &table, true, true);
}

// Names may run over into an empty column, behind which the numbers begin.
static bool has_names_apart(const Sheet *sheet, const Range &r, bool by_columns)
{
    const int first = by_columns ? r.start.row : r.start.col, last = by_columns ? r.end.row : r.end.col;
    int next = first + 1;
    while (next <= last && is_blank(sheet, line_of(r, !by_columns, next)))
        ++next;
    return next > first + 1 && next <= last && holds_texts_alone(sheet, line_of(r, !by_columns, first)) &&
           !holds_texts_alone(sheet, line_of(r, !by_columns, next));
}

// A table's title, and what else stands alone on the left above it, names nothing in the chart.
static Range below_title(Sheet *sheet, const Range &table)
{
    constexpr int longest_title = 5; // in rows
    Range rest = table;
    bool is_apart = false;
    for (; rest.start.row < std::min(table.end.row, table.start.row + longest_title); ++rest.start.row) {
        int filled = 0;
        bool is_title = true;
        sheet_each_cell(sheet, line_of(rest, false, rest.start.row), [&](const Cell *cell) {
            filled += !cell_is_blank(cell);
            is_title &= cell_is_blank(cell) || (cell->pos.col == table.start.col && cell->value->type == VALUE_STRING);
        });
        if (!is_title)
            break;
        is_apart = filled == 0;
    }
    return rest.start.row < table.end.row && (is_apart || range_has_header(sheet, &rest, true, false)) ? rest : table;
}

static bool subtracts(const QdlExpr *expr)
{
    return qdl_expr_find(
        expr, [](const QdlExpr *node) { return node->oper == QDL_EXPR_OP_SUB || node->oper == QDL_EXPR_OP_UNARY_NEG; });
}

// Of parts of a whole, the last may be a formula over all the others: it is the whole. The rest, "=100-SUM(B2:B5)", is a part.
static void leave_out_sum(Sheet *sheet, std::vector<std::optional<Range>> &parts)
{
    for (const std::optional<Range> &part : parts) {
        Range others = part.value_or(Range());
        const bool is_down = range_width(&others) == 1;
        if (!part || range_trim(sheet, &others, !is_down) || others.start == others.end)
            continue;
        const Cell *last = sheet_cell_get(sheet, others.end.col, others.end.row);
        --(is_down ? others.end.row : others.end.col);
        if (!last || !last->base.expression || subtracts(last->base.expression) ||
            range_trim(sheet, &others, !is_down) || others.start == others.end || !cell_reads_all_of(last, others))
            continue;
        for (std::optional<Range> &shorter : parts)
            if (shorter)
                (is_down ? shorter->end.row : shorter->end.col) = is_down ? others.end.row : others.end.col;
        return;
    }
}

std::vector<PlotSeries> sv_selection_to_series(const SheetView *sv, const std::vector<PlotDimension> &dimensions,
                                               size_t most_series)
{
    g_return_val_if_fail(!dimensions.empty(), std::vector<PlotSeries>());
    SeriesBuilder builder(sv->sheet, dimensions, most_series);
    std::vector<Range> ranges = selection_get_ranges(sv, true);
    g_return_val_if_fail(!ranges.empty(), builder.series);
    if (ranges.size() == 1 && range_width(&ranges[0]) > 1)
        ranges[0] = below_title(sv->sheet, ranges[0]);
    const Range &oldest = ranges.front();
    if (dimensions.back().kind == PLOT_DIMENSION_MATRIX) {
        builder.add_matrix(oldest);
        return builder.series;
    }
    const bool by_columns = goes_by_columns(sv->sheet, oldest);
    const auto cut_by_columns = [by_columns](const Range &r) { return by_columns || range_width(&r) == 1; };
    for (const Range &r : ranges) {
        const bool down = cut_by_columns(r);
        Range used = r; // whoever selects all columns, or all rows, means those that hold something
        if (down && r.end.col == SHEET_MAX_COLS - 1)
            used.end.col = std::max(r.start.col, sheet_get_extent(sv->sheet, false).end.col);
        else if (!down && r.end.row == SHEET_MAX_ROWS - 1)
            used.end.row = std::max(r.start.row, sheet_get_extent(sv->sheet, false).end.row);
        // What begins in the same row is one table: a column of texts can't tell by itself that it has a heading.
        std::vector<Range> table;
        std::ranges::copy_if(ranges, std::back_inserter(table), [&](const Range &other) {
            return cut_by_columns(other) == down &&
                   (down ? other.start.row == r.start.row : other.start.col == r.start.col);
        });
        const bool has_room = down ? r.start.row < r.end.row : r.start.col < r.end.col;
        const int headings = !has_room ? 0
                                       : std::max(ranges_heading_lines(sv->sheet, table, down, false),
                                                  int(has_names_apart(sv->sheet, used, down)));
        builder.add_range(used, down, headings, &r == &ranges.back());
    }
    if (builder.series.size() > 1 && std::ranges::none_of(builder.series.back().data, &std::optional<Range>::has_value))
        builder.series.pop_back(); // begun for a piece that didn't fit
    if (most_series == 1)          // a pie
        leave_out_sum(sv->sheet, builder.series[0].data);
    return builder.series;
}
