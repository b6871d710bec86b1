// Text in the format of gzip: written on all cores, and read with its checksum.

#pragma once

#include <zlib.h>

#include <deque>
#include <functional>
#include <future>
#include <string>
#include <string_view>

// The text comes in blocks. Each is compressed by itself, on a thread of its own, and continues the window of the one
// before it, so that they make one ordinary gzip member together.
class GzipWriter {
public:
    using Target = std::function<void(std::string_view)>; // called in order, on the caller's thread

    explicit GzipWriter(Target target);
    void write(std::string block);
    void finish();

private:
    struct Compressed {
        std::string data;
        unsigned long checksum;
        size_t size; // of the text
    };
    static Compressed compress(const std::string &block, const std::string &window);
    void take_first();

    Target target;
    std::string window; // the end of the last block
    std::deque<std::future<Compressed>> under_way;
    unsigned long checksum = 0;
    size_t size = 0;
};

class GzipReader {
public:
    // `source` gives the compressed text piece by piece, and an empty one at its end.
    explicit GzipReader(std::function<std::string_view()> source);
    ~GzipReader() { inflateEnd(&stream); }
    GzipReader(const GzipReader &) = delete;

    std::string_view next();                    // valid until the next call; empty at the end
    bool is_damaged() const { return damaged; } // known at the end: a part is missing or not what it was

private:
    std::function<std::string_view()> source;
    z_stream stream = {};
    std::string text;
    bool at_end = false, damaged = false;
};
