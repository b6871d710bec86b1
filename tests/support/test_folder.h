// A folder of its own for one test. It goes with all that is in it.

#pragma once

#include "core/base/own.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

class TestFolder {
public:
    TestFolder() : path(OwnedText(g_dir_make_tmp("quadrel-test-XXXXXX", nullptr)).get()) {}
    TestFolder(const TestFolder &) = delete;
    ~TestFolder() { std::filesystem::remove_all(path); }

    std::string file(const std::string &name) const { return path + "/" + name; }
    std::string write(const std::string &name, const std::string &content) const
    {
        std::ofstream(file(name), std::ios::binary) << content;
        return file(name);
    }
    std::string read(const std::string &name) const
    {
        std::ifstream stream(file(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    const std::string path;
};
