/*
 * Weighs a request for memory against two bounds: first the address space limit of the process,
 * then what /proc/meminfo says the system has left. Where a limit, a file or the total can't be
 * read, that bound counts as met.
 */
#include "base/memory.h"

#include <cstdio>
#include <cstring>

#include <sys/resource.h>
#include <unistd.h>

// Whether the process may grow by so much.
static bool is_allowed(uint64_t bytes)
{
    rlimit limit;
    if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY)
        return true;
    FILE *file = fopen("/proc/self/statm", "re");
    unsigned long long pages = 0;
    const bool is_known = file && fscanf(file, "%llu", &pages) == 1;
    if (file)
        fclose(file);
    return !is_known || pages * uint64_t(sysconf(_SC_PAGESIZE)) + bytes <= limit.rlim_cur;
}

bool memory_suffices(uint64_t bytes)
{
    if (!is_allowed(bytes))
        return false;
    FILE *file = fopen("/proc/meminfo", "re");
    if (!file)
        return true;
    unsigned long long total = 0, available = 0, kilobytes;
    char name[64];
    for (char line[256]; fgets(line, sizeof line, file);) {
        if (sscanf(line, "%63[^:]: %llu", name, &kilobytes) != 2)
            continue;
        if (strcmp(name, "MemTotal") == 0)
            total = kilobytes;
        else if (strcmp(name, "MemAvailable") == 0 || strcmp(name, "SwapFree") == 0)
            available += kilobytes;
    }
    fclose(file);
    // In kilobytes: of 8 GiB in all, 8388608 / 32 keeps 256 MiB back, so a request for 1 GiB needs
    // 1310720 available, free swap included.
    return total == 0 || available >= total / 32 + bytes / 1024; // the rest of the system needs some, too
}
