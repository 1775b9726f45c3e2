/*
 * Pairs each work feature in the model with a scene node below the component's node. Making goes
 * through the private Add, which enters the feature in the component's folder first and then
 * builds its node from it; planes, axes, points and whole coordinate systems differ just in the
 * frame they pass. Deleting touches the model alone, and the nodes vanish because they observe it.
 * The centre of gravity has a node but no feature, so it is fetched from the component node.
 */
#include "app/work/WorkGeometry.h"

#include "app/work/CentreOfGravity.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "sketchnodes/work/KWxCOGNode.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"

#include <algorithm>

namespace {

using Component = RSeRef<RDxComponent>;

// Gives one overload for each listed kind, so that Add finds the right node class from the static
// type of the feature.
#define WORK_FEATURE(Feature, Node, ...)                                                         \
  RSeRef<TGxSceneNode> BuildNode(Component component, FWxSceneDoc* document, Feature& feature) { \
    return Node::BuildSceneNode(component, document, &feature, true);                            \
  }
#include "framework/attributes/WorkFeatures.def"
// Coordinate systems are not in the list of kinds, and their node also takes a frame, hence an
// overload by hand.
RSeRef<TGxSceneNode> BuildNode(Component component, FWxSceneDoc* document, CoordinateSystem& system) {
  return KWxUCSNode::BuildSceneNode(component, document, &system, system.Frame(), true);
}

// The third axis is x cross y, which keeps the frame right-handed for perpendicular unit vectors.
// Spanned(x, z) therefore has its normal along -y.
OlGeMatrix3d Spanned(const OlGeVector3d& x, const OlGeVector3d& y) {
  return OlGeMatrix3d().setCoordSystem({}, x, y, x.crossProduct(y));
}

}  // namespace

WorkGeometry::WorkGeometry(KWxComponentNode& component)
    : m_node(&component), m_folder(WorkFolder::Of(component.GetLogicalComponent())) {
  // A component has one folder, which later objects of this class find and share.
  if (m_folder) return;
  RSeSegment* model = RSe::SegmentOf(component.GetLogicalComponent());
  m_folder = RSe::New<WorkFolder>(model, component.GetLogicalComponent());
  model->AddRoot(m_folder);
}

// --- Making and deleting ---------------------------------------------------------------------------------------------

template <class Feature>
Feature& WorkGeometry::Add(const WString& name, const OlGeMatrix3d& frame, WorkRole role) {
  // The feature comes first, since the node reads its frame, name and look while it is being
  // built.
  Feature& feature = m_folder->Add<Feature>(name, frame, role);
  m_node->AddChild(BuildNode(m_folder->Component(), SVxDocUtil::DocumentOf(m_node), feature));
  return feature;
}

std::vector<WorkFeature*> WorkGeometry::AddTriad(const WString& prefix, WorkRole role) {
  const OlGeVector3d &x = OlGeVector3d::kXAxis, &y = OlGeVector3d::kYAxis, &z = OlGeVector3d::kZAxis;
  // Braces evaluate from left to right, so this is also the order in the folder. An axis runs
  // along the first vector given; the second merely completes its frame.
  return {&Add<WorkPlane>(prefix + u"XY plane", Spanned(x, y), role),
          &Add<WorkPlane>(prefix + u"YZ plane", Spanned(y, z), role),
          &Add<WorkPlane>(prefix + u"XZ plane", Spanned(x, z), role),
          &Add<WorkAxis>(prefix + u"X axis", Spanned(x, y), role),
          &Add<WorkAxis>(prefix + u"Y axis", Spanned(y, z), role),
          &Add<WorkAxis>(prefix + u"Z axis", Spanned(z, x), role),
          &Add<WorkPoint>(prefix + u"Origin", {}, role)};
}

void WorkGeometry::AddOrigin() {
  // One remaining origin feature is enough to prevent a new triad, so single deleted ones do not
  // come back.
  if (Features(WorkRole::OfOrigin).empty()) AddTriad({}, WorkRole::OfOrigin);
  EnsureCentre();
}

WorkPlane& WorkGeometry::AddPlane(const WString& name, const OlGeMatrix3d& frame) {
  return Add<WorkPlane>(name, frame);
}

