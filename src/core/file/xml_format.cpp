/*
 * Recognises, opens and saves workbooks as XML text, gzipped or plain. Input goes through
 * FileText, which unpacks it where needed. Probing feeds small pieces to a SAX parser until the
 * root element is known; opening builds an XmlDocument, checks that its cells would fit into
 * memory, and only then fills the view's workbook. Saving makes a tree, turns it into blocks of
 * text and sends these to the output, directly or through a GzipWriter.
 */
#include "core/file/xml_format.h"

#include "base/memory.h"
#include "base/text.h"
#include "core/file/gzip.h"
#include "core/file/xml_cell.h"
#include "core/file/xml_style.h"
#include "core/file/xml_workbook.h"
#include "core/formula/recalc.h"
#include "core/prefs/prefs.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <cstring>

using OwnedDocument = Owned<xmlDoc, xmlFreeDoc>;

// Opener and saver are made with this id, and quadrel_xml_read_workbook looks the saver up by it,
// so all three must agree.
static constexpr char FORMAT_ID[] = "Quadrel_XmlIO:qdrl_xml";

void xml_init()
{
    const Ref opener(
        qdl_file_opener_new(FORMAT_ID, _("Quadrel XML (*.quadrel)"), quadrel_xml_probe, quadrel_xml_read_workbook));
    qdl_file_opener_register(opener.get(), 50);
    const Ref saver(qdl_file_saver_new(FORMAT_ID, "quadrel", _("Quadrel XML (*.quadrel)"), FILE_FL_AUTO,
                                       quadrel_xml_write_workbook));
    qdl_file_saver_register_as_default(saver.get(), 30);
}

// Empty for a null name or one without a dot. "book.xml.gz" gives "gz", which is why
// has_native_name tests that longer ending itself.
static std::string extension_of(const char *name)
{
    const char *dot = name ? strrchr(name, '.') : nullptr;
    return dot ? dot + 1 : "";
}

// ---- Input

namespace
{
// The text of a file, compressed or not, in pieces.
class FileText {
public:
    // Two bytes decide whether the text is gzipped; the second seek brings them back, as either
    // way of reading must begin at byte 0. The function given to `gzip` holds `this`, so a
    // FileText must stay where it was made.
    FileText(GsfInput *input, size_t part_size) : input(input), part_size(part_size)
    {
        gsf_input_seek(input, 0, G_SEEK_SET);
        const bool is_compressed = raw_part(2) == "\x1f\x8b";
        gsf_input_seek(input, 0, G_SEEK_SET);
        if (is_compressed)
            gzip.emplace([this] { return raw_part(this->part_size); });
    }

    std::string_view next() { return gzip ? gzip->next() : raw_part(part_size); }
    bool is_damaged() const { return gzip && gzip->is_damaged(); }

private:
    // Asks for no more than is left, as gsf_input_read gives null rather than a short piece. An
    // empty view means the end or a failed read. The bytes last only until the input's next read,
    // so a piece must be used or copied before that.
    std::string_view raw_part(size_t most)
    {
        const size_t size = std::min(most, size_t(gsf_input_remaining(input)));
        const guint8 *data = size ? gsf_input_read(input, size, nullptr) : nullptr;
        return data ? std::string_view(reinterpret_cast<const char *>(data), size) : std::string_view();
    }

    GsfInput *input;
    size_t part_size;
    std::optional<GzipReader> gzip;
};
} // namespace

// Matched up to the closing "?>", so a declaration that goes on to name an encoding is not taken
// for it. with_encoding cuts off exactly this length.
constexpr std::string_view UNENCODED = "<?xml version=\"1.0\"?>";

// The oldest files don't name their encoding. They hold the bytes of the locale's, or of UTF-8, partly as numbers.
static std::string with_bytes_of_references(std::string_view text)
{
    std::string result;
    for (size_t i = 0; i < text.size();) {
        size_t end = i + 2;
        unsigned number = 0;
        if (text[i] == '&' && text.substr(i, 2) == "&#")
            for (; end < text.size() && g_ascii_isdigit(text[end]) && number < 1000; ++end)
                number = number * 10 + unsigned(text[end] - '0');
        // Only 128 to 255 are taken for bytes: "&#195;&#169;" becomes C3 A9, which is "é" in
        // UTF-8. "&#38;" stays a reference, since a bare "&" would break the markup, and so does
        // "&#8364;", which is no single byte.
        if (number >= 128 && number <= 255 && end < text.size() && text[end] == ';') {
            result += char(number);
            i = end + 1;
        } else {
            result += text[i++];
        }
    }
    return result;
}

