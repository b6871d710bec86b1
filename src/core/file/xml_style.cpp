/*
 * Turns styles into Style elements and back, and a sheet's styled regions into one Styles element
 * and back. xml_write_styles first brings the regions into a uniform shape, then leaves a callback
 * in ctxt->contents that makes the text later, with one call of xml_write_style for each style.
 * Reading runs through xml_each_style_region, which parses each element once and hands its style
 * to a handler for each of its regions. Tables of names serve both directions, so an entry added
 * there is written and read alike. The context supplies the file version, the workbook and the
 * sheet that expressions belong to.
 */
#include "core/file/xml_style.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/parser.h"
#include "core/io/xml_node.h"
#include "core/sheet/cell_store.h"
#include "core/style/hyperlink.h"
#include "core/style/validation.h"

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cstring>
#include <deque>
#include <map>
#include <queue>

// ---- The elements that are numbers: each is an attribute. A number that says nothing is passed over.

template <auto set, class T = int>
static void set_number(QdlStyle *style, int number)
{
    set(style, T(number));
}
// Brings getters of different result types, enums among them, to one signature, so that the tables
// below can hold them as plain function pointers.
template <auto get>
static int get_number(const QdlStyle *style)
{
    return int(get(style));
}

// clang-format off
static const struct {
    const char *name;
    MStyleElementType element;
    int (*get)(const QdlStyle *style);
    void (*set)(QdlStyle *style, int number);
    // The range that read_numbers accepts, both ends included. An entry that names no range takes
    // any int.
    int least = INT_MIN, most = INT_MAX;
    // Being in range isn't enough for these: the value must be a single flag. 4 can pass, while 6
    // is 4 and 2 together and is passed over.
    bool is_bit = false; // one of a set
} numbers[] = {
    {"HAlign", MSTYLE_ALIGN_H, get_number<mstyle_get_align_h>, set_number<mstyle_set_align_h, StyleHAlignFlags>,
     HALIGN_GENERAL, HALIGN_CENTER_ACROSS_SELECTION, true},
    {"VAlign", MSTYLE_ALIGN_V, get_number<mstyle_get_align_v>, set_number<mstyle_set_align_v, StyleVAlignFlags>,
     VALIGN_TOP, VALIGN_JUSTIFY, true},
    {"WrapText", MSTYLE_WRAP_TEXT, get_number<mstyle_get_wrap_text>, set_number<mstyle_set_wrap_text>},
    {"ShrinkToFit", MSTYLE_SHRINK_TO_FIT, get_number<mstyle_get_shrink_to_fit>, set_number<mstyle_set_shrink_to_fit>},
    {"Rotation", MSTYLE_ROTATION, get_number<mstyle_get_rotation>, set_number<mstyle_set_rotation>, -360, 360},
    {"Shade", MSTYLE_PATTERN, get_number<mstyle_get_pattern>, set_number<mstyle_set_pattern>, 0, QUADREL_SHEET_PATTERNS},
    {"Indent", MSTYLE_INDENT, get_number<mstyle_get_indent>, set_number<mstyle_set_indent>, 0, 255},
    {"Locked", MSTYLE_CONTENT_LOCKED, get_number<mstyle_get_content_locked>, set_number<mstyle_set_content_locked>},
    {"Hidden", MSTYLE_CONTENT_HIDDEN, get_number<mstyle_get_content_hidden>, set_number<mstyle_set_content_hidden>},
}, font_numbers[] = {
    {"Bold", MSTYLE_FONT_BOLD, get_number<mstyle_get_font_bold>, set_number<mstyle_set_font_bold>},
    {"Italic", MSTYLE_FONT_ITALIC, get_number<mstyle_get_font_italic>, set_number<mstyle_set_font_italic>},
    {"Underline", MSTYLE_FONT_UNDERLINE, get_number<mstyle_get_font_uline>,
     set_number<mstyle_set_font_uline, StyleUnderlineType>, UNDERLINE_NONE, UNDERLINE_DOUBLE},
    {"StrikeThrough", MSTYLE_FONT_STRIKETHROUGH, get_number<mstyle_get_font_strike>, set_number<mstyle_set_font_strike>},
};
// clang-format on

