/*
 * Turns the dragging of a range's frame into a fill, a move or a copy. While the pointer moves,
 * follow works out `bound` from the unchanged `source` and show_frame scrolls and draws it; drop
 * then makes a command of the last `bound`. A fill is carried out at once, whereas a move or copy
 * goes through a Drop, which may outlive the drag while a menu is open and takes the frame away
 * when it ends. Moving and copying cut or copy the selection and paste it at the target.
 * fill_along_neighbours fills without a drag and finds the end from the data beside the range.
 */
#include "gui/range_drag.h"

#include "core/command/cmd_fill.h"
#include "core/command/cmd_paste.h"
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow.h"
#include "core/sheet/find_boundary.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/rows_seen.h"
#include "core/workbook/selection.h"
#include "gui/context_menu.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/popup_menu.h"
#include "widgets/tooltip.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Both ends belong to a range: columns 2 to 4 are 3 wide.
static int width_of(const Range &r)
{
    return r.end.col - r.start.col + 1;
}

static int height_of(const Range &r)
{
    return r.end.row - r.start.row + 1;
}

// It scrolls the way that the pointer has left: a cell that is partly in view stays below it.
static void show_frame(QdlCanvas *gcanvas, const Range &bound, int col, int row)
{
    const CellPos whole = scg_pane(gcanvas->scg, 0)->last_whole;
    // Say column 9 is the last whole one and 10 is cut off by the edge. With the pointer over 10,
    // column 9 is asked for; once the pointer is beyond the edge, 10 itself is, and the grid moves
    // on.
    scg_make_cell_visible(gcanvas->scg, gcanvas->slide.beyond_x ? col : std::min(col, whole.col),
                          gcanvas->slide.beyond_y ? row : std::min(row, whole.row), false, true);
    // Drawn at once, and just when a frame has moved, as many motions stay within one cell.
    if (scg_special_cursor_bound_set(gcanvas->scg, &bound))
        ov_canvas_update_now(gcanvas);
}

// ---- Filling

namespace
{
class FillDrag final : public RangeDrag {
public:
    FillDrag(QdlCanvas *gcanvas, const Range &source) : gcanvas(gcanvas), source(source), bound(source)
    {
        // A step of 1 lets the frame end at any cell. With a merged region in the source the step
        // is the size of the whole source, since part of a copy could cut through a merge.
        if (!sheet_merge_get_overlap(gcanvas->scg->sheet, &source).empty()) {
            col_step = width_of(source);
            row_step = height_of(source);
        }
    }
    void follow(int col, int row) override;
    void drop(const GdkEventButton &event) override;

private:
    QdlCanvas *gcanvas;
    Range source, bound;
    int col_step = 1, row_step = 1; // merged cells are filled as a whole
};
} // namespace

// The frame grows towards the pointer, on the side where that is farther away, by whole copies of the source.
void FillDrag::follow(int col, int row)
{
    // Starts from the source each time, so the frame also shrinks when the pointer comes back.
    bound = source;
    // With a source in columns 2 to 4 and a step of 3, the pointer at 9 gives (9 - 4) / 3 = 1 copy
    // and an end of 7; at 6 the division gives 0 and the frame stays. With a step of 1 the end is
    // the pointer's own column.
    const auto grow = [](int *start, int *end, int to, int step) {
        if (to < *start)
            *start -= step * ((*start - to) / step);
        else if (to > *end)
            *end += step * ((to - *end) / step);
    };
    // How far the pointer is outside, negative or zero within the source. For columns 2 to 4 and
    // rows 2 to 4, a pointer at column 6, row 9 gives h = 2 and v = 5, so rows are filled. When
    // both are equal, columns win.
    const int h = std::max(col - source.end.col, source.start.col - col),
              v = std::max(row - source.end.row, source.start.row - row);
    if (v > h) {
        grow(&bound.start.row, &bound.end.row, row, row_step);
        // The frame doesn't grow this way, so the grid shouldn't scroll this way either.
        col = std::clamp(col, source.start.col, source.end.col);
    } else {
        grow(&bound.start.col, &bound.end.col, col, col_step);
        row = std::clamp(row, source.start.row, source.end.row);
    }
    show_frame(gcanvas, bound, col, row);
}

