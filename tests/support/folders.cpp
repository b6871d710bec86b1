/*
 * Joins names to two folders that are fixed at compile time.
 */
#include "support/folders.h"

std::string source_path(const std::string &name)
{
    return SOURCE_DIR "/" + name;
}

std::string build_path(const std::string &name)
{
    return BUILD_DIR "/" + name;
}
