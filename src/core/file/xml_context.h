// What the readers and writers of one native document share.
//
// Formulas stand in a file in one fixed syntax, whatever the user's locale.

#pragma once

#include "core/file/xml_document.h"
#include "core/formula/expr.h"
#include "core/formula/print.h"
#include "core/io/io_context.h"
#include "core/style/style.h"
#include "core/workbook/workbook_view.h"

// While this lives, numbers, amounts and booleans are read and written as in the "C" locale.
class FileLocale {
public:
    FileLocale() { enter(); }
    ~FileLocale() { leave(); }
    FileLocale(const FileLocale &) = delete;

    void enter();
    void leave();

private:
    std::string numeric, monetary; // the user's
};

struct XmlParseContext {
    xmlDoc *document = nullptr;     // not owned
    xmlNs *name_space = nullptr;    // null until the writer makes it, and in the clipboard's form
    Sheet *current_sheet = nullptr; // being read or written
    Sheet *style_sheet = nullptr;   // from whose A1 the expressions in styles are seen
    Workbook *workbook = nullptr;
    WorkbookView *workbook_view = nullptr;
    IOContext *io = nullptr; // null: nobody listens

    int file_version = 8;
    QdlExprConventions *conventions = nullptr; // owned

    // Reading
    const XmlDocument *read = nullptr;                   // with its cells
    std::unordered_map<int, OwnedStyle> numbered_styles; // of the sheet, in versions 0 and 1
    std::vector<OwnedExpr> shared_expr_list;             // the expression number 1 first
    FileLocale *locale = nullptr;                        // not owned
    int64_t array_cells_left = 0;                        // that array formulas of the sheet may still make
    int uncounted = 0;                                   // work done since progress was shown
    int unread_formulas = 0;                             // that were kept as texts
    std::string first_unread;                            // with its place
    std::vector<Sheet *> sheets_with_stored_looks;       // from before results found out theirs by themselves

    // Writing
    std::unordered_map<const QdlExpr *, int> shared_expr_ids; // 0 until the first cell that holds it is written
    int last_shared_expr_id = 0;
    XmlContents contents;
};

XmlParseContext *xml_parse_ctx_new(xmlDoc *document, xmlNs *name_space, WorkbookView *wbv); // no view: null
void xml_parse_ctx_destroy(XmlParseContext *ctxt);
using OwnedXmlContext = Owned<XmlParseContext, xml_parse_ctx_destroy>;

// A new element in the file's namespace, the last child of `parent`, which may be null. `content` may be null.
xmlNode *xml_element_new(const XmlParseContext *ctxt, xmlNode *parent, const char *name, const char *content = nullptr);

// Each child element. Nothing that the function does may remove it.
template <class Function>
void xml_each_child(const xmlNode *parent, Function &&function)
{
    for (xmlNode *child = parent ? parent->children : nullptr; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE)
            function(child);
}
bool xml_is_element(const xmlNode *node, const char *name);

// One more element of a document was read. Windows that repaint meanwhile do so in the user's locale.
void xml_count_progress(XmlParseContext *ctxt);
