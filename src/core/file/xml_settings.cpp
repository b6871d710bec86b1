/*
 * Turns four groups of sheet settings into XML elements and back, with a writer and a reader for
 * each group. Both work on the current sheet of the context, so that has to be set first; only the
 * writer of print settings is handed its data. Where a group has many plain fields, one table
 * pairs each name in the file with the field, and writer and reader walk the same table. Values in
 * filters and scenarios go out through value_text, with their type number beside them, and come
 * back through read_value. Input that is missing or doesn't fit is mostly passed over, and the
 * sheet keeps what it had.
 */
#include "core/file/xml_settings.h"

#include "base/text.h"
#include "core/file/xml_cell.h"
#include "core/format/format.h"
#include "core/formula/range_text.h"
#include "core/io/xml_node.h"
#include "core/sheet/filter.h"
#include "core/sheet/print_info.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sheet.h"
#include "core/sheet/solver_param.h"

#include <algorithm>
#include <cstring>

// Filters and scenarios both write their values with this, under the conventions of the context
// rather than those of a user's locale setting passed in by the caller.
static std::string value_text(const XmlParseContext *ctxt, const Value *v)
{
    std::string text;
    value_get_as_gstring(v, text, ctxt->conventions);
    return text;
}

// Null for a type that has no text of its own.
static OwnedValue read_value(int type, const char *text, const char *format = nullptr)
{
    // The type number comes straight from the file, so it is checked before it is used: it must
    // lie between the two ends and be a multiple of ten. A type of 45 gives null, as 45 % 10 is 5.
    // Callers take null as "no value here".
    return type >= VALUE_EMPTY && type <= VALUE_STRING && type % 10 == 0 ? xml_read_value(type, format, text) : nullptr;
}

// ---- Print settings

static constexpr struct {
    // A pointer to member lets the writer and the reader share the names. Another line here is
    // enough to have a further repeat both written and read.
    const char *name;
    PrintRepeat PrintInformation::*repeat;
} print_repeats[] = {{"repeat_top", &PrintInformation::repeat_top}, {"repeat_left", &PrintInformation::repeat_left}};

// This table and the next are used together: one picks the header or the footer, the other the
// text within it. "Footer" with "Left" reaches pi->footer.left_format, so two and three lines
// cover six texts.
static constexpr struct {
    const char *name;
    PrintHF PrintInformation::*texts;
} print_texts[] = {{"Header", &PrintInformation::header}, {"Footer", &PrintInformation::footer}};

// These are attributes of the Header or Footer element, not elements of their own.
static constexpr struct {
    const char *name;
    std::string PrintHF::*text;
} print_text_parts[] = {
    {"Left", &PrintHF::left_format}, {"Middle", &PrintHF::middle_format}, {"Right", &PrintHF::right_format}};

// The size is in points whatever unit the user likes to see; the unit goes beside it as a name and
// doesn't change the number.
static void write_margin(const XmlParseContext *ctxt, xmlNode *parent, const char *name, const PrintUnit &margin)
{
    xmlNode *node = xml_element_new(ctxt, parent, name);
    xml_node_set_double(node, "Points", margin.points, 4);
    xml_node_set_cstr(node, "PrefUnit", unit_name(margin.desired_display));
}

