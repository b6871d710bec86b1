#include "objects/control_number.h"

#include "base/text.h"
#include "core/io/xml_node.h"
#include "core/numeric/special.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>

namespace
{
struct SheetWidgetAdjustmentFields {
    ControlNumbers numbers;
    double value = 0;              // as its cell has it, also when that is outside of the range
    Ref<GtkAdjustment> adjustment; // of its widgets in all panes
    Connection moved;
};
struct SheetWidgetAdjustment : SheetObjectWidget, SheetWidgetAdjustmentFields {};
} // namespace

static SheetWidgetAdjustment *number_of(const SheetObject *so)
{
    return static_cast<SheetWidgetAdjustment *>(control_of(so));
}

static void update(SheetWidgetAdjustment *control)
{
    const auto &[min, max, inc, page] = control->numbers;
    // How much of the range a scrollbar shows. A spin button knows of no such thing.
    const double size = object_is_a(control, sheet_widget_spinbutton_get_type()) ? 0 : 1;
    // An empty cell counts as 0. Who saw the smallest number there would take it for chosen, and couldn't choose it.
    const double lowest = std::min(min, control->value);
    const bool before = std::exchange(control->being_updated, true);
    gtk_adjustment_configure(control->adjustment.get(), control->value, lowest, max + size, inc, page, size);
    control->being_updated = before;
}

static void follow(SheetObject *so, const Value *value)
{
    number_of(so)->value = value_get_as_float(value);
    update(number_of(so));
}

static void moved(GtkAdjustment *adjustment, SheetWidgetAdjustment *control)
{
    if (control->being_updated)
        return;
    // Where a refusal has put the value back, GTK tells of that once more afterwards.
    const double highest = gtk_adjustment_get_upper(adjustment) - gtk_adjustment_get_page_size(adjustment);
    const double shown = std::max(std::min(control->value, highest), gtk_adjustment_get_lower(adjustment));
    if (gtk_adjustment_get_value(adjustment) == shown)
        return;
    // By hand only what is in the range can be chosen, also from a number outside of it.
    control->value =
        std::max(std::min(gtk_adjustment_get_value(adjustment), control->numbers.max), control->numbers.min);
    update(control);
    const int n = int(std::clamp(quadrel_fake_round(control->value), double(INT_MIN), double(INT_MAX)));
    ControlLink *link = &control->links[0];
    const Value *held = control_link_get_value(link);
    if (held && held->type == VALUE_INTEGER && value_get_as_int(held) == n)
        return;
    if (!control_link_write(link, OwnedValue(value_new_int(n))))
        workbook_set_dirty(control->sheet->workbook, true); // files have the control's own value
}

// ---- Their settings

ControlNumbers control_numbers_get(const SheetObject *so)
{
    return number_of(so)->numbers;
}

void control_numbers_set(SheetObject *so, const ControlNumbers &numbers)
{
    number_of(so)->numbers = numbers;
    update(number_of(so));
}

void sheet_widget_adjustment_set_details(SheetObject *so, QdlExpr *link, int value, int min, int max, int inc, int page)
{
    g_return_if_fail(object_is_a(so, sheet_widget_adjustment_get_type()));
    number_of(so)->value = value;
    control_numbers_set(so, {double(min), double(max), double(inc), double(page)});
    if (link)
        control_link_set_expr(&number_of(so)->links[0], link);
}

// ---- Files

namespace
{
struct NumberAttribute {
    const char *name;
    double &number;
};
} // namespace

static std::array<NumberAttribute, 5> number_attributes(SheetWidgetAdjustment *control)
{
    auto &[min, max, inc, page] = control->numbers;
    return {{{"Min", min}, {"Max", max}, {"Inc", inc}, {"Page", page}, {"Value", control->value}}};
}

static void read(SheetObject *so, const xmlNode *element)
{
    for (const auto &[name, number] : number_attributes(number_of(so)))
        if (double read; xml_node_get_double(element, name, &read) && std::isfinite(read))
            number = read;
    update(number_of(so));
}

// ---- The classes

static void constructed(GObject *object)
{
    object_parent_class<SheetWidgetAdjustment, GObjectClass>()->constructed(object);
    auto *control = reinterpret_cast<SheetWidgetAdjustment *>(object);
    control->adjustment = Ref<GtkAdjustment>::sink(gtk_adjustment_new(0, 0, 0, 0, 0, 0));
    control->moved = Connection(control->adjustment.get(), "value-changed", G_CALLBACK(moved), control);
    update(control);
}

