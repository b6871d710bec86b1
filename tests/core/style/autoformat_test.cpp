/*
 * Checks how templates are laid over a table, switched off in parts, measured against a range and
 * read from disk. A template is a list of members, each a style with a place counted from an edge
 * and, if wanted, a repetition. The first tests build members by hand, give each a pattern number
 * and compare the sheet as a small picture of digits. The later ones load templates from the
 * program's folder and from scratch folders, and collect the errors in a recording context.
 */
#include "base/text.h"
#include "core/file/autoformat_file.h"
#include "core/prefs/prefs.h"
#include "core/style/autoformat.h"
#include "core/style/sheet_style.h"
#include "support/folders.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

static constexpr Range table = {{1, 1}, {4, 5}}; // B2:E6

// Bold is set beside the pattern so that a test can switch fonts off and see that the pattern
// stays. A repeat of -1 goes on to the end of the table, skip is the gap between two repeats, and
// edge the number of rows or columns kept free at the end.
static TemplateMember member(int pattern, FormatColRowInfo row, FormatColRowInfo col,
                             FreqDirection direction = FREQ_DIRECTION_NONE, int repeat = 0, int skip = 0, int edge = 0)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_pattern(style, pattern);
    mstyle_set_font_bold(style, true);
    return {row, col, direction, repeat, skip, edge, StyleRef(style)};
}

// The patterns of A1:F7 after a template was applied to B2:E6: a row and a column around it are shown too.
static std::string applied(const FormatTemplate *ft)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    format_template_apply_to_sheet_regions(ft, sheet, {table});
    std::string patterns;
    for (int row = 0; row < 7; ++row) {
        for (int col = 0; col < 6; ++col) {
            const int pattern = mstyle_get_pattern(sheet_style_get(sheet, col, row));
            // One character for each cell, so patterns have to stay below 10.
            patterns += pattern ? char('0' + pattern) : '.';
        }
        patterns += "\n";
    }
    return patterns;
}

TEST(Autoformat, PlacesMembersFromTheEdgesOfATable)
{
    core_start();
    // The three numbers are an offset, the edge it counts from (1 for the start, -1 for the end)
    // and a size. A size of 0 takes all that is left, and -1 stops one short of the far edge.
    const FormatColRowInfo all = {0, 1, 0}, first = {0, 1, 1}, second = {1, 1, 1}, last = {0, -1, 1};
    // The bands start in the table's second row, sheet row 3, and come back in row 5; an edge of 2
    // keeps rows 5 and 6 free, so the second band goes. Wide columns cover C:D and then E:F, of
    // which F is cut off. In the last case a size of 0 gives no step to move by, so the member is
    // placed once instead of repeating without end.
    const struct {
        const char *what;
        TemplateMember member;
        const char *patterns;
    } cases[] = {
        {"first row, without the last column", member(1, first, {0, 1, -1}),
         "......\n.111..\n......\n......\n......\n......\n......\n"},
        {"last row", member(1, last, all), "......\n......\n......\n......\n......\n.1111.\n......\n"},
        {"every second row", member(1, second, all, FREQ_DIRECTION_VERTICAL, -1, 1),
         "......\n......\n.1111.\n......\n.1111.\n......\n......\n"},
        {"every second row but the last two", member(1, second, all, FREQ_DIRECTION_VERTICAL, -1, 1, 2),
         "......\n......\n.1111.\n......\n......\n......\n......\n"},
        {"wide columns stay inside", member(1, all, {1, 1, 2}, FREQ_DIRECTION_HORIZONTAL, -1),
         "......\n..111.\n..111.\n..111.\n..111.\n..111.\n......\n"},
        {"no width to move by", member(1, first, all, FREQ_DIRECTION_HORIZONTAL, -1),
         "......\n.1111.\n......\n......\n......\n......\n......\n"},
    };
    for (const auto &c : cases) {
        const OwnedTemplate ft(format_template_new());
        ft->members.push_back(c.member);
        EXPECT_EQ(applied(ft.get()), c.patterns) << c.what;
    }
}

TEST(Autoformat, LeavesOutWhatIsSwitchedOff)
{
    core_start();
    const FormatColRowInfo all = {0, 1, 0};
    const OwnedTemplate ft(format_template_new());
    ft->members = {member(1, {0, 1, 1}, all), member(2, {1, 1, 1}, all, FREQ_DIRECTION_VERTICAL, -1, 1, 1)};
    EXPECT_EQ(applied(ft.get()), "......\n.1111.\n.2222.\n......\n.2222.\n......\n......\n");
    // Without its top edge the template loses the heading member. The bands then start in row 2
    // instead of 3, and rows 2, 4 and 6 are filled; the last of these is free only because their
    // edge of 1 goes too.
    ft->edge_top = false; // the bands move up and lose their edge
    EXPECT_EQ(applied(ft.get()), "......\n.2222.\n......\n.2222.\n......\n.2222.\n......\n");

    ft->font = false;
    // The styles are asked for directly here, so the test sets the size of the table itself and
    // marks the stored styles as out of date.
    ft->dimension = table;
    ft->invalidate_hash = true;
    EXPECT_EQ(mstyle_get_pattern(format_template_get_style(ft.get(), 1, 1)), 2);
    EXPECT_FALSE(mstyle_get_font_bold(format_template_get_style(ft.get(), 1, 1)));
    // The row comes first here, unlike in sheet_style_get: this is the second row of the table,
    // between two bands, where no member applies.
    EXPECT_EQ(format_template_get_style(ft.get(), 2, 1), nullptr);
}

