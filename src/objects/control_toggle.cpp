/*
 * Keeps the state of checkboxes, toggle buttons and radio buttons in step between the object, its
 * GTK widgets and the linked cell. A cell's value comes in through a follow function, which sets
 * the field and calls control_update; a click comes in through a "toggled" handler, which writes
 * to links[0]. Both handlers return at once while being_updated is set, so that showing a state
 * isn't taken for a click. A checkbox saves its state in files, whereas a radio button saves only
 * its number and finds its state by comparing that with the cell.
 */
#include "objects/control_toggle.h"

#include "base/text.h"
#include "core/io/xml_node.h"
#include "core/workbook/workbook.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Checkboxes and toggle buttons

namespace
{
struct SheetWidgetCheckboxFields {
    bool value = false;
};
struct SheetWidgetCheckbox : SheetObjectWidget, SheetWidgetCheckboxFields {};
} // namespace

static SheetWidgetCheckbox *checkbox_of(const SheetObject *so)
{
    return static_cast<SheetWidgetCheckbox *>(control_of(so));
}

static void set_value(SheetObject *so, bool value)
{
    checkbox_of(so)->value = value;
    control_update(so);
}

// A value that doesn't convert to a boolean leaves the control in the state it had, rather than
// putting it out.
static void follow(SheetObject *so, const Value *value)
{
    bool is_wrong = false;
    const bool is_on = value_get_as_bool(value, &is_wrong);
    if (!is_wrong)
        set_value(so, is_on);
}

// When the write goes to a cell, the field isn't set here: control_update shows what the field
// holds by then, so a click that the cell refused springs back. When control_link_write returns
// false, the control keeps the new state itself.
static void toggled(GtkToggleButton *button, SheetObject *so)
{
    if (control_of(so)->being_updated)
        return;
    const bool is_on = gtk_toggle_button_get_active(button);
    if (control_link_write(&control_of(so)->links[0], OwnedValue(value_new_bool(is_on)))) {
        control_update(so); // the cell may have refused it
        return;
    }
    set_value(so, is_on);
    workbook_set_dirty(so->sheet->workbook, true); // files have it
}

void sheet_widget_checkbox_set_link(SheetObject *so, QdlExpr *link)
{
    g_return_if_fail(object_is_a(so, sheet_widget_checkbox_get_type()));
    control_link_set_expr(&control_of(so)->links[0], link);
}

// The count goes up with every object built, and toggle buttons share it because they inherit this
// function. A checkbox, a toggle button and another checkbox thus start as 1, 2 and 3.
static void constructed(GObject *object)
{
    object_parent_class<SheetWidgetCheckbox, GObjectClass>()->constructed(object);
    static int count;
    reinterpret_cast<SheetObjectWidget *>(object)->label = text_printf(_("CheckBox %d"), ++count);
}

// Serves both kinds of button, since GtkCheckButton derives from GtkToggleButton and has the same
// signal. As the button can't take the focus, a click on it leaves the keys where they were.
static GtkWidget *connected(GtkWidget *button, SheetObject *so)
{
    gtk_widget_set_can_focus(button, false);
    g_signal_connect(button, "toggled", G_CALLBACK(toggled), so);
    return button;
}

static void fill_checkbox_class(SheetObjectWidgetClass *klass)
{
    static constexpr ControlLinkKind links[] = {{"Input", "Checkbox", follow, false, [](const SheetObject *so) {
                                                     return value_new_bool(checkbox_of(so)->value);
                                                 }}};
    klass->links = links;
    klass->is_of_row = true;
    klass->constructed = constructed;
    klass->new_label = N_("CheckBox %d"); // each new one gets its number
    klass->label_missing = "Could not read a CheckBoxWidget object because it lacks a label property";
    klass->user_config = control_user_config;
    klass->create_widget = [](SheetObject *so, SheetControl *) {
        // Even an empty text gives the button its label child, which one made without a label
        // wouldn't have.
        return connected(gtk_check_button_new_with_label(""), so);
    };
    klass->show = [](SheetObject *so, GtkWidget *button) {
        // GTK emits "toggled" from this call when the state differs, which is why the handler has
        // to look at being_updated.
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), checkbox_of(so)->value);
    };
    klass->write = [](const SheetObject *so, ControlAttributes &attributes) {
        attributes.emplace_back("Value", checkbox_of(so)->value ? "1" : "0");
    };
    klass->read = [](SheetObject *so, const xmlNode *element) {
        // Any number but 0 counts as on: a "2" is read as true and written back as "1". Without
        // the attribute the value stays as it is.
        if (int value; xml_node_get_int(element, "Value", &value))
            checkbox_of(so)->value = value;
    };
    klass->copy_values = [](SheetObject *dst, const SheetObject *src) {
        checkbox_of(dst)->value = checkbox_of(src)->value;
    };
}

GType sheet_widget_checkbox_get_type()
{
    static const GType type =
        object_class_register<SheetWidgetCheckbox, SheetWidgetCheckboxFields, SheetObjectWidgetClass>(
            "SheetWidgetCheckbox", sheet_object_widget_get_type(), fill_checkbox_class);
    return type;
}

