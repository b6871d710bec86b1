// What the sources of this folder share and nobody else needs.

#pragma once

#include "core/io/xml_node.h"
#include "core/plugin/loader.h"

#include <glib/gi18n-lib.h>

// Leaves a failure, or null, where the caller may want it.
inline void leave(OwnedError *ret_error, OwnedError error)
{
    if (ret_error)
        *ret_error = std::move(error);
}

// Calls `func` with each child element of that name; `parent` may be null.
template <class Func>
void each_child(const xmlNode *parent, const char *name, Func &&func)
{
    for (xmlNode *child = parent ? parent->children : nullptr; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE && xmlStrEqual(child->name, reinterpret_cast<const xmlChar *>(name)))
            func(child);
}

// The text of the child element in the user's language.
std::optional<std::string> child_text_by_lang(const xmlNode *parent, const char *name);

// The operations of QdlPlugin as a module of object types, in activation.cpp.
gboolean plugin_load_types(GTypeModule *module);
void plugin_unload_types(GTypeModule *module);

// Switches off the services that are still registered after a failed activation. False when one of them is in use: the
// plugin must then be kept.
bool plugin_retire(QdlPlugin *plugin);
void plugin_release_loader(QdlPlugin *plugin);

// Gives a plugin the loader that its description asks for.
void plugin_get_loader_if_needed(QdlPlugin *plugin, OwnedError *ret_error);

// The loaders that plugins provide, by "plugin:service".
void plugins_register_loader(const char *loader_id, QdlPluginService *service);
void plugins_unregister_loader(const char *loader_id);
QdlPluginService *plugins_find_loader(const char *loader_id); // or null

// What is remembered of a plugin's folder, so that the next start needn't read its description.
enum PluginStateAge {
    AGE_STALE, // not met by a scan yet
    AGE_KNOWN,
    AGE_NEW // a new folder, or one that holds another plugin now
};
struct PluginStateRecord {
    std::string state; // of plugin.xml: differs after each change
    std::string plugin_id;
    PluginStateAge age = AGE_STALE;
};
struct PluginFileStates {
    std::map<std::string, PluginStateRecord> by_folder;
    bool changed = false; // a description was read
};
void plugin_file_states_load(PluginFileStates *states);
void plugin_file_states_save(const PluginFileStates &states);

// The plugins of all folders, with a reference each; every description that can't be read is an error.
std::vector<QdlPlugin *> plugin_info_list_read_for_all_dirs(PluginFileStates *states, OwnedError *ret_error);
