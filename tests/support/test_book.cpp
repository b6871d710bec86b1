/*
 * Runs the core for a test program, builds workbooks from text and writes them out again as facts
 * to compare. The constructor of TestBook starts the core, makes all sheets, fills their cells,
 * attaches a view with a recording control and recalculates last. Its other methods find a cell by
 * its place and read it or type into it through a command. snapshot goes through the sheets in
 * order, and helpers append their lines to one string, so two workbooks can be compared as plain
 * text.
 */
#include "support/test_book.h"

#include "base/text.h"
#include "core/command/cmd_cell.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/io/display.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/print_info.h"
#include "core/sheet/rendered_value.h"
#include "core/start.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <gdk/gdk.h>
#include <gtest/gtest.h>

#include <sstream>

// What stands above the core enters its modules where a test's program has them.
[[gnu::weak]] void charts_enter();

// Set by core_start and cleared by core_stop, so repeating either call does nothing.
static bool core_runs;

void core_start()
{
    if (!core_runs) {
        // A weak function that no linked object defines has a null address, so this test tells
        // whether the program contains the charts. They enter before the core is initialised.
        if (charts_enter)
            charts_enter();
        // Without a display there is no screen to take a font context from; null is given then, so
        // tests can run on a machine with no desktop.
        core_display.font_context = [] { return gdk_screen_get_default() ? gdk_pango_context_get() : nullptr; };
        qdl_common_init(false);
    }
    core_runs = true;
}

void core_stop()
{
    if (!core_runs)
        return;
    core_runs = false;
    // From here on a warning or critical message aborts the process, so whatever the shutdown
    // reports in that way fails the run. It has to be set before qdl_shutdown.
    g_log_set_always_fatal(GLogLevelFlags(G_LOG_LEVEL_CRITICAL | G_LOG_LEVEL_WARNING | G_LOG_FATAL_MASK));
    qdl_shutdown();
}

TestBook::TestBook(const char *text)
{
    core_start();
    wb = workbook_new();
    // The sheets come first: cells may refer to sheets that stand below them.
    const auto heads_sheet = [](const std::string &line) {
        // The brackets must be the very first and last characters, with a name between them: "[]"
        // and "[Data] " are ordinary cells.
        return line.size() > 2 && line.front() == '[' && line.back() == ']';
    };
    std::istringstream heads(text);
    for (std::string line; std::getline(heads, line);)
        if (heads_sheet(line))
            workbook_sheet_attach(wb, sheet_new(wb, line.substr(1, line.size() - 2).c_str()), nullptr);
    // Text without any head still needs a sheet for its cells.
    if (wb->sheets.empty())
        workbook_sheet_add(wb, nullptr, false);

    // The second pass meets the heads in the order in which the first one attached the sheets, so
    // counting is enough to pair them. Lines above the first head go to the first sheet.
    size_t next_sheet = 0;
    Sheet *current = wb->sheets.front();
    int row = 0;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line); ++row) {
        if (heads_sheet(line)) {
            current = wb->sheets[next_sheet++];
            // The loop's increment follows the continue and makes this 0 for the line below the
            // head.
            row = -1;
            continue;
        }
        std::istringstream cells(line);
        int col = 0;
        for (std::string cell; std::getline(cells, cell, '|'); ++col) {
            // Only spaces are trimmed. A blank piece makes no cell but still counts as a column:
            // "1 | | 3" fills A1 and C1. Likewise an empty line skips a row.
            const size_t first = cell.find_first_not_of(' '), last = cell.find_last_not_of(' ');
            if (first != std::string::npos)
                sheet_cell_set_text(sheet_cell_fetch(current, col, row), cell.substr(first, last - first + 1).c_str(),
                                    nullptr);
        }
    }
    wbv = workbook_view_new(wb);
    wbc = recording_control_new();
    wb_view_attach_control(wbv, wbc);
    // Comes after all cells are in, since a formula may refer to cells further down or on later
    // sheets.
    workbook_recalc(wb);
}

TestBook::~TestBook()
{
    workbook_unref(wb);
}

Sheet *TestBook::sheet(const char *name) const
{
    return name ? workbook_sheet_by_name(wb, name) : wb->sheets.front();
}

// "Data!B2" or "B2"
static std::pair<Sheet *, CellPos> find(const TestBook &book, const char *place)
{
    // Splits at the first "!": "Data!B2" gives the sheet "Data" and the cell B2. Without the mark
    // the first sheet is meant.
    const char *mark = strchr(place, '!');
    Sheet *sheet = mark ? book.sheet(std::string(place, mark).c_str()) : book.sheet();
    CellPos pos = {};
    // An ASSERT can't be used in a function that returns a value. A bad place is recorded as a
    // failure, with its text, and the test goes on.
    EXPECT_TRUE(sheet && cellpos_parse(mark ? mark + 1 : place, &pos, true)) << place;
    return {sheet, pos};
}

Cell *TestBook::cell(const char *place) const
{
    const auto [sheet, pos] = find(*this, place);
    return sheet_cell_get(sheet, pos.col, pos.row);
}

