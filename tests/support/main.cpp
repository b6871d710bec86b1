#include "support/test_book.h"

#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // the settings library has threads
    const int result = RUN_ALL_TESTS();
    core_stop();
    return result;
}
