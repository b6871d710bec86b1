#include "support/folders.h"
#include "support/private_display.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#ifdef __SANITIZE_ADDRESS__
#include <link.h>
#include <sanitizer/lsan_interface.h>

extern "C" int __sanitizer_get_ownership(const volatile void *memory); // the headers of some compilers leave these out
extern "C" size_t __sanitizer_get_allocated_size(const volatile void *memory);

// GLib leaves its table of interned texts behind when a larger one takes its place, as it must in a program with threads.
// The table is as old as the process: nobody but GLib's own variables knows where it is.
static int forgive_table_of_texts(dl_phdr_info *library, size_t, void *)
{
    if (!strstr(library->dlpi_name, "libglib-2.0"))
        return 0;
    constexpr size_t table_size = 2048 * sizeof(char *);
    for (const auto *part = library->dlpi_phdr; part != library->dlpi_phdr + library->dlpi_phnum; ++part) {
        if (part->p_type != PT_LOAD || !(part->p_flags & PF_W))
            continue;
        auto *const *variables = reinterpret_cast<void *const *>(library->dlpi_addr + part->p_vaddr);
        for (size_t i = 0; i < part->p_memsz / sizeof(void *); ++i)
            if (__sanitizer_get_ownership(variables[i]) && __sanitizer_get_allocated_size(variables[i]) == table_size)
                __lsan_ignore_object(variables[i]);
    }
    return 1;
}
#endif

// ctest gives the tests their settings and a display. A program that somebody starts by hand gives itself the same, and then
// begins anew: some are read before main.
static void take_settings(char **argv)
{
    bool by_hand = false;
    std::ifstream settings(build_path("test_environment"));
    for (std::string line; std::getline(settings, line);) {
        const size_t equals = line.find('=');
        const std::string name = line.substr(0, equals);
        by_hand |= !getenv(name.c_str());
        setenv(name.c_str(), line.c_str() + equals + 1, false);
    }
    if (!by_hand)
        return;
    if (!getenv("QUADREL_WATCH"))
        use_private_display(); // which ends with this process, whatever it becomes
    execv("/proc/self/exe", argv);
}

int main(int argc, char **argv)
{
    take_settings(argv);
#ifdef __SANITIZE_ADDRESS__
    dl_iterate_phdr(forgive_table_of_texts, nullptr);
#endif
    testing::InitGoogleTest(&argc, argv);
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // the settings library has threads
    const int result = RUN_ALL_TESTS();
    core_stop();
    return result;
}
