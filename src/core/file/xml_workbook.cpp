/*
 * Turns a workbook into the element tree of a native document, and fills an empty workbook from
 * such a tree. Writing starts with the root and its namespace, goes on to view, summary, names and
 * sheets, and leaves the content of `Links` to a callback for the time when the tree is written
 * out. Reading depends on its order: place and date convention first, then the sheets are made,
 * then the names of them all are defined together, and after that the cells are read. The selected
 * tab and the recalculation follow, as they need finished sheets.
 */
#include "core/file/xml_workbook.h"

#include "base/places.h"
#include "base/text.h"
#include "core/file/xml_cell.h"
#include "core/file/xml_sheet.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/io/xml_node.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>

// Files are known by these from now on; nobody fetches them.
#define FIRST_HOST "http://www.quadrel.example"
#define SECOND_HOST "http://quadrel.example"
// Newest first: the search takes the first match, and new_root writes the URI of entry 0. The
// number in a URI isn't the version, as "v10.dtd" is version 9. A new version goes on top, or
// files would still be written as the old one.
static constexpr struct {
    int version;
    const char *uri;
} versions[] = {
    {9, FIRST_HOST "/v10.dtd"},     {8, FIRST_HOST "/v9.dtd"},      {7, FIRST_HOST "/v8.dtd"},
    {6, SECOND_HOST "/quadrel/v7"}, {5, SECOND_HOST "/quadrel/v6"}, {4, SECOND_HOST "/quadrel/v5"},
    {3, SECOND_HOST "/quadrel/v4"}, {2, SECOND_HOST "/quadrel/v3"}, {1, SECOND_HOST "/quadrel/v2"},
    {0, SECOND_HOST "/quadrel/"},
};

static const xmlChar *xml(const char *text)
{
    return reinterpret_cast<const xmlChar *>(text);
}

// Goes by the namespaces in the scope of the root, compared as exact texts, and not by the
// `Version` element. Where several are declared, the newest wins.
int xml_workbook_version(xmlNode *root)
{
    if (xml_is_element(root, "Workbook"))
        for (const auto &[version, uri] : versions)
            if (xmlSearchNsByHref(root->doc, root, xml(uri)))
                return version;
    return XML_VERSION_UNKNOWN;
}

// ---- Names

void xml_write_names(const XmlParseContext *ctxt, xmlNode *parent, const QdlNamedExprCollection *names)
{
    if (!names || names->names.empty()) // the last one may have been deleted
        return;
    // Sorted by their bytes, so that the file depends on the names and not on the order of the
    // container; "Zeta" comes before "alpha".
    std::vector<const QdlNamedExpr *> sorted;
    for (const auto &[name, nexpr] : names->names)
        sorted.push_back(nexpr);
    std::ranges::sort(sorted, [](const QdlNamedExpr *a, const QdlNamedExpr *b) {
        return strcmp(a->name.c_str(), b->name.c_str()) < 0;
    });
    xmlNode *node = xml_element_new(ctxt, parent, "Names");
    for (const QdlNamedExpr *nexpr : sorted) {
        xmlNode *name = xml_element_new(ctxt, node, "Name");
        xml_element_new(ctxt, name, "name", nexpr->name.c_str());
        xml_element_new(ctxt, name, "value", expr_name_as_string(nexpr, nullptr, ctxt->conventions).c_str());
        // collect_names hands this cell back to the parser as the place from which the value is
        // read.
        xml_element_new(ctxt, name, "position", cellpos_as_string(&nexpr->pos.eval));
    }
}

