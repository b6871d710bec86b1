/*
 * Provides what the readers and writers of a document share: a context with the fixed formula
 * syntax, helpers for elements and the switch to the "C" locale. A FileLocale brackets the work,
 * and xml_count_progress leaves it for a moment so that the user's locale holds while progress is
 * shown.
 */
#include "core/file/xml_context.h"

#include "core/format/format.h"
#include "core/formula/function.h"
#include "core/formula/reference_text.h"

#include <clocale>
#include <cstring>

static QdlExprConventions *file_conventions()
{
    QdlExprConventions *convs = qdl_expr_conventions_new();
    convs->range_sep_colon = true;
    convs->sheet_sep_exclamation = true;
    convs->dots_in_names = true;
    convs->decimal_sep_dot = true;
    convs->array_col_sep_comma = true;
    convs->ref_parser = qdl_1_0_rangeref_parse;
    convs->unknown_function = qdl_func_placeholder_factory;
    convs->output_argument_sep = ",";
    convs->output_translated = false;
    return convs;
}

XmlParseContext *xml_parse_ctx_new(xmlDoc *document, xmlNs *name_space, WorkbookView *wbv)
{
    auto *ctxt = new XmlParseContext;
    ctxt->document = document;
    ctxt->name_space = name_space;
    ctxt->workbook_view = wbv;
    // Without a view the workbook stays null, and the caller sets it, as the clipboard does.
    ctxt->workbook = wbv ? wb_view_workbook(wbv) : nullptr;
    ctxt->conventions = file_conventions();
    return ctxt;
}

void xml_parse_ctx_destroy(XmlParseContext *ctxt)
{
    g_return_if_fail(ctxt != nullptr);
    // The conventions are freed here; the document and the workbook are left to their owners.
    qdl_expr_conventions_free(ctxt->conventions);
    delete ctxt;
}

xmlNode *xml_element_new(const XmlParseContext *ctxt, xmlNode *parent, const char *name, const char *content)
{
    xmlNode *node = xmlNewDocNode(ctxt->document, ctxt->name_space, reinterpret_cast<const xmlChar *>(name), nullptr);
    // Added separately because this call takes the text as it is, while xmlNewDocNode would read
    // "&" as the start of a reference.
    if (content)
        xmlNodeAddContent(node, reinterpret_cast<const xmlChar *>(content));
    return parent ? xmlAddChild(parent, node) : node;
}

bool xml_is_element(const xmlNode *node, const char *name)
{
    return node && node->type == XML_ELEMENT_NODE && strcmp(reinterpret_cast<const char *>(node->name), name) == 0;
}

// ---- The locale

void FileLocale::enter()
{
    // Copied into strings before the locale changes, since the returned text may not survive the
    // next call.
    numeric = qdl_setlocale(LC_NUMERIC, nullptr);
    monetary = qdl_setlocale(LC_MONETARY, nullptr);
    qdl_setlocale(LC_NUMERIC, "C");
    qdl_setlocale(LC_MONETARY, "C");
    qdl_set_untranslated_bools();
}

void FileLocale::leave()
{
    qdl_setlocale(LC_MONETARY, monetary.c_str());
    qdl_setlocale(LC_NUMERIC, numeric.c_str());
}

void xml_count_progress(XmlParseContext *ctxt)
{
    if (++ctxt->uncounted < 10000 || !ctxt->io || !ctxt->locale)
        return;
    ctxt->locale->leave();
    // The count starts again at 0, so the next report comes after another 10000 elements.
    count_io_progress_update(ctxt->io, std::exchange(ctxt->uncounted, 0));
    ctxt->locale->enter();
}