// The whole text, which begins with UNENCODED, in UTF-8 and saying so.
static std::string with_encoding(const std::string &all)
{
    std::string text = with_bytes_of_references(std::string_view(all).substr(UNENCODED.size()));
    const char *from = "pseudo-UTF-8";
    if (!g_get_charset(nullptr)) {
        from = "locale";
        const OwnedText converted(g_locale_to_utf8(text.data(), gssize(text.size()), nullptr, nullptr, nullptr));
        if (!converted) {
            g_warning("Failed to convert xml document with no encoding from locale to UTF-8.");
            return all;
        }
        text = converted.get();
    }
    g_warning("Converted xml document with no encoding from %s to UTF-8.", from);
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>" + text;
}

// ---- Recognising a file

static bool has_native_name(const char *name)
{
    if (!name)
        return false;
    const std::string extension = extension_of(name);
    const size_t length = strlen(name);
    // ".xml.gz" has 7 characters; with a shorter name the comparison would begin before the name
    // does.
    return (length > 6 && g_ascii_strcasecmp(name + length - 7, ".xml.gz") == 0) ||
           qdl_ascii_strcase_equal(extension, "quadrel") || qdl_ascii_strcase_equal(extension, "xml");
}

namespace
{
enum RootKind { ROOT_NOT_MET, ROOT_OTHER, ROOT_WORKBOOK };
} // namespace

// libxml2 calls this for errors, with the `root` of has_native_root as the first argument. An
// error before the root element settles that the file is not native; a later one changes nothing,
// as a decision once made stays.
static void reject(void *root, const char *, ...)
{
    if (*static_cast<RootKind *>(root) == ROOT_NOT_MET)
        *static_cast<RootKind *>(root) = ROOT_OTHER;
}

static xmlSAXHandler probing_handler()
{
    xmlSAXHandler handler = {};
    // The first element to start is the root. This SAX1 callback gets the name with its prefix, so
    // "x:Workbook" is accepted as well as "Workbook".
    handler.startElement = [](void *root, const xmlChar *name, const xmlChar **) {
        if (*static_cast<RootKind *>(root) == ROOT_NOT_MET)
            *static_cast<RootKind *>(root) =
                std::string_view(reinterpret_cast<const char *>(name)).ends_with("Workbook") ? ROOT_WORKBOOK
                                                                                             : ROOT_OTHER;
    };
    handler.error = handler.fatalError = reject;
    return handler;
}

// The root element alone decides, so that only the beginning of the file is read.
static bool has_native_root(GsfInput *input)
{
    FileText text(input, 512);
    xmlSAXHandler handler = probing_handler();
    RootKind root = ROOT_NOT_MET;
    const Owned<xmlParserCtxt, xmlFreeParserCtxt> parser(xmlCreatePushParserCtxt(&handler, &root, nullptr, 0, nullptr));
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NONET);
    std::string_view part = text.next();
    if (part.starts_with(UNENCODED)) // any byte is one of its characters
        xmlSwitchEncoding(parser.get(), XML_CHAR_ENCODING_8859_1);
    // Stops at the first decision. A text that ends before any element leaves ROOT_NOT_MET, which
    // counts as not native.
    for (; root == ROOT_NOT_MET && !part.empty(); part = text.next())
        xmlParseChunk(parser.get(), part.data(), int(part.size()), 0);
    return root == ROOT_WORKBOOK;
}

bool quadrel_xml_probe(QdlFileOpener *, GsfInput *input, ProbeLevel pl)
{
    const bool by_name = has_native_name(gsf_input_name(input));
    if (pl == FILE_PROBE_FILE_NAME)
        return by_name;
    return has_native_root(input) || (by_name && gsf_input_size(input) == 0); // nobody takes that for an empty text
}

// ---- Opening

static XmlDocument read_document(IOContext *ioc, GsfInput *input, bool *is_damaged)
{
    io_progress_message(ioc, _("Reading file..."));
    io_progress_range_push(ioc, 0, 0.5);
    // Kilobytes, capped, so that the size of a huge file still fits into an int: 3 MB gives 3072.
    // Total and position both count the input's raw bytes, compressed or not.
    const auto kilobytes = [](gsf_off_t size) { return int(std::min(size / 1024, gsf_off_t(G_MAXINT))); };
    value_io_progress_set(ioc, kilobytes(gsf_input_size(input)), 128);

    FileText text(input, 64 * 1024);
    std::string all; // of a file without an encoding, which must be seen as a whole
    bool is_first = true;
    XmlDocument document = xml_document_read(
        [&] {
            std::string_view part = text.next();
            // Such a text is handed over in one piece, because a reference or a character could
            // lie across the border of two. The next call finds `text` used up and returns the
            // empty piece that ends the reading. `all` stands outside this function because the
            // returned view points into it.
            if (std::exchange(is_first, false) && part.starts_with(UNENCODED)) {
                for (; !part.empty(); part = text.next())
                    all += part;
                all = with_encoding(all);
                return std::string_view(all);
            }
            value_io_progress_update(ioc, kilobytes(gsf_input_tell(input)));
            return part;
        },
        xml_workbook_version);
    io_progress_unset(ioc);
    io_progress_range_pop(ioc);
    *is_damaged = text.is_damaged();
    return document;
}