// Each part of the settings becomes a child element, most of them written even when they hold
// nothing special. The reader finds them by name, so their order here doesn't matter to it.
void xml_write_print_info(const XmlParseContext *ctxt, xmlNode *sheet_element, const PrintInformation *pi)
{
    g_return_if_fail(pi != nullptr);
    xmlNode *node = xml_element_new(ctxt, sheet_element, "PrintInformation");
    xmlNode *margins = xml_element_new(ctxt, node, "Margins");
    write_margin(ctxt, margins, "top", pi->margins.top);
    write_margin(ctxt, margins, "bottom", pi->margins.bottom);
    // Only the top and bottom margins have a display unit of their own. The other four are bare
    // numbers of points, and the braces make a PrintUnit of each, with the default unit, so that
    // one function can write all six.
    write_margin(ctxt, margins, "left", {pi->margins.left});
    write_margin(ctxt, margins, "right", {pi->margins.right});
    write_margin(ctxt, margins, "header", {pi->margins.header});
    write_margin(ctxt, margins, "footer", {pi->margins.footer});

    xmlNode *scale = xml_element_new(ctxt, node, "Scale");
    // Only the numbers of the scaling in use are written. Those of the other kind aren't in the
    // file, and after reading are whatever the new sheet began with.
    if (pi->scaling.type == PRINT_SCALE_PERCENTAGE) {
        xml_node_set_cstr(scale, "type", "percentage");
        // Only x is written. The reader gives the same number to both directions.
        xml_node_set_double(scale, "percentage", pi->scaling.percentage.x, 15);
    } else {
        xml_node_set_cstr(scale, "type", "size_fit");
        xml_node_set_double(scale, "cols", pi->scaling.dim.cols, 15);
        xml_node_set_double(scale, "rows", pi->scaling.dim.rows, 15);
    }
    for (const PrintChoice &choice : print_choices)
        xml_node_set_int(xml_element_new(ctxt, node, choice.name), "value", pi->*choice.choice);
    // A repeat that isn't in use gets its element too, without a range in it.
    for (const auto &[name, repeat] : print_repeats)
        xml_node_set_cstr(xml_element_new(ctxt, node, name), "value",
                          (pi->*repeat).use ? range_name(&(pi->*repeat).range) : "");
    xml_element_new(ctxt, node, "order", pi->print_order == PRINT_RIGHT_THEN_DOWN ? "r_then_d" : "d_then_r");
    // The four orientations are split into a word and a mark: PRINT_LANDSCAPE_REVERSED becomes
    // "landscape" with reversed set to 1. A reader that ignores the mark still gets the right
    // shape of page.
    const bool upright = pi->orientation == PRINT_PORTRAIT || pi->orientation == PRINT_PORTRAIT_REVERSED;
    xmlNode *orientation = xml_element_new(ctxt, node, "orientation", upright ? "portrait" : "landscape");
    if (pi->orientation == PRINT_PORTRAIT_REVERSED || pi->orientation == PRINT_LANDSCAPE_REVERSED)
        xml_node_set_int(orientation, "reversed", 1); // older versions know only the two
    for (const auto &[name, texts] : print_texts) {
        xmlNode *element = xml_element_new(ctxt, node, name);
        for (const auto &[part, text] : print_text_parts)
            xml_node_set_cstr(element, part, (pi->*texts.*text).c_str());
    }
    // Without a paper of its own the sheet gets no element, and the reader then leaves the paper
    // alone.
    if (pi->paper)
        xml_element_new(ctxt, node, "paper", pi->paper->c_str());
}

// Without the element the margin stays as the caller set it up, so the caller decides what a
// missing margin means. A unit name that isn't known counts as points.
static void read_margin(const xmlNode *margins, const char *name, PrintUnit *margin)
{
    const xmlNode *node = e_xml_get_child_by_name(margins, name);
    if (!node)
        return;
    xml_node_get_double(node, "Points", &margin->points);
    if (const auto unit = xml_node_get_cstr(node, "PrefUnit"))
        margin->desired_display = unit_name_to_unit(unit->c_str()).value_or(PRINT_UNIT_POINT);
}

// Works in three steps whose order matters: read all six, bring them into range, and only then
// compare the outer margins with the inner ones.
static void read_margins(const xmlNode *node, PrintInformation *pi)
{
    auto &margins = pi->margins;
    read_margin(node, "top", &margins.top);
    read_margin(node, "bottom", &margins.bottom);
    // These have no unit to keep, so they are read through a temporary PrintUnit and only the
    // points are taken over.
    const struct {
        const char *name;
        double *points;
    } others[] = {
        {"left", &margins.left}, {"right", &margins.right}, {"header", &margins.header}, {"footer", &margins.footer}};
    for (const auto &[name, points] : others) {
        // Starts at zero for each name, so that one of these four that is missing from the file
        // becomes 0. Top and bottom are read in place and keep the sheet's own size instead.
        PrintUnit margin = {0};
        read_margin(node, name, &margin);
        *points = margin.points;
    }
    // A size from the file may be negative or huge. All are held between 0 and 10000 points before
    // the comparisons below rely on them.
    for (double *points :
         {&margins.top.points, &margins.bottom.points, &margins.left, &margins.right, &margins.header, &margins.footer})
        *points = std::clamp(*points, 0., 10000.);
    // Old files measure both from the same edge, so that the outer one may stand in the other's place.
    if (margins.top.points < margins.header)
        std::swap(margins.top.points, margins.header);
    // With a bottom margin of 20 and a footer of 50, the bottom becomes 50 and the footer 20. Only
    // the points change places; the display unit stays with the bottom margin.
    if (margins.bottom.points < margins.footer)
        std::swap(margins.bottom.points, margins.footer);
}

