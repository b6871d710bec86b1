// The operations of outlined views, for the classes that replace and call them.

#pragma once

#include "charts/view.h"

void outlined_view_size_request(OvgView *view, OvgViewRequisition *req);
void outlined_view_size_allocate(OvgView *view, const OvgViewAllocation *allocation);
void outlined_view_render(OvgView *view, const OvgViewAllocation *bbox);
