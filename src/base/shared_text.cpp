/*
 * Keeps one counted record per distinct text, found through a table and stored in a record pool.
 * Getting a text either adds a reference to the record found or enters a new one with a count of
 * 1. The table itself holds no reference, so the last unref removes the entry. qdl_string_init
 * must come before all other calls.
 */
#include "base/shared_text.h"

#include "base/record_pool.h"

#include <cstdio>
#include <string_view>
#include <unordered_map>

// The keys are the records' own texts.
using Table = std::unordered_map<std::string_view, QdlString *>;
static Table *table;
static QdlMemChunk *pool;

static QdlString *find(std::string_view text)
{
    // The reference is added here, so both getters return a found record as it is.
    auto found = table->find(text);
    return found == table->end() ? nullptr : qdl_string_ref(found->second);
}

static QdlString *enter(char *text)
{
    auto *string = static_cast<QdlString *>(qdl_mem_chunk_alloc(pool));
    *string = {1, text};
    // The key views the record's own text, so that text must stay unchanged and in place while the
    // entry exists.
    table->emplace(text, string);
    return string;
}

QdlString *qdl_string_get(const char *text)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    QdlString *string = find(text);
    return string ? string : enter(g_strdup(text));
}

QdlString *qdl_string_get_nocopy(char *text)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    QdlString *string = find(text);
    if (!string)
        return enter(text);
    g_free(text);
    return string;
}

QdlString *qdl_string_ref(QdlString *string)
{
    g_return_val_if_fail(string != nullptr, nullptr);
    ++string->ref_count;
    return string;
}

void qdl_string_unref(QdlString *string)
{
    g_return_if_fail(string != nullptr);
    g_return_if_fail(string->ref_count > 0);
    if (--string->ref_count > 0)
        return;
    // The entry goes first, since its key points into the text freed next.
    table->erase(string->str);
    g_free(string->str);
    qdl_mem_chunk_free(pool, string);
}

void qdl_string_init()
{
    table = new Table;
    pool = qdl_mem_chunk_new("string pool", sizeof(QdlString), 16 * 1024);
}

void qdl_string_shutdown()
{
    // Frees only the texts; the records stay for qdl_mem_chunk_destroy to count and release.
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            auto *string = static_cast<QdlString *>(record);
            fprintf(stderr, "Leaking string [%s] with ref_count=%d.\n", string->str, string->ref_count);
            g_free(string->str);
        },
        nullptr);
    delete table;
    table = nullptr;
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}
