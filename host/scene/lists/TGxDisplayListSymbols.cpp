/*
 * Draws, picks and measures lines, markers, texts and cones. Lines and markers pass on their
 * stored values, while texts and cones first work out a shape from their fields. For a text,
 * Baseline finds the start and the two directions, and Rectangle derives from them the area that
 * the box and the pick use. Both depend on the attributes in force, so one item can have another
 * place and size in another context. A cone is cut into facets anew for each drawing, box or pick,
 * so the three use the same shape.
 */
#include "host/scene/lists/TGxDisplayListSymbols.h"

#include "host/graphics/images/GRxTextStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"

#include <algorithm>
#include <cmath>
#include <numbers>

RSE_REGISTER_FIELDS(TGxDisplayListLine, TGxDisplayListItem, RSeField(&Self::m_start).Named(u"Start"),
                    RSeField(&Self::m_end).Named(u"End"))

RSE_REGISTER_FIELDS(TGxDisplayListPoint, TGxDisplayListItem, RSeField(&Self::m_position).Named(u"Position"),
                    RSeField(&Self::m_kind).Named(u"Kind"), RSeField(&Self::m_weighted).Named(u"Weighted"))

RSE_REGISTER_FIELDS(TGxDisplayListText, TGxDisplayListItem, RSeField(&Self::m_text).Named(u"Text"),
                    RSeField(&Self::m_position).Named(u"Position"), RSeField(&Self::m_direction).Named(u"Direction"),
                    RSeField(&Self::m_textStyle).Named(u"Text style"), RSeField(&Self::m_hotSpot).Named(u"Hot spot"))

RSE_REGISTER_FIELDS(TGxDisplayListCone, TGxDisplayListItem, RSeField(&Self::m_point).Named(u"Point"),
                    RSeField(&Self::m_axis).Named(u"Axis"), RSeField(&Self::m_apex).Named(u"Apex"),
                    RSeField(&Self::m_base).Named(u"Base"), RSeField(&Self::m_radius).Named(u"Radius"))

static bool Answer(const TGxPickRegion::Hit& nearest, OlGePoint3d& hit) {
  // On a miss hit keeps the caller's value, and the result tells whether it may be read.
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

// --- Line and point --------------------------------------------------------------------------------------------------

void TGxDisplayListLine::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  static constexpr std::uint32_t c_segment[] = {0, 1};
  graphics->GetDrawTarget()->DrawLineSet(std::array{GRxPoint3f(m_start), GRxPoint3f(m_end)}, c_segment);
}

bool TGxDisplayListLine::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  TGxPickRegion::Hit nearest;
  context->Region().HitSegment(m_start, m_end, nearest);
  return Answer(nearest, hit);
}

void TGxDisplayListPoint::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  graphics->GetDrawTarget()->DrawMarker3D(m_position, m_kind);
}

bool TGxDisplayListPoint::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  TGxPickRegion::Hit nearest;
  context->Region().HitPoint(m_position, nearest);
  return Answer(nearest, hit);
}

// --- Text ------------------------------------------------------------------------------------------------------------

// From the manager in force, else from that of all scenes, else a default font.
const GRxTextStyle& TGxDisplayListText::Style(const TGxPrimAttrCtx* attributes) const {
  // Static, because a reference to it is returned and must outlive the call.
  static const GRxTextStyle plain;
  const auto* inForce =
      attributes ? RSe::Cast<TGxTextStyleManagerPrimAttr>(attributes->Find(TGxPrimitiveAttrType::TextStyleManager))
                 : nullptr;
  // The search goes on when a manager is null or does not know the number. If the one in force has
  // no style 7, the one of all scenes is asked for 7 before the default is taken.
  for (TGxTextStyleManager* manager :
       {inForce ? inForce->GetTextStyleManager() : nullptr, TGxSceneManager::Get()->GetTextStyleManager()})
    if (const GRxTextStyle* style = manager ? manager->GetStyle(m_textStyle) : nullptr) return *style;
  return plain;
}

static const TGxWorkplaneLabelPrimAttr* LabelIn(const TGxPrimAttrCtx* attributes) {
  const TGxPrimitiveAttr* found = attributes ? attributes->Find(TGxPrimitiveAttrType::WorkplaneLabel) : nullptr;
  return RSe::Cast<TGxWorkplaneLabelPrimAttr>(found);
}

// How high the capitals of a label are, and as far from the borders: a share of its plane, less for a long text.
static double LabelHeight(const TGxWorkplaneLabelPrimAttr& label, double widthInHeights) {
  constexpr double c_ofMeanSide = 0.045, c_mostOfHeight = 0.25;
  const double wide = std::abs(label.GetTo().x - label.GetFrom().x),
               high = std::abs(label.GetTo().y - label.GetFrom().y);
  // For a plane of 100 by 60 and a text 8 heights wide the candidates are 0.045 * 80 = 3.6, 0.25 *
  // 60 = 15 and 100 / 10 = 10, so 3.6 wins. At 38 heights the last becomes 100 / 40 = 2.5 and
  // wins. The 2 added there leaves one height free at either end.
  return std::min({c_ofMeanSide * (wide + high) / 2, c_mostOfHeight * high, wide / (widthInHeights + 2)});
}

