#include "core/command/cmd_object.h"

#include "core/base/text.h"
#include "core/command/object_changes.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Deleting

namespace
{
struct CmdObjectsDeleteFields {
    std::vector<Ref<SheetObject>> objects;
    ObjectChanges changes;
};
} // namespace

static bool cmd_objects_delete_undo(QdlCommand *, WorkbookControl *);
static bool cmd_objects_delete_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdObjectsDelete, cmd_objects_delete_undo, cmd_objects_delete_redo, nullptr)

static bool cmd_objects_delete_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectsDelete *>(cmd);
    me->changes.before = object_places(me->sheet);
    for (const Ref<SheetObject> &so : me->objects)
        sheet_object_clear_sheet(so.get());
    me->changes.after = object_places(me->sheet);
    return false;
}

static bool cmd_objects_delete_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectsDelete *>(cmd);
    object_places_change(me->sheet, me->changes.after, me->changes.before);
    return false;
}

static std::vector<Ref<SheetObject>> share(const std::vector<SheetObject *> &objects)
{
    std::vector<Ref<SheetObject>> shared;
    for (SheetObject *so : objects)
        shared.push_back(Ref<SheetObject>::share(so));
    return shared;
}

bool cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(!objects.empty(), true);
    auto *me = CmdObjectsDelete_new();
    me->sheet = sheet_object_get_sheet(objects.front());
    me->objects = share(objects);
    me->descriptor = name ? name : _("Delete Object");
    return command_push_undo(wbc, me);
}

// ---- To the clipboard

void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!objects.empty());
    OwnedRegion contents(cellregion_new(sv_sheet(sv)));
    std::vector<SheetObject *> copied;
    for (SheetObject *so : objects)
        if (SheetObject *copy = sheet_object_dup(so)) {
            SheetObjectAnchor anchor = *sheet_object_get_anchor(copy);
            range_translate(&anchor.cell_bound, -anchor.cell_bound.start.col, -anchor.cell_bound.start.row);
            sheet_object_set_anchor(copy, &anchor);
            contents->objects.insert(contents->objects.begin(), copy);
            copied.push_back(so);
        }
    if (qdl_app_clipboard_take(wbc, sv, contents.release()) && is_cut && !copied.empty())
        cmd_objects_delete(wbc, copied, _("Cut Object"));
}

// ---- Moving, sizing and making

namespace
{
struct CmdObjectsMoveFields {
    std::vector<Ref<SheetObject>> objects;
    std::vector<SheetObjectAnchor> anchors; // the other place of each
    bool objects_created;                   // by what the command stands for: its undo takes them away
    bool first_time = true;
};
} // namespace

static bool cmd_objects_move_swap(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdObjectsMove, cmd_objects_move_swap, cmd_objects_move_swap, nullptr)

static bool cmd_objects_move_swap(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectsMove *>(cmd);
    for (size_t i = 0; i < me->objects.size(); ++i) {
        SheetObject *so = me->objects[i].get();
        if (me->objects_created && !me->first_time) {
            if (sheet_object_get_sheet(so))
                sheet_object_clear_sheet(so);
            else
                sheet_object_set_sheet(so, me->sheet);
        }
        const SheetObjectAnchor here = *sheet_object_get_anchor(so);
        sheet_object_set_anchor(so, &me->anchors[i]);
        me->anchors[i] = here;
    }
    me->first_time = false;
    return false;
}

bool cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                      std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(!objects.empty(), true);
    g_return_val_if_fail(objects.size() == anchors.size(), true);
    auto *me = CmdObjectsMove_new();
    me->sheet = sheet_object_get_sheet(objects.front());
    me->objects = share(objects);
    me->anchors = std::move(anchors);
    me->objects_created = objects_created;
    me->descriptor = name;
    return command_push_undo(wbc, me);
}

// ---- The style of an object, which already has the new one when the command is made

namespace
{
struct CmdObjectFormatFields {
    Ref<SheetObject> so;
    Ref<GObject> style; // the other one
    OwnedText text;     // the same; null for what can't hold one
    bool first_time = true;
};
} // namespace

static bool cmd_object_format_swap(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdObjectFormat, cmd_object_format_swap, cmd_object_format_swap, nullptr)

static bool cmd_object_format_swap(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectFormat *>(cmd);
    if (!std::exchange(me->first_time, false)) {
        GObject *current;
        g_object_get(me->so.get(), "style", &current, nullptr);
        g_object_set(me->so.get(), "style", me->style.get(), nullptr);
        me->style = Ref(current);
        if (!me->text)
            return false;
        char *text;
        g_object_get(me->so.get(), "text", &text, nullptr);
        g_object_set(me->so.get(), "text", me->text.get(), nullptr);
        me->text.reset(text);
    }
    return false;
}

bool cmd_object_format(WorkbookControl *wbc, SheetObject *so, GObject *orig_style, const char *orig_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), true);
    auto *me = CmdObjectFormat_new();
    me->sheet = sheet_object_get_sheet(so);
    me->so = Ref<SheetObject>::share(so);
    me->style = Ref<GObject>::share(orig_style);
    me->text.reset(g_strdup(orig_text));
    me->descriptor = _("Format Object");
    return command_push_undo(wbc, me);
}

// ---- Stacking

namespace
{
struct CmdObjectRaiseFields {
    Ref<SheetObject> so;
    CmdObjectRaiseSelector dir;
    int changed_positions; // how far it went
};
} // namespace

