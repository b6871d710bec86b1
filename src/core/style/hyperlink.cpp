/*
 * Implements the links that cells carry in their styles. The kinds of link are GObject classes
 * that differ only in their activate function: one selects a place in the workbook, the others
 * hand an address to the desktop's default program. Link objects may be shared by many cells, so
 * copying a sheet or editing a cell makes new objects, while CellLinks rewrites the targets in
 * place when cells move and can put the old ones back.
 */
#include "core/style/hyperlink.h"

#include "base/text.h"
#include "core/formula/name.h"
#include "core/formula/range_text.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/style/style_row.h"
#include "core/workbook/hidden_sheet.h"
#include "core/workbook/select_range.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"
#include "core/workbook/workbook_view.h"
#include "office/uri.h"

#include <gio/gio.h>
#include <glib/gi18n-lib.h>

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

// ---- Places in the workbook

// What a target means when it is read on a sheet: a range, or a name for one. Null when it is neither.
static OwnedValue target_range(Sheet *sheet, const char *target)
{
    // Text that reads as a range wins over a name of the same spelling. A name is looked up as
    // seen from this sheet.
    OwnedValue range(global_range_parse(sheet, target));
    if (range)
        return range;
    ParsePos pp;
    const QdlNamedExpr *name = expr_name_lookup(parse_pos_init_sheet(&pp, sheet), target);
    return OwnedValue(name && name->expr ? qdl_expr_get_range(name->expr) : nullptr);
}

static bool go_to_place(QdlHLink *lnk, WorkbookControl *wbc)
{
    Sheet *current = wb_control_cur_sheet(wbc);
    const char *target = lnk->target ? lnk->target->c_str() : "";
    const OwnedValue value = target_range(current, target);
    GlobalRange place = {};
    const bool is_range = value && value_to_global_range(value.get(), &place);
    // A target without a sheet name means the sheet that is shown now.
    Sheet *sheet = place.sheet ? place.sheet : current;
    if (!is_range || !sheet_get_view(sheet, wb_control_view(wbc))) { // it may name a sheet of another open workbook
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), _("Link target"), target);
        return false;
    }
    if (!range_can_be_shown(wbc, sheet, place.range))
        return false;
    select_range(wbc, sheet, place.range);
    if (sheet != current)
        wb_view_sheet_focus(wb_control_view(wbc), sheet);
    // Asked for again, because the focus may just have moved to another sheet.
    sv_update(wb_control_cur_sheet_view(wbc)); // what is edited next is the cell there
    return true;
}

void hlinks_follow_copy(const Sheet *source, Sheet *copy)
{
    // The pieces are gathered first, since applying styles during the walk would change what is
    // being walked.
    std::vector<std::pair<Range, QdlHLink *>> shared;
    sheet_style_each_piece(copy, nullptr, [&](const QdlStyle *style, const Range &piece) {
        if (QdlHLink *link = mstyle_get_hlink(style); link && object_is_a(link, qdl_hlink_cur_wb_get_type()))
            shared.emplace_back(piece, link);
    });
    std::unordered_map<const QdlHLink *, Ref<QdlHLink>> own; // null for those that lead elsewhere
    for (const auto &[piece, link] : shared) {
        // Each link is parsed only at its first piece. If it leads elsewhere, its entry stays null
        // and further pieces are skipped below.
        const auto [known, is_new] = own.try_emplace(link);
        GlobalRange place;
        const OwnedValue range(is_new && link->target ? global_range_parse(copy, link->target->c_str()) : nullptr);
        if (range && value_to_global_range(range.get(), &place)) {
            // A target that names the source is turned to the copy; one that names another sheet
            // keeps the shared object. A target without a sheet name gets an object of its own
            // too: CellLinks writes into the object, which would otherwise change the link on both
            // sheets.
            const bool is_named = link->target->find('!') != std::string::npos;
            if (!is_named || place.sheet == source) {
                known->second = Ref(static_cast<QdlHLink *>(g_object_new(G_OBJECT_TYPE(link), nullptr)));
                known->second->tip = link->tip;
                known->second->target = OwnedText(global_range_name(is_named ? copy : nullptr, &place.range)).get();
            }
        }
        if (!known->second)
            continue;
        QdlStyle *style = mstyle_new();
        // The style takes over one reference; the map keeps another, for further pieces with the
        // same link.
        mstyle_set_hlink(style, static_cast<QdlHLink *>(g_object_ref(known->second.get())));
        sheet_style_apply_range(copy, &piece, style);
    }
}

