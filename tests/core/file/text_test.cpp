#include "core/io/open_save.h"
#include "office/uri.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

// Rows as "a|b|c", one a line.
static std::string parsed(StfParseOptions *po, std::string_view data)
{
    std::string text;
    for (const StfRow &row : stf_parse_general(po, data, 100)) {
        for (size_t i = 0; i < row.size(); ++i)
            text += (i ? "|" : "") + row[i];
        text += "\n";
    }
    return text;
}

TEST(TextParse, DividesSeparatedValues)
{
    const struct {
        const char *data, *rows;
        bool duplicates = false, doubled = true;
    } cases[] = {
        {"a, b ,c,\r\n\r\n1,,2", "a|b|c\n\n1||2\n"},
        {"x\"y,z\"w,q", "xy,zw|q\n"},
        {"\"a\"\"b\",c", "a\"b|c\n"},
        {"\"a\"\"b\",c", "ab|c\n", false, false},
        {"a,,,b\n,a", "a|b\n|a\n", true},
        {"a,\"open\nto the end", "a|open\nto the end\n"},
        {"a::b,c", "a|b|c\n"},
        {"", ""},
    };
    for (const auto &c : cases) {
        StfParseOptions po;
        po.parsetype = PARSE_TYPE_CSV;
        stf_parse_options_csv_set_separators(&po, ",", {"::"});
        po.duplicates = c.duplicates;
        po.indicator_2x_is_single = c.doubled;
        EXPECT_EQ(parsed(&po, c.data), c.rows) << c.data;
    }
}

TEST(TextParse, DividesFixedColumns)
{
    StfParseOptions po;
    po.parsetype = PARSE_TYPE_FIXED;
    for (int position : {7, 3, 7})
        stf_parse_options_fixed_splitpositions_add(&po, position);
    EXPECT_EQ(parsed(&po, "abcdefghij\näöüxyz"), "abc|defg|hij\näöü|xyz\n");
    stf_parse_options_fixed_autodiscover(&po, "aa bbb     1 zz\ncc dd     22 yy\nee f     333 xx");
    EXPECT_THAT(po.splitpositions, ElementsAre(3, 6, 13, -1));
}

TEST(TextParse, GuessesSeparators)
{
    const std::pair<const char *, const char *> cases[] = {
        {"a\tb\tc\nd\te\tf", "\t"}, {"a;b\nc;d", ";"}, {"a,b\nc\nd", ","}, {"", ""}, {"word", ""}};
    for (const auto &[data, separators] : cases)
        EXPECT_EQ(OwnedParseOptions(stf_parse_options_guess(data))->separator_chars, separators) << data;
}

TEST(TextFormat, SavedSheetComesBack)
{
    const TestBook book("\n | x | | he said \"hi\"\n | 1.5");
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 1, 3), "two\nlines", nullptr);
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "a.csv").c_str());
    const Ref cc = recording_context_new();
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    ASSERT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_csv"), uri.c_str(), context));
    EXPECT_EQ(folder.read("a.csv"), "x,,\"he said \"\"hi\"\"\"\n1.5,,\n\"two\nlines\",,\n");

    const Ref ioc(quadrel_io_context_new(context));
    WorkbookView *wbv = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
    ASSERT_TRUE(wbv);
    const Sheet *sheet = wb_view_cur_sheet(wbv);
    EXPECT_EQ(sheet->name_unquoted, "a.csv");
    EXPECT_STREQ(value_peek_string(sheet_cell_get(sheet, 0, 2)->value), "two\nlines");
    EXPECT_EQ(sheet_cell_get(sheet, 0, 1)->value->type, VALUE_FLOAT);
    workbook_unref(wb_view_workbook(wbv));
}

TEST(TextFormat, CancelledExportKeepsTheFile)
{
    const TestBook book("1");
    const ScratchFolder folder;
    folder.write("a.txt", "old");
    const Ref cc = recording_context_new();
    EXPECT_FALSE(wb_view_save_as(book.wbv, qdl_file_saver_for_id("Quadrel_stf:stf_assistant"),
                                 ov_filename_to_uri((folder / "a.txt").c_str())->c_str(), QDL_CMD_CONTEXT(cc.get())));
    EXPECT_EQ(folder.read("a.txt"), "old");
}

TEST(TextExport, WritesOtherCharacterSets)
{
    const TestBook book("ä | b");
    std::string text;
    StfExportOptions options;
    options.terminator_type = TERMINATOR_CRLF;
    options.cell_separator = ';';
    options.quoting_mode = QUOTING_ALWAYS;
    options.quoting_char = '\'';
    options.sheet_list = {book.sheet()};
    options.charset = "UTF-16";
    options.write_func = [&](std::string_view piece) { return text += piece, true; };
    ASSERT_TRUE(stf_export(options));
    const OwnedText back(g_convert(text.data(), gssize(text.size()), "UTF-8", "UTF-16", nullptr, nullptr, nullptr));
    EXPECT_STREQ(back.get(), "'ä';'b'\r\n");
}
