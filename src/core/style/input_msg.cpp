/*
 * Defines a GObject class that keeps a title and a message, either of which may be missing and
 * then reads as an empty string.
 */
#include "core/style/input_msg.h"

GType qdl_input_msg_get_type()
{
    // Registers on the first call only; later ones return the same type.
    static const GType type =
        object_class_register<QdlInputMsg, QdlInputMsgFields, QdlInputMsgClass>("QdlInputMsg", G_TYPE_OBJECT, nullptr);
    return type;
}

QdlInputMsg *qdl_input_msg_new(const char *msg, const char *title)
{
    auto *imsg = static_cast<QdlInputMsg *>(g_object_new(qdl_input_msg_get_type(), nullptr));
    imsg->msg = SharedText(msg);
    imsg->title = SharedText(title);
    return imsg;
}

const char *qdl_input_msg_get_msg(const QdlInputMsg *imsg)
{
    return imsg->msg ? imsg->msg.c_str() : "";
}

const char *qdl_input_msg_get_title(const QdlInputMsg *imsg)
{
    return imsg->title ? imsg->title.c_str() : "";
}
