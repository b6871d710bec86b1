// Two workbooks that read each other, each with an undo list of its own.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/print.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"
#include "support/every_command.h"
#include "support/scratch_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>

// Checks that formulas, names and rules which read another workbook or sheet keep meaning the same
// cells while both sides are changed, undone and redone. A randomised test drives two linked
// workbooks and compares them with one workbook of two sheets that replays just the steps still in
// effect. Another crosses a list of commands with changes in the other workbook, and the remaining
// tests pin down single situations such as deleted sheets, names, the clipboard and closed
// workbooks. The order of undo calls matters throughout, because the two sides have separate undo
// lists.
static std::string place_name(const CellPos &pos)
{
    return cellpos_as_string(&pos);
}

namespace
{
// What a person does in one of the two workbooks.
struct Step {
    // The order counts: is_other_sum() takes INSERT_CELLS to CUT as one span, the test treats all
    // from TYPE on as typing and all from TYPE_LINK on as reading numbers, and TYPE_SUM has to
    // stay last because the random choice runs up to it.
    enum Kind {
        INSERT_ROWS,
        DELETE_ROWS,
        INSERT_COLS,
        DELETE_COLS,
        INSERT_CELLS,
        DELETE_CELLS,
        CUT,
        TYPE,
        TYPE_NAME,
        TYPE_LINK,
        TYPE_SUM
    } kind;
    int book;
    // Row steps use only the rows of it and column steps only the columns; typing goes to its
    // start.
    Range range;
    CellPos to; // where cells are moved
    int to_book;
    int reads;         // the workbook to whose cells a formula is typed
    // Cells are named by their contents and not by position, so that a replay with fewer steps
    // before it still reads the same cells although they stand elsewhere.
    int first, second; // the numbers that they hold, wherever they are
    int own;           // the same in the workbook of the formula
    int id;

    // Only a cut can have a to_book other than book, so it alone can concern both workbooks.
    bool concerns(int which) const { return book == which || to_book == which; }
    // A step that concerns both workbooks is copied into two redo lists, and the id tells that the
    // copies are one step.
    bool operator==(const Step &other) const { return id == other.id; }
};

// The two workbooks, or one with two sheets.
class Books {
public:
    explicit Books(bool is_one) : is_one(is_one)
    {
        if (is_one)
            books.push_back(std::make_unique<TestBook>("[P]\n[O]"));
        else
            for (int i = 0; i < 2; ++i)
                books.push_back(std::make_unique<TestBook>());
        // The numbers fill A1:C4 row by row. With i = 7 the place is column 1, row 2, which is B3,
        // and it holds 107 in the first and 207 in the second.
        for (int book = 0; book < 2; ++book)
            for (int i = 0; i < 12; ++i)
                type(book, {i % 3, i / 3}, std::to_string(number(book, i)));
        for (int book = 0; book < 2; ++book) { // each has a name for a cell of the other one
            // Column 1, row 2 is B3 of the other sheet, as an absolute reference, so the name
            // means the same cell wherever it is used.
            const CellRef far = {sheet(1 - book), 1, 2, false, false};
            const ParsePos scope = {{0, 0}, nullptr, sheet(book)->workbook};
            expr_name_add(&scope, name(book), qdl_expr_new_cellref(&far), nullptr, true);
        }
        // The numbers were typed through commands. Forgetting those makes the undo list begin with
        // the first step of the test.
        for (const auto &book : books)
            workbook_forget_commands(book->wb, true);
    }
    // The names have to differ, since with one workbook both are defined in the same scope.
    static const char *name(int book) { return book ? "near" : "far"; }
    static int number(int book, int i) { return 100 * (book + 1) + i; }

