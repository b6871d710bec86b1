// Shared texts: one record for each distinct text, counted by its holders.
//
// Two texts are equal exactly when their records are the same, which makes comparing cell texts and recognising the
// standard errors a comparison of pointers. A record lives while somebody holds a reference; its text never changes.

#pragma once

#include <glib.h>

G_BEGIN_DECLS

typedef struct _QdlString {
    int ref_count;
    char *str; // UTF-8, owned by the record
} QdlString;

// The record of a text. The caller owns one reference, also where the record exists already.
QdlString *qdl_string_get(const char *text);
// The same; takes over `text`, which must be for g_free.
QdlString *qdl_string_get_nocopy(char *text);

QdlString *qdl_string_ref(QdlString *string);
void qdl_string_unref(QdlString *string);

// Part of the core's start-up and shut-down. Texts still held at the end are named on standard error.
void qdl_string_init(void);
void qdl_string_shutdown(void);

G_END_DECLS

#ifdef __cplusplus
#include "base/own.h"

// The owner of one reference to a shared text.
class SharedText : public Counted<QdlString, qdl_string_ref, qdl_string_unref> {
public:
    SharedText() = default;
    explicit SharedText(const char *text) : Counted(text ? qdl_string_get(text) : nullptr) {}

    const char *c_str() const { return *this ? get()->str : nullptr; }
};
#endif
