#include "core/file/xml_format.h"

#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/style/rendered_value.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <gsf/gsf-input-gzip.h>
#include <gsf/gsf-output-gzip.h>
#include <libxml/parser.h>

using OwnedDocument = Owned<xmlDoc, xmlFreeDoc>;

static const xmlChar *xml(const char *text)
{
    return reinterpret_cast<const xmlChar *>(text);
}

static void write_sheet(xmlNode *sheets, const Sheet *sheet)
{
    xmlNode *node = xmlNewChild(sheets, nullptr, xml("Sheet"), nullptr);
    xmlNewTextChild(node, nullptr, xml("Name"), xml(sheet->name_unquoted.c_str()));
    xmlNode *cells = xmlNewChild(node, nullptr, xml("Cells"), nullptr);
    sheet_each_cell(sheet, {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}}, [&](const Cell *cell) {
        xmlNode *child = xmlNewTextChild(cells, nullptr, xml("Cell"), xml(cell_get_entered_text(cell).c_str()));
        xmlNewProp(child, xml("Col"), xml(std::to_string(cell->pos.col).c_str()));
        xmlNewProp(child, xml("Row"), xml(std::to_string(cell->pos.row).c_str()));
        if (!cell_has_expr(cell))
            xmlNewProp(child, xml("ValueType"), xml(std::to_string(cell->value->type).c_str()));
    });
}

void quadrel_xml_write_workbook(QdlFileSaver *, IOContext *, const WorkbookView *wbv, GsfOutput *output)
{
    OwnedDocument document(xmlNewDoc(xml("1.0")));
    xmlNode *root = xmlNewNode(nullptr, xml("Workbook"));
    xmlSetNs(root, xmlNewNs(root, xml("http://www.quadrel.example/v10.dtd"), xml("qdm")));
    xmlDocSetRootElement(document.get(), root);
    xmlNode *sheets = xmlNewChild(root, nullptr, xml("Sheets"), nullptr);
    for (const Sheet *sheet : wb_view_workbook(wbv)->sheets)
        write_sheet(sheets, sheet);
    xmlChar *text;
    int size;
    xmlDocDumpMemory(document.get(), &text, &size);
    GsfOutput *gzip = gsf_output_gzip_new(output, nullptr);
    gsf_output_write(gzip, size, text);
    gsf_output_close(gzip);
    g_object_unref(gzip);
    xmlFree(text);
}

static std::string text_of(xmlNode *node, const char *attribute)
{
    xmlChar *text = attribute ? xmlGetProp(node, xml(attribute)) : xmlNodeGetContent(node);
    std::string copy = text ? reinterpret_cast<char *>(text) : "";
    xmlFree(text);
    return copy;
}

static void read_cell(Sheet *sheet, xmlNode *node)
{
    Cell *cell = sheet_cell_fetch(sheet, atoi(text_of(node, "Col").c_str()), atoi(text_of(node, "Row").c_str()));
    const std::string content = text_of(node, nullptr), type = text_of(node, "ValueType");
    if (type.empty())
        sheet_cell_set_text(cell, content.c_str(), nullptr);
    else if (Value *v = value_new_from_string(ValueType(atoi(type.c_str())), content.c_str(), nullptr, false))
        cell_set_value(cell, v);
}

void quadrel_xml_read_workbook(QdlFileOpener *, const char *, IOContext *, WorkbookView *wbv, GsfInput *input)
{
    GsfInput *plain = gsf_input_uncompress(GSF_INPUT(g_object_ref(input)));
    const gsf_off_t size = gsf_input_size(plain);
    const guint8 *data = gsf_input_read(plain, size, nullptr);
    OwnedDocument document(xmlReadMemory(reinterpret_cast<const char *>(data), int(size), nullptr, nullptr,
                                         XML_PARSE_NONET | XML_PARSE_NOBLANKS));
    g_object_unref(plain);
    if (!document)
        return;
    Workbook *wb = wb_view_workbook(wbv);
    for (xmlNode *sheets = xmlDocGetRootElement(document.get())->children; sheets; sheets = sheets->next)
        for (xmlNode *node = sheets->children; node; node = node->next) {
            Sheet *sheet = sheet_new(wb, text_of(node->children, nullptr).c_str());
            workbook_sheet_attach(wb, sheet, nullptr);
            for (xmlNode *cell = node->children->next->children; cell; cell = cell->next)
                read_cell(sheet, cell);
        }
    workbook_recalc(wb);
}
