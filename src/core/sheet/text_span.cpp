#include "core/sheet/text_span.h"

struct RowSpans {
    std::vector<CellSpanInfo> spans; // from left to right
};

void row_spans_free(RowSpans *spans)
{
    delete spans;
}