template <class Table>
static void write_numbers(const Table &table, xmlNode *node, const QdlStyle *style)
{
    // Only elements that the style sets are written, so a style that sets few of them makes few
    // attributes.
    for (const auto &number : table)
        if (mstyle_is_element_set(style, number.element))
            xml_node_set_int(node, number.name, number.get(style));
}

// A number that is missing, out of range or not a single flag where one is needed leaves the style
// as it was. Nothing is clamped: a Rotation of 400 is dropped, not turned into 360. Zero has no
// bit set, so it fails for flags too.
template <class Table>
static void read_numbers(const Table &table, const xmlNode *node, QdlStyle *style)
{
    for (const auto &number : table)
        if (int n; xml_node_get_int(node, number.name, &n) && n >= number.least && n <= number.most &&
                   (!number.is_bit || std::has_single_bit(unsigned(n))))
            number.set(style, n);
}

// These are attributes of the Style element itself. Writing and reading both go through this
// table.
static constexpr struct {
    const char *name;
    MStyleElementType element;
} colors[] = {{"Fore", MSTYLE_COLOR_FORE}, {"Back", MSTYLE_COLOR_BACK}, {"PatternColor", MSTYLE_COLOR_PATTERN}};

// By StyleBorderLocation. The two diagonals have each other's names.
static constexpr const char *border_names[] = {"Top", "Bottom", "Left", "Right", "Diagonal", "Rev-Diagonal"};

// Needs the border elements of MStyleElementType to stand in the same order as
// StyleBorderLocation, counted from the top border as 0. border_names is indexed by the same
// location, so all three must change together.
static MStyleElementType border_element(int location)
{
    return MStyleElementType(MSTYLE_BORDER_TOP + location);
}

// ---- Validation

static ParsePos position_of_styles(const XmlParseContext *ctxt)
{
    // The cell {0, 0}, which is A1, is where relative references in validation expressions are
    // seen from. Writer and reader both start here, so they must agree on it. Without a sheet, the
    // workbook alone gives the context.
    ParsePos pp = {{0, 0}, ctxt->style_sheet, ctxt->workbook};
    return IS_SHEET(ctxt->style_sheet) ? *parse_pos_init_sheet(&pp, ctxt->style_sheet) : pp;
}

// The index is the slot in Validation::expr. As each slot has its own name, a second expression
// keeps its place even when there is no first.
static constexpr const char *expression_names[] = {"Expression0", "Expression1"};

static void write_validation(const XmlParseContext *ctxt, xmlNode *parent, const Validation *v)
{
    xmlNode *node = xml_element_new(ctxt, parent, "Validation");
    xml_node_set_int(node, "Style", v->style);
    xml_node_set_int(node, "Type", v->type);
    // Left out for types that have no operator. The reader then stays with VALIDATION_OP_NONE.
    if (validation_has_operator(v->type))
        xml_node_set_int(node, "Operator", v->op);
    xml_node_set_bool(node, "AllowBlank", v->allow_blank);
    xml_node_set_bool(node, "UseDropdown", v->use_dropdown);
    // An empty title or message is written like a missing one, and so comes back as null.
    if (v->title && *v->title.c_str())
        xml_node_set_cstr(node, "Title", v->title.c_str());
    if (v->msg && *v->msg.c_str())
        xml_node_set_cstr(node, "Message", v->msg.c_str());
    const ParsePos pp = position_of_styles(ctxt);
    for (int i = 0; i < 2; ++i)
        if (v->expr[i])
            xml_element_new(ctxt, node, expression_names[i],
                            qdl_expr_as_string(v->expr[i].get(), &pp, ctxt->conventions).c_str());
}

