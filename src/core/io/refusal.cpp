/*
 * Reports a reason through the context as a GError that borrows the string's characters.
 */
#include "core/io/refusal.h"

#include "core/io/cmd_context.h"

void qdl_cmd_context_refuse(QdlCmdContext *cc, const std::string &reason)
{
    const GError error = {qdl_error_invalid(), 0, const_cast<char *>(reason.c_str())};
    qdl_cmd_context_error(cc, &error);
}
