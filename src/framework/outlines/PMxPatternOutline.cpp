/*
 * Repeats a pattern's member outlines, or its own wires, at the further occurrences, and describes
 * how the outlines of patterns are stored. Drawing and boxes both rest on GetOccurenceTransform,
 * which each kind answers from its own fields: computed for straight rows, polar and mirror
 * patterns, looked up for the others. The hooks fill those fields on a refresh, or they are read
 * from a document. Rectangular outlines from old documents may also bring paths, and can queue for
 * a migrator to have them deleted.
 */
#include "framework/outlines/PMxPatternOutline.h"

#include "framework/core/Registry.h"
#include "framework/outlines/ModelerDataRemoval.h"
#include "framework/outlines/OutlineBudget.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTxUtil.h"

template <>
struct RSeRow<PMxPatternOutline> {
  using T = PMxPatternOutline;
  using Parent = PMxFeatureOutline;
  static constexpr UTxLiteralStr name = u"PMxPatternOutline";
  static constexpr UTxGUID guid{0xA94779E1, 0x11D4, 0x3806, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::uint16_t version = 3;
  // Since(n) gives the version of this row that brought the field. An outline from version 1 thus
  // has no valid box, and GetBox works it out.
  static constexpr std::tuple fields{RSeField(&T::m_members).Followed().NotCloned(),
                                     RSeField(&T::m_OccurrenceCount),
                                     RSeField(&T::m_model),
                                     RSeField(&T::m_Quadrilaterals).Since(1),
                                     RSeField(&T::m_Segments).Since(1),
                                     RSeField(&T::m_Markers).Since(1),
                                     RSeField(&T::m_box).Since(2),
                                     RSeField(&T::m_isBoxValid).Since(2),
                                     RSeField(&T::m_hasOwnWires).Since(3),
                                     RSeField(&T::m_OwnWires).Since(3)};
  static constexpr auto PostRestore = &T::PostRestore;
};
RSE_REGISTER(PMxPatternOutline)
KWTG_HOOK(PMxPatternOutline, c_pExtra)

// A direction has gained members over the versions of the outline. Versions 2 to 4 also stored its path, and a point on
// that, which nothing uses any more.
template <>
struct RSeCodec<PMxRectangularPatternOutline::Direction> : RSeCodecSteps {
  using Direction = PMxRectangularPatternOutline::Direction;

  // Writes the newest layout only. Load has to follow the same order, so a new member also needs a
  // higher version in the outline's row and a test there.
  static void Save(const Direction& direction, RSeStream& stream) {
    stream.Write(direction.isEnabled);
    stream.Write(direction.count);
    stream.Write(direction.spacing);
    stream.Write(direction.vector);
    stream.Write(direction.isFitted);
    stream.Write(direction.isLinear);
    for (const bool flag : direction.hookFlags) stream.Write(flag);
  }
  static void Load(Direction& direction, RSeStream& stream) {
    // A direction has no version of its own, so the outline's counts. Members that a version lacks
    // keep their defaults: in version 1 isLinear stays true.
    const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
    stream.Read(direction.isEnabled);
    stream.Read(direction.count);
    stream.Read(direction.spacing);
    stream.Read(direction.vector);
    if (stored >= 1) stream.Read(direction.isFitted);
    if (stored < 2) return;
    stream.Read(direction.isLinear);
    // The path lies between isLinear and the flags, so it must be read to reach them. Only version
    // 4 puts a mark before each curve.
    if (stored <= 4) LoadPath(direction.path, stream, stored == 4);
    stream.Read(direction.hookFlags[0]);
    stream.Read(direction.hookFlags[1]);
    if (stored >= 6) stream.Read(direction.hookFlags[2]);
  }

