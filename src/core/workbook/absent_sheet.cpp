/*
 * Gives formulas a sheet to point to when the workbook they link to isn't open.
 * linked_workbook_uri turns what was written into a place; linked_sheet_fetch and
 * linked_name_fetch then look among the open workbooks and after that among the absent sheets,
 * which two tables keep by place and name. When a workbook closes, ClosingWorkbook gathers its
 * outside readers first and makes its sheets absent at the end. When its file is read again,
 * absent_sheet_take hands the same sheets back, and workbook_links_follow leads remaining readers
 * to the open workbook.
 */
#include "core/workbook/absent_sheet.h"

#include "base/text.h"
#include "core/formula/dep_container.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <algorithm>
#include <cstring>

static std::unordered_map<const Sheet *, std::string> uris;    // of all absent sheets
// A sheet that is replaced here by a later one stays in the other table, so absent_sheet_uri still
// knows its place.
static std::unordered_map<std::string, Sheet *> by_place_name; // the latest of each place and name

static std::string key_of(const char *uri, const char *name)
{
    // Sheet names are folded, so "Data" and "DATA" are one sheet; the place is taken as it is. The
    // line break keeps the two parts from running together.
    return std::string(uri) + "\n" + text_casefold(name);
}

// Null means that the sheet isn't absent. The text belongs to the table and goes when the sheet is
// taken back.
const char *absent_sheet_uri(const Sheet *sheet)
{
    const auto found = uris.find(sheet);
    return found == uris.end() ? nullptr : found->second.c_str();
}

static Sheet *find(const char *uri, const char *name)
{
    const auto found = by_place_name.find(key_of(uri, name));
    return found == by_place_name.end() ? nullptr : found->second;
}

// Whoever reads one sheet reads another one of the same name from now on.
static void move_readers(Sheet *from, Sheet *to)
{
    // Without a container for dependents nobody reads the sheet's cells, and there is nothing to
    // rewrite.
    if (!from->deps)
        return;
    const QdlExprRelocateInfo move = {.origin = whole_sheet, .origin_sheet = from, .target_sheet = to};
    dependents_relocate(&move);
}

static void enter(Sheet *sheet, const char *uri)
{
    sheet->workbook = nullptr;
    uris[sheet] = uri;
    // The new sheet goes into the table and the one before it comes out, or null if the key is
    // new. Readers of the earlier one move over, so that they and later links mean the same sheet.
    if (Sheet *before = std::exchange(by_place_name[key_of(uri, sheet->name_unquoted.c_str())], sheet))
        move_readers(before, sheet);
}

static Sheet *fetch(const char *uri, const char *name)
{
    Sheet *sheet = find(uri, name);
    if (!sheet) {
        sheet = absent_sheet_new(name);
        enter(sheet, uri);
    }
    return sheet;
}

// ---- What a text refers to

bool workbook_is_being_read(const Workbook *wb)
{
    // The switch for recursive dirtying, while it is off, serves as the sign that a file is being
    // loaded. No workbook at all counts as not being read.
    return wb && !wb->recursive_dirty_enabled;
}

static std::string_view folder_of(std::string_view uri)
{
    // Keeps the last slash: "/a/b" gives "/a/". Without a slash, rfind gives npos, adding 1 makes
    // it 0, and the folder is empty.
    return uri.substr(0, uri.rfind('/') + 1);
}

static bool has_file(const std::string &uri)
{
    return !ov_file_stamp(uri.c_str()).empty();
}

// What a file names by its place at that time. A workbook that lay beside it then is the one that lies there now: folders are
// moved, copied for the next year, and their files sent by mail.
static const std::string &present_place(const std::string &named, const Workbook *reader)
{
    // Each name is settled once for each reader and kept, first as itself. All links to one
    // workbook thus get the same answer, even if files change while the reader is loaded.
    const auto [place, is_new] = reader->linked_places.try_emplace(named, named);
    // Without a place of the reader's own there is no folder to look in, and a place that isn't a
    // local file can't have moved along with it.
    if (!is_new || !reader->uri || !ov_filename_from_uri(named.c_str()))
        return place->second;
    // The reader's present folder with the other file's own name: /old/b, named by a reader that
    // is now /new/a, gives /new/b.
    const std::string beside = std::string(folder_of(*reader->uri)) + named.substr(folder_of(named).size());
    const std::string &before = reader->place_when_saved;
    // Older files don't say where they lay: a workbook that is gone from its place has moved with them.
    const bool lay_beside = before.empty() ? !has_file(named) : folder_of(named) == folder_of(before);
    // The neighbour counts only if it exists and isn't the reader itself; otherwise the place
    // stays as it was named.
    if (lay_beside && beside != *reader->uri && has_file(beside))
        place->second = beside;
    return place->second;
}

