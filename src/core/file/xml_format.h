// The native file format: opening, saving, and the form in which cells travel through the clipboard.
//
// A file is one XML document, compressed with gzip unless its name ends in ".xml" and the preferences say otherwise.

#pragma once

#include "core/file/file_format.h"

struct CellRegion;

void xml_init(); // registers the opener and the saver

bool quadrel_xml_probe(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl);
// Into the view's workbook, which has no sheet yet. What went wrong is in the context.
void quadrel_xml_read_workbook(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input);
void quadrel_xml_write_workbook(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output);

// One UTF-8 text; none when it failed.
std::optional<std::string> xml_cellregion_write(QdlCmdContext *cc, const CellRegion *cr);
CellRegion *xml_cellregion_read(QdlCmdContext *cc, Sheet *sheet, std::string_view buffer); // or null
