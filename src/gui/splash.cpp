/*
 * Times the opening of files and puts up a window with progress bars once the wait is long enough.
 * Reports arrive through progress_set and progress_message_set, and both go through work_bar,
 * which decides whether the window is created. Until then the figures wait in the fields of
 * IOContextGtk, from which create_window fills the bars. The number of files has to be set before
 * processing_file counts them. The window can be closed by a person or by the end of the context,
 * and only the first may stop the program.
 */
#include "gui/splash.h"

#include "core/start.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/pictures.h"

#include <glib/gi18n-lib.h>

#include <cstdlib>

// While true, progress_set and progress_message_set return before they reach work_bar, so no
// window is created. Files are counted all the same.
bool quadrel_no_splash;

static IOContextGtk *ICG(void *context)
{
    // A GObject interface pointer holds the address of the object itself, but C++ sees no kinship
    // between the types, hence the way through void. Nothing is checked: the context has to be an
    // IOContextGtk.
    return static_cast<IOContextGtk *>(static_cast<GObject *>(context));
}

// ---- When, and what

bool splash_is_worth_it(double elapsed, double latency, float progress, unsigned files_done, unsigned files_total)
{
    constexpr double soonest = 1, long_work = 3, long_silence = 2.4; // seconds
    if (elapsed < soonest)
        return false;
    const float done = files_total >= 2 ? (progress + float(files_done)) / float(files_total) : progress;
    // The whole duration is estimated from the share that is done. Latency is not scaled, as it
    // occurs once. A single file with elapsed 1.5, latency 0.5 and progress 0.25 gives 0.5 + 1 /
    // 0.25 = 4.5 seconds, which is more than 3. At progress 0.5 it is 2.5, and no window comes.
    if (done > 0)
        return float(latency + (elapsed - latency) / double(done)) > long_work;
    return elapsed > long_silence;
}

std::string splash_file_label(const std::string &name)
{
    constexpr size_t longest = 40;
    if (name.size() <= longest)
        return name;
    // The name has more than 40 bytes here, so the subtraction cannot wrap. With 50 bytes the
    // search goes back from index 9, which leaves 40 bytes or more. The label can thus exceed 40,
    // and without a slash the whole name stays.
    const size_t slash = name.rfind('/', name.size() - longest - 1); // at least so much stands behind it
    return "..." + (slash == std::string::npos ? name : name.substr(slash + 1));
}

static bool is_due(IOContextGtk *icg)
{
    const double elapsed = g_timer_elapsed(icg->timer.get(), nullptr);
    // Moves along with the clock until progress or a file is reported, then stays at the last
    // check that had found nothing.
    if (icg->progress == 0 && icg->files_done == 0)
        icg->latency = elapsed;
    return splash_is_worth_it(elapsed, icg->latency, icg->progress, icg->files_done, icg->files_total);
}

// ---- The window

static void closed_by_person(GtkWidget *, IOContextGtk *icg)
{
    if (icg->files_done == 0) {
        qdl_shutdown();
        exit(0);
    }
    icg->interrupted = true;
}

// In the middle of the first monitor, and as large as it is.
static void place_window(GtkWidget *window, void *)
{
    GdkRectangle monitor;
    gdk_monitor_get_geometry(gdk_display_get_monitor(gtk_widget_get_display(window), 0), &monitor);
    GtkAllocation size;
    gtk_widget_get_allocation(window, &size);
    gtk_window_move(GTK_WINDOW(window), monitor.width / 2 - size.width / 2, monitor.height / 2 - size.height / 2);
}

static GtkWidget *add_bar(GtkWidget *box, const char *text, double fraction)
{
    GtkWidget *bar = gtk_progress_bar_new();
    gtk_progress_bar_set_show_text(GTK_PROGRESS_BAR(bar), true);
    gtk_progress_bar_set_text(GTK_PROGRESS_BAR(bar), text);
    gtk_progress_bar_set_ellipsize(GTK_PROGRESS_BAR(bar), PANGO_ELLIPSIZE_MIDDLE);
    gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(bar), fraction);
    gtk_box_pack_start(GTK_BOX(box), bar, false, false, 0);
    return bar;
}

static double files_fraction(const IOContextGtk *icg)
{
    // Without the cast, 1 of 4 files would give 0 and not 0.25. The callers need the files bar,
    // which exists from two files on, so the divisor is not 0.
    return double(icg->files_done) / icg->files_total;
}

