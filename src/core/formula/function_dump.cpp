/*
 * Writes a file about the registered functions that have a help text, either the texts themselves
 * or an HTML table of their implementation and test status. Both writers get the same list, which
 * is loaded, filtered and sorted first; the table relies on that order to put each category under
 * one heading. A file that can't be written ends the program.
 */
#include "core/formula/function.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

// Whom people write to about a function. A build may name somebody else.
#ifndef QUADREL_CONTACT_ADDRESS
#define QUADREL_CONTACT_ADDRESS "functions@quadrel.example"
#endif

namespace
{
struct Status {
    const char *label;
    const char *color;
};
} // namespace

// Indexed by a function's impl_status, so the entries have to keep the order of that enum, and a
// new enumerator needs its entry at the same place.
static const Status impl_statuses[] = {{"Exists", "FFFFFF"},
                                       {"Unimplemented", "FF7662"},
                                       {"Subset", "FFF79D"},
                                       {"Complete", "AEF8B5"},
                                       {"Superset", "16E49E"},
                                       {"Subset with_extensions", "59FFF2"},
                                       {"Under development", "FF6C00"},
                                       {"Unique to Quadrel", "44BE18"}};
// Indexed by test_status under the same rule.
static const Status test_statuses[] = {{"Unknown", "FFFFFF"},
                                       {"No Testsuite", "FF7662"},
                                       {"Basic", "FFF79D"},
                                       {"Exhaustive", "AEF8B5"},
                                       {"Under Development", "FF6C00"}};

static const char *category(const QdlFunc *func)
{
    return func->fn_group ? func->fn_group->display_name.c_str() : "";
}

// Those with a help text, by category and name.
static std::vector<QdlFunc *> documented_functions()
{
    // A stub has no help text until it is loaded, so loading has to come before the filter, which
    // would drop it otherwise.
    std::vector<QdlFunc *> functions = qdl_func_get_all();
    for (QdlFunc *func : functions)
        if (func->fn_type == QDL_FUNC_TYPE_STUB)
            qdl_func_load_stub(func);
    std::erase_if(functions, [](const QdlFunc *func) { return !func->help; });
    std::ranges::sort(functions, [](const QdlFunc *a, const QdlFunc *b) {
        const int order = strcmp(category(a), category(b));
        return order ? order < 0 : g_ascii_strcasecmp(a->name.c_str(), b->name.c_str()) < 0;
    });
    return functions;
}

static void write_help(FILE *out, const std::vector<QdlFunc *> &functions)
{
    for (const QdlFunc *func : functions)
        fprintf(out, "@CATEGORY=%s\n%s\n\n", _(category(func)), _(func->help));
}

static void write_status(FILE *out, const Status &status, const char *name, const char *subject)
{
    // The address becomes part of the format string, so it has to be a string literal without a
    // percent sign.
    fprintf(out, "    <td bgcolor=#%s><a href=\"mailto:" QUADREL_CONTACT_ADDRESS "?subject=Re: %s %s\">%s</a></td>\n",
            status.color, name, subject, status.label);
}

static void write_table(FILE *out, const std::vector<QdlFunc *> &functions)
{
    fputs("<table border=1>\n", out);
    // Functions without a group have an empty category and sort first; as this starts out null,
    // they get no heading.
    const QdlFuncGroup *group = nullptr;
    for (const QdlFunc *func : functions) {
        if (func->fn_group != group) {
            group = func->fn_group;
            fprintf(out,
                    "<tr><td><h1>%s</h1></td><td><b>Function</b></td><td><b>Implementation</b></td>"
                    "<td><b>Testing</b></td></tr>\n",
                    category(func));
        }
        const char *name = func->name.c_str();
        // The page is named in capitals, so sum links to doc/quadrel-SUM.html. The temporary copy
        // lives until fprintf has returned.
        fprintf(out, "<tr><td></td>\n    <td><a href =\"doc/quadrel-%s.html\">%s</a></td>\n",
                OwnedText(g_ascii_strup(name, -1)).get(), name);
        write_status(out, impl_statuses[func->impl_status], name, "implementation");
        write_status(out, test_statuses[func->test_status], name, "testing");
        fputs("</tr>\n", out);
    }
    fputs("</table>\n", out);
}

void function_dump_defs(const char *filename, int dump_type)
{
    g_return_if_fail(filename != nullptr);
    FILE *out = fopen(filename, "w");
    bool written = out;
    if (out) {
        (dump_type ? write_help : write_table)(out, documented_functions());
        // Asked before closing, after which the stream is gone. Closing writes out what is still
        // buffered and can fail by itself, so fclose stands first in its condition and is called
        // even after an earlier error.
        written = !ferror(out);
        written = fclose(out) == 0 && written;
    }
    if (!written) {
        printf(_("Cannot create file %s\n"), filename);
        exit(1);
    }
}
