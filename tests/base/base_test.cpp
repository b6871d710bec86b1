/*
 * Tries the basic tools on their own: a pool of equal-sized records, shared strings with a
 * reference count, a table of symbols by name, and functions that shorten, quote, capitalise and
 * decode text. The pool and string tests leave one entry in use on purpose, to see that it is
 * listed or reported. The text tests compare exact results, including what happens to broken
 * input.
 */
#include "base/record_pool.h"
#include "base/shared_text.h"
#include "base/symbol_table.h"
#include "base/seen_text.h"
#include "base/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

TEST(RecordPool, GivesEachRecordItsOwnPlaceAndListsThoseInUse)
{
    QdlMemChunk *pool = qdl_mem_chunk_new("records", 12, 1024);
    std::set<void *> records;
    // All 12 bytes are written, so records that overlapped would spoil each other. memset returns
    // the address it was given; one handed out twice would leave the set smaller than 1000.
    for (int i = 0; i < 1000; ++i)
        records.insert(memset(qdl_mem_chunk_alloc(pool), i, 12));
    EXPECT_EQ(records.size(), 1000u);
    void *kept = *records.begin();
    for (void *record : records)
        if (record != kept)
            qdl_mem_chunk_free(pool, record);

    std::vector<void *> in_use;
    qdl_mem_chunk_foreach_leak(
        pool, [](void *record, void *list) { static_cast<std::vector<void *> *>(list)->push_back(record); }, &in_use);

    EXPECT_EQ(in_use, std::vector<void *>{kept});
    qdl_mem_chunk_destroy(pool, true);
}

// Asking twice for "abc" gives the same record with a count of 2. One unref leaves 1, which is the
// number the shutdown reports.
TEST(SharedText, IsOneRecordForEachText)
{
    qdl_string_init();
    QdlString *first = qdl_string_get("abc");
    EXPECT_EQ(qdl_string_get_nocopy(g_strdup("abc")), first);
    EXPECT_EQ(first->ref_count, 2);
    qdl_string_unref(first);
    testing::internal::CaptureStderr();
    // Only errors stay fatal, so a lesser message about the leak can't end the test program.
    g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK));
    qdl_string_shutdown();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Leaking string [abc] with ref_count=1.\n"));
}

// Names are compared without regard to case, so "SUM" takes the place of "Sum". Releasing the old
// symbol must not remove the entry that now belongs to the newer one; releasing the newer one does
// empty it.
TEST(SymbolTable, AnOlderSymbolOfTheSameNameLeavesTheNewerOneAlone)
{
    SymbolTable *table = symbol_table_new();
    Symbol *old = symbol_install(table, "Sum", 0, nullptr);
    Symbol *newer = symbol_install(table, "SUM", 0, nullptr);
    Symbol *older = symbol_install(table, "Max", 0, nullptr);
    Symbol *last = symbol_install(table, "max", 0, nullptr);
    symbol_unref(old);
    EXPECT_EQ(symbol_lookup(table, "sum"), newer);
    symbol_unref(newer);
    EXPECT_EQ(symbol_lookup(table, "sum"), nullptr);
    symbol_table_destroy(table);
    symbol_unref(older); // holders may outlive the table
    symbol_unref(last);
}

TEST(Text, OnlyWhatCanBeSeenOfALongOne)
{
    const auto seen = [](const std::string &text) { return text_that_can_be_seen(text).size(); };
    EXPECT_EQ(seen(std::string(5000, 'x')), 5000u);
    EXPECT_EQ(seen(std::string(5000, '\n')), 999u);
    // One byte for the x and two for each ö: whole letters always give an odd size, and an even
    // one would mean a letter cut in half.
    std::string letters = "x";
    while (letters.size() < 5'000'000)
        letters += "ö";
    EXPECT_LT(seen(letters), 50'000u);
    EXPECT_EQ(seen(letters) % 2, 1u); // none is cut in two
    // A line as long as this is measured in numbers that know no more than two million pixels.
    EXPECT_LT(text_that_can_be_seen(letters, 360).size() * 360 * 96 / 72, 1'000'000u);
}

// Unquoting appends to the target and returns the place after the closing quote. Without a closing
// quote it returns null and leaves the target as it was.
TEST(Text, QuotesAndBack)
{
    std::string quoted;
    qdl_strescape(quoted, "a\"b\\c");
    EXPECT_EQ(quoted, "\"a\\\"b\\\\c\"");
    std::string plain = "kept ";
    EXPECT_STREQ(qdl_strunescape(plain, (quoted + "rest").c_str()), "rest");
    EXPECT_EQ(plain, "kept a\"b\\c");
    EXPECT_EQ(qdl_strunescape(plain, "\"no end\\"), nullptr);
    EXPECT_EQ(plain, "kept a\"b\\c");
}

// An apostrophe or hyphen starts a new word too, and the other letters become small. The last Σ
// must become ς, which depends on its place in the word, not on the letter alone.
TEST(Text, CapitalisesAfterEverythingThatIsNoLetter)
{
    EXPECT_EQ(qdl_utf8_strcapital("it's o'NEIL écOLE-x"), "It'S O'Neil École-X");
    EXPECT_EQ(qdl_utf8_strcapital("ΣΟΣΟΣ"), "Σοσος");
}

// The suggested encoding is tried first. A null target asks for the name only, so the text still
// holds "café" from the first call. The length 6 is given because a zero byte would otherwise end
// the input.
TEST(Text, FindsAnEncodingThatReads)
{
    std::string text;
    EXPECT_STREQ(qdl_guess_encoding("caf\xe9", "UTF-8", &text), "ISO-8859-1");
    EXPECT_STREQ(qdl_guess_encoding({"a\0\xf4\x90\x80\x80", 6}, "UTF-8", nullptr), "ISO-8859-1"); // beyond Unicode
    EXPECT_EQ(text, "café");
    EXPECT_STREQ(qdl_guess_encoding("12,50 \xa4", "UTF-8", nullptr), "ISO-8859-15");   // euros
    EXPECT_STREQ(qdl_guess_encoding("Müller;Straße;K\xc3;", "UTF-8", &text), "UTF-8"); // a name was shortened
    EXPECT_EQ(text, "Müller;Straße;K\ufffd;");
}