// Without a type nothing changes. Any type other than "percentage" is taken as fitting to pages.
static void read_scale(const xmlNode *node, PrintInformation *pi)
{
    const auto type = xml_node_get_cstr(node, "type");
    if (!type)
        return;
    if (*type == "percentage") {
        pi->scaling.type = PRINT_SCALE_PERCENTAGE;
        // A percentage of zero or below is refused, and the one the sheet had stays, though the
        // type has been switched already.
        if (double percentage; xml_node_get_double(node, "percentage", &percentage) && percentage > 0)
            pi->scaling.percentage = {percentage, percentage};
        return;
    }
    pi->scaling.type = PRINT_SCALE_FIT_PAGES;
    // The two numbers count only as a pair. If either is missing, the sheet's own dimensions stay.
    if (int cols, rows; xml_node_get_int(node, "cols", &cols) && xml_node_get_int(node, "rows", &rows))
        pi->scaling.dim = {cols, rows};
}

// Fills the print settings that the sheet already has and doesn't create any, so print_info must
// exist; xml_sheet_read checks that before the call. Without a PrintInformation element nothing is
// touched.
void xml_read_print_info(const XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    PrintInformation *pi = ctxt->current_sheet->print_info.get();
    g_return_if_fail(pi != nullptr);
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, "PrintInformation");
    if (!node)
        return;
    if (const xmlNode *margins = e_xml_get_child_by_name(node, "Margins"))
        read_margins(margins, pi);
    if (const xmlNode *scale = e_xml_get_child_by_name(node, "Scale"))
        read_scale(scale, pi);
    for (const PrintChoice &choice : print_choices)
        if (const xmlNode *child = e_xml_get_child_by_name(node, choice.name)) {
            // Only the number 1 switches a choice on. An element with another number switches it
            // off, while a choice without an element keeps the sheet's setting.
            int value = 0;
            xml_node_get_int(child, "value", &value);
            pi->*choice.choice = value == 1;
        }
    // Repeats in files below version 4 are passed over. From 4 on the file has the last word: a
    // missing element clears the repeat, unlike the choices above.
    if (ctxt->file_version >= 4)
        for (const auto &[name, repeat] : print_repeats) {
            const xmlNode *child = e_xml_get_child_by_name(node, name);
            const auto text = child ? xml_node_get_cstr(child, "value") : std::nullopt;
            // The range is parsed into a local record. If that fails a fresh PrintRepeat is stored
            // instead, so nothing half parsed reaches the sheet.
            PrintRepeat read;
            read.use = text && parse_range(text->c_str(), &read.range);
            pi->*repeat = read.use ? read : PrintRepeat();
        }
    // The test is for "d_then_r" alone, so any other word means right, then down.
    if (const auto order = xml_child_text(node, "order"))
        pi->print_order = *order == "d_then_r" ? PRINT_DOWN_THEN_RIGHT : PRINT_RIGHT_THEN_DOWN;
    if (const xmlNode *element = e_xml_get_child_by_name(node, "orientation")) {
        // Without an attribute name this asks for the text of the element itself. Anything but
        // "portrait" counts as landscape.
        const bool upright = xml_node_get_cstr(element, nullptr) == "portrait";
        int reversed = 0;
        xml_node_get_int(element, "reversed", &reversed);
        if (reversed)
            pi->orientation = upright ? PRINT_PORTRAIT_REVERSED : PRINT_LANDSCAPE_REVERSED;
        else
            pi->orientation = upright ? PRINT_PORTRAIT : PRINT_LANDSCAPE;
    }
    // Each text is replaced on its own: a header with only a "Left" attribute keeps the sheet's
    // middle and right texts.
    for (const auto &[name, texts] : print_texts)
        if (const xmlNode *element = e_xml_get_child_by_name(node, name))
            for (const auto &[part, text] : print_text_parts)
                if (auto format = xml_node_get_cstr(element, part))
                    pi->*texts.*text = std::move(*format);
    if (auto paper = xml_child_text(node, "paper"))
        pi->paper = std::move(paper);
}

