/*
 * Builds the scenes that the benchmarks share and the view that draws them. A hundred parts with
 * cloth bodies are instanced over a square grid, whose root hangs in a given group or in a segment
 * of its own. The view looks down on that grid and keeps one context for drawing, turning and
 * picking. The shared assembly ties these together and has been drawn once before anyone gets it.
 */
#include "bench/AssemblyScene.h"

#include "bench/Cloth.h"
#include "host/framework/model/PartObjects.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <malloc.h>

#include <cmath>

namespace {

std::vector<PMxPartNode*> MakeParts(Document& document) {
  std::vector<PMxPartNode*> parts;
  for (int number = 0; number < 100; ++number) {
    auto* part = parts.emplace_back(RSe::New<PMxPartNode>(document.Graphics(), RSe::New<RDxPart>(document.Model())));
    auto* body = RSe::New<RDxBody>(document.Model());
    body->SetBody(MakeCloth(document.Partition(), number));
    part->AddChild(RSe::New<PMxBodyNode>(document.Graphics(), part, body, true, PMxBodyNode::None));
  }
  return parts;
}

// The node and its model get the same owner, be it a segment or a group.
AMxAssmNode* MakeRoot(RSe::Owner owner) { return RSe::New<AMxAssmNode>(owner, RSe::New<AssemblyModel>(owner)); }

}  // namespace

InstanceGrid::InstanceGrid(const std::vector<PMxPartNode*>& ofParts, int count, TGxGroupNode* group)
    : segment(group ? nullptr : std::make_unique<RSeSegment>(nullptr, u"")),
      parts(ofParts),
      root(group ? MakeRoot(group) : MakeRoot(segment.get())),
      side(static_cast<int>(std::ceil(std::sqrt(count)))) {
  // The side has to be known by now, as Add places by it: 100 for 10,000 instances, 317 for
  // 100,000.
  for (int i = 0; i < count; ++i) instances.push_back(Add(i));
  if (group) group->AddChild(root);
}

InstanceGrid::InstanceGrid(const std::vector<PMxPartNode*>& ofParts, int count)
    : InstanceGrid(ofParts, count, nullptr) {}

// The number serves as the angle in radians, so neighbours are turned differently. With a side of
// 100, instance 4711 is in column 11 of row 47. The origin is set back by half the body's size,
// which puts its middle there.
OlGeMatrix3d InstanceGrid::PlaceOf(int instance) const {
  const double cosine = std::cos(instance), sine = std::sin(instance);
  const OlGeVector3d x(cosine, sine, 0), y(-sine, cosine, 0);
  const OlGePoint3d middle(c_pitch * (instance % side), c_pitch * (instance / side), 0);
  return OlGeMatrix3d().setCoordSystem(middle - x * 0.5 - y * 0.25, x, y, OlGeVector3d::kZAxis);
}

// The caller has to enter the node in the list of instances, if it is to stay.
AMxComponentInstanceNode* InstanceGrid::Add(int instance) {
  InstanceModel& model = Assembly(*root).Model().Add<InstanceModel>(nullptr, PlaceOf(instance));
  auto* node = RSe::New<AMxComponentInstanceNode>(root, &model, nullptr, model.GetTransform());
  node->SetInstancedNode(parts[instance % parts.size()]);
  root->AddChild(node);
  return node;
}

// 7919 is prime and divides neither 10,000 nor 100,000, so all instances have their turn before
// one comes again. The first of 10,000 are 7919 and 5838. There must be at least one instance.
int InstanceGrid::Any() { return static_cast<int>(++turn * 7919 % instances.size()); }

// Swings as it goes round, so that neither the depths nor what is in view come again.
void TurnCamera(GRxWorldCamera& camera, double angle) {
  // Between 0.3 and 0.7 radians from the vertical. The vector below has length 1, so the distance
  // to the target stays.
  const double slope = 0.5 + 0.2 * std::sin(0.37 * angle);
  const OlGeVector3d back(std::sin(slope) * std::cos(angle), std::sin(slope) * std::sin(angle), std::cos(slope));
  const OlGePoint3d target = camera.GetTarget();
  camera.SetPositionTargetUpVector(target + back * camera.GetDistance(), target, OlGeVector3d::kZAxis);
}

GridView::GridView(RSeRef<TGxSceneNode> root, int side) : m_walk(root, &m_context), m_side(side) {
  m_context.SetModelTolerance(c_fineTolerance);
  // The diagonal of the grid is about 1.41 sides, so 1.8 holds it at any turn.
  Look(1.8 * side * InstanceGrid::c_pitch);
}

void GridView::Look(double width, GRxCamera::EProjection projection) {
  const double middle = (m_side - 1) * InstanceGrid::c_pitch / 2;
  GRxWorldCamera& camera = m_context.GetCamera();
  camera.SetProjectionType(projection);
  camera.SetPositionTargetUpVector({middle, middle, 2 * width}, {middle, middle, 0}, OlGeVector3d::kYAxis);
  camera.SetFieldOfView(-width / 2, width / 2, -width / 2, width / 2);
  // The grid lies 2 widths from the camera, well between these limits, also when turned.
  camera.SetDepthLimits(-width / 2, -4 * width);
}

void GridView::Turn() { TurnCamera(m_context.GetCamera(), m_angle += 0.02); }

std::size_t GridView::TrianglesOfFrame() {
  // The target adds up corners, so the count starts anew for this frame.
  m_target.corners = 0;
  Frame();
  return m_target.corners / 3;
}

std::size_t GridView::Pick(const OlGePoint3d& at) {
  TGxSelectionContextBase pick(&m_context);
  pick.PickPoint({at.x, at.y, 10});
  m_walk.Select(&pick);
  return pick.Hits().size();
}

SharedAssembly& SharedAssembly::Get() {
  // Made at the first call and kept to the end of the program, so the first benchmark to ask waits
  // for it.
  static SharedAssembly assembly;
  return assembly;
}

SharedAssembly::SharedAssembly()
    : grid(MakeParts(document), c_instances, document.SceneRoot().GetTarget()), view(grid.root, grid.side) {
  view.Frame();
}

std::size_t BytesInUse() {
  const struct mallinfo2 heap = mallinfo2();
  // The second term is for blocks mapped apart from the heap, as malloc does with large ones.
  return heap.uordblks + heap.hblkhd;
}

std::size_t PooledBytes(Document& document) {
  std::size_t objects = 0;
  // The walk has to be started in each segment before its placements can be asked for.
  for (const auto& segment : document.Database().Segments())
    for (segment->StartWalk(); segment->NextPlacement();) ++objects;
  return objects * (sizeof(RSePlacement) + sizeof(RSeSlot));
}
