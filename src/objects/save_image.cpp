/*
 * Carries a picture from an object to a file. image_save gets a URI and a format index through the
 * image_save_ask hook, write_file opens the output and hands it to the object's writer, and a
 * failure ends as a message in the command context. Writers with a pixbuf can pass it on to
 * image_save_pixbuf, which streams it into the same output. A GError travels back along this path,
 * but it may stay empty even when a step returns false.
 */
#include "objects/save_image.h"

#include "base/own.h"
#include "core/io/cmd_context.h"
#include "core/workbook/sheet_control.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Null until somebody sets it, and image_save then returns as if the question had been cancelled.
std::optional<std::string> (*image_save_ask)(SheetControl *sc, const std::vector<ImageFormat> &formats, int *format);

// The table is built at the first call, so its descriptions keep the language in force at that
// moment.
const std::vector<ImageFormat> &image_formats()
{
    // clang-format off
    static const std::vector<ImageFormat> formats = {
        {"png", _("PNG (raster graphics)"), "png", true},
        {"jpeg", _("JPEG (photograph)"), "jpg", true},
        {"svg", _("SVG (vector graphics)"), "svg", false},
        {"emf", _("EMF (extended metafile)"), "emf", false},
        {"wmf", _("WMF (windows metafile)"), "wmf", false},
    };
    // clang-format on
    return formats;
}

// The pointer leads into the static table and stays valid. `name` must not be null, as it is
// compared with a std::string.
const ImageFormat *image_format_find(const char *name)
{
    const auto found = std::ranges::find(image_formats(), name, &ImageFormat::name);
    return found == image_formats().end() ? nullptr : &*found;
}

void image_save_add_row(std::vector<SheetObjectAction> &actions, void (*func)(SheetObject *so, SheetControl *sc))
{
    // An empty menu has no place after its first row, so begin() + 1 is used only when there is
    // one.
    actions.insert(actions.empty() ? actions.begin() : actions.begin() + 1,
                   {"gtk-save-as", N_("_Save as image"), 0, func});
}

// The format's name doubles as gdk-pixbuf's type name. For JPEG, a picture with alpha is
// composited at its own size over a checkerboard whose two colours are both white, which gives a
// plain white ground.
bool image_save_pixbuf(GdkPixbuf *picture, const ImageFormat &format, GsfOutput *output, GError **err)
{
    // The plus turns the lambda into the plain function pointer that gdk-pixbuf takes; having no
    // captures, it gets the output through `to`.
    static constexpr auto write_chunk = +[](const char *bytes, gsize size, GError **error, void *to) -> gboolean {
        auto *out = static_cast<GsfOutput *>(to);
        if (gsf_output_write(out, size, reinterpret_cast<const guint8 *>(bytes)))
            return true;
        // A saver that is told of a failure counts on a reason.
        const GError *reason = gsf_output_error(out);
        // The output keeps its own error and g_propagate_error takes over what it is given, hence
        // the copy.
        g_propagate_error(error,
                          reason ? g_error_copy(reason)
                                 : g_error_new_literal(qdl_error_system(), 0, _("Unknown failure while saving image")));
        return false;
    };
    // Without transparency, what lies behind the picture is paper.
    const Ref flat(picture && format.name == "jpeg" && gdk_pixbuf_get_has_alpha(picture)
                       ? gdk_pixbuf_composite_color_simple(picture, gdk_pixbuf_get_width(picture),
                                                           gdk_pixbuf_get_height(picture), GDK_INTERP_NEAREST, 255, 64,
                                                           0xffffff, 0xffffff)
                       : nullptr);
    return gdk_pixbuf_save_to_callback(flat ? flat.get() : picture, write_chunk, output, format.name.c_str(), err,
                                       nullptr);
}

static bool write_file(const char *uri, const ImageFormat &format, const ImageWriter &write, GError **err)
{
    const Ref output(ov_file_create(uri, err));
    if (!output)
        return false;
    if (!write(format, output.get(), err)) {
        // The message goes through "%s" because it may itself contain percent signs.
        if (!gsf_output_error(output.get())) // what was written so far must not replace a file
            gsf_output_set_error(output.get(), 0, "%s", err && *err ? (*err)->message : "");
        gsf_output_close(output.get());
        return false;
    }
    // Closing is part of the saving: it can still fail after the writer has succeeded.
    if (gsf_output_close(output.get()))
        return true;
    // A reason that is already set is kept, since a GError must not be overwritten.
    if (const GError *reason = gsf_output_error(output.get()); reason && err && !*err)
        *err = g_error_copy(reason);
    return false;
}

void image_save(SheetControl *sc, const std::vector<ImageFormat> &formats, const ImageWriter &write)
{
    g_return_if_fail(!formats.empty());
    int chosen = 0;
    // `chosen` stays 0, the first format, unless the hook changes it; it must be an index into
    // `formats`.
    const auto uri = image_save_ask ? image_save_ask(sc, formats, &chosen) : std::nullopt;
    if (!uri)
        return;
    GError *err = nullptr;
    const bool saved = write_file(uri->c_str(), formats[size_t(chosen)], write, &err);
    // Takes over the error only after write_file has had its chance to set it, and frees it on
    // either way out.
    const OwnedGError error(err);
    if (saved)
        return;
    QdlCmdContext *cc = QDL_CMD_CONTEXT(sc_wbc(sc));
    if (error)
        qdl_cmd_context_error(cc, error.get());
    else
        qdl_cmd_context_error_export(cc, _("Unknown failure while saving image"));
}
