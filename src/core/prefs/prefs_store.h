// The store of preferences. Keys are written "/apps/quadrel/core/xml/compression-level"; each folder is a schema of the
// settings library, here "quadrel.core.xml". A "_" in a key's name stands for "-" there.
//
// A key that nobody has set has its schema's default. One that isn't installed reads as unset and isn't written. What
// is wrong with a stored value is logged.

#pragma once

#include <glib-object.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

// The caller's default when the key isn't installed, has another type, or lies outside the bounds.
bool ov_conf_load_bool(const char *key, bool default_val);
int ov_conf_load_int(const char *key, int minima, int maxima, int default_val);
double ov_conf_load_double(const char *key, double minima, double maxima, double default_val);
std::optional<std::string> ov_conf_load_string(const char *key); // none: nobody set it, and the default is empty
std::vector<std::string> ov_conf_load_str_list(const char *key);

bool ov_conf_is_set(const char *key); // by a person, or on his behalf

// The store's own reading, without bounds or messages; zero for a key that isn't there.
bool ov_conf_get_bool(const char *key);
int ov_conf_get_int(const char *key);
double ov_conf_get_double(const char *key);

// The store holds valid UTF-8 alone: another text isn't written, and is left out of a list.
void ov_conf_set_bool(const char *key, bool val);
void ov_conf_set_int(const char *key, int val);
void ov_conf_set_double(const char *key, double val);
void ov_conf_set_string(const char *key, const char *str);
void ov_conf_set_str_list(const char *key, const std::vector<std::string> &list);
void ov_conf_reset(const char *key); // to its schema's default, as if nobody had set it
void ov_conf_sync();                 // returns when everything is written

// What the schema says of a key.
std::optional<std::string> ov_conf_get_short_desc(const char *key);
std::optional<std::string> ov_conf_get_long_desc(const char *key);
GType ov_conf_get_type(const char *key); // of a text, an int, a float or a boolean; else G_TYPE_NONE

// The value as a person reads and types it. A text that isn't a value of the key's type changes nothing.
std::string ov_conf_get_value_as_str(const char *key);
bool ov_conf_set_value_from_str(const char *key, const char *val_str); // always true

// Told from the main loop, never inside a write, of each change at or below a key.
unsigned ov_conf_add_monitor(const char *key, std::function<void(const char *key)> monitor);
void ov_conf_remove_monitor(unsigned monitor_id);

// Ends all monitors and lets go of the store; the next call opens it again.
void ov_conf_shutdown();
