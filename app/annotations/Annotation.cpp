/*
 * Measures annotations on the faces of a body and lays them out as figures. Measure looks up the
 * faces by index, finds for each a touch, that is a point with its normal and the nearest point of
 * the axis, and forms the text of the value; LayOut turns touches and text into a figure. Touches
 * are kept in the annotation's plane, flattened to z = 0. A measurement without touches gives an
 * empty figure, except for window text.
 */
#include "app/annotations/Annotation.h"

#include "app/drafting/Dimensions.h"
#include "app/drafting/Symbols.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/modeler/bodies/MIxShape.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <span>

// --- Documents -------------------------------------------------------------------------------------------------------

template <>
struct RSeRow<Annotation> {
  using A = Annotation;
  using Parent = void;
  static constexpr UTxLiteralStr name = u"Annotation";
  static constexpr std::tuple fields{RSeField(&A::kind).Within(A::Linear, A::Composite),
                                     RSeField(&A::body),
                                     RSeField(&A::plane),
                                     RSeField(&A::faces),
                                     RSeField(&A::pointedAt),
                                     RSeField(&A::place),
                                     RSeField(&A::text),
                                     RSeField(&A::hasLeader)};
};
RSE_REGISTER_VALUE(Annotation)

#define HOLDS_ANNOTATION(T, Base)                              \
  template <>                                                  \
  struct RSeRow<T> {                                           \
    using Parent = Base;                                       \
    using Embedded = std::tuple<Annotation>;                   \
    static constexpr UTxLiteralStr name = u"" #T;              \
    static constexpr std::tuple fields{RSeField(&T::content)}; \
  };                                                           \
  RSE_REGISTER(T)
HOLDS_ANNOTATION(AnnotationModel, DUx3DAnnotation)
HOLDS_ANNOTATION(WeldSymbolModel, DUxWeldFeatureSymConstraint)

const Annotation* ContentOf(const RSeRef<DUx3DAnnotation>& model) {
  if (const auto* weld = RSe::Cast<WeldSymbolModel>(model.GetTarget())) return &weld->content;
  const auto* other = RSe::Cast<AnnotationModel>(model.GetTarget());
  return other ? &other->content : nullptr;
}

std::vector<MIxFACE> Annotation::Faces() const {
  const std::vector<MIxFACE> all = mix::get_all_faces(body.HasTarget() ? body->GetBody() : MIxBODY());
  std::vector<MIxFACE> own;
  for (const std::int32_t index : faces) {
    // The cast turns a negative index into a huge one, so one test covers both ends. A single bad
    // index empties the whole list, which Measure then finds too short: {0, 7} on a body of 6
    // faces gives none.
    if (static_cast<std::size_t>(index) >= all.size()) return {};
    own.push_back(all[static_cast<std::size_t>(index)]);
  }
  return own;
}

// --- Measuring -------------------------------------------------------------------------------------------------------