// People who write another file's name into a place leave its blanks and accents as they are.
static std::string with_escapes(const std::string &name)
{
    constexpr std::string_view beginning = "file://";
    // A char may be signed, in which case the bytes of accented letters are negative, hence the
    // cast before comparing.
    const auto needs_escape = [](char c) { return c == ' ' || c == '#' || guchar(c) >= 0x80; };
    if (!name.starts_with(beginning) || std::ranges::none_of(name, needs_escape))
        return name;
    // Escapes that are there already are undone first, or they would be escaped twice. What
    // doesn't come out as an absolute path, such as a name with a host in front, stays as given.
    const OwnedText path(g_uri_unescape_string(&name[beginning.size()], nullptr));
    return path && *path == '/' ? ov_filename_to_uri(path.get()).value_or(name) : name;
}

std::string linked_workbook_uri(const std::string &given, const Workbook *reader)
{
    const std::string name = with_escapes(given);
    // A file names places, not what is open, so nothing is guessed from the open workbooks here.
    if (workbook_is_being_read(reader))
        return present_place(name, reader);
    if (name.find("://") != name.npos || qdl_app_workbook_get_by_name(name.c_str()))
        return name;
    const std::string wanted = text_casefold(name);
    // First the whole file name is compared, then the name without its ending, so "budget" finds
    // Budget.ods only if no open workbook is called just that.
    for (const bool with_ending : {true, false}) {
        std::vector<std::string> found;
        for (const Workbook *wb : qdl_app_workbook_list()) {
            // A workbook without a place gives an empty name and is passed over, so its place
            // isn't read below.
            const std::string shown = wb->uri ? wb->basename.value_or("") : "";
            if (!shown.empty() && text_casefold(with_ending ? shown : shown.substr(0, shown.rfind('.'))) == wanted)
                found.push_back(*wb->uri);
        }
        // Of several with the same name, those in the reader's folder win. If that doesn't leave
        // exactly one, the choice is not made here.
        if (found.size() > 1)
            std::erase_if(found, [&](const std::string &uri) {
                return !reader || !reader->uri || folder_of(uri) != folder_of(*reader->uri);
            });
        if (found.size() == 1)
            return found.front();
    }
    // Still without a scheme, which linked_sheet_fetch takes as a reason not to invent a sheet for
    // it.
    return name;
}

// The place of a new workbook is no more than a proposal: no file can mean that one.
static bool is_new(const Workbook *wb)
{
    // A workbook that is just being read doesn't count as new, whatever its stamp says.
    return wb->file_stamp.empty() && !workbook_is_being_read(wb);
}

static Workbook *open_workbook(const char *uri, const Workbook *reader)
{
    for (Workbook *wb : qdl_app_workbook_list())
        if (wb->uri == uri && !(is_new(wb) && workbook_is_being_read(reader)))
            return wb;
    return nullptr;
}

Sheet *linked_sheet_fetch(const char *uri, const char *name, const Workbook *reader)
{
    const Workbook *wb = open_workbook(uri, reader);
    if (Sheet *sheet = wb ? workbook_sheet_by_name(wb, name) : nullptr)
        return sheet;
    // Sheets may have changed since the reader's file was written, so a name from a file is also
    // looked up among the past ones.
    if (Sheet *sheet = wb && workbook_is_being_read(reader) ? past_sheet_by_name(wb, name, reader) : nullptr)
        return sheet;
    if (Sheet *known = find(uri, name))
        return known;
    // For a formula typed now, a sheet that an open workbook lacks is a mistake, and so is a name
    // that is no full place. Null says so; a file's link gets an absent sheet instead, so that it
    // isn't lost.
    if (!workbook_is_being_read(reader) && (wb || !strstr(uri, "://")))
        return nullptr;
    return fetch(uri, name);
}

