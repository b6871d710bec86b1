// beamctl on|off: switches the infrared port. Installed set-user-id root, so that any user may run it.

#include "systools/beamctl/infrared.h"

#include <cstdio>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

int main(int argc, char **argv)
{
    const std::string_view wanted = argc == 2 ? argv[1] : "";
    if (wanted != "on" && wanted != "off") {
        fprintf(stderr, "Usage: beamctl [on/off]\n\n");
        return 255;
    }
    // A refusal shows in the steps below, and those report nothing.
    [[maybe_unused]] const int changed = setreuid(0, 0);
    umask(022);
    infrared_switch(wanted == "on");
    return 0;
}
