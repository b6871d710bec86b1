/*
 * Compresses a text into one gzip member on several threads, and unpacks such a member piece by
 * piece. The writer queues a future for each block and hands the results to the target oldest
 * first, as stream and checksum both depend on the order. `finish` has to follow the last `write`,
 * or the member lacks its end. The reader pulls input from its source as it runs out.
 */
#include "core/file/gzip.h"

#include <algorithm>
#include <thread>
#include <utility>

constexpr int LEVEL = 5; // a little larger than with 9, in a fifth of the time
constexpr size_t WINDOW = 32 * 1024;

// The header goes out at once. The parameter has been moved from by then, hence `this->target`.
GzipWriter::GzipWriter(Target target) : target(std::move(target))
{
    // No name, no time: equal workbooks make equal files.
    this->target(std::string_view("\x1f\x8b\x08\0\0\0\0\0\0\x03", 10));
}

GzipWriter::Compressed GzipWriter::compress(const std::string &block, const std::string &window)
{
    const auto *text = reinterpret_cast<const Bytef *>(block.data());
    z_stream stream = {};
    // Negative window bits give bare deflate data: header and trailer are written once for the
    // whole member, not for each block.
    if (deflateInit2(&stream, LEVEL, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    if (!window.empty())
        deflateSetDictionary(&stream, reinterpret_cast<const Bytef *>(window.data()), uInt(window.size()));
    std::string data(deflateBound(&stream, block.size()) + 16, '\0');
    stream.next_in = const_cast<Bytef *>(text);
    stream.avail_in = uInt(block.size());
    stream.next_out = reinterpret_cast<Bytef *>(data.data());
    stream.avail_out = uInt(data.size());
    deflate(&stream, Z_SYNC_FLUSH); // ends at a whole byte, where the next block goes on
    data.resize(stream.total_out);
    deflateEnd(&stream);
    return {std::move(data), crc32_z(0, text, block.size()), block.size()};
}

void GzipWriter::take_first()
{
    const Compressed block = under_way.front().get();
    under_way.pop_front();
    target(block.data);
    // Combining needs the length of the later block, and the blocks in their order.
    checksum = crc32_combine(checksum, block.checksum, z_off_t(block.size));
    size += block.size;
}

void GzipWriter::write(std::string block)
{
    if (block.empty())
        return;
    static const size_t at_once = std::max(1u, std::thread::hardware_concurrency());
    // Waiting for the oldest block here bounds how many are held in memory.
    if (under_way.size() >= at_once)
        take_first();
    // Must precede the move of `block`. Of 100000 bytes, those from 67232 on are kept; a block
    // under 32 KB is kept whole.
    std::string last_window = std::exchange(window, block.substr(block.size() - std::min(block.size(), WINDOW)));
    under_way.push_back(std::async(
        std::launch::async | std::launch::deferred, // here and later, where the system gives no thread
        [](const std::string &text, const std::string &before) { return compress(text, before); }, std::move(block),
        std::move(last_window)));
}

void GzipWriter::finish()
{
    while (!under_way.empty())
        take_first();
    std::string end("\x03\0", 2); // an empty last block
    // Lowest byte first: a size of 300 gives 2c 01 00 00. Sizes count modulo 2^32.
    for (const unsigned long number : {checksum, (unsigned long)(size)})
        for (int shift = 0; shift < 32; shift += 8)
            end += char(number >> shift & 0xff);
    target(end);
}

GzipReader::GzipReader(std::function<std::string_view()> source) : source(std::move(source)), text(256 * 1024, '\0')
{
    if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK)
        throw std::bad_alloc();
}

std::string_view GzipReader::next()
{
    stream.next_out = reinterpret_cast<Bytef *>(text.data());
    stream.avail_out = uInt(text.size());
    while (!at_end && stream.avail_out > 0) {
        if (stream.avail_in == 0) {
            const std::string_view part = source();
            // zlib reads from the source's own memory, so a piece must stay valid until the next
            // one is asked for.
            stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(part.data()));
            stream.avail_in = uInt(part.size());
        }
        const bool is_all = stream.avail_in == 0;
        const int result = is_all ? Z_BUF_ERROR : inflate(&stream, Z_NO_FLUSH);
        if (result == Z_OK)
            continue;
        // What follows the end isn't looked at: some programs fill a file up with zeros.
        at_end = true;
        damaged = result != Z_STREAM_END;
    }
    return {text.data(), text.size() - stream.avail_out};
}