    // With one workbook, book picks the sheet: 0 is P and 1 is O. With two it picks the workbook,
    // and both then have a Sheet1.
    Sheet *sheet(int book) const { return is_one ? books[0]->wb->sheets[size_t(book)] : books[size_t(book)]->sheet(); }
    RecordingControl *control(int book) const { return books[is_one ? 0 : size_t(book)]->wbc; }
    void type(int book, const CellPos &pos, const std::string &text) const
    {
        (void)cmd_set_text(control(book), sheet(book), &pos, text.c_str(), nullptr);
    }
    std::optional<CellPos> find(int book, int wanted) const
    {
        for (int col = 0; col < SIZE; ++col)
            for (int row = 0; row < SIZE; ++row)
                if (const Cell *cell = sheet_cell_get(sheet(book), col, row);
                    cell && !cell_has_expr(cell) && cell->value->type == VALUE_INTEGER && cell->value->v_int == wanted)
                    return CellPos{col, row};
        return {};
    }
    // False when it can't be done.
    bool run(const Step &step) const
    {
        RecordingControl *wbc = control(step.book);
        Sheet *own = sheet(step.book);
        const auto &[start, end] = step.range;
        // The places are looked up before the step runs, as the cells stand at this moment, and
        // not taken from when the step was first made.
        const auto first = find(step.reads, step.first), second = find(step.reads, step.second),
                   beside = find(step.book, step.own);
        std::string prefix;
        // A formula that reads its own sheet needs no prefix. Otherwise the prefix is a sheet name
        // in the one workbook, and the workbook with its sheet in the two.
        if (step.reads != step.book)
            prefix += is_one ? (step.reads ? "O!" : "P!")
                             : "[" + std::string(workbook_get_uri(sheet(step.reads)->workbook)) + "]Sheet1!";
        switch (step.kind) {
        case Step::INSERT_ROWS:
            return !refused(cmd_insert_rows(wbc, own, start.row, end.row - start.row + 1));
        case Step::DELETE_ROWS:
            return !refused(cmd_delete_rows(wbc, own, start.row, end.row - start.row + 1));
        case Step::INSERT_COLS:
            return !refused(cmd_insert_cols(wbc, own, start.col, end.col - start.col + 1));
        case Step::DELETE_COLS:
            return !refused(cmd_delete_cols(wbc, own, start.col, end.col - start.col + 1));
        case Step::INSERT_CELLS:
            // The cells of these columns move down by one from the start row on, so only the width
            // of the range matters here.
            return !refused(cmd_shift_cols(wbc, own, start.col, end.col, start.row, 1));
        case Step::DELETE_CELLS:
            // The cells from the row below move up by one, over those of the start row. With a
            // start row of 2, row 3 lands on row 2.
            return !refused(cmd_shift_cols(wbc, own, start.col, end.col, start.row + 1, -1));
        case Step::CUT: {
            // The offsets are the way from the old start to the new one: from column 1, row 1 to
            // column 3, row 0 they are 2 and -1.
            const QdlExprRelocateInfo move = {.origin = step.range,
                                              .origin_sheet = own,
                                              .target_sheet = sheet(step.to_book),
                                              .col_offset = step.to.col - start.col,
                                              .row_offset = step.to.row - start.row};
            // The command goes to the control of the workbook that is cut from, even when the
            // target sheet belongs to the other one.
            return !refused(cmd_paste_cut(wbc, &move, false, nullptr));
        }
        case Step::TYPE_NAME:
            type(step.book, start, "=" + std::string(name(step.book)) + "*2");
            return true;
        case Step::TYPE:
            type(step.book, start, "text");
            return true;
        case Step::TYPE_LINK: // to a cell that isn't there now, when this is a redo
            // The two cells are treated differently. Without the one beside it the step fails,
            // while a missing linked cell is typed as #REF!, which is what the link shows in the
            // two workbooks by then.
            if (!beside)
                return false;
            type(step.book, start, "=" + (first ? prefix + place_name(*first) : "#REF!") + "+" + place_name(*beside));
            return true;
        case Step::TYPE_SUM: {
            if (!first || !second)
                return false;
            // The cells may have been moved past each other, so the corners are put in order
            // before the range is written.
            Range read = {*first, *second};
            type(step.book, start, "=SUM(" + prefix + std::string(range_name(range_normalize(&read))) + ")");
            return true;
        }
        }
        return false;
    }
    // Every cell with its formula, as one workbook would write it.
    std::string contents() const
    {
        std::string text;
        for (int book = 0; book < 2; ++book)
            for (int row = 0; row < SIZE; ++row)
                for (int col = 0; col < SIZE; ++col) {
                    const CellPos pos = {col, row};
                    const std::string place = std::string(is_one ? (book ? "O!" : "P!") : "") + place_name(pos);
                    const TestBook &holder = *books[is_one ? 0 : size_t(book)];
                    std::string entered = holder.entered(place.c_str());
                    // Replaces until nothing is found, so the new text must not contain the old
                    // one, or this would not end.
                    const auto rename = [&](const std::string &from, const char *to) {
                        for (size_t at; (at = entered.find(from)) != std::string::npos;)
                            entered.replace(at, from.size(), to);
                    };
                    // This has to come before the bare sheet name is replaced. Otherwise
                    // "[...]Sheet1!" would lose its "Sheet1!" first, and the sheet of the other
                    // workbook would be taken for the own one.
                    for (int other = 0; other < 2 && !is_one; ++other)
                        rename("[" + std::string(workbook_get_uri(books[size_t(other)]->wb)) + "]Sheet1!",
                               other ? "O!" : "P!");
                    rename("Sheet1!", book ? "O!" : "P!");
                    // A name that was used in cells which moved away says where it is from.
                    for (const char *scope : {"O!", "P!"})
                        for (int other = 0; other < 2; ++other)
                            rename(std::string(scope) + name(other), name(other));
                    // What is left of a workbook's name in brackets stands before something other
                    // than Sheet1, and the single workbook writes no such prefix.
                    for (const auto &other : books)
                        rename("[" + std::string(workbook_get_uri(other->wb)) + "]", "");
                    if (!entered.empty())
                        text += std::string(book ? "O!" : "P!") + place_name(pos) + " " + entered + " -> " +
                                holder.value(place.c_str()) + "\n";
                }
        return text;
    }

    // Steps start within five columns and six rows, so there is room for cells to be pushed along.
    // Beyond the square nothing is compared, and find() takes a number there as gone.
    static constexpr int SIZE = 14;

private:
    bool is_one;
    std::vector<std::unique_ptr<TestBook>> books;
};
} // namespace

// A range between cells that were moved is another one than that between the same cells before.
static bool is_other_sum(const std::vector<Step> &history, const Step &step)
{
    // A sum concerns only the workbook that holds it, so a cut in the workbook it reads can be
    // undone afterwards. The replay would then type the range between the two cells at their old
    // places, while the real sum has followed its range. Whole rows and columns don't part cells
    // in this way and are allowed.
    return step.kind == Step::TYPE_SUM && std::ranges::any_of(history, [&](const Step &earlier) {
               return earlier.kind >= Step::INSERT_CELLS && earlier.kind <= Step::CUT && earlier.concerns(step.reads);
           });
}

