/*
 * Adds, edits or removes the link of the selected cells, and packs a mail's address and subject
 * into a link and back. The dialog starts from the link that the selection has in common, if there
 * is one, and shows the fields of that link's kind. On acceptance the fields become one target
 * text: none at all means that they are wrong and the dialog stays, an empty one means no link.
 * The target then goes into a fresh style, which one command applies to the whole selection. The
 * kind shown in the combo box steers each of these steps, so it has to be set before fields are
 * filled or read.
 */
#include "core/style/hyperlink.h"

#include "core/command/cmd_cell.h"
#include "core/command/cmd_format.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"
#include "core/style/style.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_view.h"
#include "dialogs/dialogs.h"
#include "dialogs/mail_link.h"
#include "dialogs/window_dialog.h"
#include "gui/sheet_control_gui.h"
#include "office/uri.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

// ---- Mail

std::string mail_link_new(const char *address, const char *subject)
{
    // A subject alone makes no link. The empty string tells the caller that there is no target.
    if (!*address)
        return "";
    std::string link = "mailto:" + ov_url_encode(address).value_or(address);
    // The sign between name and host stays readable.
    for (size_t at; (at = link.find("%40")) != std::string::npos;)
        link.replace(at, 3, "@");
    return *subject ? link + "?subject=" + ov_url_encode(subject).value_or(subject) : link;
}

std::optional<MailLink> mail_link_parse(std::string_view link)
{
    constexpr std::string_view scheme = "mailto:", mark = "?subject=";
    if (!link.starts_with(scheme))
        return {};
    link.remove_prefix(scheme.size());
    // An empty part needs no decoding, and one that can't be decoded is kept as it stands, so its
    // text still reaches the field.
    const auto decoded = [](std::string_view part) {
        const std::string text(part);
        return text.empty() ? text : ov_url_decode(text.c_str()).value_or(text);
    };
    // The link is split before its parts are decoded. An encoded question mark within the address
    // is therefore not taken for the start of the subject.
    const size_t subject = link.find(mark);
    if (subject == link.npos)
        return MailLink{decoded(link), ""};
    return MailLink{decoded(link.substr(0, subject)), decoded(link.substr(subject + mark.size()))};
}

// ---- The dialog

// People leave out what all addresses of the web begin with.
static std::string web_address(const std::string &text)
{
    const OwnedText scheme(g_uri_parse_scheme(text.c_str()));
    const bool is_whole = scheme && !strchr(scheme.get(), '.'); // "example.org:8080" begins with a name
    return text.empty() || is_whole ? text : "http://" + text;
}

namespace
{

// These numbers are the rows of the combo box and the indices of kinds at once, so a new kind has
// to take the same place in both lists.
enum Kind { INTERNAL, EXTERNAL, EMAIL, WEB };

// A null field stands for the expression entry, which is made in code and has no name in the
// layout. Labels are only marked for translation here and translated when shown. The type is a
// function because GObject types get their numbers at run time.
const struct {
    const char *label, *icon, *box, *field, *description;
    GType (*type)();
} kinds[] = {{N_("Internal Link"), "quadrel-link-internal-symbolic", "internal-link-box", nullptr,
              N_("Jump to specific cells or named range in the current workbook"), qdl_hlink_cur_wb_get_type},
             {N_("External Link"), "document-open-symbolic", "external-link-box", "external-link",
              N_("Open an external file with the specified name"), qdl_hlink_external_get_type},
             {N_("Email Link"), "mail-unread-symbolic", "email-box", "email-address", N_("Prepare an email"),
              qdl_hlink_email_get_type},
             {N_("Web Link"), "web-browser-symbolic", "url-box", "url", N_("Browse to the specified URL"),
              qdl_hlink_url_get_type}};

struct HyperlinkDialog : WindowDialog {
    QdlExprEntry *internal = nullptr;
    bool is_new = true; // the selected cells have no link, or several
    Timer going_on;     // to the target

    void kind_changed();
    void list_moved(); // down or up
    void focus_target() { gtk_widget_grab_focus(target_field()); }
    void accept();

    // GTK answers -1 while no row is chosen. That counts as the first row, so the result can index
    // kinds.
    int kind() const { return std::max(gtk_combo_box_get_active(GTK_COMBO_BOX(widget("link-type-menu"))), 0); }
    GtkWidget *target_field() const;
    void complain(const char *text) const { field_complain(target_field(), text); }
    void show_target(const char *target);
    std::optional<std::string> read_target(); // none when it is wrong
    std::string shown_target(const std::string &target) const;
    const QdlNamedExpr *find_name(const char *text) const;
    bool is_range(const char *text) const;
};

} // namespace

