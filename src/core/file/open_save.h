// Opening, saving and sending workbooks. A file is replaced only when its successor is whole.

#pragma once

#include "core/file/file_format.h"

// Null when nothing could be read; the context knows why. `fmt` null: found by asking the openers.
WorkbookView *wb_view_new_from_uri(const char *uri, QdlFileOpener *fmt, IOContext *ioc, const char *enc);
WorkbookView *wb_view_new_from_input(GsfInput *input, QdlFileOpener *fmt, IOContext *ioc, const char *enc);

// True when it succeeded; otherwise the person was told.
bool wb_view_save_as(WorkbookView *wbv, QdlFileSaver *fs, const char *uri, QdlCmdContext *cc);
bool wb_view_save(WorkbookView *wbv, QdlCmdContext *cc);
bool wb_view_sendto(WorkbookView *wbv, QdlCmdContext *cc);