// Collects the links into cells, with their targets as they are before a move. The order is:
// construct, follow() the move, then write(); restore() undoes that.
CellLinks::CellLinks(const Workbook *wb)
{
    std::unordered_set<const QdlHLink *> met;
    for (Sheet *sheet : wb->sheets)
        sheet_style_foreach(sheet, [&](const QdlStyle *style) {
            QdlHLink *link = mstyle_get_hlink(style);
            // The insert comes last, so that only links that qualify are remembered. An object
            // shared by several styles is recorded once.
            if (!link || !object_is_a(link, qdl_hlink_cur_wb_get_type()) || !link->target || !met.insert(link).second)
                return;
            GlobalRange place;
            const OwnedValue range(global_range_parse(sheet, link->target->c_str()));
            // The reference keeps the link alive for restore(), even if its cells lose it
            // meanwhile.
            if (range && value_to_global_range(range.get(), &place)) // names follow by themselves
                links.push_back({Ref<QdlHLink>::share(link), *link->target, place.sheet ? place.sheet : sheet,
                                 link->target->find('!') != std::string::npos, place.range, false});
        });
}

// Works out the new ranges without touching the links themselves. Afterwards only those that the
// move changes are left, so write() and restore() leave the others alone.
void CellLinks::follow(const QdlExprRelocateInfo &move)
{
    std::erase_if(links, [&](Link &link) {
        if (link.sheet != move.origin_sheet)
            return true;
        const std::optional<Range> moved = relocated_range(move, link.range);
        // Only a range that lies wholly within the moved cells goes with them to another sheet.
        const bool moves = move.origin_sheet != move.target_sheet && range_contained(&link.range, &move.origin);
        // Equal coordinates are not enough to skip a link: when A1:B2 is moved to the same place
        // on another sheet, the range stays but the sheet changes.
        if (moved == link.range && !moves)
            return true;
        // Gone are cells that the move leaves without a range, and those that went to another
        // workbook.
        link.is_gone = !moved || move.target_sheet->workbook != move.origin_sheet->workbook;
        link.range = moved.value_or(link.range);
        // Once its cells are on another sheet, a target that named none must name that one, or it
        // would still be read on the old sheet.
        link.is_named |= moves;
        if (moves)
            link.sheet = move.target_sheet;
        return false;
    });
}

void CellLinks::write() const
{
    // Changes the shared link objects but not the records, so write() and restore() can be called
    // in turn for redo and undo.
    for (const auto &[link, target, sheet, is_named, range, is_gone] : links)
        link->target = is_gone ? "#REF!" : OwnedText(global_range_name(is_named ? sheet : nullptr, &range)).get();
}

void CellLinks::restore() const
{
    for (const Link &link : links)
        link.link->target = link.target;
}

// ---- Addresses for other programs

// Of a mail link only what a person sees before the mail goes: some programs would attach files that it names.
static std::string harmless(const std::string &target)
{
    static constexpr std::string_view known[] = {"to", "cc", "bcc", "subject", "body", "in-reply-to", "keywords"};
    const size_t question = target.find('?');
    if (g_ascii_strncasecmp(target.c_str(), "mailto:", 7) != 0 || question == target.npos)
        return target;
    std::string result = target.substr(0, question);
    char separator = '?';
    // Each round takes one field up to the next '&' or the end. The first field that is kept gets
    // '?' and later ones '&', whatever was dropped before: "?attach=f&subject=Hi" becomes
    // "?subject=Hi".
    for (size_t i = question + 1, end; i <= target.size(); i = end + 1) {
        end = std::min(target.find('&', i), target.size());
        const std::string field = target.substr(i, end - i);
        // Names are compared decoded, so an escaped spelling is recognised as well. A broken
        // escape gives null, and the field is dropped.
        const OwnedText name(g_uri_unescape_string(field.substr(0, field.find('=')).c_str(), nullptr));
        const auto is_name = [&](std::string_view text) { return qdl_ascii_strcase_equal(text, name.get()); };
        if (name && std::ranges::any_of(known, is_name)) {
            result += separator + field;
            separator = '&';
        }
    }
    return result;
}

