// Format Cells: all that a style says, for every selected cell at once.
//
// The dialog folds the selection into one style; an element on which the cells differ is mixed, and its page marks nothing there,
// so that every choice is a change. What is chosen is gathered in `result`, a partial style: all else stays as it is in each cell.
// OK and Apply give it to one undoable command.
//
// Several of these dialogs may be open. Each page has a source of its own, which fills the page's part of the state and writes
// into `result`. While `enable_edit` is off, the pages are being filled and nothing is a change.

#pragma once

#include "core/style/style.h"
#include "core/style/validation.h"
#include "core/value/value.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/color_combo.h"
#include "widgets/dashed_line.h"
#include "widgets/expr_entry.h"
#include "widgets/font_selector.h"

#include <array>
#include <span>

struct CellFormatState;
struct PreviewGrid;

// What is selected. The sample of the borders shows as many cells: one, two, or two by two.
enum SelectionMask { SELECTED_CELL = 1, SELECTED_ROWS = 2, SELECTED_COLUMNS = 4, SELECTED_BOTH = 8 };

// Flat buttons of which one is pressed.
struct ButtonGroup {
    CellFormatState *state = nullptr;
    int current_index = 0;              // of the pressed one; of the first one while none is
    GtkToggleButton *current = nullptr; // null: none is pressed
    void (*changed)(CellFormatState *) = nullptr;
};

struct BorderEdge {
    CellFormatState *state = nullptr;
    GtkToggleButton *button = nullptr; // may be missing
    StyleBorderLocation place = STYLE_BORDER_TOP;
    StyleBorderType line_type = STYLE_BORDER_NONE;
    OvColor rgba = 0;
    bool is_auto_color = false;
    bool is_selected = false; // has a line
    bool is_set = false;      // the person touched it; others stay as they are in the cells
};

constexpr int SAMPLE_LINES = 20;

struct BorderPage {
    std::array<BorderEdge, STYLE_BORDER_EDGE_MAX> edges;
    std::array<QuadrelDashedCanvasLine *, SAMPLE_LINES> lines = {}; // null where the selection has no such line
    ButtonGroup line_types;
    OvColor rgba = OV_COLOR_BLACK; // for the edges that are touched next
    bool is_auto_color = true;
};

struct BackgroundPage {
    OwnedStyle style; // what the sample shows
    PreviewGrid *grid = nullptr;
    ButtonGroup patterns;
};

struct ProtectionPage {
    bool is_pending = false; // to become `is_protected` with the next application
    bool is_protected = false;
};

struct ValidationPage {
    std::array<QdlExprEntry *, 2> expressions = {};
    QdlExprEntry *wrong = nullptr;             // the one that is no expression: there is no rule then
    std::string reason;                        // why not
    ValidationType type = VALIDATION_TYPE_ANY; // that was chosen last
    ParsePos cursor = {};                      // from where the expressions are seen
    bool has_unsaved_edits = false;            // an expression was edited since `result` was brought up to date
};

struct CellFormatState : WindowDialog {
    // Only while the dialog is built: views and cells come and go.
    SheetView *sv = nullptr;      // of the selection
    const Value *value = nullptr; // of the cell under the cursor, or null

    OwnedStyle style;
    std::array<OwnedBorder, STYLE_BORDER_EDGE_MAX> borders; // null where they are mixed; the border page takes them
    int selection_mask = 0;
    OwnedStyle result{mstyle_new()};
    bool enable_edit = false;

    FontSelector *font = nullptr;
    int indent = 0, rotation = 0;
    BorderPage border;
    BackgroundPage back;
    ProtectionPage protection;
    ValidationPage validation;
    Connection page_switched, focus_moved; // GTK does both while it takes the window apart

    bool is_mixed(MStyleElementType element) const { return mstyle_is_element_conflict(style.get(), element); }
    void show_tick(const char *id, MStyleElementType element, bool (*get)(const QdlStyle *));
};

void fmt_dialog_changed(CellFormatState *state);

// A button that opens a palette, in a box of the layout. `element` is where the first colour comes from; unset: the automatic
// one. The function is told each colour, also the first.
struct FormatColorPicker {
    const char *group, *box, *label, *default_label, *title;
    MStyleElementType element;
    void (*changed)(OvComboColor *combo, OvColor color, gboolean is_custom, gboolean by_user, gboolean is_default,
                    CellFormatState *state);
};
OvComboColor *fmt_color_picker_new(CellFormatState *state, const FormatColorPicker &picker);

struct GroupButton {
    const char *id;
    int index;
};
void fmt_group_fill(ButtonGroup *group, std::span<const GroupButton> buttons, int selected); // -1: none is pressed
void fmt_button_add_picture(GtkWidget *button); // the one with the name that it has in the layout; not to a label

// ---- The pages

void fmt_dialog_init_align_page(CellFormatState *state);
void fmt_dialog_init_font_page(CellFormatState *state);
void fmt_dialog_init_border_page(CellFormatState *state);
void fmt_dialog_init_background_page(CellFormatState *state);
void fmt_dialog_init_protection_page(CellFormatState *state);
void fmt_dialog_init_validation_page(CellFormatState *state);

// What the touched edges become, by place and with references for the caller; null for the others.
std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> fmt_dialog_borders(const CellFormatState *state);
void fmt_dialog_apply_protection(CellFormatState *state);
void validation_rebuild(CellFormatState *state); // in `result`, unless an expression is wrong

// ---- Decisions

int rotation_at(double x, double y); // degrees, for a point of the rotation control
StyleBorderLocation border_under(int selection_mask, double x, double y); // the one that a click on the sample means
// The labels of the two expressions, untranslated and empty where there is none.
std::array<const char *, 2> validation_labels(ValidationType type, ValidationOp op);
