/*
 * Merges and drops mesh points while facets keep their indices in number and order, and passes
 * questions about the model on to functions that others supply. Both clean-ups work in two steps:
 * they decide which points stay, then KeepPoints closes the gaps and renumbers the indices.
 * Prepare does the same for a whole mesh by unpacking its floats into points and packing them
 * again.
 */
#include "host/framework/services/IFxMeshUtil.h"

#include "host/modeler/meshes/MIxMeshData.h"
#include "host/modeler/meshes/QMMesh.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <cmath>

// Get hands out this one object, so the model functions set on it and the objects noted in it are
// shared by all callers.
static FWxMeshUtil s_meshUtil;

IFxMeshUtil* IFxMeshUtil::Find() { return RSe::StaticService<IFxMeshUtil>(); }

FWxMeshUtil::FWxMeshUtil() : RSeStaticInterface(UTxGuidForIFxMeshUtil) {}
FWxMeshUtil& FWxMeshUtil::Get() { return s_meshUtil; }

WString FWxMeshUtil::GetClientId(std::int32_t client) const {
  return client == HeadClient ? u"MeshObject" : u"MeshObjectMember";
}

void FWxMeshUtil::FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) {
  fixed.push_back({head, members});
}

// --- Clean-ups -------------------------------------------------------------------------------------------------------

// Keeps the points for which the test holds, in their order; every index that names a point must name one of these.
template <class Test>
static void KeepPoints(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices, Test isKept) {
  // Maps old numbers to new ones. If points 0 and 2 of four stay, it becomes 0, 0, 1, 0: index 2
  // turns into 1, while an index to a dropped point would silently turn into 0.
  std::vector<std::uint32_t> numbers(points.size());
  std::uint32_t kept = 0;
  // Moving in place works because the new number is at most the old one, so no point is
  // overwritten before it has been read.
  for (std::uint32_t i = 0; i < points.size(); ++i)
    if (isKept(i)) points[numbers[i] = kept++] = points[i];
  for (std::uint32_t& index : indices)
    if (index < numbers.size()) index = numbers[index];
  points.resize(kept);
}

void FWxMeshUtil::Prepare(MIxMeshData& mesh, std::int32_t decimals) {
  std::vector<float> values = mesh.GetValues();
  std::vector<std::uint32_t> indices = mesh.GetIndices();
  std::vector<GRxPoint3f> points;
  // An incomplete triple at the end is left out: seven values give two points.
  for (std::size_t i = 0; i + 2 < values.size(); i += 3) points.emplace_back(values[i], values[i + 1], values[i + 2]);
  RemoveDuplicateVertices(points, indices, decimals);
  values.clear();
  for (const GRxPoint3f& point : points) values.insert(values.end(), {point.x, point.y, point.z});
  mesh.SetMeshData(std::move(values), std::move(indices));
}

void FWxMeshUtil::RemoveDuplicateVertices(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices,
                                          std::int32_t decimals) {
  // Half a unit of the last decimal is the tolerance: 4 decimals give 0.00005.
  const std::vector<std::uint32_t> equal =
      QMM::FindEqualPoints(std::vector<OlGePoint3d>(points.begin(), points.end()), std::pow(10, -decimals) / 2);
  // Indices must move to the point that stands for theirs before the others go. With equal = 0, 1,
  // 0, 3, index 2 becomes 0, point 2 is dropped, and index 3 then becomes 2.
  for (std::uint32_t& index : indices)
    if (index < equal.size()) index = equal[index];
  KeepPoints(points, indices, [&](std::uint32_t point) { return equal[point] == point; });
}

void FWxMeshUtil::CleanUp(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices) {
  std::vector<bool> isUsed(points.size());
  for (const std::uint32_t index : indices)
    if (index < points.size()) isUsed[index] = true;
  KeepPoints(points, indices, [&](std::uint32_t point) -> bool { return isUsed[point]; });
}

// --- The model -------------------------------------------------------------------------------------------------------

MIxBlendrixBody* FWxMeshUtil::GetMeshBody(RSeRef<TGxSceneNode> node) {
  // Without the function or the node there is no mesh; the two methods below likewise answer false
  // and an empty reference.
  return model.meshBodyOf && node.GetTarget() ? model.meshBodyOf(*node.GetTarget()) : nullptr;
}

bool FWxMeshUtil::ForceLoad(RSeRef<TGxSceneNode> node) {
  return model.load && node.GetTarget() && model.load(*node.GetTarget());
}

RSeRef<MIxPartition> FWxMeshUtil::GetPartition(RSeDatabase* database) {
  return model.partitionOf && database ? model.partitionOf(*database) : RSeRef<MIxPartition>();
}
