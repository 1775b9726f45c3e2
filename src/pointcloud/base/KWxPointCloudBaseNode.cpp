/*
 * Keeps a point-cloud node's crops, selection counts and placement, and works out boxes from them.
 * The current crop sits in m_cropBox and the earlier ones in m_cropList; AddCrop moves the former
 * into the latter, and counting, bounding, saving and cloning read the two together. ComputeBox
 * takes a tool's rectangle into the local frame, has the derived node's ComputeBoxImpl find the
 * extreme points, and builds a box in the model frame from its answer. SaveCrops and LoadCrops
 * must keep to one order of records.
 */
#include "pointcloud/base/KWxPointCloudBaseNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Registry.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/PartObjects.h"
#include "host/geometry/OlGePlane.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <cmath>

template <>
struct RSeRow<KWxPointCloudBaseNode> {
  using Node = KWxPointCloudBaseNode;
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"KWxPointCloudBaseNode";
  // The file name goes out through StoredFileName, so a path found only for this session does not
  // replace the one the application gave.
  static constexpr std::tuple fields{RSeField(&Node::m_holder),
                                     RSeField(&Node::m_nodeId),
                                     RSeField(&Node::m_component),
                                     RSeField(&Node::m_transform),
                                     RSeField(&Node::m_sourceFileName).StoredAs(&Node::StoredFileName),
                                     RSeField(&Node::m_isSourceMissing)};
  // Crops are bare records, without the marks of a stored container.
  static constexpr auto Save = &Node::SaveCrops;
  static constexpr auto Load = &Node::LoadCrops;
  static constexpr auto Clone = &Node::CloneCrops;
};
RSE_REGISTER(KWxPointCloudBaseNode)

namespace {

using Frustum = KWxPointCloudCropFrustum;
// Pointers to members let the box code below treat the three axes in one loop.
constexpr double OlGePoint3d::*c_axes[] = {&OlGePoint3d::x, &OlGePoint3d::y, &OlGePoint3d::z};

BBox HullOf(const Frustum& crop) {
  BBox hull;
  for (const OlGePoint3d& corner : crop.Corners()) hull.Extend(corner);
  return hull;
}

// The crop is its own hull: it has a corner at each of the hull's.
bool IsUpright(const Frustum& crop, const BBox& hull) {
  // The matrix stretches the unit cube over the hull. Corners are looked up anywhere in the crop,
  // so one whose corners are named in another order still counts as upright.
  const Frustum upright(OlGeMatrix3d().setCoordSystem(
      hull.min, {hull.max.x - hull.min.x, 0, 0}, {0, hull.max.y - hull.min.y, 0}, {0, 0, hull.max.z - hull.min.z}));
  return std::ranges::all_of(upright.Corners(), [&](const OlGePoint3d& corner) {
    return std::find(crop.Corners().begin(), crop.Corners().end(), corner) != crop.Corners().end();
  });
}

BBox Intersection(BBox box, const BBox& other) {
  for (const auto axis : c_axes) {
    // On one axis, 0 to 10 with 4 to 20 leaves 4 to 10. Boxes that only touch leave a flat box;
    // those apart on any axis leave the empty one.
    box.min.*axis = std::max(box.min.*axis, other.min.*axis);
    box.max.*axis = std::min(box.max.*axis, other.max.*axis);
    if (box.min.*axis > box.max.*axis) return {};
  }
  return box;
}

// A hole shortens a box only when it takes one end off whole.
BBox WithoutUpright(BBox box, const BBox& hole) {
  const auto isCovered = [&](auto axis) { return hole.min.*axis <= box.min.*axis && hole.max.*axis >= box.max.*axis; };
  const auto covered = std::ranges::count_if(c_axes, isCovered);
  if (covered == 3) return {};
  // A hole that misses the box must be turned away here: with the box ending at 10 and a hole from
  // 12 to 15, the step below would move the end out to 12.
  if (covered < 2 || Intersection(box, hole).IsEmpty()) return box;
  const auto axis = *std::ranges::find_if_not(c_axes, isCovered);
  // For a box from 0 to 10 on the open axis, a hole from 6 to 12 leaves 0 to 6, and one from -2 to
  // 3 leaves 3 to 10. A hole from 4 to 6 leaves points at both ends, so the box stays.
  if (hole.max.*axis > box.max.*axis) box.max.*axis = hole.min.*axis;
  else if (box.min.*axis > hole.min.*axis) box.min.*axis = hole.max.*axis;
  return BBox(box.min, box.max);
}

// The hole is convex, so it swallows the box when it removes all eight corners. If even one is
// kept, the whole box is returned, which may be larger than needed but loses no points. The hole
// comes by value because TestPoint may build its faces.
BBox WithoutTurned(const BBox& box, Frustum hole) {
  for (int i = 0; i < 8; ++i)
    if (hole.TestPoint(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z))
      return box;
  return {};
}

BBox AfterCrop(const BBox& box, const Frustum& crop) {
  if (box.IsEmpty() || crop.IsEmpty()) return box;
  const BBox hull = HullOf(crop);
  // The hull may be larger than a turned crop, so this is an outer bound of what is kept.
  if (crop.IsRemoveOutside()) return Intersection(box, hull);
  return IsUpright(crop, hull) ? WithoutUpright(box, hull) : WithoutTurned(box, crop);
}

}  // namespace

