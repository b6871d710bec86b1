// Autoformat templates are files in folders; each folder names its category, and folders whose categories have the same
// name form one group.

#pragma once

#include "core/style/autoformat.h"

struct FormatTemplateCategoryGroup {
    std::vector<FormatTemplateCategory> categories; // all of the same name
    std::string name, description;
};

// Null when there is no such file, or after saying what is wrong with it.
FormatTemplate *format_template_new_from_file(const char *filename, QdlCmdContext *cc);

// All categories, from the folders that the preferences name.
std::vector<FormatTemplateCategoryGroup> category_group_list_get();
// In the order of their names; the group must outlive them.
std::vector<OwnedTemplate> category_group_get_templates_list(const FormatTemplateCategoryGroup &group,
                                                             QdlCmdContext *cc);