QdlNamedExpr *linked_name_fetch(const char *uri, const char *name, const Workbook *reader)
{
    if (Workbook *wb = open_workbook(uri, reader)) {
        const ParsePos scope = {{0, 0}, nullptr, wb};
        // The scope has no sheet, so this is about names of the whole workbook.
        return workbook_is_being_read(reader) ? expr_name_fetch(&scope, name) : expr_name_lookup(&scope, name);
    }
    // Names of a whole absent workbook need a sheet to hang on too: a home sheet kept for each
    // place. It is null when linked_sheet_fetch refuses the place.
    Sheet *home = linked_sheet_fetch(uri, "", reader);
    return home ? absent_sheet_name_fetch(home, name) : nullptr;
}

QdlNamedExpr *absent_sheet_name_fetch(Sheet *absent, const char *name)
{
    const ParsePos scope = {{0, 0}, absent, nullptr};
    QdlNamedExpr *nexpr = expr_name_add(&scope, name, nullptr, nullptr, true);
    // Only a name that doesn't stand for #REF! is set to wait; either way the caller gets it.
    if (nexpr && !qdl_expr_is_err(nexpr->expr, ERROR_REF))
        expr_name_wait(nexpr, absent, nullptr);
    return nexpr;
}

// ---- Closing

static void each_name(const QdlNamedExprCollection *names, auto &&function)
{
    if (names)
        for (const auto *table : {&names->names, &names->placeholders})
            for (const auto &[text, nexpr] : *table)
                function(nexpr);
}

// A list of its own, because callers make names wait or replace them, which may change the tables
// during a walk.
static std::vector<QdlNamedExpr *> names_of(const Sheet *sheet)
{
    std::vector<QdlNamedExpr *> names;
    each_name(sheet->names, [&](QdlNamedExpr *nexpr) { names.push_back(nexpr); });
    return names;
}

// Everyone who reads the workbook's cells or names from another one, each once.
static std::vector<Dependent *> outside_readers(const Workbook *wb)
{
    std::vector<Dependent *> readers;
    std::unordered_set<const Dependent *> met;
    // One dependent can read several cells and names. The set lets it in once, and the vector
    // keeps the order in which they were found.
    const auto note = [&](Dependent *reader) {
        Dependent *dep = dependent_to_notify(reader);
        // Readers inside the workbook don't count, as they go or stay with it.
        if (dep->sheet->workbook != wb && met.insert(dep).second)
            readers.push_back(dep);
    };
    const auto note_users = [&](const QdlNamedExpr *nexpr) {
        for (Dependent *dep : nexpr->dependents)
            note(dep);
    };
    each_name(wb->names, note_users);
    for (const Sheet *sheet : wb->sheets) {
        each_name(sheet->names, note_users);
        if (sheet->deps)
            sheet->deps->readers.each(whole_sheet, 0, note);
    }
    return readers;
}

// Must run while the workbook is still whole. The object keeps a bare pointer to it, so the
// workbook must also outlive the object, whose destructor still reads its place.
ClosingWorkbook::ClosingWorkbook(Workbook *wb) : wb(wb)
{
    // The lists stay empty in this case, so the loops of the destructor do nothing and never read
    // a place that isn't there.
    if (!wb->uri || qdl_app_workbook_list().size() < 2) // nobody is left who could refer to it
        return;
    // Outside formulas must fit what the file holds, not changes that are thrown away with the
    // workbook, so the moves between the two are applied to them below.
    const MovesBetween thrown = MovesBetween::now_and_file(wb);
    thrown.take_names_and_rules(nullptr);
    sheets = wb->sheets;
    // Sheets deleted since then are still in the file, so they become absent sheets as well. Names
    // elsewhere that refer to them are noted, to be entered again at the end.
    for (Sheet *deleted : thrown.deleted_sheets()) {
        sheets.push_back(deleted);
        ::each_name([&](QdlNamedExpr *nexpr) {
            if (nexpr->pos.wb != wb && std::ranges::count(qdl_expr_referenced_sheets(nexpr->expr), deleted))
                outside_names.emplace_back(deleted, nexpr);
        });
    }
    saved_names = thrown.names();
    readers = outside_readers(wb);
    // Starting from the readers already found keeps each one single, so none is unlinked or moved
    // twice.
    std::unordered_set<const Dependent *> met(readers.begin(), readers.end());
    const auto add = [&](Dependent *dep) {
        if (dep->sheet->workbook != wb && met.insert(dep).second)
            readers.push_back(dep);
    };
    std::ranges::for_each(thrown.repaired(), add);
    for (const auto &[deleted, nexpr] : outside_names)
        std::ranges::for_each(nexpr->dependents, add);
    for (Dependent *dep : readers) {
        // Unlinking comes first, while the expression is still the one that was linked; the
        // destructor links the changed one.
        dependent_unlink(dep);
        thrown.take(dep);
    }
    // The extra reference keeps each name alive after the workbook's own tables are gone, and lets
    // the destructor see whether anyone else holds it.
    const auto keep = [&](QdlNamedExpr *nexpr) { own_names.emplace_back(expr_name_ref(nexpr)); };
    each_name(wb->names, keep);
    for (Sheet *sheet : sheets) {
        each_name(sheet->names, keep);
        if (sheet->deps)
            std::erase_if(sheet->deps->names, [&](QdlNamedExpr *nexpr) {
                const bool is_outside = nexpr->pos.wb != wb;
                if (is_outside)
                    outside_names.emplace_back(sheet, nexpr);
                return is_outside;
            });
    }
}

