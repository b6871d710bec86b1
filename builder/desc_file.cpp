/*
 * Reads a description, a text in sections whose lines are nested by TABs, into a file_s, and
 * writes it back. The text is cleaned and cut into lines once; then one reader after another goes
 * over the same lines and picks out its own sections. Tables come first, because the readers of
 * subtables and locations use them. What a reader doesn't understand is kept as text with the
 * record before it where there is one, and comments with the record after them, so that writing
 * can put both back. Writing goes through the sections in a fixed order, with the view windows
 * last, as they depend on the text before them.
 */
#include "builder/desc_file.h"

#include "base/file_successor.h"
#include "base/own.h"
#include "base/text.h"

#include <algorithm>
#include <span>

// Reading

namespace
{

// Both views point into the text given to lines_of, which must outlive the lines. For "\t\ttitle:
// Text\n" the text is "title: Text" and the depth is 2.
struct Line {
    std::string_view whole; // with its newline
    std::string_view text;  // trimmed
    int number;             // from 1
    // Counts the TABs at the front; blanks don't add to it.
    int depth;
};

struct Pair {
    std::string first;
    std::optional<std::string> second; // none when the line lacks the separator
};

// Keeps the lines that nobody here understands with their record, and with them what stands deeper below.
class OtherLines {
public:
    // The lines that follow are added through the pointer, so the record has to stay in place. The
    // records are held by unique_ptr, so a growing list doesn't move them.
    void keep(const Line &line, std::string &record)
    {
        kept = &record;
        depth = line.depth;
        record += line.whole;
    }
    // True if the line belongs to the kept one and is dealt with. After a line kept at depth 3,
    // lines at 4 and 5 go along, and the first at 3 or less ends it, even if deeper ones come
    // later.
    bool go_on(const Line &line)
    {
        if (kept && line.depth > depth)
            *kept += line.whole;
        else
            kept = nullptr;
        return kept;
    }

private:
    std::string *kept = nullptr;
    int depth = 0;
};

struct Reports {
    std::string &text;

    void add(const Line &line, const char *what, std::string_view about)
    {
        text += text_printf("Line %02d, %s: ", line.number, what);
        text.append(about).append(",\n");
    }
};

} // namespace

// Only the first separator counts: "a=b=c" gives "a" and "b=c". An empty second part, as in "a=",
// is not the same as none, as in "a", and set_option passes the difference on.
static Pair split(const Line &line, char separator)
{
    const size_t place = line.text.find(separator);
    if (place == line.text.npos)
        return {std::string(line.text), std::nullopt};
    return {std::string(trimmed(line.text.substr(0, place))), std::string(trimmed(line.text.substr(place + 1)))};
}

static std::vector<Line> lines_of(std::string_view text)
{
    std::vector<Line> lines;
    while (!text.empty()) {
        // Without a further newline, find gives npos and the rest of the text is the last line.
        // The text isn't empty here, so its size less one can't wrap round. In "ab\ncd" the lines
        // are 3 and 2 characters long.
        const std::string_view whole = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
        const size_t depth = std::min(whole.find_first_not_of('\t'), whole.size());
        lines.push_back({whole, trimmed(whole), int(lines.size()) + 1, int(depth)});
        text.remove_prefix(whole.size());
    }
    return lines;
}

// Ignores the case of ASCII letters, so keywords, types and section lines are found in whatever
// case they were typed.
static bool is(std::string_view text, std::string_view word)
{
    return qdl_ascii_strcase_equal(text, word);
}
static bool begins(std::string_view text, std::string_view word)
{
    return is(text.substr(0, word.size()), word);
}

// Takes off the newline first and then a return before it. Blanks stay, since is_line must see
// them.
static std::string_view without_end(std::string_view whole)
{
    for (const char end : {'\n', '\r'})
        if (whole.ends_with(end))
            whole.remove_suffix(1);
    return whole;
}

// Lines that give the file its structure have nothing else on them, not even a blank.
static bool is_line(const Line &line, std::string_view words)
{
    return is(without_end(line.whole), words);
}

