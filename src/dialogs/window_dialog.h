// What every dialog over a main window does: there is one of each kind for a window, it comes from a layout, has help, takes
// part in the edit line while it is open, and ends with its window.
//
// A dialog is a struct that derives from WindowDialog. It is made by window_dialog_new and ends with its window on the screen,
// however that came about; its destructor gives back what it holds.
//
//     namespace {
//     struct ZoomDialog : WindowDialog {
//         void accept() { ... close(); }           // nothing may follow close()
//     };
//     }
//     void dialog_zoom(WorkbookControlGUI *wbcg, Sheet *sheet)
//     {
//         auto *zoom = window_dialog_new<ZoomDialog>(wbcg, {"zoom-dialog", "dialog-zoom.ui", "Zoom", "sect-worksheets-viewing"});
//         if (!zoom) // it is open already, or can't be loaded
//             return;
//         zoom->clicked<&ZoomDialog::accept>("ok_button");
//         zoom->show();
//     }
//
// Buttons named "cancel_button" and "close_button" close it, and "help_button" opens its help, by themselves.

#pragma once

#include "gui/workbook_control_gui.h"
#include "widgets/dialog_layout.h"

struct WindowDialogKind {
    // Under which an open one is found and raised; null: several may be open, of which one takes ranges.
    const char *key;
    const char *layout; // its file, and the window in it
    const char *window;
    const char *help; // a section of the handbook; may be null
    // Ranges that are picked on the grid go to the entry that has the focus; null on: the dialog leaves the edit line alone.
    bool takes_ranges = true;
};

struct WindowDialog {
    WindowDialog() = default;
    WindowDialog(const WindowDialog &) = delete;
    virtual ~WindowDialog();

    void show();
    void close();                 // ends this record
    void ends_with(Sheet *sheet); // of the window's workbook: the dialog closes when the sheet leaves it
    // The window may have turned to another sheet meanwhile, but what is selected on this one is meant.
    void return_to_sheet() const;
    GtkWindow *window() const { return GTK_WINDOW(dialog); }

    // What the layout has by that name; a missing one is a fault of the program.
    GtkWidget *widget(const char *id) const;
    const char *text(const char *id) const { return gtk_entry_get_text(GTK_ENTRY(widget(id))); }
    bool is_active(const char *id) const { return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget(id))); }
    void set_active(const char *id, bool active) const
    {
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget(id)), active);
    }

    void set_shown(const char *id, bool shown) const; // with all that is in it; otherwise it takes no room

    // Calls a function of the record.
    template <auto function>
    void on(void *object, const char *signal)
    {
        g_signal_connect_data(object, signal, G_CALLBACK(+[](WindowDialog *self) { call<function>(self); }), this,
                              nullptr, G_CONNECT_SWAPPED);
    }
    template <auto function>
    void clicked(const char *id)
    {
        on<function>(widget(id), "clicked");
    }

    WorkbookControlGUI *wbcg = nullptr; // lives longer
    Ref<GtkBuilder> layout;
    GtkWidget *dialog = nullptr;
    bool takes_ranges = false;
    Sheet *sheet = nullptr; // the one that it ends with, if any

private:
    Connection sheet_watch[2];
    template <class Dialog>
    static void invoke(WindowDialog *self, void (Dialog::*function)())
    {
        (static_cast<Dialog *>(self)->*function)();
    }
    template <auto function>
    static void call(WindowDialog *self)
    {
        invoke(self, function);
    }
};

// False when there is nothing more to do: the dialog was raised, another one uses the edit line, or the layout is missing.
bool window_dialog_load(WindowDialog *dialog, WorkbookControlGUI *wbcg, const WindowDialogKind &kind);

template <class Dialog>
Dialog *window_dialog_new(WorkbookControlGUI *wbcg, const WindowDialogKind &kind)
{
    auto dialog = std::make_unique<Dialog>();
    return window_dialog_load(dialog.get(), wbcg, kind) ? dialog.release() : nullptr;
}