WorkAxis& WorkGeometry::AddAxis(const WString& name, const OlGePoint3d& point, const OlGeVector3d& direction) {
  // Turns the x axis into the direction, then puts the origin on the point. Direction (0, 1, 0)
  // through (5, 0, 0) gives a quarter turn about z, shifted by 5 along x.
  return Add<WorkAxis>(name, OlGeVector3d::kXAxis.rotateTo(direction, {}).setTranslation(point.asVector()));
}

WorkPoint& WorkGeometry::AddPoint(const WString& name, const OlGePoint3d& at) {
  return Add<WorkPoint>(name, OlGeMatrix3d::translation(at.asVector()));
}

CoordinateSystem& WorkGeometry::AddSystem(const WString& name, const OlGeMatrix3d& frame) {
  CoordinateSystem& system = Add<CoordinateSystem>(name, frame);
  // The triad is made as if at the component's origin; once adopted, its frames count from the
  // system. Members of "Seat" are called "Seat: XY plane" and so on.
  for (WorkFeature* member : AddTriad(name + u": ", WorkRole::OfSystem)) system.Adopt(*member);
  return system;
}

WorkPlane* WorkGeometry::AddPlane(const WString& name, const FaceOfBody& flat, double distance) {
  // Tested before anything is made, so a refusal leaves no feature behind.
  if (!mix::is_PlanarFace(flat.face)) return nullptr;
  // Measured along the face's z axis, which points out of the material: 2 lies outside, -2 inside.
  WorkPlane& plane = Add<WorkPlane>(name, OlGeMatrix3d::translation({0, 0, distance}));
  WorkFolder::BuildOn(plane, flat);
  return &plane;
}

WorkAxis* WorkGeometry::AddAxis(const WString& name, const FaceOfBody& round) {
  // FrameOf also answers for flat faces, so these have to be excluded separately.
  if (mix::is_PlanarFace(round.face) || !FrameOf(round.face)) return nullptr;
  WorkAxis& axis = Add<WorkAxis>(name, {});
  WorkFolder::BuildOn(axis, round);
  return &axis;
}

// Each node goes with what it observes.
void WorkGeometry::Delete(WorkFeature& feature) {
  // Members are collected while the system still exists, as it alone can list them. References to
  // the deleted features are dead afterwards.
  std::vector<RSeRef<RDxNode>> doomed{&feature.Model()};
  if (const auto* system = dynamic_cast<CoordinateSystem*>(&feature))
    for (WorkFeature* member : system->Members()) doomed.push_back(&member->Model());
  for (const RSeRef<RDxNode>& model : doomed) delete model.GetTarget();
}

// --- Finding ---------------------------------------------------------------------------------------------------------

std::vector<WorkFeature*> WorkGeometry::Features(WorkRole role) const {
  std::vector<WorkFeature*> features = Features();
  std::erase_if(features, [role](const WorkFeature* feature) { return feature->Role() != role; });
  return features;
}

WorkFeature* WorkGeometry::Find(const WString& name) const {
  const std::vector<WorkFeature*> features = Features();
  // Where names repeat, the one made first wins.
  const auto found = std::ranges::find(features, name, &WorkFeature::Name);
  return found == features.end() ? nullptr : *found;
}

PlacedWorkNode* WorkGeometry::NodeOf(WorkFeature& feature) {
  // The map is asked by model object and exact node type, so the kind has to be translated into a
  // type first.
  const auto nodeOfType = [&](const std::type_info& type) {
    return dynamic_cast<PlacedWorkNode*>(TGxSceneTagMap::Get().GetScene(&feature.Model(), type).GetTarget());
  };
  switch (feature.Kind()) {
#define WORK_FEATURE(Kind, Node, ...) \
  case WorkKind::Kind:                \
    return nodeOfType(typeid(Node));
#include "framework/attributes/WorkFeatures.def"
    case WorkKind::System:
      return nodeOfType(typeid(KWxUCSNode));
  }
  return nullptr;
}

// --- The centre of gravity -------------------------------------------------------------------------------------------

KWxCOGNode& WorkGeometry::EnsureCentre() {
  if (!m_node->GetCOGNode().HasTarget()) m_node->AddChild(RSe::New<KWxCOGNode>(m_node, m_folder->Component()));
  return *m_node->GetCOGNode().GetTarget();
}

KWxCOGNode& WorkGeometry::CentreOfGravity() {
  // Made if need be and updated even while hidden, so the caller gets current values.
  BringUpToDate(EnsureCentre());
  return EnsureCentre();
}

void WorkGeometry::ShowCentreOfGravity(bool shown) { SetShown(EnsureCentre(), shown); }