namespace
{
// In the order in which they are written.
enum Section { TABLES, SUBTABLES, ACTIONS, PLUGINS_OPTIONS, LOCATIONS, MISC };
} // namespace
// Indexed by Section, so the two have to stay in the same order.
static const char *const openings[] = {"Begin tables",          "Begin subtables", "Begin actions",
                                       "Begin plugins_options", "Begin locations", "Begin misc"};

// The lines between each opening line and the next "End". No other line closes a section.
static std::vector<std::span<const Line>> sections(const std::vector<Line> &lines, Section section)
{
    std::vector<std::span<const Line>> found;
    for (size_t at = 0; at < lines.size(); ++at) {
        if (!is_line(lines[at], openings[section]))
            continue;
        // The spans point into lines. A section without an "End" runs on to the next one, over any
        // opening line in between, or to the end of the file. As each kind of section is searched
        // for separately, the later section is still found, and its lines then belong to both.
        const size_t begin = at;
        while (++at < lines.size() && !is_line(lines[at], "End"))
            ;
        found.emplace_back(lines.begin() + begin + 1, lines.begin() + at);
    }
    return found;
}

namespace
{
// Comments stay with the record that comes next, or behind the last one.
class Remarks {
public:
    // Readers ask this first for each line; true means that the comment now waits for the next
    // record. Once another section's opening line has come by, nothing more is taken until
    // open_section, or both sections would keep the same comments.
    bool take(const Line &line, bool is_remark)
    {
        // Without its "End" a section goes on in the next one, whose comments those are.
        is_over |= std::ranges::any_of(openings, [&](const char *words) { return is_line(line, words); });
        if (is_over || !is_remark)
            return false;
        waiting += line.whole;
        return true;
    }
    // Empties the store, so that no comment ends up with two records.
    std::string give() { return std::exchange(waiting, {}); }
    void open_section() { is_over = false; } // behind the last record of one is before the first of the next

private:
    std::string waiting;
    bool is_over = false;
};
} // namespace

// Lines without a depth say nothing within a section. Where a record could stand there are comments, too, but a name can begin
// with the same letter.
static bool is_remark(const Line &line, int record_depth)
{
    // With records at depth 2, "\t\t# old" is a comment, but "\t\t#1: Text" has a colon and may be
    // a record.
    return line.depth == 0 ? !line.text.empty()
                           : (line.depth == 1 || line.depth == record_depth) && line.text.starts_with('#') &&
                                 line.text.find(':') == line.text.npos;
}

// Translated names and descriptions, which fields, subtables and subfields have alike.
static bool read_translation(const Pair &option, std::vector<TextPair> &i18n, std::vector<TextPair> &descriptions)
{
    // "description_" must be tried before "description", or "description_de" would leave "_de"
    // instead of "de". A plain "description" has an empty key.
    for (const std::string_view name : {"i18n_", "description_", "description"})
        if (begins(option.first, name)) {
            auto &list = name[0] == 'i' ? i18n : descriptions;
            list.push_back({option.second.value_or(""), option.first.substr(name.size())});
            return true;
        }
    return false;
}

// An option without a separator is set to null, and write_property then leaves it out.
static void set_option(property_list &properties, const char *name, const std::optional<std::string> &value)
{
    prop_set(properties, name, value ? value->c_str() : nullptr);
}

static void read_field(const Line &line, table &table, Reports &reports)
{
    const Pair parts = split(line, ':');
    const std::string type = parts.second.value_or("");
    auto added = std::make_unique<field>();
    added->name = parts.first;
    if (begins(type, "Record ") || begins(type, "Records"))
        reports.add(line, "Record(s) field type not supported", added->name);
    // Holds the type as it was written until a known one matches. What stays here is a type that
    // nobody knew, and write_table puts it back unchanged.
    added->other_type = type;
    for (size_t code = 0; code < field_types.size(); ++code)
        if (is(type, field_types[code].key)) {
            added->type = field_type(code);
            added->other_type.clear();
        }
    table.fields.push_back(std::move(added));
}

