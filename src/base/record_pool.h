// Pools of equally sized records: values, cells, expression nodes and all else that exists by the hundred thousand.
//
// Taking and giving back a record costs a few pointer operations. A record has no header of its own: memory comes in
// blocks whose address tells the block of each record in it. A block goes back to the system when all its records have
// been given back. Each pool has one owner, which creates it at start-up and destroys it at shut-down.
//
// Built with QUADREL_PLAIN_POOLS, every record is a piece of the general allocator, so that a memory checker sees its use
// after it was given back.

#pragma once

#include <cstddef>

struct QdlMemChunk;

// An empty pool. `name` appears in the leak report. `block_size` is a wish, rounded up to a power of two.
QdlMemChunk *qdl_mem_chunk_new(const char *name, size_t record_size, size_t block_size);

// Ends the pool and all its records. Unless leaks are expected, records still in use are counted in a warning.
void qdl_mem_chunk_destroy(QdlMemChunk *chunk, bool expected_leaks);

void *qdl_mem_chunk_alloc(QdlMemChunk *chunk);  // its contents are not set
void *qdl_mem_chunk_alloc0(QdlMemChunk *chunk); // all zero
void qdl_mem_chunk_free(QdlMemChunk *chunk, void *record);

// Calls `func` for every record still in use, from the oldest block to the newest and by address within each. It must
// not take or give back any.
void qdl_mem_chunk_foreach_leak(QdlMemChunk *chunk, void (*func)(void *record, void *user_data), void *user_data);