// Whether opening it might run it. What comes from the web is the browser's to judge.
static bool is_program(const char *target)
{
    // The caller has already made sure that there is a scheme.
    const OwnedText scheme(g_uri_parse_scheme(target));
    for (const char *other : {"http", "https", "mailto"})
        if (qdl_ascii_strcase_equal(scheme.get(), other))
            return false;
    const Ref file(g_file_new_for_uri(target));
    // A native file is asked for its type, and symbolic links are followed. For others, or if
    // asking fails, the type is guessed from the name alone.
    const Ref info(g_file_is_native(file.get()) ? g_file_query_info(file.get(), G_FILE_ATTRIBUTE_STANDARD_CONTENT_TYPE,
                                                                    G_FILE_QUERY_INFO_NONE, nullptr, nullptr)
                                                : nullptr);
    const OwnedText name(g_file_get_basename(file.get()));
    const char *found = info ? g_file_info_get_content_type(info.get()) : nullptr;
    const OwnedText type(found ? g_strdup(found) : g_content_type_guess(name.get(), nullptr, 0, nullptr));
    static constexpr const char *programs[] = {
        "application/x-executable", // and all scripts
        "application/x-sharedlib",
        "application/x-java-archive",
        "application/java-archive",
        "application/x-java-jnlp-file",
        "application/x-desktop",
        "application/x-ms-dos-executable",
        "application/x-msdownload",
        "application/vnd.microsoft.portable-executable",
        "application/x-msi",
        "application/vnd.appimage",
        "application/vnd.debian.binary-package",
        "application/x-rpm",
        "application/vnd.flatpak",
        "application/vnd.flatpak.ref",
    };
    return std::ranges::any_of(programs, [&](const char *program) { return g_content_type_is_a(type.get(), program); });
}

static bool open_address(const std::string &address, WorkbookControl *wbc)
{
    // The checks and the launch all use this shortened address, so what was examined is what is
    // opened.
    const std::string harmless_address = harmless(address);
    const char *target = harmless_address.c_str();
    // Each branch that doesn't return sets the error, which the message below relies on. The
    // scheme is checked first because is_program() needs one.
    GError *error = nullptr;
    // The target may come from anybody's file: only a whole address goes out, and never through a shell.
    if (!OwnedText(g_uri_parse_scheme(target)))
        g_set_error_literal(&error, G_IO_ERROR, G_IO_ERROR_INVALID_ARGUMENT,
                            _("The address doesn't begin with its kind"));
    else if (is_program(target))
        g_set_error_literal(&error, G_IO_ERROR, G_IO_ERROR_PERMISSION_DENIED,
                            _("It is a program, and links start none"));
    else if (g_app_info_launch_default_for_uri(target, nullptr, &error))
        return true;
    const Owned<GError, g_error_free> own_error(error);
    // This error means that no program is registered for the address, which for mail deserves a
    // plainer message.
    const bool lacks_mail_program =
        g_error_matches(error, G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED) && g_ascii_strncasecmp(target, "mailto:", 7) == 0;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                           lacks_mail_program
                               ? _("No mail program is set up.")
                               : text_printf(_("'%s' can't be opened: %s"), target, error->message).c_str());
    return false;
}

static bool open_url(QdlHLink *lnk, WorkbookControl *wbc)
{
    // Without a target nothing happens, and no message is shown.
    return lnk->target && open_address(*lnk->target, wbc);
}