void FillDrag::drop(const GdkEventButton &event)
{
    SheetControlGUI *scg = gcanvas->scg;
    scg_special_cursor_stop(scg);
    // A frame that starts before its source has grown up or to the left. Rows 5 to 6 pulled up to
    // row 1 give a bound of 1 to 6: the command gets the start 1, the height 2, the end 6 and the
    // inverse flag.
    const bool inverse = bound.start.col < source.start.col || bound.start.row < source.start.row;
    const bool count_on = event.state & GDK_CONTROL_MASK;
    if (!range_equal(&bound, &source))
        (void)cmd_autofill(scg->wbc, scg->sheet, count_on, bound.start.col, bound.start.row, width_of(source),
                           height_of(source), bound.end.col, bound.end.row, inverse);
}

std::unique_ptr<RangeDrag> fill_drag_new(QdlCanvas *gcanvas, const Range &source)
{
    return std::make_unique<FillDrag>(gcanvas, source);
}

// Where the data beside the range ends, as far as it is seen: the neighbours are filled up to there. The same with columns and
// rows exchanged.
static std::optional<int> fill_target(const Sheet *sheet, const Range &r, bool down)
{
    // In what follows, `along` counts in the direction of the fill and `across` counts the lines
    // beside each other: row and column when filling down, column and row when filling to the
    // right.
    const auto is_empty = [&](int across, int along) {
        return down ? sheet_is_cell_empty(sheet, across, along) : sheet_is_cell_empty(sheet, along, across);
    };
    const auto jump = [&](int across) {
        return down ? sheet_find_next_seen(sheet, {across, r.end.row}, 1, true, false).row
                    : sheet_find_next_seen(sheet, {r.end.col, across}, 1, true, true).col;
    };
    const int first = down ? r.start.col : r.start.row, last = down ? r.end.col : r.end.row;
    const int limit_across = down ? SHEET_MAX_COLS : SHEET_MAX_ROWS,
              limit_along = down ? SHEET_MAX_ROWS : SHEET_MAX_COLS;
    const int end = down ? r.end.row : r.end.col;
    // The first row or column behind the range that can be seen. At the edge of the sheet it is
    // -1, which the next test turns away together with a search that found none.
    const int beyond = end + 1 < limit_along ? colrow_find_adjacent_visible(sheet, !down, end + 1, true) : -1;
    if (beyond <= end)
        return {};
    // The line before the range leads if it has data next to the cells to be filled, else the line
    // behind it. The limits are tested first, so that no cell off the sheet is asked for.
    int guide = first - 1;
    if (guide < 0 || is_empty(guide, beyond))
        guide = last + 1;
    if (guide >= limit_across || is_empty(guide, beyond))
        return {};
    int target = jump(guide);
    if (target < beyond)
        return {};
    // Each line of the range may stop the fill earlier than the guide does. If the guide reaches
    // row 20 but a jump in this line lands on a filled row 10 with row 9 empty, the target becomes
    // 9 and the cells from row 10 on are kept.
    for (int across = first; across <= last; ++across) {
        int stop = jump(across);
        const int before = colrow_find_adjacent_visible(sheet, !down, stop - 1, false);
        if (!is_empty(across, stop) && is_empty(across, before))
            stop = before; // other data begins there
        target = std::min(target, stop);
    }
    if (down) // the totals below stay
        target = last_row_above_totals(sheet, {{first, r.start.row}, {last, target}}, end);
    // Other data or totals may have pulled the target back to the range itself; then nothing is
    // left to fill.
    return target < beyond ? std::nullopt : std::optional(target);
}

bool fill_along_neighbours(SheetControlGUI *scg, const Range &r, bool down, bool may_replace)
{
    if (sheet_is_region_empty(scg->sheet, &r))
        return false;
    const auto target = fill_target(scg->sheet, r, down);
    if (!target)
        return false;
    const CellPos end = {down ? r.end.col : *target, down ? *target : r.end.row};
    // The new cells without the source: for rows 2 to 3 and a target of 9, these are rows 4 to 9.
    // If `may_replace` is false, content in any of them prevents the fill.
    const Range filled = {{down ? r.start.col : r.end.col + 1, down ? r.end.row + 1 : r.start.row}, end};
    if (!may_replace && !sheet_is_region_empty(scg->sheet, &filled))
        return false;
    if (!refused(cmd_autofill(scg->wbc, scg->sheet, false, r.start.col, r.start.row, width_of(r), height_of(r), end.col,
                              end.row, false)))
        command_repeat_by(scg->wbc, [down](WorkbookControl *wbc) {
            // Grid and selection are looked up when the command is repeated, as both may have
            // changed since; just the direction is remembered.
            SheetControlGUI *scg = wbcg_cur_scg(WORKBOOK_CONTROL_GUI(wbc));
            if (const Range *next = selection_first_range(scg->view, QDL_CMD_CONTEXT(wbc), _("Autofill")))
                fill_along_neighbours(scg, *next, down);
        });
    return true;
}

