// Pages and what belongs to them, as files.

#pragma once

#include <optional>
#include <string>

// What an address names: all behind its scheme, such as "file:", or the whole of it.
std::string page_path(const std::string &url);

struct PagePlace {
    std::string file;
    std::string part; // the name of a place in the page; empty for its start
};

// Finds the file that a path names: from the working directory, else from the folder of the page that names it. A "#"
// that is not in the file's name begins the part. A path that names no file comes back as it is.
PagePlace page_find(const std::string &path, const std::string &from_page);

// The page's text in UTF-8, whatever it was written in. None when the file can't be read.
std::optional<std::string> page_read(const std::string &file);