// The name of a file counts from the workbook's folder.
static bool open_file(QdlHLink *lnk, WorkbookControl *wbc)
{
    if (!lnk->target)
        return false;
    const char *target = lnk->target->c_str();
    // A target with a scheme is a whole address and doesn't depend on the folder.
    if (OwnedText(g_uri_parse_scheme(target)))
        return open_address(target, wbc);
    const Ref workbook(g_file_new_for_uri(workbook_get_uri(wb_control_workbook(wbc))));
    const Ref folder(g_file_get_parent(workbook.get()));
    // Without a parent folder the name is resolved like any local path, from the current directory
    // of the process.
    const Ref file(folder ? g_file_resolve_relative_path(folder.get(), target) : g_file_new_for_path(target));
    // Checked here so that a missing file gets a message of its own instead of the launcher's.
    if (g_file_query_exists(file.get(), nullptr))
        return open_address(OwnedText(g_file_get_uri(file.get())).get(), wbc);
    qdl_cmd_context_refuse(
        QDL_CMD_CONTEXT(wbc),
        text_printf(_("There is no file '%s'."), OwnedText(g_file_get_parse_name(file.get())).get()).c_str());
    return false;
}

// ---- The classes

using Activate = bool (*)(QdlHLink *lnk, WorkbookControl *wbc);

// The kinds differ by what activating them does; null: the same as the parent's.
static GType register_kind(const char *name, GType parent, Activate activate)
{
    GTypeInfo info = {};
    info.class_size = sizeof(QdlHLinkClass);
    info.instance_size = sizeof(QdlHLink);
    // GObject hands class_data on to class_init, so one initialiser serves all kinds. The kinds
    // add no fields, hence the sizes of the base.
    info.class_data = reinterpret_cast<const void *>(activate);
    info.class_init = [](void *klass, void *data) {
        // GObject has already copied the parent's class into this one, so leaving the pointer
        // alone inherits the parent's function.
        if (data)
            static_cast<QdlHLinkClass *>(klass)->activate = reinterpret_cast<Activate>(data);
    };
    return g_type_register_static(parent, name, &info, GTypeFlags(0));
}