// Whatever is done, undone and redone on either side, in any order: both workbooks hold what one with two sheets holds in which
// only those steps were done that weren't undone.
TEST(Links, MeanTheSameCellsThroughAnyHistory)
{
    for (unsigned seed = 0; seed < 60; ++seed) {
        // The seed fixes the whole history, so the seed in a failure message is enough to run it
        // again.
        std::mt19937 random(seed);
        const auto below = [&](int n) { return int(random() % unsigned(n)); };
        const Books two(false);
        // At the back of undone stands the step that is redone next. A cut between the workbooks
        // is in both lists.
        std::vector<Step> history, undone[2]; // what is in effect, and what can be redone
        // A new step makes the redo list of its workbook void. A shared step in it can't be redone
        // in the other workbook either, nor can those that stand before it there, as they would
        // come after it. From 7, 5, 3 with 5 shared, 7 and 5 go and 3 stays.
        const auto forget_redo = [&](int book) {
            for (const Step &step : std::exchange(undone[book], {}))
                if (const auto shared = std::ranges::find(undone[1 - book], step); shared != undone[1 - book].end())
                    undone[1 - book].erase(undone[1 - book].begin(), shared + 1);
        };
        std::string told;
        for (int i = 0; i < 30; ++i) {
            // The first eight steps only type links and sums, so that there is something to
            // follow. After that three choices in ten undo, two redo and five do something new.
            const int book = below(2), choice = i < 8 ? 5 : below(10);
            if (choice < 3) {
                const auto latest_of = [&](int which) {
                    return std::find_if(history.rbegin(), history.rend(),
                                        [&](const Step &step) { return step.concerns(which); });
                };
                const auto latest = latest_of(book);
                // A cut between the workbooks can be taken back only while it is the latest step
                // in both. If something else was done since on either side, this turn is passed
                // over.
                if (latest == history.rend() || latest_of(latest->book) != latest ||
                    latest_of(latest->to_book) != latest)
                    continue;
                command_undo(two.control(book));
                for (int which = 0; which < 2; ++which)
                    if (latest->concerns(which))
                        undone[which].push_back(*latest);
                told += "undo " + std::to_string(latest->id) + "\n";
                // The base of a reverse iterator points one past its element, so it takes the next
                // one's base to erase the step itself.
                history.erase(std::next(latest).base());
            } else if (choice < 5) {
                if (undone[book].empty())
                    continue;
                const Step step = undone[book].back();
                // The replay would type this sum anew between cells that have moved singly, so the
                // comparison ends for this seed.
                if (is_other_sum(history, step))
                    break;
                // A shared step has to be next in both lists. They can't be empty here, because
                // forget_redo() takes such a step out of both or neither.
                if (!(undone[step.book].back() == step && undone[step.to_book].back() == step))
                    continue;
                command_redo(two.control(book));
                for (std::vector<Step> &steps : undone)
                    if (!steps.empty() && steps.back() == step)
                        steps.pop_back();
                // A redone step goes to the end, whatever its id, since the replay follows the
                // order in which steps took effect.
                history.push_back(step);
                told += "redo " + std::to_string(step.id) + "\n";
            } else {
                const CellPos start = {below(5), below(6)};
                // Ranges are one or two cells wide and high, and four formulas in five read the
                // other workbook.
                Step step = {Step::Kind(i < 8 ? Step::TYPE_LINK + below(2) : below(Step::TYPE_SUM + 1)),
                             book,
                             {start, {start.col + below(2), start.row + below(2)}},
                             {below(5), below(6)},
                             book,
                             below(5) ? 1 - book : book};
                step.id = i;
                if (step.kind == Step::CUT && below(3) == 0)
                    step.to_book = 1 - book;
                if (step.kind >= Step::TYPE) { // over no number
                    // The typed formulas look for their cells by these numbers, so typing leaves
                    // them alone; only deletions and moves may take them away.
                    const Cell *cell = sheet_cell_get(two.sheet(book), start.col, start.row);
                    if (cell && cell->value && cell->value->type == VALUE_INTEGER && !cell_has_expr(cell))
                        continue;
                }
                // Both numbers come from the workbook that is read, and they may be the same one,
                // which gives a sum of a single cell.
                step.first = Books::number(step.reads, below(12));
                step.second = Books::number(step.reads, below(12));
                step.own = Books::number(book, below(12));
                if (step.kind >= Step::TYPE_LINK && !(two.find(step.reads, step.first) &&
                                                      two.find(step.reads, step.second) && two.find(book, step.own)))
                    continue;
                if (is_other_sum(history, step))
                    continue;
                // What is refused goes into no history, and it leaves the redo lists as they are.
                if (!two.run(step))
                    continue;
                history.push_back(step);
                // Both sides of a cut lose what they could redo. For other steps the second call
                // finds the list empty already.
                forget_redo(step.book);
                forget_redo(step.to_book);
                told += std::to_string(i) + ": in " + std::to_string(book) + " kind " + std::to_string(step.kind) +
                        " " + std::string(range_name(&step.range)) + " to " + std::to_string(step.to_book) +
                        place_name(step.to) + " reads " + std::to_string(step.first) + "," +
                        std::to_string(step.second) + " and " + std::to_string(step.own) + "\n";
                // New steps aren't compared at once; the comparison below comes only after an undo
                // or a redo.
                continue;
            }
            // The replay starts from a fresh workbook every time, so an undone step can leave no
            // trace in what is expected.
            const Books one(true);
            if (!std::ranges::all_of(history, [&](const Step &step) { return one.run(step); }))
                break; // cells had gone when a formula was redone that reads them
            ASSERT_EQ(two.contents(), one.contents()) << "seed " << seed << "\n" << told;
        }
    }
}

