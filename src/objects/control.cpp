/*
 * Holds what all form controls have in common, and the two kinds without a value, frames and
 * buttons. The object keeps label, values and links, and new_view makes a widget for each pane.
 * Changes go one way: a setter alters the object, control_update walks its views, and show_in
 * fills each widget while being_updated tells signal handlers to keep still. Links read from a
 * file stay text until set_sheet hands them a sheet. What differs between kinds is asked of the
 * class.
 */
#include "objects/control.h"

#include "base/property.h"
#include "base/seen_text.h"
#include "canvas/widget.h"
#include "core/io/xml_node.h"
#include "core/sheet/rearrange.h"
#include "objects/control_list.h"
#include "objects/control_number.h"
#include "objects/control_toggle.h"
#include "objects/object_view.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// Null until something assigns it; control_user_config then does nothing.
void (*control_settings)(SheetObject *so, SheetControl *sc);

static const SheetObjectWidgetClass *class_of(const SheetObject *so)
{
    return object_class<SheetObjectWidgetClass>(so);
}

// ---- Widgets

static void show_label(GtkWidget *widget, const std::string &whole_label)
{
    const std::string label(text_that_can_be_seen(whole_label));
    char *shown = nullptr;
    g_object_get(widget, "label", &shown, nullptr);
    // The temporary owner lives until the whole condition is decided, so the comparison still
    // reads valid text. A null label, as in a new frame, differs even from an empty one, and so a
    // label widget is made.
    if (OwnedText(shown) && label == shown)
        return;
    g_object_set(widget, "label", label.c_str(), nullptr);
    // GTK makes a new label widget when the text is set, so ellipsizing is asked for again after
    // each change.
    GtkWidget *text =
        GTK_IS_FRAME(widget) ? gtk_frame_get_label_widget(GTK_FRAME(widget)) : gtk_bin_get_child(GTK_BIN(widget));
    gtk_label_set_ellipsize(GTK_LABEL(text), PANGO_ELLIPSIZE_END);
}

// The label comes before the class's show: a changed label replaces the label widget, and a
// button's show puts its attributes on that widget.
static void show_in(SheetObject *so, GtkWidget *widget)
{
    SheetObjectWidget *control = control_of(so);
    // The former value is put back at the end instead of false, so that a call made while the flag
    // is already up doesn't lower it too early.
    const bool before = std::exchange(control->being_updated, true);
    if (class_of(so)->new_label)
        show_label(widget, control->label);
    if (const auto show = class_of(so)->show)
        show(so, widget);
    control->being_updated = before;
}

void control_update(SheetObject *so)
{
    for (SheetObjectView *view : so->views)
        if (GtkWidget *widget = reinterpret_cast<OvCanvasWidget *>(view)->widget)
            show_in(so, widget);
}

void control_set_label(SheetObject *so, const char *text)
{
    g_return_if_fail(object_is_a(so, sheet_object_widget_get_type()) && class_of(so)->new_label);
    g_return_if_fail(text != nullptr);
    control_of(so)->label = std::string(text); // it may be the label's own
    control_update(so);
}

// ---- Views

namespace
{
struct SOWidgetCanvasView : OvCanvasWidget {};
struct SOWidgetCanvasViewClass : OvCanvasWidgetClass {};
} // namespace

// The two corners may come in either order, so the smaller coordinate gives the place and the
// distance the size. Corners at x 50 and 11 give x 11 and width 40.
static void set_bounds(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasWidget *>(view);
    if (!visible) {
        ov_canvas_item_hide(item);
        return;
    }
    // The pixels at both edges belong to it.
    ov_canvas_item_set(item, "x", std::min(coords[0], coords[2]), "y", std::min(coords[1], coords[3]), "width",
                       std::fabs(coords[2] - coords[0]) + 1, "height", std::fabs(coords[3] - coords[1]) + 1, nullptr);
    show_in(sheet_object_view_get_so(view), item->widget);
    ov_canvas_item_show(item);
}

// The cells inside a frame can be reached with the mouse. It is taken by its edge and its title.
static double point(OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item)
{
    const auto *view = static_cast<OvCanvasWidget *>(item);
    constexpr int reach = 5;
    GtkWidget *title = GTK_IS_FRAME(view->widget) ? gtk_frame_get_label_widget(GTK_FRAME(view->widget)) : nullptr;
    // A title higher than the edge counts in full. In a frame at x 100 and 200 wide, the mouse
    // passes through from 106 to 294, and with a title 18 high only from 19 below the top.
    const int top = title ? std::max(gtk_widget_get_allocated_height(title), reach) : reach;
    const GdkRectangle &place = view->place;
    if (GTK_IS_FRAME(view->widget) && cx > place.x + reach && cx < place.x + place.width - reach &&
        cy > place.y + top && cy < place.y + place.height - reach)
        return G_MAXDOUBLE;
    // Asked of the parent class directly: the item's own class has this function as its point, and
    // going through it would never end.
    return static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_widget_get_type()))
        ->point(item, x, y, cx, cy, actual_item);
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    static const GType type =
        object_view_class<set_bounds>(object_class_derive<SOWidgetCanvasView, SOWidgetCanvasViewClass>(
            "SOWidgetCanvasView", ov_canvas_widget_get_type(),
            [](SOWidgetCanvasViewClass *klass) { klass->point = point; }));
    auto *pane = static_cast<ObjectPane *>(container);
    // Making a widget may already emit signals, which must not be taken for a person's action.
    const bool before = std::exchange(control_of(so)->being_updated, true);
    GtkWidget *widget = class_of(so)->create_widget(so, pane->control);
    control_of(so)->being_updated = before;
    // Filled directly, because the widget is in no view yet and control_update can't reach it.
    show_in(so, widget);
    OvCanvasItem *item = ov_canvas_item_new(pane->object_group, type, "widget", widget, "size_pixels", FALSE, nullptr);
    gtk_widget_show_all(widget);
    pane->make_selectable(so, item, widget);
    return object_view_follow(item, so);
}

