// Series along a row or down a column: numbers that grow by a step or by a factor, and dates.

#pragma once

#include "core/format/format.h"
#include "core/sheet/colrow.h"
#include "tools/dao.h"

enum SeriesType { SERIES_LINEAR, SERIES_GROWTH, SERIES_DATE };
enum SeriesDateUnit { SERIES_DAY, SERIES_WEEKDAY, SERIES_MONTH, SERIES_YEAR };

struct FillSeriesSpecs {
    SeriesType type = SERIES_LINEAR;
    SeriesDateUnit date_unit = SERIES_DAY;
    bool is_cols = false; // along a row, through the columns
    // Dates are those of the workbook. Without a stop the series fills the output. Without a step it goes evenly from the
    // start to the stop; weekdays, months and years then go one by one.
    double start = 0;
    std::optional<double> step, stop;
    std::vector<double> terms; // these two are set by the engine
    ColRowIndexList rows;      // that a column's terms get: a filter may hide others between them
    // How the start is shown, and so the others, where it goes with the type of the series; may be null.
    Counted<StyleFormat, style_format_ref, style_format_unref> format = {};
};

// Its parameters are a FillSeriesSpecs.
Outcome fill_series_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);