// ---- Auto-filters

static constexpr const char *comparison_names[] = {"eq", "gt", "lt", "gte", "lte", "ne"};

// Of the type attribute's name and the text's, the first has the type. Files have always been so.
static constexpr struct {
    // For "greater than 5" the writer sets Op0 to "gt", Value0 to the type number of the value,
    // and ValueType0 to "5". The reader uses the same table, so the two can't come apart.
    const char *op, *type, *text, *format;
} comparisons[] = {{"Op0", "Value0", "ValueType0", "ValueFormat0"}, {"Op1", "Value1", "ValueType1", "ValueFormat1"}};

// The bits under the mask tell the kind of condition, and the case labels are the first operator
// of each kind. Within a kind the whole operator tells the variants apart.
static void write_condition(const XmlParseContext *ctxt, xmlNode *field, const QdlFilterCondition &cond)
{
    const QdlFilterOp op = cond.op[0];
    switch (op & FILTER_OP_TYPE_MASK) {
    case 0:
        xml_node_set_cstr(field, "Type", "expr");
        // Here the operator is also the index into comparison_names, so that list must keep the
        // order of the operators. The loop ends at the first unused one; a second comparison never
        // stands without a first.
        for (int i = 0; i < 2 && cond.op[i] != FILTER_OP_NONE; ++i) {
            const Value *v = cond.value[i].get();
            xml_node_set_cstr(field, comparisons[i].op, comparison_names[cond.op[i]]);
            // A comparison without a value is given the type of an empty one, because the reader
            // wants the number before it accepts the comparison.
            xml_node_set_int(field, comparisons[i].type, v ? v->type : VALUE_EMPTY);
            xml_node_set_cstr(field, comparisons[i].text, value_text(ctxt, v).c_str());
            if (v && v->fmt)
                xml_node_set_cstr(field, comparisons[i].format, style_format_as_XL(v->fmt, false).c_str());
        }
        // How two comparisons are joined means nothing for a single one, so it is left out there.
        if (cond.op[1] != FILTER_OP_NONE)
            xml_node_set_bool(field, "IsAnd", cond.is_and);
        break;
    case FILTER_OP_BLANKS:
        xml_node_set_cstr(field, "Type", op == FILTER_OP_BLANKS ? "blanks" : "nonblanks");
        break;
    // The four operators of this kind become two flags. The top N percent gives Top true and Items
    // false; the bottom N items gives Top false and Items true.
    case FILTER_OP_TOP_N:
        xml_node_set_cstr(field, "Type", "bucket");
        xml_node_set_bool(field, "Top", op == FILTER_OP_TOP_N || op == FILTER_OP_TOP_N_PERCENT);
        xml_node_set_bool(field, "Items", op == FILTER_OP_TOP_N || op == FILTER_OP_BOTTOM_N);
        xml_node_set_int(field, "Count", cond.count);
        break;
    }
}

// Each filter is written with its area and one Field for each column that has a condition. Nothing
// is added to a sheet without filters.
void xml_write_filters(const XmlParseContext *ctxt, xmlNode *sheet_element)
{
    const Sheet *sheet = ctxt->current_sheet;
    if (sheet->filters.empty())
        return;
    xmlNode *filters = xml_element_new(ctxt, sheet_element, "Filters");
    for (const QdlFilter *filter : sheet->filters) {
        xmlNode *node = xml_element_new(ctxt, filters, "Filter");
        const Range table = qdl_filter_table(filter);
        xml_node_set_cstr(node, "Area", range_name(&table));
        // Runs from the last column to the first, and the test before the decrement keeps the
        // unsigned index from wrapping: three fields give 2, 1, 0. Each element carries its index,
        // so the reader needs no order.
        for (size_t i = filter->fields.size(); i-- > 0;) {
            const QdlFilterCondition *cond = qdl_filter_get_condition(filter, unsigned(i));
            // A column that shows everything is left out. The filter itself is still in the file
            // by its area.
            if (!cond || cond->op[0] == FILTER_OP_NONE)
                continue;
            xmlNode *field = xml_element_new(ctxt, node, "Field");
            xml_node_set_int(field, "Index", int(i));
            write_condition(ctxt, field, *cond);
        }
    }
}

