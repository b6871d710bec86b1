// Compiled once for each library: what nearly every source includes.

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include <glib-object.h>
#if __has_include(<gtk/gtk.h>)
#include <gtk/gtk.h>
#endif
