/*
 * Builds the panel from a layout and a range entry made in code, and turns the state of its
 * widgets into an AnalysisOutput on request. The buttons themselves hold the chosen place, so
 * kind_of reads them afresh whenever it is needed. Setting up takes two steps: constructed loads
 * the layout, then qdl_dao_new adds the entry and connects the handlers. A change of place or
 * range goes through choice_changed, which adjusts the dependent buttons before it sends the
 * signal, so that a listener can call qdl_dao_is_ready at once.
 */
#include "widgets/output_selector.h"

#include "widgets/fields.h"

// Filled in by fill when the class is set up, which happens before there can be an instance to
// send them.
static guint readiness_changed_signal, activate_signal;

static AnalysisOutputKind kind_of(QdlDao *gdao)
{
    // The place in this list is cast to AnalysisOutputKind, so the order must match that
    // enumeration.
    static const std::vector<const char *> dao_group = {"newsheet-button", "newworkbook-button", "outputrange-button",
                                                        "inplace-button"};
    // Without a layout, or with a negative answer from the group, the kind falls back to a new
    // sheet.
    const int chosen = gdao->gui ? quadrel_glade_group_value(gdao->gui.get(), dao_group) : -1;
    return chosen < 0 ? DAO_NEW_SHEET : AnalysisOutputKind(chosen);
}

bool qdl_dao_get_data(QdlDao *gdao, AnalysisOutput *dao)
{
    g_return_val_if_fail(gdao != nullptr && gdao->gui, false);
    const AnalysisOutputKind kind = kind_of(gdao);
    OwnedValue range;
    if (kind == DAO_RANGE) {
        // The text is parsed before `dao` is touched, so a failure leaves the caller's structure
        // as it was.
        range.reset(qdl_expr_entry_parse_as_value(gdao->output_entry, wb_control_cur_sheet(gdao->wbcg.get())));
        if (!range)
            return false;
    }
    // qdl_dao_is_ready passes null and ends here: it wants the check alone.
    if (!dao)
        return true;
    *dao = {};
    dao->kind = kind;
    if (range)
        dao_load_from_value(dao, range.get());
    const auto is_on = [&](const char *id) {
        GtkWidget *button = layout_widget(gdao->gui.get(), id);
        return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button)) != 0;
    };
    // The buttons are read for every kind of output, also while they are insensitive. A caller has
    // to look at the kind to know whether they matter.
    dao->autofit = is_on("autofit_button");
    dao->clear = is_on("clear_outputrange_button");
    dao->retain_format = is_on("retain_format_button");
    dao->retain_comments = is_on("retain_comments_button");
    dao->put_formulas = gtk_combo_box_get_active(gdao->put_menu) != 0;
    return true;
}

bool qdl_dao_is_ready(QdlDao *gdao)
{
    return qdl_dao_get_data(gdao, nullptr);
}

bool qdl_dao_is_finite(QdlDao *gdao)
{
    g_return_val_if_fail(gdao != nullptr, false);
    const AnalysisOutputKind kind = kind_of(gdao);
    return kind == DAO_RANGE || kind == DAO_IN_PLACE;
}

void qdl_dao_set_inplace(QdlDao *gdao, const char *inplace_str)
{
    g_return_if_fail(gdao != nullptr);
    if (inplace_str)
        gtk_button_set_label(GTK_BUTTON(gdao->inplace), inplace_str);
    // Without this, a gtk_widget_show_all on the dialog would bring the hidden button back.
    gtk_widget_set_no_show_all(GTK_WIDGET(gdao->inplace), !inplace_str);
    gtk_widget_set_visible(GTK_WIDGET(gdao->inplace), inplace_str != nullptr);
}

// Sets the menu to what suits the present choice of place, until the person has chosen. Entry 0 is
// values and 1 is formulas: with proposes_formulas set, a range gives 1 and a new workbook gives
// 0.
static void propose_put(QdlDao *gdao)
{
    if (gdao->has_chosen_put)
        return;
    // Setting the active entry sends "changed" at once. The flag keeps put_chosen from taking that
    // for the person's own choice, which would stop later proposals.
    gdao->is_proposing = true;
    gtk_combo_box_set_active(gdao->put_menu, gdao->proposes_formulas && kind_of(gdao) != DAO_NEW_WORKBOOK);
    gdao->is_proposing = false;
}

void qdl_dao_set_put(QdlDao *gdao, bool show_put, bool put_formulas)
{
    g_return_if_fail(gdao != nullptr);
    gdao->proposes_formulas = put_formulas;
    // The proposal is made even if the row is to be hidden, since qdl_dao_get_data reads the menu
    // either way.
    propose_put(gdao);
    gtk_widget_set_sensitive(GTK_WIDGET(gdao->put_menu), show_put);
    // The whole row is hidden, not just the menu, so that nothing beside it is left standing
    // alone.
    GtkWidget *row = gtk_widget_get_parent(GTK_WIDGET(gdao->put_menu));
    gtk_widget_set_no_show_all(row, !show_put);
    gtk_widget_set_visible(row, show_put);
}

void qdl_dao_load_range(QdlDao *gdao, const Range *range)
{
    g_return_if_fail(gdao != nullptr);
    qdl_expr_entry_load_from_range(gdao->output_entry, wb_control_cur_sheet(gdao->wbcg.get()), range);
}

void qdl_dao_focus_output_range(QdlDao *gdao)
{
    // If the button wasn't active, this sends "toggled", and the handlers run as they would after
    // a click.
    gtk_toggle_button_set_active(gdao->outputrange, true);
}

// ---- Making it

static void update_sensitivity(QdlDao *gdao)
{
    for (GtkWidget *button : {gdao->clear_outputrange, gdao->retain_format, gdao->retain_comments})
        gtk_widget_set_sensitive(button, kind_of(gdao) == DAO_RANGE);
}