void HyperlinkDialog::kind_changed()
{
    for (const auto &entry : kinds) {
        set_shown(entry.box, true); // the labels of the others count for the common width, too
        set_shown(entry.box, &entry == &kinds[kind()]);
    }
    gtk_label_set_text(GTK_LABEL(widget("link-type-descriptor")), _(kinds[kind()].description));
}

GtkWidget *HyperlinkDialog::target_field() const
{
    const char *field = kinds[kind()].field;
    return field ? widget(field) : GTK_WIDGET(internal);
}

// What comes next is the target, typed or picked on a sheet. The list closes before the choice counts.
void HyperlinkDialog::list_moved()
{
    const auto go_on = [](void *dialog) -> gboolean {
        return static_cast<HyperlinkDialog *>(dialog)->focus_target(), false;
    };
    // The property changes on opening as well as on closing, and only closing moves the focus. The
    // idle call then runs once, as go_on returns false.
    gboolean is_open;
    g_object_get(widget("link-type-menu"), "popup-shown", &is_open, nullptr);
    if (!is_open)
        going_on = Timer::idle(go_on, this, G_PRIORITY_HIGH);
}

// Only the fields of the chosen kind are filled. A target without "mailto:" leaves both mail
// fields untouched.
void HyperlinkDialog::show_target(const char *target)
{
    if (kind() == INTERNAL) {
        qdl_expr_entry_load_from_text(internal, target);
    } else if (kind() == EMAIL) {
        if (const auto mail = mail_link_parse(target)) {
            gtk_entry_set_text(GTK_ENTRY(widget("email-address")), mail->address.c_str());
            gtk_entry_set_text(GTK_ENTRY(widget("email-subject")), mail->subject.c_str());
        }
    } else {
        gtk_entry_set_text(GTK_ENTRY(widget(kind() == WEB ? "url" : "external-link")), target);
    }
}

const QdlNamedExpr *HyperlinkDialog::find_name(const char *text) const
{
    ParsePos pp;
    return expr_name_lookup(parse_pos_init_sheet(&pp, sheet), text);
}

bool HyperlinkDialog::is_range(const char *text) const
{
    // Cells are tried first, then a name. A defined name counts only when its expression gives a
    // range: one that stands for the number 5 is no place to jump to.
    if (const OwnedValue range(qdl_expr_entry_parse_as_value(internal, sheet)); range)
        return true;
    const QdlNamedExpr *nexpr = find_name(text);
    return nexpr && !expr_name_is_placeholder(nexpr) && OwnedValue(qdl_expr_get_range(nexpr->expr));
}

std::optional<std::string> HyperlinkDialog::read_target()
{
    switch (kind()) {
    case INTERNAL: {
        const char *place = qdl_expr_entry_get_text(internal);
        // A place with "!" or a known name is kept as typed and checked further down. Anything
        // else, such as "A1:B2", is read as cells and written anew by global_range_name().
        const bool is_complete = strchr(place, '!') || find_name(place);
        const OwnedValue range(is_complete ? nullptr : qdl_expr_entry_parse_as_value(internal, sheet));
        // The text is copied into the result before the temporary owner frees it.
        if (GlobalRange cells; range && value_to_global_range(range.get(), &cells))
            return OwnedText(global_range_name(sheet, &cells.range)).get(); // the link may go to another sheet
        // An empty place passes without a check, since it stands for removing the link.
        if (!*place || is_range(place))
            return place;
        complain(_("Not a range or name"));
        return {};
    }
    case EMAIL:
        return mail_link_new(text("email-address"), text("email-subject"));
    case WEB:
        return web_address(text("url"));
    default:
        return text("external-link");
    }
}

std::string HyperlinkDialog::shown_target(const std::string &target) const
{
    return kind() == EMAIL ? text("email-address") : target;
}

// An empty cell would give people nothing to click.
static Outcome fill_cell(WorkbookControlGUI *wbcg, const std::string &text)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    // A cell with content keeps it. That counts as done, so accept() goes on to set the link.
    if (!sheet_is_cell_empty(sv->sheet, sv->edit_pos.col, sv->edit_pos.row))
        return Outcome::DONE;
    // By the custom of spreadsheets, the leading apostrophe makes the content plain text, whatever
    // number or formula it might look like.
    return cmd_set_text(wbcg, sv->sheet, &sv->edit_pos, ("'" + text).c_str(), nullptr);
}

