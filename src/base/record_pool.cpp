/*
 * Hands out records of one size per pool and takes them back, in one of two builds with the same
 * interface. The plain build takes each record from malloc and remembers it in a set. The other
 * carves records out of aligned blocks: taking one uses the first block on the list of those with
 * room, and giving one back finds its block by masking the address. Full blocks leave that list
 * and return to it with their first freed record. The functions at the end serve both builds
 * through records_in_use and release_all.
 */
#include "base/record_pool.h"

#include <glib.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unordered_set>
#include <vector>

#include <malloc.h>

#ifdef QUADREL_PLAIN_POOLS

struct QdlMemChunk {
    std::string name;
    size_t record_size;
    // The only list of the records handed out: the leak count, the leak walk and the final release
    // all rely on it.
    std::unordered_set<void *> in_use;
};

QdlMemChunk *qdl_mem_chunk_new(const char *name, size_t record_size, size_t)
{
    return new QdlMemChunk{name, record_size, {}};
}

static size_t records_in_use(const QdlMemChunk *chunk)
{
    return chunk->in_use.size();
}

static void release_all(QdlMemChunk *chunk)
{
    for (void *record : chunk->in_use)
        free(record);
}

void *qdl_mem_chunk_alloc(QdlMemChunk *chunk)
{
    void *record = malloc(chunk->record_size);
    chunk->in_use.insert(record);
    return record;
}

void qdl_mem_chunk_free(QdlMemChunk *chunk, void *record)
{
    chunk->in_use.erase(record);
    free(record);
}

void qdl_mem_chunk_foreach_leak(QdlMemChunk *chunk, void (*func)(void *, void *), void *user_data)
{
    for (void *record : chunk->in_use)
        func(record, user_data);
}

#else

namespace
{

// A record that was given back holds the link to the next one.
struct FreeRecord {
    FreeRecord *next;
};

struct Block {
    FreeRecord *free_records;
    uint32_t free_count;
    uint32_t never_used; // handed out in address order, after which only free records are left
    size_t index;        // in the pool's `blocks`
    uint64_t serial;     // tells the older block
    // These links mean something only while the block has room; leaving the list doesn't clear
    // them, entering it sets both.
    Block *next_with_room, *previous_with_room;
};

// The header's size rounded up to a multiple of 16, so that the records behind it start aligned.
constexpr size_t first_record = (sizeof(Block) + 15) & ~size_t(15);

} // namespace

struct QdlMemChunk {
    std::string name;
    size_t record_size; // rounded up, so that every record is aligned and can hold a link
    size_t block_size;  // a power of two; every block begins at a multiple of it
    uint32_t records_per_block;
    std::vector<Block *> blocks; // in no order
    uint64_t next_serial = 0;
    // Head of the list of blocks that have a free or a never used record. Full blocks are found
    // only through `blocks`.
    Block *with_room = nullptr;
    size_t freed = 0; // bytes, since the allocator was asked to return them
};

QdlMemChunk *qdl_mem_chunk_new(const char *name, size_t record_size, size_t block_size)
{
    // Whole steps of 8 keep each record aligned behind the one before: 20 bytes become 24, and 1
    // becomes 8, enough for the link.
    record_size = (std::max(record_size, sizeof(FreeRecord)) + 7) & ~size_t(7);
    // At least one record must fit behind the header. With a 48-byte header, records of 16 bytes
    // and a wish of 16384, a block holds (16384 - 48) / 16 = 1021 records.
    block_size = std::bit_ceil(std::max(block_size, first_record + record_size));
    return new QdlMemChunk{name, record_size, block_size, uint32_t((block_size - first_record) / record_size), {}};
}

static size_t block_in_use(const QdlMemChunk *chunk, const Block *block)
{
    // Of 1021 records with 1000 never used and 5 given back, 16 are in use.
    return chunk->records_per_block - block->free_count - block->never_used;
}

static size_t records_in_use(const QdlMemChunk *chunk)
{
    size_t count = 0;
    for (const Block *block : chunk->blocks)
        count += block_in_use(chunk, block);
    return count;
}

static void release_all(QdlMemChunk *chunk)
{
    for (Block *block : chunk->blocks)
        free(block);
}

static void enter_with_room(QdlMemChunk *chunk, Block *block)
{
    block->previous_with_room = nullptr;
    block->next_with_room = chunk->with_room;
    if (chunk->with_room)
        chunk->with_room->previous_with_room = block;
    chunk->with_room = block;
}

static void leave_with_room(QdlMemChunk *chunk, Block *block)
{
    (block->previous_with_room ? block->previous_with_room->next_with_room : chunk->with_room) = block->next_with_room;
    if (block->next_with_room)
        block->next_with_room->previous_with_room = block->previous_with_room;
}