// ---- Moving and copying

namespace
{
// The values start at 1, apart from the 0 that the menu's separators carry. The order matters,
// because Drop::run compares with DROP_COPY_VALUES.
enum DropAction {
    DROP_CANCEL = 1,
    DROP_MOVE,
    DROP_COPY,
    DROP_COPY_FORMATS,
    DROP_COPY_VALUES,
    DROP_SHIFT_DOWN_COPY,
    DROP_SHIFT_RIGHT_COPY,
    DROP_SHIFT_DOWN_MOVE,
    DROP_SHIFT_RIGHT_MOVE
};

// The frame stays where the cells were dropped until it is decided what becomes of them.
struct Drop {
    // Holds the grid while a menu is open, for it may be closed before an entry is chosen.
    Ref<SheetControlGUI> scg;
    Range target;

    ~Drop()
    {
        // The panes may have been released meanwhile and the frame with them, and
        // scg_special_cursor_stop complains if there is none.
        if (scg->pane[0].is_active && scg->pane[0].cursor.special)
            scg_special_cursor_stop(scg.get());
    }
    bool is_free() const;
    bool may_overwrite() const;
    void run(int action) const;
};

// Of what a filter hides, nothing is taken and nothing replaced.
bool Drop::is_free() const
{
    const Range *source = selection_first_range(scg->view, nullptr, nullptr);
    if (!source)
        return sv_is_region_empty_or_selected(scg->view, &target);
    // The rows seen are counted, not the height. If 4 of 6 source rows are seen, the target needs
    // 4 seen rows from its start, and they may come in several pieces around hidden ones. Cells
    // that are selected count as free, so a short move over its own source raises no question.
    const int count = rows_count(sheet_rows_seen(scg->sheet, source->start.row, source->end.row));
    return std::ranges::all_of(sheet_rows_seen_from(scg->sheet, target.start.row, count), [&](const ColRowIndex &rows) {
        const Range part = {{target.start.col, rows.first}, {target.end.col, rows.last}};
        return sv_is_region_empty_or_selected(scg->view, &part);
    });
}

bool Drop::may_overwrite() const
{
    return is_free() || quadrel_dialog_question_yes_no(wbcg_toplevel(scg_get_wbcg(scg.get())),
                                                       _("The cells dragged will overwrite the contents of the\n"
                                                         "existing cells in that range.  Do you want me to replace\n"
                                                         "the contents in this region?"),
                                                       true);
}

void Drop::run(int action) const
{
    // The grid may have lost its control or view while the menu was open. The question comes last,
    // so that it isn't put for a drop that won't happen.
    if (action == DROP_CANCEL || !scg->wbc || !scg->view || !may_overwrite())
        return;
    if (action > DROP_COPY_VALUES) {
        g_warning("Operation not yet implemented.");
        return;
    }
    const bool moves = action == DROP_MOVE;
    // Takes the selection, not the dragged range, which is why MoveDrag::drop compares the two
    // first. If it is refused, nothing is pasted.
    if (!(moves ? sv_selection_cut(scg->view, scg->wbc) : sv_selection_copy(scg->view, scg->wbc)))
        return;
    const PasteTarget pt = {scg->sheet,
                            {target.start, target.start}, // a filter may hide some of what was taken, and none there
                            action == DROP_COPY_FORMATS  ? PASTE_FORMATS
                            : action == DROP_COPY_VALUES ? PASTE_AS_VALUE
                                                         : PASTE_ALL};
    cmd_paste(scg->wbc, &pt);
}

class MoveDrag final : public RangeDrag {
public:
    // The frame can be pressed just outside the cells, so the offset is kept within the range: for
    // columns 2 to 4, a press at column 5 gives 3, which becomes 2.
    MoveDrag(QdlCanvas *gcanvas, const Range &source, const CellPos &taken)
        : gcanvas(gcanvas), source(source), bound(source),
          taken_col(std::clamp(taken.col - source.start.col, 0, width_of(source) - 1)),
          taken_row(std::clamp(taken.row - source.start.row, 0, height_of(source) - 1))
    {
    }
    void follow(int col, int row) override;
    void drop(const GdkEventButton &event) override;

private:
    QdlCanvas *gcanvas;
    Range source, bound;
    int taken_col, taken_row; // from the first cell
    OwnedTip tip;             // says where the cells would go
};
} // namespace

