// Workbooks for tests: made from a few lines of text, read as a person reads them, and compared as a whole.

#pragma once

#include "support/recording_control.h"

#include <string>

// Starts the core, once in a process. It is shut down when the tests have run, and what it then leaks fails them.
void core_start();
void core_stop();

// A workbook in a view with a recording control.
//
//     TestBook book("1 | 2 | =A1+B1");             one line a row, cells parted by "|"
//     TestBook book("[Data]\n1\n[Sum]\n=Data!A1"); sheets with names
struct TestBook {
    explicit TestBook(const char *text = "");
    ~TestBook();
    TestBook(const TestBook &) = delete;

    Sheet *sheet(const char *name = nullptr) const; // the first one without a name
    Cell *cell(const char *place) const;            // "B2" or "Data!B2"; null when there is none

    void type(const char *place, const char *text); // as a person does: an undoable command
    std::string value(const char *place) const;     // the text of the value, "" for a missing cell
    std::string entered(const char *place) const;   // what the edit line shows
    void keep_in(const std::string &file);          // as if that had been saved just now; it exists

    Workbook *wb;
    WorkbookView *wbv;
    RecordingControl *wbc;
};

// All that a person could tell apart in a workbook, as text: one line for each fact, in a fixed order.
std::string snapshot(const Workbook *wb);