// Appends to `names` without defining anything, so that a caller can join the names of several
// parents before expr_names_read sees them.
static void collect_names(const XmlParseContext *ctxt, const xmlNode *parent, Sheet *sheet,
                          std::vector<NameText> &names)
{
    xml_each_child(e_xml_get_child_by_name(parent, "Names"), [&](const xmlNode *node) {
        if (!xml_is_element(node, "Name"))
            return;
        const auto name = xml_child_text(node, "name"), value = xml_child_text(node, "value"),
                   position = xml_child_text(node, "position");
        // Returns from the lambda alone: an entry without a name or a value is skipped, and the
        // next one is still read.
        g_return_if_fail(name && value);
        ParsePos pp;
        parse_pos_init(&pp, ctxt->workbook, sheet, 0, 0);
        if (position) {
            const CellPos origin = {0, 0};
            CellRef ref;
            // The whole text has to be a reference: "B3" sets column 1 and row 2, while "B3x"
            // leaves the position at column 0 and row 0.
            if (const char *end = cellref_parse(&ref, position->c_str(), &origin); end && !*end)
                cellref_get_abs_pos(&ref, &origin, &pp.eval);
        }
        names.push_back({pp, *name, *value});
    });
}

// Problems become warnings where the context has an io; without one they are passed over in
// silence.
static void define_names(const XmlParseContext *ctxt, const std::vector<NameText> &names)
{
    expr_names_read(names, ctxt->conventions, [&](const std::string &problem) {
        if (ctxt->io)
            qdl_io_warning(ctxt->io, "%s", problem.c_str());
    });
}

// For the names of one parent by themselves. read_sheets doesn't go this way, since its names may
// use each other across sheets and have to be defined in one go.
void xml_read_names(const XmlParseContext *ctxt, const xmlNode *parent, Sheet *sheet)
{
    std::vector<NameText> names;
    collect_names(ctxt, parent, sheet, names);
    define_names(ctxt, names);
}

// ---- The summary

static void write_summary(const XmlParseContext *ctxt, xmlNode *parent)
{
    const auto items = summary_info_as_list(workbook_metadata(ctxt->workbook));
    if (items.empty())
        return;
    xmlNode *summary = xml_element_new(ctxt, parent, "Summary");
    for (const SummaryItem *item : items) {
        xmlNode *node = xml_element_new(ctxt, summary, "Item");
        // Before the value, since read_summary passes over a value whose name it hasn't met yet.
        xml_element_new(ctxt, node, "name", item->name.c_str());
        // A number has its own element and so comes back as a number; whatever else an item holds
        // is written as its text and comes back as a string.
        if (const auto *number = std::get_if<int32_t>(&item->value))
            xml_element_new(ctxt, node, "val-int", std::to_string(*number).c_str());
        else
            xml_element_new(ctxt, node, "val-string", summary_item_as_text(item).c_str());
    }
}

static void read_summary(const XmlParseContext *ctxt, const xmlNode *root)
{
    workbook_metadata(ctxt->workbook)->names.clear(); // a new workbook names its maker: this one has another
    xml_each_child(e_xml_get_child_by_name(root, "Summary"), [&](const xmlNode *item) {
        std::optional<std::string> name;
        xml_each_child(item, [&](const xmlNode *child) {
            const std::string text = xml_node_get_cstr(child, nullptr).value_or("");
            SummaryItem *read = nullptr;
            if (xml_is_element(child, "name"))
                name = text;
            else if (xml_is_element(child, "val-string") && name)
                read = summary_item_new_string(name->c_str(), text.c_str());
            else if (int number; xml_is_element(child, "val-int") && name && xml_text_as_int(text, &number))
                read = summary_item_new_int(name->c_str(), number);
            // Null for the name itself, for a value ahead of its name and for a `val-int` that
            // xml_text_as_int refuses; none of these adds an item.
            if (read)
                summary_info_add(workbook_metadata(ctxt->workbook), read);
        });
    });
}

// ---- The workbook

static constexpr struct {
    const char *name;
    // A pointer to the member, so that one loop can write each flag from the view of the context.
    bool WorkbookViewFields::*flag;
} view_attributes[] = {
    {"WorkbookView::show_horizontal_scrollbar", &WorkbookViewFields::show_horizontal_scrollbar},
    {"WorkbookView::show_vertical_scrollbar", &WorkbookViewFields::show_vertical_scrollbar},
    {"WorkbookView::show_notebook_tabs", &WorkbookViewFields::show_notebook_tabs},
    {"WorkbookView::do_auto_completion", &WorkbookViewFields::do_auto_completion},
    {"WorkbookView::is_protected", &WorkbookViewFields::is_protected},
};