void MoveDrag::follow(int col, int row)
{
    const int w = width_of(source), h = height_of(source);
    // Keeps the whole range on the sheet at its full size. For a width of 3 taken at offset 2, a
    // pointer at column 1 gives -1, which becomes 0, and the frame covers columns 0 to 2.
    const int left = std::clamp(col - taken_col, 0, SHEET_MAX_COLS - w);
    const int top = std::clamp(row - taken_row, 0, SHEET_MAX_ROWS - h);
    bound = {{left, top}, {left + w - 1, top + h - 1}};
    if (!tip)
        tip.reset(quadrel_create_tooltip());
    gtk_label_set_text(GTK_LABEL(tip.get()), range_name(&bound));
    quadrel_position_tooltip(tip.get(), true);
    gtk_widget_show_all(gtk_widget_get_toplevel(tip.get()));
    show_frame(gcanvas, bound, col, row);
}

void MoveDrag::drop(const GdkEventButton &event)
{
    tip.reset();
    SheetControlGUI *scg = gcanvas->scg;
    // Made before the first return, so that its destructor removes the frame whichever way this
    // function ends.
    const auto drop = std::make_shared<Drop>(Ref<SheetControlGUI>::share(scg), bound);
    const Range *selected = selection_first_range(scg->view, nullptr, nullptr);
    if (selected && !range_equal(selected, &source)) // an undo has selected other cells meanwhile
        return;
    const auto *cause = reinterpret_cast<const GdkEvent *>(&event);
    if (selected && range_equal(selected, &bound)) {
        // Pressed and released in place, the right button means the usual menu; with another
        // button nothing happens.
        if (event.button == 3) // the hand wasn't steady
            scg_context_menu(scg, cause, false, false);
        return;
    }
    if (event.button != 3) {
        drop->run(event.state & GDK_CONTROL_MASK ? DROP_COPY : DROP_MOVE);
        return;
    }
    static const std::vector<PopupMenuElement> elements = {
        {N_("_Move"), nullptr, 0, 0, DROP_MOVE},
        {N_("_Copy"), "gtk-copy", 0, 0, DROP_COPY},
        {N_("Copy _Formats"), nullptr, 0, 0, DROP_COPY_FORMATS},
        {N_("Copy _Values"), nullptr, 0, 0, DROP_COPY_VALUES},
        {"", nullptr, 0, 0, 0},
        {N_("Shift _Down and Copy"), nullptr, 0, 1, DROP_SHIFT_DOWN_COPY},
        {N_("Shift _Right and Copy"), nullptr, 0, 1, DROP_SHIFT_RIGHT_COPY},
        {N_("Shift Dow_n and Move"), nullptr, 0, 1, DROP_SHIFT_DOWN_MOVE},
        {N_("Shift Righ_t and Move"), nullptr, 0, 1, DROP_SHIFT_RIGHT_MOVE},
        {"", nullptr, 0, 0, 0},
        {N_("C_ancel"), nullptr, 0, 0, DROP_CANCEL},
    };
    quadrel_create_popup_menu(
        elements,
        [drop](const PopupMenuElement &element) {
            // The callback has its own share of the Drop, so the frame stays until the menu lets
            // go of the callback, even if no entry is chosen.
            drop->run(element.index);
            return true;
        },
        0, 1, cause);
}

std::unique_ptr<RangeDrag> move_drag_new(QdlCanvas *gcanvas, const Range &source, const CellPos &taken)
{
    return std::make_unique<MoveDrag>(gcanvas, source, taken);
}
