// How a sheet is printed: scaling, margins, what repeats on every page, headers and footers.

#pragma once

#include "base/own.h"
#include "core/value/range.h"
#include "office/print_unit.h"

#include <array>
#include <optional>
#include <string>

class ColRowShift;
struct QdlAppPrefs;
struct QdlStyle;

enum PrintScaleType { PRINT_SCALE_PERCENTAGE, PRINT_SCALE_FIT_PAGES };
enum PrintOrder { PRINT_DOWN_THEN_RIGHT, PRINT_RIGHT_THEN_DOWN };
enum PrintOrientation { PRINT_LANDSCAPE, PRINT_PORTRAIT, PRINT_LANDSCAPE_REVERSED, PRINT_PORTRAIT_REVERSED };

// Texts with codes such as "&[PAGE]".
struct PrintHF {
    std::string left_format, middle_format, right_format;
    bool operator==(const PrintHF &) const = default;
};

struct PrintRepeat {
    bool use = false;
    Range range = {};
    bool operator==(const PrintRepeat &) const = default;
};

struct PrintInformation {
    struct Scaling {
        PrintScaleType type = PRINT_SCALE_PERCENTAGE;
        struct Percentage {
            double x = 100, y = 100;
            bool operator==(const Percentage &) const = default;
        } percentage;
        struct Pages {
            int cols = 1, rows = 1;
            bool operator==(const Pages &) const = default;
        } dim; // 0 or less: no limit
        bool operator==(const Scaling &) const = default;
    } scaling;
    struct Margins {
        PrintUnit top = {120}, bottom = {120};
        double left = 0, right = 0, header = 0, footer = 0; // points; 0 until a printer or a file says more
        bool operator==(const Margins &) const = default;
    } margins;
    PrintRepeat repeat_top, repeat_left;
    bool center_vertically = false;
    bool center_horizontally = false;
    bool print_grid_lines = false;
    bool print_even_if_only_styles = false;
    bool print_black_and_white = false;
    bool print_as_draft = false;
    bool print_comments = false;
    bool print_titles = false;
    PrintOrder print_order = PRINT_DOWN_THEN_RIGHT;
    PrintHF header, footer;
    PrintOrientation orientation = PRINT_PORTRAIT;
    int n_copies = 1;
    std::optional<std::string> printer_config, paper;

    bool operator==(const PrintInformation &) const = default;
};

// The settings that are a yes or a no.
struct PrintChoice {
    const char *name; // in files
    bool PrintInformation::*choice;
    bool QdlAppPrefs::*preference; // with which new sheets begin, and what sets it; null where there is none
    void (*prefer)(bool choice);
};
extern const std::array<PrintChoice, 8> print_choices;

PrintInformation *print_info_new(); // as the preferences have it
// What a printer's configuration says, or none. Its group, its key, and there the name of each orientation.
std::optional<PrintOrientation> printer_config_orientation(GKeyFile *config);
constexpr char PRINTER_CONFIG_GROUP[] = "Settings",
               PRINTER_CONFIG_ORIENTATION[] = "Settings.Document.Page.LogicalOrientation";
constexpr const char *printer_config_orientations[] = {"R90", "R0", "R270", "R180"};
PrintInformation *print_info_dup(const PrintInformation *pi);
void print_info_free(PrintInformation *pi);
// What a person changed from one record to the other. All else stays as it is.
void print_info_take_changes(PrintInformation *pi, const PrintInformation &before, const PrintInformation &after);
void print_info_shift(PrintInformation *pi, const ColRowShift &shift); // what repeats follows its columns or rows

// Headers and footers get the font elements that the style sets. They are a preference.
void qdl_gconf_set_hf_font(const QdlStyle *style);

// For modules that read files. Without a record the getters answer 1 copy, "A4" and portrait; results may be null.
void print_info_get_margins(const PrintInformation *pi, double *header, double *footer, double *left, double *right);
void print_info_set_margins(PrintInformation *pi, double header, double footer, double left, double right);
void print_info_set_margin_header(PrintInformation *pi, double points);
void print_info_set_margin_footer(PrintInformation *pi, double points);
void print_info_set_margin_left(PrintInformation *pi, double points);
void print_info_set_margin_right(PrintInformation *pi, double points);
int print_info_get_n_copies(const PrintInformation *pi);
void print_info_set_n_copies(PrintInformation *pi, int copies);
const char *print_info_get_paper(const PrintInformation *pi); // null: none was chosen
void print_info_set_paper(PrintInformation *pi, const char *paper);
PrintOrientation print_info_get_orientation(const PrintInformation *pi);
void print_info_set_orientation(PrintInformation *pi, PrintOrientation orientation);