TEST(Autoformat, SaysHowLargeATableMustBe)
{
    core_start();
    const OwnedTemplate ft(format_template_new());
    // The member begins after one row and two columns and leaves one of each free at the end. With
    // at least one cell of its own that makes 1 + 1 + 1 = 3 rows and 2 + 1 + 1 = 4 columns.
    ft->members = {member(1, {1, 1, -1}, {2, 1, -1})};
    const Ref<RecordingContext> cc = recording_context_new();
    const auto check = [&](const Range &r) {
        return format_template_check_valid(ft.get(), {r}, QDL_CMD_CONTEXT(cc.get()));
    };
    // Exactly 4 columns by 3 rows is enough. The others fail in both directions, then in width
    // alone, then in height alone, and each adds its own message.
    EXPECT_TRUE(check({{0, 0}, {3, 2}}));
    EXPECT_FALSE(check({{0, 0}, {1, 1}}));
    EXPECT_FALSE(check({{0, 0}, {1, 9}}));
    EXPECT_FALSE(check({{0, 0}, {9, 1}}));
    EXPECT_THAT(cc->errors,
                testing::ElementsAre(
                    testing::HasSubstr("The target region is too small.  It should be at least 3 rows by 4 columns"),
                    testing::HasSubstr("It should be at least 4 columns wide"),
                    testing::HasSubstr("It should be at least 3 rows high")));
}

TEST(Autoformat, ReadsTheTemplatesOfTheProgramAndTheUser)
{
    core_start();
    const ScratchFolder own;
    // The user's category has the same name as one of the program's, so both end up in one group,
    // shown as "Lists 2". Its folder holds no template, and the text file must be passed over
    // without an error.
    own.write("mine/.category", "<FormatTemplateCategory xmlns='http://quadrel.example/autoformat-category/v1'>"
                                "<Information name='Lists'/></FormatTemplateCategory>");
    own.write("mine/notes.txt", "no template");
    auto *prefs = const_cast<QdlAppPrefs *>(qdl_app_prefs);
    // The preferences are shared by the whole process, so the old folders are kept and put back
    // right after the listing, before any check can fail. The templates are loaded later, from
    // what the groups hold.
    const std::string sys_dir = std::exchange(prefs->autoformat_sys_dir, source_path("data/autoformat-templates"));
    const std::string usr_dir = std::exchange(prefs->autoformat_usr_dir, own.path);
    const std::vector<FormatTemplateCategoryGroup> groups = category_group_list_get();
    prefs->autoformat_sys_dir = sys_dir;
    prefs->autoformat_usr_dir = usr_dir;

    const Ref<RecordingContext> cc = recording_context_new();
    std::string names;
    for (const FormatTemplateCategoryGroup &group : groups) {
        names += text_printf("%s %zu: ", group.name.c_str(), group.categories.size());
        for (const OwnedTemplate &ft : category_group_get_templates_list(group, QDL_CMD_CONTEXT(cc.get()))) {
            EXPECT_TRUE(format_template_check_valid(ft.get(), {table}, QDL_CMD_CONTEXT(cc.get())));
            TestBook book;
            const std::string before = snapshot(book.wb);
            format_template_apply_to_sheet_regions(ft.get(), book.sheet(), {table});
            // A template that fits but changes nothing would be of no use, so each one has to
            // leave a trace in a new book.
            EXPECT_NE(snapshot(book.wb), before);
            names += ft->name + " ";
        }
    }
    EXPECT_EQ(names,
              "Lists 2: Ledger Stripes General 1: Frame Margins Plain Slate Teal Totals Finance 1: Budget Statement ");
    EXPECT_TRUE(cc->errors.empty());
}

TEST(Autoformat, RefusesATemplateWithoutAStyle)
{
    core_start();
    const ScratchFolder folder;
    // The member has a frequency but no style. The whole template is refused with a single error,
    // rather than loaded without that member.
    const std::string file = folder.write(
        "bad.xml", "<FormatTemplate xmlns='http://quadrel.example/autoformat-template/v1'><Information name='Bad'/>"
                   "<Members><Member><Frequency/></Member></Members></FormatTemplate>");
    const Ref<RecordingContext> cc = recording_context_new();
    EXPECT_EQ(format_template_new_from_file(file.c_str(), QDL_CMD_CONTEXT(cc.get())), nullptr);
    EXPECT_THAT(cc->errors, testing::ElementsAre(
                                testing::HasSubstr("Error while trying to build tree from autoformat template file")));
}
