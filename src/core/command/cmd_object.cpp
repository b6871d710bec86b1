/*
 * Undoable commands on the objects lying on a sheet: deleting, moving, restyling, restacking,
 * commenting and charts, besides copying objects to the clipboard. The `cmd_` functions check
 * their arguments, fill in a command with what it needs to go both ways, and hand it to
 * `command_push_undo`. The commands hold references to their objects, so that one taken off its
 * sheet stays alive for undo. Some keep separate old and new states, others a single "other" state
 * which they swap with the present one, so that undo is simply redo again. The sheet's object list
 * runs from the topmost object to the lowest, and the stacking code counts by that.
 */
#include "core/command/cmd_object.h"

#include "base/text.h"
#include "core/command/object_changes.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <functional>

// ---- Deleting

namespace
{
// Takes objects off their sheet, with the state of the sheet's objects recorded on both sides of
// the removal. Undo goes from `after` back to `before`, rather than adding the objects one by one.
struct CmdObjectsDelete : QdlCommand {
    // These references keep the objects alive while no sheet holds them.
    std::vector<Ref<SheetObject>> objects;
    ObjectChanges changes;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdObjectsDelete::redo(WorkbookControl *)
{
    // Must come before the loop, as undo returns to this state. It's taken anew on each redo.
    changes.before = object_places(sheet);
    for (const Ref<SheetObject> &so : objects)
        (void)sheet_object_clear_sheet(so.get());
    changes.after = object_places(sheet);
    return Outcome::DONE;
}

Outcome CmdObjectsDelete::undo(WorkbookControl *)
{
    object_places_change(sheet, changes.after, changes.before);
    return Outcome::DONE;
}

// Adds a reference to each object for a command to keep; the caller's pointers stay as they were.
static std::vector<Ref<SheetObject>> share(const std::vector<SheetObject *> &objects)
{
    std::vector<Ref<SheetObject>> shared;
    for (SheetObject *so : objects)
        shared.push_back(Ref<SheetObject>::share(so));
    return shared;
}

// All the objects should lie on one sheet: it's read from the first, and the state for undo is
// recorded for that sheet alone. An empty list is refused before `front()` is reached. Without a
// name a general descriptor is used.
Outcome cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(!objects.empty(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectsDelete>();
    cmd->sheet = sheet_object_get_sheet(objects.front());
    cmd->objects = share(objects);
    cmd->descriptor = name ? name : _("Delete Object");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- To the clipboard

void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!objects.empty());
    // Owned here until `release()` hands it over to the clipboard.
    OwnedRegion contents(cellregion_new(sv_sheet(sv)));
    std::vector<SheetObject *> copied;
    for (SheetObject *so : objects)
        if (SheetObject *copy = sheet_object_dup(so)) {
            SheetObjectAnchor anchor = *sheet_object_get_anchor(copy);
            // Shifts the anchor so that its cells begin at column 0, row 0, with their extent
            // kept: columns 3 to 5 and rows 4 to 7 become columns 0 to 2 and rows 0 to 3.
            range_translate(&anchor.cell_bound, -anchor.cell_bound.start.col, -anchor.cell_bound.start.row);
            sheet_object_set_anchor(copy, &anchor);
            // Inserting at the front turns the order round: objects given as a, b, c end up as c,
            // b, a.
            contents->objects.insert(contents->objects.begin(), copy);
            // Notes the original, not the copy. An object that couldn't be duplicated isn't
            // listed, so a cut leaves it on the sheet instead of losing it.
            copied.push_back(so);
        }
    // The originals go only after the clipboard has taken the copies; if it refuses, a cut deletes
    // nothing.
    if (qdl_app_clipboard_take(wbc, sv, contents.release()) && is_cut && !copied.empty())
        (void)cmd_objects_delete(wbc, copied, _("Cut Object"));
}

// ---- Moving, sizing and making

namespace
{
// Swaps the anchors of objects with the stored ones, so running it twice gives back the first
// state and undo can call redo. For objects that were just created it also puts them on the sheet
// or takes them off in turn.
struct CmdObjectsMove : QdlCommand {
    std::vector<Ref<SheetObject>> objects;
    std::vector<SheetObjectAnchor> anchors; // the other place of each
    bool objects_created;                   // by what the command stands for: its undo takes them away
    // On the first run created objects are already on the sheet, and taking them off then would
    // undo their creation at once.
    bool first_time = true;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

Outcome CmdObjectsMove::redo(WorkbookControl *)
{
    for (size_t i = 0; i < objects.size(); ++i) {
        SheetObject *so = objects[i].get();
        // From the second run on, whether an object has a sheet tells the direction: undo finds it
        // there and removes it, the next redo finds it gone and puts it back.
        if (objects_created && !first_time) {
            if (sheet_object_get_sheet(so))
                (void)sheet_object_clear_sheet(so);
            else
                (void)sheet_object_set_sheet(so, sheet);
        }
        // Copied before the new anchor is set, as the pointer leads to the object's own anchor.
        // With the object at A and B stored, this run leaves it at B with A stored, and the next
        // turns that round.
        const SheetObjectAnchor here = *sheet_object_get_anchor(so);
        sheet_object_set_anchor(so, &anchors[i]);
        anchors[i] = here;
    }
    first_time = false;
    return Outcome::DONE;
}

// `anchors` holds the new place of each object, at the same index, hence the check for equal
// sizes. Newly created objects must be on their sheet by now, as the command takes its sheet from
// the first one.
Outcome cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                         std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(!objects.empty(), Outcome::REFUSED);
    g_return_val_if_fail(objects.size() == anchors.size(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectsMove>();
    cmd->sheet = sheet_object_get_sheet(objects.front());
    cmd->objects = share(objects);
    cmd->anchors = std::move(anchors);
    cmd->objects_created = objects_created;
    cmd->descriptor = name;
    return command_push_undo(wbc, std::move(cmd));
}

// ---- The style of an object, which already has the new one when the command is made

namespace
{
struct CmdObjectFormat : QdlCommand {
    Ref<SheetObject> so;
    Ref<GObject> style; // the other one
    OwnedText text;     // the same; null for what can't hold one
    bool first_time = true;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

Outcome CmdObjectFormat::redo(WorkbookControl *)
{
    // The first run changes nothing but the flag, since the object already has the new style and
    // `style` holds the old one. Each later run swaps the two.
    if (!std::exchange(first_time, false)) {
        GObject *current;
        g_object_get(so.get(), "style", &current, nullptr);
        g_object_set(so.get(), "style", style.get(), nullptr);
        // `g_object_get` returns a reference of our own, which `style` takes over; likewise the
        // text below is a copy to be freed, which `text` takes over.
        style = Ref(current);
        if (!text)
            return Outcome::DONE;
        char *current_text;
        g_object_get(so.get(), "text", &current_text, nullptr);
        g_object_set(so.get(), "text", text.get(), nullptr);
        text.reset(current_text);
    }
    return Outcome::DONE;
}

// `orig_style` and `orig_text` are what the object had before the change. A null text stays null
// through `g_strdup`, and then the command leaves the object's text alone.
Outcome cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style, const char *orig_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectFormat>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->so = Ref<SheetObject>::share(so);
    cmd->style = Ref<GObject>::share(orig_style);
    cmd->text.reset(g_strdup(orig_text));
    cmd->descriptor = _("Format Object");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Stacking

namespace
{
struct CmdObjectRaise : QdlCommand {
    Ref<SheetObject> so;
    CmdObjectRaiseSelector dir;
    // Measured afresh by each redo just before the move. Being a count without filter buttons, it
    // still holds when buttons have come or gone before the undo.
    int above; // how many others lay above it

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

// Indexed by `CmdObjectRaiseSelector`, so the rows must stay in the order of its values. Positive
// positions go up, towards the start of the object list. `N_` only marks the texts; they are
// translated where the descriptor is set.
static const struct {
    const char *descriptor;
    int positions;
} raise_kinds[] = {
    {N_("Pull Object to the Front"), 0x3fffffff},
    {N_("Pull Object Forward"), 1},
    {N_("Push Object Backward"), -1},
    {N_("Push Object to the Back"), -0x40000000},
};

// The buttons of filters come and go with them, and don't count.
static bool is_filter_button(const SheetObject *so)
{
    return object_is_a(so, qdl_filter_field_get_type());
}

// Objects before `so` in the list lie above it. It must be on a sheet, as the list is reached
// through it.
static int count_above(const SheetObject *so)
{
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    return int(std::count_if(objects.begin(), std::ranges::find(objects, so), std::not_fn(is_filter_button)));
}

// A single step passes over what covers nothing: comments, and what lies in hidden columns or rows.
static int beyond_unseen(SheetObject *so, int positions)
{
    if (abs(positions) != 1)
        return positions;
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    // The index of the neighbour to be passed: one less going up, one more going down. For the
    // topmost object going up it wraps round to a huge value, which the bound in the loop catches
    // like the other end of the list.
    size_t place = std::ranges::find(objects, so) - objects.begin() - positions;
    const auto is_unseen = [](const SheetObject *other) {
        return IS_CELL_COMMENT(other) || is_filter_button(other) || !(other->flags & SO_FLAG_VISIBLE);
    };
    // Lengthens the move by one for each unseen neighbour. With a drawing, a comment and `so` in
    // the list and a step of 1, the comment at index 1 makes it 2, and the visible drawing at
    // index 0 ends the loop. `step` keeps the direction while `positions` grows.
    for (const int step = positions; place < objects.size() && is_unseen(objects[place]); place -= step)
        positions += step;
    return positions;
}

Outcome CmdObjectRaise::redo(WorkbookControl *)
{
    above = count_above(so.get());
    sheet_object_adjust_stacking(so.get(), beyond_unseen(so.get(), raise_kinds[dir].positions));
    return Outcome::DONE;
}

Outcome CmdObjectRaise::undo(WorkbookControl *)
{
    int moved = 1;
    // A positive distance means more objects lie above than before, so the object must rise; a
    // negative one lowers it. Pulled from under two others to the front, it has 0 above against 2,
    // so it goes down by 2. The loop measures again after each move and ends when the count agrees
    // or nothing moved, which keeps it from running forever.
    while (const int distance = moved ? count_above(so.get()) - above : 0)
        moved = sheet_object_adjust_stacking(so.get(), distance); // less far, where it passes over buttons
    return Outcome::DONE;
}

Outcome cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectRaise>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->so = Ref<SheetObject>::share(so);
    cmd->dir = dir;
    cmd->descriptor = _(raise_kinds[dir].descriptor);
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Comments

namespace
{
struct CmdSetComment : QdlCommand {
    CellPos pos;
    std::optional<std::string> new_text, old_text; // none: no comment
    bool has_run = false;
    ObjectChanges objects; // a comment that goes comes back with its author

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void set_text(const std::optional<std::string> &text) const;
};
} // namespace

// Brings the cell to the given text: rewrites a comment that is there, makes one where there is
// none, or removes it when `text` is none. With neither text nor comment it does nothing.
void CmdSetComment::set_text(const std::optional<std::string> &text) const
{
    SheetObject *comment = cell_has_comment_pos(sheet, &pos);
    if (text && comment)
        cell_comment_text_set(static_cast<QdlComment *>(comment), text->c_str());
    else if (text)
        cell_set_comment(sheet, &pos, nullptr, text->c_str());
    else if (comment)
        (void)sheet_object_clear_sheet(comment);
}

Outcome CmdSetComment::undo(WorkbookControl *)
{
    // The objects come first, so that a removed comment is back when `set_text` looks for it and
    // gets its text rewritten, instead of a new one being made. Without an old text, this step
    // alone takes the added comment away.
    object_places_change(sheet, objects.after, objects.before);
    if (old_text)
        set_text(old_text);
    return Outcome::DONE;
}

Outcome CmdSetComment::redo(WorkbookControl *)
{
    // Only the first run makes the change through `set_text` and records the objects around it.
    // Later runs replay that record, so the same comment returns, and then set the text again.
    if (!has_run) {
        objects.before = object_places(sheet);
        set_text(new_text);
        objects.after = object_places(sheet);
        has_run = true;
        return Outcome::DONE;
    }
    object_places_change(sheet, objects.before, objects.after);
    if (new_text)
        set_text(new_text);
    return Outcome::DONE;
}

Outcome cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(new_text != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdSetComment>();
    cmd->sheet = sheet;
    cmd->pos = *pos;
    // An empty text means clearing: `new_text` stays none, and redo removes the comment.
    if (*new_text)
        cmd->new_text = new_text;
    if (const SheetObject *comment = cell_has_comment_pos(sheet, pos)) {
        const char *text = cell_comment_text_get(static_cast<const QdlComment *>(comment));
        // A comment without text is kept as an empty string, since none would tell undo that there
        // was no comment at all.
        cmd->old_text = text ? text : "";
    }
    cmd->descriptor = text_printf(*new_text ? _("Setting comment of %s") : _("Clearing comment of %s"),
                                  cmd_cell_pos_name_utility(sheet, pos).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Charts

void (*cmd_so_graph_set)(SheetObject *so, GObject *graph);

namespace
{
struct CmdSOGraphConfig : QdlCommand {
    Ref<SheetObject> so;
    // Both are held throughout, so that either can be put back however often the command is undone
    // and redone.
    Ref<GObject> new_graph, old_graph;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdSOGraphConfig::undo(WorkbookControl *)
{
    cmd_so_graph_set(so.get(), old_graph.get());
    return Outcome::DONE;
}

Outcome CmdSOGraphConfig::redo(WorkbookControl *)
{
    cmd_so_graph_set(so.get(), new_graph.get());
    return Outcome::DONE;
}

// The caller supplies both graphs; the old one isn't read from the object. Neither may be null, as
// each gets passed to `cmd_so_graph_set` in its turn.
Outcome cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    g_return_val_if_fail(new_graph != nullptr && old_graph != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(cmd_so_graph_set != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdSOGraphConfig>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->size = 10;
    cmd->so = Ref<SheetObject>::share(so);
    cmd->new_graph = Ref<GObject>::share(new_graph);
    cmd->old_graph = Ref<GObject>::share(old_graph);
    cmd->descriptor = _("Reconfigure Graph");
    return command_push_undo(wbc, std::move(cmd));
}
