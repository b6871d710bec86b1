#include "core/workbook/sheet_view.h"

#include "core/sheet/sheet.h"
#include "core/workbook/sheet_control.h"

GType sheet_view_get_type()
{
    static const GType type =
        object_class_register<SheetView, SheetViewFields, SheetViewClass>("SheetView", G_TYPE_OBJECT, nullptr);
    return type;
}

SheetView *sheet_view_new(Sheet *sheet, WorkbookView *wbv)
{
    auto *sv = static_cast<SheetView *>(g_object_new(sheet_view_get_type(), nullptr));
    sv->selections = {{{0, 0}, {0, 0}}};
    sheet_attach_view(sheet, sv);
    sv->wbv = wbv;
    return sv;
}

void sv_attach_control(SheetView *sv, SheetControl *sc)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(sc->view == nullptr);
    sv->controls.push_back(sc);
    sc->view = sv;
    sc->sheet = sv->sheet;
}

void sv_detach_control(SheetControl *sc)
{
    g_return_if_fail(IS_SHEET_VIEW(sc->view));
    std::erase(sc->view->controls, sc);
    sc->view = nullptr;
}
