// The native file format: opening, saving, and the form in which cells travel through the clipboard.

#pragma once

#include "core/io/file_format.h"

struct CellRegion;

void xml_init(); // registers the opener and the saver

void quadrel_xml_read_workbook(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input);
void quadrel_xml_write_workbook(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output);

// One UTF-8 text; none when it failed.
std::optional<std::string> xml_cellregion_write(QdlCmdContext *cc, const CellRegion *cr);
CellRegion *xml_cellregion_read(QdlCmdContext *cc, Sheet *sheet, std::string_view buffer); // or null