GType qdl_hlink_get_type()
{
    // Abstract, since the base has no activate function: only the kinds can be created.
    static const GType type = object_class_register<QdlHLink, QdlHLinkFields, QdlHLinkClass>(
        "QdlHLink", G_TYPE_OBJECT, nullptr, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

GType qdl_hlink_cur_wb_get_type()
{
    static const GType type = register_kind("QdlHLinkCurWB", qdl_hlink_get_type(), go_to_place);
    return type;
}

GType qdl_hlink_url_get_type()
{
    static const GType type = register_kind("QdlHLinkURL", qdl_hlink_get_type(), open_url);
    return type;
}

GType qdl_hlink_email_get_type()
{
    // Derived from the URL kind, so a test for that kind also accepts mail links;
    // hlink_follow_text() counts on it.
    static const GType type = register_kind("QdlHLinkEMail", qdl_hlink_url_get_type(), nullptr);
    return type;
}

GType qdl_hlink_external_get_type()
{
    static const GType type = register_kind("QdlHLinkExternal", qdl_hlink_get_type(), open_file);
    return type;
}

void qdl_hlink_init()
{
    // Registers the kinds before any link exists, so that they can be found by name. The URL kind
    // comes with its child, the mail kind.
    qdl_hlink_cur_wb_get_type();
    qdl_hlink_email_get_type();
    qdl_hlink_external_get_type();
}

// ---- Links

static bool IS_QDL_HLINK(const void *object)
{
    return object_is_a(object, qdl_hlink_get_type());
}

bool qdl_hlink_activate(QdlHLink *lnk, WorkbookControl *wbc)
{
    g_return_val_if_fail(IS_QDL_HLINK(lnk), false);
    return object_class<QdlHLinkClass>(lnk)->activate(lnk, wbc);
}

const char *qdl_hlink_get_target(const QdlHLink *lnk)
{
    g_return_val_if_fail(IS_QDL_HLINK(lnk), nullptr);
    // Points into the link, so it is valid only until the target is changed.
    return lnk->target ? lnk->target->c_str() : nullptr;
}

void qdl_hlink_set_target(QdlHLink *lnk, const char *target)
{
    g_return_if_fail(IS_QDL_HLINK(lnk));
    lnk->target = optional_text(target);
}

const char *qdl_hlink_get_tip(const QdlHLink *lnk)
{
    g_return_val_if_fail(IS_QDL_HLINK(lnk), nullptr);
    return lnk->tip ? lnk->tip->c_str() : nullptr;
}

void qdl_hlink_set_tip(QdlHLink *lnk, const char *tip)
{
    g_return_if_fail(IS_QDL_HLINK(lnk));
    lnk->tip = optional_text(tip);
}

QdlHLink *sheet_hlink_find(const Sheet *sheet, const CellPos *pos)
{
    const Range *merged = sheet_merge_contains_pos(sheet, pos); // whose text stands in the first cell
    const CellPos &cell = merged ? merged->start : *pos;
    return mstyle_get_hlink(sheet_style_get(sheet, cell.col, cell.row));
}

void sheet_hlink_set(Sheet *sheet, const Range &range, QdlHLink *link)
{
    QdlStyle *style = mstyle_new();
    // Only the link is set in this style, so the rest of the cells' formatting stays. An explicit
    // null removes a link. The style gets a reference of its own, and the caller keeps his.
    mstyle_set_hlink(style, link ? static_cast<QdlHLink *>(g_object_ref(link)) : nullptr);
    sheet_style_apply_range(sheet, &range, style);
}

bool sheet_links_remove(Sheet *sheet, const Range &range)
{
    // Looked up first, so that a range without links gets no new style and the caller learns
    // whether anything changed.
    const bool has_links = sheet_style_region_contains_link(sheet, &range);
    if (has_links)
        sheet_hlink_set(sheet, range, nullptr);
    return has_links;
}

// Keeps a link in step with a cell whose text is its address. It must run before the new text is
// entered, because the old one is read from the cell.
void hlink_follow_text(const Cell *cell, const std::string &new_text)
{
    if (new_text.empty()) {
        sheet_links_remove(cell->base.sheet, {cell->pos, cell->pos});
        return;
    }
    const QdlHLink *link = sheet_hlink_find(cell->base.sheet, &cell->pos);
    const bool is_mail = link && object_is_a(link, qdl_hlink_email_get_type());
    // A mail address needs "@" and may hold no colon; others need "://". Neither may contain a
    // space or a line break.
    const bool is_address = new_text.find(is_mail ? "@" : "://") != new_text.npos && // "Menu.pdf" is a name for a page
                            new_text.find_first_of(is_mail ? " \n:" : " \n") == new_text.npos;
    if (!is_address || !link || !link->target || !object_is_a(link, qdl_hlink_url_get_type()))
        return;
    const auto address = [is_mail](const std::string &text) {
        return is_mail ? "mailto:" + ov_url_encode(text.c_str()).value_or(text) : text;
    };
    const std::string &target = *link->target,
                      shown = cell_is_empty(cell) ? target : address(cell_get_entered_text(cell));
    // A mail target may go on after the address with a subject and the like, which the cell
    // doesn't show.
    const bool has_subject = is_mail && target.starts_with(shown + '?');
    if (!has_subject && (shown.empty() || !target.ends_with(shown)))
        return;
    // A new object of the same kind, since other cells may share the old one.
    const Ref changed(static_cast<QdlHLink *>(g_object_new(G_OBJECT_TYPE(link), nullptr)));
    changed->tip = link->tip;
    // What followed the old address, from the '?' on, is kept behind the new one.
    changed->target = address(new_text) + (has_subject ? target.substr(shown.size()) : "");
    sheet_hlink_set(cell->base.sheet, {cell->pos, cell->pos}, changed.get());
}
