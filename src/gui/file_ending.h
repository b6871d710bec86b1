// The ending of a name under which something is saved.
//
// A name is proposed with its ending, of which the chooser marks the first part. The ending follows the type that is chosen.

#pragma once

#include <string>
#include <vector>

struct FileEndings {
    std::vector<std::string> of_types; // in the order of the choice; without the dot, empty where a type has none
    std::vector<std::string> others; // that files of these types may have as well, such as "jpeg" beside "jpg"; or none
};

bool file_ends_as(const std::string &name, const std::string &ending);
// Whether a name or an address ends as names of files do: "Report 24.12" doesn't, nor does "Dr. Lee".
bool file_has_ending(const std::string &name);
bool file_is_of_type(const FileEndings &endings, const std::string &name, int type);
// The ending that a person types chooses among the types; another one leaves what is chosen, and so does one that it may have.
int file_type_of_name(const FileEndings &endings, const std::string &name, int chosen);
std::string file_name_of_type(const FileEndings &endings, const std::string &name, int type);
// Who types an ending over the marked part gets a second one behind it, as in "april.csv.quadrel": the first one is meant.
std::string file_name_as_typed(const FileEndings &endings, const std::string &name);