namespace {

using Touch = Measurement::Touch;
constexpr double c_millimetres = 10;  // in a unit of the model

// An angle takes three faces because SectorOf reads three centres. Measure relies on these counts
// before touches are indexed, and a new kind counts as needing one face unless it is named here.
std::size_t FacesNeeded(Annotation::EKind kind) {
  if (kind == Annotation::WindowText || kind == Annotation::Composite) return 0;
  return kind == Annotation::Angular ? 3 : kind == Annotation::Linear ? 2 : 1;
}

OlGeLine3d AxisOf(const MIxFACE& face) {
  OlGePoint3d point;
  OlGeVector3d direction;
  // A face without an axis gets the default line, so the centre of its touch has no meaning.
  return mix::get_face_axis(face, point, direction) ? OlGeLine3d(point, direction) : OlGeLine3d();
}

double RadiusOf(const MIxFACE& face) { return mix::get_def_cone(MIxSURFACE(face)).length(); }

OlGePoint3d NearestOn(const OlGeCurve3d& edge, const OlGePoint3d& point) {
  if (edge.type() == OlGeCurve3d::CircArc) {  // a full circle
    const auto& circle = static_cast<const OlGeCircArc3d&>(edge);
    const OlGeVector3d outwards = point - circle.center();
    // All points of the circle are equally near to its centre, so there the start is taken.
    // Otherwise the result is on the circle as long as the point lies in its plane, as points of a
    // planar face do.
    return outwards.isZeroLength() ? edge.evalPoint(0) : circle.center() + Unit(outwards) * circle.radius();
  }
  const OlGePoint3d start = edge.evalPoint(0);
  const OlGeVector3d side = edge.evalPoint(1) - start;
  const double square = side.dotProduct(side);
  // The projection is held to the ends: from (0, 0, 0) to (4, 0, 0), the point (6, 1, 0) gives 24
  // / 16 = 1.5, cut to 1, the far end. An edge of no length yields its start instead of a division
  // by zero.
  return start + side * (square > 0 ? std::clamp((point - start).dotProduct(side) / square, 0.0, 1.0) : 0);
}

// Surfaces go on beyond their faces: planes over the edges, cylinders and cones along their axis.
OlGePoint2d NearestParam(const MIxFACE& face, const OlGePoint3d& wanted) {
  const MIxSURFACE surface(face);
  const OlGePoint2d uv = mix::param_surface(surface, wanted);
  // The first parameter runs from 0 to 1 along the axis within the face; the second goes around it
  // and is left as it is.
  if (mix::is_CylindricalFace(face) || mix::is_ConicalFace(face)) return {std::clamp(uv.x, 0.0, 1.0), uv.y};
  const OlGePoint3d point = mix::face_position(face, uv);
  if (!mix::is_PlanarFace(face) || mix::point_in_face(point, face) == 1) return uv;

  const MIxFound found(face);
  OlGePoint3d nearest = point;
  double distance = BBox::c_far;
  for (const MIxShape::Loop& loop : found.Face()->loops)
    for (const MIxShape::Coedge& coedge : std::span(found.shape->coedges).subspan(loop.first, loop.count)) {
      const OlGePoint3d onEdge = NearestOn(*found.shape->edges[coedge.edge].curve, point);
      if (const double away = onEdge.distanceTo(point); away < distance) distance = away, nearest = onEdge;
    }
  return mix::param_surface(surface, nearest);
}

Touch TouchOf(const MIxFACE& face, const OlGePoint3d& pointedAt, const OlGeMatrix3d& plane) {
  const OlGePoint2d uv = NearestParam(face, plane * pointedAt);
  const OlGePoint3d point = mix::face_position(face, uv);
  const OlGeMatrix3d toPlane = plane.inverse();
  const auto flat = [&](auto inPart) {
    auto inPlane = toPlane * inPart;
    // Also applied to the normal, which keeps its length only if it lies in the plane; one at 60
    // degrees to the plane shrinks to half.
    inPlane.z = 0;
    return inPlane;
  };
  return {flat(point), flat(mix::face_normal(face, uv)), flat(AxisOf(face).closestPointTo(point))};
}

std::optional<Sector> SectorOf(const std::vector<Touch>& touches, const OlGePoint3d& place) {
  return Sector::At(touches[0].centre, touches[1].centre, touches[2].centre, place);
}

WString HoleText(const MIxFACE& hole) {
  const auto isAlike = [&](const MIxFACE& face) {
    return mix::is_CylindricalFace(face) && mix::is_ReverseFace(face) == mix::is_ReverseFace(hole) &&
           std::abs(RadiusOf(face) - RadiusOf(hole)) < mix::get_resabs();
  };
  // The face itself is counted too, so a lone hole gives 1 and no prefix. Four alike of radius 0.3
  // give 4, ahead of a diameter of 2 * 0.3 * 10 = 6.
  const auto count = std::ranges::count_if(mix::get_all_faces(mix::find_owning_entity(hole)), isAlike);
  const WString size = DiameterText(2 * RadiusOf(hole) * c_millimetres);
  return count > 1 ? NumberText(static_cast<double>(count)) + u"\u00D7 " + size : size;
}

WString ThreadText(const MIxFACE& face) {
  NMxThreadData thread;
  const WString size = u"M" + NumberText(2 * RadiusOf(face) * c_millimetres);
  // A radius of 0.4 makes M8, and that is all for a face without thread data; a pitch of 0.125
  // adds 1.25.
  if (!NMxThreadUtil::GetThreadData(0, face, &thread)) return size;
  return size + u"\u00D7" + NumberText(thread.pitch * c_millimetres) + (thread.rightHanded ? u"" : u" LH");
}

WString ChamferText(const MIxFACE& cone) {
  const OlGeLine3d axis = AxisOf(cone);
  const OlGePoint3d from = mix::face_position(cone, {0, 0}), to = mix::face_position(cone, {1, 0});
  // Both ends are projected on the axis, so this is the length along it and not along the slope.
  // With 0.1 here and a radius growing by 0.1, the note gives 1 and 45 degrees.
  const double length = axis.closestPointTo(from).distanceTo(axis.closestPointTo(to));
  const double growth = std::abs(axis.distanceTo(to) - axis.distanceTo(from));
  return NumberText(length * c_millimetres) + u"\u00D7" + AngleText(std::atan2(growth, length));
}

WString ValueOf(const Annotation& annotation, const std::vector<MIxFACE>& faces, const std::vector<Touch>& touches) {
  switch (annotation.kind) {
    case Annotation::Linear:
      // Only the distance along the first face's normal counts: touches at (0, 0) and (3, 2) with
      // the normal (1, 0) give 3, that is 30 millimetres. The sign is dropped, so the second face
      // may lie on either side.
      return NumberText(std::abs((touches[1].point - touches[0].point).dotProduct(touches[0].outwards)) *
                        c_millimetres);
    case Annotation::Diameter:
      return DiameterText(2 * RadiusOf(faces[0]) * c_millimetres);
    case Annotation::Radius:
      return RadiusText(RadiusOf(faces[0]) * c_millimetres);
    case Annotation::Angular:
      return AngleText(SectorOf(touches, annotation.place).value_or(Sector()).sweep);
    case Annotation::HoleNote:
      return HoleText(faces[0]);
    case Annotation::ThreadNote:
      return ThreadText(faces[0]);
    case Annotation::ChamferNote:
      return ChamferText(faces[0]);
    // The remaining kinds have no value of their own; what they show is their text.
    default:
      return {};
  }
}

std::vector<WString> PositionCells(const WString& text) {
  // The second cell is there from the start, so letters never join the symbol. From 0.1|A|B come
  // the symbol, 0.1, A and B.
  std::vector<WString> cells{ToleranceSign::Position, WString()};
  for (const char16_t letter : text) {
    if (letter == u'|') cells.emplace_back();
    else cells.back() += letter;
  }
  return cells;
}

}  // namespace