static void read_field_option(const Line &line, field &field, OtherLines &others, Reports &reports)
{
    const Pair option = split(line, '=');
    // Translations are tried first, as they aren't unknown options and must not be reported as
    // such.
    if (read_translation(option, field.i18n, field.descriptions))
        return;
    if (is(option.first, "format")) {
        set_option(field.properties, "FORMAT", option.second);
    } else if (is(option.first, "default")) {
        set_option(field.properties, "DEFAULT", option.second);
    } else if (is(option.first, "type")) {
        set_option(field.properties, "TYPE", option.second);
    } else {
        reports.add(line, "Unkown field option", option.first);
        others.keep(line, field.other_lines);
    }
}

// A field has a type, which such a comment lacks: "# its title: as on the cover".
static bool is_remark_on_field(const Line &line)
{
    // is_remark leaves lines with a colon alone, and this looks at what follows the colon. "#
    // sizes: Records of x" stays a field, since its type begins with "Record", although that isn't
    // supported.
    const std::string type = split(line, ':').second.value_or("");
    return line.depth == 2 && line.text.starts_with('#') && !begins(type, "Record") &&
           std::ranges::none_of(field_types, [&](const vocabulary &known) { return is(type, known.key); });
}

static void read_tables(const std::vector<Line> &lines, file_s &file, Reports &reports)
{
    Remarks remarks;
    // Comments after the last field have no record to come, so they join that field's other lines
    // and are written right behind it. If there is no field at all, they go before the section.
    std::string *behind = &file.remarks[TABLES]; // the last record
    for (const auto section : sections(lines, TABLES)) {
        table *last_table = nullptr;
        field *last_field = nullptr;
        OtherLines others;
        remarks.open_section();
        for (const Line &line : section) {
            // Comments are taken out before the depth is looked at, so they are neither reported
            // nor read as tables or fields.
            if (remarks.take(line, is_remark(line, 2) || is_remark_on_field(line)))
                continue;
            if (line.depth > 3)
                reports.add(line, "Unkown indentation depth", line.text);
            // A blank line is dropped before go_on sees it, so it doesn't end a run of kept lines.
            if (line.text.empty() || others.go_on(line))
                continue;
            if (line.depth == 1) {
                Pair parts = split(line, ':');
                last_table = file.tables.emplace_back(std::make_unique<table>()).get();
                last_table->name = std::move(parts.first);
                last_table->alias = std::move(parts.second);
                last_table->remarks = remarks.give();
            } else if (line.depth == 2 && last_table) {
                read_field(line, *last_table, reports);
                // read_field adds a field for every line that it gets, even for a type it reports,
                // so the last one is this line's.
                last_field = last_table->fields.back().get();
                last_field->remarks = remarks.give();
            } else if (line.depth == 3 && last_field) {
                read_field_option(line, *last_field, others, reports);
            } else if (line.depth > 3 && last_field) {
                others.keep(line, last_field->other_lines);
            }
        }
        if (last_field)
            behind = &last_field->other_lines;
    }
    *behind += remarks.give();
}

// Adds the kinds of one "viewable as" line. The dot that ends the list goes with the last one's last character.
static void read_view_kinds(std::string_view list, std::vector<std::string> &kinds)
{
    size_t comma;
    // Runs at least once, so there is a last kind even for an empty list. "form, table." gives
    // "form" and then "table.", which loses its dot below.
    do {
        comma = list.find(',');
        kinds.emplace_back(trimmed(list.substr(0, comma)));
        list.remove_prefix(std::min(comma + 1, list.size()));
    } while (comma != list.npos);
    if (std::string &last = kinds.back(); !last.empty())
        last = std::string(trimmed(text_cut(last, last.size() - 1)));
}

