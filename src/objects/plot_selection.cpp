/*
 * Fills a plot with series from the selected cells. The plot's description is first put into the
 * terms of `sv_selection_to_series`, which decides what range serves which dimension. Each result
 * then becomes a series whose name and data are expressions on the sheet's cells, not copies of
 * their values.
 */
#include "objects/plot_selection.h"

#include "charts/series.h"
#include "core/workbook/sheet_view.h"
#include "objects/chart_data.h"
#include "objects/plot_series.h"

// Keeps the order and number of `desc.dim`, because the index of a found range is used later as
// the index of the series' dimension.
static std::vector<PlotDimension> dimensions_of(const OvgPlotDesc &desc)
{
    std::vector<PlotDimension> dimensions;
    for (unsigned i = 0; i < desc.num_dim; ++i) {
        const OvgSeriesDimDesc &dim = desc.dim[i];
        // What the series' editor doesn't offer isn't filled from here either.
        const auto priority =
            dim.priority == OVG_DIM_HIDDEN ? PLOT_DIMENSION_ERRORS : PlotDimensionPriority(dim.priority);
        // A table has one column of places for all its series.
        dimensions.push_back(
            {priority, PlotDimensionKind(dim.val_type), dim.is_shared || dim.val_type == OVG_DIM_INDEX});
    }
    return dimensions;
}

void sv_selection_to_plot(const SheetView *sv, OvgPlot *plot)
{
    const OvgPlotDesc &desc = *ovg_plot_description(plot);
    Sheet *sheet = sv->sheet;
    const auto cells = [sheet](const Range &r) { return qdl_expr_new_constant(value_new_cellrange_r(sheet, &r)); };
    for (const PlotSeries &found : sv_selection_to_series(sv, dimensions_of(desc), desc.num_series_max)) {
        OvgSeries *series = ovg_plot_new_series(plot);
        // When the plot gives no further series, those already made stay.
        if (!series)
            return;
        if (found.name) {
            const CellRef ref = {sheet, found.name->col, found.name->row, false, false};
            ovg_series_set_name(
                series, static_cast<OvDataScalar *>(qdl_ov_data_scalar_new_expr(sheet, qdl_expr_new_cellref(&ref))));
        }
        // Gaps are normal: with shared labels and then values, the second series has only entry 1,
        // as the first holds the labels.
        for (size_t i = 0; i < found.data.size(); ++i)
            if (found.data[i])
                ovg_series_set_dim(series, int(i),
                                   desc.dim[i].val_type == OVG_DIM_MATRIX
                                       ? qdl_ov_data_matrix_new_expr(sheet, cells(*found.data[i]))
                                       : qdl_ov_data_vector_new_expr(sheet, cells(*found.data[i])));
    }
}
