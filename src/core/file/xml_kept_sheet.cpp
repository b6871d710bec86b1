/*
 * Turns a sheet into the text of a small XML document, and such a text back into the contents of a
 * sheet. Fillings bypass the text: they are copied beside it and laid again once the cells have
 * been read. Both directions use a context from context_for, with the sheet's workbook and the
 * same fixed version 9.
 */
#include "core/file/xml_kept_sheet.h"

#include "core/file/xml_sheet.h"
#include "core/file/xml_workbook.h"
#include "core/io/xml_node.h"
#include "core/sheet/filling.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/workbook.h"

static constexpr Range everything = {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}};

static OwnedXmlContext context_for(xmlDoc *document, Sheet *sheet)
{
    Workbook *wb = sheet->workbook;
    OwnedXmlContext ctxt(xml_parse_ctx_new(document, nullptr, wb->wb_views.empty() ? nullptr : wb->wb_views.front()));
    ctxt->workbook = wb;
    ctxt->file_version = 9;
    return ctxt;
}

KeptSheet xml_sheet_keep(Sheet *sheet)
{
    KeptSheet kept;
    // Taken off before the sheet is written, so that the text is made from the sheet without them.
    for (const auto &[filled, constant] : sheet_take_fillings(sheet, everything))
        kept.fillings.push_back({filled, OwnedValue(value_dup(constant))});
    const FileLocale locale;
    const Owned<xmlDoc, xmlFreeDoc> document(xmlNewDoc(reinterpret_cast<const xmlChar *>("1.0")));
    const OwnedXmlContext ctxt = context_for(document.get(), sheet);
    xmlNode *root = xml_element_new(ctxt.get(), nullptr, "Sheets");
    xmlDocSetRootElement(document.get(), root);
    xml_write_sheet(ctxt.get(), root, sheet);
    XmlText text;
    xml_document_write(text, root, ctxt->contents);
    kept.text = std::move(text.text);
    return kept;
}

void xml_sheet_bring_back(const KeptSheet &kept, Sheet *sheet)
{
    FileLocale locale;
    std::string_view rest = kept.text;
    // The first call hands over the whole text and leaves `rest` empty, so the second one ends the
    // reading.
    const XmlDocument document =
        xml_document_read([&] { return std::exchange(rest, {}); }, [](xmlNode *) { return 9; });
    g_return_if_fail(document.tree != nullptr);
    const OwnedXmlContext ctxt = context_for(document.tree.get(), sheet);
    ctxt->read = &document;
    ctxt->locale = &locale;
    const xmlNode *element = e_xml_get_child_by_name(xmlDocGetRootElement(document.tree.get()), "Sheet");
    xml_read_names(ctxt.get(), element, sheet);
    xml_sheet_read(ctxt.get(), element, sheet);
    for (const auto &[filled, constant] : kept.fillings)
        sheet_fill(sheet, filled, constant.get());
    // Only a stored false hides the sheet; without the attribute nothing is changed.
    bool is_visible = true;
    if (xml_node_get_bool(element, "Visible", &is_visible) && !is_visible)
        sheet_set_visibility(sheet, false);
}
