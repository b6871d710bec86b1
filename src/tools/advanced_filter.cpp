/*
 * Finds the records of a table that meet the criteria, then hides the other rows in place or
 * copies the matches elsewhere. advanced_filter narrows both ranges and has find_records list the
 * matching rows. In place, that list goes straight to cmd_filter_rows; otherwise it is packed with
 * the ranges into a FilterCopy, and copy_records sizes and writes the output from it. Row numbers
 * are those of the sheet throughout, not offsets into the table.
 */
#include "tools/advanced_filter.h"

#include "core/command/cmd_filter_rows.h"
#include "core/formula/criteria.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "tools/dao.h"

#include <glib/gi18n-lib.h>

namespace
{
// The criteria are kept only because the sizing step hands them to tool_adjust together with the
// table.
struct FilterCopy {
    GlobalRange database, criteria;
    std::vector<int> rows; // of the sheet, the header first
};
} // namespace

static void write_records(AnalysisOutput *dao, const FilterCopy &copy)
{
    const auto &[sheet, range] = copy.database;
    // Gaps close up in the output: rows {0, 3, 7} of a table in columns 2 to 4 land in rows 0 to 2
    // and columns 0 to 2.
    for (size_t i = 0; i < copy.rows.size(); ++i)
        for (int col = range.start.col; col <= range.end.col; ++col)
            dao_copy_cell(dao, col - range.start.col, int(i), sheet, {col, copy.rows[i]});
}

static Outcome copy_records(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    const auto &copy = *static_cast<const FilterCopy *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Filtering to (%s)"), _("Filtered")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return tool_adjust(dao, range_width(&copy.database.range), int(copy.rows.size()),
                           {copy.database, copy.criteria});
    write_records(dao, copy);
    return Outcome::DONE;
}

// Nothing for criteria that are no good.
static std::optional<std::vector<int>> find_records(const GlobalRange &database, const GlobalRange &criteria,
                                                    bool unique_only)
{
    const OwnedValue table(value_new_cellrange_r(database.sheet, &database.range)),
        conditions(value_new_cellrange_r(criteria.sheet, &criteria.range));
    const EvalPos pos = {{0, 0}, database.sheet};
    const auto alternatives = parse_database_criteria(&pos, table.get(), conditions.get());
    if (!alternatives)
        return {};
    // The header row is skipped here, so it can't match as a record.
    const Range &r = database.range;
    return find_rows_that_match(database.sheet, r.start.col, r.start.row + 1, r.end.col, r.end.row, *alternatives,
                                unique_only);
}

AdvancedFilterResult advanced_filter(WorkbookControl *wbc, const std::shared_ptr<AnalysisOutput> &dao,
                                     GlobalRange database, GlobalRange criteria, bool unique_only)
{
    if (!range_clip_to_finite(&database.range, database.sheet))
        return FILTER_NO_RECORDS;
    if (range_is_full(&criteria.range, false)) // of whole columns, their own last condition is the end
        (void)range_trim(criteria.sheet, &criteria.range, false);
    if (!range_clip_to_finite(&criteria.range, criteria.sheet))
        return FILTER_INVALID_CRITERIA;
    Range records = database.range;
    // Without the header. The end found from this becomes the table's end, so rows below it are
    // neither searched nor passed to cmd_filter_rows.
    ++records.start.row;
    database.range.end.row = last_row_above_totals(database.sheet, records, records.start.row);
    std::optional<std::vector<int>> rows = find_records(database, criteria, unique_only);
    // No list at all means bad criteria; an empty list means good criteria that nothing meets.
    if (!rows)
        return FILTER_INVALID_CRITERIA;
    // Returning here, before either command, means that a filter without matches doesn't hide the
    // whole table.
    if (rows->empty())
        return FILTER_NO_RECORDS;
    const int header = database.range.start.row;
    if (dao->kind == DAO_IN_PLACE)
        return refused(cmd_filter_rows(wbc, database.sheet, header + 1, database.range.end.row, *rows)) ? FILTER_REFUSED
                                                                                                        : FILTER_DONE;
    // Only the copy needs the header. Added any earlier, it would defeat the test for an empty
    // list and reach cmd_filter_rows as a record.
    rows->insert(rows->begin(), header);
    const auto copy = std::make_shared<FilterCopy>(FilterCopy{database, criteria, std::move(*rows)});
    // A refusal counts only if the output wasn't done.
    if (!refused(cmd_analysis_tool(wbc, dao, copy, copy_records)) || dao->done)
        return FILTER_DONE;
    return dao->covers_input ? FILTER_OVERLAP : FILTER_REFUSED;
}