static void read_validation(const XmlParseContext *ctxt, const xmlNode *node, QdlStyle *style)
{
    // Operator may be missing, since the writer leaves it out for some types, so op starts with a
    // value that passes the check below.
    int kind = -1, type = -1, op = VALIDATION_OP_NONE;
    bool allow_blank = false, use_dropdown = false;
    xml_node_get_int(node, "Style", &kind);
    xml_node_get_int(node, "Type", &type);
    xml_node_get_int(node, "Operator", &op);
    xml_node_get_bool(node, "AllowBlank", &allow_blank);
    xml_node_get_bool(node, "UseDropdown", &use_dropdown);
    // These numbers are cast to enums further down, so they have to be in range first. One bad
    // number drops the whole validation, and the style keeps what it had.
    if (kind < VALIDATION_STYLE_NONE || kind > VALIDATION_STYLE_PARSE_ERROR || type < VALIDATION_TYPE_ANY ||
        type > VALIDATION_TYPE_CUSTOM || op < VALIDATION_OP_NONE || op > VALIDATION_OP_LTE)
        return;
    const auto title = xml_node_get_cstr(node, "Title"), message = xml_node_get_cstr(node, "Message");
    const ParsePos pp = position_of_styles(ctxt);
    const auto parse = [ctxt](const std::string &text, const ParsePos &from) {
        return OwnedExpr(qdl_expr_parse_str(text.c_str(), &from, QDL_EXPR_PARSE_DEFAULT, ctxt->conventions, nullptr));
    };
    // Seen from A1, the column to the left is the last one. From the middle of the sheet it is beside.
    const ParsePos middle = {{SHEET_MAX_COLS / 2, SHEET_MAX_ROWS / 2}, pp.sheet, pp.wb};
    // A slot stays null when its element is missing, there is no workbook or the text doesn't
    // parse. The validation is made all the same.
    OwnedExpr expr[2];
    // The text is parsed at A1, printed as seen from the middle and parsed again there. With 256
    // columns, a relative reference from A1 to the last column is 255 to the right; from column
    // 128 that wraps round to 127, and the second parse makes it one to the left. The old
    // expression is freed only after its text has been made.
    for (int i = 0; i < 2; ++i)
        if (const xmlNode *child = e_xml_get_child_by_name(node, expression_names[i]); child && pp.wb)
            if (const auto text = xml_node_get_cstr(child, nullptr))
                if ((expr[i] = parse(*text, pp)))
                    expr[i] = parse(qdl_expr_as_string(expr[i].get(), &middle, ctxt->conventions), middle);
    // release() hands both expressions to the validation, and the validation goes straight to the
    // style, so nothing is left to free here.
    mstyle_set_validation(style, validation_new(ValidationStyle(kind), ValidationType(type), ValidationOp(op),
                                                title ? title->c_str() : nullptr, message ? message->c_str() : nullptr,
                                                expr[0].release(), expr[1].release(), allow_blank, use_dropdown));
}

// ---- Fonts, links and borders

static void write_font(const XmlParseContext *ctxt, xmlNode *parent, const QdlStyle *style)
{
    const bool has_name = mstyle_is_element_set(style, MSTYLE_FONT_NAME),
               has_size = mstyle_is_element_set(style, MSTYLE_FONT_SIZE);
    const bool has_number = std::any_of(std::begin(font_numbers), std::end(font_numbers), [&](const auto &number) {
        return mstyle_is_element_set(style, number.element);
    });
    // A style that sets nothing about fonts gets no Font element, and reading it leaves the font
    // alone.
    if (!has_name && !has_size && !has_number)
        return;
    // The font's name is the text of the element, Helvetica where the style sets none. read_font
    // takes it like any other name.
    xmlNode *node = xml_element_new(ctxt, parent, "Font", has_name ? mstyle_get_font_name(style) : "Helvetica");
    if (has_size)
        xml_node_set_double(node, "Unit", mstyle_get_font_size(style), 4);
    write_numbers(font_numbers, node, style);
}

