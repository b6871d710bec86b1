// Where an analysis tool writes its results: a new sheet, a new workbook, a range, or over the input; and how. The panel at
// the bottom of every tool's dialog. Its layout is dao.ui.
//
// It sends "readiness-changed" when a choice may have become complete, or no longer is, and "activate" for Enter in its range.

#pragma once

#include "core/command/analysis_output.h"
#include "widgets/dialog_layout.h"
#include "widgets/expr_entry.h"

struct QdlDaoFields {
    Ref<GtkBuilder> gui;
    Weak<WorkbookControl> wbcg;
    // These belong to the panel.
    GtkToggleButton *newsheet = nullptr, *newworkbook = nullptr, *outputrange = nullptr, *inplace = nullptr;
    QdlExprEntry *output_entry = nullptr;
    GtkWidget *clear_outputrange = nullptr, *retain_format = nullptr, *retain_comments = nullptr;
    GtkComboBox *put_menu = nullptr; // values, formulas
    bool proposes_formulas = false, is_proposing = false, has_chosen_put = false;
};
struct QdlDao : GtkBox, QdlDaoFields {};
struct QdlDaoClass : GtkBoxClass {
    void (*readiness_changed)(QdlDao *gdao);
    void (*activate)(QdlDao *gdao);
};
GType qdl_dao_get_type();
inline bool IS_QDL_DAO(const void *object)
{
    return object_is_a(object, qdl_dao_get_type());
}
inline QdlDao *QDL_DAO(void *widget)
{
    return static_cast<QdlDao *>(static_cast<GtkBox *>(widget));
}

GtkWidget *qdl_dao_new(WorkbookControl *wbcg, const char *inplace_str); // null: it can't work in place
void qdl_dao_set_inplace(QdlDao *gdao, const char *inplace_str);

// False, and nothing is filled in, when a range is chosen and there is none in the entry. `dao` may be null.
bool qdl_dao_get_data(QdlDao *gdao, AnalysisOutput *dao);
bool qdl_dao_is_ready(QdlDao *gdao);
bool qdl_dao_is_finite(QdlDao *gdao); // whether the results have a limited area

// `show_put`: whether the person may choose. What is proposed changes until that has happened, and a new workbook begins with
// values: it will be opened without this one.
void qdl_dao_set_put(QdlDao *gdao, bool show_put, bool put_formulas);
void qdl_dao_load_range(QdlDao *gdao, const Range *range); // of the current sheet
void qdl_dao_focus_output_range(QdlDao *gdao);             // chooses the range