static bool cmd_object_raise_undo(QdlCommand *, WorkbookControl *);
static bool cmd_object_raise_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdObjectRaise, cmd_object_raise_undo, cmd_object_raise_redo, nullptr)

static const struct {
    const char *descriptor;
    int positions;
} raise_kinds[] = {
    {N_("Pull Object to the Front"), 0x3fffffff},
    {N_("Pull Object Forward"), 1},
    {N_("Push Object Backward"), -1},
    {N_("Push Object to the Back"), -0x40000000},
};

// A single step passes over what covers nothing: comments, and what lies in hidden columns or rows.
static int beyond_unseen(SheetObject *so, int positions)
{
    if (abs(positions) != 1)
        return positions;
    const std::vector<SheetObject *> &objects = so->sheet->sheet_objects;
    size_t place = std::ranges::find(objects, so) - objects.begin() - positions;
    const auto is_unseen = [](const SheetObject *other) {
        return IS_CELL_COMMENT(other) || !(other->flags & SO_FLAG_VISIBLE);
    };
    for (const int step = positions; place < objects.size() && is_unseen(objects[place]); place -= step)
        positions += step;
    return positions;
}

static bool cmd_object_raise_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectRaise *>(cmd);
    const int positions = beyond_unseen(me->so.get(), raise_kinds[me->dir].positions);
    me->changed_positions = sheet_object_adjust_stacking(me->so.get(), positions);
    return false;
}

static bool cmd_object_raise_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdObjectRaise *>(cmd);
    if (me->changed_positions)
        sheet_object_adjust_stacking(me->so.get(), -me->changed_positions);
    return false;
}

bool cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), true);
    auto *me = CmdObjectRaise_new();
    me->sheet = sheet_object_get_sheet(so);
    me->so = Ref<SheetObject>::share(so);
    me->dir = dir;
    me->descriptor = _(raise_kinds[dir].descriptor);
    return command_push_undo(wbc, me);
}

// ---- Comments

namespace
{
struct CmdSetCommentFields {
    CellPos pos;
    std::optional<std::string> new_text, old_text; // none: no comment
    bool has_run = false;
    ObjectChanges objects; // a comment that goes comes back with its author
};
} // namespace

static bool cmd_set_comment_undo(QdlCommand *, WorkbookControl *);
static bool cmd_set_comment_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdSetComment, cmd_set_comment_undo, cmd_set_comment_redo, nullptr)

static void set_text(const CmdSetComment *me, const std::optional<std::string> &text)
{
    SheetObject *comment = cell_has_comment_pos(me->sheet, &me->pos);
    if (text && comment)
        cell_comment_text_set(static_cast<QdlComment *>(comment), text->c_str());
    else if (text)
        cell_set_comment(me->sheet, &me->pos, nullptr, text->c_str());
    else if (comment)
        sheet_object_clear_sheet(comment);
}

static bool cmd_set_comment_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSetComment *>(cmd);
    object_places_change(me->sheet, me->objects.after, me->objects.before);
    if (me->old_text)
        set_text(me, me->old_text);
    return false;
}

static bool cmd_set_comment_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSetComment *>(cmd);
    if (!me->has_run) {
        me->objects.before = object_places(me->sheet);
        set_text(me, me->new_text);
        me->objects.after = object_places(me->sheet);
        me->has_run = true;
        return false;
    }
    object_places_change(me->sheet, me->objects.before, me->objects.after);
    if (me->new_text)
        set_text(me, me->new_text);
    return false;
}

bool cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(new_text != nullptr, true);
    auto *me = CmdSetComment_new();
    me->sheet = sheet;
    me->pos = *pos;
    if (*new_text)
        me->new_text = new_text;
    if (const SheetObject *comment = cell_has_comment_pos(sheet, pos)) {
        const char *text = cell_comment_text_get(static_cast<const QdlComment *>(comment));
        me->old_text = text ? text : "";
    }
    me->descriptor = text_printf(*new_text ? _("Setting comment of %s") : _("Clearing comment of %s"),
                                 cmd_cell_pos_name_utility(sheet, pos).c_str());
    return command_push_undo(wbc, me);
}

// ---- Charts

void (*cmd_so_graph_set)(SheetObject *so, GObject *graph);

namespace
{
struct CmdSOGraphConfigFields {
    Ref<SheetObject> so;
    Ref<GObject> new_graph, old_graph;
};
} // namespace

static bool cmd_so_graph_config_undo(QdlCommand *, WorkbookControl *);
static bool cmd_so_graph_config_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdSOGraphConfig, cmd_so_graph_config_undo, cmd_so_graph_config_redo, nullptr)

static bool cmd_so_graph_config_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSOGraphConfig *>(cmd);
    cmd_so_graph_set(me->so.get(), me->old_graph.get());
    return false;
}

static bool cmd_so_graph_config_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSOGraphConfig *>(cmd);
    cmd_so_graph_set(me->so.get(), me->new_graph.get());
    return false;
}

bool cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), true);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), true);
    g_return_val_if_fail(new_graph != nullptr && old_graph != nullptr, true);
    g_return_val_if_fail(cmd_so_graph_set != nullptr, true);
    auto *me = CmdSOGraphConfig_new();
    me->sheet = sheet_object_get_sheet(so);
    me->size = 10;
    me->so = Ref<SheetObject>::share(so);
    me->new_graph = Ref<GObject>::share(new_graph);
    me->old_graph = Ref<GObject>::share(old_graph);
    me->descriptor = _("Reconfigure Graph");
    return command_push_undo(wbc, me);
}