KWxPointCloudBaseNode::KWxPointCloudBaseNode(RSeRef<KWxComponentNode> component, const WString& fileName)
    : m_component(component), m_sourceFileName(fileName) {}

KWxPointCloudBaseNode::KWxPointCloudBaseNode(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder)
    : m_holder(holder), m_component(component) {}

void KWxPointCloudBaseNode::PushVisibilityAttr() { PushAttr<KWxUserVisibilityAttr>(*this); }

void KWxPointCloudBaseNode::ResetPlacement() {
  // The setter also drops this session's finding, which would otherwise go on overriding the
  // stored flag.
  SetSourceMissing(false);
  m_nodeId = 0;
  m_transform = {};
}

// Looks where the file was found, if that differs from the name the application gave.
bool KWxPointCloudBaseNode::DoesSourceExist() const { return UTx::DoesFileExist(m_sourceFileName); }

// --- Selections ------------------------------------------------------------------------------------------------------

void KWxPointCloudBaseNode::SetSelType(EPointCloudFilterType type, bool clean) {
  if (type == ePCFilterPoint) ++m_pointSelections.count;
  else if (type == ePCFilterPlane) ++m_planeSelections.count;
  else if (type == ePCFilterWhole) ++m_wholeSelections.count;
  if (type != ePCFilterNone) return;

  // The caller does not say which kind was deselected, so the first count above zero gives way:
  // points, then wholes, then planes. With one point and one plane selected, the first call leaves
  // the plane and the second, with clean set, runs CleanFilter. Skipping zero counts keeps the
  // unsigned numbers from wrapping.
  const std::array counts{&m_pointSelections.count, &m_wholeSelections.count, &m_planeSelections.count};
  const auto isCounting = [](const std::uint32_t* count) { return *count > 0; };
  if (const auto first = std::ranges::find_if(counts, isCounting); first != counts.end()) --**first;
  if (clean && std::ranges::none_of(counts, isCounting)) CleanFilter();
}

// Forgets the counts without running CleanFilter.
void KWxPointCloudBaseNode::RestoreSelStatus() {
  m_wholeSelections.count = m_pointSelections.count = m_planeSelections.count = 0;
}

const GRxColor& KWxPointCloudBaseNode::SelectionColor() { return CurrentScheme().GetPrimarySelectionColor(); }

Frustum KWxPointCloudBaseNode::GetCursorHoverBox(TGxSelectionContextBase* context, std::int32_t radius,
                                                 OlGeVector3d offset) {
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  // The empty frustum returned here keeps every point, so a caller has to check for it before
  // using it to pick.
  if (!view) return {};
  double x, y;
  context->PickPosition(x, y);
  const double r = std::max<double>(radius, context->PixelAperture());
  const auto squareAt = [&](double depth) {
    const auto corner = [&](double dx, double dy) {
      return view->GetDrawTarget()->DeviceToWorld(OlGePoint2d{std::trunc(x + dx), std::trunc(y + dy)}, depth);
    };
    return std::array{corner(-r, -r), corner(r, -r), corner(r, r), corner(-r, r)};
  };

  // Depth 1 is the close end and 0 the far one. The squares run from top left by top right and
  // bottom right to bottom left, with device y growing downwards.
  const std::array close = squareAt(1.0), far = squareAt(0.0);
  Frustum box;
  box.TopLeftClose(close[0]), box.TopLeftFar(far[0]);
  box.TopRightClose(close[1]), box.TopRightFar(far[1]);
  box.BottomRightClose(close[2]), box.BottomRightFar(far[2]);
  box.BottomLeftClose(close[3]), box.BottomLeftFar(far[3]);
  // The corners are in world coordinates until the inverse is applied; the offset is local and so
  // must come after it.
  return box.TransformedBy(context->NetXform().inverse()).Translate(offset);
}

// --- Crops -----------------------------------------------------------------------------------------------------------

bool KWxPointCloudBaseNode::IsCropped() const {
  return !m_cropBox.IsEmpty() || !std::ranges::all_of(m_cropList, &Frustum::IsEmpty);
}

std::int32_t KWxPointCloudBaseNode::GetTotalCropCount() const {
  return static_cast<std::int32_t>(m_cropList.size()) + !m_cropBox.IsEmpty();
}

bool KWxPointCloudBaseNode::GetCropFrustum(std::int32_t index, Frustum& crop) const {
  if (index < 0 || index >= GetTotalCropCount()) return false;
  // With two earlier crops and a current one, indexes 0 and 1 come from the list and 2 is
  // m_cropBox. If the current one is empty, the count is 2 and index 2 has been refused above.
  crop = index < std::ssize(m_cropList) ? m_cropList[index] : m_cropBox;
  return true;
}

