// Sheets that a command makes or deletes. They leave the workbook with the one, its undo or its redo, and the very same ones
// come back with the other: later commands refer to them, to their cells and to their objects.
//
//     KeptSheets made;                        KeptSheets deleted;
//     redo: if (!made.bring_back())           redo: if (deleted.get().empty())
//               made.add(...);                          deleted.add(...);
//                                                   deleted.take_away();
//     undo: made.take_away();                 undo: deleted.bring_back();
//
// Meanwhile such a sheet is none for anybody else (IS_SHEET), and references to it are #REF!. It is deleted for good when the
// command is forgotten.

#pragma once

#include "core/sheet/sheet.h"

#include <memory>
#include <unordered_map>

constexpr guint32 SHEET_AWAY = SHEET_SIGNATURE + 1;
inline bool sheet_is_away(const Sheet *sheet) // and may come back
{
    return sheet && sheet->signature == SHEET_AWAY;
}

class KeptSheets {
public:
    KeptSheets();
    ~KeptSheets();

    void add(Sheet *sheet) { sheets.push_back(sheet); }
    const std::vector<Sheet *> &get() const { return sheets; }
    void take_away();
    bool bring_back();     // false: there are none
    size_t weight() const; // of those that are away: their cells, and the pieces of their styles

private:
    class Away;
    std::vector<Sheet *> sheets;
    std::unordered_map<const Sheet *, uint64_t> changes; // under which references to each are given back, every time
    std::vector<std::unique_ptr<Away>> away;             // the last comes back first
};