static void read_subtables(const std::vector<Line> &lines, file_s &file, Reports &reports)
{
    const std::string_view viewable = "viewable as";
    Remarks remarks;
    std::string *behind = &file.remarks[SUBTABLES]; // the last record
    for (const auto section : sections(lines, SUBTABLES)) {
        subtable *last = nullptr;
        subfield *last_subfield = nullptr;
        // default_kind says that the subtable still has the kinds it was made with. in_fields says
        // that lines at depth 3 name fields.
        bool default_kind = false, in_fields = false;
        OtherLines others;
        remarks.open_section();
        for (const Line &line : section) {
            if (remarks.take(line, is_remark(line, 3)))
                continue;
            if (line.depth > 4)
                reports.add(line, "Unkown indentation depth", line.text);
            if (line.text.empty() || others.go_on(line))
                continue;
            if (line.depth == 1) {
                const Pair parts = split(line, ':');
                last = file.subtables.emplace_back(std::make_unique<subtable>()).get();
                last->name = parts.first;
                last->table = parts.second.value_or("");
                last->remarks = remarks.give();
                default_kind = true;
            } else if (line.depth == 2) {
                // Any line at depth 2 ends the list of fields, and only the heading below starts
                // one again.
                in_fields = false;
                if (!last || read_translation(split(line, '='), last->i18n, last->descriptions))
                    continue;
                if (begins(line.text, viewable)) {
                    // The first "viewable as" line replaces the kinds that a new subtable starts
                    // with; further ones add to it.
                    if (std::exchange(default_kind, false))
                        last->viewable_as.clear();
                    read_view_kinds(trimmed(line.text.substr(viewable.size())), last->viewable_as);
                } else if (is(line.text, "with only the following fields")) {
                    in_fields = true;
                } else if (is(line.text, "with every fields.")) {
                    // Deletes the subfields read so far, so last_subfield must not point to one of
                    // them any longer.
                    last->subfields.clear();
                    last->has_every_field = true;
                    last_subfield = nullptr;
                } else {
                    reports.add(line, "Unkown subfield option", line.text);
                    others.keep(line, last->other_lines);
                }
            } else if (line.depth == 3 && in_fields) {
                const Pair parts = split(line, ':');
                // Has to come before the new subfield joins the list, and needs the tables that
                // were read before.
                list_every_field(file, *last);
                last_subfield = last->subfields.emplace_back(std::make_unique<subfield>()).get();
                last_subfield->name = parts.first;
                last_subfield->alias = parts.second.value_or("");
                last_subfield->remarks = remarks.give();
            } else if (line.depth == 4 && in_fields && last_subfield) {
                // Unlike unknown options of a field, these are kept without a report.
                if (!read_translation(split(line, '='), last_subfield->i18n, last_subfield->descriptions))
                    others.keep(line, last_subfield->other_lines);
            } else if (line.depth > 4 && last) {
                others.keep(line, last->other_lines);
            }
        }
        if (last)
            behind = last_subfield ? &last_subfield->other_lines : &last->other_lines;
    }
    *behind += remarks.give();
}

// Actions and plugin options aren't taken apart. Several sections of a kind become one text, and
// lines without a depth are left to read_remarks.
static std::string read_lines(const std::vector<Line> &lines, Section section)
{
    std::string text;
    for (const auto part : sections(lines, section))
        for (const Line &line : part)
            if (line.depth > 0)
                text += line.whole;
    return text;
}

static void read_locations(const std::vector<Line> &lines, file_s &file, Reports &reports)
{
    Remarks remarks;
    std::string *behind = &file.remarks[LOCATIONS]; // the last record
    for (const auto section : sections(lines, LOCATIONS)) {
        tlocation *block = nullptr;
        location *last = nullptr;
        OtherLines others;
        remarks.open_section();
        for (const Line &line : section) {
            // A table's name may begin with "#". A line at depth 1 that names a table already read
            // is therefore a block and not a comment.
            const auto is_table = [&] { return line.depth == 1 && find_name(file.tables, line.text); };
            if (remarks.take(line, is_remark(line, 2) && !is_table()))
                continue;
            if (line.depth > 3)
                reports.add(line, "Unkown indentation depth for locations", line.text);
            // Blank lines aren't skipped here: a single TAB on a line begins a block whose table
            // has an empty name, and it is written back like that.
            if (others.go_on(line))
                continue;
            if (line.depth == 1) {
                block = file.tlocs.emplace_back(std::make_unique<tlocation>()).get();
                block->table = line.text;
                block->remarks = remarks.give();
            } else if (line.depth == 2 && block) {
                last = block->locations.emplace_back(std::make_unique<location>()).get();
                last->path = line.text;
                last->remarks = remarks.give();
            } else if (line.depth == 3 && last) {
                const Pair option = split(line, '=');
                if (is(option.first, "format"))
                    set_option(last->properties, "FORMAT", option.second);
                else if (is(option.first, "reread"))
                    set_option(last->properties, "REREAD", option.second);
                else if (is(option.first, "read-only"))
                    set_option(last->properties, "READONLY", option.second);
                else {
                    reports.add(line, "Unkown option for locations", option.first);
                    others.keep(line, last->other_lines);
                }
            } else if (line.depth > 3 && last) {
                others.keep(line, last->other_lines);
            }
        }
        if (last)
            behind = &last->other_lines;
    }
    *behind += remarks.give();
}