void KWxPointCloudBaseNode::AddCrop(const Frustum& crop) {
  // Both members are handed to the transaction before either changes.
  RSeTxnMgr::Keep(this, m_cropList);
  RSeTxnMgr::Keep(this, m_cropBox);
  if (!m_cropBox.IsEmpty()) m_cropList.push_back(m_cropBox);
  m_cropBox = crop;
}

void KWxPointCloudBaseNode::ClearCrop() {
  // Called for its two Keep calls and for emptying m_cropBox; the crop it may push onto the list
  // goes with the rest below.
  AddCrop({});
  m_cropList.clear();
}

BBox KWxPointCloudBaseNode::CalcBoundingBoxAfterCrop(OlGePoint3d& low, OlGePoint3d& high) {
  BBox box(low, high);
  if (!IsCropped()) return box;
  // Each crop works on what the one before left, so a hole too narrow to shorten the full box may
  // still shorten the reduced one.
  for (const Frustum& crop : m_cropList) box = AfterCrop(box, crop);
  return AfterCrop(box, m_cropBox);
}

bool KWxPointCloudBaseNode::ComputeBox(const OlGeMatrix3d& tool, const OlGeMatrix3d&, OlGeMatrix3d& box) {
  constexpr double c_flat = 1e-6;
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  tool.getCoordSystem(origin, x, y, z);
  z.normalize();
  const OlGeVector3d reach = z * (1.5 * BBoxOfPointCloud().Diagonal());

  const OlGeMatrix3d toLocal = m_transform.inverse();
  Frustum prism(OlGeMatrix3d().setCoordSystem(origin + y + reach, x, -y, -reach));
  prism.TransformedBy(toLocal);
  const OlGeVector3d normal = (toLocal * x.crossProduct(y).normalize()).normalize();
  // Values on this plane are signed local distances from the tool's rectangle. With a normal of
  // (0, 0, 1) and a local origin at z 5, d is -5 and a point at z 8 has the value 3.
  ToolPlane plane{normal.x, normal.y, normal.z, -normal.dotProduct((toLocal * origin).asVector())};

  double minValue = BBox::c_far, maxValue = -BBox::c_far;
  OlGePoint3d minPoint, maxPoint;
  if (!ComputeBoxImpl(prism, minValue, maxValue, minPoint, maxPoint, plane)) return false;
  if (plane.Value(minPoint) > plane.Value(maxPoint)) std::swap(minPoint, maxPoint);
  // Points all at one height would give a box without depth, so it gets one local unit.
  if (std::abs(maxValue - minValue) < c_flat) maxValue += 1.0;

  const OlGePlane bottom(m_transform * minPoint, z);
  const OlGePoint3d corner = bottom.closestPointTo(origin);
  // The rectangle is projected onto the plane through the lowest point. The height was measured in
  // local units and needs the scale: values from 2 to 5 at scale 2 give a height of 6.
  box.setCoordSystem(corner, bottom.closestPointTo(origin + x) - corner, bottom.closestPointTo(origin + y) - corner,
                     z * (maxValue - minValue) * m_transform.scale());
  return true;
}

void KWxPointCloudBaseNode::Extremes::Add(const OlGePoint3d& point) {
  if (point.x == 0 && point.y == 0 && point.z == 0) return;
  hasPoints = true;
  const double value = plane.Value(point);
  // Two separate tests, because the first point has to set both ends. Among equal values the
  // earliest point stays.
  if (value > maxValue) maxValue = value, maxPoint = point;
  if (value < minValue) minValue = value, minPoint = point;
}

// --- Storage ---------------------------------------------------------------------------------------------------------

void KWxPointCloudBaseNode::SaveCrops(RSeStream& stream) {
  m_cropBox.Save(stream);
  stream.Write(static_cast<std::uint32_t>(m_cropList.size()));
  for (const Frustum& crop : m_cropList) crop.Save(stream);
}

void KWxPointCloudBaseNode::LoadCrops(RSeStream& stream) {
  // Eight corners and the flag byte, as the crop's own Save writes them; a change there has to be
  // made here too.
  constexpr std::uint32_t c_recordBytes = 8 * sizeof(OlGePoint3d) + 1;
  m_cropBox.Load(stream);
  m_cropList.assign(stream.ReadCount(c_recordBytes), {});
  for (Frustum& crop : m_cropList) crop.Load(stream);
  // The preview is not stored, so one from before the load must not survive it.
  m_previewBox = {};
}

UTxResult KWxPointCloudBaseNode::CloneCrops(KWxPointCloudBaseNode* target, RSeCloneCommander* commander) {
  target->m_attachedFileName = m_attachedFileName;
  m_cropBox.Clone(target->m_cropBox, commander);
  // Appends, so the target's list has to be empty beforehand or its crops would add up.
  for (const Frustum& crop : m_cropList) crop.Clone(target->m_cropList.emplace_back(), commander);
  return {};
}