ClosingWorkbook::~ClosingWorkbook()
{
    past_moves_forget(wb);
    // Names go back to those in the file before the sheets are entered, because enter makes its
    // key from the sheet's name.
    for (const auto &[sheet, name] : saved_names)
        absent_sheet_rename(sheet, name.c_str());
    for (Sheet *sheet : sheets)
        enter(sheet, wb->uri->c_str());
    for (const auto &[sheet, nexpr] : outside_names)
        qdl_dep_container_add_name(sheet_dep_container(sheet), nexpr);
    std::vector<std::pair<QdlNamedExpr *, QdlNamedExpr *>> waiting_already; // for another workbook at this place
    for (const auto &nexpr : own_names)
        if (nexpr->ref_count > 1) { // by formulas elsewhere
            // A name of one sheet waits there; one of the whole workbook waits at the home sheet
            // of the place, which is made if need be.
            Sheet *home = nexpr->pos.sheet ? nexpr->pos.sheet : fetch(wb->uri->c_str(), "");
            const std::vector<QdlNamedExpr *> waiting = names_of(home);
            // A name of the same text may wait there from an earlier time. Two of them would split
            // the users, so this one is replaced by the other later.
            const auto same = std::ranges::find(waiting, nexpr->name, &QdlNamedExpr::name);
            if (same == waiting.end())
                expr_name_wait(nexpr.get(), home, nullptr);
            else
                waiting_already.emplace_back(nexpr.get(), *same);
        }
    // Linking must come before the replacing below: the readers were unlinked by the constructor,
    // and a name's users are known through their links.
    dependents_link(readers, nullptr);
    for (const auto &[nexpr, waiting] : waiting_already)
        expr_name_replace(nexpr, waiting);
    // If another open workbook has the same place, the readers go straight on to it and don't stay
    // with the absent sheets.
    const auto copy = std::ranges::find_if(qdl_app_workbook_list(),
                                           [&](const Workbook *other) { return other != wb && other->uri == wb->uri; });
    if (!sheets.empty() && copy != qdl_app_workbook_list().end()) // of the same file
        workbook_links_follow(*copy);
}

// ---- Coming back

Sheet *absent_sheet_take(Workbook *wb, const char *name)
{
    // Sheets are handed back only to a workbook that is being loaded from a known place; in other
    // cases null leaves the caller without one.
    if (!workbook_is_being_read(wb) || !wb->uri)
        return nullptr;
    const char *uri = wb->uri->c_str();
    const auto return_names = [&](Sheet *home, Sheet *scope) {
        for (QdlNamedExpr *nexpr : names_of(home))
            expr_name_wait(nexpr, scope, wb);
    };
    // Names of the whole workbook come back even if the sheet asked for isn't known here. They get
    // no sheet as their scope.
    if (Sheet *home = find(uri, ""))
        return_names(home, nullptr);
    const auto found = by_place_name.find(key_of(uri, name));
    if (found == by_place_name.end())
        return nullptr;
    Sheet *sheet = found->second;
    // The sheet leaves both tables, as it is no longer absent. It is the same object that readers
    // already point to, so their formulas needn't be rewritten.
    by_place_name.erase(found);
    uris.erase(sheet);
    return_names(sheet, sheet);
    return sheet;
}

