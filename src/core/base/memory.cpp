/*
 * Judges from Linux's /proc/meminfo whether so many more bytes fit into available memory and free
 * swap.
 */
#include "core/base/memory.h"

#include <cstdio>
#include <cstring>

bool memory_suffices(uint64_t bytes)
{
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
    // In kilobytes: of 32000000 in total, 1000000 are kept back. Without a total, the answer is
    // yes.
    return total == 0 || available >= total / 32 + bytes / 1024; // the rest of the system needs some, too
}
