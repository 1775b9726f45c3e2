/*
 * Draws combs on a curved face that show how strongly it bends along its u and v curves. Ranges
 * gives the extent of both parameters, DrawCurvatureCombs spreads curves across one and teeth
 * along the other, and ToothAt finds the foot and the bend of a tooth. The feet and the tips are
 * then joined by a line each. Plane faces get nothing.
 */
#include "app/model/CurvatureComb.h"

#include "bodydl/analysis/TGxAnalysisStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/modeler/bodies/mix.h"

#include <numbers>

namespace {

struct Range {
  double from, to;
  bool isClosed;  // ends where it begins
  double At(double share) const { return from + (to - from) * share; }
};

// Of the parameters u and v of a curved face.
std::pair<Range, Range> Ranges(const MIxFACE& face) {
  constexpr double turn = 2 * std::numbers::pi;
  const Range whole{0, 1, false}, around{0, turn, true};
  if (mix::is_SphericalFace(face)) return {around, {-turn / 4, turn / 4, false}};
  if (mix::is_ToroidalFace(face)) return {around, around};
  // Splines run from 0 to 1 both ways. Whatever is left, planes having been turned away before,
  // runs from 0 to 1 in u and once round in v.
  return {whole, mix::is_SplineFace(face) ? whole : around};
}

struct Tooth {
  OlGePoint3d root;
  OlGeVector3d bend;  // outwards; its length is the curvature of the curve
};

// How the surface bends in the direction of a curve follows from its principal curvatures.
Tooth ToothAt(const MIxFACE& face, const OlGePoint2d& uv, bool alongU) {
  const MIxSURFACE surface = mix::get_surface_equation(face);
  OlGeVector3d du, dv, direction1;
  double curvature1, curvature2;
  mix::eval_surface(surface, uv, du, dv);
  mix::surface_curvature(surface, uv, direction1, curvature1, curvature2);
  const double cosine = (alongU ? du : dv).normalize().dotProduct(direction1);
  // Euler's formula; the cosine is squared, so the sign of either direction does not matter. With
  // principal curvatures 0.1 and 0, a curve at 45 degrees between them gets 0.05.
  const double curvature = curvature1 * cosine * cosine + curvature2 * (1 - cosine * cosine);
  const OlGeVector3d outwards = mix::face_normal(face, uv) * (mix::is_ReverseFace(face) ? -1 : 1);
  return {mix::face_position(face, uv), outwards * curvature};
}

}  // namespace

void DrawCurvatureCombs(const MIxFACE& face, const TGxCurvatureCombAnalysisStyle& style, GRxDrawTarget& target) {
  if (mix::is_PlanarFace(face)) return;
  const auto [rangeU, rangeV] = Ranges(face);
  const auto draw = [&](bool alongU) {
    const Range& along = alongU ? rangeU : rangeV;
    const Range& across = alongU ? rangeV : rangeU;
    const std::int32_t curves = style.GetSurfaceDensity(), teeth = style.GetCombDensity();
    for (std::int32_t curve = 0; curve < curves; ++curve) {
      // Four curves lie at 0, 0.25, 0.5 and 0.75 of a closed range, where 1 would repeat the
      // first, but at 0.125, 0.375, 0.625 and 0.875 of an open one, clear of its ends.
      const double place = across.At(across.isClosed ? double(curve) / curves : (curve + 0.5) / curves);
      std::vector<OlGePoint3d> roots, tips;
      // One tooth more than the density, so that both ends have one; on a closed curve the last
      // falls on the first and closes the strips.
      for (std::int32_t i = 0; i <= teeth; ++i) {
        const double at = along.At(double(i) / teeth);
        const Tooth tooth = ToothAt(face, alongU ? OlGePoint2d(at, place) : OlGePoint2d(place, at), alongU);
        roots.push_back(tooth.root);
        tips.push_back(tooth.root + tooth.bend * style.GetcombScale());
        target.DrawLine(roots.back(), tips.back());
      }
      target.DrawLineStrip(roots);
      target.DrawLineStrip(tips);
    }
  };
  if (style.GetDirOne()) draw(true);
  if (style.GetDirTwo()) draw(false);
}