static const char main_group[] = "Main window";
static const char other_group[] = "Other windows";

// A group line counts wherever it stands, and the view windows after it as well; only their options need the section.
static void read_misc(const std::vector<Line> &lines, file_s &file)
{
    // Walks over all lines instead of using sections(), because group lines in the actions count
    // too. untold_views relies on this.
    enum { NO_GROUP, MAIN, OTHER } group = NO_GROUP;
    misc_s *last = nullptr;
    bool in_section = false, in_bindings = false;
    OtherLines others;
    for (const Line &line : lines) {
        if (line.text.empty() || others.go_on(line))
            continue;
        if (is_line(line, openings[MISC])) {
            in_section = true;
        } else if (in_section && is_line(line, "End")) {
            // Clears all state together, so that nothing after the section is added to its last
            // view window.
            in_section = in_bindings = false;
            last = nullptr;
            group = NO_GROUP;
        } else if (is_line(line, std::string("\t") + main_group)) {
            group = MAIN;
        } else if (is_line(line, std::string("\t") + other_group)) {
            group = OTHER;
        } else if (line.depth == 2 && group != NO_GROUP) {
            const Pair parts = split(line, ':');
            last = file.misc.emplace_back(std::make_unique<misc_s>()).get();
            last->view_as = parts.first;
            last->subtable = parts.second.value_or("");
            last->main = group == MAIN;
            in_bindings = false;
        } else if (line.depth == 3 && in_section && last) {
            // Only "no" hides a window; any other value, or none, leaves it visible.
            const Pair option = split(line, '=');
            if (is(option.first, "visible"))
                last->visible = !is(option.second.value_or(""), "no");
            else if (is(option.first, "bind to"))
                in_bindings = true;
            else
                others.keep(line, last->other_lines);
        } else if (line.depth == 4 && in_section && in_bindings) {
            // There is a last window here, because in_bindings is set only while there is one, and
            // "End" clears both. The part before the colon becomes the key, the second member of
            // the pair.
            const Pair parts = split(line, ':');
            last->bind_to.push_back({parts.second.value_or(""), parts.first});
        }
    }
}

// What stands outside the sections, and lines without a depth in those that have no records to keep them.
static void read_remarks(const std::vector<Line> &lines, file_s &file)
{
    std::string before; // the next section
    std::string *within = nullptr;
    bool has_records = false;
    for (const Line &line : lines) {
        const auto opening = std::ranges::find_if(openings, [&](const char *words) { return is_line(line, words); });
        if (opening != std::end(openings)) {
            const auto section = Section(opening - openings);
            // The readers of these three sections have already given the lines without a depth to
            // their records, so adding them here would double them.
            has_records = section == TABLES || section == SUBTABLES || section == LOCATIONS;
            within = &file.remarks[section];
            // A reader may have put comments from within the section here already. What stood
            // before the section goes in front of them, which is why this runs after the readers.
            within->insert(0, std::exchange(before, {}));
        } else if (within && is_line(line, "End")) {
            within = nullptr;
        } else if (!within) {
            before += line.whole;
        } else if (line.depth == 0 && !line.text.empty() && !has_records) {
            *within += line.whole;
        }
    }
    // Text behind the last section has no section to come. It goes with the last one that is
    // written.
    file.remarks[MISC] += before;
    // Blank lines alone aren't worth keeping: write_desc puts one between sections by itself.
    for (std::string &remarks : file.remarks)
        if (trimmed(remarks).empty())
            remarks.clear();
}

// Some editors end every line with a carriage return and a newline. Returns elsewhere belong to the texts.
static std::string without_returns(const std::string &text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i)
        if (text.compare(i, 2, "\r\n") != 0)
            result += text[i];
    // The returns go only if every newline had one. "a\r\nb\r\n" loses two for two newlines;
    // "a\r\nb\n" loses one for two, so the text stays as it was.
    return text.size() - result.size() == size_t(std::ranges::count(text, '\n')) ? result : text;
}