static std::string link_to(const TestBook &book, const char *rest)
{
    // There is no "=" in front, so the result fits inside a SUM as well as into the parser, which
    // takes bare expressions.
    return "[" + std::string(workbook_get_uri(book.wb)) + "]" + rest;
}

namespace
{
// The second one has links to the first.
struct LinkedBooks {
    TestBook prices, orders;

    LinkedBooks() : prices(command_contents), orders(command_contents)
    {
        fill_for_commands(prices);
        fill_for_commands(orders);
        // These three cells read the cell at their own place in prices, and B3 reads a whole
        // block, so a change there can hit a single cell as well as the inside or the edge of a
        // range.
        for (const char *place : {"A2", "C6", "A7"})
            type(place, place);
        type("B3", "A1:C3");
        for (const TestBook *book : {&prices, &orders})
            workbook_recalc(book->wb);
    }
    void type(const char *place, const std::string &read) const
    {
        const CellPos pos = area(place).start;
        // The text is set in the cell itself and not by a command, which leaves the undo list
        // alone. The test relies on that when it takes an empty list to mean that a command was
        // refused.
        sheet_cell_set_text(sheet_cell_fetch(orders.sheet(), pos.col, pos.row),
                            ("=SUM(" + link_to(prices, ("Data!" + read + ")").c_str())).c_str(), nullptr);
    }
    TestBook &book(bool is_orders) { return is_orders ? orders : prices; }

    // What both hold, which is what they would hold if all were calculated anew.
    std::string state() const
    {
        // Workbooks have different URIs, so these are replaced by fixed names. Without that the
        // states of two pairs could never be equal.
        const auto look = [&] {
            std::string all = snapshot(prices.wb) + "\n----\n" + snapshot(orders.wb);
            for (const auto &[uri, name] :
                 {std::pair(workbook_get_uri(prices.wb), "prices"), {workbook_get_uri(orders.wb), "orders"}})
                for (size_t at; (at = all.find(uri)) != std::string::npos;)
                    all.replace(at, strlen(uri), name);
            return all;
        };
        const std::string shown = look();
        // Calculating everything again must change nothing; a difference means that a result was
        // left stale by the steps before. The text from before the calculation is returned.
        workbook_recalc_all(prices.wb);
        workbook_recalc_all(orders.wb);
        EXPECT_EQ(look(), shown);
        return shown;
    }
};
} // namespace

// Whatever is done in one workbook, and whatever moves in the other one: an undo leaves what the other one did, and a redo brings
// the rest back.
TEST(Links, ComeBackWithEveryCommand)
{
    const struct {
        const char *what;
        void (*run)(TestBook &book);
    } changes[] = {
        {"insert a row", [](TestBook &book) { (void)cmd_insert_rows(book.wbc, book.sheet(), 1, 1); }},
        {"delete a row", [](TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 1, 1); }},
        {"insert cells", [](TestBook &book) { (void)cmd_shift_cols(book.wbc, book.sheet(), 0, 2, 1, 1); }},
        {"delete cells", [](TestBook &book) { (void)cmd_shift_cols(book.wbc, book.sheet(), 0, 2, 2, -1); }},
        {"cut",
         [](TestBook &book) {
             // Two cells that the other workbook reads, singly and as part of A1:C3, move out of
             // the block.
             cut(book, "A1:A2");
             paste(book, "F8");
         }},
        {"delete the sheet",
         [](TestBook &book) {
             if (book.wb->sheets.size() == 1)
                 return; // the last one stays
             SheetReorganisation change;
             change.sheets.push_back({.place = 0, .is_deleted = true});
             (void)cmd_reorganize_sheets(book.wbc, std::move(change));
         }},
        {"rename the sheet", [](TestBook &book) { (void)cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "Facts"); }},
    };
    std::mt19937 random(1);
    for (const bool in_orders : {true, false})
        for (const EveryCommand &command : every_command()) {
            std::vector<size_t> others;
            std::string told =
                std::string(command.what) + " in " + (in_orders ? "orders" : "prices") + "; in the other one";
            for (int i = 0; i < 3; ++i) {
                others.push_back(random() % std::size(changes));
                told += std::string(", ") + changes[others.back()].what;
            }
            SCOPED_TRACE(told);
            // The second pair gets the three changes but not the command, so it shows what has to
            // remain once the command is undone.
            LinkedBooks books, without;
            TestBook &here = books.book(in_orders), &there = books.book(!in_orders);
            for (const size_t change : others)
                changes[change].run(without.book(!in_orders));
            // One change comes before the command and two after it, so the command meets a
            // workbook that has changed already and its undo one that has changed since.
            changes[others[0]].run(there);
            command.run(here);
            // Nothing else was done here through commands, so an empty list means that this one
            // had no effect to undo.
            if (here.wb->undo_commands.empty())
                continue; // it is refused here
            const std::string done = books.state();
            // Counting the new entries tells how many undos the two changes need, as one of them
            // may do nothing, like deleting the last sheet.
            const size_t before = there.wb->undo_commands.size();
            for (const size_t change : {others[1], others[2]})
                changes[change].run(there);
            const size_t since = there.wb->undo_commands.size() - before; // cells may have gone
            const std::string both = books.state();

            command_undo(here.wbc);
            EXPECT_EQ(books.state(), without.state());
            command_redo(here.wbc);
            EXPECT_EQ(books.state(), both);
            for (size_t i = 0; i < since; ++i)
                command_undo(there.wbc);
            EXPECT_EQ(books.state(), done);
            // Now both sides are undone and redone crosswise: the command goes first, the changes
            // come back without it, and it is redone on top of them.
            command_undo(here.wbc);
            for (size_t i = 0; i < since; ++i)
                command_redo(there.wbc);
            command_redo(here.wbc);
            EXPECT_EQ(books.state(), both);
        }
}