 private:
  static void LoadPath(WireGeometry& path, RSeStream& stream, bool tellsExternalCurves) {
    for (std::uint32_t left = stream.ReadCount(2); left; --left) {
      std::int16_t isExternal = 0;
      if (tellsExternalCurves) stream.Read(isExternal);
      std::unique_ptr<OlGeCurve3d> curve(isExternal ? new OlGeExternalCurve3d
                                                    : LoadOlGeCurve3dObject(stream, stream.GetSegment()));
      if (isExternal) RSeLoadData(static_cast<OlGeExternalCurve3d&>(*curve), stream);
      path.AddCurve(std::move(curve));
    }
    // Read only to bring the stream to the flags.
    OlGePoint3d point;
    stream.Read(point);
  }
};

template <>
struct RSeRow<PMxRectangularPatternOutline> {
  using T = PMxRectangularPatternOutline;
  using Parent = PMxPatternOutline;
  static constexpr UTxLiteralStr name = u"PMxRectangularPatternOutline";
  static constexpr UTxGUID guid{0xA94779E2, 0x11D4, 0x3806, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::uint16_t version = 6;
  static constexpr std::tuple fields{RSeField(&T::m_Direction1), RSeField(&T::m_Direction2),
                                     RSeField(&T::m_Transforms).Since(3)};
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(PMxRectangularPatternOutline)
KWTG_HOOK(PMxRectangularPatternOutline, c_pExtra)

template <>
struct RSeRow<PMxPolarPatternOutline> {
  using T = PMxPolarPatternOutline;
  using Parent = PMxPatternOutline;
  static constexpr UTxLiteralStr name = u"PMxPolarPatternOutline";
  static constexpr UTxGUID guid{0xA94779E3, 0x11D4, 0x3806, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&T::m_AngleStep),
                                     RSeField(&T::m_AxisDirection),
                                     RSeField(&T::m_AxisPoint),
                                     RSeField(&T::m_BothDirections).Since(1),
                                     RSeField(&T::m_FixedOrientation).Since(2),
                                     RSeField(&T::m_ReferencePoint).Since(2)};
};
RSE_REGISTER(PMxPolarPatternOutline)
KWTG_HOOK(PMxPolarPatternOutline, c_pExtra)

template <>
struct RSeRow<PMxMirrorPatternOutline> {
  using Parent = PMxPatternOutline;
  static constexpr UTxLiteralStr name = u"PMxMirrorPatternOutline";
  static constexpr UTxGUID guid{0xA94779E4, 0x11D4, 0x3806, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::tuple fields{RSeField(&PMxMirrorPatternOutline::m_MirrorPlane)};
};
RSE_REGISTER(PMxMirrorPatternOutline)
KWTG_HOOK(PMxMirrorPatternOutline, c_pExtra)

template <>
struct RSeRow<PMxSketchDrivenPatternOutline> {
  using Parent = PMxPatternOutline;
  static constexpr UTxLiteralStr name = u"PMxSketchDrivenPatternOutline";
  static constexpr UTxGUID guid{0x9E8CE961, 0x42E0, 0x6E03, {0xD4, 0x23, 0xA0, 0xB7, 0xEB, 0x2B, 0x44, 0xEF}};
  static constexpr std::tuple fields{RSeField(&PMxSketchDrivenPatternOutline::m_Transforms)};
};
RSE_REGISTER(PMxSketchDrivenPatternOutline)
KWTG_HOOK(PMxSketchDrivenPatternOutline, c_pExtra)

void PMxPatternOutline::Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) {
  // Serves when the caller brings no cache. It lasts for all occurrences, so a curve's drawn form
  // is made once and found again for the later ones, then deleted here.
  struct OwnCache : CurveCache {
    ~OwnCache() {
      for (const auto& [curve, drawn] : *this) delete drawn;
    }
  } own;
  OutlineBudget().Spread(2, m_OccurrenceCount, [&](std::uint32_t occurrence) {
    DrawAt(context, matrix * GetOccurenceTransform(occurrence), cache ? cache : &own);
  });
}

void PMxPatternOutline::DrawOccurence(TGxGraphicsContext* context, std::uint32_t occurrence) const {
  // Occurrence 1 is not asked for its transform: a mirror pattern ignores the number and would
  // reflect the seed as well.
  DrawAt(context, occurrence < 2 ? OlGeMatrix3d() : GetOccurenceTransform(occurrence), nullptr);
}

void PMxPatternOutline::DrawAt(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) const {
  if (!context) return;
  OutlineBudget budget;
  if (m_hasOwnWires) m_OwnWires.Draw(context, matrix);
  else
    for (PMxFeatureOutline* member : m_members)
      if (budget.Spend() && member) member->Draw(context, matrix, cache);

  // A quadrilateral counts as four because it takes four lines. The result is not used, so these
  // shapes are drawn in any case.
  budget.Spend(OutlineBudget::c_visit *
               (4 * std::ssize(m_Quadrilaterals) + std::ssize(m_Segments) + std::ssize(m_Markers)));
  GRxDrawTarget* target = context->GetDrawTarget();
  const auto line = [&](const OlGePoint3d& from, const OlGePoint3d& to) {
    target->DrawLine(matrix * from, matrix * to);
  };
  // As a and b are opposite corners, a, c, b, d, a runs along the edges, while a, b, c, d would
  // cross the diagonals.
  for (const auto& [a, b, c, d] : m_Quadrilaterals) {
    line(a, c);
    line(c, b);
    line(b, d);
    line(d, a);
  }
  for (const auto& [from, to] : m_Segments) line(from, to);
  constexpr std::int32_t markerImage = 6;
  for (const OlGePoint3d& point : m_Markers) target->DrawMarker2D(matrix * point, markerImage);
}

BBox PMxPatternOutline::GetBox() const {
  // RefreshWith clears the flag before it calls this, so the box is computed then. Without a kept
  // box, each call computes it.
  if (m_isBoxValid) return m_box;
  OutlineBudget budget;
  // Named by its class, since a plain GetBox would call this override without end.
  const BBox seed = PMxMemberOutline::GetBox();
  BBox box;
  if (seed.IsEmpty()) return box;
  budget.Spread(2, m_OccurrenceCount,
                [&](std::uint32_t occurrence) { box.Extend(seed.TransformedBy(GetOccurenceTransform(occurrence))); });
  return box;
}

BBox PMxPatternOutline::GetOccurenceBox(std::uint32_t occurrence) const {
  const BBox seed = PMxMemberOutline::GetBox();
  // The seed keeps its box unmoved, for the same reason as in DrawOccurence.
  return occurrence == 1 ? seed : seed.TransformedBy(GetOccurenceTransform(occurrence));
}

void PMxPatternOutline::NotifyDelete(PMxFeatureOutline* going) {
  // A composite is dropped if it shows the outline that goes, even when it has other members.
  std::erase_if(m_members, [going](PMxFeatureOutline* member) {
    auto* composite = RSe::Cast<PMxCompositeFeatureOutline>(member);
    return member == going || (composite && (composite->Members().empty() || composite->HasMember(going)));
  });
}

// --- Rectangular

using ModelerDataRemoval = PMxRemoveZSKDataFromGraphicsSegmentMigratorContext;

PMxRectangularPatternOutline::~PMxRectangularPatternOutline() {
  // The migrator's list holds plain pointers, so an outline that still waits takes itself out, or
  // the list would point to a destroyed object.
  ModelerDataRemoval* removal = m_awaitsMigrator ? ModelerDataRemoval::Of(RSe::SegmentOf(this), false) : nullptr;
  if (removal) std::erase(removal->outlines, this);
}

UTxResult PMxRectangularPatternOutline::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t stored = context.GetMT()->Version();
  if (stored < 2 || stored > 4) return {};
  for (const Direction* direction : {&m_Direction1, &m_Direction2})
    for (const auto& curve : direction->path.Curves())
      if (stored == 4 && curve->type() == OlGeCurve3d::External)
        RSePostRestoreData(static_cast<OlGeExternalCurve3d*>(curve.get()), context);