// Takes the comparisons in turn and stops at the first that is incomplete or unknown. If Op0 is
// good and Op1 names no operator, the result is a condition with the first alone; if Op0 fails, it
// is null even when Op1 is good.
static OwnedFilterCondition read_comparisons(const xmlNode *field)
{
    QdlFilterOp op[2];
    OwnedValue value[2];
    int count = 0;
    for (; count < 2; ++count) {
        const auto name = xml_node_get_cstr(field, comparisons[count].op),
                   text = xml_node_get_cstr(field, comparisons[count].text),
                   format = xml_node_get_cstr(field, comparisons[count].format);
        int type;
        if (!name || !text || !xml_node_get_int(field, comparisons[count].type, &type))
            break;
        // The place in the list is the operator, as in the writer. Upper and lower case are taken
        // alike.
        const auto known = std::ranges::find_if(
            comparison_names, [&](const char *known_name) { return qdl_ascii_strcase_equal(*name, known_name); });
        value[count] = read_value(type, text->c_str(), format ? format->c_str() : nullptr);
        if (known == std::end(comparison_names) || !value[count])
            break;
        // Set only when all the parts are good, so count tells how many entries of op hold
        // something. Those beyond it are never read.
        op[count] = QdlFilterOp(known - comparison_names);
    }
    if (count == 0)
        return nullptr;
    if (count == 1)
        return qdl_filter_condition_new_single(op[0], value[0].release());
    // A file that doesn't say how the two are joined wants both to hold.
    bool is_and = true;
    xml_node_get_bool(field, "IsAnd", &is_and);
    return qdl_filter_condition_new_double(op[0], value[0].release(), is_and, op[1], value[1].release());
}

// Null for a type that isn't known, and for a bucket that lacks any of its three attributes. The
// caller then leaves the column without a condition but keeps the filter.
static OwnedFilterCondition read_condition(const xmlNode *field, std::string_view type)
{
    if (qdl_ascii_strcase_equal(type, "expr"))
        return read_comparisons(field);
    if (qdl_ascii_strcase_equal(type, "blanks"))
        return qdl_filter_condition_new_single(FILTER_OP_BLANKS, nullptr);
    if (qdl_ascii_strcase_equal(type, "nonblanks"))
        return qdl_filter_condition_new_single(FILTER_OP_NON_BLANKS, nullptr);
    bool top, items;
    int count;
    // Each part is read only if the one before it was found, so top, items and count all have
    // their values when they are used.
    if (qdl_ascii_strcase_equal(type, "bucket") && xml_node_get_bool(field, "Top", &top) &&
        xml_node_get_bool(field, "Items", &items) && xml_node_get_int(field, "Count", &count))
        return qdl_filter_condition_new_bucket(top, items, count);
    return nullptr;
}

void xml_read_filters(const XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    Sheet *sheet = ctxt->current_sheet;
    xml_each_child(e_xml_get_child_by_name(sheet_element, "Filters"), [&](const xmlNode *node) {
        const auto area = xml_node_get_cstr(node, "Area");
        Range range;
        // An area that can't be read or doesn't lie on a sheet drops the whole filter with its
        // fields.
        if (!area || !parse_range(area->c_str(), &range) || !range_valid(&range))
            return;
        QdlFilter *filter = qdl_filter_new(sheet, &range);
        xml_each_child(node, [&](const xmlNode *field) {
            const auto type = xml_node_get_cstr(field, "Type");
            int index;
            // The index counts within the area, not on the sheet: an area three columns wide takes
            // 0, 1 and 2. It is checked here, before it becomes unsigned for the call below.
            if (!type || !xml_node_get_int(field, "Index", &index) || index < 0 || index >= range_width(&range))
                return;
            if (OwnedFilterCondition cond = read_condition(field, *type))
                qdl_filter_set_condition(filter, unsigned(index), std::move(cond), false);
        });
    });
    std::ranges::reverse(sheet->filters); // each new one went to the front
}