// ---- Files

ControlAttributes control_attributes(const SheetObject *so)
{
    // Both writers use this list. The label is written even when empty, since frames and buttons
    // refuse an element without one. A link with neither expression nor text is left out.
    ControlAttributes attributes;
    if (class_of(so)->new_label)
        attributes.emplace_back("Label", control_of(so)->label);
    if (const auto write = class_of(so)->write)
        write(so, attributes);
    for (const ControlLink &link : control_of(so)->links)
        if (auto text = control_link_as_text(&link))
            attributes.emplace_back(link.kind->attribute, std::move(*text));
    return attributes;
}

static Outcome read_xml_dom(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    SheetObjectWidget *control = control_of(so);
    // A missing label ends the reading only for kinds that set label_missing; others keep the
    // label they have.
    if (auto label = class_of(so)->new_label ? xml_node_get_cstr(tree, "Label") : std::nullopt) {
        control->label = std::move(*label);
    } else if (class_of(so)->label_missing) {
        g_warning("%s", class_of(so)->label_missing);
        return Outcome::REFUSED;
    }
    if (const auto read = class_of(so)->read)
        read(so, tree);
    // Only the text is kept, because it is parsed against a sheet, which control_link_set_sheet
    // supplies. A missing attribute leaves an empty text, which means no link.
    for (ControlLink &link : control->links)
        link.text = xml_node_get_cstr(tree, link.kind->attribute).value_or("");
    return Outcome::DONE;
}

// ---- The class

static void constructed(GObject *object)
{
    object_parent_class<SheetObjectWidget, GObjectClass>()->constructed(object);
    auto *control = reinterpret_cast<SheetObjectWidget *>(object);
    control->flags |= SO_FLAG_FORM_CONTROL;
    if (class_of(control)->is_of_row)
        control->flags |= SO_FLAG_OF_ROW;
    if (const char *label = class_of(control)->new_label)
        control->label = _(label);
    // The links are made at their final number and stay where they are: a ControlLink can't be
    // copied, and its address is that of its dependent. An index into the class's kinds is also
    // one into the links.
    const std::span kinds = class_of(control)->links;
    control->links = std::vector<ControlLink>(kinds.size());
    for (size_t i = 0; i < kinds.size(); ++i)
        control_link_init(&control->links[i], control, &kinds[i]);
}

// Links are paired by index, so both objects must be of one kind.
static void copy(SheetObject *dst, const SheetObject *src)
{
    control_of(dst)->label = control_of(src)->label;
    if (const auto copy_values = class_of(src)->copy_values)
        copy_values(dst, src);
    for (size_t i = 0; i < control_of(src)->links.size(); ++i)
        control_link_copy(&control_of(dst)->links[i], &control_of(src)->links[i]);
}

static Outcome set_sheet(SheetObject *so, Sheet *sheet)
{
    for (ControlLink &link : control_of(so)->links)
        control_link_set_sheet(&link, sheet);
    return Outcome::DONE;
}

static void fill_class(SheetObjectWidgetClass *klass)
{
    klass->constructed = constructed;
    klass->set_sheet = set_sheet;
    klass->clear_sheet = [](SheetObject *so) { return set_sheet(so, nullptr); };
    klass->new_view = new_view;
    klass->read_xml_dom = read_xml_dom;
    klass->write_xml_dom = [](const SheetObject *so, const XmlParseContext *, xmlNode *tree) {
        for (const auto &[name, value] : control_attributes(so))
            xml_node_set_cstr(tree, name.c_str(), value.c_str());
        return Outcome::DONE;
    };
    klass->write_xml_sax = [](const SheetObject *so, GsfXMLOut *output) {
        for (const auto &[name, value] : control_attributes(so))
            gsf_xml_out_add_cstr(output, name.c_str(), value.c_str());
    };
    klass->copy = copy;
}

