// Workbooks with whatever a person may write come back from a file as they went, and give the same file again.

#include "core/file/open_save.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/comma_locale.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>

// Inside a formula these would be taken for a number, a cell, a truth value or an operator, or
// they hold quotes, line breaks or XML signs. They come back only if quoting and escaping both
// work.
static constexpr const char *sheet_names[] = {"R&D <x>", "it's", "1999", "A1", "x!y", "[b]", "a\"b", "=x",   "TRUE",
                                              "a,b",     "R1C1", "a\\",  "'",  "a:b", "1e5", " a",   "日本", "a\nb"};
// As contents these are plain text, though several would turn into a formula, a number or a truth
// value if they were typed in again.
static constexpr const char *texts[] = {"=1+2", "007", "TRUE", "  ", "<x> \"&#65;\"", "a\r\nb\tc", "'x", "1,5", "€"};
// 0.30000000000000004 needs all 17 digits, 5e-324 is the smallest double above zero and
// 1.7976931348623157e308 the largest finite one.
static constexpr double numbers[] = {0.1, 0.30000000000000004, 1e100, -1.5e-7, 5e-324, 1.7976931348623157e308, 1e15};
static constexpr const char *constants[] = {
    "1", "1e-7", "123456789012345678", "\"a\"\"b\"", "TRUE", "#N/A", "#\"own\"", "total", "{1;2}", "100%"};
static constexpr const char *operators[] = {"+", "-", "*", "/", "^", "&", "=", "<>", "<="};

namespace
{
// Writes formulas by their grammar.
struct Writer {
    std::mt19937 random;
    const Workbook *wb;
    std::string comma; // between arguments

    // The remainder gives the same choice with every standard library, which the standard
    // distributions don't promise. n must be above 0.
    int below(int n) { return int(random() % unsigned(n)); }
    template <class T, size_t n>
    T any(const T (&list)[n])
    {
        return list[below(int(n))];
    }

    // Direct references stay within A1:C9, where fill() puts the constants: 2 from below(3) and 8
    // from below(9) give C9.
    std::string cell()
    {
        return (below(2) ? "$" : "") + std::string(1, char('A' + below(3))) + (below(2) ? "$" : "") +
               std::to_string(1 + below(9));
    }
    std::string reference()
    {
        const std::string &sheet = wb->sheets[size_t(below(int(wb->sheets.size())))]->name_quoted;
        return (below(2) ? sheet + "!" : "") + cell() + (below(3) ? "" : ":" + cell());
    }
    // At depth 0 only kinds 0 and 1 are left, a constant or a reference, which ends the recursion.
    // Kind 4 leaves an argument empty, as in "sum(A1,,2)", and kinds 5 to 7 join two formulas, so
    // depth 3 has at most eight such ends.
    std::string formula(int depth)
    {
        const int kind = depth ? below(8) : below(2);
        if (kind < 2)
            return kind ? reference() : any(constants);
        const std::string first = formula(depth - 1);
        if (kind < 5)
            return kind == 2 ? "(" + first + ")" : kind == 3 ? "-" + first : "sum(" + first + comma + comma + "2)";
        return first + any(operators) + formula(depth - 1);
    }
};
} // namespace

// Constants in A1:C9 of each sheet, and formulas that read them further right.
static void fill(TestBook &book, Writer &writer)
{
    // A name that is drawn twice is passed over, so a book gains three sheets at most.
    for (int i = 0; i < 3; ++i)
        if (const char *name = writer.any(sheet_names); !workbook_sheet_by_name(book.wb, name))
            workbook_sheet_attach(book.wb, sheet_new(book.wb, name), nullptr);
    // The name follows the sheets, because its reference may be to any of them, and precedes the
    // formulas, which may use "total".
    ParsePos pp;
    parse_pos_init(&pp, book.wb, nullptr, 0, 0);
    expr_name_add(&pp, "total", qdl_expr_parse_str_simple(writer.reference().c_str(), &pp), nullptr, true);
    for (Sheet *sheet : book.wb->sheets)
        for (int i = 0; i < 27; ++i) {
            // Column i % 3 and row i / 3 spread 27 constants over A1:C9. The errors fall on i = 0,
            // 9 and 18, which are A1, A4 and A7; the formulas stand four columns further right, in
            // E1:G9.
            Value *constant = i % 9 == 0        ? value_new_error(nullptr, "of \"its\" own")
                              : writer.below(2) ? value_new_string(writer.any(texts))
                                                : value_new_float(writer.any(numbers));
            sheet_cell_set_value(sheet_cell_fetch(sheet, i % 3, i / 3), constant);
            sheet_cell_set_text(sheet_cell_fetch(sheet, 4 + i % 3, i / 3), ("=" + writer.formula(3)).c_str(), nullptr);
        }
    workbook_recalc_all(book.wb);
}

TEST(NativeFile, KeepsAnyWorkbook)
{
    core_start();
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "a.quadrel").c_str());
    const Ref cc = recording_context_new();
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    // Empty for seeds 0 to 19. From seed 20 on it holds the comma locale until the test ends, and
    // arguments are then parted by semicolons, since the comma belongs to the numbers.
    std::optional<CommaLocale> locale;
    for (unsigned seed = 0; seed < 40; ++seed) {
        if (seed == 20)
            locale.emplace(LC_ALL);
        TestBook book;
        Writer writer = {std::mt19937(seed), book.wb, locale ? ";" : ","};
        fill(book, writer);
        ASSERT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_get_default(), uri.c_str(), context));
        // Read now, because saving the reopened workbook below writes to the same file.
        const std::string file = folder.read("a.quadrel");
        const Ref ioc(quadrel_io_context_new(context));
        WorkbookView *again = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
        ASSERT_TRUE(again);
        EXPECT_EQ(snapshot(wb_view_workbook(again)), snapshot(book.wb)) << seed;
        EXPECT_TRUE(wb_view_save(again, context));
        EXPECT_EQ(folder.read("a.quadrel"), file) << seed;
        workbook_unref(wb_view_workbook(again));
    }
    EXPECT_TRUE(cc->errors.empty());
}
