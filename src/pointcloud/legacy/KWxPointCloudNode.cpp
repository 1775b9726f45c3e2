/*
 * Answers what is asked of a cloud outside drawing: its extents and counts, the points that a
 * frustum holds, and what lies under the cursor. Each answer opens the file through a
 * PointCloudEngineScope that lasts no longer than the call. A frustum is moved by the data offset
 * before it goes into a query, while the points that come back are in the local frame, so crops
 * are moved back by the same offset before they test them. The row at the top lists the stored
 * fields and names the functions that load current and older records.
 */
#include "pointcloud/legacy/KWxPointCloudNode.h"

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/platform/CStringArray.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "pointcloud/legacy/PointCloudEngineScope.h"

#include <algorithm>
#include <cmath>
#include <optional>

template <>
struct RSeRow<KWxPointCloudNode> {
  using Node = KWxPointCloudNode;
  using Parent = KWxPointCloudBaseNode;
  static constexpr UTxLiteralStr name = u"KWxPointCloudNode";
  static constexpr std::uint16_t version = 1;
  // Both counts are written through StoredAs, which gives 0 unless the node is cropped, so a count
  // that merely reflects the last view does not get into the file.
  static constexpr std::tuple fields{RSeField(&Node::m_density), RSeField(&Node::m_forcesDensity),
                                     RSeField(&Node::m_reservedPoint),
                                     RSeField(&Node::m_secondCount).StoredAs(&Node::StoredSecondCount),
                                     RSeField(&Node::m_firstCount).StoredAs(&Node::StoredFirstCount)};
  static constexpr auto Load = &Node::Load;
  static constexpr auto PostRestore = &Node::InitializeRestored;
  // Version 0 had no base node, whose fields stood among its own.
  static constexpr auto LoadMigrate = &Node::LoadMigrate;
  static constexpr auto FixPtrsMigrate = &Node::FixPtrsMigrate;
};
RSE_REGISTER(KWxPointCloudNode)
KWTG_HOOK(KWxPointCloudNode, c_pExtra)

namespace {

// To the left and the top face of the box that a pick looks into.
class NearestPoint {
 public:
  explicit NearestPoint(KWxPointCloudCropFrustum hover)
      : m_left(hover.Face(KWxPointCloudCropFrustum::Left)), m_top(hover.Face(KWxPointCloudCropFrustum::Top)) {}

  void LookAt(std::span<const CellPoint> points) {
    for (const CellPoint& record : points) {
      const OlGePoint3d point = record.Point();
      const double fromTop = std::abs(m_top.Value(point));
      if (std::abs(m_left.Value(point)) < m_distance && fromTop < m_distance) m_distance = fromTop, found = point;
    }
  }

  std::optional<OlGePoint3d> found;

 private:
  OlHalfSpace m_left, m_top;
  double m_distance = BBox::c_far;
};

}  // namespace

KWxPointCloudNode::KWxPointCloudNode(RSeRef<KWxComponentNode> component, const WString& fileName)
    : PointCloudNode(component, fileName) {
  Init(true);
}

KWxPointCloudNode::KWxPointCloudNode(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder)
    : PointCloudNode(component, holder) {
  MeetHolder();
  Init(false);
}

// Terminate runs here while the members of this class still exist; by the time a base destructor
// ran, they would be gone.
KWxPointCloudNode::~KWxPointCloudNode() { Terminate(); }

void KWxPointCloudNode::Init(bool fresh) {
  m_firstCount = m_secondCount = m_renderedPoints = 0;
  m_reservedPoint = {};
  // 1,500,000 points at any optimization level but 0, and 250,000 at level 0.
  // GetVisiblePointsRendering scales this to the query, and Select passes it on as it is.
  m_pointBudget = GRxDriverSettings::GetUserOptimizationLevel() != 0 ? 1'500'000 : 250'000;
  if (fresh) ResetPlacement();
  else Initialize(m_holder);
}

void KWxPointCloudNode::SetVisibility(bool visible) {
  c_pExtra->SetVisibility(this, visible);
  Invalidate(false, Appearance);
}