void TestBook::type(const char *place, const char *text)
{
    // The command's result is dropped, so a refusal doesn't show here; a test has to look at the
    // cell or the control.
    const auto [sheet, pos] = find(*this, place);
    (void)cmd_set_text(wbc, sheet, &pos, text, nullptr);
}

// For the book "1 | 2 | =A1+B1" this gives "3" at C1, where entered() gives "=A1+B1".
std::string TestBook::value(const char *place) const
{
    const Cell *found = cell(place);
    return found ? value_peek_string(found->value) : "";
}

std::string TestBook::entered(const char *place) const
{
    const Cell *found = cell(place);
    return found ? cell_get_entered_text(found) : "";
}

void TestBook::keep_in(const std::string &file)
{
    const std::string uri = ov_filename_to_uri(file.c_str()).value();
    workbook_set_uri(wb, uri.c_str());
    // Read from the file as it is at this moment, which is why the file has to exist already.
    wb->file_stamp = ov_file_stamp(uri.c_str());
    workbook_set_dirty(wb, false);
}

// Columns or rows that differ from the default.
static void add_sizes(std::string &facts, const Sheet *sheet, bool is_cols)
{
    const ColRowCollection &infos = is_cols ? sheet->cols : sheet->rows;
    // The default size is a fact of its own; the lines after it name only what departs from it.
    facts += text_printf("%s!%s %g pt\n", sheet->name_unquoted.c_str(), is_cols ? "columns" : "rows",
                         infos.default_info.size_pts);
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        if (!colrow_equal(cri, &infos.default_info))
            facts += text_printf("%s!%s %g pt%s%s%s%s level %u%s\n", sheet->name_unquoted.c_str(),
                                 is_cols ? col_name(cri->pos) : row_name(cri->pos), cri->size_pts,
                                 cri->hard_size ? " fixed" : "", cri->hidden ? " hidden" : "",
                                 cri->in_filter ? " in filter" : "", cri->filtered ? " filtered" : "",
                                 unsigned(cri->outline_level), cri->is_collapsed ? " collapsed" : "");
        // False lets the walk go on to the next column or row.
        return false;
    });
}

// What a style has that the sheet's standard one hasn't.
static std::string looks(const QdlStyle *style, const QdlStyle *standard)
{
    const OwnedStyle common(mstyle_copy(standard)), own(mstyle_new());
    // Marks as conflicts the elements in which the style differs from the copied standard. The
    // loop then moves just these into an otherwise empty style, so the text names differences
    // only.
    mstyle_compare(common.get(), style);
    for (int t = MSTYLE_COLOR_BACK; t < MSTYLE_ELEMENT_MAX; ++t)
        if (mstyle_is_element_conflict(common.get(), MStyleElementType(t)))
            mstyle_replace_element(style, own.get(), MStyleElementType(t));
    // Drops the heading that mstyle_to_string puts in front. Newlines and all dots are then
    // removed and tabs become spaces, so that the look fits on the one line of its fact.
    std::string text = mstyle_to_string(own.get()).substr(strlen("Elements :"));
    std::erase(text, '\n');
    std::erase(text, '.');
    std::replace(text.begin(), text.end(), '\t', ' ');
    return text;
}

// The styles of cells, column by column; neighbours that look the same are one fact. How the sheet stores them doesn't
// show.
static void add_styles(std::string &facts, const Sheet *sheet)
{
    const OwnedStyle standard(sheet_style_default(sheet));
    using Run = std::pair<int, const QdlStyle *>; // from this row on
    // The runs shared by the columns from first_col up to the current one; they are written once a
    // column differs.
    std::vector<Run> last;
    int first_col = 0;
    // Goes one past the last column on purpose: a group is written only when the next column
    // differs, and this extra one, where no styles are found, brings out the final group.
    for (int col = 0; col <= SHEET_MAX_COLS; ++col) {
        std::vector<Run> runs;
        const Range whole = {{col, 0}, {col, SHEET_MAX_ROWS - 1}};
        sheet_style_each_piece(sheet, &whole, [&](const QdlStyle *style, const Range &piece) {
            // Pieces that follow each other with the same style object become one run, so a split
            // in storage leaves no trace.
            if (runs.empty() || runs.back().second != style)
                runs.push_back({piece.start.row, style});
        });
        if (runs == last)
            continue;
        for (size_t i = 0; i < last.size(); ++i)
            if (last[i].second != standard.get()) {
                // A run ends where the next begins, the last one at the bottom of the sheet. If
                // columns B and C both have the standard style from row index 0, bold from 4 and
                // the standard again from 9, the fact written on reaching D is for B5:C9.
                const int end = i + 1 < last.size() ? last[i + 1].first : SHEET_MAX_ROWS;
                const Range r = {{first_col, last[i].first}, {col - 1, end - 1}};
                facts += sheet->name_unquoted + "!" + range_name(&r) + looks(last[i].second, standard.get()) + "\n";
            }
        last = std::move(runs);
        first_col = col;
    }
}