// ---- The solver

namespace
{
// Describes a parameter that the file keeps as a whole number, whatever its type in memory. With
// plain function pointers, members of different types fit into one table.
struct SolverNumber {
    const char *name;
    int (*get)(const SolverParameters &params);
    void (*set)(SolverParameters &params, int number);
};
} // namespace

// The member is a template argument because a lambda that becomes a plain function pointer can't
// capture it. Each use thus makes its own pair of functions.
template <auto member>
static constexpr SolverNumber solver_number(const char *name)
{
    return {name, [](const SolverParameters &params) { return int(params.*member); },
            [](SolverParameters &params, int number) {
                using T = std::remove_reference_t<decltype(params.*member)>;
                // Brings the number back to the type of the member. Where that is bool, any number
                // but 0 becomes true.
                params.*member = T(number);
            }};
}
// The writer and the reader both go through this list, so an option added here is at once in both.
static constexpr SolverNumber solver_options[] = {
    solver_number<&SolverParameters::max_time_sec>("MaxTime"),
    solver_number<&SolverParameters::max_iter>("MaxIter"),
    solver_number<&SolverParameters::assume_non_negative>("NonNeg"),
    solver_number<&SolverParameters::assume_discrete>("Discr"),
    solver_number<&SolverParameters::automatic_scaling>("AutoScale"),
    solver_number<&SolverParameters::show_iter>("ShowIter"),
    solver_number<&SolverParameters::answer_report>("AnswerR"),
    solver_number<&SolverParameters::sensitivity_report>("SensitivityR"),
    solver_number<&SolverParameters::limits_report>("LimitsR"),
    solver_number<&SolverParameters::performance_report>("PerformR"),
    solver_number<&SolverParameters::program_report>("ProgramR"),
    solver_number<&SolverParameters::add_scenario>("AddScenario"),
};

// Works as the options do, but the functions are written out: the columns and rows lie a level
// deeper, in lhs and rhs, where one pointer to member doesn't reach, and the type needs a
// conversion.
static constexpr struct {
    const char *name;
    int (*get)(const SolverConstraint &c);
    void (*set)(SolverConstraint &c, int number);
} constraint_numbers[] = {
    {"Lcol", [](const SolverConstraint &c) { return c.lhs.col; }, [](SolverConstraint &c, int n) { c.lhs.col = n; }},
    {"Lrow", [](const SolverConstraint &c) { return c.lhs.row; }, [](SolverConstraint &c, int n) { c.lhs.row = n; }},
    {"Rcol", [](const SolverConstraint &c) { return c.rhs.col; }, [](SolverConstraint &c, int n) { c.rhs.col = n; }},
    {"Rrow", [](const SolverConstraint &c) { return c.rhs.row; }, [](SolverConstraint &c, int n) { c.rhs.row = n; }},
    {"Cols", [](const SolverConstraint &c) { return c.cols; }, [](SolverConstraint &c, int n) { c.cols = n; }},
    {"Rows", [](const SolverConstraint &c) { return c.rows; }, [](SolverConstraint &c, int n) { c.rows = n; }},
    // One bit for each type.
    {"Type", [](const SolverConstraint &c) { return 1 << c.type; },
     [](SolverConstraint &c, int n) {
         // The number must equal exactly one of the bits. With 6, which has two of them, no type
         // matches and the constraint stays at SOLVER_LE.
         c.type = SOLVER_LE;
         for (int type = SOLVER_LE; type <= SOLVER_BOOL; ++type)
             if (n == 1 << type)
                 c.type = SolverConstraintType(type);
     }},
};

