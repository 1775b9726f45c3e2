/*
 * Measures components in two ways. Ruler unites boxes: it measures each component once in its own
 * frame and places that box for each instance. Scales sums volumes and moments for the centroid:
 * it walks the occurrences, measures each body once and places the result by the transform that
 * has built up on the way. Both remember results only for the length of one question, so no later
 * edit can make them stale.
 */
#include "app/work/ComponentMeasures.h"

#include "app/model/EditTarget.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <cmath>
#include <map>
#include <vector>

namespace {

// A new node is entered while it is still being made, and so under the class of its base; a loaded one under its own.
KWxComponentNode* NodeShowing(const RSeRef<RDxComponent>& component) {
  // The classes are tried in turn, and the first under which a node is entered decides.
  for (const std::type_info* type : {&typeid(KWxComponentNode), &typeid(PMxPartNode), &typeid(AMxAssmNode)})
    if (TGxSceneNode* node = TGxSceneTagMap::Get().GetScene(component, *type).GetTarget())
      return RSe::Cast<KWxComponentNode>(node);
  return nullptr;
}

template <class Node>
std::vector<MIxBODY> BodiesOf(Node& node) {
  std::vector<MIxBODY> bodies;
  node.GetModelerBodies(bodies);
  return bodies;
}

// Work features do not count, or those of an assembly would be larger than those of its parts, and so on upwards.
class Ruler {
 public:
  explicit Ruler(bool readsParts) : m_readsParts(readsParts) {}

  BBox Measure(KWxComponentNode& component) {
    // The entry is made before it is filled. References into a map survive later insertions, so
    // the recursion below may add components while this box grows. A component met again inside
    // itself gets the box as far as it has come, which ends the recursion.
    const auto [known, isNew] = m_components.try_emplace(&component);
    if (!isNew) return known->second;
    for (const MIxBODY& body : BodiesOf(component)) known->second.Extend(mix::get_entity_box(body));
    if (auto* part = RSe::Cast<PMxPartNode>(&component)) AddMeshes(*part, known->second);
    AddInstances(component, known->second);
    return known->second;
  }

 private:
  static void AddMeshes(PMxPartNode& part, BBox& bounds) {
    std::vector<RSeRef<TGxMeshBodyNode>> meshes;
    part.GetMeshBodyNodes(meshes);
    for (const RSeRef<TGxMeshBodyNode>& mesh : meshes) bounds.Extend(mesh->BoundingBox(nullptr));
  }

  void AddInstances(const TGxGroupNode& group, BBox& bounds) {
    for (AMxComponentInstanceNode* instance : ChildrenOf<AMxComponentInstanceNode>(group)) {
      // An instance whose node is not loaded is asked for its component only if reading is
      // allowed. Otherwise the box that the instance keeps is taken.
      const bool mayAsk = m_readsParts || instance->InstancedNode().IsLoaded();
      KWxComponentNode* component = mayAsk ? instance->GetComponentNode().GetTarget() : nullptr;
      const BBox box = component ? Measure(*component) : instance->CompBoundingBox();
      // A box without extent, as of a component with nothing in it, must not pull the bounds
      // towards its position.
      if (box.Diagonal() > 0) bounds.Extend(box.TransformedBy(instance->Matrix(nullptr)));
    }
    // Instances may also lie in nested groups, whose contents stand in the same frame here.
    for (const TGxGroupNode* inner : ChildrenOf<TGxGroupNode>(group)) AddInstances(*inner, bounds);
  }

  bool m_readsParts;
  std::map<const KWxComponentNode*, BBox> m_components;
};

// Volume and volume times position can simply be added up. A volume of 2 at x = 1 and one of 1 at
// x = 4 give a moment of 6 and a volume of 3, so the centre is at x = 2. Centre divides by the
// volume, which callers must have found to be above zero.
struct Mass {
  double volume = 0;
  OlGeVector3d moment;  // about the origin

  void Add(double moreVolume, const OlGePoint3d& at) {
    volume += moreVolume;
    moment = moment + at.asVector() * moreVolume;
  }
  OlGePoint3d Centre() const { return OlGePoint3d() + moment / volume; }
};

// Sums up the tetrahedra between the middle of a body and its triangles.
class BodyMass : private mix::MixTriMesh {
 public:
  // What triangles cut off a round body falls with the square of the angle between them, however thin the body is. So
  // two sums tell what it weighs itself.
  static Mass Of(const MIxBODY& body) {
    constexpr double c_degrees = 15;
    const Mass coarse = Between(body, c_degrees), fine = Between(body, c_degrees / 2);
    // Half the angle leaves a quarter of the error, so a third of the gain is what is still
    // missing. For a true volume of 100, sums of 96 and 99 give 99 + 3 / 3 = 100.
    return {fine.volume + (fine.volume - coarse.volume) / 3, fine.moment + (fine.moment - coarse.moment) / 3};
  }