// Serves both the entry's "changed" and the buttons' "toggled"; the sender is ignored. Sensitivity
// comes first, so listeners find the panel already up to date.
static void choice_changed(GtkWidget *, QdlDao *gdao)
{
    update_sensitivity(gdao);
    g_signal_emit(gdao, readiness_changed_signal, 0);
}

// Runs inside g_object_new, before qdl_dao_new can set wbcg or make the entry, so nothing here may
// use either.
static void constructed(GObject *object)
{
    object_parent_class<QdlDao, GObjectClass>()->constructed(object);
    QdlDao *gdao = QDL_DAO(object);
    gdao->gui = qdl_glade_xml_new(nullptr, "dao.ui", nullptr, nullptr);
    // The widget pointers stay null then, and qdl_dao_new takes its short way out.
    if (!gdao->gui)
        return;
    const auto widget = [&](const char *id) { return layout_widget(gdao->gui.get(), id); };
    gdao->newsheet = GTK_TOGGLE_BUTTON(widget("newsheet-button"));
    gdao->newworkbook = GTK_TOGGLE_BUTTON(widget("newworkbook-button"));
    gdao->outputrange = GTK_TOGGLE_BUTTON(widget("outputrange-button"));
    gdao->inplace = GTK_TOGGLE_BUTTON(widget("inplace-button"));
    gdao->clear_outputrange = widget("clear_outputrange_button");
    gdao->retain_format = widget("retain_format_button");
    gdao->retain_comments = widget("retain_comments_button");
    gdao->put_menu = GTK_COMBO_BOX(widget("put_menu"));
    gtk_box_pack_start(GTK_BOX(gdao), widget("dao_box"), true, true, 0);
}

GtkWidget *qdl_dao_new(WorkbookControl *wbcg, const char *inplace_str)
{
    g_return_val_if_fail(wbcg != nullptr, nullptr);
    QdlDao *gdao = QDL_DAO(g_object_new(qdl_dao_get_type(), nullptr));
    gdao->wbcg = wbcg;
    GtkWidget *entry = qdl_expr_entry_new(wbcg, true);
    gdao->output_entry = QDL_EXPR_ENTRY(entry);
    qdl_expr_entry_set_flags(gdao->output_entry, QDL_EE_SINGLE_RANGE | QDL_EE_OWN_WORKBOOK, QDL_EE_MASK);
    // With no layout there is only the entry to show, and no buttons to connect.
    if (!gdao->gui) {
        gtk_box_pack_start(GTK_BOX(gdao), entry, true, true, 0);
        return GTK_WIDGET(gdao);
    }
    gtk_widget_set_hexpand(entry, true);
    // Column 2, row 3, one cell in size: dao.ui must keep that cell free.
    gtk_grid_attach(GTK_GRID(layout_widget(gdao->gui.get(), "output-table")), entry, 2, 3, 1, 1);
    gtk_widget_show(entry);
    qdl_dao_set_inplace(gdao, inplace_str);

    qdl_link_button_and_entry(gdao->outputrange, GTK_WIDGET(qdl_expr_entry_get_entry(gdao->output_entry)));
    g_signal_connect_after(gdao->output_entry, "changed", G_CALLBACK(choice_changed), gdao);
    // Runs when the button is turned on and when it is turned off, so leaving the new workbook
    // restores the proposal. It is an ordinary handler, and so comes before choice_changed, which
    // is connected to run after.
    g_signal_connect_swapped(gdao->newworkbook, "toggled", G_CALLBACK(propose_put), gdao);
    // The new sheet button is left out: in a radio group, choosing it turns another one off, and
    // that one reports the change.
    for (GtkToggleButton *choice : {gdao->outputrange, gdao->newworkbook, gdao->inplace})
        g_signal_connect_after(choice, "toggled", G_CALLBACK(choice_changed), gdao);
    const auto put_chosen = [](QdlDao *gdao) {
        if (gdao->is_proposing)
            return;
        gdao->has_chosen_put = true;
        g_signal_emit(gdao, readiness_changed_signal, 0);
    };
    // The plus makes a plain function pointer of the lambda, which works only while it captures
    // nothing. The swapped connection passes gdao as the first argument.
    g_signal_connect_swapped(gdao->put_menu, "changed", G_CALLBACK(+put_chosen), gdao);
    const auto entered = [](QdlDao *gdao) { g_signal_emit(gdao, activate_signal, 0); };
    g_signal_connect_swapped(gdao->output_entry, "activate", G_CALLBACK(+entered), gdao);
    // No handler has run for the initial choice, so the dependent buttons are set here once.
    update_sensitivity(gdao);
    return GTK_WIDGET(gdao);
}

static void fill(QdlDaoClass *klass)
{
    G_OBJECT_CLASS(klass)->constructed = constructed;
    const auto signal = [&](const char *name, int flags, size_t slot) {
        return g_signal_new(name, G_TYPE_FROM_CLASS(klass), GSignalFlags(flags), guint(slot), nullptr, nullptr, nullptr,
                            G_TYPE_NONE, 0);
    };
    readiness_changed_signal = signal("readiness-changed", G_SIGNAL_RUN_LAST, offsetof(QdlDaoClass, readiness_changed));
    // G_SIGNAL_ACTION lets outside code, such as a key binding, send the signal by name.
    activate_signal = signal("activate", G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION, offsetof(QdlDaoClass, activate));
}

GType qdl_dao_get_type()
{
    static const GType type = object_class_register<QdlDao, QdlDaoFields, QdlDaoClass>("QdlDao", GTK_TYPE_BOX, fill);
    return type;
}