TEST(Links, ComeBackWithTheirSheet)
{
    TestBook prices("[List]\n5\n[Notes]"), orders("7");
    orders.type("B1", ("=" + link_to(prices, "List!A1")).c_str());
    // The sheet that goes is both read from the other workbook and reads it, so the links in both
    // directions have to come back.
    prices.type("List!B1", ("=" + link_to(orders, "Sheet1!A1")).c_str());
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(prices.wbc, std::move(change));
    EXPECT_EQ(orders.value("B1"), "#REF!");
    (void)cmd_insert_rows(orders.wbc, orders.sheet(), 0, 1);
    // The row inserted meanwhile has moved the formula to B2 and the 7 to A2. The undo must find
    // the formula at its new place, and the returning one must read A2.
    command_undo(prices.wbc);
    EXPECT_EQ(orders.value("B2"), "5");
    EXPECT_EQ(prices.value("List!B1"), "7");
}

TEST(Links, OfRulesFollowWhileTheirSheetIsAway)
{
    // The rule lists rows 3 to 5. A row inserted at the top makes them 4 to 6, and deleting row 3
    // leaves 3 to 4, until an undo widens them again.
    const struct {
        std::function<void(const TestBook &)> change;
        bool is_undone; // after the sheet has come back
        const char *list;
    } cases[] = {
        {[](const TestBook &prices) { (void)cmd_insert_rows(prices.wbc, prices.sheet(), 0, 1); }, false, "$A$4:$A$6"},
        {[](const TestBook &prices) { (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 1); }, false, "$A$3:$A$4"},
        {[](const TestBook &prices) { (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 1); }, true, "$A$3:$A$5"},
    };
    for (const auto &[change, is_undone, list] : cases) {
        TestBook prices("1\n2\n3\n4\n5"), orders("[Orders]\n7\n[Notes]");
        const ParsePos pp = {{0, 0}, orders.sheet(), orders.wb};
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(
            style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, nullptr, nullptr,
                                  qdl_expr_parse_str_simple(link_to(prices, "Sheet1!$A$3:$A$5").c_str(), &pp), nullptr,
                                  true, true));
        const Range here = area("A1");
        sheet_style_apply_range(orders.sheet(), &here, style);
        SheetReorganisation removal;
        removal.sheets.push_back({.place = 0, .is_deleted = true});
        (void)cmd_reorganize_sheets(orders.wbc, std::move(removal));
        // The rule is away with its sheet when the rows move in the other workbook, so it has to
        // be adjusted while no sheet shows it.
        change(prices);
        command_undo(orders.wbc);
        if (is_undone)
            command_undo(prices.wbc);
        const Validation *rule = mstyle_get_validation(sheet_style_get(orders.sheet("Orders"), 0, 0));
        // Only the end is compared, since the text begins with the name of the other workbook.
        EXPECT_THAT(qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default),
                    testing::EndsWith(list));
    }
}

TEST(Links, OfASheetsNamesAreWholeWhenBothSheetsComeBack)
{
    TestBook prices("[List]\n5\n[Notes]"), orders("[Orders]\n7\n[Notes]");
    // The scope has a sheet, so the name belongs to Orders and goes away with it.
    const ParsePos scope = {{0, 0}, orders.sheet(), orders.wb};
    expr_name_add(&scope, "price", qdl_expr_parse_str_simple(link_to(prices, "List!$A$1").c_str(), &scope), nullptr,
                  true);
    orders.type("B1", "=price*A1");
    for (const TestBook *book : {&orders, &prices}) {
        SheetReorganisation change;
        change.sheets.push_back({.place = 0, .is_deleted = true});
        (void)cmd_reorganize_sheets(book->wbc, std::move(change));
    }
    // The cell comes back first, while the name that reads it is still away. The name must be
    // whole when its own sheet follows: 5 * 7 is 35.
    command_undo(prices.wbc);
    command_undo(orders.wbc);
    EXPECT_EQ(orders.value("B1"), "35");
}

TEST(Links, FindCellsAgainThatCameInAndWentMeanwhile)
{
    TestBook prices("3\n5\n7"), orders;
    (void)cmd_shift_cols(prices.wbc, prices.sheet(), 0, 0, 1, 1);
    prices.type("A2", "4");
    orders.type("A1", ("=" + link_to(prices, "Sheet1!A2")).c_str());
    for (int i = 0; i < 2; ++i)
        command_undo(prices.wbc);
    EXPECT_EQ(orders.value("A1"), "#REF!"); // and not 5, the neighbour
    for (int i = 0; i < 2; ++i)
        command_redo(prices.wbc);
    EXPECT_EQ(orders.value("A1"), "4");
}