GType sheet_object_widget_get_type()
{
    static const GType type = object_class_register<SheetObjectWidget, SheetObjectWidgetFields, SheetObjectWidgetClass>(
        "SheetObjectWidget", sheet_object_get_type(), fill_class, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

void control_user_config(SheetObject *so, SheetControl *sc)
{
    if (control_settings)
        control_settings(so, sc);
}

// A control and the cell of its row to which it is linked stay together.
static void follow_links(SheetObject *so, const std::function<CellPos(CellPos)> &place)
{
    for (ControlLink &link : control_of(so)->links) {
        // Only a plain reference to one cell of the control's own sheet is moved; ranges, formulas
        // and links to other sheets stay. A reference without a sheet means the control's own.
        const QdlExpr *linked = link.dep.expression;
        if (link.kind->wants_range || !linked || linked->oper != QDL_EXPR_OP_CELLREF)
            continue;
        CellRef ref = linked->ref; // seen from A1
        const CellPos from = {ref.col, ref.row}, to = place(from);
        if ((ref.sheet && ref.sheet != so->sheet) || to == from)
            continue;
        // Only column and row change, so the copy keeps its sheet and its marks for relative
        // parts. If place sends B5 to B2, a link to B5 becomes one to B2.
        ref.col = to.col;
        ref.row = to.row;
        control_link_set_expr(&link, OwnedExpr(qdl_expr_new_cellref(&ref)).get());
    }
}

void sheet_object_widget_register()
{
    control_follow_links = follow_links;
    sheet_widget_frame_get_type();
    sheet_widget_button_get_type();
    sheet_widget_scrollbar_get_type();
    sheet_widget_checkbox_get_type();
    sheet_widget_radio_button_get_type();
    sheet_widget_list_get_type();
    sheet_widget_combo_get_type();
    sheet_widget_spinbutton_get_type();
    sheet_widget_slider_get_type();
    sheet_widget_toggle_button_get_type(); // no menu offers it, but files hold it
}

// ---- Frames

GType sheet_widget_frame_get_type()
{
    static const GType type = object_class_derive<SheetObjectWidget, SheetObjectWidgetClass>(
        "SheetWidgetFrame", sheet_object_widget_get_type(), [](SheetObjectWidgetClass *klass) {
            // Starts without a label widget; show_label makes one at the first showing, and point
            // then takes the title's height from it.
            klass->create_widget = [](SheetObject *, SheetControl *) { return gtk_frame_new(nullptr); };
            klass->new_label = N_("Frame");
            klass->label_missing = "Could not read a SheetWidgetFrame beacause it lacks a label property.";
            klass->user_config = control_user_config;
        });
    return type;
}

// ---- Buttons

namespace
{
struct SheetWidgetButtonFields {
    Owned<PangoAttrList, pango_attr_list_unref> markup; // or null
};
struct SheetWidgetButton : SheetObjectWidget, SheetWidgetButtonFields {};
} // namespace

static auto &markup_of(const SheetObject *so)
{
    return static_cast<SheetWidgetButton *>(control_of(so))->markup;
}

static PangoAttrList *shared(PangoAttrList *markup)
{
    return markup ? pango_attr_list_ref(markup) : nullptr;
}

void sheet_widget_button_set_markup(SheetObject *so, PangoAttrList *markup)
{
    g_return_if_fail(object_is_a(so, sheet_widget_button_get_type()));
    // The new reference is taken before the old one is dropped, so the list that the button
    // already holds may be passed in.
    markup_of(so).reset(shared(markup));
    control_update(so);
}

static void fill_button_class(SheetObjectWidgetClass *klass)
{
    klass->create_widget = [](SheetObject *, SheetControl *) { return gtk_button_new_with_label(""); };
    klass->show = [](SheetObject *so, GtkWidget *button) {
        // Set at each showing, because a changed label brings a new label widget without
        // attributes. Null takes them away.
        gtk_label_set_attributes(GTK_LABEL(gtk_bin_get_child(GTK_BIN(button))), markup_of(so).get());
    };
    klass->new_label = N_("Button");
    klass->label_missing = "Could not read a SheetWidgetButton beacause it lacks a label property.";
    // Both buttons then hold the same counted list. It must be replaced and not altered in place,
    // or the other would change too.
    klass->copy_values = [](SheetObject *dst, const SheetObject *src) {
        markup_of(dst).reset(shared(markup_of(src).get()));
    };

    object_class_properties<SheetWidgetButton>(
        klass, {{property_string("text"),
                 [](SheetWidgetButton *button, const GValue *value) {
                     // A string property may be null, which control_set_label refuses, so null
                     // becomes the empty label.
                     const char *text = g_value_get_string(value);
                     control_set_label(button, text ? text : "");
                 },
                 [](SheetWidgetButton *button, GValue *value) { g_value_set_string(value, button->label.c_str()); }},
                {property_boxed("markup", PANGO_TYPE_ATTR_LIST),
                 [](SheetWidgetButton *button, const GValue *value) {
                     sheet_widget_button_set_markup(button, static_cast<PangoAttrList *>(g_value_get_boxed(value)));
                 },
                 [](SheetWidgetButton *button, GValue *value) { g_value_set_boxed(value, button->markup.get()); }}});
}

GType sheet_widget_button_get_type()
{
    static const GType type = object_class_register<SheetWidgetButton, SheetWidgetButtonFields, SheetObjectWidgetClass>(
        "SheetWidgetButton", sheet_object_widget_get_type(), fill_button_class);
    return type;
}