// Puts the namespace into the context before the first xml_element_new is called with it. The root
// belongs to ctxt->document, but isn't made its root element here.
static xmlNode *new_root(XmlParseContext *ctxt)
{
    xmlNode *root = xmlNewDocNode(ctxt->document, nullptr, xml("Workbook"), nullptr);
    ctxt->name_space = xmlNewNs(root, xml(versions[0].uri), xml("qdm"));
    xmlSetNs(root, ctxt->name_space);
    xmlNs *schema = xmlNewNs(root, xml("http://www.w3.org/2001/XMLSchema-instance"), xml("xsi"));
    xmlNewNsProp(root, schema, xml("schemaLocation"), xml(FIRST_HOST "/v8.xsd"));

    xmlNode *version = xml_element_new(ctxt, root, "Version");
    xml_node_set_cstr(version, "Epoch", "1");
    xml_node_set_cstr(version, "Major", "3");
    xml_node_set_cstr(version, "Minor", "93");
    xml_node_set_cstr(version, "Full", QUADREL_VERSION);
    return root;
}

xmlNode *xml_workbook_write(XmlParseContext *ctxt, const std::optional<std::string> &place)
{
    // Taken before any expression is turned into text: the callback for `Links` compares it with
    // the later count to learn whether a workbook was named in between.
    const int named_before = workbooks_named;
    ctxt->conventions->output_place = place;
    const Workbook *wb = ctxt->workbook;
    const WorkbookView *wbv = ctxt->workbook_view;
    xmlNode *root = new_root(ctxt);
    xmlNode *attributes = xml_element_new(ctxt, root, "Attributes");
    for (const auto &[name, flag] : view_attributes) {
        xmlNode *attribute = xml_element_new(ctxt, attributes, "Attribute");
        xml_element_new(ctxt, attribute, "type", "4"); // a boolean
        xml_element_new(ctxt, attribute, "name", name);
        xml_element_new(ctxt, attribute, "value", wbv->*flag ? "TRUE" : "FALSE");
    }
    write_summary(ctxt, root);
    // Written for 1904 alone; without the element, reading leaves the convention that the workbook
    // has.
    if (workbook_date_conv(wb)->use_1904)
        xml_element_new(ctxt, root, "DateConvention", "1904");
    xmlNode *index = xml_element_new(ctxt, root, "SheetNameIndex");
    for (const Sheet *sheet : wb->sheets)
        xml_element_new(ctxt, index, "SheetName", sheet->name_unquoted.c_str());
    xml_write_names(ctxt, root, wb->names);
    xmlNode *geometry = xml_element_new(ctxt, root, "Geometry");
    xml_node_set_int(geometry, "Width", wbv->preferred_width);
    xml_node_set_int(geometry, "Height", wbv->preferred_height);

    // A pass over the cells of all sheets that ends before the first xml_write_sheet, so that a
    // formula in the last sheet has been seen when the first one is written.
    SharedFormulas shared;
    for (Sheet *sheet : wb->sheets)
        sheet_each_record(sheet, whole_sheet, [&](const Cell *cell) { shared.see(ctxt, cell); });
    xmlNode *sheets = xml_element_new(ctxt, root, "Sheets");
    for (Sheet *sheet : wb->sheets)
        xml_write_sheet(ctxt, sheets, sheet);

    if (const Sheet *current = wb_view_cur_sheet(wbv))
        xml_node_set_int(xml_element_new(ctxt, root, "UIData"), "SelectedTab", current->index_in_wb);
    xmlNode *calculation = xml_element_new(ctxt, root, "Calculation");
    // The file keeps the opposite of the workbook's flag; read_calculation turns it round again.
    xml_node_set_bool(calculation, "ManualRecalc", !workbook_autorecalc(wb));
    xml_node_set_bool(calculation, "EnableIteration", wb->iteration.enabled);
    xml_node_set_int(calculation, "MaxIterations", wb->iteration.max_number);
    xml_node_set_double(calculation, "IterationTolerance", wb->iteration.tolerance, 15);
    // Stored now and run when the tree is written out. The lambda has its own copy of `place`, but
    // just the pointer to the context, which has to live until then. The `Place` element gets no
    // parent, so it is freed here once its text is out.
    ctxt->contents[xml_element_new(ctxt, root, "Links")] = [=](XmlText &out, const std::string &indent) {
        if (workbooks_named == named_before || !place) // the cells have been written by now
            return;
        xmlNode *own = xml_element_new(ctxt, nullptr, "Place", place->c_str());
        xml_element_write(out, own, indent);
        xmlFreeNode(own);
    };
    return root;
}