// Old files name a font of the X server, "-maker-family-weight-slant-...", of which only weight and slant are known
// here.
static void read_x_font_name(const char *name, QdlStyle *style)
{
    // Splits at each '-' and stops after five fields. "-maker-family-bold-i-normal" gives maker,
    // family, bold, i, normal, so the weight is field 2 and the slant field 3. The name must begin
    // with '-', as the first character is dropped unseen; read_font checks that. Two dashes in a
    // row make an empty field, which keeps the later ones in their places.
    std::vector<std::string_view> fields;
    for (std::string_view rest = name; !rest.empty() && fields.size() < 5;) {
        rest.remove_prefix(1); // the '-'
        fields.push_back(rest.substr(0, rest.find('-')));
        rest.remove_prefix(fields.back().size());
    }
    // Compares only the first four letters, so longer words that begin with "bold" count as well.
    // Other weights don't switch bold off, so a Bold attribute read earlier stays.
    if (fields.size() > 2 && fields[2].substr(0, 4) == "bold")
        mstyle_set_font_bold(style, true);
    // The slant is "o" for oblique or "i" for italic; both become italic. An empty field has no
    // first character to look at, hence the test before it.
    if (fields.size() > 3 && !fields[3].empty() && strchr("oi", fields[3][0]))
        mstyle_set_font_italic(style, true);
}

static void read_font(const xmlNode *node, QdlStyle *style)
{
    // A size outside 1 to 1000 is passed over and the style keeps its own. NaN fails both
    // comparisons and goes the same way.
    if (double size; xml_node_get_double(node, "Unit", &size) && size >= 1 && size <= 1000)
        mstyle_set_font_size(style, size);
    // Comes before the name, because a font name of the X server may still add bold or italic to
    // what the attributes say.
    read_numbers(font_numbers, node, style);
    const auto name = xml_node_get_cstr(node, nullptr);
    if (name && name->starts_with('-'))
        read_x_font_name(name->c_str(), style);
    else if (name && !name->empty())
        mstyle_set_font_name(style, name->c_str());
}

static void write_link(const XmlParseContext *ctxt, xmlNode *parent, const QdlHLink *link)
{
    xmlNode *node = xml_element_new(ctxt, parent, "HyperLink");
    // The name of the link's class, by which read_link finds the class again. Renaming a class
    // therefore makes links in existing files unreadable.
    xml_node_set_cstr(node, "type", G_OBJECT_TYPE_NAME(link));
    if (const char *target = qdl_hlink_get_target(link))
        xml_node_set_cstr(node, "target", target);
    if (const char *tip = qdl_hlink_get_tip(link))
        xml_node_set_cstr(node, "tip", tip);
}

static void read_link(const xmlNode *node, QdlStyle *style)
{
    const auto type_name = xml_node_get_cstr(node, "type"), target = xml_node_get_cstr(node, "target"),
               tip = xml_node_get_cstr(node, "tip");
    // Class and target are both needed for a link; the tip may be missing.
    if (!type_name || !target)
        return;
    const GType type = g_type_from_name(type_name->c_str());
    // The name comes from the file and could be that of any registered type. Only a link class may
    // be created, and not an abstract one: g_type_is_a also accepts the base class itself, and
    // GObject can't make an instance of an abstract type.
    if (!type || !g_type_is_a(type, qdl_hlink_get_type()) || G_TYPE_IS_ABSTRACT(type))
        return;
    auto *link = static_cast<QdlHLink *>(g_object_new(type, nullptr));
    qdl_hlink_set_target(link, target->c_str());
    if (tip)
        qdl_hlink_set_tip(link, tip->c_str());
    // The reference from g_object_new passes to the style, so it isn't dropped here.
    mstyle_set_hlink(style, link);
}

static void write_borders(const XmlParseContext *ctxt, xmlNode *parent, const QdlStyle *style)
{
    // Made with the first border found, so that a style without borders gets no empty StyleBorder
    // element.
    xmlNode *node = nullptr;
    for (int i = STYLE_BORDER_TOP; i <= STYLE_BORDER_DIAG; ++i) {
        // A border can be set and still be null; such a side is skipped like one that isn't set.
        const StyleBorder *border =
            mstyle_is_element_set(style, border_element(i)) ? mstyle_get_border(style, border_element(i)) : nullptr;
        if (!border)
            continue;
        if (!node)
            node = xml_element_new(ctxt, parent, "StyleBorder");
        xmlNode *side = xml_element_new(ctxt, node, border_names[i]);
        xml_node_set_int(side, "Style", border->line_type);
        // A side with no line is still written, as it says something else than a missing side, but
        // its colour would mean nothing.
        if (border->line_type != STYLE_BORDER_NONE)
            xml_node_set_color(side, "Color", border->color);
    }
}

