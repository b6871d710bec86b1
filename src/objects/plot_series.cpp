#include "objects/plot_series.h"

#include "core/format/format.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/text_series.h"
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

// A series of its own is only what is seen.
static bool is_left_out(const Sheet *sheet, const Range &line, bool is_column)
{
    const int index = is_column ? line.start.col : line.start.row;
    return !sheet_colrow_get_info(sheet, index, is_column)->is_seen() || is_blank(sheet, line);
}

// ---- What each line of the selection holds, and what it becomes

namespace
{
enum class LineKind { NAMES, TEXTS, TIMES, NUMBERING, NUMBERS, NOTHING };
using enum LineKind;

// A column or a row below its headings.
struct Line {
    Range cells;
    std::optional<CellPos> heading;
    LineKind kind = NUMBERS;
    size_t filled = 0; // cells that hold something
    bool has_dashes_alone = false;
};

enum class Use { LEFT_OUT, NAMES_POINTS, VALUES, VALUES_IF_ALONE };

using Kinds = unsigned; // a set of them
constexpr Kinds only(LineKind kind)
{
    return 1u << unsigned(kind);
}
constexpr Kinds ANY = ~0u, WORDS = only(NAMES) | only(TEXTS), COUNTS = only(TIMES) | only(NUMBERING);

// The first that fits holds. What would name the points after another line has done so is left out.
constexpr struct {
    Kinds line, next;
    Use use;
} rules[] = {
    {only(NUMBERING) | only(TEXTS), only(NAMES), Use::LEFT_OUT}, // beside names, neither their numbers nor their groups
    {COUNTS, only(NOTHING), Use::VALUES_IF_ALONE},               // days are no heights, but a chart shows something
    {WORDS | COUNTS, ANY, Use::NAMES_POINTS},
    {only(NUMBERS), ANY, Use::VALUES},
};
} // namespace

static Use use_of(const std::vector<Line> &lines, size_t i)
{
    const auto beside_names = [](const Line &line) { return line.kind == NUMBERING || line.kind == TEXTS; };
    auto next = std::find_if_not(lines.begin() + ptrdiff_t(i) + 1, lines.end(), beside_names); // "Area | Group | Name"
    if (next == lines.end() || next->kind != NAMES)
        next = lines.begin() + ptrdiff_t(i) + 1;
    const Kinds line = only(lines[i].kind), other = only(next == lines.end() ? NOTHING : next->kind);
    return std::ranges::find_if(rules, [&](const auto &r) { return r.line & line && r.next & other; })->use;
}

static bool holds_words(const Line &line)
{
    return WORDS & only(line.kind);
}

// `first` is that of the selection, or null while this is it. Only there are years, hours and 1 2 3 more than numbers: further on,
// what goes up may be results.
static Line read_line(Sheet *sheet, const Range &cells, std::optional<CellPos> heading, const Line *first)
{
    size_t numbers = 0, dates = 0, texts = 0;
    bool goes_on = true;
    double last = 0;
    std::unordered_set<std::string> different;
    Line line = {cells, heading};
    sheet_each_cell(sheet, cells, [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        if (cell_is_blank(cell))
            return;
        ++line.filled;
        if (cell->value->type == VALUE_STRING) {
            texts += !cell_is_dash(cell); // it stands in place of a number
            different.insert(value_peek_string(cell->value));
        } else if (cell_is_number(cell)) {
            const double before = std::exchange(last, value_get_as_float(cell->value));
            const bool begins = numbers == 0 || (last == 1 && before >= 4); // after the last quarter, month or week
            goes_on &= last == std::floor(last) && (begins || last == before + 1);
            ++numbers;
            dates += style_format_is_date(cell_get_format(cell));
        }
    });
    line.has_dashes_alone = line.filled > 0 && texts + numbers == 0;
    if (texts > numbers) // a reading may be "n/a"
        // Nearly each point has a name of its own. The weather comes again and again, and notes are rare.
        line.kind = 4 * different.size() > 3 * (first ? first->filled : line.filled) ? NAMES : TEXTS;
    else if (numbers > 0 && (first ? dates == numbers : range_names_times(sheet, cells)))
        line.kind = TIMES;
    else if (!first && heading && ((goes_on && numbers >= 3) || is_blank(sheet, {*heading, *heading})))
        line.kind = NUMBERING; // what stands below an empty corner is no series, but rooms or classes
    return line;
}

// ---- From lines to series