// Every sheet exists before the first formula is read. Two of one name both keep their contents.
static std::vector<std::pair<const xmlNode *, Sheet *>> make_sheets(Workbook *wb, const xmlNode *sheets)
{
    // Each element is kept with its sheet, because the sheet's name may differ from the one in the
    // file.
    std::vector<std::pair<const xmlNode *, Sheet *>> made;
    std::unordered_map<std::string, std::string> latest; // free names that were found; the next ones come behind them
    xml_each_child(sheets, [&](const xmlNode *element) {
        if (!xml_is_element(element, "Sheet")) {
            fprintf(stderr, "xml_sheet_create: invalid element type %s, 'Sheet' expected\n",
                    reinterpret_cast<const char *>(element->name));
            return;
        }
        std::string name = xml_child_text(element, "Name").value_or("");
        // A second "Data" looks for a free name from "Data" on, and a third starts from the name
        // that the second has got. Sheets without a name share one entry, which starts from the
        // translated "Sheet".
        if (name.empty() || workbook_sheet_by_name(wb, name.c_str())) {
            std::string &last = latest.try_emplace(name, name.empty() ? _("Sheet") : name).first->second;
            name = last = workbook_sheet_get_free_name(wb, last.c_str(), true, true);
        }
        Sheet *sheet = sheet_new(wb, name.c_str());
        // At once, so that the check above finds this name when the next element has the same.
        workbook_sheet_attach(wb, sheet, nullptr);
        made.emplace_back(element, sheet);
    });
    return made;
}

// Cells and style regions are the units of the progress. They are added up as size_t and cut to
// G_MAXINT, since the result is an int.
static int work_to_do(const XmlDocument &document)
{
    size_t count = 0;
    for (const auto &[element, cells] : document.cells)
        count += cells.size();
    for (const auto &[element, regions] : document.styles)
        count += regions.size();
    return int(std::min(count, size_t(G_MAXINT)));
}

// Three passes over the sheets: make them, gather their names, read their contents. define_names
// has to stand between the last two, or a formula could meet a name that isn't defined yet.
static void read_sheets(XmlParseContext *ctxt, const xmlNode *sheets)
{
    const auto made = make_sheets(ctxt->workbook, sheets);
    std::vector<NameText> names; // a formula may use a name of any sheet, and so may names
    collect_names(ctxt, sheets->parent, nullptr, names);
    for (const auto &[element, sheet] : made)
        collect_names(ctxt, element, sheet, names);
    define_names(ctxt, names);
    if (ctxt->io) {
        io_progress_message(ctxt->io, _("Processing file..."));
        // The sheets take the second half of the progress. Below, the count is unset first and
        // then the range popped, the reverse of this order.
        io_progress_range_push(ctxt->io, 0.5, 1);
        count_io_progress_set(ctxt->io, work_to_do(*ctxt->read), 20);
    }
    // Counts the sheets that aren't hidden so far. With three that are all marked as hidden it
    // goes from 3 to 1, and the third stays visible. A sheet without the attribute is visible.
    size_t visible = made.size();
    for (const auto &[element, sheet] : made) {
        xml_sheet_read(ctxt, element, sheet);
        bool is_visible = true;
        xml_node_get_bool(element, "Visible", &is_visible);
        if (!is_visible && visible > 1) { // one remains to be seen
            sheet_set_visibility(sheet, false);
            --visible;
        }
    }
    if (!ctxt->io)
        return;
    io_progress_unset(ctxt->io);
    io_progress_range_pop(ctxt->io);
    if (const int count = ctxt->unread_formulas)
        qdl_io_warning(ctxt->io,
                       ngettext("%d formula can't be read and is kept as a text: %s",
                                "%d formulas can't be read and are kept as texts. The first one is %s", count),
                       count, ctxt->first_unread.c_str());
}

