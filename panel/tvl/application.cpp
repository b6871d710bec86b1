/*
 * Starts the toolkit on X11 and keeps a table of pictures by name. tvl_load_icons fills the table,
 * and tvl_find_icon lends pictures from it without handing over a reference.
 */
#include "panel/tvl/application.h"

#include "base/own.h"
#include "base/places.h"
#include "base/toolkit_start.h"

#include <map>
#include <string>

static std::map<std::string, Ref<GdkPixbuf>> loaded;

bool tvl_application_init(int *argc, char ***argv)
{
    // GDK heeds this only before a display is opened, so it precedes the start of the toolkit.
    gdk_set_allowed_backends("x11");
    return start_toolkit(argc, argv);
}

static GdkPixbuf *load(const char *file)
{
    const char *data = g_getenv("QUADREL_DATA_DIR");
    const std::string path = (data ? data : quadrel_data_dir) + "/icons/" + file + ".png";
    if (g_file_test(path.c_str(), G_FILE_TEST_EXISTS))
        return gdk_pixbuf_new_from_file(path.c_str(), nullptr);
    return gdk_pixbuf_new_from_resource((std::string("/quadrel/icons/") + file + ".png").c_str(), nullptr);
}

bool tvl_load_icons(const std::vector<TvlIcon> &icons)
{
    for (const TvlIcon &icon : icons) {
        Ref picture(load(icon.file));
        // A file that exists but can't be decoded ends the loading here; the built-in picture
        // replaces only a missing file.
        if (!picture)
            return false;
        loaded[icon.name] = std::move(picture);
    }
    return true;
}

GdkPixbuf *tvl_find_icon(const char *name)
{
    auto found = loaded.find(name);
    return found == loaded.end() ? nullptr : found->second.get();
}
