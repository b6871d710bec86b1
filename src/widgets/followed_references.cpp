#include "widgets/followed_references.h"

#include "core/formula/reference_text.h"
#include "core/sheet/sheet.h"

void FollowedReferences::read(const char *text, QdlExprEntryFlags flags, Sheet *sheet, const Replace &replace)
{
    references.clear();
    for (const FoundReference &found : references_in(text, flags, sheet)) {
        const auto &[a, b] = found.ref;
        if (b.sheet && b.sheet != a.sheet) // cells that move on one of several sheets leave it as it is
            continue;
        Range cells = {{a.col, a.row}, {b.col, b.row}};
        range_normalize(&cells);
        const size_t index = references.size();
        references.push_back({found, std::make_unique<FollowedRange>(a.sheet ? a.sheet : sheet, cells,
                                                                     [=, this] { follow(index, sheet, replace); })});
    }
}

void FollowedReferences::follow(size_t index, Sheet *sheet, const Replace &replace)
{
    FoundReference &found = references[index].found;
    std::string text = value_error_name(ERROR_REF, true);
    if (const auto cells = references[index].cells->get()) {
        RangeRef &ref = found.ref;
        if (cells->sheet != (ref.a.sheet ? ref.a.sheet : sheet))
            ref.a.sheet = cells->sheet;
        ref.b.sheet = nullptr;
        ref.a.col = cells->range.start.col;
        ref.a.row = cells->range.start.row;
        ref.b.col = cells->range.end.col;
        ref.b.row = cells->range.end.row;
        ParsePos pp;
        text.clear();
        rangeref_as_string(text, qdl_expr_conventions_default, &ref, parse_pos_init_sheet(&pp, sheet));
    }
    const int start = found.start, end = found.end, longer = int(g_utf8_strlen(text.c_str(), -1)) - (end - start);
    found.end += longer;
    for (size_t i = index + 1; i < references.size(); ++i) {
        references[i].found.start += longer;
        references[i].found.end += longer;
    }
    replace(start, end, text);
}
