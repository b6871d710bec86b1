#include "core/workbook/workbook.h"

struct SummaryInfo {};

void summary_info_free(SummaryInfo *info)
{
    delete info;
}
