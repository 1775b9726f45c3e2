#pragma once

#include "host/modeler/bodies/MIxENTITY.h"

class GRxDrawTarget;
class TGxCurvatureCombAnalysisStyle;

// Draws combs on curves of a face: lines that stand on the outside of the bend, as long as the curve is bent there.
void DrawCurvatureCombs(const MIxFACE& face, const TGxCurvatureCombAnalysisStyle& style, GRxDrawTarget& target);