static void fill_class(SheetObjectWidgetClass *klass)
{
    static constexpr ControlLinkKind links[] = {{"Input", "Adjustment", follow, false, [](const SheetObject *so) {
                                                     return value_new_int(int(number_of(so)->value));
                                                 }}};
    klass->links = links;
    klass->constructed = constructed;
    klass->user_config = control_user_config;
    klass->read = read;
    klass->write = [](const SheetObject *so, ControlAttributes &attributes) {
        for (const auto &[name, number] : number_attributes(number_of(so)))
            attributes.emplace_back(name, xml_double_as_text(number, 15));
    };
    klass->copy_values = [](SheetObject *dst, const SheetObject *src) {
        number_of(dst)->value = number_of(src)->value;
        control_numbers_set(dst, control_numbers_get(src));
    };
}

GType sheet_widget_adjustment_get_type()
{
    static const GType type =
        object_class_register<SheetWidgetAdjustment, SheetWidgetAdjustmentFields, SheetObjectWidgetClass>(
            "SheetWidgetAdjustment", sheet_object_widget_get_type(), fill_class, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

// The grid keeps the keys.
static GtkWidget *without_focus(GtkWidget *widget)
{
    gtk_widget_set_can_focus(widget, false);
    return widget;
}

static GtkOrientation orientation(const SheetObject *so)
{
    const Range *r = sheet_object_get_range(so);
    bool lies = range_width(r) > range_height(r);
    if (so->sheet && range_width(r) == range_height(r)) { // of low cells: nobody could move one that stands there
        double edges[4];
        sheet_object_position_pts_get(so, edges);
        lies = edges[2] - edges[0] > 2 * (edges[3] - edges[1]);
    }
    return lies ? GTK_ORIENTATION_HORIZONTAL : GTK_ORIENTATION_VERTICAL;
}

static void turn(SheetObject *so, GtkWidget *widget)
{
    gtk_orientable_set_orientation(GTK_ORIENTABLE(widget), orientation(so));
}

static GType register_kind(const char *name, void (*fill)(SheetObjectWidgetClass *))
{
    return object_class_derive<SheetWidgetAdjustment, SheetObjectWidgetClass>(name, sheet_widget_adjustment_get_type(),
                                                                              fill);
}

GType sheet_widget_scrollbar_get_type()
{
    static const GType type = register_kind("SheetWidgetScrollbar", [](SheetObjectWidgetClass *klass) {
        klass->create_widget = [](SheetObject *so, SheetControl *) {
            return without_focus(gtk_scrollbar_new(orientation(so), number_of(so)->adjustment.get()));
        };
        klass->show = turn;
    });
    return type;
}

// The cell may hold a fraction, of which a whole number is shown. Who types none leaves it alone.
static int number_typed(GtkSpinButton *button, double *value, void *)
{
    *value = gtk_spin_button_get_value(button);
    return text_printf("%.0f", *value) == gtk_entry_get_text(GTK_ENTRY(button));
}

GType sheet_widget_spinbutton_get_type()
{
    static const GType type = register_kind("SheetWidgetSpinbutton", [](SheetObjectWidgetClass *klass) {
        klass->is_of_row = true;
        klass->create_widget = [](SheetObject *so, SheetControl *) {
            const SheetWidgetAdjustment *control = number_of(so);
            GtkWidget *button = gtk_spin_button_new(control->adjustment.get(), control->numbers.inc, 0);
            gtk_entry_set_width_chars(GTK_ENTRY(button), 1); // as narrow as a column
            g_signal_connect(button, "input", G_CALLBACK(number_typed), nullptr);
            return without_focus(button);
        };
    });
    return type;
}

// A cell may hold a fraction, but mostly there is none to show.
static char *number_text(GtkScale *, double value, void *)
{
    return g_strdup_printf("%.*f", value == std::round(value) ? 0 : 1, value);
}

GType sheet_widget_slider_get_type()
{
    static const GType type = register_kind("SheetWidgetSlider", [](SheetObjectWidgetClass *klass) {
        klass->create_widget = [](SheetObject *so, SheetControl *) {
            GtkWidget *slider = gtk_scale_new(orientation(so), number_of(so)->adjustment.get());
            // What is moved by hand is a whole number, as in the linked cell.
            gtk_scale_set_digits(GTK_SCALE(slider), 0);
            g_signal_connect(slider, "format-value", G_CALLBACK(number_text), nullptr);
            // When the bounds change, GTK moves the track alone, and the number would lie on it.
            static constexpr auto measure_again = +[](GtkScale *slider) {
                gtk_scale_set_draw_value(slider, false);
                gtk_scale_set_draw_value(slider, true);
            };
            g_signal_connect_object(number_of(so)->adjustment.get(), "changed", G_CALLBACK(measure_again), slider,
                                    G_CONNECT_SWAPPED);
            return without_focus(slider);
        };
        klass->show = [](SheetObject *so, GtkWidget *slider) {
            turn(so, slider);
            const bool lies = orientation(so) == GTK_ORIENTATION_HORIZONTAL; // it may be no higher than a row
            gtk_scale_set_value_pos(GTK_SCALE(slider), lies ? GTK_POS_LEFT : GTK_POS_TOP);
        };
    });
    return type;
}