static void read_borders(const xmlNode *node, QdlStyle *style)
{
    for (int i = STYLE_BORDER_TOP; i <= STYLE_BORDER_DIAG; ++i) {
        const xmlNode *side = e_xml_get_child_by_name(node, border_names[i]);
        int type;
        // A missing side or an unknown type leaves that border as it was and goes on with the
        // next. STYLE_BORDER_INCONSISTENT is the first value that no file may give.
        if (!side || !xml_node_get_int(side, "Style", &type) || type < STYLE_BORDER_NONE ||
            type >= STYLE_BORDER_INCONSISTENT)
            continue;
        // The border gets a colour in any case: black when there is no line, or when Color is
        // missing or can't be read.
        StyleColor *color = type == STYLE_BORDER_NONE ? nullptr : xml_node_get_color(side, "Color");
        if (!color)
            color = style_color_black();
        mstyle_set_border(
            style, border_element(i),
            style_border_fetch(StyleBorderType(type), color, style_border_get_orientation(StyleBorderLocation(i))));
    }
}

// ---- A style

xmlNode *xml_write_style(const XmlParseContext *ctxt, const QdlStyle *style)
{
    // Made without a parent, so the caller owns the element and must free it, as xml_write_styles
    // does.
    xmlNode *node = xml_element_new(ctxt, nullptr, "Style");
    write_numbers(numbers, node, style);
    for (const auto &color : colors)
        if (mstyle_is_element_set(style, color.element))
            // An automatic colour isn't written: who reads the style begins with the default one, which has it.
            if (const StyleColor *value = mstyle_get_color(style, color.element); !value->is_auto)
                xml_node_set_color(node, color.name, value);
    if (mstyle_is_element_set(style, MSTYLE_FORMAT))
        xml_node_set_cstr(node, "Format", style_format_as_XL(mstyle_get_format(style), false).c_str());
    write_font(ctxt, node, style);
    // An element may be set and hold null, for instance to say that there is no link. Nothing is
    // written then, and the same goes for validation.
    if (mstyle_is_element_set(style, MSTYLE_HLINK))
        if (const QdlHLink *link = mstyle_get_hlink(style))
            write_link(ctxt, node, link);
    if (mstyle_is_element_set(style, MSTYLE_VALIDATION))
        if (const Validation *validation = mstyle_get_validation(style))
            write_validation(ctxt, node, validation);
    write_borders(ctxt, node, style);
    return node;
}

// The caller owns the result. A wrong element name or an unknown child is only reported, and
// reading goes on.
QdlStyle *xml_read_style(const XmlParseContext *ctxt, const xmlNode *element)
{
    // In versions 2 to 4 a style holds only what its element says, so it starts empty and
    // xml_read_styles lays it over what the sheet has. In other versions, whatever the file leaves
    // out has its default value.
    const bool is_partial = ctxt->file_version >= 2 && ctxt->file_version <= 4;
    QdlStyle *style = is_partial ? mstyle_new() : mstyle_new_default();
    if (!xml_is_element(element, "Style"))
        fprintf(stderr, "xml_read_style: invalid element type %s, 'Style' expected\n",
                reinterpret_cast<const char *>(element->name));
    read_numbers(numbers, element, style);
    // Files before version 5 may say "Fit" for wrapped text. It is read after WrapText and wins if
    // both are there.
    if (int fit; ctxt->file_version < 5 && xml_node_get_int(element, "Fit", &fit))
        mstyle_set_wrap_text(style, fit);
    for (const auto &color : colors)
        if (StyleColor *value = xml_node_get_color(element, color.name))
            mstyle_set_color(style, color.element, value);
    if (const auto format = xml_node_get_cstr(element, "Format"))
        mstyle_set_format_text(style, format->c_str());
    xml_each_child(element, [&](const xmlNode *child) {
        if (xml_is_element(child, "Font"))
            read_font(child, style);
        else if (xml_is_element(child, "StyleBorder"))
            read_borders(child, style);
        else if (xml_is_element(child, "HyperLink"))
            read_link(child, style);
        else if (xml_is_element(child, "Validation"))
            read_validation(ctxt, child, style);
        else
            fprintf(stderr, "xml_read_style: unknown type '%s'\n", reinterpret_cast<const char *>(child->name));
    });
    return style;
}

