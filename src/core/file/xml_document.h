// XML documents of the native format, without a tree of their cells and styles: a million `Cell` elements would take a
// gigabyte.
//
// Reading gives a tree in which the elements `Cells` and `Styles` of sheets are empty or nearly so; what stood in them
// is kept in short records. Writing takes a tree in which the contents of some elements are left to functions, which
// write them as text.

#pragma once

#include "base/own.h"
#include "core/value/position.h"

#include <libxml/tree.h>

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// ---- Reading

// A `Cell` as it stands in the file: only its position was checked.
struct CellElement {
    int col = -1, row = -1;
    int value_type = 0; // these four: 0 where there is none
    int expr_id = 0;
    int rows = 0, cols = 0;       // of the array formula of which it is the corner
    const char *format = nullptr; // these: null where there is none; valid while the cell is looked at
    const char *content = nullptr;
    const xmlNode *element = nullptr; // with its children, from older files
};

// The children of one `Cells`, in their order.
class CellRecords {
public:
    void add(const CellElement &cell);
    size_t size() const { return records.size(); }

    template <class Function>
    void each(Function &&function) const;

private:
    struct Record {
        uint16_t row;
        uint8_t col, value_type;
        bool has_content, has_format, has_rest;
    };
    struct Rest {
        int expr_id, rows, cols;
        const xmlNode *element;
    };
    std::vector<Record> records;
    std::vector<Rest> rests;
    std::string texts; // formats and contents, one after the other, each with a zero byte behind it
};

// A `StyleRegion`. Regions of like styles have one element `Style` together, which stays in the tree.
struct StyleRegionElement {
    Range range;
    const xmlNode *style;
};

struct XmlDocument {
    Owned<xmlDoc, xmlFreeDoc> tree;                         // null when the text isn't a whole document
    std::unordered_map<const xmlNode *, CellRecords> cells; // by their `Cells`
    std::unordered_map<const xmlNode *, std::vector<StyleRegionElement>> styles; // by their `Styles`
    bool is_known = false;                                                       // the root was one that was looked for
    std::vector<std::string> warnings;
    std::string error; // why there is no tree
};

constexpr int XML_VERSION_UNKNOWN = -1; // no such document
// `next_part` gives the text piece by piece, and an empty one at its end. `version_of` tells the format's version from
// the root element. Documents with a document type are refused: nothing that expands or leads elsewhere is read.
XmlDocument xml_document_read(const std::function<std::string_view()> &next_part,
                              const std::function<int(xmlNode *root)> &version_of);

// ---- Writing

// Text that is handed on whenever a block is full; without a target all of it stays in `text`.
struct XmlText {
    std::string text;
    std::function<void(std::string)> target;

    void pass_on_full();
};

// Writes the contents of an element: whole lines, which begin with `indent`.
using XmlContentsWriter = std::function<void(XmlText &out, const std::string &indent)>;

// Characters that XML can't hold are left out.
void xml_append_escaped(std::string &out, std::string_view text, bool in_attribute);
using XmlContents = std::unordered_map<const xmlNode *, XmlContentsWriter>; // by the elements that have no tree
void xml_document_write(XmlText &out, const xmlNode *root, const XmlContents &contents);
// An element as lines that begin with `indent`.
void xml_element_write(XmlText &out, const xmlNode *element, const std::string &indent,
                       const XmlContents &contents = {});

// ---- Only the templates follow

template <class Function>
void CellRecords::each(Function &&function) const
{
    const char *text = texts.c_str();
    auto rest = rests.begin();
    const auto next_text = [&text] { return std::exchange(text, text + std::char_traits<char>::length(text) + 1); };
    for (const Record &record : records) {
        CellElement cell;
        cell.col = record.col;
        cell.row = record.row;
        cell.value_type = record.value_type;
        if (record.has_format)
            cell.format = next_text();
        if (record.has_content)
            cell.content = next_text();
        if (record.has_rest) {
            cell.expr_id = rest->expr_id;
            cell.rows = rest->rows;
            cell.cols = rest->cols;
            cell.element = rest->element;
            ++rest;
        }
        function(cell);
    }
}