GType sheet_widget_toggle_button_get_type()
{
    // Only the widget differs. The link, the value, and the reading and writing come from the
    // checkbox class, and sheet_widget_checkbox_set_link accepts this type too.
    static const GType type = object_class_derive<SheetWidgetCheckbox, SheetObjectWidgetClass>(
        "SheetWidgetToggleButton", sheet_widget_checkbox_get_type(), [](SheetObjectWidgetClass *klass) {
            klass->create_widget = [](SheetObject *so, SheetControl *) {
                return connected(gtk_toggle_button_new_with_label(""), so);
            };
        });
    return type;
}

// ---- Radio buttons

namespace
{
struct SheetWidgetRadioButtonFields {
    int number = 1;
    // Neither written to files nor copied, as the cell's value and the number give it again.
    bool is_on = false;
};
struct SheetWidgetRadioButton : SheetObjectWidget, SheetWidgetRadioButtonFields {};
} // namespace

static SheetWidgetRadioButton *radio_of(const SheetObject *so)
{
    return static_cast<SheetWidgetRadioButton *>(control_of(so));
}

// The comparison is between floating-point numbers, so a cell with 2.5 puts out both button 2 and
// button 3 instead of being rounded to one of them.
static void follow_number(SheetObject *so, const Value *value)
{
    radio_of(so)->is_on = value_get_as_float(value) == radio_of(so)->number;
    control_update(so);
}

// The button lights up before the number is written, so it also works without a linked cell. The
// workbook isn't marked as changed here, since files have the number but not which button is on.
static void chosen(GtkToggleButton *, SheetObject *so)
{
    if (control_of(so)->being_updated)
        return;
    radio_of(so)->is_on = true; // another button of its group puts it out
    control_update(so);
    control_link_write(&control_of(so)->links[0], OwnedValue(value_new_int(radio_of(so)->number)));
}

int control_radio_number_get(const SheetObject *so)
{
    return radio_of(so)->number;
}

// A new number can change the state, so it is compared with the cell again: if the cell has 3,
// going from 1 to 3 turns the button on. Without a value to compare, the state stays.
void control_radio_number_set(SheetObject *so, int number)
{
    radio_of(so)->number = number;
    if (const Value *held = control_link_get_value(&control_of(so)->links[0]))
        follow_number(so, held);
}

static GtkWidget *new_radio_button(SheetObject *so, SheetControl *)
{
    // The null starts a GTK group for this button alone; nothing here joins it to others.
    GtkWidget *button = gtk_radio_button_new_with_label(nullptr, "");
    g_signal_connect(button, "toggled", G_CALLBACK(chosen), so);
    return button;
}

// Buttons with the same cell are the choices of one question, and so are those that have none yet.
static std::vector<int> numbers_beside(const SheetObject *so)
{
    const auto cell = [](const SheetObject *button) {
        return control_link_get_ref(&control_of(button)->links[0], true);
    };
    const std::optional<CellRef> own = cell(so);
    std::vector<int> numbers;
    // Two linked buttons belong together if their cells are equal, and two without a cell also do;
    // one with and one without never do. The object must be on a sheet already, as its neighbours
    // are found there.
    for (const SheetObject *other : so->sheet->sheet_objects)
        if (other != so && object_is_a(other, sheet_widget_radio_button_get_type()))
            if (const auto ref = cell(other); own && ref ? cellref_equal(&*own, &*ref) : !own && !ref)
                numbers.push_back(radio_of(other)->number);
    return numbers;
}

// Gaps aren't filled: where 1, 2 and 5 are taken, a button with 2 gets 6, while one with 3 keeps
// it. The maximum is only asked for after a match, so the list can't be empty then.
void control_radio_number_keep_apart(SheetObject *so)
{
    const std::vector<int> taken = numbers_beside(so);
    if (std::ranges::find(taken, radio_of(so)->number) != taken.end())
        control_radio_number_set(so, std::ranges::max(taken) + 1);
}

static void fill_radio_class(SheetObjectWidgetClass *klass)
{
    static constexpr ControlLinkKind links[] = {{"Input", "RadioButton", follow_number}};
    klass->links = links;
    klass->is_of_row = true;
    klass->new_label = N_("RadioButton");
    klass->user_config = control_user_config;
    klass->create_widget = new_radio_button;
    klass->placed = control_radio_number_keep_apart;
    klass->show = [](SheetObject *so, GtkWidget *button) {
        // GTK doesn't let the active radio button of a group be switched off directly; another one
        // has to be switched on in its place. That is why both cases pass true and only the button
        // differs.
        gtk_toggle_button_set_active(radio_of(so)->is_on ? GTK_TOGGLE_BUTTON(button) : radio_group_none(button), true);
    };
    klass->write = [](const SheetObject *so, ControlAttributes &attributes) {
        attributes.emplace_back("Value", std::to_string(radio_of(so)->number));
    };
    klass->read = [](SheetObject *so, const xmlNode *element) {
        xml_node_get_int(element, "Value", &radio_of(so)->number);
    };
    klass->copy_values = [](SheetObject *dst, const SheetObject *src) {
        radio_of(dst)->number = radio_of(src)->number;
    };
}

GType sheet_widget_radio_button_get_type()
{
    static const GType type =
        object_class_register<SheetWidgetRadioButton, SheetWidgetRadioButtonFields, SheetObjectWidgetClass>(
            "SheetWidgetRadioButton", sheet_object_widget_get_type(), fill_radio_class);
    return type;
}
