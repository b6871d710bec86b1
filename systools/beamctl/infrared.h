// The palmtop's infrared port.

#pragma once

// The programs and the kernel's switch that the port depends on.
struct InfraredPlaces {
    const char *attach = "/usr/sbin/irattach";
    const char *interfaces = "/sbin/ifconfig";
    const char *discovery = "/proc/sys/net/irda/discovery";
};

// Switches the port on or off. A step that fails is passed over: the others are taken all the same.
void infrared_switch(bool on, const InfraredPlaces &places = {});
