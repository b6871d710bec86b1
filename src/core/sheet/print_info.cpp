#include "core/sheet/print_info.h"

void print_info_free(PrintInformation *pi)
{
    delete pi;
}