// A label keeps its place in the plane, but is never seen mirrored or on its head.
static void DrawLabel(GRxDrawTarget& target, OlGePoint3d start, OlGeVector3d along, OlGeVector3d up,
                      const WString& text, const GRxTextStyle& style) {
  GRxTextStyleTemplate fitted = style.GetTemplate();
  // Baseline puts the scale of a label into the length of its vectors: a style height of 10 and a
  // length of 0.36 give 3.6.
  fitted.height *= static_cast<float>(along.length());
  // Written as a negation so that a height that is not a number also ends here.
  if (!(fitted.height > 0)) return;

  const OlGeMatrix3d toScreen =
      target.GetCamera().GetProjectionMatrix() * target.GetCamera().GetViewingMatrix() * target.GetModelingMatrix();
  // Both directions are taken as they appear on the screen, measured from the start of the text.
  const OlGeVector3d right = toScreen * (start + along) - toScreen * start,
                     top = toScreen * (start + up) - toScreen * start;
  // The second test is the sign of the cross product of right and top. With right (1, 0) and top
  // (0, -1) it is -1: the text is mirrored but does not run left.
  const bool runsLeft = right.x < 0, isMirrored = right.x * top.y < right.y * top.x;
  // The start moves to the far end before the direction is reversed, so the text covers the same
  // stretch. The width comes from the unfitted style because along already carries the scale.
  if (runsLeft) start = start + along * style.Width(text), along = -along;
  // Reversing along also swaps the handedness, so up must turn when exactly one of the two holds.
  // A text on its head, right (-1, 0) and top (0, -1), runs left unmirrored and needs both turns;
  // one seen from behind, right (-1, 0) and top (0, 1), needs just the first.
  if (runsLeft != isMirrored) start = start + up * style.Height(), up = -up;
  target.DrawText(start, along, up, text, GRxTextStyle(fitted));
}

// The vectors are as long as a unit of the style: 1, unless the text is fitted into the corner of a work plane.
TGxDisplayListText::Frame TGxDisplayListText::Baseline(const TGxPrimAttrCtx* attributes) const {
  OlGeVector3d along = m_direction, up;
  along.normalize();
  if (attributes && attributes->Find(TGxPrimitiveAttrType::Billboard))
    along = OlGeVector3d::kXAxis, up = OlGeVector3d::kYAxis;  // along the screen
  else if (along.isParallelTo(OlGeVector3d::kZAxis)) up = OlGeVector3d::kYAxis;
  else up = OlGeVector3d::kZAxis.crossProduct(along).normalize();

  const GRxTextStyle& style = Style(attributes);
  // The height is a divisor below, so a style without one is treated as ordinary text.
  if (const TGxWorkplaneLabelPrimAttr* label = LabelIn(attributes); label && style.Height() > 0) {
    const double height = LabelHeight(*label, style.Width(m_text) / style.Height()), scale = height / style.Height();
    // The position is the upper left corner here and the hot spot is not used. The text starts one
    // height to the right and two down, so its capitals end one height below the corner.
    return {m_position + along * height - up * (2 * height), along * scale, up * scale};
  }
  // The remainder by 3 is the column and the quotient the row, both in halves of the size. Hot
  // spot 5 is column 2, row 1: the text moves back by its full width and down by half its height.
  // Column 0 needs no measuring.
  const double left = m_hotSpot % 3 == 0 ? 0 : style.Width(m_text) * (m_hotSpot % 3 / 2.0);
  return {m_position - along * left - up * (style.Height() * (m_hotSpot / 3 / 2.0)), along, up};
}

TGxDisplayListText::Frame TGxDisplayListText::Rectangle(const TGxPrimAttrCtx* attributes) const {
  const auto [start, along, up] = Baseline(attributes);
  const BBox box = Style(attributes).Box(m_text);
  // The box is in units of the style, and the vectors bring in the scale of a label. A box from
  // (0, -2) to (30, 8) starts two units below the baseline and has sides of 30 and 10. Unlike in
  // Baseline, along and up are now whole sides.
  return {start + along * box.min.x + up * box.min.y, along * (box.max.x - box.min.x), up * (box.max.y - box.min.y)};
}

void TGxDisplayListText::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  if (m_text.empty()) return;
  const auto [start, along, up] = Baseline(attributes);
  if (LabelIn(attributes)) DrawLabel(*graphics->GetDrawTarget(), start, along, up, m_text, Style(attributes));
  else graphics->GetDrawTarget()->DrawText(start, along, up, m_text, Style(attributes));
}