// Each setting stands by itself: one that isn't there, can't be read or is a negative number
// leaves what the workbook has. A tolerance of NaN fails the comparison with 0 as well.
static void read_calculation(Workbook *wb, const xmlNode *node)
{
    bool flag;
    if (xml_node_get_bool(node, "ManualRecalc", &flag))
        workbook_autorecalc_enable(wb, !flag);
    if (xml_node_get_bool(node, "EnableIteration", &flag))
        workbook_iteration_enabled(wb, flag);
    if (int number; xml_node_get_int(node, "MaxIterations", &number) && number >= 0)
        workbook_iteration_max_number(wb, number);
    if (double tolerance; xml_node_get_double(node, "IterationTolerance", &tolerance) && tolerance >= 0)
        workbook_iteration_tolerance(wb, tolerance);
}

void xml_workbook_read(XmlParseContext *ctxt, const xmlNode *root)
{
    Workbook *wb = ctxt->workbook;
    WorkbookView *wbv = ctxt->workbook_view;
    read_summary(ctxt, root);
    const xmlNode *links = e_xml_get_child_by_name(root, "Links");
    wb->place_when_saved = links ? xml_child_text(links, "Place").value_or("") : "";
    // For a file that was saved in one place and opened in another: the former place leads to the
    // present URI. Entered before the sheets are read, since their formulas may name the former
    // place.
    if (wb->uri && !wb->place_when_saved.empty())
        wb->linked_places[wb->place_when_saved] = *wb->uri;
    // Before the cells, because the convention decides which day a serial means.
    if (const auto convention = xml_child_text(root, "DateConvention"); convention && atoi(convention->c_str()) == 1904)
        workbook_set_1904(wb, true);
    // Both or neither: a width without a height, or a negative one, leaves the view's size as it
    // is.
    if (const xmlNode *geometry = e_xml_get_child_by_name(root, "Geometry"))
        if (int width, height; xml_node_get_int(geometry, "Width", &width) &&
                               xml_node_get_int(geometry, "Height", &height) && width >= 0 && height >= 0)
            wb_view_preferred_size(wbv, width, height);
    const xmlNode *sheets = e_xml_get_child_by_name(root, "Sheets");
    // Summary, place and convention are set by now. View attributes, tab and calculation are left
    // alone, and no recalculation is queued.
    if (!sheets)
        return;
    read_sheets(ctxt, sheets);

    // For files below version 4 the view keeps its own settings. The update comes once, after the
    // last attribute.
    if (const xmlNode *attributes = e_xml_get_child_by_name(root, "Attributes"); ctxt->file_version >= 4) {
        xml_each_child(attributes, [&](const xmlNode *attribute) {
            const auto name = xml_child_text(attribute, "name"), value = xml_child_text(attribute, "value");
            if (xml_is_element(attribute, "Attribute") && name && value)
                wb_view_set_attribute(wbv, name->c_str(), value->c_str());
        });
        wb_view_prefs_update(wbv);
    }
    // read_sheets has set the visibility by now, so a tab that points to a hidden sheet is passed
    // over, as is an index outside the workbook.
    if (const xmlNode *ui = e_xml_get_child_by_name(root, "UIData"))
        if (int tab; xml_node_get_int(ui, "SelectedTab", &tab) && tab >= 0 && tab < workbook_sheet_count(wb))
            if (Sheet *selected = workbook_sheet_by_index(wb, tab); selected->visibility)
                wb_view_sheet_focus(wbv, selected);
    if (const xmlNode *calculation = e_xml_get_child_by_name(root, "Calculation"))
        read_calculation(wb, calculation);
    // Last, when the formulas are read and the settings for iteration are known.
    workbook_queue_all_recalc(wb);
}