// ---- Regions

// The same styles in the same places, but in regions that don't depend on how they came there: each is as wide as can be,
// and then as high. Equal workbooks make equal files.
static StyleList as_wide_as_possible(StyleList regions)
{
    // Row first, then column: the sweep below takes the regions in this order and goes through
    // them just once.
    const auto by_place = [](const StyleRegion &region) {
        return std::pair(region.range.start.row, region.range.start.col);
    };
    std::ranges::sort(regions, {}, by_place);
    StyleList wide;
    // Points into regions, which therefore must not change after the sort. There is room for one
    // region per first column, so regions are expected not to overlap.
    std::map<int, const StyleRegion *> across; // those that the current row meets, by their first column
    // The runs that reach down to the current row, from left to right, and those of them that are
    // found again in it, along with new ones.
    std::vector<StyleRegion *> open, still_open;
    std::deque<StyleRegion> runs;                                       // keeps its elements in their places
    std::priority_queue<int, std::vector<int>, std::greater<>> changes; // rows where something begins or has ended
    // Between two of these rows nothing changes, so only they need a look. Say A1:A2 and B1 have
    // style s and B2 has t: the stops are rows 0, 1 and 2. Row 0 gives A1:B1, row 1 gives A2 and
    // B2 apart, and at row 2 all have ended.
    for (const StyleRegion &region : regions) {
        changes.push(region.range.start.row);
        changes.push(region.range.end.row + 1);
    }
    for (auto next = regions.begin(); !changes.empty();) {
        const int row = changes.top();
        // Several regions may begin or end at the same row; it is handled once.
        while (!changes.empty() && changes.top() == row)
            changes.pop();
        std::erase_if(across, [&](const auto &entry) { return entry.second->range.end.row < row; });
        for (; next != regions.end() && next->range.start.row == row; ++next)
            across[next->range.start.col] = &*next;

        still_open.clear();
        size_t before = 0;
        // Joins neighbours of one style that touch without a gap. The inner loop moves piece on to
        // the first region that doesn't fit, so the outer one has no step of its own.
        for (auto piece = across.begin(); piece != across.end();) {
            const int first = piece->first;
            const StyleRegion &start = *piece->second;
            int last = start.range.end.col;
            while (++piece != across.end() && piece->first == last + 1 && piece->second->style == start.style)
                last = piece->second->range.end.col;
            // Pieces and open runs both go from left to right, so this index only moves forward
            // within a row.
            while (before < open.size() && open[before]->range.start.col < first)
                ++before;
            // A run goes on downwards only with the same first and last column and the same style.
            // If it gets wider or narrower, a new one begins.
            const bool goes_on = before < open.size() && open[before]->range.start.col == first &&
                                 open[before]->range.end.col == last && open[before]->style == start.style;
            if (!goes_on)
                runs.push_back({{{first, row}, {last, row}}, OwnedStyle(mstyle_ref(start.style.get()))});
            still_open.push_back(goes_on ? open[before] : &runs.back());
        }
        std::swap(open, still_open);
        // Every open run reaches at least to the row above the next change. After the last change
        // nothing is open, because that row lies behind the end of the lowest region.
        if (!changes.empty())
            for (StyleRegion *run : open)
                run->range.end.row = changes.top() - 1;
    }
    std::ranges::move(runs, std::back_inserter(wide));
    return wide;
}

// How results look that nobody has formatted. Here that is found again with the result; other programs and older versions find it
// in the cell's style, so it follows there, marked.
static constexpr const char *OF_RESULTS = "OfResults";
static constexpr const char *TELLS_RESULTS = "TellsResults"; // of all styles of a sheet: they are marked there