// Rows at the end of a sum went away, and it was copied: beside it, and further down.
TEST(Links, OfCopiesAreWholeWhenRowsComeBack)
{
    TestBook prices("1 | 10\n2 | 20\n3 | 30\n4 | 40\n5 | 50\n6 | 60\n7 | 70"), orders;
    orders.type("A1", ("=SUM(" + link_to(prices, "Sheet1!A1:A3)")).c_str());
    (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 2); // 3 and 4
    // The sum reads A1:A2 by now. The copy in B1 reads the column beside, and the one in A3 is two
    // rows further down and reads A3:A4.
    for (const char *place : {"B1", "A3"}) {
        copy(orders, "A1");
        paste(orders, place);
    }
    EXPECT_EQ(orders.value("A3"), "11"); // 5 and 6, which it goes on to mean
    for (int i = 0; i < 2; ++i) {
        command_undo(prices.wbc);
        // The returning rows belong to the end of the first two sums: 1 + 2 + 3 is 6 and 10 + 20 +
        // 30 is 60. The copy in A3 reads 5 and 6 wherever they stand and stays at 11.
        EXPECT_EQ(orders.value("A1") + " " + orders.value("B1") + " " + orders.value("A3"), "6 60 11");
        command_redo(prices.wbc);
        EXPECT_EQ(orders.value("A1") + " " + orders.value("B1") + " " + orders.value("A3"), "3 30 11");
    }
}

TEST(Links, OfADeletedSheetFollowTheirCells)
{
    TestBook prices("1\n2\n3"), report("[Sheet1]\n1\n[Sheet2]\n1");
    report.type("Sheet2!A1", ("=" + link_to(prices, "Sheet1!A3")).c_str());
    (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 1);
    SheetReorganisation change;
    change.sheets.push_back({.place = 1, .is_deleted = true});
    (void)cmd_reorganize_sheets(report.wbc, std::move(change));
    // The row comes and goes while the formula that reads it is away with Sheet2. When the sheet
    // is back the row is deleted, so the link is broken, and the last undo must still mend it.
    command_undo(prices.wbc);
    command_redo(prices.wbc);
    command_undo(report.wbc);
    EXPECT_EQ(report.entered("Sheet2!A1"), "=#REF!");
    command_undo(prices.wbc);
    EXPECT_EQ(report.value("Sheet2!A1"), "3");
}

TEST(Undo, LeavesAloneWhatTheOtherWorkbookHasLostSince)
{
    TestBook prices("5 | 6"), orders;
    comment(prices, "B1", "old");
    cut(prices, "A1");
    paste(orders, "A1");
    workbook_forget_commands(prices.wb, true); // as when it is opened anew
    comment(prices, "B1", "");
    workbook_forget_commands(prices.wb, true);
    // The move took only A1 along, so its undo has to put the 5 back without the old comment of
    // B1, which was deleted in the meantime.
    command_undo(orders.wbc);
    EXPECT_EQ(prices.value("A1"), "5");
    EXPECT_TRUE(prices.sheet()->sheet_objects.empty());
}

TEST(Links, FindTheirCellsWhenBothMovesAreRedone)
{
    for (const bool is_together : {false, true}) {
        TestBook book("=SUM(B2:A3)\n1 | 2\n3 | 4"), other("");
        // The formula either moves within its own workbook or follows its cells into the other
        // one. In the second case both moves are on one undo list.
        TestBook &target = is_together ? other : book;
        cut(book, "A2:B3");
        paste(other, "C5");
        cut(book, "A1");
        paste(target, "F3");
        const std::string after = snapshot(target.wb);
        command_undo(target.wbc);
        command_undo(other.wbc);
        // The corners stay in the order in which they were typed, although B2:A3 is no normalised
        // range.
        EXPECT_EQ(book.entered("A1"), "=sum(B2:A3)");
        // The cells move first again and the formula second, as before; in between, the formula
        // has to read them in the other workbook.
        command_redo(other.wbc);
        command_redo(target.wbc);
        EXPECT_EQ(snapshot(target.wb), after);
    }
}

// Whether the name goes and comes back, or gets another meaning and its own one again.
TEST(Links, OfNamesFollowWhileTheNameIsGone)
{
    for (const bool goes : {true, false}) {
        TestBook prices("1\n2\n3\n4\n5"), orders("7");
        const ParsePos scope = {{0, 0}, nullptr, orders.wb};
        const Range read = area("A2:A4");
        // The range is a constant value here and no cell reference, so this form of a link has to
        // follow as well.
        expr_name_add(&scope, "all", qdl_expr_new_constant(value_new_cellrange_r(prices.sheet(), &read)), nullptr,
                      true);
        orders.type("B1", "=SUM(all)");
        if (goes)
            (void)cmd_remove_name(orders.wbc, expr_name_defined(&scope, "all"));
        else
            (void)cmd_define_name(orders.wbc, "all", &scope, qdl_expr_new_constant(value_new_int(8)));
        (void)cmd_delete_rows(prices.wbc, prices.sheet(), 2, 1);
        command_undo(orders.wbc);
        // Row 3 was deleted while the name was away or meant 8, so the returning name has to read
        // 2 and 4. With the row back it is 2 + 3 + 4, or 9.
        EXPECT_EQ(orders.value("B1"), "6");
        command_undo(prices.wbc);
        EXPECT_EQ(orders.value("B1"), "9");
    }
}