void KWxPointCloudNode::UpdateCachedData() { Invalidate(false, Rebuild); }

void KWxPointCloudNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  lines.Add(u"KWxPointCloudNode info");
  lines.Add(u"(still in design)");
}

void KWxPointCloudNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- What the file says ----------------------------------------------------------------------------------------------

static BBox OrBoxThatStandsFor(const std::optional<BBox>& extents) {
  // Two cases are told apart: no box at all gives the unit cube, while an empty box, from a file
  // without points or one cropped to nothing, shrinks to a single point at the origin.
  if (!extents) return {{0, 0, 0}, {1, 1, 1}};
  return extents->IsEmpty() ? BBox(OlGePoint3d::kOrigin, OlGePoint3d::kOrigin) : *extents;
}

BBox KWxPointCloudNode::BBoxOfPointCloud() { return OrBoxThatStandsFor(Extents(true)); }
BBox KWxPointCloudNode::GetOriginalExtents() { return OrBoxThatStandsFor(Extents(false)); }

std::optional<BBox> KWxPointCloudNode::Extents(bool afterCrops) {
  RefreshIfMissing();
  // With the default chunk of 0 the scope has no buffer. It can answer questions about the file
  // but cannot start a query.
  const PointCloudEngineScope engine(m_sourceFileName);
  if (!engine->isOpen()) return {};
  if (engine->totalPoints() == 0) return BBox();
  OlGePoint3d low, high;
  engine->extents(low.x, low.y, low.z, high.x, high.y, high.z);
  // The engine's extents and the crops share the data frame, so the crops are applied first and
  // the offset comes off last. A corner at x = 1005 with an offset of 1000 ends up at x = 5.
  const BBox box = afterCrops ? CalcBoundingBoxAfterCrop(low, high) : BBox(low, high);
  return box.IsEmpty() ? box : BBox(box.min - engine.DataOffset(), box.max - engine.DataOffset());
}

double KWxPointCloudNode::GetTotalPoints() {
  RefreshIfMissing();
  // The temporary scope lives until the end of the statement, so the file is closed after the
  // count has been read.
  return static_cast<double>(PointCloudEngineScope(m_sourceFileName)->totalPoints());
}

double KWxPointCloudNode::GetUnitsToFeetConversionFactor() {
  RefreshIfMissing();
  return PointCloudEngineScope(m_sourceFileName)->unitsToFeet();
}

OlGeVector3d KWxPointCloudNode::GetPointCloudDataOffset() {
  return PointCloudEngineScope(m_sourceFileName).DataOffset();
}

double KWxPointCloudNode::Density() {
  // The share that the last pass fetched, not the m_density that the setter stores: 500,000 of
  // 2,000,000 points give 0.25. Before any query has counted points it is 1, which also avoids
  // dividing by zero.
  return m_firstCount ? static_cast<double>(m_renderedPoints) / static_cast<double>(m_firstCount) : 1.0;
}

// --- Cropping --------------------------------------------------------------------------------------------------------

void KWxPointCloudNode::SetCropBox(KWxPointCloudCropFrustum box, bool preview) {
  // The inverse transform brings the box into the local frame, where a preview stays. A lasting
  // crop still needs the offset added to match the frame of the other crops.
  box.TransformedBy(m_transform.inverse());
  if (preview) m_previewBox = box;
  else AddCrop(box.Translate(PointCloudEngineScope(SourceFileName(false)).DataOffset()));  // of the file that is drawn
}

std::span<CellPoint> KWxPointCloudNode::ErasePtsOutsideOfCrops(std::span<CellPoint> points,
                                                               const OlGeVector3d& offset) {
  KWxPointCloudCropFrustum crop;
  for (std::int32_t i = 0; GetCropFrustum(i, crop); ++i) {
    // Moving the crop once is cheaper than moving each point, and leaves the points in the local
    // frame for the caller.
    crop = crop.Translate(-offset);
    const auto removed =
        std::ranges::remove_if(points, [&](const CellPoint& p) { return !crop.TestPoint(p.x, p.y, p.z); });
    // Survivors are packed at the front in their old order, and the span shrinks to them: 1,000
    // points of which 300 fail leave the first 700. The next crop tests those alone, and what lies
    // behind them in the buffer is no longer meaningful.
    points = points.first(points.size() - removed.size());
  }
  return points;
}