static StyleList styles_of_results(const Sheet *sheet)
{
    // One copy for each pair of style and format, however many cells share it. That lets
    // neighbouring cells be joined into one region and the text of the style be made only once.
    std::map<std::pair<const QdlStyle *, StyleFormat *>, OwnedStyle> known;
    StyleList list;
    sheet_each_record(sheet, whole_sheet, [&](const Cell *cell) {
        const QdlStyle *own = cell_get_mstyle(cell);
        StyleFormat *format = cell_get_format(cell);
        // Only numbers from formulas whose format in effect isn't the one in their style. All
        // other cells look the way their style already says.
        if (!cell_has_expr(cell) || !cell_is_number(cell) || format == mstyle_get_format(own))
            return;
        OwnedStyle &style = known[{own, format}];
        if (!style) {
            // Everything but the format stays as in the cell's own style, since the region stands
            // for the whole look of the cell.
            style.reset(mstyle_copy(own));
            mstyle_set_format(style.get(), format);
        }
        list.push_back({{cell->pos, cell->pos}, OwnedStyle(mstyle_ref(style.get()))});
    });
    return list;
}

void xml_write_styles(XmlParseContext *ctxt, xmlNode *parent, StyleList regions, const Sheet *opt_sheet)
{
    // Without regions there is no Styles element either, and so no mark for
    // xml_styles_tell_results to find.
    if (regions.empty())
        return;
    // Every second row may have another style than its neighbours: there are many regions, but few styles.
    const auto list = std::make_shared<StyleList>(as_wide_as_possible(std::move(regions)));
    // Regions from this index on are looks of results. They stand behind the chosen regions, whose
    // places they overlap.
    const size_t chosen = list->size();
    if (opt_sheet)
        std::ranges::move(as_wide_as_possible(styles_of_results(opt_sheet)), std::back_inserter(*list));
    xmlNode *styles = xml_element_new(ctxt, parent, "Styles");
    if (opt_sheet)
        xml_node_set_bool(styles, TELLS_RESULTS, true);
    // Runs later, when the text is written, so it holds the list by shared pointer and the sheet
    // as it is now. It puts that sheet back into the context, because validation expressions are
    // printed relative to it.
    ctxt->contents[styles] = [=, sheet = ctxt->style_sheet](XmlText &out, const std::string &indent) {
        const std::string name = ctxt->name_space ? "qdm:StyleRegion" : "StyleRegion";
        std::unordered_map<const QdlStyle *, XmlText> texts;
        ctxt->style_sheet = sheet;
        for (size_t i = 0; i < list->size(); ++i) {
            const auto &[range, style] = (*list)[i];
            XmlText &text = texts[style.get()];
            // Empty text means that this style hasn't come up yet; later regions reuse what was
            // made here. Styles of results are copies of their own, so text with the mark can't
            // end up in a chosen region.
            if (text.text.empty()) {
                const Owned<xmlNode, xmlFreeNode> element(xml_write_style(ctxt, style.get()));
                if (i >= chosen)
                    xml_node_set_bool(element.get(), OF_RESULTS, true);
                xml_element_write(text, element.get(), indent + "  ");
            }
            out.text +=
                text_printf("%s<%s startCol=\"%d\" startRow=\"%d\" endCol=\"%d\" endRow=\"%d\">\n", indent.c_str(),
                            name.c_str(), range.start.col, range.start.row, range.end.col, range.end.row);
            out.text.append(text.text).append(indent).append("</").append(name).append(">\n");
            out.pass_on_full();
        }
    };
}

void xml_each_style_region(const XmlParseContext *ctxt, const xmlNode *parent,
                           const std::function<void(const Range &range, QdlStyle *style)> &handler)
{
    // The regions have been gathered before, under their Styles element. Several of them may point
    // to the same Style element.
    const auto found = ctxt->read->styles.find(e_xml_get_child_by_name(parent, "Styles"));
    if (found == ctxt->read->styles.end())
        return;
    std::unordered_map<const xmlNode *, OwnedStyle> styles;
    for (const auto &[range, element] : found->second) {
        // Looks of results are found again with the results. Taken as styles, they would turn into
        // formats that somebody chose.
        if (bool is_of_results = false; xml_node_get_bool(element, OF_RESULTS, &is_of_results) && is_of_results)
            continue;
        OwnedStyle &style = styles[element];
        if (!style)
            style.reset(xml_read_style(ctxt, element));
        // The style is only lent: the map drops it on return, so a handler that keeps it must take
        // a reference, as xml_read_styles does.
        handler(range, style.get());
    }
}