static void create_window(IOContextGtk *icg)
{
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_box_pack_start(GTK_BOX(box), gtk_image_new_from_pixbuf(qdl_app_get_pixbuf("quadrel_splash")), true, false, 0);
    if (icg->files_total >= 2)
        icg->files_bar = add_bar(box, _("Files"), files_fraction(icg));
    icg->work_bar = add_bar(box, icg->progress_message.c_str(), double(icg->progress));

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *frame = gtk_frame_new(nullptr);
    icg->window = window;
    gtk_window_set_type_hint(GTK_WINDOW(window), GDK_WINDOW_TYPE_HINT_SPLASHSCREEN);
    gtk_window_set_resizable(GTK_WINDOW(window), false);
    gtk_widget_add_events(window, GDK_BUTTON_RELEASE_MASK);
    // A click only hides the window. It still exists, so work_bar makes no second one and
    // closed_by_person does not run.
    g_signal_connect(window, "button-release-event", G_CALLBACK(gtk_widget_hide_on_delete), nullptr);
    g_signal_connect(window, "destroy", G_CALLBACK(closed_by_person), icg);
    g_signal_connect(window, "realize", G_CALLBACK(place_window), nullptr);
    gtk_frame_set_shadow_type(GTK_FRAME(frame), GTK_SHADOW_OUT);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_container_add(GTK_CONTAINER(window), frame);
    // The parent may have been set before there was a window. This has no effect on the window
    // unless icg->window is already assigned.
    icg_set_transient_for(icg, reinterpret_cast<GtkWindow *>(icg->parent.get()));
    gtk_widget_show_all(window);
}

// The bar of the present work, with its window when that is worth it; else null.
static GtkProgressBar *work_bar(IOContextGtk *icg)
{
    if (quit_while_opening) { // the file that is being read is for nobody
        if (icg->window)
            gtk_widget_hide(icg->window.get());
        return nullptr;
    }
    if (!icg->window && !icg->interrupted && is_due(icg))
        create_window(icg);
    return reinterpret_cast<GtkProgressBar *>(icg->work_bar.get());
}

// ---- What is reported

static void progress_set(QdlCmdContext *cc, float fraction)
{
    IOContextGtk *icg = ICG(cc);
    if (quadrel_no_splash)
        return;
    // Stored before work_bar is called, since is_due reads it and create_window starts the bar
    // with it.
    if (!icg->window)
        icg->progress = fraction;
    if (GtkProgressBar *bar = work_bar(icg))
        gtk_progress_bar_set_fraction(bar, double(fraction));
}

static void progress_message_set(QdlCmdContext *cc, const char *text)
{
    IOContextGtk *icg = ICG(cc);
    if (quadrel_no_splash)
        return;
    if (GtkProgressBar *bar = work_bar(icg))
        gtk_progress_bar_set_text(bar, text);
    else
        icg->progress_message = text ? text : "";
}

static void processing_file(IOContext *ioc, const char *name)
{
    IOContextGtk *icg = ICG(ioc);
    g_return_if_fail(icg->files_done < icg->files_total);
    // Counted even without a window, because is_due and closed_by_person depend on it.
    ++icg->files_done;
    if (!icg->window || !icg->files_bar)
        return;
    // Presenting a window that was clicked away would bring it back.
    if (gtk_widget_get_visible(icg->window.get()))
        gtk_window_present(reinterpret_cast<GtkWindow *>(icg->window.get()));
    auto *files = reinterpret_cast<GtkProgressBar *>(icg->files_bar.get());
    gtk_progress_bar_set_fraction(files, files_fraction(icg));
    gtk_progress_bar_set_text(files, splash_file_label(name).c_str());
    gtk_progress_bar_set_fraction(reinterpret_cast<GtkProgressBar *>(icg->work_bar.get()), 0);
}

static char *get_password(QdlCmdContext *cc, const char *file_name)
{
    if (!window_dialogs.get_password)
        return nullptr;
    const auto password = window_dialogs.get_password(reinterpret_cast<GtkWindow *>(ICG(cc)->window.get()), file_name);
    // The caller gets a copy to release with g_free, or null when there is no password.
    return password ? g_strdup(password->c_str()) : nullptr;
}

void icg_set_transient_for(IOContextGtk *icg, GtkWindow *parent)
{
    icg->parent = reinterpret_cast<GtkWidget *>(parent);
    if (icg->window && parent)
        gtk_window_set_transient_for(reinterpret_cast<GtkWindow *>(icg->window.get()), parent);
}

bool icg_get_interrupted(const IOContextGtk *icg)
{
    return icg->interrupted;
}

// ---- The class

static void io_context_gtk_end(IOContextGtk *icg)
{
    if (!icg->window)
        return;
    // Destroying the window emits "destroy". If closed_by_person were still connected and no file
    // had begun, that would end the whole program.
    g_signal_handlers_disconnect_by_data(icg->window.get(), icg);
    gtk_widget_destroy(icg->window.get());
}

GType io_context_gtk_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<IOContextGtk, IOContextGtkFields, IOContextGtkClass>(
            "IOContextGtk", io_context_get_type(),
            [](IOContextGtkClass *klass) {
                klass->set_num_files = [](IOContext *ioc, int count) { ICG(ioc)->files_total = unsigned(count); };
                klass->processing_file = processing_file;
            },
            io_context_gtk_end);
        object_class_implement<QdlCmdContextIface>(made, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
            iface->get_password = get_password;
            iface->progress_set = progress_set;
            iface->progress_message_set = progress_message_set;
            iface->error_info = [](QdlCmdContext *, const ErrorInfo *error) {
                quadrel_error_info_dialog_show(nullptr, error);
            };
        });
        return made;
    }();
    return type;
}

IOContextGtk *io_context_gtk_new()
{
    // The timer among the fields starts with the object, so elapsed time counts from here.
    return static_cast<IOContextGtk *>(g_object_new(io_context_gtk_get_type(), nullptr));
}
