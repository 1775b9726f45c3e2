#pragma once

#include <cstdint>

class Canvas;
class TGxAnalysisStyle;

// Says what the colours of a draft or curvature analysis stand for, at the right edge of a panel. Other styles need
// none.
void DrawLegend(Canvas& canvas, std::int32_t panel, TGxAnalysisStyle& style);