// What floats over the cells, the topmost first.
static void add_objects(std::string &facts, const Sheet *sheet)
{
    for (const SheetObject *so : sheet->sheet_objects) {
        // The fields of a filter are sheet objects too; add_filters writes them, so they would
        // appear twice.
        if (object_is_a(so, qdl_filter_field_get_type()))
            continue;
        const SheetObjectAnchor *anchor = sheet_object_get_anchor(so);
        facts += text_printf("%s %s over %s from %g %g to %g %g", sheet->name_unquoted.c_str(), G_OBJECT_TYPE_NAME(so),
                             range_name(&anchor->cell_bound), anchor->offset[0], anchor->offset[1], anchor->offset[2],
                             anchor->offset[3]);
        if (IS_CELL_COMMENT(so)) {
            const auto *comment = static_cast<const QdlComment *>(so);
            facts += " " + comment->author.value_or("nobody") + ": " + comment->text.value_or("");
        }
        facts += "\n";
    }
}

static void add_filters(std::string &facts, const Sheet *sheet)
{
    for (const QdlFilter *filter : sheet->filters) {
        facts += sheet->name_unquoted + " filters " + range_name(&filter->r) + ":";
        for (const Ref<QdlFilterField> &field : filter->fields) {
            facts += std::string(" ") + range_name(sheet_object_get_range(field.get()));
            // A field without a condition shows only its range. Of a condition, the first operator
            // and value are written.
            if (const QdlFilterCondition *cond = field->cond.get())
                facts += text_printf(" (%d %s)", cond->op[0], value_peek_string(cond->value[0].get()));
        }
        facts += "\n";
    }
}

static void add_names(std::string &facts, const char *scope, const QdlNamedExprCollection *names, Workbook *wb)
{
    ParsePos pp;
    // Expressions are written as seen from A1 with no sheet set, so the same name reads the same
    // in each snapshot.
    parse_pos_init(&pp, wb, nullptr, 0, 0);
    std::vector<std::string> lines;
    // A sheet or workbook may have no collection of names at all, which gives no lines.
    if (names)
        for (const auto &[name, nexpr] : names->names)
            lines.push_back(std::string(scope) + " name " + name + " " +
                            expr_name_as_string(nexpr, &pp, qdl_expr_conventions_default) + "\n");
    // Sorting the finished lines keeps the order of the container out of the snapshot.
    std::sort(lines.begin(), lines.end());
    for (const std::string &line : lines)
        facts += line;
}

// The settings of a sheet.
static void add_settings(std::string &facts, const Sheet *sheet)
{
    // Only the red part of a colour is compared; -1 stands for no colour set, which differs from a
    // red part of 0.
    const auto red = [](const OwnedColor &color) { return color ? color->color.red : -1; };
    // The zoom is stored as a factor: 1.5 is written as 150%.
    facts += text_printf("sheet %s at %g%%%s%s tab %d %d, %zu scenarios\n", sheet->name_unquoted.c_str(),
                         sheet->last_zoom_factor_used * 100, sheet->is_protected ? " protected" : "",
                         sheet->visibility ? "" : " hidden", red(sheet->tab_color), red(sheet->tab_text_color),
                         sheet->scenarios.size());
    const PrintInformation *pi = sheet->print_info.get();
    facts += text_printf("%s prints at %g%%, orientation %d, %g pt from the top, under %s|%s|%s\n",
                         sheet->name_unquoted.c_str(), pi->scaling.percentage.x, int(pi->orientation),
                         pi->margins.top.points, pi->header.left_format.c_str(), pi->header.middle_format.c_str(),
                         pi->header.right_format.c_str());
}

std::string snapshot(const Workbook *wb)
{
    std::string facts;
    for (const SummaryItem *item : summary_info_as_list(wb->summary_info.get()))
        facts += "summary " + summary_item_as_text(item) + "\n";
    for (const Sheet *sheet : wb->sheets) {
        const std::string name = sheet->name_unquoted;
        add_settings(facts, sheet);
        sheet_look_at_cells(sheet, whole_sheet, [&](const Cell *cell) {
            // A blank cell without a formula looks the same as a missing one and is left out. A
            // formula whose value is empty stays in.
            if (!cell_has_expr(cell) && cell->value->type == VALUE_EMPTY)
                return;
            // The number of the value's type comes before its text, so the number 3 and the text
            // "3" give different facts.
            facts += name + "!" + cell_name(cell) + " " + cell_get_entered_text(cell) + " -> " +
                     std::to_string(cell->value->type) + " " + value_peek_string(cell->value) + "\n";
        });
        add_styles(facts, sheet);
        add_sizes(facts, sheet, true);
        add_sizes(facts, sheet, false);
        for (const Range &merged : sheet_merge_get_all(sheet))
            facts += name + " merges " + range_name(&merged) + "\n";
        add_objects(facts, sheet);
        add_filters(facts, sheet);
        add_names(facts, name.c_str(), sheet->names, const_cast<Workbook *>(wb));
    }
    // Names that belong to the workbook come after all sheets. The cast is there because the parse
    // position takes a workbook that isn't const.
    add_names(facts, "workbook", wb->names, const_cast<Workbook *>(wb));
    return facts;
}