void read_desc_text(std::string text, file_s &file, std::string &reports)
{
    std::erase(text, '\0'); // would end a text early wherever it is shown
    if (const std::string_view mark = "\xEF\xBB\xBF"; text.starts_with(mark)) // some editors begin UTF-8 with it
        text.erase(0, mark.size());
    // Lines are kept whole and joined again later, so the last one needs its newline or the next
    // text would continue on it.
    if (!text.ends_with('\n'))
        text += '\n';
    text = without_returns(text);
    const std::vector<Line> lines = lines_of(text);
    // Holds a reference, so new reports follow what the caller's text already has.
    Reports all{reports};
    read_tables(lines, file, all);
    read_subtables(lines, file, all); // may add to every field of a table
    file.actions = read_lines(lines, ACTIONS);
    file.plugins_options = read_lines(lines, PLUGINS_OPTIONS);
    read_locations(lines, file, all);
    read_misc(lines, file);
    read_remarks(lines, file);
    // Comes last, so that whatever the readers did to the file, it counts as unchanged once it is
    // read.
    file.changed = false;
}

// A description begins at least one section.
static bool is_description(const std::string &text)
{
    const std::vector<Line> lines = lines_of(text);
    // An empty file passes as a description with nothing in it. Otherwise a line at depth 0 that
    // begins with "Begin " is enough, whatever section it names.
    return trimmed(text).empty() ||
           std::ranges::any_of(lines, [](const Line &line) { return line.depth == 0 && begins(line.text, "Begin "); });
}

DescRead read_desc(const char *path, file_s &file, std::string &reports)
{
    char *contents = nullptr;
    gsize length = 0;
    // What isn't a regular file is turned down before any attempt to read it.
    if (!file_is_regular(path, nullptr) || !g_file_get_contents(path, &contents, &length, nullptr))
        return DESC_UNREADABLE;
    const OwnedText owner(contents);
    // Takes the length along, as a zero byte in the contents would otherwise cut the text short.
    const std::string text(contents, length);
    // Up to here the caller's file and reports are untouched, so they change only when the result
    // is DESC_READ.
    if (!is_description(text))
        return DESC_OTHER_FILE;
    read_desc_text(text, file, reports);
    return DESC_READ;
}

// Writing

static void write_translations(std::string &text, const char *tabs, const std::vector<TextPair> &i18n,
                               const std::vector<TextPair> &descriptions)
{
    for (const TextPair &name : i18n)
        text.append(tabs).append("i18n_").append(name.key).append("=").append(name.value).append("\n");
    for (const TextPair &description : descriptions) {
        text.append(tabs).append("description");
        // The counterpart of read_translation: an empty key is written without the underscore.
        if (!description.key.empty())
            text.append("_").append(description.key);
        text.append("=").append(description.value).append("\n");
    }
}

// Null means that the option isn't set and gets no line, while an empty value is written as
// "option=". The three TABs suit both fields and locations, whose options stand at the same depth.
static void write_property(std::string &text, const char *option, const char *value)
{
    if (value)
        text.append("\t\t\t").append(option).append("=").append(value).append("\n");
}

// A name that has a line for itself. A blank at its end, which reading removes, keeps it from being taken for a group
// of view windows.
static std::string own_line(std::string_view name)
{
    std::string line(name);
    // Ignores case as is_line does, so a table called "main window" gets its blank as well.
    if (is(trimmed(name), main_group) || is(trimmed(name), other_group))
        line += ' ';
    return line += '\n';
}

