// Charts in files: an element for each object of the tree, with its properties, its own content and its data.
//
//     <OvgObject type="OvgGraph">
//       <property name="theme-name">Default</property>
//       <OvgObject role="Chart"> ... <data><dimension id="0" type="OvDataScalarStr">Sales</dimension></data> ...
//
// Which properties are kept, in files and copies, their flags say. A value that is an object writes and reads itself: it
// implements OvgPersist. What can't be read is skipped with a warning, except that objects of missing modules are kept
// as they are and written back.

#pragma once

#include "charts/object.h"
#include "office/color.h"

#include <gsf/gsf-libxml.h>

#include <string>

constexpr GParamFlags OVG_PARAM_PERSISTENT = GParamFlags(0x100);
constexpr GParamFlags OVG_PARAM_SAVE_ALWAYS = GParamFlags(0x200); // also at its default

// For tables of properties: persistent(property_double("padding_pts")).
inline GParamSpec *persistent(GParamSpec *spec, GParamFlags more = GParamFlags(0))
{
    spec->flags = GParamFlags(spec->flags | OVG_PARAM_PERSISTENT | more);
    return spec;
}

struct OvgPersist; // any object that implements the interface
struct OvgPersistIface : GTypeInterface {
    bool (*dom_load)(OvgPersist *gp, xmlNode *node);
    void (*dom_save)(const OvgPersist *gp, xmlNode *node);
    void (*sax_save)(const OvgPersist *gp, GsfXMLOut *output); // the same content
};

G_BEGIN_DECLS

GType ovg_persist_get_type();
inline bool IS_OVG_PERSIST(const void *object)
{
    return object_is_a(object, ovg_persist_get_type());
}
inline OvgPersist *OVG_PERSIST(void *object)
{
    return static_cast<OvgPersist *>(object);
}
bool ovg_persist_dom_load(OvgPersist *gp, xmlNode *node);
void ovg_persist_dom_save(const OvgPersist *gp, xmlNode *node);
void ovg_persist_sax_save(const OvgPersist *gp, GsfXMLOut *output);

xmlNode *ovg_object_write_xml(const OvgObject *obj, xmlDoc *doc); // a new element for the caller to place
void ovg_object_write_xml_sax(const OvgObject *obj, GsfXMLOut *output);
// Without a parent the caller owns the object. Null when the element can't be read.
OvgObject *ovg_object_new_from_xml(OvgObject *parent, xmlNode *node);
void ovg_read_again(); // what could not be read for want of a module, in all charts that there are
void ovg_object_set_arg(const char *name, const char *value, OvgObject *obj); // a property from its text

void ovg_object_copy_unread(OvgObject *copy, const OvgObject *src); // what is kept of the source's file for later
void ovg_object_unread_parent_changed(OvgObject *obj, bool was_set);
void ov_xml_out_add_color(GsfXMLOut *output, const char *id, OvColor color);

// A new object of the class that a file names, if that is `base` or derived from it; null otherwise.
GObject *ovg_instance_of(const char *type_name, GType base);

G_END_DECLS

std::string ovg_object_as_text(const OvgObject *obj); // as in a file: charts with the same text are alike