// Cells share their links: an edited one is always a new one, so that undo finds the old.
void HyperlinkDialog::accept()
{
    const auto target = read_target();
    if (!target)
        return;
    // A tip or subject without a target would be lost silently, so the dialog stays and asks.
    // Where a link exists, an empty target is a valid wish: it removes the link.
    if (target->empty() && is_new && (*text("tip-entry") || (kind() == EMAIL && *text("email-subject"))))
        return complain(_("Type where the link leads to."));
    QdlStyle *style = mstyle_new();
    const char *name = _("Remove Hyperlink");
    if (target->empty()) {
        // A null link set in the style differs from a style that says nothing of links: it is what
        // takes the old link away.
        mstyle_set_hlink(style, nullptr);
    } else {
        const Ref link(static_cast<QdlHLink *>(g_object_new(kinds[kind()].type(), nullptr)));
        qdl_hlink_set_target(link.get(), target->c_str());
        qdl_hlink_set_tip(link.get(), *text("tip-entry") ? text("tip-entry") : nullptr);
        // The style gets a reference of its own, as `link` gives up its one at the end of this
        // block.
        mstyle_set_hlink(style, static_cast<QdlHLink *>(g_object_ref(link.get())));
        mstyle_set_font_uline(style, UNDERLINE_SINGLE);
        mstyle_set_color(style, MSTYLE_COLOR_FORE, style_color_new_name("blue"));
        name = is_new ? _("Add Hyperlink") : _("Edit Hyperlink");
    }
    // Whatever is needed later is copied or worked out before close(). From there on, no member of
    // the dialog is used.
    WorkbookControlGUI *window = wbcg;
    const bool nothing_to_do = target->empty() && is_new;
    const std::string shown = is_new ? shown_target(*target) : "";
    return_to_sheet();
    close();
    // The command takes the style over, so the style is released here only when no command runs.
    // If filling the cell is refused, the link isn't set either. An edited link leaves `shown`
    // empty, and so the cell's text alone.
    if (nothing_to_do || (!shown.empty() && refused(fill_cell(window, shown))))
        mstyle_unref(style);
    else
        (void)cmd_selection_format(window, style, nullptr, name);
}

// Who selects several people's addresses doesn't mean that of the first.
static const QdlHLink *common_link(const SheetView *sv)
{
    // Pieces without a link are passed over: one linked cell among plain ones still gives its
    // link. Links are compared by target, and once two differ the answer is null, whatever
    // follows.
    const QdlHLink *common = nullptr;
    bool differ = false;
    for (const Range &r : sv->selections)
        sheet_style_each_piece(sv->sheet, &r, [&](const QdlStyle *style, const Range &) {
            const QdlHLink *link = mstyle_get_hlink(style);
            differ |= link && common && link->target != common->target;
            common = link ? link : common;
        });
    return differ ? nullptr : common;
}

void dialog_hyperlink(WorkbookControlGUI *wbcg, SheetControl *sc)
{
    g_return_if_fail(sc != nullptr);
    auto *dialog = window_dialog_new<HyperlinkDialog>(
        wbcg, {"hyperlink-dialog", "hyperlink.ui", "hyperlink-dialog", "sect-data-link"});
    if (!dialog)
        return;
    dialog->ends_with(sc->sheet);
    const QdlHLink *link = common_link(sc->view);
    dialog->is_new = !link;

    GtkWidget *entry = qdl_expr_entry_new(wbcg, true);
    dialog->internal = QDL_EXPR_ENTRY(entry);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget("internal-link-box")), entry, 1, 0, 1, 1);
    quadrel_editable_enters(dialog->window(), GTK_WIDGET(qdl_expr_entry_get_entry(dialog->internal)));

    auto *combo = GTK_COMBO_BOX(dialog->widget("link-type-menu"));
    std::vector<ComboRow> rows;
    for (const auto &entry : kinds)
        rows.push_back({entry.icon, _(entry.label)});
    combo_fill(combo, rows);
    // A new link starts as a web link. An existing one whose type isn't in the table is shown as
    // an internal one.
    int kind = link ? INTERNAL : WEB;
    for (size_t i = 0; link && i < std::size(kinds); ++i)
        if (G_OBJECT_TYPE(link) == kinds[i].type())
            kind = int(i);
    // The row is set first, because show_target() asks for the kind to know which fields to fill.
    gtk_combo_box_set_active(combo, kind);
    if (const char *target = link ? qdl_hlink_get_target(link) : nullptr)
        dialog->show_target(target);
    if (const char *tip = link ? qdl_hlink_get_tip(link) : nullptr)
        gtk_entry_set_text(GTK_ENTRY(dialog->widget("tip-entry")), tip);
    // The signals are connected after the row is set, so kind_changed() is called once by hand
    // below to show the right box.
    dialog->on<&HyperlinkDialog::kind_changed>(combo, "changed");
    dialog->on<&HyperlinkDialog::list_moved>(combo, "notify::popup-shown");
    dialog->clicked<&HyperlinkDialog::accept>("ok_button");
    dialog->kind_changed();
    dialog->show();
    dialog_guard_fields(dialog->window());
    dialog->focus_target();
}
