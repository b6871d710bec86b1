// Writes the schemas of the preferences, one for each folder of the table of keys, to standard output.

#include <algorithm>
#include <cstring>
#include <iostream>
#include <map>
#include <string>

struct Row {
    const char *type, *key, *initial, *summary;
};
// Both macros turn a line of the table into a Row and drop what a schema has no use for. #initial
// keeps the value as it is spelled, so a string keeps its quotes, as the default of a schema
// needs.
static const Row rows[] = {
#define PREFERENCE(stage, type, key, field, initial, summary, ...) {type, key, #initial, summary},
#define STORED(type, key, initial, summary) {type, key, #initial, summary},
#include "core/prefs/key_table.h"
};

static std::string with(std::string text, char what, char instead)
{
    std::replace(text.begin(), text.end(), what, instead);
    return text;
}

int main()
{
    // Sorted by folder, while the keys within one keep the order of the table.
    std::map<std::string, std::string> folders; // with their keys
    for (const Row &row : rows) {
        const std::string path = row.key, summary = row.summary;
        // A key a/b_c goes to folder a under the name b-c. The first line of the summary stays the
        // summary, and the rest becomes the description.
        const size_t slash = path.rfind('/'), line = summary.find('\n');
        // Names of keys may not hold "_".
        folders[path.substr(0, slash)] +=
            "    <key name=\"" + with(path.substr(slash + 1), '_', '-') + "\" type=\"" + row.type + "\">\n" +
            "      <default>" + (strcmp(row.type, "as") == 0 ? "[]" : row.initial) + "</default>\n" +
            "      <summary>" + summary.substr(0, line) + "</summary>\n" +
            (line == std::string::npos ? "" : "      <description>" + summary.substr(line + 1) + "</description>\n") +
            "    </key>\n";
    }
    std::cout << "<schemalist gettext-domain=\"quadrel\">\n";
    for (const auto &[folder, keys] : folders)
        std::cout << "  <schema id=\"quadrel." << with(folder, '/', '.') << "\" path=\"/apps/quadrel/" << folder
                  << "/\">\n"
                  << keys << "  </schema>\n";
    std::cout << "</schemalist>\n";
}
