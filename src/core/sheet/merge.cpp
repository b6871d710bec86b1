#include "core/sheet/merge.h"

struct MergedRegions {};

void merged_regions_free(MergedRegions *merged)
{
    delete merged;
}