namespace
{

class SeriesBuilder {
public:
    SeriesBuilder(const std::vector<PlotDimension> &dimensions, size_t most_series)
        : dimensions(dimensions), most_series(most_series)
    {
        begin_series();
    }

    void add_matrix(const Range &r);
    void add_lines(const std::vector<Line> &lines);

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
    bool fits(Use use, bool is_last) const;
    void add_line(const Line &line, Use use, bool is_last);

    const std::vector<PlotDimension> &dimensions;
    size_t most_series;
    size_t next = 0; // the dimension that gets the next line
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

bool SeriesBuilder::fits(Use use, bool is_last) const
{
    const PlotDimension &dimension = dimensions[next];
    if (dimension.kind == PLOT_DIMENSION_LABEL)
        return use == Use::NAMES_POINTS;
    if (dimension.kind == PLOT_DIMENSION_VALUE)
        return use == Use::VALUES || (use == Use::VALUES_IF_ALONE && series.size() == 1);
    // What is selected last goes where it is needed rather than where it may.
    return dimension.priority == PLOT_DIMENSION_REQUIRED || !is_last || is_complete();
}

// Gives the line to the next dimension that can take it. Where none can, it is left out.
void SeriesBuilder::add_line(const Line &line, Use use, bool is_last)
{
    const size_t first = next;
    while (next < dimensions.size() && !fits(use, is_last)) {
        if (dimensions[next].priority == PLOT_DIMENSION_REQUIRED)
            return;
        ++next;
        pass_over();
    }
    if (next == dimensions.size()) {
        next = first;
        return;
    }
    PlotSeries &current = series.back();
    current.data[next] = line.cells;
    if (dimensions[next].kind == PLOT_DIMENSION_VALUE && !current.name)
        current.name = line.heading;
    ++next;
    pass_over();
}

void SeriesBuilder::add_lines(const std::vector<Line> &lines)
{
    for (size_t i = 0; i < lines.size() && has_room(); ++i) {
        const bool is_last = i + 1 == lines.size();
        const Use use = use_of(lines, i);
        if (use != Use::LEFT_OUT && !(most_series == 1 && lines[i].has_dashes_alone))
            add_line(lines[i], use, is_last);
    }
    if (series.size() > 1 && std::ranges::none_of(series.back().data, &std::optional<Range>::has_value))
        series.pop_back(); // begun for a line that didn't fit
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

// ---- Where the lines are

// Rows that a person has hidden count: they may be points, which stay in charts.
static int filled_lines(const Sheet *sheet, const Range &table, bool columns)
{
    int count = 0;
    for (int i = columns ? table.start.col : table.start.row; i <= (columns ? table.end.col : table.end.row); ++i)
        count += !(columns ? is_left_out(sheet, line_of(table, true, i), true)
                           : sheet_row_is_filtered(sheet, i) || is_blank(sheet, line_of(table, false, i)));
    return count;
}

// How many columns hold names or days beside the first one, as in a list: "Item | Paid on | Shop | Price".
static int further_names(Sheet *sheet, const Range &table)
{
    const Range data = {{table.start.col, table.start.row + 1}, table.end};
    const Line first = read_line(sheet, line_of(data, true, table.start.col), {}, nullptr);
    int count = 0, others = 0;
    for (int i = table.start.col + 1; i <= table.end.col; ++i) {
        const Line line = read_line(sheet, line_of(data, true, i), {}, &first);
        const bool names = line.kind == NAMES || line.kind == TIMES;
        count += names;
        others += line.filled > 0 && !names;
    }
    return others > 0 ? count : 0;
}

// Days or hours that go down, with texts above what was noted then: "Date | Tom | Eva". Those that go on to the right name the points
// themselves: "Week of | Mon | Tue".
static bool notes_go_down(Sheet *sheet, const Range &table)
{
    const Range left = {{table.start.col, table.start.row + 1}, {table.start.col, table.end.row}};
    if (table.start.row == table.end.row || !range_names_times(sheet, left))
        return false;
    int days = 0, names = 0;
    sheet_each_cell(sheet, left, [&](const Cell *cell) {
        days += cell_is_number(cell) && style_format_is_date_or_time(cell_get_format(cell)); // years are compared
    });
    bool are_texts = true;
    sheet_each_cell(sheet, line_of(table, false, table.start.row), [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        if (cell_is_blank(cell))
            return;
        are_texts &= cell->value->type == VALUE_STRING;
        if (are_texts && cell->pos.col > table.start.col)
            names += std::ranges::any_of(text_parts(value_peek_string(cell->value)), &TextPart::is_name) ? -1 : 1;
    });
    return days > 1 && are_texts && names > 0;
}

// Whether each column is a series, rather than each row: the longer side has the points. What is empty doesn't count, nor what
// can't be drawn.
static bool goes_by_columns(Sheet *sheet, const Range &table)
{
    int cols = range_width(&table), rows = range_height(&table);
    if (table.end.col < SHEET_MAX_COLS - 1 && table.end.row < SHEET_MAX_ROWS - 1 && !is_blank(sheet, table)) {
        cols = filled_lines(sheet, table, true);
        rows = filled_lines(sheet, table, false);
        if (1 < rows && rows <= cols)
            cols -= further_names(sheet, table);
    }
    if (cols != rows || cols < 2)
        return rows > cols;
    // Of a square one only names tell: on the left, and without a row of headings above.
    return holds_words(read_line(sheet, line_of(table, true, table.start.col), {}, nullptr)) &&
           !is_blank(sheet, {table.start, table.start}) && !range_has_header(sheet, &table, true, true);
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

// The columns, or rows, of a range that hold something, below their headings. In an empty range all of them will. `table` has the
// ranges that begin beside it, and itself.
static void add_lines_of(Sheet *sheet, const Range &r, bool down, int headings, const std::vector<Range> &table,
                         std::vector<Line> &lines)
{
    Range data = r;
    int &first = down ? data.start.row : data.start.col;
    const int last = down ? data.end.row : data.end.col;
    const bool has_cells = !is_blank(sheet, r);
    first += headings;
    const auto is_empty_across = [&] {
        return std::ranges::all_of(table,
                                   [&](const Range &part) { return is_blank(sheet, line_of(part, !down, first)); });
    };
    while (headings && has_cells && first < last && is_empty_across()) // names run over
        ++first;
    for (int i = down ? r.start.col : r.start.row; i <= (down ? r.end.col : r.end.row); ++i) {
        if (has_cells && is_left_out(sheet, line_of(r, down, i), down))
            continue;
        std::optional<CellPos> heading;
        if (headings)
            heading = down ? CellPos{i, r.start.row} : CellPos{r.start.col, i};
        const Line line = read_line(sheet, line_of(data, down, i), heading, lines.empty() ? nullptr : &lines.front());
        // A group is often written only beside the first of its names.
        if (line.kind == NAMES && !lines.empty() && lines.back().kind == NAMES &&
            4 * lines.back().filled <= 3 * line.filled)
            lines.back().kind = TEXTS;
        lines.push_back(line);
    }
}

// How many columns stand on the left of a table's figures, and which of them names its rows: "Nr | Name | Jan | Feb | Mar".
static std::pair<int, int> columns_beside_rows(Sheet *sheet, const Range &table)
{
    std::vector<Line> columns;
    add_lines_of(sheet, table, true, range_heading_lines(sheet, table, true), {table}, columns);
    std::optional<int> names;
    for (size_t i = 0; i + 1 < columns.size(); ++i) {
        const Use use = use_of(columns, i);
        if (use == Use::VALUES && i == 0) // what is on their left is empty
            break;
        if (use == Use::VALUES)
            return {columns[i].cells.start.col - table.start.col, names.value_or(0)};
        if (use == Use::NAMES_POINTS && !names)
            names = columns[i].cells.start.col - table.start.col;
    }
    return {0, 0};
}

static std::vector<Line> lines_of(Sheet *sheet, const std::vector<Range> &ranges, size_t most_series)
{
    std::vector<Line> lines;
    const bool by_columns = (most_series > 1 && notes_go_down(sheet, ranges.front())) || // a pie shows one day
                            goes_by_columns(sheet, ranges.front());
    const auto goes_down = [by_columns](const Range &r) { return by_columns || range_width(&r) == 1; };
    const Range extent = sheet_get_extent_of_cells(sheet);
    for (const Range &r : ranges) {
        const bool down = goes_down(r);
        Range used = r; // whoever selects all columns, or all rows, means those that hold something
        if (down && r.end.col == SHEET_MAX_COLS - 1)
            used.end.col = std::max(r.start.col, extent.end.col);
        else if (!down && r.end.row == SHEET_MAX_ROWS - 1)
            used.end.row = std::max(r.start.row, extent.end.row);
        // What begins in the same row is one table: a column of texts can't tell by itself that it has a heading.
        std::vector<Range> table;
        std::ranges::copy_if(ranges, std::back_inserter(table), [&](const Range &other) {
            return goes_down(other) == down && (down ? other.start.row == r.start.row : other.start.col == r.start.col);
        });
        const bool has_room = down ? r.start.row < r.end.row : r.start.col < r.end.col;
        int headings = has_room ? ranges_heading_lines(sheet, table, down, false) : 0;
        if (!down && ranges.size() == 1)
            if (const auto [beside, names] = columns_beside_rows(sheet, used); beside > 0 && beside >= headings) {
                used.start.col += names;
                headings = beside - names;
            }
        add_lines_of(sheet, used, down, headings, table, lines);
    }
    return lines;
}

// Names that stand, or were picked, behind the values name the points all the same: "Article no. | Item | Stock".
static void bring_names_first(std::vector<Line> &lines)
{
    const auto names = std::ranges::find_if_not(lines, [](const Line &line) { return line.kind == NUMBERS; });
    if (names != lines.end() && (names->kind == NAMES || names->kind == TIMES))
        std::rotate(lines.begin(), names, names + 1);
}

// ---- Parts of a whole

static bool subtracts(const QdlExpr *expr)
{
    return qdl_expr_find(
        expr, [](const QdlExpr *node) { return node->oper == QDL_EXPR_OP_SUB || node->oper == QDL_EXPR_OP_UNARY_NEG; });
}

// Formulas below the parts that read all of them are no parts: their total, their average. The rest, "=100-SUM(B2:B5)", is one. Nor
// are texts: a title above the parts, a note beside the total.
static Range without_totals(Sheet *sheet, const Range &line)
{
    constexpr size_t most_totals = 9;
    const bool down = range_width(&line) == 1;
    Range parts = line;
    std::optional<CellPos> first;
    sheet_each_cell(sheet, line, [&](const Cell *cell) {
        if (!first && cell_is_number(cell))
            first = cell->pos;
    });
    parts.start = first.value_or(line.start);
    for (std::vector<const Cell *> totals; !range_trim(sheet, &parts, !down) && parts.start != parts.end;) {
        if (!totals.empty() &&
            std::ranges::all_of(totals, [&](const Cell *cell) { return cell_reads_all_of(cell, parts); }))
            return parts;
        const Cell *last = sheet_cell_get(sheet, parts.end.col, parts.end.row);
        if (!cell_is_number(last)) {
            --(down ? parts.end.row : parts.end.col);
            continue;
        }
        if (totals.size() == most_totals || !last->base.expression || subtracts(last->base.expression))
            break;
        totals.push_back(last);
        --(down ? parts.end.row : parts.end.col);
    }
    return line;
}

static void leave_out_totals(Sheet *sheet, std::vector<std::optional<Range>> &data)
{
    for (const std::optional<Range> &line : data) {
        const Range parts = line ? without_totals(sheet, *line) : Range();
        if (!line || parts == *line)
            continue;
        for (std::optional<Range> &shorter : data)
            if (shorter && range_width(&parts) == 1)
                shorter->end.row = parts.end.row;
            else if (shorter)
                shorter->end.col = parts.end.col;
        return;
    }
}

std::vector<PlotSeries> sv_selection_to_series(const SheetView *sv, const std::vector<PlotDimension> &dimensions,
                                               size_t most_series)
{
    g_return_val_if_fail(!dimensions.empty(), std::vector<PlotSeries>());
    SeriesBuilder builder(dimensions, most_series);
    std::vector<Range> ranges = selection_get_ranges(sv, true);
    g_return_val_if_fail(!ranges.empty(), builder.series);
    if (ranges.size() == 1 && range_width(&ranges[0]) > 1)
        ranges[0] = below_title(sv->sheet, ranges[0]);
    if (dimensions.back().kind == PLOT_DIMENSION_MATRIX) {
        builder.add_matrix(ranges.front());
        return builder.series;
    }
    std::vector<Line> lines = lines_of(sv->sheet, ranges, most_series);
    if (dimensions.front().kind == PLOT_DIMENSION_VALUE) // nothing names the points: days are numbers like others
        for (Line &line : lines)
            line.kind = holds_words(line) ? line.kind : NUMBERS;
    else if (dimensions.front().kind == PLOT_DIMENSION_LABEL)
        bring_names_first(lines);
    builder.add_lines(lines);
    if (most_series == 1) // a pie
        leave_out_totals(sv->sheet, builder.series[0].data);
    return builder.series;
}