TEST(Links, MeanTheirOwnNameWhenTheyComeBack)
{
    TestBook budget("5"), other("7");
    for (const TestBook *book : {&budget, &other}) {
        const CellRef a1 = {book->sheet(), 0, 0, false, false};
        const ParsePos scope = {{0, 0}, nullptr, book->wb};
        expr_name_add(&scope, "rate", qdl_expr_new_cellref(&a1), nullptr, true);
    }
    budget.type("B1", "=rate*2");
    cut(budget, "B1");
    paste(other, "C1");
    // In the other workbook the formula takes the rate of 7 that is defined there. The undo has to
    // turn it back to the 5 of its own workbook.
    EXPECT_EQ(other.value("C1"), "14");
    command_undo(other.wbc);
    EXPECT_EQ(budget.entered("B1") + " " + budget.value("B1"), "=rate*2 10");
}

TEST(Links, ToNamesStayInTheirWorkbook)
{
    TestBook prices("5 | 6"), orders("7");
    const auto define_rate = [](const TestBook &book) {
        const CellRef a1 = {book.sheet(), 0, 0, false, false};
        const ParsePos scope = {{0, 0}, nullptr, book.wb};
        expr_name_add(&scope, "rate", qdl_expr_new_cellref(&a1), nullptr, true);
    };
    define_rate(prices);
    prices.type("B1", "=rate*2");
    copy(prices, "B1");
    paste(orders, "B1");
    // The pasted formula reads the rate of prices, as orders had none yet. Neither the one defined
    // here, which would give 14, nor the one that the sheet of prices gets below, which would give
    // 2, may take its place.
    define_rate(orders);
    (void)cmd_clone_sheet(orders.wbc, orders.sheet());
    const ParsePos own = {{0, 0}, prices.sheet(), prices.wb};
    (void)cmd_define_name(prices.wbc, "rate", &own, qdl_expr_new_constant(value_new_int(1)));
    workbook_recalc_all(orders.wb);
    for (const Sheet *sheet : orders.wb->sheets)
        EXPECT_STREQ(value_peek_string(sheet_cell_get(sheet, 1, 0)->value), "10") << sheet->name_unquoted;
}

TEST(Links, OverSheetsAreCopiedWhileOneOfThemGoes)
{
    TestBook months("[Jan]\n1\n[Feb]\n2\n[Mar]\n3\n[Sum]\n=SUM(Jan:Mar!A1)");
    (void)cmd_clone_sheet(months.wbc, months.sheet("Feb"));
    // The cell to copy is given without its sheet, so the sheet has to be in front.
    wb_view_sheet_focus(months.wbv, months.sheet("Sum"));
    copy(months, "A1");
    command_undo(months.wbc);
    // A new command ends the chance to redo, so the cloned sheet that lay between Jan and Mar
    // can't come back.
    months.type("Jan!A2", "a word"); // the copied sheet is gone for good
    copy(months, "A1");
    const PasteTarget pt = {months.sheet("Sum"), area("A2"), PASTE_ALL};
    cmd_paste(months.wbc, &pt);
    // One row further down the sum reads A2 on the sheets, where there is nothing but the word.
    EXPECT_EQ(months.value("Sum!A2"), "0");
}

TEST(Links, OverSheetsAreRightInACopyThatComesBack)
{
    TestBook months("[Jan]\n1\n[Feb]\n2\n[Sum]\n=SUM(Jan:Feb!A1)");
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(months.wbc, std::move(change));
    (void)cmd_clone_sheet(months.wbc, months.sheet("Sum"));
    const std::string done = snapshot(months.wb);
    for (int i = 0; i < 2; ++i)
        command_undo(months.wbc);
    for (int i = 0; i < 2; ++i)
        command_redo(months.wbc);
    EXPECT_EQ(snapshot(months.wb), done);
}

// A month's total of the year so far, on the month that goes and on another one.
TEST(Links, OverSheetsComeBackWithTheirLastSheet)
{
    TestBook months("[Jan]\n1\n2\n3\n=SUM(Jan:Mar!A1:A3)\n[Feb]\n5\n[Mar]\n6\n\n\n=SUM(Jan:Mar!A1:A3)");
    const std::string before = snapshot(months.wb);
    SheetReorganisation change;
    change.sheets.push_back({.place = 2, .is_deleted = true});
    (void)cmd_reorganize_sheets(months.wbc, std::move(change));
    (void)cmd_delete_rows(months.wbc, months.sheet("Jan"), 2, 1);
    for (int i = 0; i < 2; ++i)
        command_undo(months.wbc);
    EXPECT_EQ(snapshot(months.wb), before);
}

TEST(Links, ToCellsThatWereOverwrittenStayBrokenInACopyThatComesBack)
{
    TestBook prices("5"), orders("7");
    orders.type("B1", ("=" + link_to(prices, "Sheet1!A1")).c_str());
    cut(orders, "A1");
    // The 7 lands on the cell that B1 reads, which breaks the link before the sheet is copied. The
    // redo has to make the copy with the broken link, though B1 was whole in between.
    paste(prices, "A1");
    (void)cmd_clone_sheet(orders.wbc, orders.sheet());
    const std::string done = snapshot(orders.wb);
    for (int i = 0; i < 2; ++i)
        command_undo(orders.wbc);
    EXPECT_EQ(orders.value("B1"), "5");
    for (int i = 0; i < 2; ++i)
        command_redo(orders.wbc);
    EXPECT_EQ(snapshot(orders.wb), done);
}

