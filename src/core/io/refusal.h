// Telling a person why something isn't done: in a whole sentence, which names what is in the way and, where there is
// something to do about it, says that too. What was typed and means nothing is qdl_cmd_context_error_invalid's to say.

#pragma once

#include <string>

struct QdlCmdContext;

void qdl_cmd_context_refuse(QdlCmdContext *cc, const std::string &reason);