static void write_table(std::string &text, const table &table)
{
    text += table.remarks;
    // Without the colon "#1 hits" would be a comment.
    if (table.name.empty() || table.name.starts_with('#') || (table.alias && !table.alias->empty()))
        text.append("\t").append(table.name).append(":").append(table.alias.value_or("")).append("\n");
    else
        text.append("\t").append(own_line(table.name));
    for (const auto &field : table.fields) {
        // A type that reading didn't know goes before the field's known one.
        const std::string &type = field->other_type.empty() ? field_types[field->type].key : field->other_type;
        text.append(field->remarks).append("\t\t").append(field->name).append(":").append(type).append("\n");
        write_translations(text, "\t\t\t", field->i18n, field->descriptions);
        write_property(text, "default", prop_get(field->properties, "DEFAULT"));
        write_property(text, "format", prop_get(field->properties, "FORMAT"));
        write_property(text, "type", prop_get(field->properties, "TYPE"));
        // Comes after the options, because the lines may end with comments that stood behind the
        // last field.
        text += field->other_lines;
    }
}

static void write_subfield(std::string &text, const subfield &subfield)
{
    text.append(subfield.remarks)
        .append("\t\t\t")
        .append(subfield.name)
        .append(":")
        .append(subfield.alias)
        .append("\n");
    write_translations(text, "\t\t\t\t", subfield.i18n, subfield.descriptions);
    text += subfield.other_lines;
}

static void write_subfields(std::string &text, const subtable &subtable, const table *table)
{
    const bool are_as_in_table =
        std::ranges::all_of(subtable.subfields, [](const auto &subfield) { return is_as_in_table(*subfield); });
    // The short form can't tell of a changed subfield, so it is used only if all are as in the
    // table. Without the table there would be no fields to list, and the short form is all that is
    // left.
    if (subtable.has_every_field && (are_as_in_table || !table)) {
        text.append("\t\twith every fields.\n");
        return;
    }
    // If every field is meant and this point is reached, at least one subfield differs, as an
    // empty list would have returned above. So the heading is there whenever fields follow from
    // such a subtable.
    if (!subtable.subfields.empty())
        text.append("\t\twith only the following fields\n");
    // A subtable with every field but some changed is written out in full, in the table's order:
    // changed fields with what they have, the others as "name:name".
    if (!subtable.has_every_field)
        for (const auto &subfield : subtable.subfields)
            write_subfield(text, *subfield);
    else
        for (const auto &field : table->fields)
            if (const subfield *changed = find_name(subtable.subfields, field->name))
                write_subfield(text, *changed);
            else
                text.append("\t\t\t").append(field->name).append(":").append(field->name).append("\n");
}

static void write_subtable(std::string &text, const subtable &subtable, const file_s &file)
{
    text.append(subtable.remarks).append("\t").append(subtable.name).append(":").append(subtable.table).append("\n");
    write_translations(text, "\t\t", subtable.i18n, subtable.descriptions);
    const char *before = "\t\tviewable as ";
    // The heading goes before the first kind and a comma before each further one: "viewable as
    // form,table." The dot is needed, since read_view_kinds takes the last character away.
    for (const std::string &kind : subtable.viewable_as)
        text.append(std::exchange(before, ",")).append(kind);
    if (!subtable.viewable_as.empty())
        text.append(".\n");
    text += subtable.other_lines;
    write_subfields(text, subtable, find_name(file.tables, subtable.table));
}

// A text typed by hand may have lines without a TAB, which would be read as the file's own structure.
static void write_lines(std::string &text, std::string_view lines)
{
    while (!lines.empty()) {
        // A typed line "End" becomes "\tEnd" and so can't close the section. An empty line gets
        // its TAB too, and the last line needs no newline.
        const size_t length = std::min(lines.find('\n'), lines.size());
        if (lines[0] == '\t')
            text.append(lines.substr(0, length)).append("\n");
        else
            text.append("\t").append(own_line(lines.substr(0, length)));
        lines.remove_prefix(std::min(length + 1, lines.size()));
    }
}

static void write_location(std::string &text, const location &location)
{
    const char *format = prop_get(location.properties, "FORMAT");
    const char *reread = prop_get(location.properties, "REREAD");
    const char *read_only = prop_get(location.properties, "READONLY");
    text.append(location.remarks)
        .append("\t\t")
        .append(trimmed(location.path))
        .append("\n"); // a pasted TAB would change the depth
    // The first of the known formats is left out, as are a reread that isn't a number above 0 and
    // a read-only other than "YES". g_ascii_strtod reads the number alike in every locale.
    write_property(text, "format", format && !is(format, data_formats.front().key) ? format : nullptr);
    write_property(text, "reread", reread && g_ascii_strtod(reread, nullptr) > 0 ? reread : nullptr);
    write_property(text, "read-only", read_only && is(read_only, "YES") ? read_only : nullptr);
    text += location.other_lines;
}