constexpr size_t FEW_CELLS = 100'000, CELL_BYTES = 200; // a cell with its value and its place in the sheet, roughly

void quadrel_xml_read_workbook(QdlFileOpener *, const char *, IOContext *ioc, WorkbookView *wbv, GsfInput *input)
{
    g_return_if_fail(input != nullptr);
    if (gsf_input_size(input) == 0) {
        qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), _("The file is empty."));
        return;
    }
    bool is_damaged;
    const XmlDocument document = read_document(ioc, input, &is_damaged);
    if (!document.tree) {
        const char *problem = document.is_known ? _("The file is damaged and can't be opened.")
                                                : _("The file is not a Quadrel Workbook file");
        OwnedError reason = document.error.empty() ? nullptr : error_info_new_str(document.error.c_str());
        quadrel_io_error_info_set(ioc, error_info_new_str_with_details(problem, std::move(reason)));
        return;
    }
    if (is_damaged)
        qdl_io_warning(ioc, "%s", _("The file is damaged: some of its contents may be wrong."));
    for (const std::string &warning : document.warnings)
        qdl_io_warning(ioc, "%s", warning.c_str());

    // Counts the cells of all sheets together. Up to 100,000 pass unasked; a million need 200 MB.
    const auto fit = [&](auto &&count_of) {
        size_t count = 0;
        for (const auto &[element, cells] : document.cells)
            count += count_of(cells);
        return count <= FEW_CELLS || memory_suffices(count * CELL_BYTES);
    };
    // The file is refused only when both counts are too large; the second is made only if the
    // first doesn't fit.
    if (!fit(std::mem_fn(&CellRecords::size)) && !fit(xml_count_unfilled)) {
        qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), _("There is not enough memory to open the file."));
        return;
    }

    xmlNode *root = xmlDocGetRootElement(document.tree.get());
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.tree.get(), root->ns, wbv));
    std::optional<FileLocale> locale(std::in_place);
    ctxt->read = &document;
    ctxt->io = ioc;
    ctxt->locale = &*locale;
    ctxt->file_version = xml_workbook_version(root);
    xml_workbook_read(ctxt.get(), root);
    // The context only points to the locale, so its pointer is cleared as well. Recalculation and
    // all that follows run without this locale.
    locale.reset();
    ctxt->locale = nullptr;
    if (!ctxt->sheets_with_stored_looks.empty())
        workbook_recalc(ctxt->workbook);
    std::ranges::for_each(ctxt->sheets_with_stored_looks, forget_stored_looks);
    if (ctxt->workbook->sheets.empty())
        qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), _("The file has no sheets."));
    // What was read of a damaged file must not replace it unasked: it may be the only copy.
    if (!is_damaged)
        workbook_set_saveinfo(ctxt->workbook, FILE_FL_AUTO, qdl_file_saver_for_id(FORMAT_ID));
}

// ---- Saving

static bool is_saved_plain(GsfOutput *output)
{
    // Both must hold: at level 0 "book.xml" is written plain, but "book.quadrel" is still gzipped.
    return qdl_app_prefs->xml_compression_level == 0 &&
           qdl_ascii_strcase_equal(extension_of(gsf_output_name(output)), "xml");
}

void quadrel_xml_write_workbook(QdlFileSaver *, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output)
{
    g_return_if_fail(wbv != nullptr);
    g_return_if_fail(GSF_IS_OUTPUT(output));
    const FileLocale locale;
    const OwnedDocument document(xmlNewDoc(reinterpret_cast<const xmlChar *>("1.0")));
    const OwnedXmlContext ctxt(xml_parse_ctx_new(document.get(), nullptr, const_cast<WorkbookView *>(wbv)));
    ctxt->io = ioc;
    const char *name = gsf_output_name(output);
    xmlNode *root = xml_workbook_write(ctxt.get(), name ? ov_shell_arg_to_uri(name) : std::nullopt);
    // From here the document owns the tree. It must stand until the text is written, as `contents`
    // is keyed by its nodes.
    xmlDocSetRootElement(document.get(), root);

    bool written = true;
    const auto write = [&](std::string_view data) {
        // After one failed write nothing more is sent, and the flag stays false until it is
        // reported at the end.
        written = written && gsf_output_write(output, data.size(), reinterpret_cast<const guint8 *>(data.data()));
    };
    XmlText text;
    if (is_saved_plain(output)) {
        text.target = write;
        xml_document_write(text, root, ctxt->contents);
        write(text.text);
    } else {
        GzipWriter gzip(write);
        text.target = [&](std::string block) { gzip.write(std::move(block)); };
        xml_document_write(text, root, ctxt->contents);
        // What didn't fill a block is still in `text` and has to go out before finish ends the
        // stream. `written` is tested only after that.
        gzip.write(std::move(text.text));
        gzip.finish();
    }
    if (!written)
        qdl_cmd_context_error_export(QDL_CMD_CONTEXT(ioc), "Error saving XML");
}