// Whoever uses a name that waits for another workbook at this place means the one that is there now.
static void find_names(const Sheet *absent, Sheet *sheet, Workbook *wb)
{
    const ParsePos scope = {{0, 0}, sheet, wb};
    // A name that the workbook has takes over the users; one that it lacks goes on waiting, now in
    // the scope of this workbook.
    for (QdlNamedExpr *nexpr : names_of(absent))
        if (QdlNamedExpr *found = expr_name_lookup(&scope, nexpr->name.c_str()))
            expr_name_replace(nexpr, found);
        else
            expr_name_wait(nexpr, sheet, wb);
}

void workbook_links_follow(Workbook *wb)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    if (!wb->uri || is_new(wb))
        return;
    if (const Sheet *home = find(wb->uri->c_str(), ""))
        find_names(home, nullptr, wb);
    for (Sheet *sheet : wb->sheets)
        if (Sheet *absent = find(wb->uri->c_str(), sheet->name_unquoted.c_str())) {
            move_readers(absent, sheet);
            find_names(absent, sheet, wb);
        }
    // Gathered only now, since the readers moved above are found through the workbook's own sheets
    // from here on.
    const std::vector<Dependent *> readers = outside_readers(wb);
    for (Dependent *dep : readers) {
        if (dep->flags & DEPENDENT_HAS_3D) { // while its sheets were absent, nobody knew which ones lie between
            dependent_unlink(dep);
            dependent_link(dep);
        }
        dependent_queue_recalc(dep);
    }
    // Once, after all of them are queued, so that a reader of several sheets isn't reckoned again
    // for each.
    if (!readers.empty())
        workbooks_recalc();
}

std::vector<const Workbook *> workbook_readers(const Workbook *wb)
{
    std::vector<const Workbook *> readers;
    for (const Dependent *dep : outside_readers(wb))
        if (const Workbook *reader = dep->sheet->workbook;
            !dependent_is_copy(dep) && std::ranges::find(readers, reader) == readers.end())
            readers.push_back(reader);
    return readers;
}

// The formulas still refer to the same sheets, but their text names the workbook, so whatever
// writes that text elsewhere has to be saved again.
void workbook_links_renamed(Workbook *wb)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    for (const Dependent *dep : outside_readers(wb))
        if (!dependent_is_copy(dep))
            sheet_set_dirty(dep->sheet, true);
        else if (dependent_type(dep) == DEPENDENT_SAVED_CELL)
            workbook_has_changed(dep->sheet->workbook);
    for (const Sheet *sheet : wb->sheets)
        if (sheet->deps)
            for (const QdlNamedExpr *nexpr : sheet->deps->names)
                if (nexpr->pos.wb != wb && nexpr->active && nexpr->pos.wb)
                    sheet_set_dirty(nexpr->pos.sheet ? nexpr->pos.sheet : nexpr->pos.wb->sheets.front(), true);
    for (const Workbook *other : qdl_app_workbook_list()) // any of them may show a formula that now reads otherwise
        for (const Sheet *sheet : other->sheets)
            for (SheetView *sv : sheet->sheet_views) {
                sv->edit_content_changed = true;
                // Only the view on show is updated at once; the others keep the flag until their
                // turn.
                if (sv->wbv->current_sheet_view == sv)
                    sv_update(sv);
            }
    // A rule may lack one of its expressions or both, so null counts as referring to nothing.
    const auto refers_to_it = [&](const auto &expr) {
        return expr && std::ranges::any_of(qdl_expr_referenced_sheets(expr.get()),
                                           [&](const Sheet *sheet) { return sheet->workbook == wb; });
    };
    for (const Workbook *other : qdl_app_workbook_list())
        for (Sheet *sheet : other->sheets)
            if (other != wb)
                sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &) {
                    const Validation *rule = mstyle_get_validation(style);
                    if (rule && (refers_to_it(rule->expr[0]) || refers_to_it(rule->expr[1])))
                        sheet_set_dirty(sheet, true);
                });
}

void absent_sheets_shutdown()
{
    // The table is emptied before the loop, which walks over what was taken out. Anything that
    // asks during the freeing finds no absent sheets there.
    for (const auto &[absent, uri] : std::exchange(uris, {})) {
        auto *sheet = const_cast<Sheet *>(absent);
        // Each pointer is set to null before its object is freed, so that nothing reaches a
        // half-freed collection through the sheet.
        qdl_named_expr_collection_free(std::exchange(sheet->names, nullptr));
        delete std::exchange(sheet->deps, nullptr);
    }
    by_place_name.clear();
}
