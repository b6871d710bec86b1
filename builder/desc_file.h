// Description files: the text form of a description.
//
// A file is read by lines. The TABs at the start of a line are its depth; lines of depth 0 open and close sections, and
// whatever stands outside them is a remark. Each section is looked for in the whole file, so they may come in any order
// and more than once.
//
//     Begin tables
//         Books:b                          a table with its alias
//             Title:String                 a field with its type
//                 description=Its name
//     End
//
// Whatever was read is written back with the same meaning, in one fixed order: also remarks, and lines that nobody here
// understands.

#pragma once

#include "builder/model.h"

enum DescRead { DESC_READ, DESC_UNREADABLE, DESC_OTHER_FILE }; // the last: something that is no description

// Adds what the file holds to an empty description; nothing when it can't be read. `reports` gets a line for each that was
// not understood.
DescRead read_desc(const char *path, file_s &file, std::string &reports);
void read_desc_text(std::string text, file_s &file, std::string &reports);

std::string write_desc(const file_s &file);

// False when not every byte reached the file. A file that was there is replaced only by a whole one.
bool save_desc(const char *path, const file_s &file, GError **err = nullptr);
