/*
 * Holds the curves and polylines of an outline and passes them to a draw target, a display list or
 * a stream. It owns its curves: the constructors copy them and AddCurve takes them over. Null is
 * kept out on the way in, so the loops here use the curves without a test.
 */
#include "framework/outlines/WireGeometry.h"

#include "framework/outlines/OutlineBudget.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/view/TGxGraphicsContext.h"

namespace {

// The budget is charged by this; the drawing calls are not given it.
constexpr double c_degreesOfASegment = 5;  // about as targets draw curves

const GRxCurve& CachedCurve(WireGeometry::CurveCache& cache, OlGeCurve3d* curve) {
  // The key is an address, so an entry must not outlive its curve: another curve made at the same
  // address would be drawn as the old one.
  GRxCurve*& cached = cache[curve];
  if (!cached) cached = new GRxCurve(curve);
  return *cached;
}

}  // namespace

WireGeometry::WireGeometry(const std::vector<OlGeCurve3d*>& curves,
                           const std::vector<std::vector<OlGePoint3d>>& polylines)
    : m_polylines(polylines) {
  for (const OlGeCurve3d* curve : curves)
    if (curve) m_curves.emplace_back(curve->copy());
}

WireGeometry::WireGeometry(const WireGeometry& other) : m_polylines(other.m_polylines) {
  for (const auto& curve : other.m_curves) m_curves.emplace_back(curve->copy());
}

// Taking the value serves both copy and move, and a copy that fails leaves this object as it was.
// The old curves are freed with the parameter.
WireGeometry& WireGeometry::operator=(WireGeometry other) noexcept {
  m_curves.swap(other.m_curves);
  m_polylines.swap(other.m_polylines);
  return *this;
}

WireGeometry WireGeometry::Box(const BBox& box) {
  const OlGePoint3d &a = box.min, &b = box.max;
  WireGeometry edges;
  // Two closed loops of four edges, at the least and the greatest y, then the four edges along y
  // that join them.
  for (const double y : {a.y, b.y})
    edges.AddPolyline({{a.x, y, a.z}, {b.x, y, a.z}, {b.x, y, b.z}, {a.x, y, b.z}, {a.x, y, a.z}});
  for (const double x : {a.x, b.x})
    for (const double z : {a.z, b.z}) edges.AddPolyline({{x, a.y, z}, {x, b.y, z}});
  return edges;
}

void WireGeometry::AddCurve(std::unique_ptr<OlGeCurve3d> curve) {
  if (curve) m_curves.push_back(std::move(curve));
}

void WireGeometry::TransformBy(const OlGeMatrix3d& matrix) {
  for (const auto& curve : m_curves) curve->transformBy(matrix);
  for (std::vector<OlGePoint3d>& polyline : m_polylines)
    for (OlGePoint3d& point : polyline) point.transformBy(matrix);
}

void WireGeometry::Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) const {
  if (!context) return;
  GRxDrawTarget* target = context->GetDrawTarget();
  const GRxPushedState state(target, GRxState::ModelingMatrix);
  target->SetModelingMatrix(target->GetModelingMatrix() * matrix);
  OutlineBudget budget;
  for (const auto& curve : m_curves) {
    // The budget is charged but its answer is not used, so all curves and polylines are drawn.
    budget.Spend(OutlineBudget::c_visit + curve->segmentsFor(0, c_degreesOfASegment, 0));
    if (cache) target->DrawCurve(CachedCurve(*cache, curve.get()));
    target->DrawCurve(curve.get());
  }
  for (const std::vector<OlGePoint3d>& polyline : m_polylines) {
    budget.Spend(OutlineBudget::c_visit + std::ssize(polyline));
    target->DrawLineStrip(polyline);
  }
}

void WireGeometry::AddTo(const RSeRef<TGxDisplayList>& list, const OlGeMatrix3d* matrix) const {
  if (matrix) {
    // A copy is moved because TransformBy changes the curves in place, and this object must stay
    // as it is.
    WireGeometry moved = *this;
    moved.TransformBy(*matrix);
    return moved.AddTo(list, nullptr);
  }
  for (const auto& curve : m_curves) TGxDisplayListBuilder::GenItem(list, curve.get());
  // Starting at 1 yields nothing for an empty polyline or a single point; five points give four
  // lines.
  for (const std::vector<OlGePoint3d>& polyline : m_polylines)
    for (std::size_t i = 1; i < polyline.size(); ++i)
      TGxDisplayListBuilder::GenItemLine(list, polyline[i - 1], polyline[i]);
}

void RSeCodec<WireGeometry>::Save(const WireGeometry& wires, RSeStream& stream) {
  stream.Write(static_cast<std::uint32_t>(wires.m_curves.size()));
  for (const auto& curve : wires.m_curves) SaveOlGeCurve3dObject(curve.get(), stream);
  RSeCodec<std::vector<std::vector<OlGePoint3d>>>::Save(wires.m_polylines, stream);
}

void RSeCodec<WireGeometry>::Load(WireGeometry& wires, RSeStream& stream) {
  LoadCurves(wires, stream);
  RSeCodec<std::vector<std::vector<OlGePoint3d>>>::Load(wires.m_polylines, stream);
}

void RSeCodec<WireGeometry>::LoadCurves(WireGeometry& wires, RSeStream& stream) {
  constexpr std::uint32_t leastBytes = 4;  // of a stored curve
  // Adds to what wires already holds. A curve that loads as null is left out but still counted
  // off.
  for (std::uint32_t left = stream.ReadCount(leastBytes); left; --left)
    wires.AddCurve(std::unique_ptr<OlGeCurve3d>(LoadOlGeCurve3dObject(stream, stream.GetSegment())));
}
