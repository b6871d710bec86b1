// The pool that is shipped. All other tests run with its stand-in on the general allocator.

#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unordered_set>
#include <vector>

#undef QUADREL_PLAIN_POOLS
namespace
{
#include "base/record_pool.cpp"
}

// Takes 1000 records, frees the oldest 300 and takes 500 more, which leaves the 1200 that the
// final message must name.
TEST(ShippedRecordPool, ListsRecordsInOrderAfterBlocksCameAndWent)
{
    QdlMemChunk *pool = qdl_mem_chunk_new("records", 12, 1024);
    std::vector<void *> records;
    const auto take = [&](int count) {
        // Overwrites every byte of the record, so anything the pool still kept inside a record in
        // use would be spoiled.
        for (int i = 0; i < count; ++i)
            records.push_back(memset(qdl_mem_chunk_alloc0(pool), 0xff, 12));
    };
    const auto in_use = [&] {
        std::vector<void *> list;
        qdl_mem_chunk_foreach_leak(
            pool, [](void *record, void *to) { static_cast<std::vector<void *> *>(to)->push_back(record); }, &list);
        return list;
    };
    take(1000);
    const size_t blocks = pool->blocks.size();
    // A long run of neighbours is freed so that whole blocks fall empty and are given up.
    for (int i = 0; i < 300; ++i)
        qdl_mem_chunk_free(pool, records[i]);
    records.erase(records.begin(), records.begin() + 300);
    EXPECT_LT(pool->blocks.size(), blocks);
    EXPECT_EQ(in_use(), records);

    // New records may fill places freed earlier, so from here on only the contents of the list are
    // compared, not its order. The set shows that no place in use was handed out again.
    take(500);
    EXPECT_EQ(std::unordered_set<void *>(records.begin(), records.end()).size(), records.size());
    EXPECT_THAT(in_use(), testing::UnorderedElementsAreArray(records));

    testing::internal::CaptureStderr();
    g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK));
    qdl_mem_chunk_destroy(pool, false);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Leaked 1200 nodes from records."));
}