TEST(Links, SumTheSheetsThatLieBetweenByNow)
{
    TestBook months("[Jan]\n1\n[Feb]\n2\n[Mar]\n3"), year("[Sum]\n[Notes]");
    year.type("A1", ("=SUM(" + link_to(months, "Jan:Mar!A1") + ")").c_str());
    (void)cmd_clone_sheet(months.wbc, months.sheet("Feb"));
    // The copy of Feb lies between Jan and Mar and is counted: 1 + 2 + 2 + 3.
    EXPECT_EQ(year.value("A1"), "8");
    command_undo(months.wbc);
    EXPECT_EQ(year.value("A1"), "6");
    const auto remove = [](const TestBook &book, int sheet) {
        SheetReorganisation change;
        change.sheets.push_back({.place = sheet, .is_deleted = true});
        (void)cmd_reorganize_sheets(book.wbc, std::move(change));
    };
    for (const int sheet : {1, 2}) { // between the others, and at the end
        remove(months, sheet);
        EXPECT_EQ(year.value("A1"), sheet == 1 ? "4" : "3");
        command_undo(months.wbc);
        EXPECT_EQ(year.value("A1"), "6");
    }
    remove(year, 0); // the formula is away, too
    remove(months, 0);
    command_undo(year.wbc);
    // Jan went while the formula was away, so only 2 + 3 are left when it comes back, and Jan must
    // be counted again afterwards.
    EXPECT_EQ(year.value("A1"), "5");
    command_undo(months.wbc);
    EXPECT_EQ(year.value("A1"), "6");
}

TEST(Links, FollowTheirCellsInTheClipboard)
{
    TestBook prices("3\n5"), orders;
    orders.type("A1", ("=" + link_to(prices, "Sheet1!A2")).c_str());
    const Range a1 = {{0, 0}, {0, 0}};
    qdl_app_clipboard_cut_copy(orders.wbc, false, wb_control_cur_sheet_view(orders.wbc), &a1, false);
    (void)cmd_insert_rows(prices.wbc, prices.sheet(), 0, 1);
    const PasteTarget pt = {orders.sheet(), a1, PASTE_ALL};
    // The original is cleared, so the pasted formula can come only from the clipboard. It has to
    // read the 5 that moved to A3, not the 3 that stands in A2 now.
    orders.type("A1", "");
    cmd_paste(orders.wbc, &pt);
    EXPECT_EQ(orders.value("A1"), "5");
}

// Who opens a workbook, copies from it and closes it gets what was seen there.
TEST(Links, ToAWorkbookThatHasClosedSinceArePastedAsTheirResults)
{
    TestBook prices("[Prices]\n4"), book("1");
    const std::string link = "=[" + std::string(workbook_get_uri(prices.wb)) + "]Prices!$A$1";
    {
        TestBook order("[Order]\n3 | =A1*2 | =A1*Rates!A1\n[Rates]\n5");
        order.type("D1", link.c_str());
        copy(order, "A1:D1");
    }
    paste(book, "A3");
    // B3 reads a cell that was copied along and stays a formula. C3 reads a sheet of the closed
    // workbook, so it becomes its result, 3 * 5. D3 reads a workbook that is still open and stays
    // a link.
    EXPECT_EQ(book.entered("B3") + " " + book.entered("C3") + " " + book.entered("D3"), "=A3*2 15 " + link);
    prices.type("A1", "6");
    EXPECT_EQ(book.value("D3"), "6") << "the third one is still open";

    {
        TestBook rates("[Rates]\n5");
        book.type("A1", ("=[" + std::string(workbook_get_uri(rates.wb)) + "]Rates!A1").c_str());
        // This time the workbook that is copied from stays open and only the one it reads is
        // closed.
        copy(book, "A1");
    }
    paste(book, "B1");
    EXPECT_EQ(book.entered("B1").substr(0, 2), "=[") << "who copied it in the other workbook has a link";
}

// The file names the cell where it was.
TEST(Links, ThatFollowedWhileTheyWereTypedOverAreToBeSaved)
{
    TestBook prices("fig\nplum"), orders;
    orders.type("A1", ("=" + link_to(prices, "Sheet1!A2")).c_str());
    workbook_set_dirty(orders.wb, false);
    orders.type("A1", "6");
    cmd_insert_rows(prices.wbc, prices.sheet(), 0, 1);
    command_undo(orders.wbc);
    EXPECT_EQ(orders.value("A1"), "plum");
    // The undo brings back a formula that now reads A3 where A2 was saved. So the workbook counts
    // as changed, although the typing itself was taken back.
    EXPECT_TRUE(workbook_is_dirty(orders.wb));
}

TEST(Links, WaitForCellsThatGoBackIntoAClosedWorkbook)
{
    // Declared first and therefore destroyed last, so the folder outlives the workbooks.
    const ScratchFolder folder;
    TestBook orders, reader;
    {
        TestBook prices("5");
        prices.keep_in(folder.write("prices", ""));
        reader.type("A1", ("=" + link_to(prices, "Sheet1!A1")).c_str());
        const QdlExprRelocateInfo move = {.origin = {{0, 0}, {0, 0}},
                                          .origin_sheet = prices.sheet(),
                                          .target_sheet = orders.sheet(),
                                          .col_offset = 1,
                                          .row_offset = 1};
        (void)cmd_paste_cut(orders.wbc, &move, false, nullptr);
    }
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(reader.value("A1"), "5");
        command_undo(orders.wbc);
        // The undo takes the 5 out of orders, but the workbook it came from is closed, so the link
        // has no cell to read until the redo brings it back.
        EXPECT_EQ(reader.value("A1"), "#REF!");
        command_redo(orders.wbc);
    }
    EXPECT_EQ(reader.entered("A1"), "=" + link_to(orders, "Sheet1!B2"));
}