void xml_read_styles(XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    // From version 5 on a style is complete and replaces what is there. Older ones are laid over
    // it, so that elements a partial style doesn't set survive.
    const auto set = ctxt->file_version >= 5 ? sheet_style_set_range : sheet_style_apply_range;
    xml_each_style_region(ctxt, sheet_element, [&](const Range &range, QdlStyle *style) {
        set(ctxt->current_sheet, &range, mstyle_ref(style));
        xml_count_progress(ctxt);
    });
}

bool xml_styles_tell_results(const xmlNode *sheet_element)
{
    bool tells = false;
    const xmlNode *styles = e_xml_get_child_by_name(sheet_element, "Styles");
    return styles && xml_node_get_bool(styles, TELLS_RESULTS, &tells) && tells;
}

// Whether somebody gave this format to a whole area, such as a column of prices: it goes on beyond the results.
static bool is_part_of_area(const Sheet *sheet, const Range &results, const StyleFormat *format)
{
    // The edge of the sheet counts as going on, so a run that fills a column from top to bottom is
    // an area. Only the first column is looked at, as forget_stored_looks makes runs one column
    // wide.
    const auto goes_on = [&](int row) {
        return row < 0 || row >= SHEET_MAX_ROWS ||
               mstyle_get_format(sheet_style_get(sheet, results.start.col, row)) == format;
    };
    // Both sides must agree. For results in B2:B9, the format stays if B1 and B10 have it too; if
    // B1 is a heading in another format, it goes.
    return goes_on(results.start.row - 1) && goes_on(results.end.row + 1);
}

void forget_stored_looks(Sheet *sheet)
{
    // Runs of cells below each other with the same format. They are gathered first, because only a
    // finished run shows which cells lie above and below it.
    std::vector<std::pair<Range, StyleFormat *>> runs;
    // One more than the index into runs, so that 0 can mean that the column has no run yet.
    std::array<size_t, SHEET_MAX_COLS> last = {}; // behind the newest run of each column
    sheet_each_record(sheet, whole_sheet, [&](const Cell *cell) {
        StyleFormat *own = mstyle_get_format(cell_get_mstyle(cell));
        // Passes over cells whose format can't have come from the result: no formula, no number,
        // the general format, or a format other than the one the value itself carries.
        if (!cell_has_expr(cell) || !cell_is_number(cell) || style_format_is_general(own) || cell->value->fmt != own)
            return;
        size_t &run = last[size_t(cell->pos.col)];
        // Needs the cells of a column to come from top to bottom. C3 and C4 make one run, as row 2
        // + 1 is 3; C6 in row 5 doesn't follow row 3 and begins another.
        if (run && runs[run - 1].second == own && runs[run - 1].first.end.row + 1 == cell->pos.row) {
            runs[run - 1].first.end = cell->pos;
            return;
        }
        runs.emplace_back(Range{cell->pos, cell->pos}, own);
        run = runs.size();
    });
    std::erase_if(runs, [&](const auto &run) { return is_part_of_area(sheet, run.first, run.second); });
    // Sets nothing but the format, so fonts, colours and borders of the cells stay when it is
    // applied.
    const OwnedStyle general(mstyle_new());
    mstyle_set_format(general.get(), style_format_general());
    for (const auto &[range, format] : runs)
        sheet_style_apply_range(sheet, &range, mstyle_ref(general.get()));
}

void xml_read_numbered_styles(XmlParseContext *ctxt, const xmlNode *sheet_element)
{
    // The numbers count within one sheet element, so those of the sheet before must go.
    ctxt->numbered_styles.clear();
    xml_each_child(e_xml_get_child_by_name(sheet_element, "CellStyles"), [&](const xmlNode *element) {
        // An element without a number can't be referred to and is passed over. If a number comes
        // twice, the later style replaces the earlier one.
        if (int number; xml_node_get_int(element, "No", &number))
            ctxt->numbered_styles[number].reset(xml_read_style(ctxt, element));
    });
}