static char *record_at(const QdlMemChunk *chunk, Block *block, size_t index)
{
    return reinterpret_cast<char *>(block) + first_record + index * chunk->record_size;
}

static Block *block_new(QdlMemChunk *chunk)
{
    // Alignment equal to the size is what lets qdl_mem_chunk_free find the header from a record's
    // address.
    void *memory = aligned_alloc(chunk->block_size, chunk->block_size);
    // g_error ends the program, so callers never see a null block.
    if (!memory)
        g_error("%s: no memory for %zu bytes", chunk->name.c_str(), chunk->block_size);
    auto *block = static_cast<Block *>(memory);
    *block = {nullptr, 0, chunk->records_per_block, chunk->blocks.size(), chunk->next_serial++, nullptr, nullptr};
    chunk->blocks.push_back(block);
    enter_with_room(chunk, block);
    return block;
}

void *qdl_mem_chunk_alloc(QdlMemChunk *chunk)
{
    // A listed block has at least one record to give, so one of the two branches below must
    // succeed.
    Block *block = chunk->with_room ? chunk->with_room : block_new(chunk);
    void *record;
    if (block->free_records) {
        record = block->free_records;
        block->free_records = block->free_records->next;
        --block->free_count;
    } else {
        // Counts upwards from the block's start: with 1021 per block, never_used 1021 gives index
        // 0, then 1020 gives index 1.
        record = record_at(chunk, block, chunk->records_per_block - block->never_used);
        --block->never_used;
    }
    if (!block->free_count && !block->never_used)
        leave_with_room(chunk, block);
    return record;
}

// The allocator itself returns only what lies behind the last piece in use.
static void free_block(QdlMemChunk *chunk, Block *block)
{
    constexpr size_t worth_asking = 64 << 20;
    free(block);
    chunk->freed += chunk->block_size;
    // With blocks of 16 KiB this comes about once in 4096 freed blocks, which keeps the costly
    // trim rare.
    if (chunk->freed >= worth_asking) {
        malloc_trim(0);
        chunk->freed = 0;
    }
}

void qdl_mem_chunk_free(QdlMemChunk *chunk, void *record)
{
    // The block size is a power of two, so clearing the low bits leaves the block's start. The
    // record must come from this same pool, or the mask yields a wrong header.
    auto *block = reinterpret_cast<Block *>(reinterpret_cast<uintptr_t>(record) & ~(chunk->block_size - 1));
    // Must be read before the record is counted as free, since afterwards the block always has
    // room.
    const bool was_full = !block->free_count && !block->never_used;
    auto *link = static_cast<FreeRecord *>(record);
    link->next = block->free_records;
    block->free_records = link;
    ++block->free_count;
    if (was_full)
        enter_with_room(chunk, block);
    // The last block with room stays, so that a record taken and given back in turn doesn't cost a block each time.
    if (!block_in_use(chunk, block) && (block->next_with_room || block->previous_with_room)) {
        leave_with_room(chunk, block);
        // The last block fills the gap, so removal needs no search; its index must follow it. If
        // the block is itself the last, this changes nothing.
        chunk->blocks[block->index] = chunk->blocks.back();
        chunk->blocks[block->index]->index = block->index;
        chunk->blocks.pop_back();
        free_block(chunk, block);
    }
}

void qdl_mem_chunk_foreach_leak(QdlMemChunk *chunk, void (*func)(void *, void *), void *user_data)
{
    // A copy is sorted, because each block's index must go on matching its place in the pool's own
    // vector.
    std::vector<Block *> blocks = chunk->blocks;
    std::sort(blocks.begin(), blocks.end(), [](const Block *a, const Block *b) { return a->serial < b->serial; });
    std::vector<void *> in_use;
    for (Block *block : blocks) {
        std::unordered_set<void *> given_back;
        for (FreeRecord *record = block->free_records; record; record = record->next)
            given_back.insert(record);
        // Records past this bound were never handed out, and their contents mean nothing.
        for (size_t i = 0; i < chunk->records_per_block - block->never_used; ++i)
            if (void *record = record_at(chunk, block, i); !given_back.contains(record))
                in_use.push_back(record);
    }
    for (void *record : in_use)
        func(record, user_data);
}

#endif

void *qdl_mem_chunk_alloc0(QdlMemChunk *chunk)
{
    return memset(qdl_mem_chunk_alloc(chunk), 0, chunk->record_size);
}

void qdl_mem_chunk_destroy(QdlMemChunk *chunk, bool expected_leaks)
{
    g_return_if_fail(chunk != nullptr);
    // Counted before the release, while the pool's records of use still exist.
    if (const size_t leaked = expected_leaks ? 0 : records_in_use(chunk))
        g_warning("Leaked %d nodes from %s.", int(leaked), chunk->name.c_str());
    release_all(chunk);
    delete chunk;
}