BBox TGxDisplayListText::ComputeBox(TGxDLContext* context) {
  if (m_text.empty()) return {};
  const auto [origin, along, up] = Rectangle(context ? context->GetPrimAttrCtx() : nullptr);
  BBox box(origin, origin + along + up);
  // Two opposite corners are not enough for a slanted text: with along (1, 1) and up (-1, 1) they
  // are (0, 0) and (0, 2), a box without width. The other two widen it from -1 to 1.
  box.Extend(origin + along);
  box.Extend(origin + up);
  return box;
}

bool TGxDisplayListText::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  if (m_text.empty()) return false;
  const auto [origin, along, up] = Rectangle(&context->Attributes());
  TGxPickRegion::Hit nearest;
  const TGxPickRegion& region = context->Region();
  const OlGePoint3d corner = origin + along + up;
  // Two triangles that share the diagonal make up the rectangle. The near test is left for picks
  // that meet neither.
  const bool isInside = region.HitTriangle(origin, origin + along, corner, nearest) ||
                        region.HitTriangle(origin, corner, origin + up, nearest);
  if (!isInside) {
    region.HitTriangleNear(origin, origin + along, corner, nearest);
    region.HitTriangleNear(origin, corner, origin + up, nearest);
  }
  return Answer(nearest, hit);
}

void TGxDisplayListText::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}

// --- Cone ------------------------------------------------------------------------------------------------------------

// The side has an apex of its own for each facet, so that normals run smoothly around it but not over the tip.
struct TGxDisplayListCone::Facets {
  // Add keeps points and normals in step, so one index serves both.
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> triangles;

  std::uint32_t Add(const OlGePoint3d& point, const OlGeVector3d& normal) {
    points.emplace_back(point);
    normals.emplace_back(normal);
    return static_cast<std::uint32_t>(points.size() - 1);
  }
  void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) { triangles.insert(triangles.end(), {a, b, c}); }
};

TGxDisplayListCone::Facets TGxDisplayListCone::Tessellate() const {
  static constexpr int c_sides = 16;
  OlGePoint3d origin;
  OlGeVector3d u, v;
  OlGeVector3d axis = m_axis;
  axis.normalize();
  // The constructor allows an apex on either side of the base. With apex -3 and base 0 the tip
  // points against the axis, and height below can stay positive.
  const OlGeVector3d tip = axis * (m_apex >= m_base ? 1 : -1);  // from the base to the apex
  OlGePlane(m_point, tip).getCoordSystem(origin, u, v);

  const OlGePoint3d apex = m_point + axis * m_apex, base = m_point + axis * m_base;
  const double height = std::abs(m_apex - m_base);
  // A side is 22.5 degrees, and fractions are allowed: i + 0.5 is the middle of a facet.
  const auto outwards = [&](double side) {
    const double angle = 2 * std::numbers::pi * side / c_sides;
    return u * std::cos(angle) + v * std::sin(angle);
  };
  // This is at right angles to the slanted side. For height 4 and radius 3 the normal is 4
  // outwards and 3 to the tip, the side runs 3 inwards and 4 to the tip, and -12 + 12 = 0.
  const auto slope = [&](double side) { return (outwards(side) * height + tip * m_radius).normalize(); };

  Facets facets;
  const std::uint32_t centre = facets.Add(base, -tip);
  for (int i = 0; i < c_sides; ++i) {
    const OlGePoint3d from = base + outwards(i) * m_radius, to = base + outwards(i + 1) * m_radius;
    // The language leaves open which Add runs first, but each returns the index of its own point,
    // so the corners keep their order.
    facets.AddTriangle(facets.Add(apex, slope(i + 0.5)), facets.Add(from, slope(i)), facets.Add(to, slope(i + 1)));
    // The rim points are added again with the normal of the base, which keeps the edge sharp when
    // shaded. Their order is reversed because the base faces the other way. With the centre, 16
    // sides make 81 points and 32 triangles.
    facets.AddTriangle(centre, facets.Add(to, -tip), facets.Add(from, -tip));
  }
  return facets;
}

void TGxDisplayListCone::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  const Facets facets = Tessellate();
  graphics->GetDrawTarget()->DrawIndexedMesh(facets.points, facets.triangles, facets.normals);
}

BBox TGxDisplayListCone::ComputeBox(TGxDLContext*) {
  BBox box;
  for (const GRxPoint3f& point : Tessellate().points) box.Extend(OlGePoint3d(point));
  return box;
}

bool TGxDisplayListCone::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const Facets facets = Tessellate();
  TGxPickRegion::Hit nearest;
  for (std::size_t i = 0; i < facets.triangles.size(); i += 3)
    context->Region().HitTriangle(facets.points[facets.triangles[i]], facets.points[facets.triangles[i + 1]],
                                  facets.points[facets.triangles[i + 2]], nearest);
  return Answer(nearest, hit);
}
