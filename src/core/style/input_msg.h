// What a cell tells the person who enters it.

#pragma once

#include "base/object.h"
#include "base/shared_text.h"

struct QdlInputMsgFields {
    SharedText title, msg;
};
struct QdlInputMsg : GObject, QdlInputMsgFields {};
struct QdlInputMsgClass : GObjectClass {};

GType qdl_input_msg_get_type();
QdlInputMsg *qdl_input_msg_new(const char *msg, const char *title); // either may be null
const char *qdl_input_msg_get_msg(const QdlInputMsg *imsg);         // "" when there is none
const char *qdl_input_msg_get_title(const QdlInputMsg *imsg);