  ModelerDataRemoval* removal = UTxUtil::IsVornick() ? nullptr : ModelerDataRemoval::Of(RSe::SegmentOf(this), true);
  // The flag is set only if the outline is in the list, as the destructor goes by it. Otherwise
  // the paths simply stay with the outline.
  if (removal) removal->outlines.push_back(this);
  m_awaitsMigrator = removal;
  return {};
}

void PMxRectangularPatternOutline::DeletePaths() {
  m_Direction1.path = m_Direction2.path = {};
  // From here on the destructor leaves the list alone, so whoever calls this must drop the entry.
  m_awaitsMigrator = false;
}

bool PMxRectangularPatternOutline::IsLinear() const {
  // A disabled direction adds no offset, so its isLinear does not matter.
  const auto isStraight = [](const Direction& direction) { return !direction.isEnabled || direction.isLinear; };
  return isStraight(m_Direction1) && isStraight(m_Direction2);
}

OlGeMatrix3d PMxRectangularPatternOutline::GetOccurenceTransform(std::uint32_t occurrence) const {
  const Direction &a = m_Direction1, &b = m_Direction2;
  if (IsLinear())
    return c_pExtra->GetOccurenceTransform(a.isEnabled, a.count, a.spacing, a.isFitted, a.hookFlags[0], a.hookFlags[1],
                                           a.hookFlags[2], a.vector, b.isEnabled, b.count, b.spacing, b.isFitted,
                                           b.hookFlags[0], b.hookFlags[1], b.hookFlags[2], b.vector, occurrence);
  // Occurrence 2 reads index 0. Testing for at least 2 first keeps 0 and 1 from wrapping round to
  // huge unsigned indices.
  const bool isStored = occurrence >= 2 && occurrence - 2 < m_Transforms.size();
  return isStored ? m_Transforms[occurrence - 2] : OlGeMatrix3d();
}

OlGeMatrix3d PMxRectangularPatternOutline::Extra::GetOccurenceTransform(
    const bool& isEnabled1, const std::uint32_t& count1, const double& spacing1, const bool& isFitted1, const bool&,
    const bool&, const bool&, const OlGeVector3d& vector1, const bool& isEnabled2, const std::uint32_t& count2,
    const double& spacing2, const bool& isFitted2, const bool&, const bool&, const bool&, const OlGeVector3d& vector2,
    const std::uint32_t& occurrence) {
  const Direction first{isEnabled1, count1, spacing1, vector1, isFitted1},
      second{isEnabled2, count2, spacing2, vector2, isFitted2};
  // Multiplied in 64 bits, as two 32-bit counts could overflow. A count of 0 makes every
  // occurrence return here, so the divisions by first.count below never meet zero.
  if (!occurrence || occurrence > std::uint64_t{first.count} * second.count) return {};
  const auto offset = [](const Direction& direction, std::uint32_t steps) {
    if (!direction.isEnabled) return OlGeVector3d();
    // A fitted spacing spans the whole row: 100 over 5 members makes 4 gaps of 25. A fitted row of
    // 1 has no gaps and is divided by 1 instead of 0.
    const double gaps = direction.isFitted && direction.count > 1 ? direction.count - 1.0 : 1.0;
    OlGeVector3d unit = direction.vector;
    return unit.normalize() * (direction.spacing / gaps * steps);
  };
  // With counts 3 and 2, occurrence 5 is 4 steps on: 4 % 3 = 1 along the first direction and 4 / 3
  // = 1 along the second.
  const std::uint32_t steps = occurrence - 1;
  return OlGeMatrix3d::translation(offset(first, steps % first.count) + offset(second, steps / first.count));
}

// --- Polar

OlGeMatrix3d PMxPolarPatternOutline::GetOccurenceTransform(std::uint32_t occurrence) const {
  double angle = m_AngleStep * (occurrence - 1.0);
  // The integer division makes the sides alternate: occurrence 1 stays at 0, 2 turns by +1 step, 3
  // by -1, 4 by +2 and 5 by -2.
  if (m_BothDirections) angle = m_AngleStep * (occurrence / 2) * (occurrence % 2 ? -1 : 1);
  const OlGeMatrix3d turn = OlGeMatrix3d::rotation(angle, m_AxisDirection, m_AxisPoint);
  if (!m_FixedOrientation) return turn;
  // Keeps only the way the reference point travels. A quarter turn about the z axis through the
  // origin takes (1, 0, 0) to (0, 1, 0), so the occurrence moves by (-1, 1, 0).
  return OlGeMatrix3d::translation(turn * m_ReferencePoint - m_ReferencePoint);
}

// --- Sketch-driven

OlGeMatrix3d PMxSketchDrivenPatternOutline::GetOccurenceTransform(std::uint32_t occurrence) const {
  // Unlike the rectangular list, this one includes the seed, so occurrence 1 reads index 0.
  const bool isStored = occurrence >= 1 && occurrence - 1 < m_Transforms.size();
  return isStored ? m_Transforms[occurrence - 1] : OlGeMatrix3d();
}