bool KWxPointCloudNode::ComputeBoxImpl(KWxPointCloudCropFrustum& frustum, double& minValue, double& maxValue,
                                       OlGePoint3d& minPoint, OlGePoint3d& maxPoint, ToolPlane& plane) {
  PointCloudEngineScope engine(SourceFileName(false), PointCloudEngineScope::c_smallChunk);
  const OlGeVector3d offset = engine.DataOffset();
  // The parameter is a reference, so the caller's frustum stays moved into the data frame after
  // the call.
  frustum = frustum.Translate(offset);
  if (!engine.StartQuery(frustum, false) || engine.QueryCounts().first == 0) return false;
  Extremes extremes{minValue, maxValue, minPoint, maxPoint, plane};
  // OnlyChunk delivers at most 5,000 points, so the extremes are those of a sample. The crops may
  // erase that whole sample, which the query counts do not show.
  for (const CellPoint& point : ErasePtsOutsideOfCrops(engine.OnlyChunk(), offset)) extremes.Add(point.Point());
  return extremes.hasPoints;
}

// --- Picking ---------------------------------------------------------------------------------------------------------

void KWxPointCloudNode::Select(TGxSelectionContextBase* context) {
  constexpr std::int32_t c_radius = 4;  // pixels
  const std::uint32_t wanted = WantedBy(context);
  // Nothing is opened when the filter wants neither the whole cloud nor single points.
  if (!(wanted & (ePCFilterWhole | ePCFilterPoint))) return;
  PointCloudEngineScope engine(SourceFileName(false), PointCloudEngineScope::c_smallChunk);
  const OlGeVector3d offset = engine.DataOffset();
  const KWxPointCloudCropFrustum hover = GetCursorHoverBox(context, c_radius, offset);
  if (!engine.StartQuery(hover, false)) return;

  // All that is under the cursor, however thinly a frame has drawn it.
  NearestPoint nearest(hover.Translate(-offset));
  for (auto chunk = engine.FirstChunk(m_pointBudget); !chunk.empty(); chunk = engine.NextChunk()) {
    const std::span<CellPoint> kept = ErasePtsOutsideOfCrops(chunk, offset);
    if (std::ranges::none_of(kept, &CellPoint::IsPoint)) continue;
    // One surviving point is enough to pick the whole cloud, so the remaining chunks are not read.
    // This also takes precedence over a single point when both are wanted.
    if (wanted & ePCFilterWhole) return c_pExtra->SelectWhole(this, context);
    nearest.LookAt(kept);
  }
  if (nearest.found) ReportPoint(context, *nearest.found);
}

// --- Storage ---------------------------------------------------------------------------------------------------------

void KWxPointCloudNode::Load(RSeStream&) {
  // The path of the cropped cache is not among the stored fields, so a cropped node has to write
  // its cache anew after loading.
  if (DoesSourceExist()) ProduceCroppedCache();
}

void KWxPointCloudNode::LoadMigrate(RSeStream& stream) {
  // The fold over the comma reads from left to right, so the order of the arguments below is the
  // order of the old record and must not change.
  const auto read = [&](auto&... fields) { (stream.Read(fields), ...); };
  read(m_holder, m_nodeId, m_component, m_density, m_transform, m_sourceFileName, m_forcesDensity, m_reservedPoint,
       m_isSourceMissing, m_secondCount, m_firstCount);
  LoadCrops(stream);
  // Comes after LoadCrops, because Load makes no cache for a node that has no crops yet.
  Load(stream);
}

void KWxPointCloudNode::FixPtrsMigrate(RSeMetaContext& context) {
  context.AddrVector().Fix(m_holder);
  context.AddrVector().Fix(m_component);
}