Measurement Measure(const Annotation& annotation) {
  const std::vector<MIxFACE> faces = annotation.Faces();
  // Checked before measuring, since both lists are read by the same index below and ValueOf counts
  // on the touches its kind needs.
  if (faces.size() != FacesNeeded(annotation.kind) || faces.size() != annotation.pointedAt.size()) return {};
  Measurement measured;
  for (std::size_t i = 0; i < faces.size(); ++i)
    measured.touches.push_back(TouchOf(faces[i], annotation.pointedAt[i], annotation.plane));
  measured.value = ValueOf(annotation, faces, measured.touches);
  return measured;
}

// --- Layout ----------------------------------------------------------------------------------------------------------

Figure LayOut(const Annotation& annotation, const Measurement& measured) {
  constexpr double windowTextPixels = 10;
  // Has no faces and so no touches, and must be handled before the test for them.
  if (annotation.kind == Annotation::WindowText) return Paragraph(annotation.text, {}, DraftStyle(windowTextPixels));
  if (measured.touches.empty()) return {};

  const DraftStyle style(0.25);
  const Touch& first = measured.touches[0];
  const OlGePoint3d& place = annotation.place;
  const WString words = measured.value + annotation.text;
  const double radius = first.point.distanceTo(first.centre);
  switch (annotation.kind) {
    case Annotation::Linear:
      return LinearDimension(first.point, measured.touches[1].point, first.outwards, place, words, style);
    case Annotation::Diameter:
      return DiameterDimension(first.centre, radius, place, words, style);
    case Annotation::Radius:
      return RadialDimension(first.centre, first.point, place, words, style);
    case Annotation::Angular: {
      const std::optional<Sector> sector = SectorOf(measured.touches, place);
      return sector ? AngularDimension(*sector, place, words, style) : Figure();
    }
    case Annotation::Datum:  // stands on the face, so it moves with its foot
      // With pointedAt (1, 0), a foot at (1, 2) and place (3, 1), the symbol goes to (3, 3).
      return DatumSymbol(first.point, place + (first.point - annotation.pointedAt[0]), words, style);
    case Annotation::Position:
      return ToleranceFrame(annotation.hasLeader ? LeaderPoints{first.point, place} : LeaderPoints{place},
                            PositionCells(words), style);
    case Annotation::Surface:
      return SurfaceSymbol(first.point, first.outwards, SurfaceProcess::Machined, words, style);
    case Annotation::Weld:
      return WeldSymbol({first.point, place}, {.size = words, .isAllAround = true}, style);
    default:
      // Notes on holes, threads and chamfers end here, with their value before the text.
      return Leader({first.point, place}, words, style);
  }
}
