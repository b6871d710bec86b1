/*
 * Feeds a reader with damaged copies of seeds until time is up or an expectation fails. Before the
 * reader sees an input it is written to a file, which is removed only after a run without failure.
 * A file named in the environment replaces the whole run.
 */
#include "support/fuzz.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <iterator>
#include <random>
#include <unistd.h>

static constexpr int seconds_until_hang = 20;

// A copy of one seed with up to eight changes. Most changes copy a piece of some seed, so that the words of the format
// turn up in wrong places; the others damage single bytes.
static std::string damaged(const std::vector<std::string> &seeds, std::mt19937_64 &random)
{
    // Gives 0 for an empty range instead of dividing by zero. There must still be at least one
    // seed.
    const auto below = [&](size_t end) { return end ? size_t(random() % end) : 0; };
    std::string text = seeds[below(seeds.size())];
    for (size_t changes = 1 + below(8); changes; --changes) {
        // The end itself is a possible place; std::string would throw only beyond it.
        const size_t place = below(text.size() + 1);
        // Two times in three a short piece, otherwise up to the whole text. Lengths that reach
        // past the end are cut by std::string.
        const size_t length = below(3) ? below(16) : below(text.size() + 1);
        const std::string &other = seeds[below(seeds.size())];
        const size_t from = below(other.size() + 1);
        switch (below(6)) {
        case 0:
            text.erase(place, length);
            break;
        case 1:
            text.insert(place, other, from, length);
            break;
        case 2:
            text.replace(place, length, other, from, length);
            break;
        case 3: { // whole lines move about
            // Without a line break before it, npos + 1 wraps to 0, the start of the text.
            const size_t begin = other.rfind('\n', from) + 1;
            const size_t line = text.rfind('\n', place) + 1;
            text.insert(std::min(line, text.size()), other, begin, other.find('\n', begin) - begin + 1);
            break;
        }
        case 4:
            if (place < text.size())
                text[place] = char(random());
            break;
        case 5: // numbers grow, texts get long
            text.insert(place, 1 + below(64), place < text.size() ? text[place] : '9');
            break;
        }
    }
    return text;
}

void fuzz(const std::vector<std::string> &seeds, const std::function<void(const std::string &)> &read)
{
    // No alarm is set here, so a hang can be studied at leisure.
    if (const char *file = getenv("QUADREL_FUZZ_INPUT")) {
        std::ifstream stream(file, std::ios::binary);
        ASSERT_TRUE(stream) << file;
        read(std::string(std::istreambuf_iterator<char>(stream), {}));
        return;
    }

    const auto *test = testing::UnitTest::GetInstance()->current_test_info();
    const std::string name = testing::TempDir() + "fuzz-" + test->test_suite_name() + "-" + test->name();
    const int file = open(name.c_str(), O_WRONLY | O_CREAT, 0644);
    ASSERT_GE(file, 0) << name;
    printf("When this fails, its last input is in %s\n", name.c_str());
    // Text still in the buffer would be lost if a signal ended the program.
    fflush(stdout);

    const char *wanted = getenv("QUADREL_FUZZ_SECONDS");
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(wanted ? atof(wanted) : 3);
    // The seed is fixed; the clock only decides how many inputs are reached.
    std::mt19937_64 random(1);
    int count = 0;
    while (std::chrono::steady_clock::now() < end && !testing::Test::HasFailure()) {
        const std::string input = damaged(seeds, random);
        // Written ahead, so that it is there whatever ends the program.
        ASSERT_TRUE(pwrite(file, input.data(), input.size(), 0) == ssize_t(input.size()) &&
                    ftruncate(file, off_t(input.size())) == 0);
        // Each call replaces the alarm before it, so the limit holds for one input.
        alarm(seconds_until_hang); // which ends the program
        read(input);
        ++count;
    }
    // Otherwise it would end a later test.
    alarm(0);
    close(file);
    if (!testing::Test::HasFailure())
        unlink(name.c_str());
    testing::Test::RecordProperty("inputs", count);
}