void xml_write_solver(const XmlParseContext *ctxt, xmlNode *sheet_element)
{
    // The element is there even when the sheet has no parameters. Reading it gives the sheet a
    // fresh set of them.
    xmlNode *node = xml_element_new(ctxt, sheet_element, "Solver");
    const SolverParameters *params = ctxt->current_sheet->solver_parameters.get();
    if (!params)
        return;
    xml_node_set_int(node, "TargetCol", params->target_cell.col);
    xml_node_set_int(node, "TargetRow", params->target_cell.row);
    xml_node_set_int(node, "ProblemType", params->problem_type);
    xml_node_set_cstr(node, "Inputs", params->input_entry_str.c_str());
    for (const SolverNumber &option : solver_options)
        xml_node_set_int(node, option.name, option.get(*params));
    xml_node_set_cstr(node, "ScenarioName", params->scenario_name.c_str());
    for (const SolverConstraint &constraint : params->constraints) {
        // From here on node is the constraint just made and the next one goes inside it. All
        // attributes of the Solver element must therefore be set before this loop.
        node = xml_element_new(ctxt, node, "Constr");
        for (const auto &number : constraint_numbers)
            xml_node_set_int(node, number.name, number.get(constraint));
    }
}

// Tells whether a block of cols by rows that starts at pos fits on the largest sheet. The size is
// compared with the space left instead of being added to the position, as two large numbers from a
// file could overflow an int. At the last column only a width of 1 passes.
static bool is_on_sheet(const CellPos &pos, int cols, int rows)
{
    return pos.col >= 0 && pos.row >= 0 && cols >= 1 && rows >= 1 && cols <= SHEET_MAX_COLS - pos.col &&
           rows <= SHEET_MAX_ROWS - pos.row;
}

static void read_constraint(const xmlNode *node, SolverParameters *params)
{
    // The positions start off the sheet, so that a constraint that lacks one of its coordinates
    // fails the check below. A missing size means a single cell.
    SolverConstraint c = {{-1, -1}, {-1, -1}, 1, 1, SOLVER_LE, {}};
    for (const auto &number : constraint_numbers)
        if (int n; xml_node_get_int(node, number.name, &n))
            number.set(c, n);
    // These two types speak of the left side only, so whatever the file has on the right, even
    // nothing, doesn't count against them.
    const bool has_right_side = c.type != SOLVER_INT && c.type != SOLVER_BOOL;
    if (!is_on_sheet(c.lhs, c.cols, c.rows) || (has_right_side && !is_on_sheet(c.rhs, c.cols, c.rows)))
        return;
    // The text isn't in the file but made from the numbers, so it has to wait until they are all
    // read and checked.
    c.str = write_constraint_str(c.lhs.col, c.lhs.row, c.rhs.col, c.rhs.row, c.type, c.cols, c.rows);
    params->constraints.push_back(std::move(c));
}

void xml_read_solver(const XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, "Solver");
    auto &params = ctxt->current_sheet->solver_parameters;
    if (!node)
        return;
    if (!params)
        params.reset(solver_param_new());
    // The target is taken only as a whole, with both coordinates and on the sheet. Otherwise the
    // old one stays.
    if (CellPos target; xml_node_get_int(node, "TargetCol", &target.col) &&
                        xml_node_get_int(node, "TargetRow", &target.row) && is_on_sheet(target, 1, 1))
        params->target_cell = target;
    // The range is checked before the cast, so the enum never gets a number from the file that it
    // has no name for.
    if (int type; xml_node_get_int(node, "ProblemType", &type) && type >= SOLVER_MINIMIZE && type <= SOLVER_EQUAL_TO)
        params->problem_type = SolverProblemType(type);
    params->input_entry_str = xml_node_get_cstr(node, "Inputs").value_or("");
    // The constraints of the file replace those already there instead of joining them.
    params->constraints.clear();
    // The outer loop goes along the children, and the inner one goes down from each constraint it
    // meets. With A and B side by side and C inside A, they are read as A, C, B.
    for (const xmlNode *first = node->children; first; first = first->next) // a chain, or several
        for (const xmlNode *c = xml_is_element(first, "Constr") ? first : nullptr; c;
             c = e_xml_get_child_by_name(c, "Constr"))
            read_constraint(c, params.get());
    for (const SolverNumber &option : solver_options)
        if (int n; xml_node_get_int(node, option.name, &n))
            option.set(*params, n);
    if (auto name = xml_node_get_cstr(node, "ScenarioName"))
        params->scenario_name = std::move(*name);
}

// ---- Scenarios