 private:
  static Mass Between(const MIxBODY& body, double degrees) {
    const BBox box = mix::get_entity_box(body);
    if (box.IsEmpty()) return {};
    // For a closed surface any point would give the same sum. One amid the body keeps the
    // tetrahedra small, and so the rounding errors of a body far from the origin.
    BodyMass sum(box.Center());
    mix::MIxFACET facet(&sum);
    facet.set_refinement(body, 0, degrees, 0, 0, true);
    // After an error the partial sum is dropped for a zero mass.
    return facet.compute(mix::get_all_faces(body)).IsError() ? Mass() : sum.m_mass;
  }

  explicit BodyMass(const OlGePoint3d& middle) : m_middle(middle) {}

  // Points are numbered per face, so both lists start afresh, while the mass goes on growing over
  // the faces.
  void OnBeginFace(const MIxFACE&) override { m_points.clear(), m_corners.clear(); }
  bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d&, const OlGePoint2d&) override {
    m_points.push_back(point - m_middle);
    return index;
  }
  // Replaces indices by positions, so that three entries in a row make a triangle. The face's
  // points must have arrived before.
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override { m_corners.push_back(m_points[point]); }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnEndFace() override {
    for (std::size_t i = 0; i + 2 < m_corners.size(); i += 3) {
      const OlGeVector3d &a = m_corners[i], &b = m_corners[i + 1], &c = m_corners[i + 2];
      // The product is signed: triangles that face away from the middle add, those that face it
      // subtract, and so hollows come out right. The three unit axes give 1/6. A tetrahedron's
      // centre is the mean of its four corners, one of which is the middle itself.
      m_mass.Add(a.dotProduct(b.crossProduct(c)) / 6, m_middle + (a + b + c) / 4);
    }
  }

  OlGePoint3d m_middle;
  std::vector<OlGeVector3d> m_points, m_corners;  // of the face at work
  Mass m_mass;
};

// Goes through the occurrences as a view does, so each stands where it is shown. A body is measured once.
class Scales {
 public:
  void Weigh(TGxSceneNode& node) {
    // Push and Pop must stay paired around the branches, or the transform for the siblings that
    // follow would be wrong.
    m_context.Push(&node);
    // Bodies and instances are tested before groups, so neither is gone through by its children.
    if (auto* body = RSe::Cast<PMxBodyNode>(&node)) WeighBodies(*body);
    else if (auto* instance = RSe::Cast<AMxComponentInstanceNode>(&node)) WeighComponent(*instance);
    else if (const auto* group = RSe::Cast<TGxGroupNode>(&node))
      for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*group)) Weigh(*child);
    m_context.Pop();
  }
  const Mass& Total() const { return m_total; }

 private:
  void WeighComponent(AMxComponentInstanceNode& instance) {
    if (KWxComponentNode* component = instance.GetComponentNode().GetTarget()) Weigh(*component);
  }

  // The triple product of the transformed unit axes is the factor by which volumes grow: a scale
  // of 2 gives 8. Mirroring makes it negative, hence the absolute value.
  static double VolumeOfUnitCube(const OlGeMatrix3d& place) {
    const OlGeVector3d x = place * OlGeVector3d::kXAxis, y = place * OlGeVector3d::kYAxis;
    return std::abs(x.crossProduct(y).dotProduct(place * OlGeVector3d::kZAxis));
  }

  void WeighBodies(PMxBodyNode& node) {
    // Surfaces enclose nothing that could be weighed.
    if (node.GetType() == FBx::Surface) return;
    const OlGeMatrix3d& place = m_context.NetXform();
    const double growth = VolumeOfUnitCube(place);
    PMxBodyNode* other = node.ShownInstead(m_context);
    for (const MIxBODY& body : BodiesOf(other ? *other : node)) {
      // The mass is kept in the body's own frame, so ten occurrences of a body need one
      // measurement and ten placements.
      const auto [known, isNew] = m_bodies.try_emplace(body);
      if (isNew) known->second = BodyMass::Of(body);
      const Mass& mass = known->second;
      // Leaves out bodies that could not be measured and keeps Centre from dividing by zero.
      if (mass.volume > 0) m_total.Add(mass.volume * growth, place * mass.Centre());
    }
  }

  TGxSceneContext m_context;
  std::map<MIxBODY, Mass> m_bodies;
  Mass m_total;
};

}  // namespace

BBox BoundsOf(const RSeRef<RDxComponent>& component) {
  KWxComponentNode* node = NodeShowing(component);
  return node ? Ruler(false).Measure(*node) : BBox();
}

BBox FullBoundsOf(KWxComponentNode& component) { return Ruler(true).Measure(component); }

std::optional<OlGePoint3d> CentroidOf(KWxComponentNode& component) {
  // Lives until the function returns, so the edit target stays set aside during the whole walk.
  const EditTargetSetAside whole;
  Scales scales;
  scales.Weigh(component);
  return scales.Total().volume > 0 ? std::optional(scales.Total().Centre()) : std::nullopt;
}