static void write_view(std::string &text, const misc_s &view)
{
    text.append("\t\t").append(view.view_as).append(":").append(view.subtable).append("\n");
    text.append("\t\t\tvisible = ").append(view.visible ? "yes" : "no").append("\n").append(view.other_lines);
    if (!view.bind_to.empty())
        text.append("\t\t\tbind to\n");
    for (const TextPair &bound : view.bind_to)
        text.append("\t\t\t\t").append(bound.key).append(":").append(bound.value).append("\n");
}

// The view windows that the text doesn't tell of yet: actions may hold lines that are read as some.
static std::vector<const misc_s *> untold_views(const std::string &text, const file_s &file)
{
    // Reads the text back as the next opening will. Without this, a view window that comes from
    // lines in the actions would be written to the last section too, and there would be one more
    // of it after each saving.
    file_s told;
    read_misc(lines_of(text), told);
    std::vector<const misc_s *> untold;
    for (const auto &view : file.misc) {
        // Lines outside the section can't carry options, so only a visible window without bindings
        // or other lines can be told already. A match is used up: of two equal windows with one
        // told, the other still gets written.
        const auto same = std::ranges::find_if(told.misc, [&](const auto &other) {
            return other->subtable == view->subtable && other->view_as == view->view_as && other->main == view->main &&
                   view->visible && view->bind_to.empty() && view->other_lines.empty();
        });
        if (same == told.misc.end())
            untold.push_back(view.get());
        else
            told.misc.erase(same);
    }
    return untold;
}

static void write_misc(std::string &text, const std::vector<const misc_s *> &views)
{
    // Each main window gets a group line of its own, while the others below share a single one.
    for (const misc_s *view : views)
        if (view->main) {
            text.append("\t").append(main_group).append("\n");
            write_view(text, *view);
        }
    bool in_group = false;
    for (const misc_s *view : views)
        if (!view->main) {
            if (!std::exchange(in_group, true))
                text.append("\t").append(other_group).append("\n");
            write_view(text, *view);
        }
}

// Only the last section looks at text_before, which must hold all that was written ahead of it.
static std::string section_contents(const file_s &file, Section section, const std::string &text_before)
{
    std::string text;
    switch (section) {
    case TABLES:
        for (const auto &table : file.tables)
            write_table(text, *table);
        break;
    case SUBTABLES:
        for (const auto &subtable : file.subtables)
            write_subtable(text, *subtable, file);
        break;
    case ACTIONS:
        write_lines(text, file.actions);
        break;
    case PLUGINS_OPTIONS:
        write_lines(text, file.plugins_options);
        break;
    case LOCATIONS:
        for (const auto &block : file.tlocs) {
            text.append(block->remarks).append("\t").append(own_line(block->table));
            for (const auto &location : block->locations)
                write_location(text, *location);
        }
        break;
    case MISC:
        write_misc(text, untold_views(text_before, file));
        break;
    }
    return text;
}

std::string write_desc(const file_s &file)
{
    std::string text;
    for (const Section section : {TABLES, SUBTABLES, ACTIONS, PLUGINS_OPTIONS, LOCATIONS, MISC}) {
        const std::string &remarks = file.remarks[section];
        // Written before it is known whether the section has contents, so comments survive even if
        // their section is left out.
        text += remarks;
        const std::string contents = section_contents(file, section, text);
        // Tables and subtables are written even when empty, so the result has sections that
        // is_description can find. The other four are left out.
        if (contents.empty() && section > SUBTABLES)
            continue;
        // Remarks already stand between the two sections, so the blank line is added only without
        // them.
        if (remarks.empty() && section > TABLES)
            text += '\n';
        text.append(openings[section]).append("\n").append(contents).append("End\n");
    }
    return text;
}

// Saving

bool save_desc(const char *path, const file_s &file, GError **err)
{
    // The whole text is made before the file at path is touched.
    return file_replace(path, write_desc(file), err);
}