void xml_write_scenarios(const XmlParseContext *ctxt, xmlNode *sheet_element)
{
    xmlNode *node = xml_element_new(ctxt, sheet_element, "Scenarios");
    // Each scenario becomes the parent of the next, and the reader follows them down in the same
    // order.
    for (const Scenario *s : ctxt->current_sheet->scenarios) {
        node = xml_element_new(ctxt, node, "Scenario");
        xml_node_set_cstr(node, "Name", s->name.c_str());
        xml_node_set_cstr(node, "Comment", s->comment.c_str());
        xml_node_set_cstr(node, "CellsStr", s->cell_sel_str.c_str());
        for (size_t i = 0; i < s->changing_cells.size(); ++i) {
            const Value *v = s->changing_cells[i].get();
            // A cell without a value leaves a gap in the numbers, which the reader fills with
            // null. The number in the name is thus the place of the cell: the text "a:b" in the
            // third one is written as V2="60:a:b".
            if (!v)
                continue;
            xmlNewProp(
                node, reinterpret_cast<const xmlChar *>(text_printf("V%zu", i).c_str()),
                reinterpret_cast<const xmlChar *>(text_printf("%d:", v->type).append(value_text(ctxt, v)).c_str()));
        }
    }
}

// "60:a:b" is the text "a:b".
static OwnedValue read_scenario_value(const char *text)
{
    int type = 0;
    // The first colon ends the type, and later ones belong to the text. Without a colon, or with
    // something other than a number before it, there is no value.
    const char *colon = strchr(text, ':');
    return colon && xml_text_as_int({text, size_t(colon - text)}, &type) ? read_value(type, colon + 1) : nullptr;
}

// Builds the scenario on its own and hands it to the sheet only at the end. A return before that
// frees it and leaves the sheet as it was.
static void read_scenario(Sheet *sheet, const xmlNode *node)
{
    auto s = std::make_unique<Scenario>();
    s->sheet = sheet;
    s->name = xml_node_get_cstr(node, "Name").value_or("");
    s->comment = xml_node_get_cstr(node, "Comment").value_or("");
    s->cell_sel_str = xml_node_get_cstr(node, "CellsStr").value_or("");
    if (!own_range_parse(sheet, s->cell_sel_str.c_str(), &s->range))
        return;

    // The pointers lead into the XML tree, which stays in place during this function. Values are
    // sorted by the number in their names first and parsed once the size of the range is known.
    std::vector<const char *> texts;
    for (const xmlAttr *a = node->properties; a; a = a->next)
        if (a->name[0] == 'V' && g_ascii_isdigit(a->name[1]) && a->children)
            if (size_t i = size_t(g_ascii_strtoull(reinterpret_cast<const char *>(a->name) + 1, nullptr, 10));
                i < SHEET_MAX_COLS * size_t(SHEET_MAX_ROWS)) {
                // Limits how far one attribute can stretch the list. With 10 entries so far, V1010
                // is still taken and V1011 is passed over, so a single huge number can't claim
                // memory for millions of cells.
                if (i > texts.size() + 1000) // the values come in order
                    continue;
                // Never shrinks the list, as a lower number may follow a higher one.
                texts.resize(std::max(texts.size(), i + 1));
                texts[i] = reinterpret_cast<const char *>(a->children->content);
            }
    // Both factors are widened before the product, which for a large range wouldn't fit an int.
    const size_t count = size_t(range_width(&s->range)) * size_t(range_height(&s->range));
    if (count > texts.size() + 1000) // nobody saved a scenario without its values
        return;
    // Cuts values beyond the range and fills up with null, so that changing_cells gets one entry
    // for each cell.
    texts.resize(count);
    for (const char *text : texts)
        s->changing_cells.push_back(text ? read_scenario_value(text) : nullptr);
    scenario_add(sheet, s.release());
}

void xml_read_scenarios(const XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    const xmlNode *node = e_xml_get_child_by_name(sheet_element, "Scenarios");
    // Each step looks inside the scenario just read, and the loop ends at the one that has none in
    // it. A scenario that was refused doesn't break the chain.
    while (node && (node = e_xml_get_child_by_name(node, "Scenario")))
        read_scenario(ctxt->current_sheet, node);
}
